import { expect, test } from 'vitest'
import { disagreements } from '../../src/books/agree.ts'
import type { BillLine } from '../../src/returns/operations.ts'
import { back, returnRecord } from '../../src/returns/rules/return-lines.ts'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'
import { openTill } from './till.ts'

const day = today(new Date())
const [atta, salt] = [1, 8]
const customer = 1003

async function openShop() {
  const till = await openTill()
  const { must, ask } = till
  /** What a page would send for so many of each line. */
  async function record(bills: number[], quantities: number[], edit_id?: number) {
    const { data } = await must('getInvoiceForSalesReturn_desk', { invoiceIds: bills })
    const lines = (data.items as BillLine[]).flatMap((of, place) =>
      quantities[place] ? [{ of, most: of.qty, saved_qty: 0, ...back({ of }, quantities[place]) }] : [],
    )
    return returnRecord(lines, { date: day, sold: data.customer.inv_date, id: edit_id })
  }
  const save = async (data: object) => ask('saveSalesReturn_desk', { data })
  const refund = (sales_rt_id: number, in_cash: number, in_credit: number) =>
    ask('saveSalesReturnAcc_desk', { data: { sales_rt_id, in_cash, in_bank: 0, in_credit, org_bank_id: 1, inv_date: day } })
  const owes = async () => (await must('getCustomerPendingAmountSigned', { cus_id: customer })).final_credit as number
  return { ...till, record, save, refund, owes }
}

test('what comes back mirrors the sale in stock, ledgers and what the customer owes', async () => {
  const { sell, record, save, refund, owes, balances, db, must } = await openShop()
  const before = await balances()
  const owed = await owes()
  const bill = await sell({
    party: customer,
    lines: [
      [atta, 3, 100, 5],
      [salt, 2, 50, 5],
    ],
  })
  const whole = await record([bill.id], [3, 2])
  expect(whole.grand_tot_amt).toBe(bill.total)
  const { sales_rt_id, sales_return_inv_num } = await save(whole)
  expect(sales_return_inv_num).toMatch(/^SR\/\d\d-\d\d\/\d+$/)
  expect(await refund(sales_rt_id, 0, bill.total)).toMatchObject({ success: true })
  expect(await refund(sales_rt_id, 0, bill.total)).toMatchObject({ success: true }) // once more changes nothing
  expect([await owes(), await balances()]).toEqual([owed, before])
  expect((await must('getDebtorsList_desk', { cus_id: customer })).data.map((row: { inv_id: number }) => row.inv_id)).not.toContain(bill.id)
  expect(await disagreements(db)).toEqual([])
})

test('nothing comes back twice; a corrected return counts its own goods, and a paid bill leaves the customer a credit', async () => {
  const { sell, record, save, refund, owes, must, db } = await openShop()
  const owed = await owes()
  const first = await sell({ party: customer, lines: [[atta, 3, 100, 5]], cash: 315 })
  const second = await sell({ party: customer, lines: [[atta, 2, 100, 5]] })
  const { sales_rt_id: id } = await save(await record([first.id, second.id], [2, 2]))
  expect(await save(await record([second.id], [1]))).toMatchObject({ success: false, message: expect.stringContaining('Only 0 of Aashirvaad') })
  expect(await refund(id, 0, 100)).toMatchObject({ success: false })
  expect(await refund(id, 0, 420)).toMatchObject({ success: true })
  expect(await owes()).toBe(owed - 210)
  expect((await must('getDebtorsReturnCredits_desk', { cus_id: customer })).data).toMatchObject([{ credit: 210, inv_nums: first.number }])
  expect(await disagreements(db)).toEqual([])

  const { data: saved } = await must('getExistingSalesReturn_desk', { salesReturnId: id })
  expect([saved.mas.length, saved.acc.in_credit]).toEqual([2, 420])
  const corrected = await save(await record([first.id], [3], id))
  expect(corrected).toMatchObject({ old_cgst: 10, sales_return_inv_num: saved.mas[0].sales_return_inv_num })
  expect(await refund(corrected.sales_rt_id, 315, 0)).toMatchObject({ success: true })
  expect([await owes(), (await must('getDebtorsReturnCredits_desk', { cus_id: customer })).data]).toEqual([owed + 210, []])
  expect(await save({ ...(await record([second.id], [1])), salesrt_date: addDays(day, -1) })).toMatchObject({ success: false })
  expect(await disagreements(db)).toEqual([])
})
