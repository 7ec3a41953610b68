// The audit trail says who has changed what, down to the single value.
import { expect, test } from 'vitest'
import { heads } from '../../src/books/heads.ts'
import type { Request } from '../../src/server/answers.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'
import { inThePast } from '../companies.ts'
import { openTill } from './till.ts'

test('a bill keeps all of its versions, also that from before the first noted change; steps of a save are listed apart, and a reused id begins a new history', async () => {
  const { ask, must, sell, db } = await openTill({ onBoth: true })
  const trail = async (more = {}): Promise<Request> => (await must('getAuditTrail_desk', { page: 1, pageSize: 100, ...more })).data
  // The trail knows a bill by a key made of its kind and id, such as sales:57.
  const log = async (id: number): Promise<Request> => (await must('getAuditEditLog_desk', { rk: `sales:${id}` })).data

  await sell({ party: 1001, lines: [[1, 2, 50, 5]], cash: 105 })
  const { rows, total } = await trail()
  const [made] = rows
  // One sale writes several entries, but the list counts only the one the user made; includeSteps
  // below brings out the others.
  expect([made, total]).toMatchObject([{ mod: 'Sales', act: 'Created', v: 1, user: 'Asha Rao', chg: [] }, 1])
  // Searching finds a bill by the products on it, not only by its own number or party.
  expect([(await trail({ search: 'aashirvaad' })).total, (await trail({ search: 'tea' })).total]).toEqual([1, 0])
  expect((await trail({ includeSteps: true })).rows.filter(({ lvl }: Request) => lvl === 'step').length).toBeGreaterThan(2)

  // Looks for a bill that was there before the test. Cutting six characters off the key removes
  // "sales:" and leaves the id of the bill just made, which must not be picked.
  const [old] = await db.query<Request>(
    'SELECT b.id, b.cus_id, b.inv_date FROM bill_mas b WHERE b.del_flag = 0 AND b.est_stat = 0 AND b.id <> ? ORDER BY b.id DESC LIMIT 1',
    made.rk.slice(6),
  )
  // Read before the change, because afterwards only the trail can tell how many lines the bill
  // had.
  const before = (await must('getInvoiceProducts_desk', { invoiceId: old!.id })).data
  // Passing the old id corrects that bill. Party and day stay the same. Four pieces at 60 are 240,
  // and 5% tax makes the 252 that are paid.
  await sell(
    {
      party: old!.cus_id,
      day: old!.inv_date,
      lines: [
        [1, 3, 60, 5],
        [1, 1, 60, 5],
      ],
      cash: 252,
    },
    old!.id,
  )
  const { versions } = await log(old!.id)
  // The first version was there before anything was noted, so it is called Original and has no
  // date.
  expect(versions.map(({ v, act, d }: Request) => [v, act, d !== ''])).toEqual([
    [1, 'Original', false],
    [2, 'Updated', true],
  ])
  // A version's fields are pairs of label and value; only those for the bill's lines are kept.
  const items = (version: Request) => version.f.filter(([label]: string[]) => label!.startsWith('Item: '))
  expect(items(versions[0])).toHaveLength(before.length)
  // The same product stands on two lines, so the second label gets a number to keep them apart.
  expect(items(versions[1])).toEqual([
    [expect.stringMatching(/^Item: Aashirvaad/), '3 × 60.00 = 180.00'],
    [expect.stringMatching(/ #2$/), '1 × 60.00 = 60.00'],
  ])

  // A deletion that fails must leave nothing in the trail, which the total below confirms.
  expect((await ask('markInvoiceDeleted_desk', { invoiceId: 0 })).success).toBe(false)
  expect((await trail()).total).toBe(3) // the new bill, the change of the other one, and that of its payment
  const auditor = 6
  // User 5 is refused, while the auditor may read the trail.
  expect([(await ask('getAuditTrail_desk', {}, 5)).status, (await ask('getAuditTrail_desk', {}, auditor)).status]).toEqual([403, 200])

  await must('deleteDemoData')
  await sell({ party: 1001, lines: [[1, 1, 50, 5]], cash: 53 })
  const after = await trail()
  expect(after.rows.map(({ msg }: Request) => msg)).toContain('All data deleted')
  // The newest entry is the bill just made. Its history must start at version 1, even if a bill
  // with the same id was there before the deletion.
  const again = Number(after.rows[0].rk.slice(6))
  expect((await log(again)).versions).toMatchObject([{ v: 1, act: 'Created' }])
})

test('the trail shows who has turned a bill’s cash into credit, changed a later payment, or given an employee an advance', async () => {
  const { db, must, sell } = await openTill({ onBoth: true })
  const newest = async (): Promise<Request> => (await must('getAuditTrail_desk')).data.rows[0]
  const bill = { party: 1001, lines: [[1, 20, 100, 5]] as [number, number, number, number][] }
  // Twenty pieces at 100 with 5% tax come to 2,100, all paid in cash.
  const { id, number } = await sell({ ...bill, cash: 2100 })
  expect(await newest()).toMatchObject({ act: 'Created', info: expect.arrayContaining(['Amount: 2100.00']) })
  // The lines are the same as before and only the cash differs, so the newest entry is about the
  // payment and not about the bill. The missing 2,000 becomes credit.
  await sell({ ...bill, cash: 100 }, id)
  expect(await newest()).toMatchObject({ mod: 'Payments', act: 'Payment Updated', msg: `Payment ${number}`, user: 'Asha Rao' })
  expect((await newest()).chg).toEqual(['Cash: 2,100.00 → 100.00', 'Credit: — → 2,000.00'])

  const { data: bills } = await must('getDebtorsList_desk', { cus_id: 1001 })
  // The bill is among the debtors only because of that credit, so this lookup has to come after
  // the change.
  const { acc_id } = bills.find(({ inv_num }: Request) => inv_num === number)
  const payment = { acc_id, cus_id: 1001, entry_date: today(new Date()), in_cash: 500, in_bank: 0 }
  const { group_id } = await must('saveDebtorPayment_desk', payment)
  expect(await newest()).toMatchObject({ act: 'Payment Saved', msg: `Payment ${number}`, info: [expect.stringMatching(/^Party: ./), 'Amount: 500.00'] })
  // The group_id marks this as a change of the payment above; without it a second one would be
  // made.
  await must('saveDebtorPayment_desk', { ...payment, group_id, in_cash: 300 })
  expect(await newest()).toMatchObject({ act: 'Payment Updated', chg: ['Cash: 500.00 → 300.00'] })

  // After the 300, the bill's credit of 2,000 still has 1,700 open, so 4,000 is more than it can
  // take.
  await must('saveDebtorPayment_desk', { ...payment, in_cash: 4000 }) // the rest becomes an advance, in an entry of its own
  expect((await must('getAuditTrail_desk')).data.rows.slice(0, 2)).toMatchObject([
    { mod: 'Advance', act: 'Created' },
    { mod: 'Payments', act: 'Payment Saved' },
  ])

  const [employee] = await db.query<{ id: number; emp_name: string }>('SELECT id, emp_name FROM emp_mas WHERE del_flag = 0 LIMIT 1')
  // Both now share one id, so a name looked up among the customers would be the wrong one.
  await db.insert('cus_mas', { id: employee!.id, cus_name: 'A customer with the id of an employee' })
  const advance = { adv_date: today(new Date()), per_sub_id: heads.employeeAdvance, cus_id: employee!.id, adv_amt: 40, in_cash: 40, in_bank: 0 }
  await must('addAdvanceFull_desk', { data: advance })
  expect((await newest()).info).toContain(`Party: ${employee!.emp_name}`)
})

test('what a user saves is no system step, whatever it is: opening stock, investors, godowns', async () => {
  const { db, must } = await openTill()
  // Steps are not asked for here, so a save that was taken for a system step would not appear and
  // the checks would fail.
  const newest = async (): Promise<Request> => (await must('getAuditTrail_desk')).data.rows[0]
  await must('addInvestor_desk', { name: 'Ravi', perc: '10' })
  expect(await newest()).toMatchObject({ mod: 'Investors', act: 'Created', msg: 'Investor Ravi' })
  await must('saveSettings', { opening_stock_enabled: '1', mrp_enabled: '', terms_rtf: '<p>Pay soon</p>' })
  // Only what has changed is listed, and for the terms just the fact, without their text.
  expect(await newest()).toMatchObject({ mod: 'Settings', msg: 'Settings changed', chg: ['Opening Stock: Off → On', 'Invoice terms changed'] })
  await must('saveTax_desk', { tax_name: '40%', tax_val: '40' })
  expect(await newest()).toMatchObject({ mod: 'Taxes', msg: 'Tax 40%' })
  // Removes the product's opening stock before it is entered anew, so the save below has a
  // difference to note.
  await inThePast(db, () => db.remove('stock_mas', { kind: 'opening', prod_id: 1 }))
  await must('saveOpeningStockBulk_desk', { rows: [{ prod_id: 1, qty: 7 }] })
  expect(await newest()).toMatchObject({ mod: 'Product', act: 'Updated', chg: [expect.stringMatching(/^Opening stock: .* → 7.00$/)] })
})

test('a challan of fixed assets is found by their names, and uses no product of the same id', async () => {
  const { db, must } = await openTill({ onBoth: true })
  // The product and the asset get the same id on purpose: only the challan's salesType tells which
  // of them a line means.
  const id = await db.insert('prod_mas', { prod_name: 'Umbrella' })
  await db.insert('block_sub', { id, block_id: 2, item_name: 'Scanner' })
  const totals = { discount: 0, subtotal: 500, cgst: 0, sgst: 0, grandTotal: 500 }
  const challan = { customerId: 1001, invDate: today(new Date()), items: [{ prod_id: id, qty: 1, price: 500, totalPrice: 500 }], totals }
  const found = async (search: string) => (await must('getAuditTrail_desk', { search })).data.total
  const isUsed = async () => (await must('checkProductForDel', { prod_id: id })).data
  const { data: saved } = await must('saveDC', { data: { ...challan, salesType: 1 } })
  const { rows } = await must('getDeepFilterData_desk', { module: 'dc', ids: [saved.invoiceId] }).then(({ data }) => data)
  // With salesType 1 the line is the scanner. The umbrella is neither found nor counted as used,
  // though its id is on the challan.
  expect([rows[saved.invoiceId].items, await found('scanner'), await found('umbrella'), await isUsed()]).toEqual([['Scanner'], 1, 0, false])
  await must('saveDC', { data: { ...challan, salesType: 0 } })
  // The second challan has the same line with salesType 0, so now the umbrella is found and in
  // use, while the scanner is still found just once.
  expect([await found('scanner'), await found('umbrella'), await isUsed()]).toEqual([1, 1, true])
})
