// Measures the books of a busy shop, with 50,000 bills in each of three years, and 10,000 parties.
import type { Measure, Row } from './bench.ts'
import { blankAndAnswers } from './road.ts'
import type { Trial } from './trial.ts'

/** Runs in the page: clicks the row with this name in `list`, and returns the milliseconds until `shown` has so many rows. */
async function openRow({ list, name, shown, rows }: { list: string; name: string; shown: string; rows: number }) {
  // Takes the first row whose text contains the name, so the name must not occur in an earlier
  // row. Without a match, the click below throws.
  const row = [...document.querySelectorAll<HTMLElement>(`${list} tr[data-rk]`)].find(row => row.textContent!.includes(name))!
  const from = performance.now()
  row.click()
  // Looks about every 5 ms, so the result can be late by that much. The loop has no time limit:
  // `rows` must not be more than the list will show.
  while (document.querySelectorAll(`${shown} tr[data-rk]`).length < rows) await new Promise(done => setTimeout(done, 5))
  // Asking for a size makes the browser lay out the new rows now, so that this work is counted
  // too.
  document.body.getBoundingClientRect()
  return performance.now() - from
}

export async function yearsOfBooks(large: Trial, scanned: Measure): Promise<Row[]> {
  const { page, origin, host, cloud } = large
  const { ask } = host
  const [year] = await cloud.books().query<{ from_dt: string; to_dt: string }>('SELECT from_dt, to_dt FROM fy_mas WHERE active = 1')
  const period = { from: year!.from_dt, to: year!.to_dt }
  // Asks the host directly, without a page, and drops the answer: only the time until it came is
  // returned.
  const timed = async (name: string, args: object) => {
    const from = performance.now()
    await ask(name, args, undefined as never)
    return performance.now() - from
  }

  async function openTrialBalance() {
    await page.goto(`${origin}/trail_balance`)
    await page.waitForSelector('#trialList tr[data-rk]', { timeout: 60_000 })
  }

  return [
    {
      what: 'Opening daybook, 150,000 entries',
      async go() {
        const atTheCounter = host.ask
        host.ask = ask // the rows of the counter hold back some requests
        const time = await large.opens('daybook', '.report-list tbody tr[data-rk]')
        // The time is already taken. This lets the daybook finish loading while the direct `ask`
        // is still in place, before the other one is put back.
        await page.waitForFunction(() => document.querySelector('#daybookNews')?.textContent === '', { timeout: 60_000 })
        host.ask = atTheCounter
        return time
      },
      against: scanned,
      limit: 1,
      goes: 2,
    },
    {
      what: 'A year’s register of Sales, 50,000 lines, until it shows',
      async go() {
        // Loads the page anew in each go, outside the measured time, so that no rows of an earlier
        // go are counted as shown.
        await openTrialBalance()
        return page.evaluate(openRow, { list: '#trialList', name: 'Sales', shown: '#sectionBsVoucherRegister', rows: 1 })
      },
      against: { what: 'the answer of the cloud', go: () => timed('getParticularTransactionsl', { per_id: 4, ...period, isCustomer: 0 }) },
      limit: 2,
      goes: 4,
    },
    {
      what: 'Individual accounts of Debtors, 10,000 parties, until 20 show',
      async go() {
        await openTrialBalance()
        await page.evaluate(() => [...document.querySelectorAll<HTMLElement>('.category')].find(({ textContent }) => textContent === 'Current Assets')!.click())
        await page.waitForSelector('#sectionBsCategory tr[data-rk]')
        return page.evaluate(openRow, { list: '#sectionBsCategory', name: 'Debtors', shown: '#sectionBsGroupBreakdown', rows: 20 })
      },
      against: {
        what: 'the answers that these need',
        // Adds up requests that are made one after the other, two lists and then 20 accounts: 30 +
        // 20 + 20 × 4 ms would be 130 ms. The 20 goes with `rows: 20` above, so change both
        // together.
        async go() {
          const lists =
            (await timed('getDebtorsList', { fd: period.from, td: period.to })) +
            (await timed('getLedgerBalance', { fromDate: period.from, toDate: period.to }))
          let parties = 0
          for (let id = 1; id <= 20; id++) parties += await timed('getParticularTransactionslnewcus', { per_id: id, ...period, isCustomer: 1, categ: 0 })
          return lists + parties
        },
      },
      limit: 2,
      goes: 4,
    },
  ]
}

/** Measures Nivra's own share of the time: all answers are there at once. */
export function ownShareOfStatements(trial: Trial): Row {
  const { opens, host } = trial
  const { ask } = host
  const known = new Map<string, ReturnType<typeof ask>>()
  return {
    what: 'Opening combined, without the cloud’s time',
    async go() {
      host.ask = (name, args, from) => {
        const key = `${name} ${JSON.stringify(args)}`
        // The map holds promises, so a second equal request joins one that is still under way. The
        // first go fills it, and later goes are answered from it. A name that doesn't begin with
        // `get` is asked again each time.
        if (!name.startsWith('get') || !known.has(key)) known.set(key, ask(name, args, from))
        return known.get(key)!
      }
      const time = await opens('combined', '#sectionBS .account-total.last')
      // Puts the real `ask` back, so that whatever uses this host next doesn't get remembered
      // answers.
      host.ask = ask
      return time
    },
    against: blankAndAnswers(trial, 3),
    limit: 3,
  }
}
