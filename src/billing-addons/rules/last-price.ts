// Gives a line of the open bill the price that its customer last paid.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { type BillingItem, type Pricing, type UnitPrice, unitPriceOf, withFigures } from '../../trade/rules/line.ts'
import { convertPrice } from '../../trade/rules/trade-math.ts'

/** The price on the customer's newest bill with this product. */
export interface LastPrice {
  price: number
  /** 1: the prices of that bill include GST. */
  gst_price_mode: number
  disc_per_unit: number
  disc_percentage: number
  mrp: number | null
  inv_num: string
  inv_date: Day
}

const at = (line: BillingItem, { perUnit, ...price }: UnitPrice, pricing: Pricing) =>
  withFigures({ ...line, ...price, productDiscount: roundMoney(perUnit * line.qty) }, pricing)

/** True while the user hasn't changed the line's price, MRP or discount. False for lines without `customerPrice`. */
export function hasGivenPrice(line: BillingItem) {
  const { usual, own } = line.customerPrice ?? {}
  const given = own ?? usual
  return given !== undefined && (['prod_price', 'mrp', 'discPercentage'] as const).every(field => line[field] === given[field])
}

/** Returns the line at its usual price, marked to get the new customer's last price when that is known. The line must have `customerPrice`. */
export function awaitingLastPrice(line: BillingItem, pricing: Pricing): BillingItem {
  const { usual, own } = line.customerPrice!
  return { ...(own ? at(line, usual, pricing) : line), customerPrice: { usual, awaits: true } }
}

/** Returns the line without the mark that it waits for the customer's last price. Its price stays. */
export const notAwaiting = (line: BillingItem): BillingItem =>
  line.customerPrice?.awaits ? { ...line, customerPrice: { usual: line.customerPrice.usual } } : line

/**
 * Returns the line at the price that the customer last paid for the product, with the discount and the MRP of that bill (`last`). Without `last`, or if the
 * product was given free, the line stays. `rate`: the product's GST in percent, 0 when the bill has no GST.
 */
export function atLastPrice(line: BillingItem, last: LastPrice | undefined, rate: number, pricing: Pricing): BillingItem {
  const usual = unitPriceOf(line)
  const plain = { ...line, customerPrice: { usual } }
  if (!last || roundMoney(last.price - (last.disc_per_unit || 0)) <= 0) return plain
  const read = (price: number) => convertPrice(price, { inclusive: last.gst_price_mode === 1 }, pricing, rate)
  const prod_price = roundMoney(read(last.price))
  const perUnit = Math.max(Number(read(last.disc_per_unit || 0).toFixed(4)), 0)
  const saved = last.disc_percentage
  const isSaved = saved > 0 && roundMoney((prod_price * saved) / 100) === roundMoney(perUnit)
  const discPercentage = perUnit === 0 ? 0 : isSaved ? saved : roundMoney((perUnit / prod_price) * 100)
  const own = { prod_price, mrp: roundMoney(last.mrp || 0) || line.mrp, discPercentage, perUnit }
  return { ...at(line, own, pricing), customerPrice: { usual, own } }
}
