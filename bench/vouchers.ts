// Measures vouchers in a large shop: a journal with 10,000 parties to choose from, and a list of 10,000 expenses.
import type { KeyInput } from 'puppeteer-core'
import { periods, today } from '../src/toolkit/rules/calendar.ts'
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

/**
 * The rows of the expense benchmark, which must be enough for over 40 days of the list, since its
 * second wait ends only then.
 */
const EXPENSES = 10_000

export function entries(large: Trial): Row[] {
  const { page, origin } = large
  // These are 19 keys, taken one per run, so a twentieth run finds the list empty and presses
  // Backspace.
  const typed = [...'ganesh provision 42'] as KeyInput[]
  const { from: from_date } = periods.fy.days(today(new Date()))
  // Set before the insert is awaited, so that later runs never add the rows a second time.
  let isFilled = false
  async function fill() {
    if (isFilled) return
    isFilled = true
    // The remainder spreads the rows over 260 days from the start of the year, about 38 a day: row
    // 1 falls one day after the start, row 260 on the start itself. Amounts run from 10 to 909.
    await large.cloud.books().query(
      `WITH RECURSIVE n(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM n WHERE n < ${EXPENSES})
         INSERT INTO exp_mas (exp_date, exp_descr, party_name, per_sub_id, exp_amt) SELECT DATE('${from_date}', '+' || (n % 260) || ' days'), 'Tea and snacks ' || n, 'Annapoorna Mess', 116, n % 900 + 10 FROM n RETURNING 1`,
    )
  }
  return [
    {
      what: "A key in a journal's ledger box, 10,000 parties",
      async go() {
        // Only the first run opens the page, so each later key lands in the text typed so far.
        if (!page.url().endsWith('/journal_entry')) {
          await page.goto(`${origin}/journal_entry`)
          await page.waitForSelector('.ledger:focus', { timeout: 60_000 })
        }
        return large.presses(typed.shift() ?? 'Backspace')
      },
      limit: 16,
      goes: 20,
    },
    {
      what: "A year's 10,000 expenses until their days are drawn",
      async go() {
        await fill()
        await page.bringToFront()
        if (!page.url().endsWith('/expense')) {
          await page.goto(`${origin}/expense`)
          await page.waitForSelector('#exp_date:focus')
          await page.click('[data-pane=list]')
        }
        return page.evaluate(async from => {
          const box = document.querySelector<HTMLInputElement>('#from_date')!
          const count = () => document.querySelectorAll('#expenseTableBody [data-fold]').length
          // Assigning a value fires no event, so the change is dispatched by hand. The check is
          // repeated once a frame, and a condition that never comes true would keep it waiting.
          const set = async (value: string, isThere: () => boolean) => {
            const begun = performance.now()
            box.value = value
            box.dispatchEvent(new Event('change', { bubbles: true }))
            while (!isThere()) await new Promise(done => requestAnimationFrame(done))
            return performance.now() - begun
          }
          // Narrows the list to its last day first. Otherwise over 40 days could already be there,
          // and the timed step below would end at once.
          await set(document.querySelector<HTMLInputElement>('#to_date')!.value, () => count() < 5)
          return set(from, () => count() > 40)
        }, from_date)
      },
      limit: 100,
      goes: 6,
    },
  ]
}
