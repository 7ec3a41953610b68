// Finds the printer of this PC for bills: the one that the user chose for good, else the system's default, else the only one there is. A bill never moves on to
// another printer by itself; the user is asked.
import { join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import { jsonFile } from '../../core/host/json-file.ts'
import type { Printer } from '../../shell/desktop/printers.ts'

/** True for a printer that makes files, not paper. */
export const isVirtualPrinterName = (name: string) => /pdf|xps|onenote|fax/i.test(name)

/** How long a printer that was chosen for good counts as installed, so that its bills don't wait for a new list. */
const NAMES_MS = 2 * 60_000
const READY_MS = 3000
const AGAIN_MS = 700

export type BillPrinter = ReturnType<typeof openBillPrinter>

/** Returns functions for this PC's bill printer. `resolveBillPrinter` returns the printer's name. The others may ask the user for another printer. */
export function openBillPrinter({ folder, printers, windows }: Pick<Host, 'folder' | 'printers' | 'windows'>) {
  const file = jsonFile<{ printerName: string }>(join(folder, 'bill-printer-config.json'), ({ printerName }) => typeof printerName === 'string')
  const getSavedBillPrinterName = () => file.read()?.printerName ?? ''

  /** Returns the printers that print on paper. With `streams` also queues without a driver, which take only a printer's own commands. */
  const realPrinters = async (streams: boolean, age?: number) =>
    ((await printers.list(age)) ?? []).filter(({ name, takesOnlyStreams }) => !isVirtualPrinterName(name) && (streams || !takesOnlyStreams))

  /** Returns the bill printer's name, ready or not; undefined when the user must choose one. `streams`: queues without a driver count, too. */
  async function resolveBillPrinter(streams: boolean) {
    const saved = getSavedBillPrinterName()
    const isSaved = ({ name }: Printer) => name === saved
    const known = await realPrinters(streams, NAMES_MS)
    if (known.some(isSaved)) return saved
    const now = await realPrinters(streams) // the system's default printer may have changed
    const real = now.length > 0 ? now : known // a busy system doesn't answer in time
    if (real.length === 0 && saved && !(await printers.list())) return saved // the system names no printers now: printing is simply tried
    const chosen = real.find(isSaved) ?? real.find(({ isDefault }) => isDefault) ?? (real.length === 1 ? real[0] : undefined)
    return chosen?.name
  }

  /** True when the printer is ready, or the system can't say: then printing is simply tried. */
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

  /** Asks the user for a printer; undefined when they would rather have the PDF. `failed` is the printer that didn't respond. */
  async function chooseBillPrinter(streams: boolean, failed = '') {
    const names = (await realPrinters(streams)).map(({ name }) => name) // read anew, for the printer that failed may have a new name by now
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

  /**
   * Returns a printer that is ready, or the one that the user picks; undefined without one. A printer that was chosen for good is trusted, whatever it reports.
   * `streams`: as for `resolveBillPrinter`.
   */
  async function pickReadyBillPrinter(streams = false) {
    const name = await resolveBillPrinter(streams)
    if (name && (name === getSavedBillPrinterName() || (await waitBillPrinterReady(name)))) return name
    return chooseBillPrinter(streams, name)
  }

  return {
    pickReadyBillPrinter,
    resolveBillPrinter,
    /**
     * Prints and returns the printer's name. If that fails, the user may pick another printer. Undefined when nothing was printed, for example because the user
     * wants the PDF.
     */
    async printDirectWithFallback(print: (printer: string) => Promise<boolean>) {
      const first = await pickReadyBillPrinter()
      if (!first) return
      if (await print(first)) return first
      const second = await chooseBillPrinter(false, first)
      return second !== undefined && (await print(second)) ? second : undefined
    },
  }
}
