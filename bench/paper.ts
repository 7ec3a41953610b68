// What a printed bill costs beyond the PDF itself.
import { aBill, aLine } from '../src/print/test/a-bill.ts'
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

async function timed(work: () => Promise<unknown>) {
  const from = performance.now()
  await work()
  return performance.now() - from
}

/** From the moment a page asks until the printer has the bill. */
export function printedBill({ host, hidden, printers, windows }: Trial): Row {
  printers.installed.push({ name: 'Counter', isDefault: true, isReady: true })
  /** Opened and printed as anybody would: without a page that stands ready. */
  const emptyPdf = () =>
    hidden.use('', ready =>
      timed(async () => {
        const page = await ready.browser().newPage()
        await page.goto('data:text/html,<!doctype html>')
        await page.pdf()
        void page.close()
      }),
    )
  const items = Array.from({ length: 12 }, () => aLine())
  return {
    what: 'Printing a bill of one page',
    async go() {
      await new Promise(done => setTimeout(done, 400)) // the next customer comes
      return timed(() => host.ask('print-invoice', aBill({ items, directPrint: true }), windows.main))
    },
    against: { what: 'an empty PDF of the same browser', go: emptyPdf },
    limit: 1.5,
  }
}
