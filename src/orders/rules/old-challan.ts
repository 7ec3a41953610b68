// A challan in the form of an earlier version: prices before GST, always with CGST and SGST, and a number that the user types.

import type { Party, Product } from '../../masters/operations.ts'
import type { InvoiceData } from '../../print/rules/document.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import { roundHalfUp, roundMoney, roundToRupee } from '../../toolkit/rules/inr.ts'
import type { SavedLine } from '../../trade/operations.ts'
import { newLine, type Pricing } from '../../trade/rules/line.ts'
import { lacksRate, savedRate } from '../../trade/rules/saved-bill.ts'
import { lineFigures, lineRate, rateGroup, totalInWords, withoutGst } from '../../trade/rules/trade-math.ts'
import type { SavedChallan } from '../operations.ts'
import type { ChallanRecord } from './from-bill.ts'

type Shown = Pick<Product, 'prod_name' | 'hsn_code' | 'uom' | 'uom_id' | 'cgst' | 'sgst' | 'mrp' | 'ledg_stat'>
export interface ChallanLine extends Shown {
  prod_id: number
  qty: number
  prod_price: number
  /** Fields of the saved line that this page doesn't show. They are saved again as they were. */
  kept: Partial<SavedLine>
  isRateLost?: true
}

/** The price of one unit, with six decimals so that the amount of a whole line is exact. */
const unitPrice = (price: number) => Number(price.toFixed(6))

/** Returns a new line of a challan. The price is the same as on a bill, less the customer's discount and without GST. */
export function challanLine(product: Product, qty: number, pricing: Pricing): ChallanLine {
  const { prod_price, productDiscount, cgst, sgst } = newLine(product, 1, null, pricing)
  const price = prod_price - productDiscount
  return {
    ...product,
    prod_id: product.id,
    qty,
    cgst,
    sgst,
    prod_price: pricing.inclusive ? unitPrice(withoutGst(price, lineRate({ cgst, sgst }))) : price,
    kept: { batch_id: product.batch_id },
  }
}
/** Returns the taxable amount, taxes and total of a challan's line. Half a paisa is taken up. */
export const challanFigures = (line: ChallanLine) => lineFigures({ ...line, productDiscount: 0 }, false, true, roundHalfUp)

/**
 * Returns a saved line for the old challan page, with a price without GST and discount. `inclusive`: the saved price includes GST. Without a `product`, name
 * and GST rates are the saved ones.
 */
export function savedChallanLine(saved: Pick<SavedLine, 'prod_id' | 'qty' | 'price'> & Partial<SavedLine>, inclusive: boolean, product?: Product): ChallanLine {
  const half = savedRate(saved) / 2
  const gone = { prod_name: saved.prod_name || `Product ${saved.prod_id}`, hsn_code: '', uom: '', uom_id: 0, cgst: half, sgst: half, mrp: 0, ledg_stat: 0 }
  const { qty, price, productDiscount, tot_price } = saved
  const isPlain = !inclusive && !productDiscount
  const prod_price = isPlain || tot_price == null || !qty ? price : unitPrice(tot_price / qty)
  return { ...(product ?? gone), prod_id: saved.prod_id, qty, prod_price, kept: saved, ...(!product && lacksRate(saved) && { isRateLost: true }) }
}

/** Returns a group for each GST rate. A group is a list of `{ line, place }`. `place`: the line's index in `lines`. */
export function linesByRate(lines: readonly ChallanLine[]) {
  const groups = new Map<string, { line: ChallanLine; place: number }[]>()
  for (const [place, line] of lines.entries()) groups.set(rateGroup(line), [...(groups.get(rateGroup(line)) ?? []), { line, place }])
  return [...groups.values()]
}

/** Returns the totals of a challan, and the amount in words. `difference`: from rounding to whole rupees. */
export function challanTotals(lines: readonly ChallanLine[]) {
  const figures = lines.map(challanFigures)
  const sum = (of: 'amount' | 'cgstAmount' | 'sgstAmount') => roundMoney(figures.reduce((total, line) => total + line[of], 0))
  const [subtotal, cgst, sgst] = [sum('amount'), sum('cgstAmount'), sum('sgstAmount')]
  const grandTotal = roundMoney(subtotal + cgst + sgst)
  const rounded = roundToRupee(grandTotal)
  return {
    subtotal,
    cgst,
    sgst,
    tax: roundMoney(cgst + sgst),
    grandTotal,
    rounded,
    difference: roundMoney(rounded - grandTotal),
    words: totalInWords({ rounded }),
  }
}

export interface OldChallan {
  id: number | null
  party: Party
  number: string
  date: Day
  lines: readonly ChallanLine[]
  user: number
  /** The challan as it was opened: its transport details and walk-in contact are saved again. */
  saved?: SavedChallan
}

/** Returns the record that is sent to save the challan. */
export function challanRecord({ id, party, number, date, lines, user, saved }: OldChallan): ChallanRecord {
  const { subtotal, cgst, sgst, rounded } = challanTotals(lines)
  const { driver_name = '', vehicle_no = '', shippingAddress = '', shippingPin = '' } = saved ?? {}
  return {
    invoiceId: id,
    invNum: number,
    srcPage: 'hardwarebill',
    customerId: party.id,
    invDate: date,
    salesType: saved?.sales_type === 1 ? 1 : 0,
    created_usr: user,
    driver_name,
    vehicle_no,
    shippingAddress,
    shippingPin,
    walkin_name: saved?.walkin_name ?? null,
    walkin_phone: saved?.walkin_phone ?? null,
    walkin_addr: saved?.walkin_addr ?? null,
    totals: { discount: 0, discountReason: '', spec_note: saved?.spec_note ?? '', subtotal, cgst, sgst, grandTotal: rounded },
    items: lines.map(line => {
      const { amount, cgstAmount, sgstAmount } = challanFigures(line)
      const { batch_id = null, free_qty, part, part_wdv, serial_num, mrp } = line.kept
      return {
        prod_id: line.prod_id,
        qty: line.qty,
        price: line.prod_price,
        productDiscount: 0,
        discPercentage: 0,
        mrp: (mrp ?? line.mrp) || 0,
        totalPrice: amount,
        p_tot_cgst: cgstAmount,
        p_tot_sgst: sgstAmount,
        taxPercent: line.cgst + line.sgst,
        batch_id,
        free_qty: free_qty ?? 0,
        part: part ?? 0,
        part_wdv: part_wdv ?? 0,
        serial_num: serial_num ?? '',
      }
    }),
  }
}

/** Returns what is printed of the challan. The taxes are always CGST and SGST, even for a customer in another state. */
export function challanPaper({ party, number, date, lines, user }: OldChallan): InvoiceData {
  const { subtotal, cgst, sgst, grandTotal, rounded, difference, words } = challanTotals(lines)
  return {
    docType: 'DC',
    invoiceNo: number,
    invoiceDate: date,
    customer: { ...party, tax_type: 0 },
    created_usr: user,
    terms_rtf: '',
    items: lines.map(line => ({ ...line, ...challanFigures(line), free_qty: 0, productDiscount: 0, discPercentage: 0, serial_num: '' })),
    totals: {
      discount: 0,
      discountReason: '',
      spec_note: '',
      subtotal,
      cgst,
      sgst,
      grandTotal,
      roundedGrandTotal: rounded,
      roundingDifference: difference,
      amountInWords: words,
    },
  }
}
