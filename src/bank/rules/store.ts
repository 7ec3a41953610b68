// The file in which this PC keeps a company's bank statement and its matches. The fields are written in this order.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'

export type Side = 'CR' | 'DR'

export interface StatementLine {
  id: string
  /** The day; empty when the statement's date can't be read. */
  date: Day
  amount: number
  /** DR: out of the account, CR: into it. */
  type: Side
  ref: string
  desc: string
  /** The balance after this line, below zero when overdrawn. Null where the statement has none. */
  balance: number | null
  stmtId: string
}

/** A voucher on the server, by its kind and id. */
export interface Part {
  type: string
  id: number
}

/** A match: an amount of one line that belongs to one entry of the books. It has copies of both, to show when they are gone. */
export interface Allocation {
  id: string
  lineId: string
  /** The key of the entry. */
  key: string
  type: string
  /** The id of the entry. `sysAmount` and `sysDate` are the entry's, too. */
  sysId: number | string
  parts: Part[]
  label: string
  sysAmount: number
  sysDate: Day | null
  dir: Side
  amount: number
  ref: string
  bankDate: Day
  lineType: Side
  lineAmount: number
  lineDesc: string
  source: 'manual' | 'auto' | 'suggest'
  /** True when the server knows that the entry is matched. */
  synced: boolean
  createdAt: string
}

export interface Store {
  version: 1
  lines: StatementLine[]
  allocations: Allocation[]
  statements: { id: string; fileName: string; uploadedAt: string; lineCount: number }[]
  range: { from: string; to: string } | null
  updatedAt: string | null
}
export const emptyStore = (): Store => ({ version: 1, lines: [], allocations: [], statements: [], range: null, updatedAt: null })

/** Two amounts that differ by no more than this are the same. */
export const EPS = 0.005
export type State = 'open' | 'partial' | 'matched'
/** Returns how much of an amount is matched: nothing, a part or all. */
export const stateOf = (amount: number, given: number): State => (given <= EPS ? 'open' : given >= roundMoney(amount) - EPS ? 'matched' : 'partial')

/** Returns a reference as the bank has written it; "" for what only fills the cell, such as "-" or "000000". */
export const referenceIn = (text: string) => (/[\p{L}1-9]/u.test(text) ? text.trim() : '')

/** Returns the text by which equal lines are found. */
const contentOf = ({ date, type, amount, ref, desc }: Omit<StatementLine, 'id'>) => [date, type, amount.toFixed(2), referenceIn(ref), desc].join('|')

function hashOf(text: string) {
  let hash = 5381
  for (let place = 0; place < text.length; place++) hash = (Math.imul(hash, 33) + text.charCodeAt(place)) >>> 0
  return hash.toString(36)
}

/**
 * Returns the `store` with the lines of a statement that were missing there, and how many these are (`added`). Two equal lines in one statement count as two.
 */
export function withStatement(store: Store, read: readonly Omit<StatementLine, 'id'>[], fileName: string, now: Date) {
  const count = new Map<string, number>()
  for (const line of store.lines) count.set(contentOf(line), (count.get(contentOf(line)) ?? 0) + 1)
  const ids = new Set(store.lines.map(({ id }) => id))
  const seen = new Map<string, number>()
  const added: StatementLine[] = []
  for (const line of read) {
    const content = contentOf(line)
    const place = (seen.get(content) ?? 0) + 1
    seen.set(content, place)
    if (place <= (count.get(content) ?? 0)) continue
    let free = place
    const base = `L${hashOf(content)}_`
    while (ids.has(base + free)) free++ // other lines may have the same hash
    ids.add(base + free)
    added.push({ id: base + free, ...line })
  }
  if (added.length === 0) return { store, added: 0 }
  const statement = { id: added[0]!.stmtId, fileName, uploadedAt: now.toISOString(), lineCount: added.length }
  return { store: { ...store, lines: [...store.lines, ...added], statements: [...store.statements, statement] }, added: added.length }
}

/** Returns the reference to save with a matched entry: the references of its bank lines, joined by commas. When the lines have none, `ownRef` comes back. */
export function referenceToSave({ allocations }: Store, entryKey: string, ownRef: string) {
  const refs = allocations.flatMap(({ key, ref }) => (key === entryKey && String(ref ?? '').trim()) || []) // add-ons may give numbers, or none
  return ([...new Set(refs)].join(', ') || ownRef).slice(0, 255)
}
