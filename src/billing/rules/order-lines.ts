// How the bill's lines change when estimate mode is switched on or off. Lines of a sales order lose their GST in an estimate, and get it back afterwards.
import type { Product } from '../../masters/operations.ts'
import { type BillingItem, type Pricing, withFigures } from '../../trade/rules/line.ts'

const promised = ['qty', 'prod_price', 'productDiscount'] as const
const figures = ['amount', 'cgstAmount', 'sgstAmount', 'totalAmount'] as const

/** A line's GST rates, price and amounts as its sales order had them when it was loaded. */
export type OrderSnapshot = Pick<BillingItem, 'cgst' | 'sgst' | (typeof promised)[number] | (typeof figures)[number]>

export interface OrderLine extends BillingItem {
  __soGst?: OrderSnapshot
}

/**
 * Returns the line of a sales order without GST for an estimate, else with the order's GST rates, and its exact amounts if quantity, price and discount are
 * unchanged. Other lines stay as they are.
 */
export function inMode(line: OrderLine, estimate: boolean, pricing: Pricing): OrderLine {
  const before = line.__soGst
  if (!before) return line
  if (estimate) return withFigures({ ...line, cgst: 0, sgst: 0 }, pricing)
  const rated = withFigures({ ...line, cgst: before.cgst, sgst: before.sgst }, pricing)
  if (promised.some(field => line[field] !== before[field])) return rated
  return { ...rated, ...Object.fromEntries(figures.map(field => [field, before[field]])) }
}

/**
 * Returns a line without GST rates with those of its product, for a bill that was an estimate and is one no more. Lines of a sales order, and lines with a
 * rate, stay as they are.
 */
export function taxedAgain(line: OrderLine, product: Pick<Product, 'cgst' | 'sgst'> | undefined, pricing: Pricing): OrderLine {
  if (line.__soGst || pricing.taxFree || !product || line.cgst || line.sgst) return line
  return withFigures({ ...line, cgst: product.cgst || 0, sgst: product.sgst || 0 }, pricing)
}
