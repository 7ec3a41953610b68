// The heads' balances, kept as one amount for each financial year.
import type { Day } from '../toolkit/rules/calendar.ts'
import { toPaise } from '../toolkit/rules/inr.ts'
import type { Database } from './database.ts'
import { documents, type Kind, postingsOf } from './documents.ts'
import { yearOf } from './years.ts'

export async function moveHead(db: Database, head: number, amount: number, day: Day) {
  const year = await yearOf(db, day)
  const row = { per_id: head, fy: year.id, del_flag: 0 }
  if (!(await db.add('per_mas_trans', row, { per_amt: toPaise(amount) })))
    await db.insert('per_mas_trans', { ...row, trans_date: day, per_amt: toPaise(amount) })
}

/** Changes a document and moves the balances by the difference that this makes to its postings. A new one has no id yet: the work answers it. */
export async function rebook<T>(db: Database, kind: Kind, doc: number | null, work: () => Promise<T>): Promise<T> {
  const posted = (id: number | null) =>
    db.query<{ head: number; day: Day; amount: number }>(
      `SELECT p.head, p.day, SUM(p.amount) AS amount FROM ${postingsOf[kind]} p WHERE p.doc = ? AND p.head IS NOT NULL GROUP BY p.head, p.day`,
      id,
    )
  const before = await posted(doc)
  const result = await work()
  const moved = new Map<string, { head: number; day: Day; amount: number }>()
  for (const [sign, rows] of [[-1, before] as const, [1, await posted(doc ?? Number(result))] as const])
    for (const { head, day, amount } of rows) {
      const key = `${head} ${day}`
      moved.set(key, { head, day, amount: (moved.get(key)?.amount ?? 0) + sign * amount })
    }
  for (const { head, day, amount } of moved.values()) if (toPaise(amount) !== 0) await moveHead(db, head, amount, day)
  return result
}

/** Stores a document as its screen sent it; some screens move the balances themselves, by requests that follow. */
export const save = <T>(db: Database, kind: Kind, doc: number | null, work: () => Promise<T>) =>
  documents[kind].balances === 'server' ? rebook(db, kind, doc, work) : work()
