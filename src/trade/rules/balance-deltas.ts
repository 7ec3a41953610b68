// The ledger heads that a document moves, as a table for each kind. A save moves each by the difference to what the document had put on it before.
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { Split } from './money-split.ts'

/** What of a bill goes to the ledgers. */
export interface Posted extends Split {
  /** With tax, rounded to the rupee. */
  total: number
  cgst: number
  sgst: number
  /** 1: the two halves are IGST. */
  taxType: number
  /** Advances used. */
  advance: number
  /** 0: goods; 1: fixed assets, whose value is in their blocks. */
  assets: number
}

/** A head that a kind of document moves: `amount` raises its balance. Undefined: this document doesn't touch it. */
export interface HeadRow<Document> {
  /** The head's id, or a function that gets it from the document. */
  head: number | ((document: Document) => number | undefined)
  name: string
  amount(document: Document): number | undefined
  /** The head is written only when its amount changes. */
  ifChanged?: true
}

/** What a document has put on ledger heads, or on blocks of fixed assets: the amounts by id. */
export type Held = Record<number, number>

/** Adds up the `amount` of lines for each block of fixed assets, such as `{ 5: 1200 }` for the block with id 5. Goods don't count. */
export function blockAmounts(lines: readonly { block_id?: number; amount: number }[]) {
  const held: Held = {}
  for (const { block_id, amount } of lines) if (block_id) held[block_id] = roundMoney((held[block_id] ?? 0) + amount)
  return held
}

/** Returns by how much each amount has changed, such as `{ "head 8": 50, "head 9": 0 }`. `word`: what the ids belong to, "head", "block" or "advance". */
export const changesById = (word: string, before: Held, now: Held) =>
  Object.fromEntries(
    [...new Set([...Object.keys(before), ...Object.keys(now)].map(Number))].map(id => [`${word} ${id}`, roundMoney((now[id] ?? 0) - (before[id] ?? 0))]),
  )

/** Returns the id of the head that a row stands for in this document; undefined when the document doesn't touch it. */
export const headOf = <Document>({ head }: HeadRow<Document>, document: Document) => (typeof head === 'number' ? head : head(document))

/** Returns what a document adds to each ledger head in `rows`, such as `{ 8: 500 }` for the head with id 8. */
export function holdings<Document>(rows: readonly HeadRow<Document>[], document: Document) {
  const held: Held = {}
  for (const row of rows) {
    const head = headOf(row, document)
    if (head !== undefined) held[head] = roundMoney((held[head] ?? 0) + (row.amount(document) ?? 0))
  }
  return held
}

/** By how much a ledger head moves. `per_id`: its id. */
export interface BalanceDelta {
  per_id: number
  name: string
  diff: number
}

/**
 * Returns by how much (`diff`) a save must move each ledger head in `rows`. `now`: the document to save. `held`: what the document has already put on each
 * head, by the head's id. Heads with a `diff` of 0 are included, unless their row has `ifChanged`.
 */
export const balanceDeltas = <Document>(rows: readonly HeadRow<Document>[], now: Document, held: Held): BalanceDelta[] =>
  rows.flatMap(row => {
    const { name, amount, ifChanged } = row
    const head = headOf(row, now)
    if (head === undefined) return []
    const sum = amount(now)
    const diff = roundMoney((sum ?? 0) - (held[head] ?? 0))
    return diff !== 0 || (sum !== undefined && !ifChanged) ? { per_id: head, name, diff } : []
  })

/**
 * Returns by how much to move the ledger heads when a document is saved, without those that stay the same. `before`: the document as it was saved last,
 * undefined for a new one. If an amount goes to another head, all old amounts are taken off first, then all new ones are booked.
 */
export function headMoves<Document>(rows: readonly HeadRow<Document>[], now: Document, before?: Document): BalanceDelta[] {
  const moves = (of: (row: HeadRow<Document>) => [head: number | undefined, diff: number]) =>
    rows.flatMap(row => {
      const [head, diff] = of(row)
      return head === undefined || roundMoney(diff) === 0 ? [] : { per_id: head, name: row.name, diff: roundMoney(diff) }
    })
  const booked = moves(row => [headOf(row, now), row.amount(now) ?? 0])
  if (!before) return booked
  if (rows.some(row => headOf(row, now) !== headOf(row, before))) return [...moves(row => [headOf(row, before), -(row.amount(before) ?? 0)]), ...booked]
  return moves(row => [headOf(row, now), (row.amount(now) ?? 0) - (row.amount(before) ?? 0)])
}
