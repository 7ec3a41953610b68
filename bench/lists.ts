// Measures a report with 50,000 bills: filtering, sorting, and how much its export to a workbook holds up the host.
import { enter } from '../src/test/press.ts'
import type { ListTable } from '../src/toolkit/page/list-table.ts'
import type { Good } from '../src/toolkit/test/rows.screen.ts'
import type { Row } from './bench.ts'
import { answerOf } from './road.ts'
import type { Trial } from './trial.ts'

/**
 * Times heavy work on long lists: filtering, sorting and redrawing by a clock in the page, the
 * export by a timer in this program. The rows about the report share one page: whichever runs
 * first loads a year of bills, and later goes find them there, so a go has to leave the list as it
 * found it. The row with 1,000 entries uses another page and changes one entry per go. Where a
 * list is redrawn, a forced layout comes before the clock stops.
 */
declare global {
  interface Window {
    names?: string[]
    goods: ListTable<Good>
  }
}

export async function longLists(large: Trial): Promise<Row[]> {
  const { page, origin, desktop } = large
  /** Opens the report with a year of bills, and puts their customers' names into the page for the comparison. */
  async function open() {
    // Keeps the loaded bills and `window.names` from go to go; a new page load would drop both.
    if (page.url().endsWith('/invoiceReport')) return
    await page.goto(`${origin}/invoiceReport`)
    await page.waitForSelector('#invoiceTableBody tr[data-rk]')
    // Takes one from the year and keeps the rest of the date: 2026-11-10 gives 2025-11-10.
    const from = await page.$eval('#toDate', box => `${Number((box as HTMLInputElement).value.slice(0, 4)) - 1}${(box as HTMLInputElement).value.slice(4)}`)
    await enter(page, '#fromDate', from)
    // Reads the total in the pager: "of 50,000" becomes 50000. Without a match the value is NaN,
    // which isn't above 40,000, so the wait goes on.
    await page.waitForFunction(() => Number(/of ([\d,]+)/.exec(document.querySelector('.foot-pager')!.textContent!)?.[1]?.replaceAll(',', '')) > 40_000, {
      timeout: 60_000,
    })
    const period = await page.$$eval('#fromDate, #toDate', boxes => boxes.map(box => (box as HTMLInputElement).value))
    const bills = await answerOf<{ cus_name: string }[]>(large, 'getInvoiceReport', { fromDate: period[0], toDate: period[1] })
    await page.evaluate(
      names => {
        window.names = names
      },
      bills.slice(0, 50_000).map(({ cus_name }) => cus_name),
    )
  }
  /** Presses Enter, or clicks an element, and returns the milliseconds until the browser has laid out the rows. */
  const timed = (press: string) =>
    page.evaluate(press => {
      const from = performance.now()
      // Both ways run the handlers before they return, so the clock covers their synchronous work.
      if (press === 'Enter') document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
      else document.querySelector<HTMLElement>(press)!.click()
      // Asking for a box makes the browser lay out the changed rows now; otherwise the clock would
      // stop before that work.
      document.body.getBoundingClientRect()
      return performance.now() - from
    }, press)

  return [
    {
      what: 'A condition on one column of 50,000 rows, until they show',
      async go() {
        await open()
        await page.keyboard.down('Control')
        await page.keyboard.press('f')
        await page.keyboard.up('Control')
        await page.waitForSelector('.tf-dialog')
        await page.select('.tf-dialog [data-does=field]', 'cus_name')
        await page.$eval('.tf-dialog [data-does=v1]', box => {
          ;(box as HTMLInputElement).value = 'stores'
          ;(box as HTMLInputElement).focus()
        })
        const time = await timed('Enter')
        // Its time is dropped. Without this step the next go would start from a list that is
        // already filtered.
        await timed('.tf-bar [data-tf=clear]')
        return time
      },
      limit: 100,
      goes: 8,
    },
    {
      what: 'Sorting 50,000 rows by a text column, until they show',
      async go() {
        await open()
        const time = await timed('th[data-column=cus_name]')
        // These two clicks aren't counted. With them a go makes three clicks on the heading, and
        // the timed one is the first.
        await timed('th[data-column=cus_name]')
        await timed('th[data-column=cus_name]')
        return time
      },
      against: {
        what: 'the bare sort of such texts',
        async go() {
          await open()
          return page.evaluate(() => {
            // `sort` works in place; without the copy, later goes would sort texts that are
            // already in order.
            const texts = [...window.names!]
            const from = performance.now()
            texts.sort(new Intl.Collator('en', { numeric: true, sensitivity: 'base' }).compare)
            return performance.now() - from
          })
        },
      },
      limit: 1.5,
      goes: 8,
    },
    {
      what: 'The longest wait for the host while 50,000 rows become a workbook',
      async go() {
        await open()
        const saved = () => desktop.asked.filter(([what]) => what === 'open').length
        const before = saved()
        let longest = 0
        let last = performance.now()
        // Keeps the longest gap between two ticks: ticks at 10, 11 and 48 ms give 37. A gap grows
        // while other work holds this process's thread, so the wait for the file pauses between
        // its looks instead of blocking.
        const watch = setInterval(() => {
          const now = performance.now()
          longest = Math.max(longest, now - last)
          last = now
        }, 1)
        await page.click('[data-file=xlsx]')
        while (saved() === before) await new Promise(done => setTimeout(done, 20))
        clearInterval(watch)
        await page.waitForSelector('.swal2-popup', { hidden: true })
        return longest
      },
      limit: 50,
      goes: 3,
    },
  ]
}

/** Measures how a list that is wholly drawn takes one changed row. */
export const readAnew = ({ page, origin }: Trial): Row => ({
  what: 'A list of 1,000 rows read anew with one changed',
  async go() {
    if (!page.url().endsWith('/rows')) await page.goto(`${origin}/rows`)
    return page.evaluate(() => {
      const rows = Array.from({ length: 1000 }, (_, id) => ({ id, name: `Rice of the ${id}th sack`, place: 'On the shelf', rate: id }))
      if (window.goods.rows().length === 0) {
        window.goods.show(rows)
        window.goods.reveal('good:999')
      }
      // The clock reading makes row 500 differ from the last go too. The other 999 keep their
      // content, though from the second go on they are new objects.
      const now = rows.map(row => (row.id === 500 ? { ...row, rate: performance.now() } : row))
      // Finishes pending layout first, so that it isn't charged to the change.
      document.body.getBoundingClientRect()
      const from = performance.now()
      window.goods.show(now)
      document.body.getBoundingClientRect()
      return performance.now() - from
    })
  },
  limit: 16,
  goes: 120, // the browser compiles code that runs often, which takes some fifty goes
})
