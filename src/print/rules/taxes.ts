// A bill's taxes as it prints them: a row for each tax and rate, and the names that the company gave its taxes.

import { toPaise } from '../../toolkit/rules/inr.ts'
import { lineRate, rateGroup } from '../../trade/rules/trade-math.ts'
import type { InvoiceData, PrintedLine } from './document.ts'
import { sumOf } from './print-meta.ts'

/** Taken on what is taxable at each rate, as the bill's own totals are, so that the column adds up. */
export function taxBreakup({ items, customer }: Pick<InvoiceData, 'items' | 'customer'>): [label: string, amount: number][] {
  const isWithinState = Number(customer?.tax_type) === 0
  return [...new Set(items.map(rateGroup))].flatMap(group => {
    const lines = items.filter(line => rateGroup(line) === group)
    const taxable = sumOf(lines, 'amount')
    const { cgst, sgst } = lines[0]!
    const rates: [string, number][] = isWithinState
      ? [
          ['CGST', cgst],
          ['SGST', sgst],
        ]
      : [['IGST', cgst + sgst]]
    return rates.filter(([, rate]) => rate > 0).map(([tax, rate]): [string, number] => [`${tax} ${rate}%`, toPaise((taxable * rate) / 100)])
  })
}

export interface TaxName {
  prod_id: number
  tax_name: string
  tax_val: number
}

/** A line whose product has changed its tax since keeps its bare rate. */
export function namedTax(line: PrintedLine, names: TaxName[]) {
  const tax = names.findLast(({ prod_id }) => Number(prod_id) === Number(line.prod_id))
  return tax && Math.abs(lineRate(line) - Number(tax.tax_val)) < 0.001 ? tax.tax_name : undefined
}
