// What a counter knows of the order on its bill: from which versions it was made, and what the kitchen has. When another counter has changed or ended the order,
// `changesIn` says what must not be lost.
import type { Product } from '../../masters/operations.ts'
import type { Pricing } from '../../trade/rules/line.ts'
import { cookingOf, type HeldOrder, type OnBill } from './held-order.ts'
import { type Cooking, cancelledSince, nothingCooked } from './kitchen.ts'
import { type Changes, changesSince, pastOf, type Version, versionOf, withTold } from './order-changes.ts'
import { termsOf } from './order-terms.ts'

export interface OpenOrder {
  /** What the kitchen has of the order. */
  cooking: Cooking
  /** The versions from which the order was made, the oldest first. The last one is the order as it was opened here, or linked to its guests. */
  versions: readonly Version[]
  /** The held order as it was opened. */
  opened?: HeldOrder
}
/** A new order: the kitchen has nothing of it. */
export const newOrder: OpenOrder = { cooking: nothingCooked, versions: [], opened: undefined }

/** Returns the order that was just opened. `bill` must have its lines and terms already. `products`: see `cookingOf`. */
export function openedOrder(opened: HeldOrder, bill: OnBill, products?: readonly Product[]): OpenOrder {
  const cooking = cookingOf(opened, products)
  const version = { ...versionOf(opened.id, bill, cooking), terms: termsOf(bill, opened.discountPercent) }
  return { cooking, versions: [...(opened.past ?? []), version], opened }
}

/**
 * Returns what was changed on the bill since the last version that the other counter knows. `there`: the other counter's order. Without it, returns what was
 * changed since the order was opened here. A bill without a held order has no changes.
 */
export const changesIn = (
  { versions, cooking }: OpenOrder,
  bill: Pick<OnBill, 'lines' | 'held'>,
  { pricing, products }: { pricing: Pricing; products: readonly Product[] },
  there?: HeldOrder | null,
) => changesSince(versions, there ?? undefined, bill, cooking, pricing, products)

/** Returns a new order whose dishes the kitchen may have already. `told`: what it has of them. */
export const orderTold = (told: Changes['told']): OpenOrder => ({ ...newOrder, cooking: withTold(nothingCooked, told) })

/**
 * For an order that is left without saving, returns what must be saved all the same; undefined for nothing. That is the order as it was opened, if the kitchen
 * was told here to cancel some of its dishes: whoever opens it next sends them to the kitchen once more.
 */
export function asOpened({ opened, cooking, versions }: OpenOrder, now: Date): HeldOrder | undefined {
  if (opened && cancelledSince(cookingOf(opened), cooking).length > 0) return { ...opened, ...pastOf(versions), id: now.getTime(), kotted: { ...cooking.sent } }
}
