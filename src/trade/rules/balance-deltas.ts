// The ledger heads that a document moves, as a table for each kind. A save moves each by the difference to what the document had put on it before.
import { toPaise } from '../../toolkit/rules/inr.ts'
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
  head: number
  name: string
  amount(document: Document): number | undefined
  /** Asked for only when it changes. */
  ifChanged?: true
}

/** By head, what a document has put on the ledgers. */
export type Held = Record<number, number>

export const holdings = <Document>(rows: readonly HeadRow<Document>[], document: Document): Held =>
  Object.fromEntries(rows.map(({ head, amount }) => [head, amount(document) ?? 0]))

export interface BalanceDelta {
  per_id: number
  name: string
  diff: number
}

/** What brings the heads from what they hold of a document to what it says now. A head that it has left gives everything back. */
export const balanceDeltas = <Document>(rows: readonly HeadRow<Document>[], now: Document, held: Held): BalanceDelta[] =>
  rows.flatMap(({ head, name, amount, ifChanged }) => {
    const sum = amount(now)
    const diff = toPaise((sum ?? 0) - (held[head] ?? 0))
    return diff !== 0 || (sum !== undefined && !ifChanged) ? { per_id: head, name, diff } : []
  })
