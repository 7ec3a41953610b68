// Some areas of a restaurant cost more: the same amount for each item. The line keeps that amount, so that an order can move to another area, or be put aside
// and come back, and is priced right there.
import { compareMoney, roundMoney } from '../../toolkit/rules/inr.ts'
import { type BillingItem, editLine, type Pricing } from './line.ts'
import { convertPrice, lineRate } from './trade-math.ts'

/** Returns what the restaurant's area adds to a line's price; 0 once another price was typed. */
export const areaExtra = ({ areaPrice, prod_price }: Pick<BillingItem, 'areaPrice' | 'prod_price'>) =>
  areaPrice && compareMoney(areaPrice.base + areaPrice.extra, prod_price) === 0 ? areaPrice.extra : 0
const isTyped = ({ areaPrice, prod_price }: BillingItem) => areaPrice !== undefined && compareMoney(areaPrice.base + areaPrice.extra, prod_price) !== 0

/**
 * Returns the line at its own price plus `extra`, the rupees that a restaurant's area adds to each price; 0: none. Free lines stay free, and a price that the
 * user has typed over the area's stays as it is.
 */
export const inArea = (line: BillingItem, extra: number, pricing: Pricing) =>
  withExtra(line, pricing.own ? roundMoney(convertPrice(extra, pricing.own, pricing, lineRate(line))) : extra, pricing)

function withExtra(line: BillingItem, extra: number, pricing: Pricing): BillingItem {
  if (isTyped(line) || line.areaPrice?.extra === extra) return line
  const base = line.areaPrice?.base ?? line.prod_price
  if (!(base > 0)) return line
  const price = extra === 0 ? base : roundMoney(base + extra)
  const priced = price === line.prod_price ? line : editLine(line, pricing.mrpPricing ? 'mrp' : 'prod_price', price, pricing).line
  return { ...priced, areaPrice: { base, extra } }
}

/** Returns the lines of guests who have moved to another area, at its prices. Lines that had no area's price stay, such as those of a sales order. */
export const movedToArea = (lines: readonly BillingItem[], extra: number, pricing: Pricing) =>
  lines.map(line => (line.areaPrice ? inArea(line, extra, pricing) : line))

/** Returns the line, changed by `change`. What a restaurant's area adds to the price is taken off before, and added again afterwards. */
export function atOwnPrice(line: BillingItem, pricing: Pricing, change: (own: BillingItem) => BillingItem): BillingItem {
  const extra = areaExtra(line)
  if (!line.areaPrice || isTyped(line)) return change(line)
  const own = withExtra(line, 0, pricing)
  const changed = change(own)
  return changed === own ? line : withExtra({ ...changed, areaPrice: undefined }, extra, pricing)
}
