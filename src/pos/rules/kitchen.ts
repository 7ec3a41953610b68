// Compares the bill with what was sent to the kitchen: which dishes are new, and which must be cancelled.
import { roundQuantity } from '../../toolkit/rules/inr.ts'
import type { BillingItem } from '../../trade/rules/line.ts'

/** What was sent to the kitchen for an order. */
export interface Cooking {
  /** The sent quantities by product. */
  sent: Readonly<Record<string, number>>
  /** The numbers of the tickets, the oldest first. */
  numbers: readonly (number | string)[]
  /** The names of the products on these tickets. */
  names: Readonly<Record<string, string>>
}
export const nothingCooked: Cooking = { sent: {}, numbers: [], names: {} }

export interface Dish {
  id: string
  name: string
  qty: string
}
type Line = Pick<BillingItem, 'id' | 'prod_name' | 'qty' | 'free_qty' | 'isServed'>

/** [4, 7] → "#4, #7" */
export const numbered = (numbers: Cooking['numbers']) => numbers.map(number => `#${number}`).join(', ')

/** The quantities to cook by product, with free ones. What was served before isn't counted. */
function ordered(lines: readonly Line[]) {
  const dishes = new Map<string, { name: string; qty: number }>()
  for (const { id, prod_name, qty, free_qty, isServed = 0 } of lines) {
    const more = roundQuantity(qty + free_qty - isServed)
    if (more > 0) dishes.set(String(id), { name: prod_name, qty: roundQuantity((dishes.get(String(id))?.qty ?? 0) + more) })
  }
  return dishes
}

/**
 * Compares the bill's lines with what the kitchen has. Returns `fresh`, the dishes that must still be sent, and `cancelled`, the dishes that were sent and
 * aren't on the bill any more. `sent` and `names` are what the kitchen has once `fresh` is sent.
 */
export function forKitchen(lines: readonly Line[], { sent, names }: Cooking) {
  const dishes = ordered(lines)
  const fresh: Dish[] = []
  for (const [id, { name, qty }] of dishes) {
    const more = roundQuantity(qty - (sent[id] ?? 0))
    if (more > 0) fresh.push({ id, name, qty: String(more) })
  }
  const cancelled: Dish[] = []
  for (const [id, qty] of Object.entries(sent)) {
    const less = roundQuantity(qty - (dishes.get(id)?.qty ?? 0))
    if (less > 0) cancelled.push({ id, name: dishes.get(id)?.name ?? names[id] ?? `Item ${id}`, qty: String(less) })
  }
  return {
    fresh,
    cancelled,
    /** The sent quantities of the dishes on the bill, once `fresh` is sent. Those that were sent, but are too many now, still count until they are cancelled. */
    sent: Object.fromEntries([...dishes].map(([id, { qty }]) => [id, Math.max(qty, sent[id] ?? 0)])),
    names: { ...names, ...Object.fromEntries([...dishes].map(([id, { name }]) => [id, name])) },
  }
}

/** Returns all dishes that were sent to the kitchen, with their quantities, to cancel a whole order. */
export const allSent = ({ sent, names }: Cooking): Dish[] =>
  Object.entries(sent).flatMap(([id, qty]) => (qty > 0 ? [{ id, name: names[id] ?? `Item ${id}`, qty: String(roundQuantity(qty)) }] : []))

/** Returns what the kitchen has after it was told that the dishes in `cancelled` are cancelled. */
export const withoutCancelled = (cooking: Cooking, cancelled: readonly Dish[]): Cooking => ({
  ...cooking,
  sent: { ...cooking.sent, ...Object.fromEntries(cancelled.map(({ id, qty }) => [id, roundQuantity((cooking.sent[id] ?? 0) - Number(qty))])) },
})

/** Returns the dishes that the kitchen had `before`, and that it was told to cancel since. `now`: what it has now. */
export const cancelledSince = (before: Cooking, now: Pick<Cooking, 'sent'>): Dish[] =>
  allSent({ ...before, sent: Object.fromEntries(Object.entries(before.sent).map(([id, qty]) => [id, roundQuantity(qty - (now.sent[id] ?? 0))])) })

const items = (dishes: readonly Dish[]) => dishes.map(({ name, qty }) => ({ name, qty }))

/** Returns the ticket by which the kitchen cooks these dishes. */
export const newTicket = (kotNo: number, customerName: string, dishes: readonly Dish[], printerName?: string) => ({
  kotNo,
  customerName,
  items: items(dishes),
  ...(printerName && { printerName }),
})

/** Returns the ticket that tells the kitchen not to cook these dishes. `numbers`: the tickets with which the dishes were ordered. */
export const cancelTicket = (numbers: Cooking['numbers'], customerName: string, dishes: readonly Dish[], printerName?: string) => ({
  kotNo: 'CANCEL',
  heading: 'KOT CANCEL',
  notes: [...(numbers.length > 0 ? [`Against KOT: ${numbered(numbers)}`] : []), 'CANCELLED - do not prepare / stop these items.'],
  customerName: customerName || '-',
  items: items(dishes),
  ...(printerName && { printerName }),
})

/** The move of an order to another table. */
export interface Shift {
  /** The names of the tables. */
  from: string
  to: string
  waiter?: string
  customerName?: string
  /** The dishes that the kitchen has, and the numbers of their tickets. */
  data: { items: { name: string; qty: string }[]; kotNos: Cooking['numbers'] }
  printerName?: string
}
/** Returns the ticket that tells the kitchen that an order has moved to another table. `data`: the dishes that the kitchen has already. */
export const shiftTicket = ({ from, to, waiter, customerName, data, printerName }: Shift) => ({
  kotNo: 'SHIFT',
  heading: 'TABLE SHIFT',
  notes: [
    `FROM: ${from}`,
    `TO: ${to}`,
    ...(waiter ? [`Waiter: ${waiter}`] : []),
    ...(data.kotNos.length > 0 ? [`KOT: ${numbered(data.kotNos)}`] : []),
    `Already sent - do not cook again. Serve at ${to}.`,
  ],
  customerName: customerName || to,
  items: data.items,
  ...(printerName && { printerName }),
})
