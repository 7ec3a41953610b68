// Previews and prints barcode labels. Where no label printer takes the commands, the print dialog opens.
import { type Settings, settingsOf } from '../../core/rules/settings.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { atMost } from '../../toolkit/page/at-most.ts'
import { onceForEach } from '../../toolkit/page/once.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { codeFault, type LabelBatch, type LabelLook, labelLook, labelOf, type PrintValues, packedToday } from '../rules/label.ts'
import { buildLabelHtml, LABEL_APPEARANCE_CSS, labelDocument } from '../rules/label-page.ts'
import { labelStream } from '../rules/label-tspl.ts'
import './label-print.css'
import { changedLabelSettings } from './label-settings.ts'

/** A batch with the number of its labels. */
export interface LabelPrintItem {
  batch: LabelBatch
  copies: number
}
export interface LabelPrintResult {
  success: boolean
  cancelled?: boolean
  canceled?: boolean
  /** The labels are in the queue of the printer, and may still be printed. */
  queued?: boolean
  error?: string
}

/** Loads what draws labels, when the first one is needed. */
const pen = () => import('./label-pen.ts')
let lastSettings: Settings | undefined
/**
 * Returns how the company's labels look. While the settings can't be read, this is how they looked before, for the roll in the printer is still the same. A
 * server that is slow to answer doesn't hold up a print.
 */
async function currentLook() {
  const reading = must('getSettings').then(
    settings => (lastSettings = settingsOf(settings)),
    () => undefined,
  )
  const settings = (await (lastSettings ? atMost(reading, 1000) : reading)) ?? lastSettings ?? settingsOf({})
  return labelLook({ ...settings, ...changedLabelSettings() })
}

/** The batch that each container shows or will show. */
const shown = new WeakMap<HTMLElement, LabelBatch | null | undefined>()

/** Shows the label of a batch as it will be printed. Empties the container when the batch has no barcode. */
export async function renderLabelPreview(container: HTMLElement | null, batch?: LabelBatch | null) {
  if (!container) return
  shown.set(container, batch)
  if (!batch?.barcode) return void (container.innerHTML = '')
  const [look, { encode }] = await Promise.all([currentLook(), pen()])
  if (shown.get(container) !== batch) return // another one has been asked for meanwhile
  if (!document.getElementById('barcode-label-preview-style'))
    document.head.append(Object.assign(document.createElement('style'), { id: 'barcode-label-preview-style', textContent: LABEL_APPEARANCE_CSS }))
  container.classList.add('no-comma') // amounts and days as on paper
  container.innerHTML = buildLabelHtml(batch, look, encode).text
}

// ---- what is asked before a print

/** Returns the boxes for the texts that are typed for one print. They propose the day of this print: a page may be open since yesterday. */
const valueBoxes =
  () => html`<label for="labelNetWeight">Net Weight</label><input class="form-control" id="labelNetWeight" placeholder="e.g. 500g" autocomplete="off">
  <label for="labelPackedOn">Packed On Date</label><input class="form-control" id="labelPackedOn" placeholder="dd-mm-yy" autocomplete="off" value="${packedToday()}">`
const typedIn = (popup: HTMLElement, id: string) => popup.querySelector<HTMLInputElement>(`#${id}`)?.value.trim() ?? ''
const valuesIn = (popup: HTMLElement): PrintValues => ({ packedOn: typedIn(popup, 'labelPackedOn'), netWeight: typedIn(popup, 'labelNetWeight') })

/** True for printers that make files. */
const isVirtual = (name: string) => /pdf|xps|onenote|fax/i.test(name)

type Picked = PrintValues & { printerName?: string }
/** Asks which printer to use, and for the texts typed for this print. Returns null when the user cancels, and {} when there is no printer to choose. */
async function pickPrinter({ style }: LabelLook): Promise<Picked | null> {
  const [listed, saved] = await Promise.all([ask('get-printer-list').catch(() => []), ask('get-barcode-printer-name').catch(() => '')])
  const printers = listed.filter(({ name }) => !isVirtual(name))
  if (printers.length === 0) return {}
  const chosen = await ui.form({
    title: 'Select Printer',
    content: html`<div class="label-form">${style === 'detailed' && valueBoxes()}<label for="labelPrinter">Printer</label><select class="form-select" id="labelPrinter" data-no-search="true">${printers.map(
      ({ name, displayName }) => html`<option value="${name}"${name === saved && html` selected`}>${displayName || name}</option>`,
    )}</select></div>`,
    read: popup => ({ ...valuesIn(popup), printerName: popup.querySelector('select')!.value }),
    yes: 'Print',
    no: 'Cancel',
  })
  if (!chosen) return null
  ask('set-barcode-printer-name', chosen.printerName).catch(() => {}) // it is only proposed the next time
  return chosen
}

// ---- printing

/** Returns the batches whose barcode fits a label, and tells the user which don't and why. */
async function printable(labels: readonly LabelBatch[], look: LabelLook) {
  const faultOf = ({ barcode }: LabelBatch) => codeFault(String(barcode), look) // add-ons may give a number
  const faults = new Map(labels.flatMap(label => (faultOf(label) ? [[label.barcode!, faultOf(label)!] as const] : [])))
  if (faults.size > 0) await ui.alert('Not on a label', html`${[...faults].map(([code, why]) => html`<b>${code}</b>: ${why}.<br>`)}`)
  return labels.filter(({ barcode }) => !faults.has(barcode!))
}

/** Returns the reply to a page that can't reach the host. */
const notAsked = ({ message }: Error): LabelPrintResult => ({ success: false, error: message })

const failure = async (title: string, error: string): Promise<LabelPrintResult> => {
  await ui.alert(title, error, 'error')
  return { success: false, error }
}

/** Sends the labels to the label printer in its own commands. Without `printerName` the host chooses the printer. */
async function sendRaw(labels: readonly LabelBatch[], look: LabelLook, { printerName, ...values }: Picked): Promise<LabelPrintResult> {
  const { encode, labelPen } = await pen()
  const drawn = new Map([...new Set(labels)].map(batch => [batch, labelOf(batch, look, values)]))
  const all = labels.map(batch => drawn.get(batch)!)
  return ask('print-barcode-labels-raw', { tsplContent: labelStream(all, look, labelPen(look.style), encode), ...(printerName && { printerName }) })
}

interface Job {
  /** One for each label. */
  wanted: readonly LabelBatch[]
  forcePdf: boolean
  what: 'label' | 'labels'
}
const jobKey = ({ wanted, forcePdf }: Job) => JSON.stringify([forcePdf, wanted])

/** Prints labels, or opens them as a PDF. While a printer still works on them, the same labels aren't begun again, but others are, and so is their PDF. */
const print = onceForEach(jobKey, async ({ wanted, forcePdf, what }: Job): Promise<LabelPrintResult> => {
  const look = await currentLook()
  const labels = await printable(wanted, look)
  if (labels.length === 0) return { success: false }
  const { encode } = await pen()
  const failed = `Could not print the barcode ${what}.`
  if (forcePdf) {
    const answer = await ask('print-barcode-labels', labelDocument(labels, look, encode)).catch(notAsked)
    if (!answer.success) return failure('Print Failed', answer.error || failed)
    const [title, text] =
      what === 'label'
        ? ['Label Ready', 'The barcode label opened in your PDF viewer — print it from there.']
        : ['Labels Ready', 'The barcode labels opened in your PDF viewer — print them from there.']
    ui.toast(title, 'success', text, 3500)
    return answer
  }

  const picked = await pickPrinter(look)
  if (!picked) return { success: false, cancelled: true }
  const sent = await sendRaw(labels, look, picked).catch((error): LabelPrintResult => {
    console.error('tryRawTsplPrint error:', error)
    return { success: false }
  })
  if (sent.success) return sent
  if (sent.queued) {
    await ui.alert(
      'Sent to Printer',
      `The labels were sent to the printer queue. ${sent.error ? `${sent.error} ` : ''}Please wait for them to finish — don't print again, or they will repeat.`,
    )
    return sent
  }
  const answer = await ask('print-barcode-labels-direct', labelDocument(labels, look, encode, picked)).catch(notAsked)
  return answer.success ? answer : failure('Print Failed', answer.error || failed)
})

const wholeCopies = (copies: unknown) => Math.max(1, Math.trunc(Number(copies)) || 1)

/**
 * Asks for the printer, and prints as many labels of a batch as `copies` says. Returns whether they were printed; a batch without a barcode is refused with a
 * message. `forcePdf`: opens the labels as a PDF instead.
 */
export async function printBarcodeBatch(
  batch: LabelBatch | null | undefined,
  copies: unknown,
  options?: { forcePdf?: boolean } | null,
): Promise<LabelPrintResult> {
  if (!batch?.barcode) {
    await ui.alert('No Barcode', 'This batch does not have a barcode assigned.')
    return { success: false }
  }
  return print({ wanted: Array(wholeCopies(copies)).fill(batch), forcePdf: options?.forcePdf === true, what: 'label' })
}

/** Returns each batch as often as it has copies; undefined when none has a barcode, which the user is told. Add-ons may give items without a batch. */
async function labelsOf(items?: readonly (Partial<LabelPrintItem> | null)[] | null) {
  const given: typeof items = Array.isArray(items) ? items : []
  const labels = given.flatMap(item => {
    const { batch, copies = 0 } = item ?? {}
    return batch?.barcode && copies > 0 ? Array<LabelBatch>(wholeCopies(copies)).fill(batch) : []
  })
  if (labels.length > 0) return labels
  await ui.alert('No Barcodes', 'None of the products in this purchase have a barcode assigned.')
}

/**
 * Asks for the printer, and prints the labels of several batches, such as those of a purchase. Returns whether they were printed; batches without a barcode are
 * left out. `forcePdf`: opens the labels as a PDF instead.
 */
export async function printBarcodeBatches(items?: readonly LabelPrintItem[] | null, options?: { forcePdf?: boolean } | null): Promise<LabelPrintResult> {
  const wanted = await labelsOf(items)
  return wanted ? print({ wanted, forcePdf: options?.forcePdf === true, what: 'labels' }) : { success: false }
}

/** Saves the labels of several batches as a PDF, and opens it. Returns whether it was saved; batches without a barcode are left out. */
export const downloadBarcodeBatches = onceForEach(JSON.stringify, async (items?: readonly LabelPrintItem[] | null): Promise<LabelPrintResult> => {
  const wanted = await labelsOf(items)
  if (!wanted) return { success: false }
  const look = await currentLook()
  const labels = await printable(wanted, look)
  if (labels.length === 0) return { success: false }
  const values =
    look.style === 'detailed'
      ? await ui.form({ title: 'Label Details', content: html`<div class="label-form">${valueBoxes()}</div>`, read: valuesIn, yes: 'Download', no: 'Cancel' })
      : {}
  if (!values) return { success: false, cancelled: true }
  const { encode } = await pen()
  const answer = await ui.busy('Preparing PDF...', () => ask('download-barcode-labels-pdf', labelDocument(labels, look, encode, values)).catch(notAsked))
  if (answer.canceled) return answer
  if (!answer.success) return failure('Download Failed', answer.error || 'Could not create the barcode PDF.')
  ui.toast('Barcode PDF Saved', 'success', 'The barcode labels PDF was saved and opened for preview.', 3000)
  return answer
})

/**
 * Asks how many labels of a batch to print, and prints them on a printer or as a PDF. Tells the user when the batch has no barcode. `ticksPdf`: the PDF is
 * chosen by a tick instead of a button.
 */
export async function promptAndPrintBarcode(batch: LabelBatch | null | undefined, { ticksPdf = false } = {}) {
  if (!batch?.barcode) return void (await ui.alert('No Barcode', 'Enter, scan, or auto-generate a barcode above first.'))
  const chosen = await ui.form({
    title: 'Print Barcode Label',
    content: html`<div class="label-form"><label for="labelCopies">Number of copies</label><input type="number" class="form-control" id="labelCopies" min="1" step="1" value="1">
      ${
        ticksPdf
          ? html`<label><input type="checkbox" class="form-check-input" id="labelViaPdf"> Print via PDF</label>`
          : html`<button type="button" class="btn btn-quiet" value="pdf">📄 Print via PDF</button>`
      }</div>`,
    read: (popup, pressed) => ({
      copies: typedIn(popup, 'labelCopies'),
      forcePdf: pressed?.value === 'pdf' || popup.querySelector<HTMLInputElement>('#labelViaPdf')?.checked === true,
    }),
    yes: '🖨 Print',
    no: 'Cancel',
  })
  if (chosen) await printBarcodeBatch(batch, chosen.copies, { forcePdf: chosen.forcePdf })
}

export const BarcodeLabelPrint = { renderLabelPreview, printBarcodeBatch, printBarcodeBatches, downloadBarcodeBatches, promptAndPrintBarcode }
publish({ BarcodeLabelPrint })
