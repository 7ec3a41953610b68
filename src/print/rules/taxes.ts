// Adds up a bill's taxes as they are printed: a row for each tax and rate, by the names that the company gave its taxes.

import type { TaxName } from '../../masters/operations.ts'
import { nameAt } from '../../masters/rules/tax.ts'
import { roundHalfUp, roundMoney } from '../../toolkit/rules/inr.ts'
import { lineRate, rateGroup } from '../../trade/rules/trade-math.ts'
import type { InvoiceData, PrintedLine, PrintMeta } from './document.ts'
import { showsGst, sumOf } from './print-meta.ts'
import { returnTypes } from './return-note.ts'

type Taxed = Pick<InvoiceData, 'items' | 'customer' | 'docType'>

/**
 * Returns a row for each tax and rate: ["CGST 9%", 45]. The amount is worked out on the taxable total of that rate. For a return, the saved taxes are added up
 * instead. With `withNil`, taxes of 0 % are listed too.
 */
export function taxBreakup({ items, customer, docType }: Taxed, withNil = false): [label: string, amount: number][] {
  const isBought = docType === 'PURCHASE' // these are rounded as on the supplier's paper
  const round = isBought ? roundHalfUp : roundMoney
  return [...new Set(items.map(rateGroup))].flatMap(group => {
    const lines = items.filter(line => rateGroup(line) === group)
    const taxable = sumOf(lines, 'amount')
    const half = (rate: number, booked: 'cgstAmount' | 'sgstAmount') => round(returnTypes.has(docType) ? sumOf(lines, booked) : (taxable * rate) / 100)
    const { cgst, sgst } = lines[0]!
    const [central, state] = [half(cgst, 'cgstAmount'), half(sgst, 'sgstAmount')]
    const rates: [tax: string, rate: number, amount: number][] =
      customer?.tax_type === 0
        ? [
            ['CGST', cgst, central],
            ['SGST', sgst, state],
          ]
        : [['IGST', cgst + sgst, isBought ? round((taxable * (cgst + sgst)) / 100) : roundMoney(central + state)]]
    return rates.filter(([, rate, amount]) => rate > 0 || amount > 0 || withNil).map(([tax, rate, amount]): [string, number] => [`${tax} ${rate}%`, amount])
  })
}

/**
 * Returns the taxes, total and round-off below an invoice's lines, rounded as printed, so that the column adds up exactly. With `withNil`, taxes of 0 % are
 * listed too. `isShown` false: no tax is listed.
 */
export function addedUp(data: Taxed & Pick<InvoiceData, 'totals'>, meta: PrintMeta, withNil = false, isShown = showsGst(data, meta)) {
  const { subtotal, discount, roundedGrandTotal, cgst, sgst } = data.totals
  const taxes = isShown ? taxBreakup(data, withNil) : []
  // The company may have given up its GSTIN since: what the bill charged still isn't a round-off.
  const tax = roundMoney(isShown ? taxes.reduce((sum, [, amount]) => sum + amount, 0) : cgst + sgst)
  const total = roundMoney(subtotal + tax - discount)
  return {
    /** By rate. Empty when none is shown. */
    taxes,
    /** All that the bill charged. */
    tax,
    /** Before rounding. */
    total,
    roundOff: roundMoney(roundedGrandTotal - total),
  }
}

/** Returns the company's own name for a line's tax. Undefined when the tax has no name, or the product's rate has changed since. */
export const namedTax = (line: Pick<PrintedLine, 'prod_id' | 'cgst' | 'sgst'>, names: TaxName[]) =>
  nameAt(
    lineRate(line),
    names.findLast(({ prod_id }) => prod_id === line.prod_id),
  )
