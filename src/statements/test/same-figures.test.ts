import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'

/** Returns the figures of these rows, smallest first. Those of the right side are below 0, for a turned balance may be on either side. */
async function figures(page: Page, rows: string) {
  await page.waitForSelector(rows)
  const found = await page.$$eval(rows, rows =>
    rows.flatMap(row => {
      const account = row.closest('.account')
      const table = account && [...account.querySelectorAll('table')].indexOf(row.closest('table')!)
      return [...row.querySelectorAll('td.amount:not(.muted)')].map((cell, place) => {
        const amount = Number(cell.textContent!.replace(/[^\d.-]/g, '')) || 0
        return (table ?? place) % 2 === 0 ? amount : -amount
      })
    }),
  )
  return found.filter(amount => amount !== 0).sort((one, other) => one - other)
}

test('pages of earlier versions have the figures of today’s, ledger by ledger', async () => {
  const { page, origin } = await openScreen('combined')
  const on = async (address: string, rows: string) => {
    if (!page.url().endsWith(`/${address}`)) await page.goto(`${origin}/${address}`)
    return figures(page, rows)
  }
  const sheet = await on('combined', '#sectionBS tr.opens:not(.group)')
  const result = '#plSection tr.strong:nth-last-child(2)'
  for (const [old, rows, today, itsRows] of [
    ['balance_sheet', '.in-pairs .plain', 'combined', '#sectionBS tr.opens:not(.group)'],
    ['combined_old', `#plSection tr:not(.strong), ${result}`, 'combined', '#sectionPL :is(.ledger, .profit, .loss)'],
    ['trail_balance_old', '#trialList tbody tr.opens', 'trail_balance', '#trialList tbody tr.opens'],
  ] as const) {
    const expected = await on(today, itsRows)
    expect([old, expected.length > 5, await on(old, rows)]).toEqual([old, true, expected])
  }
  const withStockAndIncome = await on('combined', '#sectionPL tr.opens')
  const trading = await on('trading_account', '.in-pairs .plain')
  expect([trading.length > 5, withStockAndIncome]).toEqual([true, expect.arrayContaining(trading)])

  // There, what the year before has earned stands apart from the capital, which is the largest on its side.
  const ledgers = await on('combined_old', '#bsSection tr:not(.strong)')
  const [before] = await figures(page, '#bsSection tr.strong:nth-last-child(2)')
  expect([...ledgers.slice(0, -1), roundMoney(ledgers.at(-1)! + before!)]).toEqual(sheet)

  const netRatio = async (address: string, title: string, value: string) => {
    await page.goto(`${origin}/${address}`)
    await page.waitForFunction(value => /\d/.test(document.querySelector(value)?.textContent ?? ''), {}, value)
    return page.$$eval(`${title}, ${value}`, parts => parts.map(({ textContent }) => textContent))
  }
  const today = await netRatio('ratio_analysis', '.gauge:nth-child(4) h2', '.gauge:nth-child(4) b')
  expect(await netRatio('ratio_old', '#netProfitTitle', '#netProfitValue')).toEqual(today)
  const dials = ['ratio', 'quickRatio', 'grossProfit', 'netProfit', 'stockTurnover', 'wcTurnover', 'deRatio']
  expect(await page.$$eval('.gauge :is(canvas, b)', parts => parts.map(({ id }) => id))).toEqual(dials.flatMap(id => [`${id}Gauge`, `${id}Value`]))
})
