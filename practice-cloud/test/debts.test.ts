import { expect, test } from 'vitest'
import { heads } from '../../src/books/heads.ts'
import { undoGroup } from '../../src/books/settlements.ts'
import type { Request } from '../../src/server/answers.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'
import { disagreements } from '../agree/disagreements.ts'
import { openTill } from './till.ts'

const day = today(new Date())
const atta = 1

/** A journal's line on the account of a party. */
const onAccount = (dr_cr: number, party: number, amount: number) => ({ dr_cr, led_src: 'party', led_id: party, amount, ref_type: 3 })
const onHead = (dr_cr: number, head: number, amount: number) => ({ dr_cr, led_src: 'head', led_id: head, amount })

/** A shop with a new party, who owes nothing. */
async function openShop(cus_cat = 2) {
  const till = await openTill({ onBoth: true })
  const { db, must } = till
  const party = await db.insert('cus_mas', { cus_name: 'Kaveri Stores', cus_cat, tax_type: 0 })
  const giveBack = async (bill: number, qty: number, price: number, tax: number) => {
    const part = (qty * price * tax) / 200
    const line = { invoice_id: bill, prod_id: atta, qty, price, tot_price: qty * price, tot_cgst: part, tot_sgst: part }
    const { sales_rt_id } = await must('saveSalesReturn_desk', { data: { salesrt_date: day, grand_tot_amt: qty * price + 2 * part, items: [line] } })
    await must('saveSalesReturnAcc_desk', { data: { sales_rt_id, in_cash: 0, in_bank: 0, in_credit: qty * price + 2 * part, org_bank_id: 1 } })
  }
  /** What Amount Pending shows: its bills, and what is taken off below them. */
  const listed = async (): Promise<[bills: [number: string, open: number][], credit: number]> => {
    const bills = (await must('getDebtorsList_desk', { cus_id: party })).data.map(({ inv_num, final_credit }: Request) => [inv_num, final_credit])
    const credits = (await must('getDebtorsReturnCredits_desk', { cus_id: party })).data
    return [bills, credits[0]?.credit ?? 0]
  }
  const owes = async (exclude_inv_id?: number) => (await must('getCustomerPendingAmountSigned', { cus_id: party, exclude_inv_id })).final_credit
  const receive = async (acc_id: number, in_cash: number) =>
    (await must('saveDebtorPayment_desk', { acc_id, cus_id: party, entry_date: day, in_cash, in_bank: 0, discount: 0 })).group_id as number
  return { ...till, party, giveBack, listed, owes, receive }
}

test('what a customer holds is set against his next bills, whole, and the list always comes to his ledger', async () => {
  const { db, must, sell, party, giveBack, listed, owes, receive } = await openShop()
  const first = await sell({ party, lines: [[atta, 5, 100, 18]], cash: 590 })
  await giveBack(first.id, 3, 100, 18)
  expect([await owes(), await listed()]).toEqual([-354, [[], 354]])
  const second = await sell({ party, lines: [[atta, 7, 100, 18]], cash: 708 })
  expect([await owes(), await listed()]).toEqual([-236, [[], 236]])
  const third = await sell({ party, lines: [[atta, 1, 254.24, 18]] })
  expect([await owes(), await listed()]).toEqual([64, [[[third.number, 300]], 236]])
  expect(await owes(second.id)).toBe(-54) // its page adds what it leaves open itself

  const [{ acc_id }] = (await must('getDebtorsList_desk', { cus_id: party })).data
  const receipt = await receive(acc_id, 100)
  expect([await owes(), await listed()]).toEqual([-36, [[], 36]])
  expect((await must('getGroupPaymentData_desk', { group_id: receipt, acc_id })).data.original_credit).toBe(300)
  await undoGroup(db, 'sale', receipt)
  expect([await owes(), await listed()]).toEqual([64, [[[third.number, 300]], 236]])
  await must('jvSave_desk', { jvDate: day, lines: [onHead(1, heads.discountAllowed, 64), onAccount(0, party, 64)] })
  expect([await owes(), await listed()]).toEqual([0, [[], 0]])
  expect(await disagreements(db)).toEqual([])
})

test('a credit is paid out by a journal; what that raises beyond the credit is received like a bill', async () => {
  const { db, must, ask, sell, party, giveBack, listed, owes, receive } = await openShop()
  const { id } = await sell({ party, lines: [[atta, 5, 100, 0]], cash: 500 })
  await giveBack(id, 2, 100, 0)
  const paidOut = { jvDate: day, lines: [onAccount(1, party, 300), onHead(0, heads.cash, 300)] }
  const { data: journal } = await must('jvSave_desk', paidOut)
  expect([await owes(), await listed()]).toEqual([100, [[[journal.vch_no, 100]], 0]])

  const [raised] = (await must('getDebtorsList_desk', { cus_id: party })).data
  await receive(raised.acc_id, 60)
  expect(await owes()).toBe(40)
  expect(await disagreements(db)).toEqual([])
  expect(await ask('jvSave_desk', { id: journal.id, ...paidOut })).toMatchObject({ success: false }) // its bill is paid in part
  const [left] = (await must('getDebtorsList_desk', { cus_id: party })).data
  await receive(left.acc_id, 40)
  expect([await owes(), await listed()]).toEqual([0, [[], 0]])
  expect(await disagreements(db)).toEqual([])
})
