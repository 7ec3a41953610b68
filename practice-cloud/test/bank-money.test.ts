import { expect, test } from 'vitest'
import { bankBalances } from '../../src/books/banks.ts'
import { postings } from '../../src/books/documents.ts'
import { heads } from '../../src/books/heads.ts'
import { enterOnlyAccount } from '../../src/server/bank-money.ts'
import { columnsOf, columnsReferringTo } from '../../src/server/tables.ts'
import { openTill } from './till.ts'

test('payments by bank of any kind move to the company’s only bank account, and no other row names it', async () => {
  const { db } = await openTill({ onBoth: true })
  const moved = () =>
    db.query<{ kind: string }>(
      `SELECT kind, doc, entry, bank, amount FROM ${postings} p WHERE head = ${heads.bank} AND amount <> 0 ORDER BY kind, doc, entry, amount`,
    )
  const keepers = columnsReferringTo('org_bank')
  for (const { table, column } of keepers) {
    const rows = await db.find<Record<'id' | 'in_cash' | 'in_bank', number>>(table, {})
    for (const { id, in_cash, in_bank } of columnsOf(table).includes('in_cash') ? rows.slice(0, 5) : [])
      await db.update(table, { id }, { in_cash: 0, in_bank: in_cash + in_bank })
    await db.update(table, {}, { [column]: 0 })
  }
  await db.update('money_group', {}, { org_bank_id: 0 })
  const jv_id = await db.insert('jv_mas', { jv_date: '2026-12-20' })
  for (const head of [heads.bank, heads.cash]) await db.insert('jv_det', { jv_id, head, dr_cr: Number(head === heads.bank), amount: 50 })
  const before = await moved()
  const total = (await bankBalances(db, '2099-03-31')).reduce((sum, { amount }) => sum + amount, 0)

  await enterOnlyAccount(db) // with several accounts this changes nothing
  expect(await moved()).toEqual(before)
  expect((await bankBalances(db, '2099-03-31')).at(-1)).toEqual({ id: 0, org_bank_name: 'Other bank balance', amount: total })

  for (const { id } of await db.find('org_bank', {})) await db.update('org_bank', { id }, { del_flag: Number(id > 1) })
  await enterOnlyAccount(db)
  expect(await moved()).toEqual(before.map(row => ({ ...row, bank: 1 })))
  expect(await bankBalances(db, '2099-03-31')).toMatchObject([{ id: 1, amount: total }])
  const named = await Promise.all(keepers.map(({ table, column }) => db.find(table, { [column]: 1 })))
  expect(named.flat()).toHaveLength(before.length)
  const paid = new Set(named.flat().flatMap(({ group_id }) => group_id || []))
  expect((await db.find('money_group', { org_bank_id: 1 })).map(({ id }) => id)).toEqual([...paid].sort((one, other) => Number(one) - Number(other)))
})
