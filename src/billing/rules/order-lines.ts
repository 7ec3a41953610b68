// What estimate mode does to lines that are on the bill. Those of a sales order follow it, and get back what the order promised.
import type { Product } from '../../masters/operations.ts'
import { type BillingItem, type Pricing, withFigures } from '../../trade/rules/line.ts'

const promised = ['qty', 'prod_price', 'productDiscount'] as const
const figures = ['amount', 'cgstAmount', 'sgstAmount', 'totalAmount'] as const

/** The order's own rates, and the line as it stood when the order was loaded. */
export type OrderSnapshot = Pick<BillingItem, 'cgst' | 'sgst' | (typeof promised)[number] | (typeof figures)[number]>

export interface OrderLine extends BillingItem {
  __soGst?: OrderSnapshot
}

export function inMode(line: OrderLine, estimate: boolean, pricing: Pricing): OrderLine {
  const before = line.__soGst
  if (!before) return line
  if (estimate) return withFigures({ ...line, cgst: 0, sgst: 0 }, pricing)
  const rated = withFigures({ ...line, cgst: before.cgst, sgst: before.sgst }, pricing)
  if (promised.some(field => line[field] !== before[field])) return rated
  return { ...rated, ...Object.fromEntries(figures.map(field => [field, before[field]])) }
}

/** What an estimate left untaxed has its product's GST again: else a tax invoice would go out, and be declared, without any. */
export function taxedAgain(line: OrderLine, product: Pick<Product, 'cgst' | 'sgst'> | undefined, pricing: Pricing): OrderLine {
  if (line.__soGst || pricing.taxFree || !product || line.cgst || line.sgst) return line
  return withFigures({ ...line, cgst: product.cgst || 0, sgst: product.sgst || 0 }, pricing)
}
