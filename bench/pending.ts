// Measures the lists of open bills in a busy shop, with 10,000 parties and tens of thousands of bills.
import type { Row } from './bench.ts'
import { atCloud } from './road.ts'
import type { Trial } from './trial.ts'

export function pendingBills(large: Trial): Row[] {
  const { page, origin } = large
  /** Opens the unpaid purchases, of which each supplier has thousands. Returns false when the list was open already. */
  async function purchases() {
    if (page.url().endsWith('/creditors?type_pass=1')) return false
    await page.goto(`${origin}/creditors?type_pass=1`)
    await page.waitForSelector('.pending-list tr.current', { timeout: 60_000 })
    return true
  }
  const name = [...'deccan con'] as ('d' | 'e' | 'c' | 'a' | 'n' | 'o')[]
  return [
    {
      what: 'Opening debtors, 10,000 parties, until its first customer',
      go: () => large.opens('debtors', '.pending-list [data-fold]'),
      against: { what: "the cloud's answer alone", go: async () => (await atCloud(large, 'getDebtorsList_desk')).took },
      limit: 2,
      goes: 5,
    },
    {
      what: 'A key in the party box of creditors, 10,000 open entries',
      async go() {
        if (await purchases()) await page.click('#customerSearch')
        return large.presses(name.shift() ?? 'Backspace')
      },
      limit: 16,
      goes: 10,
    },
    {
      what: 'A key in the amount of a settlement over 1,000 bills',
      async go() {
        if ((await purchases()) || !(await page.$('#fullSettlementModal.show'))) {
          await page.goto(`${origin}/creditors?type_pass=1`)
          await page.waitForSelector('.pending-list tr.current', { timeout: 60_000 })
          await page.keyboard.press('f')
          await page.waitForSelector('#fullSettlementModal.show')
          await page.click('#fs_amount') // the pop-up begins with the date
        }
        return large.presses('7')
      },
      limit: 16,
      goes: 6,
    },
  ]
}
