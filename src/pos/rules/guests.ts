// Adds what guests order by phone to their bill. Only increases are added, so that a dish that the cashier has removed doesn't come back.
import type { Product } from '../../masters/operations.ts'
import { roundMoney, roundQuantity } from '../../toolkit/rules/inr.ts'
import { inArea } from '../../trade/rules/area-price.ts'
import { type BillingItem, editLine, newLine, type Pricing } from '../../trade/rules/line.ts'
import { convertPrice, inclusiveFigure, lineRate } from '../../trade/rules/trade-math.ts'
import type { GuestItem } from '../operations.ts'

/**
 * Returns the price of a dish for guests who order by phone. `paid`: the price with GST. `price` and `disc_percentage`: what to save with the order. These are
 * the MRP and its discount if the company sells by MRP, else `paid` and 0. `extra`: the area's extra price per item.
 */
export function dishPrice(product: Product, extra: number, pricing: Pricing) {
  const line = inArea(newLine(product, 1, null, pricing), extra, pricing)
  const paid = inclusiveFigure(line, pricing.inclusive, !pricing.untaxed)
  return { paid, ...(pricing.mrpPricing ? { price: line.prod_price, disc_percentage: line.discPercentage } : { price: paid, disc_percentage: 0 }) }
}

/** Why a party with an order at the counter can't order by phone: their dishes would be on no bill, and the kitchen wouldn't get them. */
export const orderedHere = 'These guests have an order at the counter. They can order by phone once it is billed.'

/**
 * Adds to a bill's lines what guests have newly ordered by phone. Returns the new `lines`, how many products were `added`, and how many are `lost` because they
 * aren't sold any more. Pass the returned `synced` to the next call.
 * `items`: the guests' whole order. `synced`: the quantities by product that the bill has already. `orderPrices`: whether the prices in `items` include GST.
 */
export function withGuests(
  lines: readonly BillingItem[],
  items: readonly GuestItem[],
  synced: Readonly<Record<string, number>>,
  { products, pricing, orderPrices = pricing }: { products: readonly Product[]; pricing: Pricing; orderPrices?: { inclusive: boolean } },
) {
  const now = [...lines]
  const taken: Record<string, number> = { ...synced }
  let [added, lost] = [0, 0]
  for (const { prod_id, qty, price, disc_percentage } of items) {
    const more = roundQuantity(qty - (synced[prod_id] ?? 0))
    if (more <= 0) continue // an older answer that has arrived late
    taken[prod_id] = qty
    const place = now.findIndex(({ id }) => id === prod_id)
    const product = products.find(({ id }) => id === prod_id)
    if (place >= 0) now[place] = editLine(now[place]!, 'qty', roundQuantity(now[place]!.qty + more), pricing).line
    else if (product) {
      let line = newLine(product, more, null, pricing)
      if (price) {
        const read = roundMoney(convertPrice(price, orderPrices, pricing, lineRate(product)))
        line = editLine(line, pricing.mrpPricing ? 'mrp' : 'prod_price', read, pricing).line
        line = { ...editLine(line, 'discPercentage', disc_percentage, pricing).line, isPromised: true }
      } else if (disc_percentage) line = editLine(line, 'discPercentage', disc_percentage, pricing).line // some servers send no price
      now.push(line)
    } else {
      lost++
      continue
    }
    added++
  }
  return { lines: now, added, lost, synced: taken }
}
