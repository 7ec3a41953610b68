/*
 * Nets bills and credits per party in a map, then compares it with the sum of the postings on the
 * head of that side. This is repeated for debtors and creditors, once without a date and once for
 * the end of each year.
 */
import type { Database } from '../../src/books/database.ts'
import { documents, postings, type Trade } from '../../src/books/documents.ts'
import { billsAndCredits } from '../../src/books/pending.ts'
import type { Year } from '../../src/books/years.ts'
import { compareMoney, money } from '../../src/toolkit/rules/inr.ts'

/**
 * The first trade of a side also supplies its ledger head and its credits, so the order matters.
 */
const sides: Record<string, [Trade, ...Trade[]]> = { Debtors: ['sale', 'feeBill'], Creditors: ['purchase'] }

/** Finds parties whose balance isn't what they owe on open bills, less their credit: today and at the end of each year. */
export async function parties(db: Database) {
  const found: string[] = []
  const years = await db.query<Year>('SELECT * FROM fy_mas WHERE del_flag = 0 ORDER BY from_dt')
  for (const [side, trades] of Object.entries(sides))
    for (const on of [undefined, ...years.map(({ to_dt }) => to_dt)]) {
      const open = new Map<number, number>()
      const add = (cus_id: number, amount: number) => open.set(cus_id, (open.get(cus_id) ?? 0) + amount)
      for (const trade of trades) for (const { cus_id, final_credit } of (await billsAndCredits(db, trade, { on })).bills) add(cus_id, final_credit)
      // Credits are read for the first trade only and subtracted: a bill of 500 with a credit of
      // 200 leaves 300 open.
      for (const { cus_id, credit } of (await billsAndCredits(db, trades[0], { on }, true)).credits) add(cus_id, -credit)
      // Without a date the bound is the last possible day, so postings of every day count.
      const balances = await db.query<{ id: number; name: string; balance: number }>(
        `SELECT c.id, c.cus_name AS name, SUM(p.amount) AS balance FROM ${postings} p JOIN cus_mas c ON c.id = p.party
         WHERE p.head = ? AND p.day <= ? GROUP BY c.id, c.cus_name`,
        Number(documents[trades[0]].credit),
        on ?? '9999-12-31',
      )
      // A party with postings but nothing open counts as 0, so a leftover balance is reported.
      for (const { id, name, balance } of balances)
        if (compareMoney(open.get(id) ?? 0, balance) !== 0)
          found.push(`${side}, ${on ?? 'today'}, ${name}: ${money(open.get(id) ?? 0)} is open, the ledger has ${money(balance)}`)
    }
  return found
}
