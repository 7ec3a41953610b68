// A day at the counter on one page: the last bill is as quick as the first ones.
import type { Row } from './bench.ts'
import { pickCustomer, scan } from './counter.ts'
import type { Trial } from './trial.ts'

const EARLY = 10
const LATE = 300
const SCANS = 16

interface Kept {
  /** Milliseconds that each scan took. */
  scans: number[]
  memory: number
}

/** Runs in the page. What the browser is asked to wait for it would hand over, and keep with all of its bill. */
async function until(selector: string) {
  while (!document.querySelector(selector)) await new Promise(done => setTimeout(done, 5))
}

export function dayAtTheCounter({ page, origin, cloud, host }: Trial): Row[] {
  let day: Promise<{ early: Kept; late: Kept }> | undefined

  async function sellAllDay() {
    const codes = await cloud
      .books()
      .query<{ barcode: string }>("SELECT barcode FROM prod_batch WHERE barcode <> '' GROUP BY prod_id ORDER BY id LIMIT ?", SCANS)
    await page.goto(`${origin}/billing`)
    await page.bringToFront()
    const console = await page.createCDPSession()
    const { ask } = host
    const answers = new Map<string, ReturnType<typeof ask>>()
    host.ask = (name, ...asked) => {
      if (!['saveSale', 'saveSalePayment'].includes(name)) return ask(name, ...asked)
      if (!answers.has(name)) answers.set(name, ask(name, ...asked)) // the books needn't grow: it is the page that has a long day
      return answers.get(name)!
    }
    const sell = async (scans = 1) => {
      await page.evaluate(until, '#generateInvoiceBtn:disabled') // the next bill is there
      await page.evaluate(pickCustomer)
      const times: number[] = []
      for (const { barcode } of codes.slice(0, scans)) times.push(await page.evaluate(scan, barcode))
      await page.evaluate(until, '#generateInvoiceBtn:enabled')
      await page.click('#generateInvoiceBtn')
      await page.evaluate(until, '#accountingModal.show')
      await page.click('#saveaccInvoiceBtn')
      return times
    }
    async function measured(): Promise<Kept> {
      const scans = await sell(SCANS)
      await page.waitForNetworkIdle()
      await console.send('HeapProfiler.collectGarbage')
      const { JSHeapUsedSize = 0 } = await page.metrics()
      return { scans, memory: JSHeapUsedSize / 2 ** 20 }
    }
    for (let bill = 1; bill < EARLY; bill++) await sell()
    const early = await measured()
    for (let bill = EARLY + 1; bill < LATE; bill++) await sell()
    const late = await measured()
    host.ask = ask
    return { early, late }
  }

  const of = (when: 'early' | 'late', what: (kept: Kept) => number) => async () => what((await (day ??= sellAllDay()))[when])
  const aScan = ({ scans }: Kept) => scans.shift()!
  const memory = ({ memory }: Kept) => memory
  return [
    {
      what: `A scan on the ${LATE}th bill of a day on one page`,
      go: of('late', aScan),
      against: { what: `on the ${EARLY}th`, go: of('early', aScan) },
      limit: 1.1,
    },
    { what: `The page's memory then, in MB`, go: of('late', memory), against: { what: 'after the 10th', go: of('early', memory) }, limit: 1.3, goes: 1 },
  ]
}
