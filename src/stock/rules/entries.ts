// Rows and sums for entries of stock and of own use.
import type { StockEntry, StockedProduct } from '../operations.ts'

/** A row to type into: a product, or a saved entry of the day that is being corrected. */
export interface EntryRow {
  key: string
  prod_id: number
  prod_name: string
  cp: number
  entry?: StockEntry
}

/**
 * Returns the rows to type into: one for each product, then one for each further entry of the day. A product's first entry of the day is in the product's row.
 */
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

/** Returns the rows that were entered on Stock Entry: companies with a database of their own also list what came with purchases. */
export const onlyEntered = (rows: readonly StockEntry[]) => rows.filter(({ pur_id }) => !pur_id)

type Correction = Pick<StockEntry, 'qty' | 'stock_amt'>
/** True when another PC has corrected an entry since it was read: what is `saved` is neither that entry (`was`) nor what the user has typed (`mine`). */
export function correctedByOthers(was: StockEntry | undefined, mine: Correction, saved: readonly StockEntry[]) {
  const now = saved.find(({ id }) => id === was?.id)
  return now !== undefined && [was!, mine].every(({ qty, stock_amt }) => qty !== now.qty || stock_amt !== now.stock_amt)
}

/** True when a saved entry is still as it was read (`was`). */
export const isAsRead = (was: StockEntry | undefined, saved: readonly StockEntry[]) =>
  saved.some(({ id, qty, stock_amt }) => id === was?.id && qty === was.qty && stock_amt === was.stock_amt)

const dust = 1e-9

/** A save of the day's use that got no answer: the quantity typed, and what the day's total would be with it. */
export interface UnansweredUse {
  typed: number
  total: number
}

/**
 * Returns how much of a product will be used on a day (`total`), and how much may be used (`room`). The `typed` quantity is added to the `saved` one, or
 * replaces it if `replacesSaved`. `unanswered`: an earlier save without an answer, whose quantity isn't added twice.
 */
export function usedInDay({
  typed,
  replacesSaved,
  saved,
  inStock,
  unanswered,
}: {
  typed: number
  replacesSaved: boolean
  saved: number
  inStock: number
  unanswered?: UnansweredUse
}) {
  const isThere = unanswered?.typed === typed && Math.abs(saved - unanswered.total) < dust
  const total = replacesSaved ? typed : isThere ? saved : Number((saved + typed).toFixed(4))
  return { typed, total, room: inStock + saved }
}
/** True when more would be used on the day (`total`) than there is (`room`). */
export const overdrawn = ({ total, room }: { total: number; room: number }) => total > room + dust
