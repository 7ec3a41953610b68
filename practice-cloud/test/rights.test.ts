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
