// Works out what the goods or assets of a purchase cost. All lines together cost what the purchase puts on the head Purchases, or on blocks of fixed assets,
// after the discounts on lines, on rates and on the whole bill. Goods that go back to the supplier are refunded by the same shares.
import { roundMoney, sumOf } from '../toolkit/rules/inr.ts'
import { type Booked, lessParts, sharedParts, spread } from './shared-discount.ts'

export interface Figures {
  tot_price: number
  tot_cgst: number
  tot_sgst: number
}

/** A line, or several of a product, before the discount that lines share. */
export interface BilledLine extends Figures {
  /** Its GST, in percent. */
  rate: number
  /** The discount that the lines of its rate share, where that was kept. */
  shared?: number | null
}

/**
 * On a purchase, the lines of one GST rate may share a discount. Returns the lines, each less its part of that discount. `booked`: the totals of the purchase
 * after the discounts.
 */
export function withoutSharedDiscount<Line extends BilledLine>(lines: readonly Line[], booked: Booked): Line[] {
  const sharing = lines.map(({ rate, tot_price: amount, shared }) => ({ rate, amount, shared }))
  return lessParts<keyof Figures, Line>(lines, sharedParts(sharing, booked), 'tot_price', 'tot_cgst', 'tot_sgst')
}

/** Returns the amount of a line with its taxes. */
export const priceWithTax = ({ tot_price, tot_cgst, tot_sgst }: Figures) => tot_price + tot_cgst + tot_sgst

/** Divides `off`, which came off a whole bill after tax, among its lines. Returns a part for each line, in the ratio of their amounts with tax. */
export const partsOff = (off: number, lines: readonly Figures[]) => spread(off, lines.map(priceWithTax))

/** Returns what each line has cost. `total`: what is paid for the bill. `bearsTax`: the company can't claim the tax, so it is a part of the cost. */
export function lineCosts(billed: readonly BilledLine[], { total, bearsTax, ...booked }: Booked & { total: number; bearsTax: boolean }) {
  const lines = withoutSharedDiscount(billed, booked)
  const costs = lines.map(line => (bearsTax ? priceWithTax(line) : line.tot_price))
  const parts = partsOff(sumOf(costs) - total + (bearsTax ? 0 : booked.tax), lines)
  return costs.map((cost, place) => roundMoney(cost - parts[place]!))
}
