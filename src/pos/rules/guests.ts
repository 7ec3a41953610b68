// What guests order from their phones, on the bill. Only what has grown since is added: a dish that the cashier took off doesn't come back.
import type { Product } from '../../masters/operations.ts'
import { type BillingItem, editLine, newLine, type Pricing } from '../../trade/rules/line.ts'
import type { GuestItem } from '../operations.ts'

const exact = (qty: number) => Number(qty.toFixed(3))

/** `synced`: by product, how much of their order is on the bill already. */
export function withGuests(
  lines: readonly BillingItem[],
  items: readonly GuestItem[],
  synced: Readonly<Record<string, number>>,
  { products, pricing }: { products: readonly Product[]; pricing: Pricing },
) {
  const now = [...lines]
  const taken: Record<string, number> = { ...synced }
  let [added, lost] = [0, 0]
  for (const { prod_id, qty, price, disc_percentage } of items) {
    const more = exact(Number(qty) - (synced[prod_id] ?? 0))
    if (more <= 0) continue // an answer that was overtaken says less
    taken[prod_id] = Number(qty)
    const place = now.findIndex(({ id }) => id === Number(prod_id))
    const product = products.find(({ id }) => id === Number(prod_id))
    if (place >= 0) now[place] = editLine(now[place]!, 'qty', exact(now[place]!.qty + more), pricing).line
    else if (product) {
      let line = newLine(product, more, null, pricing)
      if (Number(price)) line = editLine(line, pricing.mrpPricing ? 'mrp' : 'prod_price', Number(price), pricing).line
      if (Number(disc_percentage)) line = editLine(line, 'discPercentage', Number(disc_percentage), pricing).line
      now.push(line)
    } else {
      lost++
      continue
    }
    added++
  }
  return { lines: now, added, lost, synced: taken }
}
