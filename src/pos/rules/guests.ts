// Adds what guests order by phone to their bill. Only increases are added, so that a dish that the cashier has removed doesn't come back.
import type { Product } from '../../masters/operations.ts'
import { toPaise, toThousandths } from '../../toolkit/rules/inr.ts'
import { inArea } from '../../trade/rules/area-price.ts'
import { type BillingItem, editLine, newLine, type Pricing } from '../../trade/rules/line.ts'
import { asRead, inclusiveFigure, lineRate } from '../../trade/rules/trade-math.ts'
import type { GuestItem } from '../operations.ts'

/**
 * The price of a dish for guests who order by phone. `paid`: what it costs on the bill, with GST. `price` and `disc_percentage`: as their order is saved, from
 * the MRP where the company's prices do.
 */
export function dishPrice(product: Product, extra: number, pricing: Pricing) {
  const line = inArea(newLine(product, 1, null, pricing), extra, pricing)
  const paid = inclusiveFigure(line, pricing.inclusive, !pricing.untaxed)
  return { paid, ...(pricing.mrpPricing ? { price: line.prod_price, disc_percentage: line.discPercentage } : { price: paid, disc_percentage: 0 }) }
}

/**
 * The lines with what is new in the guests' order. `synced`: the ordered quantities that are on the bill already, by product. `said`: whether the order's
 * prices include GST. `lost`: the number of products that can't be added.
 */
export function withGuests(
  lines: readonly BillingItem[],
  items: readonly GuestItem[],
  synced: Readonly<Record<string, number>>,
  { products, pricing, said = pricing }: { products: readonly Product[]; pricing: Pricing; said?: { inclusive: boolean } },
) {
  const now = [...lines]
  const taken: Record<string, number> = { ...synced }
  let [added, lost] = [0, 0]
  for (const { prod_id, qty, price, disc_percentage } of items) {
    const more = toThousandths(qty - (synced[prod_id] ?? 0))
    if (more <= 0) continue // an older answer that has arrived late
    taken[prod_id] = qty
    const place = now.findIndex(({ id }) => id === prod_id)
    const product = products.find(({ id }) => id === prod_id)
    if (place >= 0) now[place] = editLine(now[place]!, 'qty', toThousandths(now[place]!.qty + more), pricing).line
    else if (product) {
      let line = newLine(product, more, null, pricing)
      if (price) {
        const read = toPaise(asRead(price, said, pricing, lineRate(product)))
        line = editLine(line, pricing.mrpPricing ? 'mrp' : 'prod_price', read, pricing).line
        line = { ...editLine(line, 'discPercentage', disc_percentage, pricing).line, isPromised: true }
      }
      now.push(line)
    } else {
      lost++
      continue
    }
    added++
  }
  return { lines: now, added, lost, synced: taken }
}
