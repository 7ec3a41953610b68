import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import type { DailySalesRow } from '../operations.ts'
import { dailyColumns, daysOf, quantity, rangeTitle, staffSales } from '../rules/daily-sales.ts'

const sold = (more: Partial<DailySalesRow>): DailySalesRow => ({
  created_usr: 5,
  staff_name: 'Esha',
  prod_id: 1,
  prod_name: 'Soap',
  inv_date: '2026-09-02',
  qty: 2,
  free_qty: 1,
  sale_value: 100.1,
  ...more,
})

test('sales are summed by user, product and day; users are told apart by id, and lines without a user are one', () => {
  const rows = staffSales([
    sold({}),
    sold({ qty: 0.5, free_qty: null }),
    sold({ inv_date: '2026-09-03' }),
    sold({ created_usr: 6, qty: 1.999 }),
    sold({ created_usr: null, staff_name: ' ', prod_name: '' }),
    sold({ created_usr: undefined }),
  ])
  expect(rows.map(({ staff, product, qty, value, days }) => [staff, product, qty, value, ...days.values()])).toEqual([
    ['(Unknown Staff)', 'Product #1', 6, 200.2, 6],
    ['Esha', 'Soap', 6.5, 300.3, 3.5, 3],
    ['Esha', 'Soap', 2.999, 100.1, 2.999],
  ])
  expect([0, 1250, 2.5].map(quantity)).toEqual(['0', '1250', '2.50'])
})

test('there is a column for every day of the calendar', () => {
  const range = { fromDate: '2025-12-25', toDate: '2026-01-05' }
  expect(rangeTitle(range)).toBe('Staff-wise (25-Dec – 05-Jan 2026)')
  expect(dailyColumns(range).map(({ head }) => head)).toEqual(expect.arrayContaining(['31-Dec (Wed)', '01-Jan (Thu)', 'Total Qty Sold']))
  expect([daysOf(range).length, daysOf({ fromDate: '2028-02-28', toDate: '2028-03-01' }), daysOf({ fromDate: '', toDate: '2026-01-05' })]).toEqual([
    12,
    ['2028-02-28', '2028-02-29', '2028-03-01'],
    [],
  ])
})

test('a product’s sales of the month add up to what was billed, and a report that can’t be read says so', async () => {
  const { page, cloud } = await openScreen('daily_sales_report')
  await page.waitForSelector('.list tbody td:nth-last-child(2)')
  const isSeen = (head: Element) => document.elementFromPoint(head.getBoundingClientRect().x + 9, head.getBoundingClientRect().y + 9) === head
  expect(await page.$eval('.list thead th:nth-last-child(2)', isSeen)).toBe(true) // over the days that scroll below it
  const seenFrom = () => page.$eval('.list-scroll', list => list.scrollLeft)
  for (const key of ['Escape', 'Home', 'ArrowRight'] as const) await page.keyboard.press(key)
  expect(await seenFrom()).toBeGreaterThan(0)
  await page.keyboard.press('ArrowLeft')
  expect(await seenFrom()).toBe(0)
  const total = () => page.$$eval('.list tbody tr', rows => rows.reduce((sum, row) => sum + Number(row.lastElementChild!.textContent!.replaceAll(',', '')), 0))
  const soldFrom = (day: string, product = '%') =>
    cloud.books().query<{ value: number; product: string }>(
      `SELECT SUM(l.tot_price) AS value, p.prod_name AS product FROM bill_det l JOIN bill_mas b ON b.id = l.bill_mas_id JOIN prod_mas p ON p.id = l.prod_id
       WHERE b.del_flag = 0 AND l.del_flag = 0 AND b.est_stat = 0 AND b.sales_type = 0 AND b.inv_date >= ? AND p.prod_name LIKE ?
       GROUP BY p.id, p.prod_name ORDER BY value DESC LIMIT 1`,
      day,
      product,
    )
  const [most] = await soldFrom(await page.$eval('#fromDate', box => (box as HTMLInputElement).value))
  cloud.misbehave('getAllProducts_desk', 'refuse', 1)
  await page.click('[data-for=productFilter]')
  await page.waitForSelector('.suggest-row') // "All Products" alone
  await page.keyboard.press('Escape')
  await page.click('[data-for=productFilter]')
  await page.waitForSelector('.suggest-row:nth-child(2)') // asked again
  await page.keyboard.type(most!.product)
  await page.keyboard.press('Enter')
  await expect.poll(total).toBeCloseTo(most!.value, 1)
  cloud.misbehave('getDailySalesStaffWise_desk', 'refuse', 1)
  await page.keyboard.down('Alt')
  await page.keyboard.press('g')
  await page.keyboard.up('Alt')
  await page.waitForFunction(() => /Could not load the report/.test(document.body.textContent!))

  // The end of the range is emptied while the sales from an earlier day on are read.
  const from = await page.evaluate(() => {
    const [from, to] = ['#fromDate', '#toDate'].map(id => document.querySelector<HTMLInputElement>(id)!) as [HTMLInputElement, HTMLInputElement]
    from.value = `${Number(from.value.slice(0, 4)) - 1}${from.value.slice(4)}`
    from.dispatchEvent(new Event('change'))
    to.value = ''
    to.dispatchEvent(new Event('change'))
    return from.value
  })
  const [earlier] = await soldFrom(from, most!.product)
  expect(earlier!.value).toBeGreaterThan(most!.value)
  await page.waitForFunction(days => document.querySelectorAll('.list thead th').length > days, {}, 365)
  await expect.poll(total).toBeCloseTo(earlier!.value, 1)
})
