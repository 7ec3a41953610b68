import { readFileSync } from 'node:fs'
import exceljs from 'exceljs'
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { inThePast } from '../../../practice-cloud/companies.ts'
import { bookStock } from '../../books/stock.ts'
import { setOpeningStock } from '../../server/products.ts'
import { openScreen } from '../../test/open-screen.ts'
import { otherCloud } from '../../test/system.ts'
import { addDays, startYear, today } from '../../toolkit/rules/calendar.ts'
import type { OpeningStockRow } from '../operations.ts'
import { openingLines, readQuantity } from '../rules/opening-stock.ts'
import { round3 } from '../rules/quantities.ts'

test('quantities are read as people write them', () => {
  const cells = { '1,250.5': 1250.5, '.5': 0.5, ' ': undefined, '12.': Number.NaN, '5 kg': Number.NaN, '-3': -3 }
  expect(Object.keys(cells).map(readQuantity)).toEqual(Object.values(cells))
  expect([0.5005, 1.2344].map(round3)).toEqual([0.501, 1.234])
})

test('a row of the workbook finds its product or says why not', () => {
  const product = (prod_id: number, prod_name: string, barcode = '', has_opening = false) =>
    ({ prod_id, prod_name, barcode, prod_code: `P${prod_id}`, rate: 10, has_opening, op_qty: 4 }) as OpeningStockRow
  const products = [product(1, 'Tata Salt', '890'), product(2, 'Toor  Dal', '891', true), product(3, 'Rice', '77'), product(4, 'Rice', '77')]
  const rows: [name: string, barcode: string, code: string, qty: string | number][] = [
    ['anything', '890', '', 5],
    ['TOOR DAL', 'unknown', '', '1.23456'],
    ['Rice', '77', 'P3', 2],
    ['', '', 'p1', -1],
    ['Wheat', '', '', 'x'],
    ['', '', '', 3],
    ['Tata Salt', '', '', ''],
  ]
  const records = rows.map(([name, barcode, code, qty], place) => ({ row: place + 4, cells: { name, barcode, code, qty, unit: '', current: '' } }))
  const { lines, withoutQuantity } = openingLines(records, products)
  expect(lines.map(({ qty, faults, warning }) => [qty, faults.join(', ') || warning])).toEqual([
    [5, undefined],
    [1.235, 'Replaces current opening 4'],
    [2, 'More than one product matches — add Barcode / Product Code or enter it in the list'],
    [-1, 'Quantity cannot be negative, Repeated — same product on row 4'],
    [Number.NaN, 'Invalid quantity, Product not found in Product Master'],
    [3, 'Enter product name, barcode or code'],
  ])
  expect(withoutQuantity).toBe(1)
})

test('opening stock can be typed, or read from the filled template', async () => {
  const { page, cloud, folder, origin } = await openScreen('login')
  const db = cloud.books()
  await db.insert('app_settings', { name: 'opening_stock_enabled', value: '1' })
  await inThePast(db, () => db.update('stock_mas', { kind: 'opening', prod_id: 8 }, { stock_date: `${startYear(today(new Date()))}-03-31` }))
  const year = `${startYear(today(new Date()))}-04-01`
  const prod_id = await db.insert('prod_mas', { prod_name: 'Lamp' })
  await inThePast(db, () => bookStock(db, 'entry', { prod_id, qty: 7, cost: 90, day: addDays(year, -30) }))
  const screws = await db.insert('prod_mas', { prod_name: 'Screws', loose_stat: 1, loose_count: 1000 })
  await db.insert('prod_batch', { prod_id: screws, cp: 44.5 })
  await page.goto(`${origin}/opening_stock`)
  const shows = (text: string) => page.waitForFunction(text => document.body.textContent!.includes(text), {}, text)
  const opening = async (prod_id: number) => (await db.query("SELECT qty FROM stock_mas WHERE kind = 'opening' AND prod_id = ?", prod_id))[0]!.qty

  await page.waitForSelector('[data-rk="product:8"] input')
  if (!otherCloud) await shows('7 carried over') // only our own server tells it
  await page.type('[data-rk="product:8"] input', '321')
  await page.type(`[data-rk="product:${prod_id}"] input`, '2')
  await page.type(`[data-rk="product:${screws}"] input`, '3')
  await setOpeningStock(db, screws, 50) // by another PC
  await page.click('#btnSave')
  await shows('2 products already have opening stock')
  if (!otherCloud) await shows('The new quantity will be added to it')
  await page.keyboard.press('Enter')
  await shows('1 new, 2 updated.')
  expect(await opening(8)).toBe(321)
  expect(await db.find('stock_mas', { kind: 'opening', prod_id: screws })).toMatchObject([{ qty: 3, stock_amt: 0.0445 }])

  const file = `${folder}/Opening_Stock_Template.xlsx`
  await page.click('#btnTemplate')
  await shows('Template Downloaded')
  const byAddOn = { name: 'Of an add-on', bytes: [...readFileSync(file)] }
  await page.evaluate(asked => fetch('/host/saveOpeningStockTemplate', { method: 'POST', body: JSON.stringify(asked) }), byAddOn)
  expect(readFileSync(`${folder}/Of an add-on.xlsx`)).toEqual(readFileSync(file))
  const workbook = await new exceljs.Workbook().xlsx.readFile(file)
  const sheet = workbook.worksheets[0]!
  sheet.eachRow(row => {
    if (row.getCell(1).text === 'Tata Salt 1 kg') row.getCell(6).value = 55.5
    if (row.getCell(1).text.startsWith('Toor Dal')) row.getCell(6).value = 'many'
  })
  await workbook.xlsx.writeFile(file)
  await page.waitForSelector('.swal2-container', { hidden: true })
  await page.type('[data-rk="product:8"] input', '-5')
  await page.select('#showFilter', 'entered')
  await page.waitForFunction(() => document.querySelectorAll('#tableBody [data-rk]').length === 1)
  await page.click('#btnUpload')
  await shows('You typed quantities for 1 product that are not saved yet')
  const [chooser] = await Promise.all([page.waitForFileChooser(), page.click('.swal2-confirm')])
  await chooser.accept([file])
  await shows('1 ready to import · 1 with errors · 1 will replace existing opening')
  await page.click('#confirmImportBtn')
  await expect.poll(() => opening(8)).toBe(55.5)
  expect(await disagreements(db)).toEqual([])
})
