/*
 * Adds up what is open for each list, from accrued journals and pending documents, and sets the
 * total against all postings on the list's head. A difference gives one line of text.
 */
import type { Database } from '../../src/books/database.ts'
import { type Due, postings } from '../../src/books/documents.ts'
import { heads } from '../../src/books/heads.ts'
import { accrued } from '../../src/books/journals.ts'
import { pending } from '../../src/books/pending.ts'
import { compareMoney, money, sumOf } from '../../src/toolkit/rules/inr.ts'

/**
 * The kinds after the head are pooled: expenses and provisions share one balance, so neither could
 * be compared alone.
 */
const lists: [name: string, head: number, ...dues: Due[]][] = [
  ['Payments Pending', heads.expenseCreditors, 'expense', 'provision'],
  ['Other Receivables', heads.otherReceivables, 'otherIncome'],
]

/** Finds lists of open expenses or income that differ from the balance of their account. What journals have accrued counts with them. */
export async function expenses(db: Database) {
  const found: string[] = []
  for (const [name, head, ...dues] of lists) {
    const open = [(await accrued(db, String(head))).left]
    for (const due of dues) for (const { final_credit } of await pending(db, due)) open.push(final_credit)
    // Without postings SUM is null, which COALESCE turns into 0. An aggregate without grouping
    // returns one row, so ledger is there.
    const [ledger] = await db.query<{ balance: number }>(`SELECT COALESCE(SUM(p.amount), 0) AS balance FROM ${postings} p WHERE p.head = ?`, head)
    if (compareMoney(sumOf(open), ledger!.balance) !== 0) found.push(`${name} comes to ${money(sumOf(open))}, the ledger has ${money(ledger!.balance)}`)
  }
  return found
}
