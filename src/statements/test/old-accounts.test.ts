import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { oldAccountsCsv, oldBalanceSheet, oldProfitAndLoss } from '../rules/old-accounts.ts'

const trading = { main_title: 'Trading Account', acc_mn_id: 2 }
const earnings = {
  stockData: { opening: 2000, closing: 1500 },
  rows: [
    { ...trading, stat: 0, p_name: 'Purchases', per_amt: 3000 },
    { ...trading, stat: 1, p_name: 'Sales', per_amt: 5000 },
    { main_title: 'Profit & Loss', acc_mn_id: 3, stat: 0, p_name: 'Rent', per_amt: 400 },
  ],
  otherIncome: [],
  blockPL: [],
}
const cells = (rows: { cells: string[] }[]) => rows.map(({ cells }) => cells.join('|'))

test('in the oldest form the gross result is carried down, and the net result closes the account', () => {
  const { lines, net } = oldProfitAndLoss(earnings)
  expect(net).toEqual({ profit: 1100, loss: 0 })
  expect(cells(lines).filter(line => /\d/.test(line))).toEqual([
    'To Opening Stock|2000.00||',
    'To Purchases|3000.00|By Sales|5000.00',
    '||By Closing Stock|1500.00',
    'To Gross Profit C/D|1500.00||',
    'Total|6500.00|Total|6500.00',
    '||By Gross Profit B/D|1500.00',
    'To Rent|400.00||',
    'To Net Profit C/D|1100.00||',
    'Total|1500.00|Total|1500.00',
  ])
  expect(cells(oldProfitAndLoss({ ...earnings, rows: earnings.rows.slice(2) }).lines)).toContain('TRADING ACCOUNT')
  expect(cells(oldProfitAndLoss({ ...earnings, rows: [], stockData: { opening: 0, closing: 0 } }).lines)).toEqual(['No data'])
})

test('ledgers of both sides share the lines of the oldest form, and no name becomes a formula in its file', () => {
  const sheet = oldBalanceSheet(
    [
      { stat: 0, sub_head: 'a', main_head: 'Liabilities', p_name: '=1+1', per_amt: 10.5 },
      { stat: 0, sub_head: 'b', p_name: 'Loan', per_amt: 0 },
      { stat: 1, sub_head: 'x', main_head: 'Assets', p_name: 'Cash, "till"', per_amt: 3 },
      { stat: 1, sub_head: 'x', p_name: 'Bank', per_amt: 7.49 },
    ],
    { profit: 0, loss: 5 },
  )
  expect(cells(sheet)).toEqual([
    'Liabilities|Amount|Assets|Amount',
    '=1+1|10.50|Cash, "till"|3.00',
    '||Bank|7.49',
    'Loan|||',
    '||Profit & Loss Account|5.00',
    'Total|11.00|Total|15.00',
  ])
  const file = oldAccountsCsv(sheet, [{ cells: ['No data'] }]).split('\n')
  expect(file[3]).toBe('BS,"=""=1+1""",10.50,"Cash, ""till""",3.00')
  expect(file.slice(-4)).toEqual(['', 'TRADING & PROFIT & LOSS,,,', 'PL,"No data",,,', ''])
})

test('the oldest page has the same result for a year as today’s', async () => {
  const { page, cloud, origin } = await openScreen('combined')
  await page.waitForSelector('#sectionBS .account-total.last')
  const year = await page.$eval('#fySelect', select => (select as HTMLSelectElement).value)
  const earned = await page.$eval('.earned', text => text.textContent!.replace(/[^\d.]/g, ''))
  await page.goto(`${origin}/combined_old`)
  await page.waitForSelector('#plSection')
  await page.select('#fySelect', year)
  await page.waitForFunction(result => document.querySelector('#plSection')?.textContent?.includes(`C/D${result}`), {}, earned)

  cloud.misbehave('getBlockProfitLoss_desk', 'refuse', 9)
  await page.reload()
  await page.waitForFunction(() => document.querySelector('.unread')?.textContent?.includes('could not be read'))
  expect(await page.$eval('#excelBtn', button => (button as HTMLButtonElement).disabled)).toBe(true)
})
