// Prints on half sheets, where the company wants that: the upper halves, then the lower ones on the back.
import type { Host } from '../../core/host/host.ts'
import { type Settings, settingsOf } from '../../core/rules/settings.ts'
import type { BillPrinter } from './bill-printer.ts'
import { withFile } from './files.ts'
import { makeHalfPageJobs } from './half-page.ts'

/** How long the settings are good: the page has read them just before it prints. */
const KEPT_MS = 60_000

/**
 * Returns a function that prints a PDF on half sheets, and asks the user to turn the sheet over. It returns true when it has printed, even if the user stops
 * after the first half, and false when printing failed. It returns undefined, and prints nothing, when the company wants whole sheets or the PDF can't be cut.
 */
export function openHalfPrint({ cloud, printers, windows }: Pick<Host, 'cloud' | 'printers' | 'windows'>, { printDirectWithFallback }: BillPrinter) {
  let known: { at: number; settings: Settings } | undefined
  cloud.addStep((endpoint, _payload, reply) => {
    if (endpoint === 'getSettings' && reply.success) known = { at: Date.now(), settings: settingsOf(reply) }
  })
  async function isHalfPagePrintEnabled() {
    if (!known || Date.now() - known.at > KEPT_MS) {
      known = undefined
      for (let tries = 2; tries > 0 && !known; tries--) await cloud.userApi('getSettings') // after one passing failure the whole sheet would be printed
    }
    return known?.settings.half_page_print_enabled === true
  }

  const print = (job: Buffer, work: (print: (printer: string) => Promise<boolean>) => Promise<string | undefined>) =>
    withFile('HalfPagePrint', 'pdf', job, file => work(printer => printers.print(file, printer, 'its own')))

  /**
   * Prints on half sheets. True when it was done, or the user stopped after the first half; false when the printer failed. Undefined: the document is to be
   * printed as it is.
   */
  return async function printHalfPageDirect(pdf: Uint8Array) {
    const [first, second] = ((await isHalfPagePrintEnabled()) && makeHalfPageJobs(pdf)) || []
    if (!first) return
    const printer = await print(first, printDirectWithFallback)
    if (!printer) return false
    const isTurned = second && (await windows.consult<boolean>('askFlipSheet', {})) // null when no page could ask
    if (!second || isTurned === false || (isTurned === null && windows.main.closed)) return true
    if (isTurned && (await print(second, async onPrinter => ((await onPrinter(printer)) ? printer : undefined)))) return true
    void windows.warn('Half Page Print', `${printer} has not taken the other half.`, 'The whole document opens as a PDF instead.')
    return false
  }
}
