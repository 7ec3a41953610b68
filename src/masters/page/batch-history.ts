// The batches of a saved product, newest first: the one place where its prices, barcode, batch number and expiry change.
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { type ListTable, listTable } from '../../toolkit/page/list-table.ts'
import { once } from '../../toolkit/page/once.ts'
import { recordForm } from '../../toolkit/page/record-form.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { mayReplace } from '../../toolkit/page/unsaved.ts'
import { createdText } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { Batch, Product } from '../operations.ts'
import { pricedBatch } from '../rules/batch-rows.ts'
import type { Rate } from '../rules/prices.ts'
import type { ProductFacts } from '../rules/product.ts'
import type { BatchBoxes } from '../rules/product-record.ts'
import { labelPrinting } from './barcode-boxes.ts'
import { type BatchProduct, batchFault, batchFields, batchPart, freeBarcode } from './batch-boxes.ts'
import { clearBatchCache } from './batch-offer.ts'

const price = (name: 'cp' | 'prod_price' | 'mrp', head: string): Column<Batch> => ({
  name,
  head,
  kind: 'amount',
  show: batch => (batch[name] ? money(batch[name]) : '-'),
})
const text = (name: 'barcode' | 'batch_no' | 'expire', head: string): Column<Batch> => ({ name, head, show: batch => batch[name] || '-' })

export const batchHistoryMarkup = html`<section id="batchHistoryContainer" class="batch-history" data-own-save hidden>
  <header class="page-head"><h1>Batch History</h1><button type="button" class="btn btn-quiet" id="addBatchBtn">Add New Batch</button></header>
  <form id="addBatchForm" class="sheet" autocomplete="off" hidden></form><div id="batchHistory"></div></section>`

/** What labels and prices take from the product form. */
interface OfProduct {
  /** Returns the chosen GST rate. */
  rate: () => Rate
  /** Returns the names as they are typed now. */
  names: BatchProduct['identity']
}

export type BatchHistory = ReturnType<typeof batchHistory>

/**
 * Makes the list and the form of a product's batches in `batchHistoryMarkup`, which must be on the page. `show` shows the batches of a saved product.
 * `isOpen()` is true while the user enters a batch. `changed` gets the current batch after a save.
 */
export function batchHistory(facts: ProductFacts, { rate, names }: OfProduct, changed: (current: Batch) => unknown) {
  let product: Product | undefined
  /** The batch being corrected; undefined while a new one is entered. */
  let editing: Batch | undefined

  const form = recordForm<BatchBoxes>(batchFields('Disc %', 'Price (₹)'), {
    prefix: 'nb_',
    checks: [boxes => batchFault(part, 'batch', false)(boxes), boxes => freeBarcode(part, () => product?.id)(boxes), boxes => batchFault(part, 'batch')(boxes)],
  })
  const part = batchPart(form, facts, { rate, identity: names }, 'nb_')
  const element = the<HTMLFormElement>('#addBatchForm')
  element.innerHTML =
    html`<div class="inner boxes"><h2 id="addBatchFormTitle"></h2>${form.line('cp', 'prod_price', 'mrp')}${part.typePrices}${part.consignment}${form.line('prod_code')}${part.barcode}<p class="muted" id="oldPriceStays" role="status" hidden></p><input type="hidden" id="nb_batch_id"></div>
    <div class="form-foot"><button class="btn btn-primary" id="saveBatchBtn" data-hint="ALT+S"></button><button type="button" class="btn btn-quiet gives-up" id="closeBatchForm">Cancel</button></div>`.text
  part.begin()
  part.lock(false)

  const list: ListTable<Batch> = listTable({
    into: the('#batchHistory'),
    bodyId: 'batchHistoryBody',
    grows: true,
    number: false,
    record: ({ id }) => `batch:${id}`,
    empty: 'No batches yet',
    columns: [
      {
        name: 'create_date',
        head: 'Made',
        kind: 'date',
        wide: true,
        show: batch => html`${createdText(batch.create_date) || '-'}${batch === list.rows()[0] && html` <span class="badge-soft">Current</span>`}`,
      },
      price('cp', 'Cost'),
      price('prod_price', 'Selling Price'),
      price('mrp', 'MRP'),
      { ...text('barcode', 'Barcode'), second: ({ prod_code }) => prod_code && `Code: ${prod_code}` },
      text('batch_no', 'Batch No'),
      { ...text('expire', 'Expiry'), kind: 'date' },
    ],
    actions: [
      { name: 'edit', label: 'Edit', says: 'Edit This Batch', act: batch => openForm(batch) },
      { name: 'print', label: 'Print label', says: 'Print Barcode', when: ({ barcode }) => Boolean(barcode) && facts.gst && !facts.education, act: printLabel },
    ],
  })

  /** True while the arrows are free for the batches: in both forms above them they have work of their own. */
  const isBelowForms = () => {
    const at = document.activeElement
    return list.into.checkVisibility() && (at === document.body || at === the('#addBatchBtn') || list.into.contains(at))
  }
  listCursor(list, { active: isBelowForms, leave: () => the('#addBatchBtn').focus() })

  /** Asks how many labels to print. Without a batch, or for one without a barcode, tells the user that there is none. */
  async function printLabel(batch?: Batch) {
    const { printBarcodeBatch, promptAndPrintBarcode } = await labelPrinting()
    if (!batch?.barcode) return void (await printBarcodeBatch(batch, 1))
    await promptAndPrintBarcode({ ...batch, ...names() }, { ticksPdf: true })
  }

  /** Tells a user who enters a new price that goods with a barcode of their own keep the old one: scans find the batch with the barcode. */
  function tellOldPrice() {
    const scanned = editing ? undefined : list.rows().find(({ barcode }) => barcode)
    const isNewPrice = scanned && (['prod_price', 'mrp'] as const).some(name => Number(form.box(name).value) !== Number(scanned[name]))
    const note = the('#oldPriceStays')
    note.hidden = !isNewPrice || form.box('barcode').value.trim() === scanned.barcode
    note.textContent = `Goods with the barcode ${scanned?.barcode} keep their old price when they are scanned. To change it, edit their batch below.`
  }

  const load = ({ id }: Product) => list.read(must('getProductBatches', id).then(batches => batches.map(pricedBatch)))

  /** Opens the form for a saved batch; without one for a new batch, which starts from the prices of the current one. Asks before typed texts are lost. */
  async function openForm(batch?: Batch) {
    if (!(await mayReplace(element))) return form.focus()
    editing = batch
    the<HTMLInputElement>('#nb_batch_id').value = String(batch?.id ?? '') // add-ons of other makers look for it
    element.hidden = false
    the('#addBatchFormTitle').textContent = batch ? 'Edit Batch' : 'Add New Batch'
    the('#saveBatchBtn').textContent = batch ? 'Update Batch' : 'Save Batch'
    if (batch) {
      form.fill(batch)
      part.showSaved(batch)
    } else {
      form.fill({ ...(list.rows()[0] ?? product), batch_no: '', expire: '' })
      part.showNew('none')
    }
    tellOldPrice()
    element.scrollIntoView({ block: 'nearest' })
    form.focus()
  }
  function closeForm() {
    element.reset() // what was typed no longer counts as unsaved
    element.hidden = true
  }
  /** Closes the form, and puts the cursor where the next batch begins. */
  function leaveForm() {
    closeForm()
    the('#addBatchBtn').focus()
  }

  async function saveNow() {
    // The user may open another product while the barcode is checked.
    const [of, corrected] = [product, editing]
    if (!of) return
    const boxes = form.collect()
    const batch = { ...boxes, ...part.codesToSave(), batch_no: boxes.batch_no.trim(), prod_id: of.id }
    if (!(await form.approved(boxes))) return
    const saved = await ui.busy('Saving…', () => (corrected ? ask('updateProductBatch', { ...batch, batch_id: corrected.id }) : ask('addProductBatch', batch)))
    clearBatchCache(of.id)
    if (!saved.success) {
      if (of === product) void load(of)
      return ui.alert('Failed', saved.message || 'Could not save batch.', 'error')
    }
    ui.toast(corrected ? 'Batch Updated' : 'Batch Added', 'success', '', 1200)
    if (of !== product) return
    leaveForm()
    await load(of)
    if (list.rows()[0]) changed(list.rows()[0]!)
  }
  /** Saves the batch. Pressed twice, Alt+S doesn't go on to save the product and leave it. */
  const save = once(() => keysWaitFor(saveNow(), { ignoresRepeat: true }))

  the('#addBatchBtn').addEventListener('click', () => openForm())
  the('#closeBatchForm').addEventListener('click', leaveForm)
  for (const kind of ['input', 'change']) element.addEventListener(kind, tellOldPrice)
  element.addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })

  addKeys([{ key: 'Alt+S', label: 'Save batch', when: () => element.contains(document.activeElement), act: () => element.requestSubmit() }])

  const byId = (id: number | string) => list.rows().find(batch => String(batch.id) === String(id))
  return {
    /** What add-ons of other makers can do with the batches. */
    actions: {
      load: () => product && load(product),
      toggle: (isOpen = element.hidden, batch?: Batch) => (isOpen ? openForm(batch) : closeForm()),
      edit(id: number | string) {
        const batch = byId(id)
        return batch && openForm(batch)
      },
      print: (id: number | string) => printLabel(byId(id)),
      save,
      showPrices: () => part.showPrices(),
      followPriceIn: part.followPriceIn,
      barcode: part.barcodeActions,
    },
    /** True while a batch is entered or corrected. */
    isOpen: () => !element.hidden,
    /** Shows the batches of a saved product; without one hides the list. */
    show(shown: Product | undefined) {
      product = shown
      closeForm()
      the('#batchHistoryContainer').hidden = !shown
      list.show([])
      if (shown) void load(shown)
    },
  }
}
