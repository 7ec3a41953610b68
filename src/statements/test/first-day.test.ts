import { expect, test } from 'vitest'
import { enteredTables } from '../../server/tables.ts'
import { openScreen } from '../../test/open-screen.ts'

test('on a company’s first day, without an entry, its ledgers and statements open', async () => {
  const { page, cloud, origin } = await openScreen('login')
  const db = cloud.books()
  for (const table of enteredTables()) await db.update(table, {}, { del_flag: 1 })
  for (const [address, stands] of [
    ['combined', '#sectionBS .account-total'],
    ['trail_balance', '#trialList .nothing'],
    ['ledger_account', '#ledgerList .opens'], // the company’s banks
    ['daybook', '.report-list .nothing'],
    ['npo_report', '#receiptsAndPayments .account-total'],
    ['ratio_analysis', '.gauge:last-child .verdict:not(:empty)'],
    ['chart', 'canvas'],
    ['debtors', '.pending-list .nothing'],
    ['creditors', '.pending-list .nothing'],
  ]) {
    await page.goto(`${origin}/${address}`)
    await page.waitForFunction(stands => (document.querySelector(stands)?.textContent ?? 'Loading…') !== 'Loading…', {}, stands!)
    expect([address, await page.$$eval('.fault, .unread, .swal2-popup', said => said.map(({ textContent }) => textContent).filter(Boolean))]).toEqual([
      address,
      [],
    ])
  }
})
