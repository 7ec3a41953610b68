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

export function openBillPrinter({ folder, printers, windows }: Pick<Host, 'folder' | 'printers' | 'windows'>) {
  const file = jsonFile<{ printerName: string }>(join(folder, 'bill-printer-config.json'), ({ printerName }) => typeof printerName === 'string')
  const getSavedBillPrinterName = () => file.read()?.printerName ?? ''

  const realPrinters = async (age?: number) =>
    ((await printers.list(age)) ?? []).filter(({ name, takesOnlyStreams }) => !isVirtualPrinterName(name) && !takesOnlyStreams)

  function resolveBillPrinter(real: Printer[]) {
    const saved = getSavedBillPrinterName()
    const chosen = real.find(({ name }) => name === saved) ?? real.find(({ isDefault }) => isDefault) ?? (real.length === 1 ? real[0] : undefined)
    return chosen?.name
  }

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
  async function chooseBillPrinter(failed = '') {
    const names = (await realPrinters()).map(({ name }) => name) // the one that failed may have a new name by now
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
  async function pickReadyBillPrinter(target: string | undefined) {
    if (target && (target === getSavedBillPrinterName() || (await waitBillPrinterReady(target)))) return target
    return chooseBillPrinter(target)
  }

  return {
    /** Prints a PDF without a question where that is possible. False: there is no printer, or the user wants to see the PDF instead. */
    async printDirectWithFallback(pdf: string) {
      const target = resolveBillPrinter(await realPrinters(NAMES_MS)) ?? resolveBillPrinter(await realPrinters()) // one may have been plugged in just now
      const first = await pickReadyBillPrinter(target)
      if (!first) return false
      if (await printers.print(pdf, first)) return true
      const second = await chooseBillPrinter(first)
      return second !== undefined && printers.print(pdf, second)
    },
  }
}
