// Makes the lines and fields of the page from a saved bill, as they were typed.

import type { Product } from '../../masters/operations.ts'
import { roundMoney, roundToRupee } from '../../toolkit/rules/inr.ts'
import type { BatchRow, Catalogue, SavedBill, SavedLine } from '../operations.ts'
import { noSellingPrices, productsOfKind } from './assets.ts'
import { type BillingItem, type Pricing, percentOf, withFigures } from './line.ts'
import { type BillTotals, billTotals, lineRate, type Round } from './trade-math.ts'

/** Returns a product that is no longer in the list, as far as the saved line tells of it. */
function goneProduct(line: SavedLine): Product {
  const half = savedRate(line) / 2
  return {
    id: line.prod_id,
    prod_name: line.prod_name || `Product ${line.prod_id}`,
    hsn_code: line.hsn_code ?? '',
    uom_id: line.uom_id ?? 0,
    uom: line.uom ?? '',
    tax_id: 0,
    cgst: half,
    sgst: half,
    prod_cat: 0,
    ledg_stat: line.ledg_stat ?? 0,
    loose_stat: line.loose_stat ?? 0,
    sales_uom_id: line.sales_uom_id ?? 0,
    sales_uom_name: line.sales_uom_name ?? '',
    loose_count: 0,
    batch_id: line.batch_id ?? null,
    cp: 0,
    prod_price: line.price,
    mrp: line.mrp ?? 0,
    ...noSellingPrices,
    barcode: line.barcode ?? '',
    ...(line.block_id && { block_id: line.block_id }),
  }
}

/** The GST rate that a line was saved with. Bills of long ago kept none: their lines have the product's present one. */
export const savedRate = ({ tax_percent, taxPercent, mas_cgst, mas_sgst }: Partial<SavedLine>) => tax_percent ?? taxPercent ?? (mas_cgst ?? 0) + (mas_sgst ?? 0)

/** True when the server doesn't say with what GST rate a line was saved: only the product tells it. */
export const lacksRate = ({ tax_percent, taxPercent, mas_cgst }: Partial<SavedLine>) => (tax_percent ?? taxPercent ?? mas_cgst) == null

/** Returns the lines whose GST nobody knows; none when no GST is charged. */
export const unratedLines = <Line extends { isRateLost?: true }>(lines: readonly Line[], { untaxed, taxFree }: Pick<Pricing, 'untaxed' | 'taxFree'>) =>
  untaxed || taxFree ? [] : lines.filter(({ isRateLost }) => isRateLost)

/** Bills without GST in the price take the product's rate of today, the others keep the rate that they were saved with. */
function rateOf(line: SavedLine, product: Pick<Product, 'cgst' | 'sgst'>, { est_stat, gst_price_mode }: SavedBill) {
  if (est_stat === 1) return { cgst: 0, sgst: 0 }
  const isKept = gst_price_mode === 1 && (line.tax_percent ?? line.taxPercent) != null
  return isKept ? { cgst: savedRate(line) / 2, sgst: savedRate(line) / 2 } : { cgst: product.cgst || 0, sgst: product.sgst || 0 }
}

/** Returns the rates of a product today. A saved bill tells them with its lines: this PC's catalogue may be an older copy. An order has only its own rates there. */
const ratesToday = ({ tax_percent, taxPercent, mas_cgst, mas_sgst }: SavedLine, listed: Product) =>
  (tax_percent ?? taxPercent) == null || mas_cgst == null ? listed : { cgst: mas_cgst, sgst: mas_sgst ?? 0 }

export interface Reopened {
  lines: BillingItem[]
  /** Places of lines whose product is no longer sold. */
  gone: number[]
}

/**
 * Returns the `lines` of a saved bill as the page has them. `gone`: the places of lines whose product is no longer sold. `untaxed`: the seller charges no GST.
 * `round`: how their amounts are rounded to paise, if not by `roundMoney`.
 */
export function reopenedLines(bill: SavedBill, { products, batches }: Pick<Catalogue, 'products' | 'batches'>, untaxed = false, round?: Round): Reopened {
  const inclusive = bill.gst_price_mode === 1
  const known = productsOfKind(bill, products)
  const soldFrom = new Set(bill.items.map(({ batch_id }) => batch_id))
  const ofBatch = new Map<number | null, BatchRow>()
  // A batch with a product code is in the list twice: with its barcode, then with the code in its place.
  for (const batch of batches) if (soldFrom.has(batch.batch_id) && !ofBatch.has(batch.batch_id)) ofBatch.set(batch.batch_id, batch)
  const gone: number[] = []
  const lines = bill.items.map((line, place) => {
    const found = known.get(line.prod_id)
    if (!found) gone.push(place)
    const product = found ?? goneProduct(line)
    const batch_id = line.batch_id || null
    return withFigures<Omit<BillingItem, 'amount' | 'exclusivePrice' | 'cgstAmount' | 'sgstAmount' | 'totalAmount'>>(
      {
        ...product,
        ...ofBatch.get(batch_id), // an older one has its own barcode, and its own price for each type of customer
        ...rateOf(line, found ? ratesToday(line, found) : product, bill),
        ...(!found && lacksRate(line) && { isRateLost: true as const }),
        batch_id,
        ecom_stat: line.ecom_stat ?? product.ecom_stat ?? 0,
        ecom_batch_id: batch_id ?? product.batch_id ?? null,
        qty: line.qty,
        free_qty: line.free_qty || 0,
        mrp: line.mrp || (inclusive ? 0 : product.mrp || 0),
        prod_price: line.price || 0,
        productDiscount: line.productDiscount || 0,
        discPercentage: line.disc_percentage || percentOf(line.productDiscount || 0, line.qty * line.price), // a proforma keeps only the rupees
        groupDiscount: 0,
        discountReason: '',
        part: line.part || 0,
        part_wdv: line.part_wdv || 0,
        serial_num: line.serial_num ?? '',
        ...(Number(line.area_extra) > 0 && { areaPrice: { base: roundMoney(line.price - Number(line.area_extra)), extra: Number(line.area_extra) } }),
      },
      { inclusive, untaxed, round },
    )
  })
  return { lines, gone }
}

const nothing: Catalogue = { products: [], batches: [], customers: [] }

/** The figures of a line as they were saved; bills of long ago kept none. */
const asSaved = (line: BillingItem, { tot_price, tot_cgst, tot_sgst }: SavedLine): BillingItem =>
  tot_price === null || tot_price === undefined ? line : { ...line, amount: tot_price, cgstAmount: tot_cgst || 0, sgstAmount: tot_sgst || 0 }

/** Returns what would be lost if somebody else's change were overwritten, as a text to compare. */
const contentOf = ({ customer_id, inv_num, inv_date, est_stat, gst_price_mode, discount_amt, spec_note, items }: SavedBill) =>
  JSON.stringify([
    customer_id,
    inv_num,
    inv_date,
    est_stat,
    gst_price_mode,
    discount_amt,
    spec_note,
    ...items.map(({ prod_id, batch_id, qty, free_qty, price, productDiscount }) => [prod_id, batch_id, qty, free_qty, price, productDiscount]),
  ])

/** True when the saved bill has GST, in its totals or on one of its lines. */
export const wasTaxed = ({ tot_cgst, tot_sgst, items }: SavedBill) =>
  [{ tot_cgst, tot_sgst }, ...items].some(kept => Number(kept.tot_cgst) + Number(kept.tot_sgst) > 0)

/**
 * Returns whether a saved bill charges GST. False: it has none, although its `products` have a GST rate today. Null: that can't be told, as for an estimate, or
 * when no product that was paid for has a rate.
 */
export function keptGst(saved: SavedBill, products: readonly Product[]) {
  if (wasTaxed(saved)) return true
  const isTold = [saved, ...saved.items].some(({ tot_cgst }) => tot_cgst != null)
  const known = productsOfKind(saved, products)
  const isRated = (id: number) => lineRate(known.get(id) ?? { cgst: 0, sgst: 0 }) > 0
  const hasRate = saved.items.some(({ prod_id, price, tot_price }) => Number(tot_price ?? price) > 0 && isRated(prod_id)) // free goods have no GST anyway
  return isTold && hasRate && saved.est_stat !== 1 ? false : null
}

/**
 * Returns a saved bill as fields of the page. `gone`: the places of lines whose product is no longer sold. Without a `catalogue` the lines have the saved
 * amounts, for a printout. `untaxed` and `round`: as for `reopenedLines`.
 */
export function billFromSaved(saved: SavedBill, catalogue = nothing, untaxed = false, round?: Round) {
  const inclusive = saved.gst_price_mode === 1
  const { lines, gone } = reopenedLines(saved, catalogue, untaxed, round)
  return {
    lines: catalogue === nothing ? lines.map((line, place) => asSaved(line, saved.items[place]!)) : lines,
    gone,
    party: catalogue.customers.find(({ id }) => id === saved.customer_id) ?? saved.customer ?? null,
    savedId: saved.id ?? null,
    savedDate: saved.inv_date,
    chargesGst: (wasTaxed(saved) || null) as boolean | null,
    found: contentOf(saved),
    number: saved.inv_num,
    date: saved.inv_date,
    inclusive,
    salesType: saved.salesType === 1 ? (1 as const) : (0 as const),
    customerType: inclusive ? saved.cus_pr_type : null, // the others are not priced by it
    overallDiscount: saved.discount_amt || 0,
    discountReason: saved.discount_reason ?? '',
    note: saved.spec_note ?? '',
  }
}

/** Returns the totals that a bill was saved with. `grandTotal` has paise, `rounded` hasn't. Totals that an old bill lacks are summed up from `lines`. */
export function savedTotals(saved: SavedBill, lines: readonly BillingItem[]): BillTotals {
  const sum = (of: (line: BillingItem) => number) => lines.reduce((all, line) => all + of(line), 0)
  const discount = saved.discount_amt || 0
  const { tot_amt, tot_cgst, tot_sgst }: Partial<SavedBill> = saved.tot_amt ? saved : {} // some servers send 0 for totals that were never saved
  const subtotal = tot_amt ?? sum(({ amount }) => amount)
  const cgst = tot_cgst ?? sum(({ cgstAmount }) => cgstAmount)
  const sgst = tot_sgst ?? sum(({ sgstAmount }) => sgstAmount)
  const billed = billTotals(lines, { taxed: cgst + sgst > 0, overallDiscount: discount })
  const isSame = roundMoney(billed.subtotal) === subtotal && billed.cgst === cgst && billed.sgst === sgst
  const added = roundMoney(isSame ? billed.grandTotal : subtotal + cgst + sgst - discount) // the saved taxes are rounded, and may miss a paisa
  const total = saved.grand_tot_amt || added
  // Some totals were saved in whole rupees: what was rounded off shows in the sum of the parts.
  const grandTotal = Number.isInteger(total) && Math.abs(total - added) < 1 ? added : total
  const rounded = roundToRupee(total)
  return { discount, subtotal, cgst, sgst, tax: roundMoney(cgst + sgst), grandTotal, rounded, roundOff: rounded - grandTotal }
}
