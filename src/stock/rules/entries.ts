// Entries of stock and of own use, as they are typed and as they are saved.
import type { StockEntry, StockedProduct } from '../operations.ts'

/** A product, or an entry of the day that is being corrected. */
export interface EntryRow {
  key: string
  prod_id: number
  prod_name: string
  cp: number
  entry?: StockEntry
}

/** A product's first entry stands in its own row; each further one gets a row at the end. */
export function entryRows(products: readonly StockedProduct[], entries: readonly StockEntry[]): EntryRow[] {
  const first = new Map<number, StockEntry>()
  for (const entry of entries) if (!first.has(entry.prod_id)) first.set(entry.prod_id, entry)
  const listed = new Set(products.map(({ id }) => id))
  const further = entries.filter(entry => first.get(entry.prod_id) !== entry || !listed.has(entry.prod_id))
  return [
    ...products.map(({ id, prod_name, cp }) => ({ key: `product:${id}`, prod_id: id, prod_name, cp, entry: first.get(id) })),
    ...further.map(entry => ({ key: `entry:${entry.id}`, prod_id: entry.prod_id, prod_name: entry.prod_name, cp: entry.stock_amt, entry })),
  ]
}

const dust = 1e-9

/** A save of the day's use that got no answer: what was typed, and what it would have made of the day. */
export interface Untold {
  typed: number
  total: number
}

/**
 * What a product's use of the day comes to, and how much it may be: what is left, and what the day has taken already. What an `untold` save has brought
 * doesn't come on top of itself when it is sent again.
 */
export function usedInDay({ typed, isWhole, saved, left, untold }: { typed: number; isWhole: boolean; saved: number; left: number; untold?: Untold }) {
  const isThere = untold?.typed === typed && Math.abs(saved - untold.total) < dust
  const total = isWhole ? typed : isThere ? saved : Number((saved + typed).toFixed(4))
  return { typed, total, room: left + saved }
}
export const overdrawn = ({ total, room }: { total: number; room: number }) => total > room + dust
