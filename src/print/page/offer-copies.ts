// Adds "Save & Share" and "Save & Print" to the payment popup.
import type { Settings } from '../../core/rules/settings.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { PaymentPopup } from '../../trade/page/payment-popup.ts'
import type { InvoiceData } from '../rules/document.ts'
import { readSettings } from './bill-settings.ts'
import { InvoiceDirectPrint, printedOrLate } from './direct-print.ts'
import { shareInvoice } from './share.ts'

/**
 * Adds the buttons "Save & Share", "Save & Print" and "Template" to the payment pop-up. `ids`: the ids of the first two, and the label of the
 * second where it is longer. `payloadOf` is called after the save, and must return the print data, or undefined for no copy. When the settings can't be read,
 * nothing is saved.
 */
export function offerCopies(
  payment: PaymentPopup,
  ids: { share: string; print: string; label?: string },
  payloadOf: (settings: Settings) => InvoiceData | Promise<InvoiceData | undefined>,
  /** Returns the id of the template to print with. `chosen`: the id of the company's template. */
  template = (chosen: string) => chosen,
) {
  let settings: Settings | null = null
  /** Reads the settings; false when that fails. Then nothing is saved, for nobody would know how to print it. */
  const isReady = async () => {
    settings = await readSettings()
    return settings !== null
  }

  payment.offer({
    id: ids.share,
    label: 'Save & Share',
    key: 'Ctrl+H',
    before: isReady,
    async next() {
      const payload = await payloadOf(settings!)
      const isShared = payload && (await shareInvoice(settings!.template_id, payload))
      return isShared || payload?.org_new_stat === 1 || 'stays' // to be shared again; a school goes on with the next student
    },
  })
  payment.offer({
    id: ids.print,
    label: ids.label ?? 'Save & Print',
    key: 'Ctrl+P',
    before() {
      void ask('warm-bill-printer')
      return isReady()
    },
    async next() {
      const payload = await payloadOf(settings!)
      if (!payload) return
      void ui.toast('Printing…', 'info')
      await printedOrLate(InvoiceDirectPrint.printInvoice(template(settings!.template_id), payload))
    },
  })

  the('#accountingModal .modal-footer').insertAdjacentHTML(
    'afterbegin',
    html`<button type="button" class="pick-template" tabindex="-1" title="Invoice template — click to view / change"><i class="bi bi-info-circle"></i><span>Template<span class="key">Change</span></span></button>`
      .text,
  )
  const pick = the('#accountingModal .pick-template')
  pick.addEventListener('mousedown', event => event.preventDefault()) // the cursor stays in its box
  pick.addEventListener('click', async () => (await import('./template-picker.ts')).chooseInvoiceTemplate())
}
