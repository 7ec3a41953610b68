import { expect, test } from 'vitest'
import type { StatementRow } from '../../ledgers/operations.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { balanceInPairs, tradingInPairs } from '../rules/in-pairs.ts'

const texts = (lines: { cells: string[] }[]) => lines.map(({ cells }) => cells.join('|'))
const row = (acc_mn_id: number, stat: number, p_name: string, per_amt: number) =>
  ({ main_title: `Account ${acc_mn_id}`, acc_mn_id, stat, p_name, per_amt }) as StatementRow

test('in the older balance sheet the groups of both sides begin on the same line, and the totals are plain sums', () => {
  const sheet = (stat: number, sub_head: string, p_name: string, per_amt: number) =>
    ({ stat, sub_head, p_name, per_amt, main_head: `Side ${stat}` }) as StatementRow
  const rows = [sheet(0, 'a', 'Capital', 100.1), sheet(1, 'x', 'Cash', 50), sheet(1, 'x', 'Bank', -20), sheet(0, 'b', 'Loan', 0.2), sheet(1, 'y', 'Desk', 0)]
  expect(texts(balanceInPairs(rows))).toEqual([
    'Side 0|Amount|Side 1|Amount',
    'Capital|100.10|Cash|50.00',
    '||Bank|-20.00',
    'Loan|0.20|Desk|',
    'Total|100.30|Total|30.00',
  ])
})

test('the gross result goes from the trading account into profit and loss', () => {
  const carried = (...rows: StatementRow[]) => texts(tradingInPairs(rows).filter(({ kind }) => kind === 'carried' || kind === 'total'))
  expect(carried(row(2, 0, 'Purchases', 300), row(2, 1, 'Sales', 500), row(3, 0, 'Rent', 250))).toEqual([
    'To Gross Profit C/D|200.00||',
    'Total|500.00|Total|500.00',
    '||By Gross Profit B/D|200.00',
    '||By Net Loss C/D|50.00',
    'Total|250.00|Total|250.00',
  ])
  expect(carried(row(1, 0, 'Made', 40), row(1, 1, 'Used', 30), row(2, 0, 'Purchases', 40), row(3, 1, 'Interest', 5))).toEqual([
    'Total|40.00|Total|30.00',
    '||By Gross Profit B/D|40.00',
    '|||',
    'Total|40.00|Total|40.00',
    'To Net Profit C/D|5.00||',
    'Total|5.00|Total|5.00',
  ])
})

test('the older pages show the active year, and say so when a statement can’t be read', async () => {
  const { page, cloud, origin } = await openScreen('balance_sheet')
  const lines = async () => {
    await page.waitForFunction(() => /^(?!Loading)./.test(document.querySelector('.in-pairs tr')?.textContent ?? ''))
    return page.$$eval('.in-pairs tr', rows => rows.map(row => row.textContent!))
  }
  // What the older sheet lacks to be equal is the result of the year, as today's page has it.
  await lines()
  await page.evaluate(() => {
    HTMLAnchorElement.prototype.click = function () {
      void fetch(this.href).then(async file => Object.assign(window, { saved: this.download + (await file.text()) }))
    }
  })
  await press(page, 'Alt+E')
  const saved = await page.waitForFunction(() => (window as unknown as { saved?: string }).saved)
  expect(await saved.jsonValue()).toMatch(/^Balance_Sheet\.xls.*Cash In Hand.*sdval="\d.*Total/s)
  const figures = (texts: (string | null)[]) => texts.map(text => Number(text!.replace(/[^\d.-]/g, '')))
  const totals = await page.$$eval('.in-pairs .total .amount', cells => cells.map(({ textContent }) => textContent))
  expect(totals.join(' ')).toMatch(/^\d+\.\d\d \d+\.\d\d$/) // these pages write amounts without commas
  const [left, right] = figures(totals)
  await page.goto(`${origin}/combined`)
  await page.waitForFunction(() => document.querySelector('.earned')?.textContent)
  const earned = await page.$eval('.earned', earned => earned.textContent!)
  expect(right! - left!).toBeCloseTo(figures([earned])[0]! * (earned.startsWith('Loss') ? -1 : 1))
  await page.goto(`${origin}/trading_account`)
  expect((await lines()).join()).toContain('C/D')
  cloud.misbehave('getTradingPL_desk', 'refuse', 1)
  await page.reload()
  expect(await lines()).toEqual([expect.stringContaining('could not be read')])
})
