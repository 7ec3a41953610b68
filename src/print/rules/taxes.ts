// A bill's taxes as it prints them: a row for each tax and rate, and the names that the company gave its taxes.

import type { TaxName } from '../../masters/operations.ts'
import { nameAt } from '../../masters/rules/tax.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'
import { lineRate, rateGroup } from '../../trade/rules/trade-math.ts'
import type { InvoiceData, PrintedLine } from './document.ts'
import { sumOf } from './print-meta.ts'
import { returnTypes } from './return-note.ts'

/** Taken on what is taxable at each rate, as the bill's own totals are, so that the column adds up. A return has its lines' share of the tax that was booked. */
export function taxBreakup({ items, customer, docType }: Pick<InvoiceData, 'items' | 'customer' | 'docType'>): [label: string, amount: number][] {
  const isWithinState = Number(customer?.tax_type) === 0
  return [...new Set(items.map(rateGroup))].flatMap(group => {
    const lines = items.filter(line => rateGroup(line) === group)
    const taxable = sumOf(lines, 'amount')
    const { cgst, sgst } = lines[0]!
    const [central, state] = [sumOf(lines, 'cgstAmount'), sumOf(lines, 'sgstAmount')]
    const rates: [string, number, number][] = isWithinState
      ? [
          ['CGST', cgst, central],
          ['SGST', sgst, state],
        ]
      : [['IGST', cgst + sgst, central + state]]
    const amount = (rate: number, booked: number) => toPaise(returnTypes.has(docType) ? booked : (taxable * rate) / 100)
    return rates.filter(([, rate]) => rate > 0).map(([tax, rate, booked]): [string, number] => [`${tax} ${rate}%`, amount(rate, booked)])
  })
}

export const namedTax = (line: Pick<PrintedLine, 'prod_id' | 'cgst' | 'sgst'>, names: TaxName[]) =>
  nameAt(
    lineRate(line),
    names.findLast(({ prod_id }) => Number(prod_id) === Number(line.prod_id)),
  )
