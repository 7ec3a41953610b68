// What a printed bill costs beyond the PDF itself.
import { aBill, aLine } from '../src/print/test/a-bill.ts'
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

const timed = async (work: () => Promise<unknown>) => {
  const from = performance.now()
  await work()
  return performance.now() - from
}

/** From the moment a page asks until the printer has the bill. */
export function printedBill({ host, hidden, printers, windows }: Trial): Row {
  printers.installed.push({ name: 'Counter', isDefault: true, isReady: true })
  const items = Array.from({ length: 12 }, () => aLine())
  return {
    what: 'Printing a bill of one page',
    go: () => timed(() => host.ask('print-invoice', aBill({ items, directPrint: true }), windows.main)),
    against: { what: 'an empty PDF', go: () => timed(() => hidden.pdf('')) },
    limit: 1.5,
  }
}
