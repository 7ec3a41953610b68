// Some areas of a restaurant cost more: for each item the same amount, whatever that costs. It is part of the line, so that an order can move to another
// area, be put aside, and come back, and costs what it costs there.
import { compareMoney, toPaise } from '../../toolkit/rules/inr.ts'
import { type BillingItem, editLine, type Pricing } from './line.ts'
import { asRead, lineRate } from './trade-math.ts'

/** What its area adds to a line, unless another price was typed since. */
export const areaExtra = ({ areaPrice, prod_price }: Pick<BillingItem, 'areaPrice' | 'prod_price'>) =>
  areaPrice && compareMoney(areaPrice.base + areaPrice.extra, prod_price) === 0 ? areaPrice.extra : 0
const isTyped = ({ areaPrice, prod_price }: BillingItem) => areaPrice !== undefined && compareMoney(areaPrice.base + areaPrice.extra, prod_price) !== 0

/** The line as it costs in an area. What is given away stays free, and a typed price stays as it is. */
export const inArea = (line: BillingItem, extra: number, pricing: Pricing) =>
  withExtra(line, pricing.own ? toPaise(asRead(extra, pricing.own, pricing, lineRate(line))) : extra, pricing)

function withExtra(line: BillingItem, extra: number, pricing: Pricing): BillingItem {
  if (isTyped(line) || line.areaPrice?.extra === extra) return line
  const base = line.areaPrice?.base ?? line.prod_price
  if (!(base > 0)) return line
  const price = extra === 0 ? base : toPaise(base + extra)
  const priced = price === line.prod_price ? line : editLine(line, pricing.mrpPricing ? 'mrp' : 'prod_price', price, pricing).line
  return { ...priced, areaPrice: { base, extra } }
}

/** Changes a line at the price that it has by itself; what its area adds comes on top again. */
export function atOwnPrice(line: BillingItem, pricing: Pricing, change: (own: BillingItem) => BillingItem): BillingItem {
  const extra = areaExtra(line)
  if (!line.areaPrice || isTyped(line)) return change(line)
  const own = withExtra(line, 0, pricing)
  const changed = change(own)
  return changed === own ? line : withExtra({ ...changed, areaPrice: undefined }, extra, pricing)
}
