// Barcode labels for the goods of a saved purchase: on the label printer, or as a PDF.
import { settingsOf } from '../../core/rules/settings.ts'
import { downloadBarcodeBatches, type LabelPrintItem, printBarcodeBatches } from '../../masters/page/label-print.ts'
import { publishLabelSettings } from '../../masters/page/label-settings.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { purchaseLabels } from '../rules/purchase-labels.ts'
import './purchase-labels.css'

const ways = { print: { verb: 'Print', run: printBarcodeBatches }, download: { verb: 'Download', run: downloadBarcodeBatches } }

/** Asks for which products to make labels. Undefined when the user cancels. */
const pick = (items: LabelPrintItem[], verb: string) =>
  ui.form({
    title: `Select Products to ${verb}`,
    content: html`<div class="labels-to-pick">${items.map(
      ({ batch, copies }, at) =>
        html`<label class="form-check"><input class="form-check-input" type="checkbox" value="${at}" checked> <span>${batch.prod_name || '-'}</span> <span class="muted">Qty ${copies}</span></label>`,
    )}</div><div class="bad" hidden>Select at least one product</div>`,
    read(popup) {
      const ticked = [...popup.querySelectorAll<HTMLInputElement>('.labels-to-pick :checked')].map(({ value }) => items[Number(value)]!)
      the('.bad', popup).hidden = ticked.length > 0
      return ticked.length > 0 && ticked
    },
    yes: `Proceed to ${verb}`,
    no: 'Cancel',
  })

/**
 * Lets the user pick products of a saved purchase, and prints barcode labels for them. `mode`: "download" saves the labels as a PDF instead. The user is told
 * when there is nothing to print.
 */
export async function printPurchaseInvoiceBarcodes(invoiceId: number, mode: keyof typeof ways = 'print') {
  const read = await ui
    .busy('Preparing barcode labels...', () =>
      Promise.all([must('getSettings'), must('getpurchaseInvoiceById', { invoiceId }), must('getBillingpurchaseDataother', {})]),
    )
    .catch((error: Error) => error)
  if (read instanceof Unanswered) return ui.alert('Error', `The labels could not be prepared. ${read.message}`, 'error')
  if (read instanceof Error) throw read
  const [asSaved, saved, { products }] = read
  const settings = settingsOf(asSaved)
  publishLabelSettings(settings)
  if (!settings.barcode_enabled) {
    return ui.alert('Barcode Printing Disabled', 'Enable Barcode in Settings first to print product barcodes.', 'info')
  }
  if (!saved?.items.length) return ui.alert('No Items', 'This purchase has no items to print barcodes for.')
  if (saved.purchase_type === 1) return ui.alert('Not Applicable', "Asset purchases don't have product barcodes to print.", 'info')
  const { verb, run } = ways[mode] ?? ways.print // add-ons may name another mode
  const items = purchaseLabels(saved, products).filter(({ batch }) => batch.barcode)
  const picked = items.length === 0 ? [] : await pick(items, verb)
  if (picked) await run(picked)
}

publish({ printPurchaseInvoiceBarcodes, downloadPurchaseInvoiceBarcodes: (id: number) => printPurchaseInvoiceBarcodes(id, 'download') })
