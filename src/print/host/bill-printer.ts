// The one printer of this PC that bills go to: the one that the user chose for good, else the system's default, else the only one there is.
// A bill never moves on to another printer by itself; the user is asked.
import { join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import { jsonFile } from '../../core/host/json-file.ts'
import type { Printer } from '../../shell/desktop/printers.ts'

/** These make files, not paper. */
export const isVirtualPrinterName = (name: string) => /pdf|xps|onenote|fax/i.test(name)

/** Which printers there are changes less often than how they are. */
const NAMES_MS = 2 * 60_000
const READY_MS = 3000
const AGAIN_MS = 700

export type BillPrinter = ReturnType<typeof openBillPrinter>

export function openBillPrinter({ folder, printers, windows }: Pick<Host, 'folder' | 'printers' | 'windows'>) {
  const file = jsonFile<{ printerName: string }>(join(folder, 'bill-printer-config.json'), ({ printerName }) => typeof printerName === 'string')
  const getSavedBillPrinterName = () => file.read()?.printerName ?? ''

  /** Queues without a driver take `streams` and nothing else. */
  const realPrinters = async (streams: boolean, age?: number) =>
    ((await printers.list(age)) ?? []).filter(({ name, takesOnlyStreams }) => !isVirtualPrinterName(name) && (streams || !takesOnlyStreams))

  function resolveBillPrinter(real: Printer[]) {
    const saved = getSavedBillPrinterName()
    const chosen = real.find(({ name }) => name === saved) ?? real.find(({ isDefault }) => isDefault) ?? (real.length === 1 ? real[0] : undefined)
    return chosen?.name
  }
  /** One may have been plugged in just now. */
  const target = async (streams: boolean) => resolveBillPrinter(await realPrinters(streams, NAMES_MS)) ?? resolveBillPrinter(await realPrinters(streams))

  /** What the system doesn't tell is simply tried. */
  const billPrinterReadyNow = async (name: string, age?: number) => {
    const listed = await printers.list(age)
    return !listed || listed.some(printer => printer.name === name && printer.isReady)
  }

  async function waitBillPrinterReady(name: string) {
    const start = Date.now()
    for (let age: number | undefined; ; age = 0) {
      if (await billPrinterReadyNow(name, age)) return true
      if (Date.now() - start >= READY_MS) return false
      await new Promise(done => setTimeout(done, AGAIN_MS))
    }
  }

  /** Nothing when the user would rather have the PDF. */
  async function chooseBillPrinter(streams: boolean, failed = '') {
    const names = (await realPrinters(streams)).map(({ name }) => name) // the one that failed may have a new name by now
    if (names.length === 0) return
    const preselect = [failed, getSavedBillPrinterName()].find(name => names.includes(name)) ?? names[0]!
    const answer = await windows.consult<{ printerName: string; remember: boolean }>('askBillPrinter', { printers: names, failed, preselect })
    if (!answer) return
    if (answer.remember) {
      try {
        file.write({ printerName: answer.printerName })
      } catch (error) {
        console.error('saveBillPrinterName error:', error) // this bill prints there all the same
      }
    }
    return answer.printerName
  }

  /** A printer that the user chose for good is trusted, whatever it reports. */
  async function pickReadyBillPrinter(streams = false) {
    const name = await target(streams)
    if (name && (name === getSavedBillPrinterName() || (await waitBillPrinterReady(name)))) return name
    return chooseBillPrinter(streams, name)
  }

  return {
    pickReadyBillPrinter,
    /** The same without a question. */
    target,
    /** Prints without a question where that is possible, and answers on which printer. Nothing: there is none, or the user wants to see the PDF instead. */
    async printDirectWithFallback(print: (printer: string) => Promise<boolean>) {
      const first = await pickReadyBillPrinter()
      if (!first) return
      if (await print(first)) return first
      const second = await chooseBillPrinter(false, first)
      return second !== undefined && (await print(second)) ? second : undefined
    },
  }
}
