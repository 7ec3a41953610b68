// Moves the balances of heads, which are kept as one amount for each financial year.
import type { Day } from '../toolkit/rules/calendar.ts'
import { roundMoney } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import type { Database } from './database.ts'
import { cameBack, documents, type Kind, postingsOf, type Trade } from './documents.ts'
import { isInYear, needChangeable, openYear } from './years.ts'

interface Moved {
  head: number | null
  block: number | null
  day: Day
  amount: number
}

/**
 * Adds an amount to the balance of a head, in the financial year of a day. Throws a `YearLocked` when the year is closed. Amounts above 0 raise the balance,
 * whether the head is on the debit or the credit side. A head without a balance in that year gets one, even when a document is deleted: the host may
 * book that document's amount only afterwards.
 */
export async function moveHead(db: Database, head: number, amount: number, day: Day) {
  const year = await openYear(db, day)
  const row = { per_id: head, fy: year.id, del_flag: 0 }
  if (!(await db.add('per_mas_trans', row, { per_amt: roundMoney(amount) })))
    await db.insert('per_mas_trans', { ...row, trans_date: day, per_amt: roundMoney(amount) })
}

/** Adds an amount to the value of a block of fixed assets. */
export async function moveBlock(db: Database, block: number, amount: number) {
  if (!(await db.add('block_mas', { id: block }, { blk_amt: roundMoney(amount) }))) throw new Refusal('This block of assets no longer exists')
}

/**
 * Runs `work`, which saves or deletes a document, and moves the balances of heads and asset blocks by what this changes in the document's postings. Returns
 * what `work` returns: for a new document (`doc` null) that must be its id.
 */
export const rebook = <T>(db: Database, kind: Kind, doc: number | null, work: () => Promise<T>) =>
  follow(db, kind, doc, work, `p.head IS NOT NULL AND NOT ${cameBack.which} OR p.ledger = 'block'`)

async function follow<T>(db: Database, kind: Kind, doc: number | null, work: () => Promise<T>, which: string): Promise<T> {
  const posted = (id: number | null) =>
    db.query<Moved>(
      `SELECT p.head, p.ledger_id AS block, p.day, SUM(p.amount) AS amount FROM ${postingsOf[kind]} p
       WHERE p.doc = ? AND (${which}) GROUP BY p.head, p.ledger_id, p.day`,
      id,
    )
  const before = await posted(doc)
  const result = await work()
  /** `stays`: the document still posts there. */
  const moved = new Map<string, Moved & { stays: boolean }>()
  for (const [sign, rows] of [[-1, before] as const, [1, await posted(doc ?? Number(result))] as const])
    for (const { head, block, day, amount } of rows) {
      const key = `${head} ${block} ${day}`
      moved.set(key, { head, block, day, amount: (moved.get(key)?.amount ?? 0) + sign * amount, stays: sign === 1 })
    }
  for (const { head, block, day, amount, stays } of moved.values()) {
    if (roundMoney(amount) === 0) continue
    if (head !== null) {
      // Other programs have dated entries outside of all financial years. No balance has them: they can go, but none can come.
      if (stays || (await isInYear(db, day))) await moveHead(db, head, amount, day)
    } else {
      await needChangeable(db, day)
      await moveBlock(db, block!, amount)
    }
  }
  return result
}

/**
 * Runs `work`, which saves or deletes a bill's accounts, and moves the values of asset blocks, but no head's balance. Returns what `work` returns: for new
 * accounts (`doc` null) that must be their id.
 */
export const moveAssets = <T>(db: Database, doc: number | null, work: () => Promise<T>, kind: Trade = 'sale') =>
  follow(db, kind, doc, work, "p.ledger = 'block'")

/**
 * Runs `work`, which stores a document as its screen sent it, and returns what `work` returns. Moves the balances too, unless the host moves them for this kind
 * of documents, by requests of its own.
 */
export const save = <T>(db: Database, kind: Kind, doc: number | null, work: () => Promise<T>) =>
  documents[kind].balances === 'server' ? rebook(db, kind, doc, work) : work()
