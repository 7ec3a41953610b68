// Lines that came from a sales order. They follow estimate mode, and get back what the order promised.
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
