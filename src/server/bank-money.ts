// Payments by bank that name no bank account: other programs never asked for it, and Nivra doesn't while a company has none.
import type { Database } from '../books/database.ts'
import { heads } from '../books/heads.ts'
import { columnsOf, columnsReferringTo } from './tables.ts'

/**
 * The condition for rows that moved money at the bank, by column, where it isn't their `in_bank`. No other row may name a bank account: it couldn't be deleted
 * any more.
 */
const moved: Record<string, string> = {
  'contra_mas.from_bank': 'contra_stat <> 0',
  'contra_mas.to_bank': 'contra_stat <> 1',
  'jv_det.bank': `head = ${heads.bank}`,
  'withdrawal_mas.org_bank_id': '(in_bank <> 0 OR interest <> 0)',
}

/** Enters the company's bank account in all payments by bank that have no account. Does nothing unless the company has exactly one bank account. */
export async function enterOnlyAccount(db: Database) {
  const [only, second] = await db.query<{ id: number }>('SELECT id FROM org_bank WHERE del_flag = 0 ORDER BY id LIMIT 2')
  if (!only || second) return
  const groups = new Set<number>()
  for (const { table, column } of columnsReferringTo('org_bank')) {
    const group = columnsOf(table).includes('group_id') ? 'group_id' : '0'
    const rows = await db.query<{ id: number; money_group: number }>(
      `SELECT id, ${group} AS money_group FROM ${table} WHERE COALESCE(${column}, 0) = 0 AND ${moved[`${table}.${column}`] ?? 'in_bank <> 0'}`,
    )
    await db.updateAmong(
      table,
      rows.map(({ id }) => id),
      { [column]: only.id },
    )
    for (const { money_group } of rows) groups.add(money_group)
  }
  await db.updateAmong('money_group', [...groups], { org_bank_id: only.id })
}
