// The balances of the company's bank accounts.
import type { Day } from '../toolkit/rules/calendar.ts'
import { roundMoney, sumOf } from '../toolkit/rules/inr.ts'
import type { Database } from './database.ts'
import { postings } from './documents.ts'
import { heads } from './heads.ts'

/**
 * Returns the bank accounts with their balances (`amount`) at the end of a day. Deleted accounts are left out when they are empty. A last row with the id 0 has
 * money that belongs to no account, if there is any.
 */
export async function bankBalances(db: Database, to: Day) {
  const accounts = await db.query<{ id: number; org_bank_name: string; del_flag: number }>('SELECT id, org_bank_name, del_flag FROM org_bank ORDER BY id')
  const sums = await db.query<{ account: number; amount: number }>(
    `SELECT COALESCE(bank, 0) AS account, SUM(amount) AS amount FROM ${postings} p WHERE head = ${heads.bank} AND day <= ? GROUP BY COALESCE(bank, 0)`,
    to,
  )
  const on = new Map(sums.map(({ account, amount }) => [account, amount]))
  const rows = accounts.flatMap(({ id, org_bank_name, del_flag }) => {
    const amount = roundMoney(on.get(id) ?? 0)
    on.delete(id)
    return del_flag && amount === 0 ? [] : { id, org_bank_name, amount }
  })
  const left = sumOf([...on.values()])
  return left === 0 ? rows : [...rows, { id: 0, org_bank_name: 'Other bank balance', amount: left }]
}
