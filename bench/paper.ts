// Measures printing, compared with the least that it can take: an empty PDF, or the request for the print data.
import { makeHalfPageJobs } from '../src/print/host/half-page.ts'
import { layouts } from '../src/print/rules/layouts.ts'
import { aBill, aLine } from '../src/print/test/a-bill.ts'
import type { Measure, Row } from './bench.ts'
import { atCloud } from './road.ts'
import type { Trial } from './trial.ts'

async function timed(work: () => unknown) {
  const from = performance.now()
  await work()
  return performance.now() - from
}
const lines = (count: number) => Array.from({ length: count }, () => aLine())

/** Measures an empty PDF from a new page of the browser. Nivra itself keeps a page ready. */
export const emptyPdfOf = ({ hidden }: Trial): Measure => ({
  what: 'an empty PDF of the same browser',
  go: () =>
    hidden.use('', ready =>
      timed(async () => {
        const page = await ready.browser().newPage()
        await page.goto('data:text/html,<!doctype html>')
        await page.pdf()
        void page.close()
      }),
    ),
})

export function onPaper(trial: Trial): Row[] {
  const { host, hidden, printers, windows } = trial
  printers.installed.push({ name: 'Counter', isDefault: true, isReady: true })
  const emptyPdf = emptyPdfOf(trial)
  const ask = (operation: string, args: unknown) => host.ask(operation, args, windows.main)
  const nextCustomer = () => new Promise(done => setTimeout(done, 400))
  /** Prints a bill with so many lines, and returns the milliseconds until the printer has it. */
  async function printed(operation: string, count: number) {
    await nextCustomer()
    return timed(() => ask(operation, aBill({ items: lines(count), directPrint: true })))
  }
  async function receipt(font: string) {
    await ask('set-invoice-thermal-printer-mode', 'escpos')
    await ask('set-invoice-thermal-font', font)
    return printed('print-invoice-thermal', 30)
  }
  const long = layouts['5'](aBill({ items: lines(270) }), { org: { org_name: 'Sharada Traders', org_gst: '29ABCDE1234F1Z5' } }).text
  let pdf: Uint8Array = new Uint8Array()

  return [
    { what: 'Printing a bill of one page', go: () => printed('print-invoice', 12), against: emptyPdf, limit: 1.5 },
    {
      what: "A receipt of 30 lines in the printer's own font",
      go: () => receipt('classic'),
      against: {
        what: 'the request for its print data',
        async go() {
          await nextCustomer()
          return (await atCloud(trial, 'getPrintInvoiceMeta')).took
        },
      },
      limit: 4,
    },
    { what: 'A receipt of 30 lines in the modern font', go: () => receipt('modern'), against: emptyPdf, limit: 2 },
    {
      what: 'Cutting a bill of ten pages in half',
      go: () => timed(() => makeHalfPageJobs(pdf)),
      against: { what: 'laying it out', go: () => timed(async () => (pdf = await hidden.pdf(long))) },
      limit: 0.5,
      goes: 5,
    },
  ]
}
