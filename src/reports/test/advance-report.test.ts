/*
 * Checks the advance calculations on small fixed movements, then drives the report's screen in a
 * browser page. The calculation tests share one set of movements and override single fields by
 * spreading, so a changed base amount shifts the expected figures of several tests. Each screen
 * test opens its own page and sends keys to whatever has the focus, so its clicks, waits and key
 * presses must keep their order.
 */
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { type AdvanceMovements, advanceDays, advanceReport } from '../rules/advances.ts'

const advance = { per_sub_id: 13, adv_stat: 0, party_id: 7, in_cash: 5000, in_bank: 0, entry_date: '2026-04-10 11:00:00', adv_date: '2026-04-10' }
const used = { party_id: 7, tx_date: '2026-04-20', amount: 2000 }
const both = [
  { id: 7, name: 'Anand', cus_cat: 0 },
  { id: 8, name: 'Balaji', cus_cat: 1 },
]
/**
 * Both parties stand in both lists, yet one row each is expected. The migrated 99 must appear in
 * none of the report's expected amounts.
 */
const movements: AdvanceMovements = {
  parties: { debtors: both, suppliers: both, expenseAccounts: [], employees: [] },
  given: [advance, { ...advance, party_id: 8, in_cash: 0 }],
  openingMigrated: [{ per_sub_id: 32, adv_stat: 0, party_id: 7, adv_amt: 99 }],
  used: { usedSales: [used], usedExpense: [], usedPurchase: [], usedPayroll: [] },
}
const all = { from: '', to: '' }

// Amounts are opening, given, used and closing. From 15 April, the 5000 given on the 10th moves
// into the opening: 5000 + 0 - 2000 = 3000. Until that day, the use on the 20th drops out: 0 +
// 5000 - 0 = 5000.
test.each([
  ['all days', {}, [0, 5000, 2000, 3000]],
  ['from a day between', { from: '2026-04-15' }, [5000, 0, 2000, 3000]],
  ['until a day between', { to: '2026-04-15' }, [0, 5000, 0, 5000]],
])('%s: earlier advances are in the opening amount, and later ones don’t count', (_what, period, amounts) => {
  const rows = advanceReport(movements, { ...all, ...period })
  expect(rows.map(({ name, category }) => [name, category])).toEqual([
    ['Anand', 0],
    ['Balaji', 1],
  ])
  const { opening_amt, given_amt, used_amt, closing_amt } = rows[0]!
  expect([opening_amt, given_amt, used_amt, closing_amt]).toEqual(amounts)
})

test('an advance that is used up to the paisa is no longer open, and parts of a paisa are kept', () => {
  // In floating point 0.1 + 0.2 - 0.3 leaves a tiny remainder, so an exact 0 needs rounding.
  const given = [{ ...advance, in_cash: 0.1, in_bank: 0.2 }]
  const [row] = advanceReport({ ...movements, given, used: { ...movements.used, usedSales: [{ ...used, amount: 0.3 }] } }, all)
  expect(row!.closing_amt).toBe(0)
  const wages = { ...used, amount: 333.3333 }
  expect(advanceDays({ given: [], used: [wages] }, { category: 3, from: '', to: '' })[0]!.outward).toBe(333.3333)
})

// Unlike the report's opening, this one leaves out the 5000 given before the range, so the days
// run 0 + 0 - 2000 = -2000.
test('the days of a party begin with the migrated advance, without earlier movements', () =>
  expect(advanceDays({ given: [advance], used: [used] }, { category: 0, from: '2026-04-15', to: '' })).toEqual([
    { date: '2026-04-20', opening: 0, inward: 0, outward: 2000, closing: -2000 },
  ]))

test('choosing a supplier in the report of advances also chooses its category, and its days open from its row', async () => {
  const { page } = await openScreen('advance_report')
  await page.waitForSelector('.report-list tr[data-rk]')
  await page.locator('#partySearch').click()
  const [supplier] = await page.evaluate(async () => {
    const rows = [...document.querySelectorAll('.report-list tr')]
    const head = rows.findIndex(({ textContent }) => textContent!.includes('Suppliers'))
    return [
      rows
        .slice(head + 1)
        .find(row => /15000/.test(row.textContent!))!
        .querySelector('.rest')!.textContent!,
    ]
  })
  // The condition runs inside the page, so `some` is passed as an argument. Here 'all' means any
  // count other than one.
  const rowsAre = (some: 'one' | 'all') =>
    page.waitForFunction(some => (document.querySelectorAll('.report-list tr[data-rk]').length === 1) === (some === 'one'), {}, some)
  async function choose() {
    // Types into the focused box, so the caller must click it first.
    await page.keyboard.type(supplier!.slice(0, 6))
    await page.locator('.suggest-row').click()
    await rowsAre('one')
  }
  await choose()
  await page.select('#categoryFilter', '') // drops the supplier, who can then be chosen again
  await rowsAre('all')
  // Three clicks select the old text, so typing replaces it.
  await page.click('#partySearch', { count: 3 })
  await choose()
  expect(await page.$eval('#categoryFilter', select => (select as HTMLSelectElement).value)).toBe('1')
  expect(await page.$eval('#partySearch', box => (box as HTMLInputElement).value)).toBe(supplier)
  await page.keyboard.press('ArrowDown') // to the row: the box has nothing more to offer
  await page.keyboard.press('Enter')
  await page.waitForSelector('#advanceDetails ::-p-text(+15000)')
})

test('from a date ↓ leads to the rows; a pop-up over them has the keys for itself', async () => {
  const { page } = await openScreen('advance_report')
  const marked = () => page.$$eval('tr.current', rows => rows.map(row => row.dataset.rk))
  await page.waitForSelector('.report-list tr[data-rk]')
  await page.click('#fromDate')
  await page.keyboard.press('Escape') // the calendar
  await page.keyboard.press('ArrowDown')
  await page.waitForSelector('tr.current')
  expect(await page.$eval('#fromDate', box => (box as HTMLInputElement).value)).toBe('')
  await page.locator('.report-list tr[data-rk] ::-p-text(15000)').click()
  await page.waitForSelector('#advanceDetails tr.current')
  // Remembers the list's marked row; the keys that follow must move only the pop-up's mark.
  const [behind] = await marked()
  await page.keyboard.press('Enter')
  await page.keyboard.press('ArrowDown')
  expect(await marked()).toEqual([behind, expect.stringContaining('day:')])
  await page.keyboard.press('Escape')
  await page.waitForSelector('.modal', { hidden: true })
})
