import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { namesAtSeveralRates, rateCards, totalOf } from '../rules/rate-sales.ts'

const row = (gst_group: string, prod_name: string, total_amount: number | null) => ({ gst_group, prod_name, total_qty: 1, total_amount })

test('GST rates are sorted, and a product on several cards is linked', () => {
  const rows = [row('18', 'Soap', 12.5), row('Exempt', 'Milk', 1), row('5', 'Soap', null), row('0', 'Salt', 2)]
  expect(rateCards(rows).map(({ title, total }) => [title, total])).toEqual([
    ['0', 2],
    ['5', 0],
    ['18', 12.5],
    ['Exempt', 1],
  ])
  expect([totalOf(rows), ...namesAtSeveralRates(rows)]).toEqual([15.5, 'Soap'])
})

test('the total of the sales report is the sum of its cards, and a report that can’t be read says so', async () => {
  const { page, cloud } = await openScreen('sales_report')
  await page.waitForSelector('#rateCards section')
  const amounts = await page.$$eval('#grandTotal, #rateCards footer b', all => all.map(({ textContent }) => Number(textContent!.replace(/[^\d.]/g, ''))))
  expect(amounts[0]).toBeCloseTo(amounts.slice(1).reduce((sum, amount) => sum + amount, 0))
  await page.$eval('#fromDate', box => {
    const from = box as HTMLInputElement
    from.value = '' // the sales of all days until today
    from.dispatchEvent(new Event('change'))
  })
  await page.waitForFunction(before => Number(document.querySelector('#grandTotal')!.textContent!.slice(2)) > before, {}, amounts[0]!)
  cloud.misbehave('getSalesReport_desk', 'refuse')
  await page.$eval('#fromDate', box => box.dispatchEvent(new Event('change')))
  await page.waitForFunction(() => /could not be read/.test(document.querySelector('#rateCards')!.textContent!))
})
