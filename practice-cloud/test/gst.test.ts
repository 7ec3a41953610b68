import { expect, test } from 'vitest'
import type { Database } from '../../src/books/database.ts'
import { consumerRows, gstWorkbook, hsnRows, invoiceRows, noteRows, papersIssued, soldByRate } from '../../src/books/gst.ts'
import { heads } from '../../src/books/heads.ts'
import { returnTotals } from '../../src/gst/rules/return-json.ts'
import { startYear, today, yearLabel } from '../../src/toolkit/rules/calendar.ts'
import { groupsOf } from '../../src/toolkit/rules/groups.ts'
import { roundMoney } from '../../src/toolkit/rules/inr.ts'
import { disagreements } from '../agree/disagreements.ts'
import { portalErrors } from '../gst-portal.ts'
import { emptyShop, handMonth, handReturn } from './hand-month.ts'

const day = today(new Date())
const year = yearLabel(startYear(day))

const headsOf = async (db: Database) =>
  Object.fromEntries(
    (await db.query<{ per_id: number; sum: number }>('SELECT per_id, SUM(per_amt) AS sum FROM per_mas_trans GROUP BY per_id')).map(row => [
      row.per_id,
      roundMoney(row.sum),
    ]),
  )

test('the return of a month is the one that was worked out by hand', async () => {
  const { db, sales, returns, series } = await handMonth()
  expect(invoiceRows(sales).map(row => [row.invNum, row.gstin.slice(0, 2), row.pos, row.rate, row.taxableValue, row.invValue])).toEqual([
    [`GVS/${year}/1`, '29', '29-Karnataka', 5, 10.1, 1191],
    [`GVS/${year}/1`, '29', '29-Karnataka', 18, 1000, 1191],
    [`GVS/${year}/2`, '27', '27-Maharashtra', 5, 10.1, 11],
    [`GVS/${year}/6`, '29', '29-Karnataka', 18, 2000, 2360],
  ])
  expect(noteRows(returns).map(row => [row.noteNumber, row.rate, row.taxableValue, row.noteValue])).toEqual([[`SR/${year}/1`, 18, 2000, 2360]])
  expect(consumerRows(sales, returns).map(row => [row.pos, row.rate, row.taxableValue])).toEqual([
    ['29-Karnataka', 0, 100],
    ['29-Karnataka', 5, 20.2],
    ['32-Kerala', 18, 120_000],
  ])
  const hsn = (isRegistered: boolean) =>
    hsnRows(sales, returns, isRegistered).map(row => [row.hsn, row.uqc, row.totalQty, row.taxableValue, row.igst, row.cgst, row.sgst])
  expect(hsn(true)).toEqual([
    ['0401', 'Ltr', 2, 20.2, 0.5, 0.25, 0.25],
    ['8504', 'Nos', 1, 1000, 0, 90, 90],
  ])
  expect(hsn(false)).toEqual([
    ['0401', 'Ltr', 2, 20.2, 0, 0.51, 0.51],
    ['1006', 'Kg', 2, 100, 0, 0, 0],
    ['8504', 'Nos', 120, 120_000, 21_600, 0, 0],
  ])
  expect(series).toEqual({
    invoices: [{ from: `GVS/${year}/1`, to: `GVS/${year}/6`, total: 6, cancelled: 1 }],
    creditNotes: [{ from: `SR/${year}/1`, to: `SR/${year}/2`, total: 2, cancelled: 0 }],
  })
  const groups = groupsOf(soldByRate(sales), ({ gst_group }) => gst_group)
  expect([...groups].map(([rate, rows]) => [rate, roundMoney(rows.reduce((sum, { total_amount }) => sum + total_amount, 0))])).toEqual([
    ['0% GST', 100],
    ['5% GST', 50.5],
    ['18% GST', 123_000],
  ])
  expect(await headsOf(db)).toMatchObject({ [heads.igst]: 21_600.5, [heads.cgst]: 90.76, [heads.sgst]: 90.76 })
  expect(await disagreements(db)).toEqual([])
})

test('the portal accepts the month as a file, with taxes by the portal’s own rule', async () => {
  const file = await handReturn()
  expect(portalErrors(file)).toEqual([])
  expect(returnTotals(file)).toMatchObject({ iamt: 21_600.51, camt: 90.76, samt: 90.76 })
  expect(file.b2b!.map(({ inv }) => inv.map(({ inum, val, itms }) => [inum, val, itms.length]))).toEqual([
    [
      [`GVS/${year}/1`, 1191, 2],
      [`GVS/${year}/6`, 2360, 1],
    ],
    [[`GVS/${year}/2`, 11, 1]],
  ])
  file.b2b![0]!.inv[0]!.inum = file.b2b![0]!.inv[1]!.inum
  file.cdnr![0]!.nt[0]!.nt_num = 'SLT/B2C/26-27/100'
  expect(portalErrors(file)).toEqual([expect.stringContaining('comes twice'), expect.stringContaining('more than 16')])
})

test('an estimate isn’t in the return, unless it has charged GST', async () => {
  const { db, sell } = await emptyShop()
  for (const good of ['rice', 'charger'] as const) await db.update('bill_mas', { id: await sell('C', [[good, 1, 1000]]) }, { est_stat: 1 })
  const { sales, series } = await gstWorkbook(db, { from: day, to: day })
  expect([consumerRows(sales, []).map(({ rate }) => rate), series.invoices[0]!.total, await disagreements(db)]).toEqual([[18], 1, []])
})

test('a GSTIN that is added later moves bills to B2B; shares of tax add up to the paisa, and a series continues from 9 to 10', async () => {
  const { db, sell, takeBack } = await emptyShop()
  for (let bill = 0; bill < 10; bill++)
    await sell('C', [
      ['milk', 1, 10.1],
      ['milk', 1, 10.1],
      ['milk', 1, 10.1],
    ])
  const { sales, series } = await gstWorkbook(db, { from: day, to: day })
  expect(sales[0]!.lines.map(({ cgst }) => cgst)).toEqual([0.25, 0.25, 0.26])
  expect([series.invoices[0]!.from, series.invoices[0]!.to]).toEqual([`GVS/${year}/1`, `GVS/${year}/10`])

  await db.update('cus_mas', { cus_name: 'Annapoorna Mess' }, { gst_num: '29AAAAA0000A1Z5' })
  await db.update('prod_mas', { prod_name: 'Fresh milk' }, { cgst: 9, sgst: 9, uom: 'ltrs' })
  await takeBack([sales[0]!.id], [3])
  const { sales: now, returns } = await gstWorkbook(db, { from: day, to: day })
  expect([invoiceRows(now).length, consumerRows(now, returns), noteRows(returns)[0]!.rate]).toEqual([10, [], 5])
  expect(hsnRows(now, returns, true).map(({ rate, totalQty }) => [rate, totalQty])).toEqual([[5, 27]])
  await db.insert('edu_bill_mas', { inv_num: `FR/${year}/1`, inv_date: day }) // a school's receipts are invoices too
  const { invoices, creditNotes } = await papersIssued(db, { from: day, to: day })
  expect([invoices.map(({ from }) => from), creditNotes.length]).toEqual([[`GVS/${year}/1`, `FR/${year}/1`], 1])
  expect(await disagreements(db)).toEqual([])
})

test('credit notes stay apart in books in which another program has numbered those of several bills', async () => {
  const { db, sell, takeBack } = await emptyShop()
  for (let note = 0; note < 2; note++) await takeBack([await sell('C', [['rice', 2, 100]])], [1])
  await db.update('sales_return_mas', { id: 2 }, { group_id: 1 })
  expect((await gstWorkbook(db, { from: day, to: day })).returns.map(({ id }) => id)).toEqual([1, 2])
  expect(await disagreements(db)).toEqual([])
})
