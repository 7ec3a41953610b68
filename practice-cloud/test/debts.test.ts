import { expect, test } from 'vitest'
import { heads } from '../../src/books/heads.ts'
import type { Request } from '../../src/server/answers.ts'
import { addDays, addMonths } from '../../src/toolkit/rules/calendar.ts'
import { disagreements } from '../agree/disagreements.ts'
import { day, onHead, onParty, openDebts } from './on-credit.ts'

/** A new customer who owes nothing yet, and functions that read what he owes. */
async function openShop(options = {}) {
  const shop = await openDebts(options)
  const { must, listed } = shop
  const party = await shop.newParty('Kaveri Stores')
  /** The balance of his ledger, and what Amount Pending shows: bills, and credits that are taken off below them. */
  const stands = async () => {
    const credits = (await must('getDebtorsReturnCredits_desk', { cus_id: party })).data
    const bills = (await listed('sale', party)).map(({ inv_num, final_credit }) => [inv_num, final_credit])
    return [(await must('getCustomerPendingAmountSigned', { cus_id: party })).final_credit, bills, credits[0]?.credit ?? 0]
  }
  const receive = async (acc_id: number, in_cash: number, group_id?: number) =>
    (await must('saveDebtorPayment_desk', { acc_id, cus_id: party, entry_date: day, in_cash, in_bank: 0, discount: 0, group_id })).group_id as number
  return { ...shop, party, stands, receive }
}

test('a customer’s credit pays his next bills in full, and the list of debts always adds up to his ledger', async () => {
  const { db, must, bill, party, giveBack, listed, journal, stands, receive } = await openShop({ onBoth: true })
  const first = await bill('sale', party, 590, 590)
  await giveBack('sale', first.id, 354)
  expect(await stands()).toEqual([-354, [], 354])
  const second = await bill('sale', party, 826, 708)
  expect(await stands()).toEqual([-236, [], 236])
  const third = await bill('sale', party, 300)
  const before = [64, [[third.number, 300]], 236]
  expect(await stands()).toEqual(before)
  // The page of the second bill adds what it leaves open itself.
  expect((await must('getCustomerPendingAmountSigned', { cus_id: party, exclude_inv_id: second.id })).final_credit).toBe(-54)

  const { acc_id } = (await listed('sale', party))[0]!
  const receipt = await receive(acc_id, 100)
  expect(await stands()).toEqual([-36, [], 36])
  expect((await must('getGroupPaymentData_desk', { group_id: receipt, acc_id })).data.original_credit).toBe(300)
  await receive(acc_id, 0, receipt)
  expect(await stands()).toEqual(before)
  await journal(onHead(1, heads.discountAllowed, 64), onParty(0, party, 64))
  expect(await stands()).toEqual([0, [], 0])
  expect(await disagreements(db)).toEqual([])
})

test('a journal can pay out a customer’s credit; an amount beyond the credit becomes a debt, which he pays like a bill', async () => {
  const { db, ask, bill, party, giveBack, listed, stands, receive } = await openShop()
  await giveBack('sale', (await bill('sale', party, 500, 500)).id, 200)
  const paidOut = { jvDate: day, lines: [onParty(1, party, 300), onHead(0, heads.cash, 300)] }
  const { data: journal } = await ask('jvSave_desk', paidOut)
  expect(await stands()).toEqual([100, [[journal.vch_no, 100]], 0])

  await receive((await listed('sale', party))[0]!.acc_id, 60)
  expect((await stands())[0]).toBe(40)
  expect(await disagreements(db)).toEqual([])
  expect(await ask('jvSave_desk', { id: journal.id, ...paidOut })).toMatchObject({ success: false }) // its bill is paid in part
  await receive((await listed('sale', party))[0]!.acc_id, 40)
  expect(await stands()).toEqual([0, [], 0])
  expect(await disagreements(db)).toEqual([])
})

test('money that was received before the day of its bill is the customer’s credit until then', async () => {
  const { must, party, bill, listed } = await openShop()
  const eve = addDays(day, -1)
  await bill('sale', party, 500)
  const { acc_id } = (await listed('sale', party))[0]!
  await must('saveDebtorPayment_desk', { acc_id, cus_id: party, entry_date: eve, in_cash: 500, in_bank: 0, discount: 0 })
  const credits = async (td: string) => (await must('getDebtorsReturnCredits_desk', { td, cus_id: party })).data
  expect([await credits(eve), await credits(day)]).toMatchObject([[{ credit: 500, returned: false }], []])
})

test('credits also pay purchases and fee bills in part, and the bills name them', async () => {
  const { db, ask, newParty, bill, giveBack, journal, listed } = await openDebts({ company: 'NIVRA4' })
  const [supplier, student] = [await newParty('Udaya Books', 1), await newParty('Asha', 3)]
  const returned = await bill('purchase', supplier, 590, 590)
  await giveBack('purchase', returned.id, 236)
  expect(await listed('purchase', supplier)).toEqual([])
  await bill('purchase', supplier, 300)
  const [owed] = await listed('purchase', supplier)
  expect(owed).toMatchObject({ final_credit: 64, less_credit: { amount: 236, nums: returned.number, returned: true } })
  const payment = { exp_id: owed!.acc_id, cus_id: supplier, entry_date: day, in_bank: 0 }
  expect(await ask('savePurchasePayment_desk', { ...payment, in_cash: 65 })).toMatchObject({ success: false })
  expect(await ask('savePurchasePayment_desk', { ...payment, in_cash: 64 })).toMatchObject({ success: true })
  expect(await listed('purchase', supplier)).toEqual([])

  await bill('feeBill', student, 4440)
  const { vch_no } = await journal(onHead(1, heads.discountAllowed, 4000), onParty(0, student, 4000))
  expect(await listed('feeBill', student)).toMatchObject([{ final_credit: 440, less_credit: { amount: 4000, nums: vch_no, returned: false } }])
  await journal(onHead(1, heads.discountAllowed, 440), onParty(0, student, 440))
  expect([await listed('feeBill', student), await disagreements(db)]).toEqual([[], []])
})

test('a fine that a journal has charged to a student is paid with a receipt', async () => {
  const { must, newParty, journal, listed } = await openDebts({ company: 'NIVRA4' })
  const party = await newParty('Asha', 3)
  await journal(onParty(1, party, 300), onHead(0, heads.cash, 300))
  const [{ acc_id }] = (await listed('feeBill', party)) as [Request]
  const { group_id } = await must('saveFeePayment_desk', { acc_id, cus_id: party, in_cash: 200, in_bank: 0, entry_date: day })
  expect((await must('getFeeGroupPaymentData_desk', { group_id, acc_id })).data).toMatchObject({ cus_name: 'Asha', in_cash: 200 })
})

test('a payment from before an expense was mapped is corrected under its new account', async () => {
  const { db, must } = await openDebts()
  const data = { exp_date: day, exp_descr: 'Cables', exp_amt: 900, in_credit: 900 }
  const { data: exp_id } = await must('addExpenseFull_desk', { data })
  for (const per_id of [heads.unmapped, heads.expenseCreditors]) await must('updatePerMasAmount_desk', { per_id, diff: 900, date_d: day }) // as its page does
  const payment = { exp_id, entry_date: day, in_bank: 0 }
  const { group_id } = await must('saveCreditorPayment_desk', { ...payment, per_id: heads.unmapped, in_cash: 300 })
  const repairs = 115
  await must('mapExpenseParticular_desk', { exp_id, per_id: repairs })
  expect((await must('getGroupExpenseData_desk', { group_id, exp_id })).data).toMatchObject({ original_credit: 900, per_sub_id: repairs, in_cash: 300 })
  await must('saveCreditorPayment_desk', { ...payment, per_id: repairs, in_cash: 900, group_id })
  const open = (await must('getCreditorsList_desk')).data.map((row: { exp_id: number }) => row.exp_id)
  expect([open.includes(exp_id), await disagreements(db)]).toEqual([false, []])
})

test('what a party owes and is owed is set off by its net amounts, without what a credit covers already', async () => {
  const { db, must, newParty, bill, giveBack, listed } = await openDebts()
  const party = await newParty('Nandi Traders')
  await giveBack('sale', (await bill('sale', party, 590, 590)).id, 236)
  const { id } = await bill('sale', party, 300)
  await bill('purchase', party, 1000)
  const sale = { side: 'sale', inv_id: id }
  expect((await must('getPartySetOffInfo_desk', sale)).data).toMatchObject({ myPending: 300, samePending: -236, otherPending: 1000, setOffAmount: 64 })
  await must('applyPartySetOff_desk', { ...sale, amount: 300, entry_date: addMonths(day, -12) }) // on a day before these bills
  expect([await listed('sale', party), (await listed('purchase', party))[0]!.final_credit]).toEqual([[], 936])
  const setOffs = 'SELECT DATE(entry_date) AS day FROM acc_det WHERE setoff > 0 UNION ALL SELECT DATE(entry_date) FROM pur_acc_det WHERE setoff > 0'
  expect(new Set((await db.query(setOffs)).map(row => row.day))).toEqual(new Set([day]))
  expect(await disagreements(db)).toEqual([])
})

test('a journal can be saved again unchanged, even if a credit would now cover what it has settled', async () => {
  const { db, must, newParty, bill, giveBack, journal, listed } = await openDebts()
  const party = await newParty('Nandi Traders')
  const paid = await bill('sale', party, 590, 590)
  await bill('sale', party, 300)
  const { acc_id } = (await listed('sale', party))[0]!
  const lines = [onHead(1, heads.discountAllowed, 300), onParty(0, party, 300, 2, acc_id)]
  const { id } = await journal(...lines)
  await giveBack('sale', paid.id, 354)
  expect((await must('jvPartyBills_desk', { cus_id: party, side: 1, jv_id: id })).data).toMatchObject([{ acc_id, pending: 300 }])
  await must('jvSave_desk', { id, jvDate: day, lines })
  expect(await disagreements(db)).toEqual([])
})
