// The ledger heads that a document moves, as a table for each kind. A save moves each by the difference to what the document had put on it before.
import { toPaise } from '../../toolkit/rules/inr.ts'
import type { BillingItem } from './line.ts'
import type { Split } from './money-split.ts'

/** What a bill says to the ledgers. */
export interface Posted extends Split {
  /** With tax, rounded to the rupee. */
  total: number
  cgst: number
  sgst: number
  /** 1: the two halves are IGST. */
  taxType: number
  /** Advances used. */
  advance: number
  /** 0: goods; 1: fixed assets, whose value stands in their blocks. */
  assets: number
}

/** One head of a kind of document; the amount raises its balance. Nothing: this document doesn't touch it. */
export interface HeadRow<Document> {
  /** The document may name it. */
  head: number | ((document: Document) => number | undefined)
  name: string
  amount(document: Document): number | undefined
  /** Asked for only when it changes. */
  ifChanged?: true
}

/** By head, what a document has put on the ledgers. */
export type Held = Record<number, number>

/** What the lines put on each block of fixed assets. */
export function blockAmounts(lines: readonly Pick<BillingItem, 'block_id' | 'amount'>[]) {
  const held: Held = {}
  for (const { block_id, amount } of lines) if (block_id) held[block_id] = toPaise((held[block_id] ?? 0) + amount)
  return held
}

/** By how much the sums of one sort must follow. */
export const changeOf = (sort: string, from: Held, to: Held) =>
  Object.fromEntries(
    [...new Set([...Object.keys(from), ...Object.keys(to)].map(Number))].map(id => [`${sort} ${id}`, toPaise((to[id] ?? 0) - (from[id] ?? 0))]),
  )

const headOf = <Document>({ head }: HeadRow<Document>, document: Document) => (typeof head === 'number' ? head : head(document))

/** A head may have several rows. */
export function holdings<Document>(rows: readonly HeadRow<Document>[], document: Document) {
  const held: Held = {}
  for (const row of rows) {
    const head = headOf(row, document)
    if (head !== undefined) held[head] = toPaise((held[head] ?? 0) + (row.amount(document) ?? 0))
  }
  return held
}

export interface BalanceDelta {
  per_id: number
  name: string
  diff: number
}

/** What brings the heads from what they hold of a document to what it says now. A head that it has left gives everything back. */
export const balanceDeltas = <Document>(rows: readonly HeadRow<Document>[], now: Document, held: Held): BalanceDelta[] =>
  rows.flatMap(row => {
    const { name, amount, ifChanged } = row
    const head = headOf(row, now)
    if (head === undefined) return []
    const sum = amount(now)
    const diff = toPaise((sum ?? 0) - (held[head] ?? 0))
    return diff !== 0 || (sum !== undefined && !ifChanged) ? { per_id: head, name, diff } : []
  })

/**
 * The same row by row, in their order, for documents that move a head for each part of the money. One that has changed its heads is taken off
 * the earlier ones whole, and then booked anew.
 */
export function headMoves<Document>(rows: readonly HeadRow<Document>[], now: Document, before?: Document): BalanceDelta[] {
  const moves = (of: (row: HeadRow<Document>) => [head: number | undefined, diff: number]) =>
    rows.flatMap(row => {
      const [head, diff] = of(row)
      return head === undefined || toPaise(diff) === 0 ? [] : { per_id: head, name: row.name, diff: toPaise(diff) }
    })
  const booked = moves(row => [headOf(row, now), row.amount(now) ?? 0])
  if (!before) return booked
  if (rows.some(row => headOf(row, now) !== headOf(row, before))) return [...moves(row => [headOf(row, before), -(row.amount(before) ?? 0)]), ...booked]
  return moves(row => [headOf(row, now), (row.amount(now) ?? 0) - (row.amount(before) ?? 0)])
}
