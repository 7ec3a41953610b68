import { expect, test } from 'vitest'
import { EVERYTHING } from '../../src/frame/rules/menu-access.ts'
import { type ScreenName, screens } from '../../src/toolkit/rules/screens.ts'
import { openTill } from './till.ts'

test('a login can do what the pages of its menu and the tiles of its Home need, and nothing else', async () => {
  const { ask, db } = await openTill()
  const user_type = 11
  const tick = (page: ScreenName) => db.insert('menu_access', { user_type, menu_id: screens[page].menu!, stat: 1 })
  await db.insert('menu_access', { user_type, menu_id: EVERYTHING, stat: 0 })
  await db.insert('widget_access', { user_type, widg_id: EVERYTHING, stat: 0 })
  await tick('billing')
  const counter = await db.insert('user_mas', { f_name: 'Counter', l_name: '', username: 'counter', user_type, desk_auth_key: 'till' })
  const statusOf = async ([endpoint, fields]: readonly [string, object]) => (await ask(endpoint, fields, counter)).status

  const [bill] = await db.query<{ id: number }>('SELECT MAX(id) AS id FROM bill_mas')
  const cancel = ['markInvoiceDeleted_desk', { invoiceId: bill!.id }] as const
  for (const refused of [cancel, ['deleteAdvance_desk', { id: 1 }], ['deleteExpense_desk', { id: 1 }]] as const)
    expect(await statusOf(refused), refused[0]).toBe(403)
  await tick('invoiceReport')
  expect(await statusOf(cancel)).toBe(200)
})

test('Home tells of each figure those who see its tile', async () => {
  const { ask, db } = await openTill()
  const today = { from_date: '2026-12-24', to_date: '2026-12-24' }
  const sees = async (as: number) => {
    const replies = ['getDashboardStats_desk', 'getDailyCashBank_desk', 'getClosingStock_desk', 'getReserveFundTotal_desk', 'getDashboardPeriodBalances_desk']
    return Object.keys(Object.assign({}, ...(await Promise.all(replies.map(async endpoint => (await ask(endpoint, today, as)).data)))))
  }
  expect(await sees(5)).toEqual(['total_sales', 'daily_sales', 'debtamt', 'customers', 'products'])
  expect(await sees(1)).toEqual(expect.arrayContaining(['bankRows', 'invest', 'dailyCash', 'stock', 'total', 'cash', 'pl']))
  await db.insert('widget_access', { user_type: 5, widg_id: 15, stat: 1 })
  expect(await sees(5)).toEqual(expect.arrayContaining(['bankRows', 'dailyBank', 'bank']))
  expect(await sees(5)).not.toContain('cash')
})
