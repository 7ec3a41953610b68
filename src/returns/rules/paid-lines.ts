// Works out what was paid for a bill's lines where only the list of bills shows a discount: on the lines of one GST rate before tax, or on the whole bill.
import { lessParts, sharedParts, spread } from '../../books/shared-discount.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import type { BillLine } from '../operations.ts'

/** A bill's totals in the list of bills. */
export type BillSums = Record<'id' | 'av_amt' | 'cgst_amt' | 'sgst_amt' | 'igst_amt' | 'grand_tot_amt', number>

/** Totals are rounded to whole rupees: up to this, a difference is no discount. */
const ROUNDING = 0.5

const taxOf = ({ tot_cgst, tot_sgst }: Record<'tot_cgst' | 'tot_sgst', number>) => tot_cgst + tot_sgst

function paidOf(lines: readonly BillLine[], { av_amt, cgst_amt, sgst_amt, igst_amt, grand_tot_amt }: BillSums): readonly BillLine[] {
  const billed = lines.map(({ tot_price = 0, tot_cgst = 0, tot_sgst = 0, ...line }) => ({ ...line, tot_price, tot_cgst, tot_sgst }))
  const worths = (of: typeof billed) => of.map(line => line.tot_price + taxOf(line))
  const letOff = (of: typeof billed) => roundMoney(sumOf(worths(of)) - grand_tot_amt)
  const tax = cgst_amt + sgst_amt + igst_amt
  const lessTax = roundMoney(sumOf(billed.map(taxOf)) - tax)
  // The lines of a bill without tax may still have tax amounts: that difference is no discount.
  if (letOff(billed) <= ROUNDING || (tax === 0 && lessTax > 0)) return lines
  const sharing = billed.map(({ cgst, sgst, tot_price: amount }) => ({ rate: cgst + sgst, amount }))
  const isShared = lessTax > 0.01 * lines.length
  const parts = isShared ? sharedParts(sharing, { taxable: av_amt, tax, discount: letOff(billed) + ROUNDING }) : []
  const own = lessParts(billed, parts, 'tot_price', 'tot_cgst', 'tot_sgst')
  const rest = letOff(own)
  const discounts = rest > ROUNDING ? spread(rest, worths(own)) : []
  return own.map((line, place) => ({ ...line, bill_discount: discounts[place] ?? 0 }))
}

/**
 * Some servers show a discount only in the totals of a bill (`bills`). Returns the bills' lines less such discounts. A discount on the whole bill is divided
 * among its lines, as `bill_discount`. A discount on one GST rate is taken off the lines' amounts.
 */
export function paidLines(lines: readonly BillLine[], bills: readonly BillSums[]): BillLine[] {
  const sums = new Map(bills.map(bill => [bill.id, bill]))
  return [...groupsOf(lines, ({ bill_id }) => bill_id)].flatMap(([id, own]) => {
    const bill = sums.get(id)
    return bill ? paidOf(own, bill) : own
  })
}
