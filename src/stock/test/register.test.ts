import { readdirSync, readFileSync } from 'node:fs'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { reportPageMarkup } from '../../print/rules/report-document.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { recordsOfLine } from '../../toolkit/rules/list-lines.ts'
import type { StockNewLine, StockNewProduct } from '../operations.ts'
import { chosenProducts, columnsAt, listDocument, movementsDocument, movementsFile, movementsOf, registerEntries, registerProducts } from '../rules/register.ts'

const product = (prod_id: number, prod_name: string, given: Partial<StockNewProduct> = {}): StockNewProduct => ({
  prod_id,
  prod_name,
  uom: 'Kg',
  brand_name: '',
  category: '',
  model_name: '',
  opening: 10,
  closing_amt: 100,
  ...given,
})
const line = (prod_id: number, type: StockNewLine['type'], qty: number, doc_no = '', date = '2026-04-02'): StockNewLine => ({
  prod_id,
  type,
  qty,
  doc_no,
  date,
})
const from = { has_brand: true, has_category: true, has_model: false }
const none = { brand: '', category: '', model: '' }

test('a stock register has the stock before and after each bill, or each day', () => {
  const lines = [line(1, 'pur', 5, 'P1'), line(1, 'trf_out', 4, 'Transfer 1'), line(1, 'sales', 3, 'S1', '2026-04-02T18:30:00.000Z')]
  const [oil] = registerProducts({ products: [product(1, 'Oil')], lines, ...from })
  expect(oil!.closing).toBe(8)
  expect(movementsOf(oil!, columnsAt('all'), 'invoice')).toMatchObject({
    rows: [
      { doc: 'P1', op: 10, mv: { pur: 5 }, cl: 15 },
      { doc: 'S1', op: 15, mv: { sales: 3 }, cl: 12 },
    ],
    total: { op: 10, mv: { pur: 5, sales: 3, damage: 0 }, cl: 12 },
  })
  expect(movementsOf(oil!, columnsAt('0'), 'date').rows).toEqual([{ date: '2026-04-02', doc: '', op: 10, mv: { pur: 5, trf_out: 4, sales: 3 }, cl: 8 }])
  expect(movementsFile({ ...oil!, prod_name: 'Oil 1/2 L: Gold' }, 'invoice', { from: '2026-04-01', to: '2026-12-23' })).toBe(
    'Stock_Oil_1_2_L_Gold_Invoicewise_2026-04-01_to_2026-12-23',
  )
})

test('the groups of the register are sorted, those without a name last, each with its sum; products that were never in stock are left out', () => {
  const products = registerProducts({
    products: [
      product(1, 'Salt', { brand_name: 'Tata', category: 'Food', closing: 1 }),
      product(2, 'Rope', { closing: -2, closing_amt: 0 }),
      product(3, 'Tea', { brand_name: 'Tata', category: 'Drinks', closing: 4 }),
      product(4, 'Old', { opening: 0, closing: 0 }),
    ],
    lines: [],
    ...from,
  })
  const choices = { ...none, brand: '*', category: '*' }
  const rows = chosenProducts(products, choices)
  const said = registerEntries(rows, choices).map((entry, place, entries) =>
    'kind' in entry ? `${entry.kind} ${entry.depth} ${String(entry.text(recordsOfLine(entries, place))).replace(/<.*?>/g, '')}` : entry.prod_name,
  )
  expect(said).toEqual([
    'head 0 Brand: Tata 2 products',
    'head 1 Category: Drinks 1 product',
    'Tea',
    'total 1 Total — Drinks',
    'head 1 Category: Food 1 product',
    'Salt',
    'total 1 Total — Food',
    'total 0 Total — Tata',
    'head 0 Brand: No Brand 1 product',
    'head 1 Category: No Category 1 product',
    'Rope',
    'total 1 Total — No Category',
    'total 0 Total — No Brand',
  ])
  const file = listDocument(rows, choices, { from: '2026-04-01', to: '2026-12-23', company: { name: 'Shree & Sons' }, way: 'xls' })
  expect(file.rows.at(-1)!.cells).toMatchObject(['', 'Total Products: 3', { text: 3 }, { text: 200 }])
  expect(reportPageMarkup(file).text).toContain('>Shree &amp; Sons</th>')
  const period = { from: '2026-04-01', to: '2026-12-23', company: undefined }
  const empty = movementsDocument({ ...rows[0]!, opening: 0 }, { ...period, way: 'xls', view: 'date', loc: 'all' })
  expect(empty.rows.map(({ cells }) => cells[1])).toMatchObject([{ text: '' }, { text: '' }]) // no stock at first, above and in the last line
  expect(movementsDocument(rows[0]!, { ...period, way: 'pdf', view: 'date', loc: '0' }).columns).toHaveLength(11)
})

const until = (page: Page, says: string) => page.waitForFunction(text => document.body.textContent!.includes(text), {}, says)

test("a product's register opens from its row and can be saved as a PDF; Esc leads back to the list", async () => {
  const { page, folder } = await openScreen('stock_report_new')
  await until(page, 'Aashirvaad')
  await page.type('#fromDate', '01') // which empties the box for a moment
  expect(await page.$eval('body', ({ textContent }) => textContent)).not.toContain('Select both dates')
  await page.type('#stockSearch', 'tata salt', { delay: 90 })
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#registerModal.show')
  const last = () => page.$eval('#registerModal tbody tr:last-child td:last-child', cell => cell.textContent)
  const closing = await last()
  await page.keyboard.down('Alt')
  await page.keyboard.press('w')
  await page.keyboard.up('Alt')
  await page.waitForFunction(() => !document.querySelector('#registerModal [data-column=doc]'))
  expect(await last()).toBe(closing)
  await page.click('#registerpdfBtn')
  await until(page, 'PDF saved')
  const name = readdirSync(folder).find(name => name.endsWith('.pdf'))!
  expect(name).toMatch(/^Stock_Tata_Salt_1_kg_Datewise_2\d{3}-04-01_to_/)
  expect(readFileSync(`${folder}/${name}`).subarray(0, 4).toString()).toBe('%PDF')
  await page.keyboard.press('Escape')
  await page.waitForSelector('#registerModal', { hidden: true })
  expect(await page.$eval('tr.current', row => row.textContent)).toContain('Tata Salt')
})

test('a named period fills in both dates and is read once; it can be chosen again', async () => {
  const { page, cloud } = await openScreen('stock_report_new')
  await until(page, 'Aashirvaad')
  const asked = () => cloud.log.filter(({ endpoint }) => endpoint === 'getStockReportNew_desk').map(({ request }) => `${request.from} ${request.to}`)
  const before = asked().length
  for (const times of [1, 2]) {
    await page.select('#quickRange', 'lastmonth')
    await expect.poll(() => asked().slice(before)).toEqual(Array(times).fill('2026-11-01 2026-11-30'))
    expect(await page.$eval('#quickRange', box => (box as HTMLSelectElement).value)).toBe('')
  }
  await page.focus('#toDate')
  await page.keyboard.press('Delete')
  await press(page, 'Alt+g')
  await page.waitForSelector('.say-toast ::-p-text(Select both dates)')
})
