import { expect, test } from 'vitest'
import { heads } from '../../src/books/heads.ts'
import { addAccess, hrAlone, nothingBut } from '../../src/server/menus.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'
import { type ScreenName, screens } from '../../src/toolkit/rules/screens.ts'
import { answeredTo } from './answered.ts'
import { openTill } from './till.ts'

test('a user who has only Sales in his menu can do all that selling needs; requests of other pages need their entry or tile', async () => {
  const user_type = 5
  const { ask, must, sell, db } = await openTill({ by: 5 })
  for (const table of ['menu_access', 'widget_access']) await db.remove(table, { user_type })
  const tick = (page: ScreenName) => db.insert('menu_access', { user_type, menu_id: screens[page].menu!, stat: 1 })
  await addAccess(db, user_type, nothingBut({ menu: [], tiles: [] }))
  await tick('billing')

  await must('addCustomer_desk', { customer: { cus_name: 'Kaveri Stores', cus_phone: '9845011223', cus_cat: 0, tax_type: 0 } })
  const party = (await must('getPartyList_desk', { side: 0 })).data.find(({ cus_name }: { cus_name: string }) => cus_name === 'Kaveri Stores').id
  const sale = { party, lines: [[1, 2, 100, 0]] as [number, number, number, number][] }
  const bill = await sell({ ...sale, cash: 200 })
  await sell({ ...sale, cash: 150 }, bill.id)
  for (const asked of ['getBillingData_desk', 'getProducts_desk', 'getOrgBanksnew_desk', 'posHoldKotNext_desk']) await must(asked)
  expect(await must('getCustomerPendingAmount', { cus_id: party })).toMatchObject({ success: true })

  const statusOf = async ([endpoint, fields]: readonly [string, object]) => (await ask(endpoint, fields)).status
  const [cancel, remove] = [['markInvoiceDeleted_desk', { invoiceId: bill.id }] as const, ['deleteProduct_desk', { id: 1 }] as const]
  const others = ['deleteAdvance_desk', 'deleteExpense_desk', 'getCreditorsList_desk', 'getDayBook_desk'].map(endpoint => [endpoint, { id: 1 }] as const)
  for (const refused of [cancel, remove, ...others]) expect(await statusOf(refused), refused[0]).toBe(403)
  await tick('invoiceReport')
  expect(await statusOf(cancel)).toBe(200)
  await db.insert('widget_access', { user_type, widg_id: 18, stat: 1 })
  expect(await statusOf(remove)).not.toBe(403)
})

test('a figure of Home is sent only to users who see its tile', async () => {
  const { ask, db } = await openTill()
  const today = { from_date: '2026-12-24', to_date: '2026-12-24' }
  const sees = async (as: number) => {
    const replies = ['getDashboardStats_desk', 'getDailyCashBank_desk', 'getClosingStock_desk', 'getReserveFundTotal_desk', 'getDashboardPeriodBalances_desk']
    return Object.keys(Object.assign({}, ...(await Promise.all(replies.map(async endpoint => (await ask(endpoint, today, as)).data)))))
  }
  expect(await sees(5)).toEqual(['total_sales', 'daily_sales', 'debtamt', 'customers', 'suppliers', 'products'])
  expect(await sees(1)).toEqual(expect.arrayContaining(['bankRows', 'invest', 'dailyCash', 'stock', 'total', 'cash', 'pl']))
  await db.insert('widget_access', { user_type: 5, widg_id: 15, stat: 1 })
  expect(await sees(5)).toEqual(expect.arrayContaining(['bankRows', 'dailyBank', 'bank']))
  expect(await sees(5)).not.toContain('cash')
})

test('a user who has only HR can read and change nothing in the books: he can’t delete his own advance, and his wages recover it', async () => {
  const { ask, must, db } = await openTill()
  const user_type = 12
  await addAccess(db, user_type, hrAlone)
  const employee = await db.insert('user_mas', { f_name: 'Hari', l_name: '', username: 'hari', user_type, desk_auth_key: 'till' })
  expect(await answeredTo(endpoint => ask(endpoint, {}, employee))).toEqual([])

  const day = today(new Date())
  const emp_id = await db.insert('emp_mas', { emp_name: 'Hari Shetty' })
  const advance = { adv_date: day, per_sub_id: heads.employeeAdvance, cus_id: emp_id, adv_amt: 12_000, in_cash: 12_000, in_bank: 0, description: 'Wedding' }
  const { insertId: id } = await must('addAdvanceFull_desk', { data: advance })
  expect(await ask('deleteAdvance_desk', { id }, employee)).toMatchObject({ status: 403 })
  await must('applyRfdToAdvance', { emp_id, rfd_amt: 5_000, date_d: day })
  await must('savePayroll', { date: day, rows: [{ emp_id, gross: 18_000, rfd: 5_000, net: 13_000, pf: 0, esi: 0, lwf: 0, pf2: 0 }] })
  expect(await db.find('adv_pay', { id })).toMatchObject([{ rem_adv_amt: 7_000, del_flag: 0 }])
  expect((await must('getPayrollPaymentList', { date: day })).data).toContainEqual({ emp_id, emp_name: 'Hari Shetty', total: 13_000, paid: 0, pending: 13_000 })
})
