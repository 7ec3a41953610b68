// Measures whether the page gets slower during a day at the counter.
import type { Row } from './bench.ts'
import { pickCustomer, scan } from './counter.ts'
import { openTrial, type Trial } from './trial.ts'

const EARLY = 10
/** By this bill the browser has compiled most of the page's code, which takes its memory once. */
const COMPILED = 100
const LATE = 300
const SCANS = 16

/** Runs in the page, and waits for an element. The browser's own way of waiting would keep the element in memory, and with it the whole bill. */
async function until(selector: string) {
  while (!document.querySelector(selector)) await new Promise(done => setTimeout(done, 5))
}

/** Opens Sales, and returns what makes and pays bills there, one after the other. */
async function openCounter({ page, origin, cloud, host, quiet }: Trial) {
  const codes = await cloud.books().query<{ barcode: string }>("SELECT barcode FROM prod_batch WHERE barcode <> '' GROUP BY prod_id ORDER BY id LIMIT ?", SCANS)
  await page.goto(`${origin}/billing`)
  await page.bringToFront()
  const { ask } = host
  const answers = new Map<string, ReturnType<typeof ask>>()
  host.ask = (name, ...asked) => {
    if (!['saveSale', 'saveSalePayment'].includes(name)) return ask(name, ...asked)
    if (!answers.has(name)) answers.set(name, ask(name, ...asked)) // all bills get the first answer: only the page is measured
    return answers.get(name)!
  }
  const begin = async () => {
    await page.evaluate(until, '#generateInvoiceBtn:disabled') // the next bill is there
    await page.evaluate(pickCustomer)
  }
  const scanned = (place: number) => page.evaluate(scan, codes[place]!.barcode)
  return {
    begin,
    scanned,
    async sell(bills: number) {
      for (let bill = 0; bill < bills; bill++) {
        await begin()
        await scanned(0)
        await page.evaluate(until, '#generateInvoiceBtn:enabled')
        await page.click('#generateInvoiceBtn')
        await page.evaluate(until, '#accountingModal.show')
        await page.click('#saveaccInvoiceBtn')
      }
    },
    /** Returns the memory that the page uses, in MB. */
    async memory() {
      await quiet()
      const console = await page.createCDPSession()
      await console.send('HeapProfiler.collectGarbage')
      await console.detach()
      return (await page.metrics()).JSHeapUsedSize! / 2 ** 20
    },
    leave: () => void (host.ask = ask),
  }
}

export function dayAtTheCounter(trial: Trial): Row[] {
  /** Returns the times of scans on an early bill and on a late one, taken in turns, and the memory at both. */
  async function sellAllDay() {
    const other = await openTrial()
    const [early, late] = [await openCounter(other), await openCounter(trial)]
    await early.sell(EARLY - 1)
    await late.sell(COMPILED - 1)
    const memory = { early: await late.memory(), late: 0 }
    await late.sell(LATE - COMPILED)
    memory.late = await late.memory()
    const scans = { early: [] as number[], late: [] as number[] }
    await early.begin()
    await late.begin()
    for (let place = 0; place < SCANS; place++) {
      scans.early.push(await early.scanned(place))
      scans.late.push(await late.scanned(place))
    }
    late.leave()
    await other.close()
    return { memory, scans }
  }
  let day: ReturnType<typeof sellAllDay> | undefined
  const sold = () => (day ??= sellAllDay())
  const scanOn = (when: 'early' | 'late') => async () => (await sold()).scans[when].shift()!
  const memoryOn = (when: 'early' | 'late') => async () => (await sold()).memory[when]
  return [
    {
      what: `A scan on the ${LATE}th bill of a day on one page`,
      go: scanOn('late'),
      against: { what: `on the ${EARLY}th`, go: scanOn('early') },
      limit: 1.5, // a scan takes six milliseconds, so a small difference says nothing
    },
    {
      what: 'The memory of that page, in MB',
      go: memoryOn('late'),
      against: { what: `after the ${COMPILED}th`, go: memoryOn('early') },
      limit: 1.3,
      goes: 1,
    },
  ]
}
