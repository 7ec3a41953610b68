// Makes the GSTR-1 return as a file for the GST portal. All sections are read anew, and if one can't be read there is no file: a return without its credit
// notes would be wrong.
import { download } from '../../print/page/report-files.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { focusQuietly, placeToReturn } from '../../toolkit/page/controls.ts'
import { once } from '../../toolkit/page/once.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { besideOf } from '../rules/beside-return.ts'
import { buildReturn, countsOf, withShortNumbers } from '../rules/return-json.ts'
import { besideMarkup } from './beside-return.ts'

/**
 * Reads the six sections of a period's GSTR-1. Returns an object with the server's answer for each section, such as `b2b`. If a section can't be read, the
 * function throws an error that says which.
 */
export async function readSections(fromDate: string, toDate: string) {
  const period = { fromDate, toDate }
  const named = (what: string) => (error: Error) => {
    throw new Unanswered(`${error.message || 'The server refused this request'} (${what})`)
  }
  const [b2b, b2cs, hsn, hsnB2c, docs, cdnr] = await Promise.all([
    must('getGSTR1B2B', period).catch(named('invoices to registered buyers')),
    must('getGSTR1B2CS', period).catch(named('sales to consumers')),
    must('getGSTR1HSN', period).catch(named('HSN summary')),
    must('getGSTR1HSNB2C', period).catch(named('HSN summary of consumers')),
    must('getGSTR1Docs', period).catch(named('documents issued')),
    must('getGSTR1CDNR', period).catch(named('credit and debit notes')),
  ])
  return { b2b, b2cs, hsn, hsnB2c, docs, cdnr }
}

/** Reads the sections of a period from the server and returns its GSTR-1 return. Document numbers are shortened to the 16 characters that the portal takes. */
export const readReturn = async (fromDate: string, toDate: string) =>
  withShortNumbers(buildReturn({ ...(await readSections(fromDate, toDate)), fromDate, toDate }))

/** Runs `work` and returns its result. Meanwhile `button` is disabled and shows `text`. */
export async function withBusyButton<T>(button: HTMLButtonElement | null | undefined, work: () => Promise<T>, text = 'Preparing...') {
  const own = button?.innerHTML
  const cursor = document.activeElement === button ? (placeToReturn() as HTMLElement) : null
  if (button) Object.assign(button, { disabled: true, innerHTML: html`<span class="spinner-border spinner-border-sm"></span> ${text}`.text })
  try {
    return await work()
  } finally {
    if (button) Object.assign(button, { disabled: false, innerHTML: own })
    if (cursor && [null, document.body].includes(document.activeElement as HTMLElement | null)) focusQuietly(cursor)
  }
}

/** True when the period is longer than a month. */
const isLonger = (fromDate: string, toDate: string) => fromDate.slice(0, 7) !== toDate.slice(0, 7)

/**
 * Returns `work` as a function that shows the message which `work` returns. A second call does nothing while `work` runs, but the next file can be made while
 * the user still reads.
 */
export function telling<Args extends unknown[]>(work: (...args: Args) => Promise<Parameters<typeof ui.alert>>) {
  const run = once(work)
  return async (...args: Args) => {
    const message = await run(...args)
    if (message) await ui.alert(...message)
  }
}

/**
 * Downloads the GSTR-1 return of a period as a file for the GST portal, and tells the user what it holds and lacks. Without valid dates, a GSTIN or documents
 * there is no file, and the user is told why. `button` shows that the work is going on.
 */
export const exportRange = telling(async (fromDate: string, toDate: string, button?: HTMLButtonElement | null) => {
  if (!fromDate || !toDate) return ['Select dates', 'Please select both From Date and To Date.']
  if (fromDate > toDate) return ['Check dates', 'From Date cannot be after To Date.']
  try {
    const file = await withBusyButton(button, () => readReturn(fromDate, toDate))
    const { gstin, fp } = file
    if (!gstin) return ['GSTIN missing', 'Add your GSTIN in Org Master first — the GST portal JSON needs it.']
    const { invoices, consumers, notes, hsn, series } = countsOf(file)
    if (invoices + consumers + notes + hsn + series === 0) return ['No data', 'No GSTR-1 data found for the selected date range.', 'info']
    const name = `GSTR1_${gstin}_${fp}.json`
    download(JSON.stringify(file), name, 'application/json;charset=utf-8')
    const beside = await withBusyButton(button, () => ask('besideReturn', { fromDate, toDate, gstin }))
    return [
      'GSTR-1 JSON downloaded',
      html`<b>${name}</b><br>Return period: ${fp.slice(0, 2)}/${fp.slice(2)}<br>B2B invoices: ${invoices}\u00a0 |\u00a0 B2CS rows: ${consumers}<br>CDNR notes: ${notes}\u00a0 |\u00a0 HSN rows: ${hsn}\u00a0 |\u00a0 Doc series: ${series}${
        isLonger(fromDate, toDate) && html`<br><br><small>Range covers more than one month — the return period is taken from the To Date's month.</small>`
      }<br><br><small>Upload on the GST portal: Returns → GSTR-1 → Prepare Offline → Upload.</small>${besideMarkup(beside && besideOf(beside, 'GSTR1'))}`,
      'success',
    ]
  } catch (error) {
    console.error('GSTR-1 JSON export failed', error)
    return ['JSON export failed', error instanceof Error ? error.message : String(error), 'error']
  }
})

// A button with `data-gstr1-json` makes the file for the days of the boxes that it names.
document.addEventListener('click', event => {
  const button = (event.target as Element).closest<HTMLButtonElement>('[data-gstr1-json]')
  if (!button) return
  event.preventDefault()
  const day = (box: string) => document.querySelector<HTMLInputElement>(box)?.value.trim() ?? ''
  void exportRange(day(button.dataset.jsonFrom || '#fromDate'), day(button.dataset.jsonTo || '#toDate'), button)
})
publish({ GSTR1Json: { build: buildReturn, exportRange, prepare: readReturn } })
