import { expect, test } from 'vitest'
import { saveAdvance } from '../../src/books/advances.ts'
import { rebook } from '../../src/books/balances.ts'
import { heads } from '../../src/books/heads.ts'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'
import { disagreements } from '../agree/disagreements.ts'
import { openTill } from './till.ts'

const [atta, salt, ghee] = [1, 8, 13]
const [ganesh, malabar] = [1001, 1005] // within the state, and in another one

test('a bill that is corrected three times and deleted leaves the books as they were', async () => {
  const { db, must, sell, balances } = await openTill()
  const before = await balances()
  const stock = async (prod_id: number) => (await must('getTotalPlateByProduct_desk', { prod_id, inv_date: '2099-01-01' })).total_plate
  const owed = async () => (await must('getCustomerPendingAmount', { cus_id: ganesh })).final_credit
  const [shelf, old] = [await stock(atta), await owed()]

  const bill = await sell({
    party: ganesh,
    lines: [
      [atta, 10, 260, 5],
      [salt, 20, 28, 0],
    ],
    cash: 1000,
  })
  expect(await disagreements(db)).toEqual([])
  expect(await stock(atta)).toBe(shelf - 10)
  expect(await owed()).toBe(old + bill.total - 1000)

  const corrections = [
    {
      party: ganesh,
      lines: [
        [atta, 4, 260, 5],
        [ghee, 3, 300, 12],
      ],
      bank: 500,
    },
    { party: malabar, lines: [[ghee, 3, 300, 12]], cash: 5000 }, // IGST, and an advance from the overpayment
    {
      party: malabar,
      lines: [
        [ghee, 1, 300, 12],
        [salt, 1, 28, 0],
      ],
    },
  ] satisfies Parameters<typeof sell>[0][]
  for (const correction of corrections) {
    expect(await sell(correction, bill.id)).toMatchObject({ id: bill.id, number: bill.number })
    expect(await disagreements(db)).toEqual([])
  }
  expect(await stock(atta)).toBe(shelf)

  await must('markInvoiceDeleted_desk', { invoiceId: bill.id })
  expect(await disagreements(db)).toEqual([])
  expect(await balances()).toEqual({ ...Object.fromEntries(Object.keys(await balances()).map(head => [head, 0])), ...before })
})

test('a bill keeps the taxes that it charged, even after its customer has moved to another state', async () => {
  const { db, must, sell } = await openTill()
  const { id } = await sell({ party: ganesh, lines: [[atta, 1, 200, 5]] })
  await db.update('cus_mas', { id: ganesh }, { tax_type: 1 })
  const { data: rows } = await must('getInvoiceReport_desk', { customerId: ganesh })
  expect(rows.find((row: { id: number }) => row.id === id)).toMatchObject({ cgst_amt: 5, sgst_amt: 5, igst_amt: 0 })
  const [{ data: printed }, { data: onItsWay }] = [await must('getInvoiceById_desk', { invoiceId: id }), await must('getEwayData', { invoiceId: id })]
  expect([printed.customer.tax_type, onItsWay.taxType]).toEqual([0, 0])
})

test('an overpayment pays older bills first, and the rest becomes an advance for later bills', async () => {
  const { db, ask, must, sell } = await openTill()
  const old = await sell({ party: ganesh, lines: [[atta, 2, 100, 0]] })
  const { data: pending } = await must('getDebtorsList_desk', { cus_id: ganesh })
  expect(pending.find(({ inv_id }: { inv_id: number }) => inv_id === old.id)).toMatchObject({ final_credit: 200, inv_num: old.number })
  const owed = pending.map(({ acc_id, final_credit }: { acc_id: number; final_credit: number }) => ({ acc_id, amount: final_credit }))
  const sum = owed.reduce((total: number, { amount }: { amount: number }) => total + amount, 0)

  const receipt = { cus_id: ganesh, entry_date: (await must('getActiveFy_desk')).data.from_dt, mode: 'cash', payments: owed, discounts: [] }
  const { group_id } = await must('saveFullSettlement_desk', { ...receipt, amount: sum + 300 })
  expect((await must('getDebtorsList_desk', { cus_id: ganesh })).data).toEqual([])
  expect((await must('getCustomerPendingAmountSigned', { cus_id: ganesh })).final_credit).toBeLessThanOrEqual(-300)
  expect(await must('checkSalesAccAdjusted', { invoiceId: old.id })).toMatchObject({ data: true })
  expect(await ask('markInvoiceDeleted_desk', { invoiceId: old.id })).toMatchObject({ success: false })
  expect(await disagreements(db)).toEqual([])

  const advance = (await must('getCustomerAdvancesForBilling_desk', { cus_id: ganesh })).data.at(-1)
  const next = await sell({ party: ganesh, lines: [[atta, 4, 100, 0]], cash: 150, advances: [[advance.id, 250]] })
  expect(await disagreements(db)).toEqual([])
  expect(await ask('saveFullSettlement_desk', { ...receipt, amount: sum, group_id })).toMatchObject({
    success: false,
    message: expect.stringContaining('already used'),
  })

  await must('markInvoiceDeleted_desk', { invoiceId: next.id })
  await must('saveFullSettlement_desk', { ...receipt, amount: sum, group_id })
  expect(await disagreements(db)).toEqual([])
})

test('a correction changes what a bill takes from two advances, and no rupee appears or vanishes', async () => {
  const { db, must, sell } = await openTill()
  await must('addCustomer_desk', { customer: { cus_name: 'Sharada Stores', cus_cat: 0 } })
  const [party] = await db.query<{ id: number }>('SELECT MAX(id) AS id FROM cus_mas')
  const receipt = { cus_id: party!.id, entry_date: (await must('getActiveFy_desk')).data.from_dt, in_bank: 0 }
  for (const in_cash of [200, 300]) await must('saveFullSettlement_desk', { ...receipt, in_cash })
  const left = async () => (await must('getCustomerAdvancesForBilling_desk', { cus_id: party!.id })).data as { id: number; rem_adv_amt: number }[]
  const [first, second] = await left()

  const lines: Parameters<typeof sell>[0]['lines'] = [[atta, 10, 100, 0]]
  const both: [number, number][] = [
    [first!.id, 200],
    [second!.id, 250],
  ]
  const bill = await sell({ party: party!.id, lines, advances: both })
  expect(await left()).toMatchObject([{ rem_adv_amt: 50 }])
  await sell({ party: party!.id, lines, advances: [[second!.id, 100]] }, bill.id)
  expect((await left()).reduce((sum, { rem_adv_amt }) => sum + rem_adv_amt, 0)).toBe(400)
  await must('markInvoiceDeleted_desk', { invoiceId: bill.id })
  expect((await left()).reduce((sum, { rem_adv_amt }) => sum + rem_adv_amt, 0)).toBe(500)
  expect(await disagreements(db)).toEqual([])
})

test("money paid in advance for repairs isn't offered for a purchase from the supplier whose id is that of the ledger Repairs", async () => {
  const { db, must } = await openTill()
  const [ledger] = await db.query<{ id: number }>("SELECT id FROM per_mas WHERE p_name = 'Repairs & Maintenance'")
  const { id } = ledger!
  if ((await db.find('cus_mas', { id })).length === 0) await db.insert('cus_mas', { id, cus_name: 'Sharada Traders', cus_cat: 1 })
  const advance = { adv_date: today(new Date()), per_sub_id: heads.advancePaid, cus_id: id, in_bank: 0 }
  await rebook(db, 'prepaid', null, () => saveAdvance(db, null, { ...advance, adv_stat: 1, adv_name: 'Repairs & Maintenance', in_cash: 5_000 }))
  const own = await rebook(db, 'advancePaid', null, () => saveAdvance(db, null, { ...advance, in_cash: 300 }))
  expect((await must('getCustomerpurchaseAdvancesForBilling_desk', { cus_id: id })).data).toMatchObject([{ id: own, rem_adv_amt: 300 }])
})

test('correcting an overpayment takes only its own amount from the advance, not what other bills have given back to it', async () => {
  const { db, must, sell } = await openTill()
  await must('addCustomer_desk', { customer: { cus_name: 'Sharada Stores', cus_cat: 0 } })
  const [party] = (await db.query('SELECT MAX(id) AS id FROM cus_mas')) as [{ id: number }]
  const left = async () => (await must('getCustomerAdvancesForBilling_desk', { cus_id: party.id })).data as { id: number; rem_adv_amt: number }[]
  await must('saveFullSettlement_desk', { cus_id: party.id, entry_date: (await must('getActiveFy_desk')).data.from_dt, in_cash: 100, in_bank: 0 })
  const lines: Parameters<typeof sell>[0]['lines'] = [[atta, 5, 100, 0]]
  const overpaid = await sell({ party: party.id, lines, cash: 568 })
  const [paid, extra] = (await left()).map(({ id }) => id) as [number, number]
  const both: [number, number][] = [
    [paid, 100],
    [extra, 50],
  ]
  const other = await sell({ party: party.id, lines, advances: both })
  await sell({ party: party.id, lines }, other.id)
  expect(await left()).toMatchObject([{ id: extra, rem_adv_amt: 168 }])
  await sell({ party: party.id, lines, cash: 500 }, overpaid.id)
  expect(await left()).toMatchObject([{ id: paid, rem_adv_amt: 100 }])
  expect(await disagreements(db)).toEqual([])
})

test("a bill with figures that can't be booked is refused", async () => {
  const { sell } = await openTill()
  for (const line of [
    [atta, -1, 100, 0],
    [atta, 1, -100, 0],
    [atta, 1, 1e308, 0],
  ] as const)
    await expect(sell({ party: ganesh, lines: [[...line]] })).rejects.toThrow('larger than can be booked')
})

test('a challan stays as it is while its goods travel with an e-way bill', async () => {
  const { db, ask, must } = await openTill()
  const totals = { discount: 0, subtotal: 500, cgst: 0, sgst: 0, grandTotal: 500 }
  const challan = { customerId: ganesh, invDate: today(new Date()), items: [{ prod_id: atta, qty: 1, price: 500, totalPrice: 500 }], totals }
  const { invoiceId } = (await must('saveDC', { data: challan })).data
  await db.update('dup_mas', { id: invoiceId }, { eway_bill_no: '1810' })
  const refused = { success: false, message: expect.stringContaining('e-way bill') }
  expect([await ask('saveDC', { data: { ...challan, invoiceId } }), await ask('markDCDeleted_desk', { invoiceId })]).toMatchObject([refused, refused])
})

test('a challan with a typed number keeps it for itself', async () => {
  const { ask, must } = await openTill()
  const totals = { discount: 0, subtotal: 500, cgst: 0, sgst: 0, grandTotal: 500 }
  const challan = { customerId: ganesh, invDate: today(new Date()), invNum: 'DC/7', items: [{ prod_id: atta, qty: 1, price: 500, totalPrice: 500 }], totals }
  const { invoiceId } = (await must('saveDC', { data: challan })).data
  expect(await ask('saveDC', { data: { ...challan, invNum: 'dc/7 ' } })).toMatchObject({ success: false, message: expect.stringContaining('already exists') })
  await must('saveDC', { data: { ...challan, invoiceId } })
})

test('a payment that does not add up, or an entry outside the active year, changes nothing', async () => {
  const { db, ask, must, sell } = await openTill()
  const bill = await sell({ party: ganesh, lines: [[atta, 2, 100, 0]] })
  const { from_dt } = (await must('getActiveFy_desk')).data
  const { acc_id } = (await must('getOldInvoiceDetails_desk', { inv_id: bill.id })).data
  expect(await ask('updateAccDet_desk', { acc_id, in_cash: 150, ed_date: from_dt })).toMatchObject({ success: false })
  expect(await ask('updatePerMasAmount_desk', { per_id: 1, diff: 10, date_d: addDays(from_dt, -1) })).toMatchObject({ success: false, fy_locked: true })
  expect(await disagreements(db)).toEqual([])

  await must('updatePerMasAmount_desk', { per_id: 1, diff: 10, date_d: from_dt })
  await must('saveStockSales_desk', { data: { prod_id: atta, qty: 1, date: from_dt } })
  expect((await disagreements(db)).join()).toMatch(/Cash In Hand.*stock/) // `disagreements` notices what a screen forgets
})

test('bill numbers continue from the company’s last one, in a series for each kind of bill', async () => {
  const { db, must, sell } = await openTill({ onBoth: true })
  const next = async (invDate: string, cus_id?: number) => (await must('getLastInvoiceNumber_desk', { invDate, cus_id })).data.invoiceNumber
  const { fy, from_dt, to_dt } = (await must('getActiveFy_desk')).data
  const year = fy.slice(2)
  const following = `${year.slice(3)}-${String(Number(year.slice(3)) + 1).padStart(2, '0')}`
  const useNumbers = (numbering: object) => must('updateOrganisation_desk', { data: { org_id: 1, ...numbering } })

  await useNumbers({ inv_no_prefix_off: 1, inv_start_pattern: `HMT/${year}/009`, b2c_series_on: 1, b2c_start_pattern: 'C-99' })
  expect(await next(to_dt)).toBe(`HMT/${year}/010`)
  expect(await next(addDays(to_dt, 1))).toBe(`HMT/${following}/001`)
  const bill = await sell({ party: ganesh, lines: [[salt, 1, 28, 0]] })
  expect(bill.number).toBe(`HMT/${year}/010`)
  await must('markInvoiceDeleted_desk', { invoiceId: bill.id })
  expect(await next(from_dt, ganesh)).toBe(`HMT/${year}/011`) // a deleted bill's number is not given again
  expect(await next(from_dt, 1000)).toBe('C-100')
  expect((await must('getLastEstimateInvoiceNumber_desk')).data.invoiceNumber).toBe(`SLT/EST/${year}/1`)

  await useNumbers({ inv_start_pattern: '', inv_start_from: 125 })
  expect(await next(from_dt, ganesh)).toBe('126')

  const { years } = (await must('getFyMaster_desk')).data
  await must('setActiveFy_desk', { id: years.at(-1).id })
  expect((await must('getLastEstimateInvoiceNumber_desk')).data.invoiceNumber).toBe(`SLT/EST/${years.at(-1).fy.slice(2)}/1`)
  expect(await disagreements(db)).toEqual([])
})

test('a purchase that is saved again unchanged keeps its advance, though later ones have used a part of it', async () => {
  const { db, must } = await openTill()
  const [purchase] = await db.query('SELECT id, cus_id, inv_date FROM pur_order_mas ORDER BY id DESC LIMIT 1')
  const keep = (target_cash: number, target_bank: number, cancel_if_zero = false) =>
    must('reconcileInvoiceAdvance_desk', {
      adv_side: 'purchase',
      invoice_adv_id: purchase!.id,
      cus_id: purchase!.cus_id,
      entry_date: purchase!.inv_date,
      target_cash,
      target_bank,
      cancel_if_zero,
      org_bank_id: 1,
    })
  const { adv_id } = await keep(300, 200, true)
  await must('applyAdvanceAmount_desk', { data: { adv_id, amt: -250 } })
  const advance = () =>
    db.query('SELECT adv_amt, rem_adv_amt, in_cash, in_bank FROM adv_pay a JOIN adv_det d ON d.adv_id = a.id WHERE a.id = ? AND a.del_flag = 0', adv_id)
  await keep(150, 100)
  expect(await advance()).toEqual([{ adv_amt: 500, rem_adv_amt: 250, in_cash: 300, in_bank: 200 }])
  await keep(0, 0)
  expect(await advance()).toEqual([{ adv_amt: 250, rem_adv_amt: 0, in_cash: 150, in_bank: 100 }])
})
