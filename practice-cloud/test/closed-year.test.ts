// A shop's first year, worked out by hand. In the second one masters change, and the first keeps its figures.
import { expect, onTestFinished, test } from 'vitest'
import { ledgerAccount } from '../../src/books/ledgers.ts'
import { stockOf } from '../../src/books/stock.ts'
import type { Request } from '../../src/server/answers.ts'
import { financialYear, startYear, today } from '../../src/toolkit/rules/calendar.ts'
import { disagreements, forgetFirst } from '../agree/disagreements.ts'
import { everyYear } from '../agree/years.ts'
import { practiceCloud } from '../cloud.ts'
import { openCompany } from '../companies.ts'
import { openTill } from './till.ts'

const code = 'NIVRA4'
/** It has nothing yet, in the place of one that practises. */
const shop = { code: 'KETTLE', name: 'Kettle House', owner: { id: 1, user_type: 1, f_name: 'Meena' } }
const now = startYear(today(new Date()))
const first = financialYear(now - 1)

/** 40 kettles at 150 and a deposit of 3,000 are brought in; 10 kettles are sold for 250 each, and 700 of rent is paid. Then the next year begins. */
async function secondYear() {
  const cloud = await practiceCloud({ open: company => openCompany(company.code === code ? shop : company) })
  onTestFinished(() => cloud.close())
  const till = await openTill({ company: code, near: { cloud, base: cloud.base, headers: {} } })
  const { db, must } = till
  const year = async (from_dt: string) => {
    await db.update('fy_mas', {}, { active: 0 })
    await db.update('fy_mas', { from_dt }, { active: 1 })
  }
  await year(first.from)
  await db.insert('app_settings', { name: 'opening_stock_enabled', value: '1' })
  await db.insert('org_mas', { org_name: 'Kettle House', ownership_type: '2' })
  for (const [investor_name, invest_perc] of [
    ['Asha', 75],
    ['Bina', 25],
  ])
    await db.insert('investor_mas', { investor_name, invest_perc })
  const { data: kettle } = await must('addProduct_desk', { product: { prod_name: 'Kettle', cp: 150, prod_price: 250, opening_qty: 40, barcode_type: 'none' } })
  const ledger = async (p_name: string, role: string) => {
    const [group] = await db.query<{ group_id: number }>('SELECT group_id FROM acc_role WHERE role = ?', role)
    await must('addParticular_desk', { p_name, status: 1, acc_map_id: group!.group_id })
    return (await db.query<{ id: number }>('SELECT id FROM per_mas WHERE p_name = ?', p_name))[0]!.id
  }
  const [deposit, rent] = [await ledger('Shop deposit', 'assets'), await ledger('Rent', 'indirectExpenses')]
  await must('saveOpeningAccounts_desk', { kind: 'current_assets', entry_date: first.from, rows: [{ key: `head:${deposit}`, amount: 3000 }] })
  await till.sell({ party: 1000, lines: [[kettle.id, 10, 250, 0]], cash: 2500, day: `${now - 1}-06-10` })
  const entry = (dr_cr: number, led_id: number) => ({ dr_cr, led_src: 'head', led_id, amount: 700 })
  await must('jvSave_desk', { jvDate: `${now - 1}-07-01`, lines: [entry(1, rent), entry(0, 1)] })
  await year(financialYear(now).from)
  forgetFirst(db)

  /** What the first year earned, and both sides of its balance sheet. */
  const told = async () => {
    const { result, assets } = (await everyYear(db)).find(({ from_dt }) => from_dt === first.from)!
    const sum = assets.reduce((total, { debit }) => total + Math.max(0, debit), 0)
    return [result.profit - result.loss, sum]
  }
  /** Five kettles are ordered. */
  async function order(soDate: string) {
    const items = [{ prod_id: kettle.id, qty: 5, price: 250, productDiscount: 0, totalPrice: 1250, cgstAmount: 0, sgstAmount: 0, taxPercent: 0 }]
    const totals = { subtotal: 1250, cgst: 0, sgst: 0, grandTotal: 1250 }
    return (await must('soSave_desk', { soMasId: null, customerId: 1000, soDate, discountAmt: 0, totals, items })).data.id
  }
  return { ...till, kettle: kettle.id as number, deposit, rent, year, order, told, earned: async () => (await everyYear(db)).at(-1)!.result }
}

test('a year that is over keeps its profit and its balance sheet, whatever becomes of products and orders', async () => {
  const { db, ask, must, kettle, order, told, earned } = await secondYear()
  expect(await told()).toEqual([300, 9300])
  expect((await ledgerAccount(db, { kind: 'stock', id: 0 }, first)).debit).toMatchObject([{ particulars: 'To Balance B/D', amount: 6000 }])
  await must('addProductBatch_desk', { batch: { prod_id: kettle, cp: 180, barcode_type: 'none' } })
  await must('updateProduct_desk', { product: { id: kettle, prod_name: 'Electric kettle', opening_qty: 40 } })
  expect(await told()).toEqual([300, 9300])
  expect(await ask('saveOpeningStockBulk_desk', { rows: [{ prod_id: kettle, qty: 1240 }] })).toMatchObject({ fy_locked: true })
  await must('addProduct_desk', { product: { prod_name: 'Toaster', cp: 100, opening_qty: 1000, barcode_type: 'none' } })
  expect([await told(), await earned()]).toEqual([[300, 9300], { profit: 0, loss: 0 }])

  await order(today(new Date()))
  expect([await told(), await earned()]).toEqual([[300, 9300], { profit: 0, loss: 0 }])
  const [row] = (await must('getStockReport_desk', { prod_id: kettle })).data
  expect(row).toMatchObject({ closing_qty: 25, closing_amt: 3750, kept_amt: 750 })
  const { products, lines } = (await must('getStockReportNew_desk', { from: financialYear(now).from, to: null, loc: 'all' })).data
  expect(products.find(({ prod_id }: Request) => prod_id === kettle)).toMatchObject({ opening: 30, closing: 30, closing_amt: 4500 })
  expect(lines).toEqual([])
  expect(await disagreements(db)).toEqual([])
})

test('an order of March can be cancelled while the new year is still to be added', async () => {
  const { db, must, kettle, order, year } = await secondYear()
  await year(first.from)
  const soMasId = await order(first.to)
  await db.remove('fy_mas', { from_dt: financialYear(now).from })
  await must('soCancel_desk', { soMasId })
  expect(await stockOf(db, kettle, today(new Date()))).toBe(30)
})
