import { expect, test } from 'vitest'
import { pending } from '../../src/books/pending.ts'
import { stockOf, transferStock } from '../../src/books/stock.ts'
import type { BillLine } from '../../src/returns/operations.ts'
import { bookedShare, returnRecord } from '../../src/returns/rules/return-lines.ts'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'
import { disagreements } from '../agree/disagreements.ts'
import { openDebts } from './on-credit.ts'
import { openTill } from './till.ts'

const day = today(new Date())
const [atta, salt] = [1, 8]
const customer = 1003

async function openShop() {
  const till = await openTill()
  const { must, ask } = till
  /** The return that a page would send for so many goods of each line. */
  async function record(bills: number[], quantities: number[], edit_id?: number) {
    const { data } = await must('getInvoiceForSalesReturn_desk', { invoiceIds: bills })
    const lines = (data.items as BillLine[]).flatMap((of, place) =>
      quantities[place] ? [{ of, most: of.qty, saved_qty: 0, ...bookedShare({ of }, quantities[place]) }] : [],
    )
    return returnRecord(lines, { date: day, sold: data.customer.inv_date, id: edit_id })
  }
  const save = async (data: object) => ask('saveSalesReturn_desk', { data })
  const refund = (sales_rt_id: number, in_cash: number, in_credit: number) =>
    ask('saveSalesReturnAcc_desk', { data: { sales_rt_id, in_cash, in_bank: 0, in_credit, org_bank_id: 1, inv_date: day } })
  const owes = async () => (await must('getCustomerPendingAmountSigned', { cus_id: customer })).final_credit as number
  return { ...till, record, save, refund, owes }
}

test('a return reverses the sale in the stock, the ledgers and the customer’s debt', async () => {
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
  await db.update('cus_mas', { id: customer }, { tax_type: 1 }) // the customer has moved to another state, but the return has the taxes that were charged
  const whole = await record([bill.id], [3, 2])
  expect(whole.grand_tot_amt).toBe(bill.total)
  const { sales_rt_id, sales_return_inv_num } = await save(whole)
  expect(sales_return_inv_num).toMatch(/^SR\/\d\d-\d\d\/\d+$/)
  expect(await refund(sales_rt_id, 0, bill.total)).toMatchObject({ success: true })
  expect(await refund(sales_rt_id, 0, bill.total)).toMatchObject({ success: true }) // once more changes nothing
  expect([await owes(), await balances()]).toEqual([owed, before])
  expect((await must('getDebtorsList_desk', { cus_id: customer })).data.map((row: { inv_id: number }) => row.inv_id)).not.toContain(bill.id)
  expect(await disagreements(db)).toEqual([])
  // Another counter may have opened the bill before its goods were returned.
  await expect(sell({ party: customer, lines: [[atta, 1, 100, 5]] }, bill.id)).rejects.toThrow('were returned')
})

test('goods can’t be returned twice; a corrected return may have its own goods again, and a return of a paid bill gives the customer a credit', async () => {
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

test('goods that a bill has at two prices come back at the average price, which is what is refunded for each', async () => {
  const { sell, must } = await openShop()
  const bill = await sell({
    party: customer,
    lines: [
      [salt, 2, 260, 0],
      [salt, 1, 290, 0],
    ],
  })
  const { data } = await must('getInvoiceForSalesReturn_desk', { invoiceIds: [bill.id] })
  expect(data.items).toMatchObject([{ qty: 3, price: 270, tot_price: 810 }])
})

test('goods count as those of an estimate only when none of their bills has charged GST', async () => {
  const { sell, must, db } = await openShop()
  const [untaxed, taxed] = [await sell({ party: customer, lines: [[salt, 2, 50, 0]] }), await sell({ party: customer, lines: [[atta, 1, 100, 5]] })]
  for (const { id } of [untaxed, taxed]) await db.update('bill_mas', { id }, { est_stat: 1 })
  const areEstimates = async (invoiceIds: number[]) => (await must('getInvoiceForSalesReturn_desk', { invoiceIds })).data.customer.est_stat
  expect([await areEstimates([untaxed.id]), await areEstimates([taxed.id]), await areEstimates([untaxed.id, taxed.id])]).toEqual([1, 0, 0])
})

test('a return to the supplier reverses the purchase in the stock, the ledgers and what is owed', async () => {
  const { must, ask, balances, db } = await openTill()
  const [bill] = await db.query<{ id: number; grand_tot_amt: number }>(
    `SELECT b.id, b.grand_tot_amt FROM pur_order_mas b WHERE b.del_flag = 0 AND b.purchase_type = 0
     AND b.id NOT IN (SELECT inv_id FROM purchase_return_mas) ORDER BY b.id DESC LIMIT 1`,
  )
  const { data } = await must('getInvoiceForPurchaseReturn', { invoiceId: bill!.id })
  const of = (data.items as BillLine[])[0]!
  const stock = async () => (await must('checkStockAvailableForReturn', { prod_id: of.prod_id })).data as number
  const owed = async () => (await pending(db, 'purchase', { party: data.customer.id })).reduce((sum, { final_credit }) => sum + final_credit, 0)
  const before = { stock: await stock(), owed: await owed(), heads: await balances() }
  const record = (qty: number, edit_id?: number) =>
    returnRecord([{ of, most: of.qty, saved_qty: 0, ...bookedShare({ of }, qty) }], { date: day, sold: data.customer.inv_date, id: edit_id })

  const sent = record(2)
  const { data: next } = await must('getNextPurchaseReturnInvNum_desk', { ret_date: day })
  const { sales_rt_id, purchase_return_inv_num } = await must('savePurchaseReturnMasSub', sent)
  expect([purchase_return_inv_num, await stock()]).toEqual([next, before.stock - 2 * (of.pieces ?? 1)])
  const split = { sales_rt_id, in_cash: 0, in_bank: 0, in_credit: sent.grand_tot_amt, org_bank_id: 1 }
  await must('savePurchaseReturnAcc', split)
  await must('savePurchaseReturnAcc', split) // once more changes nothing
  expect(await owed()).toBeCloseTo(before.owed - sent.grand_tot_amt, 2)
  expect(await balances()).not.toEqual(before.heads)
  expect(await ask('savePurchaseReturnMasSub', record(of.qty))).toMatchObject({ success: false })
  expect(await disagreements(db)).toEqual([])

  const corrected = record(1, sales_rt_id)
  const named = { ...corrected, ret_inv_num_manual: 'DN-7' }
  expect(await must('savePurchaseReturnMasSub', named)).toMatchObject({ sales_rt_id, purchase_return_inv_num: 'DN-7' })
  expect(await ask('savePurchaseReturnMasSub', { ...named, edit_id: undefined })).toMatchObject({ success: false })
  await must('savePurchaseReturnAcc', { ...split, in_credit: 0, in_cash: corrected.grand_tot_amt })
  expect([await stock(), await owed()]).toEqual([before.stock - (of.pieces ?? 1), before.owed])
  expect(await disagreements(db)).toEqual([])

  const another = { ...record(1), ret_inv_num_manual: 'dn-7' }
  expect(await ask('savePurchaseReturnMasSub', another)).toMatchObject({ message: 'Another return has the number dn-7' })
  await db.update('purchase_return_mas', { id: sales_rt_id }, { salesrt_date: addDays(day, -366) })
  await must('savePurchaseReturnMasSub', another) // numbers begin again each April
})

test('goods for the supplier leave the places where they are, first that of the user who returns them', async () => {
  const { db, must, prod_id, newParty, bill, giveBack } = await openDebts()
  const [seller, godown] = [await newParty('Lamps & Co'), 1]
  const [user] = await db.query<{ id: number }>('SELECT MAX(id) AS id FROM user_mas')
  await db.update('user_mas', { id: user!.id }, { godown_id: godown, user_type: 1 })
  const move = (from_stk: number, to_stk: number, prod_qty: number) =>
    transferStock(db, { stk_trans_date: day, from_stk, to_stk, items: [{ prod_id, prod_qty }], created_usr: 1 })
  const left = async () => [await stockOf(db, prod_id, day, { place: 0 }), await stockOf(db, prod_id, day, { place: godown }), await disagreements(db)]
  const { id: invoice_id } = await bill('purchase', seller, 8)
  await move(0, godown, 8)
  await giveBack('purchase', invoice_id, 3)
  expect(await left()).toEqual([0, 5, []])

  await move(godown, 0, 3)
  const underWarranty = (qty: number, by: number, edit_id?: number) => {
    const items = [{ invoice_id, prod_id, qty, price: 1, tot_price: qty, tot_cgst: 0, tot_sgst: 0 }]
    return must('saveWarrantyReturnMasSub', { waranty_date: day, narration: '', items, edit_id }, by)
  }
  const { sales_rt_id } = await underWarranty(1, user!.id)
  expect(await left()).toEqual([3, 1, []])
  await underWarranty(4, 1, sales_rt_id) // a correction from the shop still takes them from the godown first
  expect(await left()).toEqual([1, 0, []])
})
