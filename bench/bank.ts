// Measures the matching of a bank statement with all bank entries of the books.
import { setTimeout } from 'node:timers/promises'
import { bankStatement, statementFile } from '../practice-cloud/bank-statement.ts'
import { bankBooks } from '../src/server/bank.ts'
import type { Row } from './bench.ts'
import { atCloud, plainServer } from './road.ts'
import type { Trial } from './trial.ts'

const LINES = 1000

declare global {
  interface Window {
    /** Resolves to the milliseconds until the next line takes Enter. */
    untilNext: Promise<number>
  }
}

/**
 * All preparation happens here, before the rows are returned, so it is in none of their times. The
 * references are written first, then the answers and the statement are read, and the statement is
 * handed to the main window last.
 */
export async function bankOfAYear(large: Trial): Promise<Row[]> {
  const { page, cloud, host, windows } = large
  const first = await cloud.books().query<{ id: number }>('SELECT id FROM acc_det WHERE in_bank > 0 AND del_flag = 0 ORDER BY entry_date, id LIMIT ?', LINES)
  // Gives each entry a reference of its own: id 12 gets UTR900012.
  for (const { id } of first) await cloud.books().update('acc_det', { id }, { bank_ref_no: `UTR${900_000 + id}` })
  const lists = Object.keys(bankBooks.answers).filter(name => name.endsWith('_recon'))
  const texts = await Promise.all(lists.map(async endpoint => (await atCloud(large, endpoint, { fromDate: '', toDate: '' })).text))
  const plain = await plainServer(large.browser, `[${texts.join()}]`)
  const { rows } = await bankStatement(cloud.books(), { from: '0000-01-01', to: '9999-12-31' })
  const file = statementFile(rows.slice(0, 6 + LINES), 'csv').toString('base64')
  await host.ask('addStatement', { file, name: 'year.csv' }, windows.main)

  const line = '#statementSide tr.current'
  // Brings the page to the point where the picker has the cursor, from wherever the last go left
  // it. If the cursor is there already, it returns without a key, so `match` and the row for a key
  // in the picker can share the page.
  async function pick() {
    if (!page.url().endsWith('/bank_reconciliation')) await large.opens('bank_reconciliation', line)
    await page.bringToFront()
    if (await page.$('#matchPick:focus')) return
    await page.waitForSelector(line)
    if (await page.$('#from_date:focus')) await page.keyboard.press('ArrowDown')
    await page.keyboard.press('Enter')
    await page.waitForSelector('#matchPick:focus')
  }
  /** Waits as long as a hand needs between two presses. The page ignores a quicker Enter as a bounced key. */
  const lifted = () => setTimeout(50)
  async function enter() {
    await lifted()
    await page.keyboard.press('Enter')
  }
  // Takes one line through the matching by keys alone. It waits for the focus between the steps,
  // because a key sent too early would reach another control. Only the last Enter is timed.
  async function match() {
    await pick()
    for (const key of ['ArrowDown', 'Enter'] as const) await page.keyboard.press(key)
    await page.waitForSelector('[data-pick]')
    await enter()
    await page.waitForSelector('[data-pick]:focus')
    await enter()
    await page.waitForSelector('#matchBtn:focus')
    await enter()
    await page.waitForSelector('.swal2-popup ::-p-text(Yes, Match)')
    // This pause comes before the clock starts, so its 50 ms aren't counted.
    await lifted()
    // This function must not return the promise: `evaluate` would wait for it, and the Enter that
    // fulfils it would never be pressed. So it is left on `window` and read after the key.
    await page.evaluate(() => {
      window.untilNext = new Promise(done => {
        const from = performance.now()
        const look = () => {
          // Both are needed: a line may be marked while the drawer is still open, and a hidden
          // drawer alone doesn't show that a next line is marked.
          if (!document.querySelector<HTMLElement>('#matchDrawer')!.hidden || !document.querySelector('#statementSide tr.current')) return
          watcher.disconnect()
          done(performance.now() - from)
        }
        const watcher = new MutationObserver(look)
        // Attributes are watched too, because `hidden` and the class `current` can change without
        // any node being added.
        watcher.observe(document.body, { attributes: true, childList: true, subtree: true })
      })
    })
    await page.keyboard.press('Enter')
    return page.evaluate(() => window.untilNext)
  }
  let turn = 0
  return [
    {
      what: `Opening bank_reconciliation, ${LINES} lines and ${texts.join().split('"match_stat"').length - 1} entries, until its first line is marked`,
      go: () => large.opens('bank_reconciliation', line),
      against: { what: 'the same eleven answers from a plain server', go: plain },
      limit: 2,
      goes: 5,
    },
    {
      what: 'From "Yes, Match" until the next line waits for Enter',
      go: match,
      limit: 50,
      goes: 9,
    },
    {
      what: 'A key in the picker of entries',
      async go() {
        await pick()
        // Types and deletes in turn, so the search text doesn't grow: the first go presses 1, the
        // second Backspace, the third 1 again.
        return large.presses(turn++ % 2 === 0 ? '1' : 'Backspace')
      },
      limit: 16,
      goes: 9,
    },
    {
      what: 'Alt+U until its list is there',
      async go() {
        await large.opens('bank_reconciliation', line)
        await page.waitForSelector('#statementSide .bi-link-45deg') // the suggestions are there
        const from = performance.now()
        await page.keyboard.down('Alt')
        await page.keyboard.press('u')
        await page.keyboard.up('Alt')
        await page.waitForSelector('.suggested')
        return performance.now() - from
      },
      limit: 200,
      goes: 5,
    },
  ]
}
