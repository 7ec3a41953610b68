// How a batch gets its barcode: generated, typed or none. Below the box its label is shown as it would be printed.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { loadedLater, publish } from '../../toolkit/page/publish.ts'
import type { RecordForm } from '../../toolkit/page/record-form.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { FormBox } from '../../toolkit/rules/record-fields.ts'
import type { BarcodeType } from '../operations.ts'
import type { LabelBatch } from '../rules/label.ts'
import type { BatchBoxes } from '../rules/product-record.ts'
import type { BatchProduct } from './batch-boxes.ts'

/** Loads and returns the module that previews and prints labels. */
export const labelPrinting = () => import('./label-print.ts')

publish({
  BarcodeLabelPrint: loadedLater(labelPrinting, [
    'renderLabelPreview',
    'printBarcodeBatch',
    'printBarcodeBatches',
    'downloadBarcodeBatches',
    'promptAndPrintBarcode',
  ]),
})

const modes: { type: BarcodeType; id: string; text: string }[] = [
  { type: 'auto', id: 'modeAuto', text: 'Auto Generate' },
  { type: 'manual', id: 'modeManual', text: 'Type or scan' },
  { type: 'none', id: 'modeNone', text: 'No Barcode' },
]
const fetching = 'Generating…'

/**
 * Returns the part of a batch's form for its barcode. After you have put `markup` on the page, call `begin`. `show` shows a batch's barcode. `toSave` returns
 * the barcode to send. `identity` returns the product's names for the label. `prints`: adds the buttons that print labels.
 */
export function barcodePart(form: Pick<RecordForm<BatchBoxes>, 'box' | 'line'>, identity: BatchProduct['identity'], prefix: string, prints: boolean) {
  const box = (name: keyof BatchBoxes) => form.box(name) as HTMLInputElement
  const mode = (id: string) => the<HTMLInputElement>(`#${prefix}${id}`)
  const chosen = () => modes.find(({ id }) => mode(id).checked)!.type
  /** True while the box only previews the next automatic barcode. */
  let isPreview = false
  /** True while the form shows a saved batch. */
  let isSaved = false
  /** The barcode on labels that were printed before the batch was saved. */
  let codeOnLabels = ''

  /** Returns the typed batch, for its label. While a barcode is still being fetched, the batch has none. */
  const label = (): LabelBatch => ({
    ...identity(),
    barcode: chosen() === 'none' || box('barcode').value === fetching ? '' : box('barcode').value.trim(),
    batch_no: box('batch_no').value.trim(),
    expire: box('expire').value,
    mrp: Number(box('mrp').value) || 0,
    prod_price: Number(box('prod_price').value) || 0,
  })
  let waiting: ReturnType<typeof setTimeout>
  function showLabel() {
    clearTimeout(waiting)
    waiting = setTimeout(async () => {
      const batch = label()
      the(`#${prefix}barcodePreviewContainer`).classList.toggle('awaited', !batch.barcode)
      if (batch.barcode) await (await labelPrinting()).renderLabelPreview(the(`#${prefix}barcodePreview`), batch)
    }, 150)
  }

  async function printLabels() {
    const batch = label()
    const forcePdf = the<HTMLInputElement>(`#${prefix}printViaPdfCheckbox`).checked
    const printed = await (await labelPrinting()).printBarcodeBatch(batch, the<HTMLInputElement>(`#${prefix}printCopies`).value, { forcePdf })
    if (printed?.success) codeOnLabels = batch.barcode ?? ''
  }

  const showCode = latest(
    () => ask('getNextAutoBarcode'),
    code => {
      if (chosen() === 'auto' && isPreview) box('barcode').value = code
      showLabel()
    },
  )
  function previewCode() {
    isPreview = true
    box('barcode').value = fetching
    return showCode()
  }

  /** Shows, hides or locks the barcode's box, according to the chosen way: automatic, typed or none. */
  function follow(byUser = false) {
    const type = chosen()
    const code = box('barcode')
    for (const part of ['barcodeControlsWrapper', 'barcodePreviewContainer']) the(`#${prefix}${part}`).hidden = type === 'none'
    the(`#${prefix}regenerate`).hidden = type !== 'auto'
    code.readOnly = type === 'auto'
    code.placeholder = type === 'auto' ? 'Barcode will be generated automatically' : 'Enter or scan barcode...'
    if (type === 'none' || (byUser && type === 'manual')) code.value = ''
    if (type !== 'auto') isPreview = false
    if (byUser && type === 'auto' && code.value === '') void previewCode()
    showLabel()
  }

  /**
   * Chooses a way by Enter, and leads on to the barcode's box. A new batch gets an automatic code at once; but where labels can be printed, a code that is there
   * stays, for it may be on labels already.
   */
  function chooseByEnter(way: HTMLElement) {
    way.click()
    if (chosen() === 'auto' && !isSaved && !(prints && box('barcode').value)) void previewCode()
    return box('barcode')
  }

  /** When the user scans or types a code although an automatic one is chosen, switches to the typed way, and no letter is lost. */
  function takeCode({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) {
    const at = document.activeElement
    if (!/^[\w-]$/.test(key) || ctrlKey || altKey || metaKey || !(at === box('barcode') ? box('barcode').readOnly : modes.some(({ id }) => mode(id) === at)))
      return
    mode('modeManual').checked = true
    follow(true)
    box('barcode').focus() // before the key is written
  }

  return {
    markup: html`<div class="barcode-part" id="${prefix}barcodePart"><div class="choices" role="radiogroup" aria-label="Barcode">${modes.map(
      ({ type, id, text }) =>
        html`<input type="radio" class="btn-check" name="${prefix}barcode_type" id="${prefix}${id}" value="${type}"${type === 'none' && ' checked'}><label for="${prefix}${id}">${text}</label>`,
    )}</div>
      <div id="${prefix}barcodeControlsWrapper" class="barcode-controls">${form.line('barcode')}<button type="button" class="btn btn-quiet" id="${prefix}regenerate" tabindex="-1">Regenerate</button></div>
      <div id="${prefix}barcodePreviewContainer" class="barcode-preview awaited" hidden><div class="label-preview" id="${prefix}barcodePreview"></div>${
        prints &&
        html`<div class="label-copies"><label for="${prefix}printCopies">Copies</label><input type="number" class="form-control amount" id="${prefix}printCopies" min="1" value="1" tabindex="-1">
          <button type="button" class="btn btn-quiet" id="${prefix}printLabel" tabindex="-1">Print labels</button>
          <label><input type="checkbox" id="${prefix}printViaPdfCheckbox" tabindex="-1"> Print via PDF</label></div>`
      }</div></div>`,

    begin() {
      for (const { id } of modes) mode(id).addEventListener('change', () => follow(true))
      the(`#${prefix}barcodePart`).addEventListener('keydown', takeCode)
      focusFlow(`#${prefix}barcodePart`, [{ at: '[value=auto], [value=manual]', Enter: chooseByEnter }])
      the(`#${prefix}regenerate`).addEventListener('click', previewCode)
      if (prints) the(`#${prefix}printLabel`).addEventListener('click', printLabels)
      box('barcode').addEventListener('input', () => {
        if (chosen() === 'manual') return
        mode('modeManual').checked = true // it was filled by other code, such as voice entry
        follow()
      })
      box('barcode').form!.addEventListener('input', showLabel)
    },
    /** What the buttons of this part do, for add-ons. */
    actions: {
      follow,
      generate() {
        mode('modeAuto').checked = true
        follow()
        return previewCode()
      },
      showLabel,
      printLabels,
      /** Returns what is printed on the label. `code`: a barcode to print in place of the typed one. */
      label: (code?: string | null): LabelBatch => ({ ...label(), ...(code && { barcode: code }) }),
    },
    /** Shows a batch's barcode, and how the batch gets it. Without `code` the batch is new. A saved batch without a barcode has ''. */
    show(type: BarcodeType, code?: string) {
      isPreview = false
      codeOnLabels = ''
      isSaved = code !== undefined
      mode(modes.find(mode => mode.type === type)!.id).checked = true
      box('barcode').value = code ?? ''
      follow()
    },
    /**
     * Returns boxes that aren't in the form's table, for code that fills the form: those for printing labels, and the barcode's box while the user could fill it
     * only after choosing to type it.
     */
    boxes() {
      const boxes: FormBox[] = []
      if (the(`#${prefix}barcodePart`).hidden) return boxes
      if (!mode('modeManual').disabled && chosen() !== 'manual') boxes.push({ id: box('barcode').id, label: 'Barcode', kind: 'text', choices: [] })
      // Also while there is no barcode yet: "barcode 8901234567890, copies 5" is one sentence.
      if (prints)
        boxes.push(
          { id: `${prefix}printCopies`, label: 'Copies', kind: 'amount', choices: [] },
          { id: `${prefix}printViaPdfCheckbox`, label: 'Print via PDF', kind: 'switch', choices: [] },
        )
      return boxes
    },
    /** Draws the label afresh. Call this when you have filled boxes that the label shows; it follows what the user types by itself. */
    showLabel,
    /** Locks the choice of how the barcode is given, or opens it. The barcode's own box is locked with the others. */
    lock(locked: boolean) {
      for (const { id } of modes) mode(id).disabled = locked
      ;(the(`#${prefix}regenerate`) as HTMLButtonElement).disabled = locked
    },
    /** Returns the barcode on labels that were printed before the batch was saved; empty without any. The saved batch may have got another one. */
    codeOnLabels: () => codeOnLabels,
    /** Returns the barcode to send. For a new batch with an automatic one the server may give another: two users can have the same on their screens. */
    toSave: () => ({ barcode_type: chosen(), barcode: box('barcode').value === fetching ? '' : box('barcode').value.trim() }),
  }
}
