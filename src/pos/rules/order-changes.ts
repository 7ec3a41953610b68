// Joins what two counters have changed in the same held order. An order names the versions from which it was made. So a counter knows what it has changed since
// the last version that the other one has seen, and makes just these changes to the other's version: no dish gets lost, is cooked twice or billed twice.
import type { Product } from '../../masters/operations.ts'
import { roundMoney, roundQuantity } from '../../toolkit/rules/inr.ts'
import { areaExtra } from '../../trade/rules/area-price.ts'
import { type BillingItem, editLine, newLine, type Pricing, withFigures } from '../../trade/rules/line.ts'
import { lineOf } from '../../trade/rules/lines.ts'
import type { HeldOrder, OnBill } from './held-order.ts'
import type { Cooking } from './kitchen.ts'
import type { Terms } from './order-terms.ts'

/** Quantities by product. */
type Quantities = Readonly<Record<string, number>>

/** The quantities of an order at one moment, and its terms. */
export interface Version {
  /** The `id` of the held order. 0 while it isn't saved. */
  id: number
  /** All dishes on the bill. */
  ordered: Quantities
  /** Those of them that guests have ordered by phone. */
  byPhone: Quantities
  /** What was sent to the kitchen. */
  sent: Quantities
  /** The price of one piece of each dish, less its discount, and without what the restaurant's area adds. Missing in versions of an earlier Nivra. */
  prices?: Quantities
  /** What was entered beside the dishes, such as customer and discount. */
  terms?: Terms
}
/** An order names at most so many versions: no counter has an older one open any more. */
const MOST = 12

const priceOf = (line: BillingItem) => roundMoney((line.prod_price - areaExtra(line)) * (1 - line.discPercentage / 100))

/** Returns the quantities and prices that are on the bill now. `sent`: what was sent to the kitchen. */
export function versionOf(id: number, { lines, held }: Pick<OnBill, 'lines' | 'held'>, { sent }: Pick<Cooking, 'sent'>): Version {
  const ordered: Record<string, number> = {}
  for (const line of lines) ordered[line.id] = roundQuantity((ordered[line.id] ?? 0) + line.qty)
  return { id, ordered, byPhone: Object.fromEntries(held), sent, prices: Object.fromEntries(lines.map(line => [line.id, priceOf(line)])) }
}

/** Returns the field `past` of a held order that is made from these versions. */
export const pastOf = (versions: readonly Version[]) => (versions.length > 0 ? { past: versions.slice(-MOST) } : {})

/** Returns the ids of the versions that the counter with this order has seen. `from`: the version that it has opened. */
export const seenIn = ({ id, past = [] }: Pick<HeldOrder, 'id' | 'past'>, from: number | null = null) => [id, from, ...past.map(({ id }) => id)]

/**
 * Returns the last of this counter's `versions` that another counter has seen, too. `there`: the other counter's order. If that names none of them, as with an
 * earlier Nivra, returns the last one. Every counter has seen version 0, the order of guests who order by phone.
 */
function lastShared(versions: readonly Version[], there: HeldOrder | undefined) {
  const seen = there && [0, ...seenIn(there)]
  return versions.findLast(({ id }) => seen?.includes(id)) ?? versions.at(-1)
}

/** Returns `now` less `before` for each product. */
const difference = (now: Quantities, before: Quantities): Record<string, number> =>
  Object.fromEntries(Object.keys({ ...before, ...now }).map(id => [id, roundQuantity((now[id] ?? 0) - (before[id] ?? 0))]))

/** Returns how many more of each dish were ordered at the counter since `before`, below 0 for fewer. Guests' further orders by phone don't count. */
function orderedSince(before: Version, now: Version) {
  const more = difference(now.ordered, before.ordered)
  for (const [id, qty] of Object.entries(now.byPhone)) more[id] = roundQuantity((more[id] ?? 0) - qty + (before.byPhone[id] ?? 0))
  return more
}

/** Divides the lines: `taken` has these quantities of each dish, from its last lines, and `left` has the rest. Quantities below 0 count as 0. */
function divide(lines: readonly BillingItem[], quantities: Quantities, pricing: Pricing) {
  const wanted = { ...quantities }
  const [taken, left]: [BillingItem[], BillingItem[]] = [[], []]
  for (const line of lines.toReversed()) {
    const qty = Math.min(wanted[line.id] ?? 0, line.qty)
    if (qty > 0) {
      wanted[line.id] = roundQuantity(wanted[line.id]! - qty)
      taken.unshift(qty < line.qty ? editLine({ ...line, free_qty: 0, isServed: 0 }, 'qty', qty, pricing).line : line)
    }
    if (qty <= 0) left.unshift(line)
    else if (qty < line.qty) left.unshift(editLine(line, 'qty', roundQuantity(line.qty - qty), pricing).line)
  }
  return { taken, left }
}

/** What a counter has changed in an order. */
export interface Changes {
  /** The order before these changes. */
  before: Version
  /** How many more of each dish were ordered, below 0 for fewer. */
  ordered: Quantities
  /** The lines that were added. Where only the quantity has grown, the line has the additional quantity. */
  added: BillingItem[]
  /** The lines whose price or discount was changed. */
  repriced: BillingItem[]
  /** What the kitchen was told: `sent` is below 0 for cancelled dishes. */
  told: Cooking
}

/**
 * Returns what was changed on the bill since the last version that the other counter has seen. `versions`: those from which the bill was made, the oldest
 * first. `there`: the other counter's order; without it the last version counts. `products`: those with the usual prices, for dishes that were added.
 */
export function changesSince(
  versions: readonly Version[],
  there: HeldOrder | undefined,
  bill: Pick<OnBill, 'lines' | 'held'>,
  cooking: Cooking,
  pricing: Pricing,
  products: readonly Product[] = [],
): Changes {
  const now = versionOf(0, bill, cooking)
  const before = lastShared(versions, there) ?? now
  const ordered = orderedSince(before, now)
  const told = { ...cooking, sent: difference(now.sent, before.sent), numbers: there ? cooking.numbers.filter(number => !there.kotNos.includes(number)) : [] }
  const usual = ({ id, batch_id }: BillingItem) => {
    const product = products.find(product => product.id === id)
    return product && priceOf(newLine(product, 1, batch_id, pricing))
  }
  const repriced = bill.lines.filter(line => (before.prices?.[line.id] ?? usual(line) ?? priceOf(line)) !== priceOf(line))
  return { before, ordered, added: divide(bill.lines, ordered, pricing).taken, repriced, told }
}

/** Returns `lines` followed by the `added` lines. A dish that is in both stays one line, with the sum of the quantities. */
export function withAdded(lines: readonly BillingItem[], added: readonly BillingItem[], pricing: Pricing) {
  const all = [...lines]
  for (const line of added) {
    const place = lineOf(all, { ...line, batchId: line.batch_id }, 'plain')
    if (place < 0)
      all.push(withFigures(line, pricing)) // the line may come from a bill whose prices include GST, while these don't
    else all[place] = editLine(all[place]!, 'qty', roundQuantity(all[place]!.qty + line.qty), pricing).line
  }
  return all
}

/** Returns the lines of another counter's order with these changes. A dish that both counters have taken off is taken off once. */
export function withChanges(there: Pick<OnBill, 'lines' | 'held'>, { before, ordered, added, repriced }: Changes, pricing: Pricing) {
  const theirs = orderedSince(before, versionOf(0, there, before))
  /** What was taken off here, without what the other counter has taken off, too. */
  const less = Object.fromEntries(Object.entries(ordered).map(([id, more]) => [id, roundQuantity(Math.min(theirs[id] ?? 0, 0) - more)]))
  const left = divide(there.lines, less, pricing).left.map(line => {
    const here = repriced.find(({ id, batch_id }) => id === line.id && batch_id === line.batch_id)
    return here ? editLine(here, 'qty', line.qty, pricing).line : line
  })
  return withAdded(left, added, pricing)
}

/** Returns what the kitchen has of an order, with what another counter has `told` it. */
export const withTold = ({ sent, numbers, names }: Cooking, told: Cooking): Cooking => ({
  sent: Object.fromEntries(Object.keys({ ...sent, ...told.sent }).map(id => [id, Math.max(roundQuantity((sent[id] ?? 0) + (told.sent[id] ?? 0)), 0)])),
  numbers: [...numbers, ...told.numbers],
  names: { ...told.names, ...names },
})
