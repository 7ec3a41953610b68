// A shop's first year, worked out by hand. In the second year masters change, and the first year keeps its figures.
import { expect, onTestFinished, test } from 'vitest'
import { ledgerAccount } from '../../src/books/ledgers.ts'
import { balanceSheet } from '../../src/books/statements.ts'
import { stockOf } from '../../src/books/stock.ts'
import type { Request } from '../../src/server/answers.ts'
import { addDays, financialYear, startYear, today } from '../../src/toolkit/rules/calendar.ts'
import { disagreements, forgetFirst } from '../agree/disagreements.ts'
import { everyYear } from '../agree/years.ts'
import { practiceCloud } from '../cloud.ts'
import { openCompany } from '../companies.ts'
import { openTill } from './till.ts'

const code = 'NIVRA4'
/** A shop without any entries, in place of a practice company. */
const shop = { code: 'KETTLE', name: 'Kettle House', owner: { id: 1, user_type: 1, f_name: 'Meena' } }
const now = startYear(today(new Date()))
const first = financialYear(now - 1)

/**
 * Opens a shop in its second year. In the first one it brought in 40 kettles at 150 and a deposit of 3,000, sold 10 kettles for 250 each, and paid 700 of rent.
 */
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
  ] as const)
    await db.insert('investor_mas', { investor_name, invest_perc })
  const { data: kettle } = await must('addProduct_desk', { product: { prod_name: 'Kettle', cp: 150, prod_price: 250, opening_qty: 40, barcode_type: 'none' } })
  const ledger = async (p_name: string, role: string) => {
    const [group] = await db.query<{ group_id: number }>('SELECT group_id FROM acc_role WHERE role = ?', role)
    await must('addParticular_desk', { p_name, status: 1, acc_map_id: group!.group_id })
    return (await db.query<{ id: number }>('SELECT id FROM per_mas WHERE p_name = ?', p_name))[0]!.id
  }
  const [deposit, rent] = [await ledger('Shop deposit', 'assets'), await ledger('Shop rent', 'indirectExpenses')]
  await must('saveOpeningAccounts_desk', { kind: 'current_assets', entry_date: first.from, rows: [{ key: `head:${deposit}`, amount: 3000 }] })
  await till.sell({ party: 1000, lines: [[kettle.id, 10, 250, 0]], cash: 2500, day: `${now - 1}-06-10` })
  const entry = (dr_cr: number, led_id: number) => ({ dr_cr, led_src: 'head', led_id, amount: 700 })
  await must('jvSave_desk', { jvDate: `${now - 1}-07-01`, lines: [entry(1, rent), entry(0, 1)] })
  await year(financialYear(now).from)
  forgetFirst(db)

  /** The years' statements, worked out anew each time. */
  const years = () => everyYear({ ...db })
  /** The profit of the first year, and both sides of its balance sheet. */
  const told = async () => {
    const { result, assets } = (await years()).find(({ from_dt }) => from_dt === first.from)!
    const sum = assets.reduce((total, { debit }) => total + Math.max(0, debit), 0)
    return [result.profit - result.loss, sum]
  }
  /** Orders five kettles. */
  async function order(soDate: string) {
    const items = [{ prod_id: kettle.id, qty: 5, price: 250, productDiscount: 0, totalPrice: 1250, cgstAmount: 0, sgstAmount: 0, taxPercent: 0 }]
    const totals = { subtotal: 1250, cgst: 0, sgst: 0, grandTotal: 1250 }
    return (await must('soSave_desk', { soMasId: null, customerId: 1000, soDate, discountAmt: 0, totals, items })).data.id
  }
  return { ...till, kettle: kettle.id as number, deposit, rent, year, order, years, told, earned: async () => (await years()).at(-1)!.result }
}

test('a closed year keeps its profit and its balance sheet, whatever happens to products and orders', async () => {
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

test('a closed year keeps its ledgers, and its profit stays with the owners of that year', async () => {
  const { db, ask, must, deposit, rent, years, told, year } = await secondYear()
  const group = async (role: string) => (await db.query<{ group_id: number }>('SELECT group_id FROM acc_role WHERE role = ?', role))[0]!.group_id
  const head = async (changes: object) => ({ id: rent, p_name: 'Shop rent', status: 1, acc_map_id: await group('indirectExpenses'), ...changes })
  const refused = [
    ask('updateParticular_desk', await head({ status: 0 })),
    ask('updateParticular_desk', await head({ acc_map_id: await group('assets') })),
    ask('updateParticular_desk', { id: 1, p_name: 'Cash In Hand', status: 0, acc_map_id: await group('assets') }),
    ask('deleteParticular_desk', { id: deposit }),
  ]
  expect((await Promise.all(refused)).map(({ success }) => success)).toEqual([false, false, false, false])
  await must('updateParticular_desk', await head({ acc_map_id: await group('directExpenses') }))
  expect(await told()).toEqual([300, 9300])

  await db.insert('fy_mas', { fy: 'The third', from_dt: financialYear(now + 1).from, to_dt: financialYear(now + 1).to })
  /** The owners' amounts when a year begins, and the whole capital. */
  const owners = async (start: number) => {
    const { assets } = (await years()).find(({ from_dt }) => from_dt === financialYear(start).from)!
    const { name, debit } = assets.find(({ kind, id }) => kind === 'investment' && id === 1)!
    return `${name.replace(/\n +/g, ', ')} = ${-debit}`
  }
  const [asha, bina] = (await must('getInvestorMaster_desk')).data.investors.map(({ id }: Request) => id)
  const agree = (...shares: number[]) =>
    must('saveInvestorShares_desk', { shares: shares.map((perc, place) => ({ id: [asha, bina][place], perc: String(perc) })) })
  await agree(10, 90)
  await agree(40, 60)
  const income = (dr_cr: number, led_id: number) => ({ dr_cr, led_src: 'head', led_id, amount: 1000 })
  await must('jvSave_desk', { jvDate: financialYear(now).from, lines: [income(1, 1), income(0, rent)] })
  expect([await owners(now), await owners(now + 1)]).toEqual(['Capital, Asha - 6975, Bina - 2325 = 9300', 'Capital, Asha - 7375, Bina - 2925 = 10300'])

  await year(first.from)
  await agree(50, 50)
  await year(financialYear(now).from)
  expect((await must('getInvestorMaster_desk')).data.investors).toMatchObject([{ perc: 40 }, { perc: 60 }])
  expect([await owners(now), await owners(now + 1)]).toEqual(['Capital, Asha - 4650, Bina - 4650 = 9300', 'Capital, Asha - 5050, Bina - 5250 = 10300'])

  await must('addInvestor_desk', { name: 'Chitra', perc: '50' })
  await must('deleteInvestor_desk', { id: bina })
  expect([await owners(now - 1), await owners(now + 1)]).toEqual([
    'Capital, Asha - 4500, Bina - 4500 = 9000',
    'Capital, Asha - 4935.7, Bina - 4650, Chitra - 714.3 = 10300',
  ])
  expect(await disagreements(db)).toEqual([])
})

test('over several years, the owners’ ledger has the result of each year on the day after it', async () => {
  const { db, must, rent } = await secondYear()
  const third = financialYear(now + 1)
  await db.insert('fy_mas', { fy: 'The third', from_dt: third.from, to_dt: third.to })
  const income = (dr_cr: number, led_id: number) => ({ dr_cr, led_src: 'head', led_id, amount: 1000 })
  await must('jvSave_desk', { jvDate: financialYear(now).from, lines: [income(1, 1), income(0, rent)] })
  const since = (from: string) => ledgerAccount(db, { kind: 'investment', id: 1 }, { from, to: third.to }, { profit: 1000, loss: 0 })
  const { debit, credit } = await since(first.from)
  expect(debit).toEqual([])
  expect(credit.filter(({ details }) => details === 'Profit Transfer').map(({ sort_date, amount }) => [sort_date, amount])).toEqual(
    expect.arrayContaining([
      [financialYear(now).from, 300],
      [third.from, 1000],
    ]),
  )
  const total = (lines: { amount: number }[]) => lines.reduce((sum, { amount }) => sum + amount, 0)
  expect(total(credit)).toBe(10_300)
  // It closes the same when the period begins before the company, or within a year.
  for (const day of ['2000-04-01', addDays(first.to, -30)]) expect(total((await since(day)).credit)).toBe(10_300)
})

test('earnings of closed years stay the owners’ capital: only the first year can turn a business into a private limited company', async () => {
  const { ask, must, year, told, years } = await secondYear()
  const become = (ownership_type: string) => ask('updateOrganisation_desk', { data: { org_id: 1, org_name: 'Kettle House', ownership_type } })
  expect(await become('3')).toMatchObject({ success: false, message: expect.stringContaining('make FY') })
  expect((await become('1')).success).toBe(true)
  const reserves = async () => (await years()).at(-1)!.assets.find(({ kind }) => kind === 'surplus')?.debit
  expect(await reserves()).toBeUndefined()
  await year(first.from)
  await must('updateOrganisation_desk', { data: { org_id: 1, ownership_type: '3' } })
  expect([await told(), await reserves()]).toEqual([[300, 9300], -300])
})

test('owners have the amounts that were entered, and the difference of the other opening balances is shown beside them', async () => {
  const { db, must, year } = await secondYear()
  await year(first.from)
  const owners = (await must('getInvestorMaster_desk')).data.investors
  for (const [place, amount] of [8000, 2000].entries()) {
    const { id: investor_id, name: investor_name } = owners[place]
    await must('saveOpeningInvest_desk', { op_id: 0, entry_date: first.from, invest_type: 1, investor_id, investor_name, amount })
  }
  const span = { from: first.from, to: first.to }
  const [capital] = await balanceSheet(db, span)
  expect(capital).toMatchObject({ name: 'Capital\n   Asha - 8000\n   Bina - 2000\n   Difference in opening balances - -1000', debit: -9000 })
  const { debit, credit } = await ledgerAccount(db, { kind: 'investment', id: 1 }, span)
  expect([...debit, ...credit].map(({ particulars, amount }) => `${particulars} ${amount}`)).toEqual([
    'To Difference in opening balances 1000',
    'By Asha 8000',
    'By Bina 2000',
  ])
  // What the year earns is shared as before.
  expect((await balanceSheet(db, { from: financialYear(now).from, to: financialYear(now).to }))[0]!.name).toContain('Asha - 8225\n   Bina - 2075\n')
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
