// How the bill's lines change when estimate mode is switched on or off. Lines of a sales order lose their GST in an estimate, and get it back afterwards.
import type { Product } from '../../masters/operations.ts'
import { type BillingItem, type Pricing, withFigures } from '../../trade/rules/line.ts'

const promised = ['qty', 'prod_price', 'productDiscount'] as const
const figures = ['amount', 'cgstAmount', 'sgstAmount', 'totalAmount'] as const

/** A line's GST rates, price and amounts as its sales order had them when it was loaded. */
export type OrderSnapshot = Pick<BillingItem, 'cgst' | 'sgst' | (typeof promised)[number] | (typeof figures)[number]> & Partial<Pick<Pricing, 'inclusive'>>

export interface OrderLine extends BillingItem {
  /** Only lines from a sales order have it. */
  __soGst?: OrderSnapshot
  /** The line had no GST in an estimate, and got it when the bill became an ordinary one. */
  hadNoGst?: true
}

/**
 * Returns a line from a sales order with the order's GST rates, or without GST for an estimate and where `pricing` is `taxFree`. An ordinary bill also gets
 * the order's exact amounts, unless the quantity, price or discount has changed, or whether prices include GST. Other lines stay as they are.
 */
export function withOrderTax(line: OrderLine, estimate: boolean, pricing: Pricing): OrderLine {
  const before = line.__soGst
  if (!before) return line
  if (estimate || pricing.taxFree) return withFigures({ ...line, cgst: 0, sgst: 0 }, pricing)
  const rated = withFigures({ ...line, cgst: before.cgst, sgst: before.sgst }, pricing)
  const isOtherMode = pricing.inclusive !== (before.inclusive ?? pricing.inclusive) // add-ons may leave it out
  if (isOtherMode || promised.some(field => line[field] !== before[field])) return rated
  return { ...rated, ...Object.fromEntries(figures.map(field => [field, before[field]])) }
}

/**
 * Returns the line with its product's GST rates, for an estimate that becomes an ordinary bill; for an `estimate` again without them. Lines that had GST in the
 * estimate or come from a sales order stay as they are. So do all lines when `pricing` is `taxFree`.
 */
export function withProductTax(line: OrderLine, estimate: boolean, product: Pick<Product, 'cgst' | 'sgst'> | undefined, pricing: Pricing): OrderLine {
  if (estimate) return line.hadNoGst ? withFigures({ ...line, cgst: 0, sgst: 0 }, pricing) : line
  if (line.__soGst || pricing.taxFree || !product || line.cgst || line.sgst) return line
  return withFigures({ ...line, cgst: product.cgst || 0, sgst: product.sgst || 0, hadNoGst: true }, pricing)
}
