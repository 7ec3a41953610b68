// What a customer last paid for a product, put on a line of the open bill.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'
import { type BillingItem, type Pricing, type UnitPrice, unitDiscount, withFigures } from '../../trade/rules/line.ts'
import { asRead } from '../../trade/rules/trade-math.ts'

/** A customer's newest line of a product, in the price mode of its bill. */
export interface LastPrice {
  price: number
  /** 1: its prices include GST. */
  gst_price_mode: number
  disc_per_unit: number
  disc_percentage: number
  mrp: number | null
  inv_num: string
  inv_date: Day
}

export const priceOf = (line: BillingItem): UnitPrice => ({
  prod_price: line.prod_price,
  mrp: line.mrp,
  discPercentage: line.discPercentage,
  perUnit: unitDiscount(line),
})

const at = (line: BillingItem, { perUnit, ...price }: UnitPrice, pricing: Pricing) =>
  withFigures({ ...line, ...price, productDiscount: toPaise(perUnit * line.qty) }, pricing)

/** Nobody has changed its price since it was given. */
export function isUntouched(line: BillingItem) {
  const { usual, own } = line.customerPrice ?? {}
  const given = own ?? usual
  return given !== undefined && (['prod_price', 'mrp', 'discPercentage'] as const).every(field => line[field] === given[field])
}

/** Waits for the price of whoever is the customer now; until then it has the usual one. */
export function awaiting(line: BillingItem, pricing: Pricing): BillingItem {
  const { usual, own } = line.customerPrice!
  return { ...(own ? at(line, usual, pricing) : line), customerPrice: { usual, awaits: true } }
}

/** Waits no longer: it stays at the price that it has. */
export const atUsual = (line: BillingItem): BillingItem => (line.customerPrice?.awaits ? { ...line, customerPrice: { usual: line.customerPrice.usual } } : line)

/** The line at the customer's last price; as it is when there is none. `rate` is the product's own tax, 0 without GST. */
export function atLastPrice(line: BillingItem, last: LastPrice | undefined, rate: number, pricing: Pricing): BillingItem {
  const usual = priceOf(line)
  const plain = { ...line, customerPrice: { usual } }
  if (!last) return plain
  const read = (price: number) => asRead(price, { inclusive: last.gst_price_mode === 1 }, pricing, rate)
  const prod_price = toPaise(read(last.price))
  if (!(prod_price > 0)) return plain
  const perUnit = Math.max(Number(read(last.disc_per_unit || 0).toFixed(4)), 0)
  const saved = last.disc_percentage
  const isSaved = saved > 0 && toPaise((prod_price * saved) / 100) === toPaise(perUnit)
  const discPercentage = perUnit === 0 ? 0 : isSaved ? saved : toPaise((perUnit / prod_price) * 100)
  const own = { prod_price, mrp: toPaise(last.mrp || 0) || line.mrp, discPercentage, perUnit }
  return { ...at(line, own, pricing), customerPrice: { usual, own } }
}
