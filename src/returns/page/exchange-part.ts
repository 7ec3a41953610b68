// What returns under warranty have on their page: a narration, and the list of all of them. Their goods are exchanged, so no refund follows.
import { settingsOf } from '../../core/rules/settings.ts'
import { askPatiently } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { ReturnPart } from './profile.ts'
import { exchangedColumns } from './return-columns.ts'
import { warrantyList } from './warranty-list.ts'

const narration = () => the<HTMLInputElement>('#warrantyNarration')

/** The part of the page for goods under warranty. */
export const exchangePart: ReturnPart = {
  take: { id: 'takeWarrantyReturnBtn', says: 'Generate Warranty Return', again: 'Update Warranty Return' },
  tool: html`<button type="button" class="btn btn-quiet" id="viewAllReturnsBtn">All Returns <span class="key">ALT+L</span></button>`,
  box: html`<input type="text" class="form-control" id="warrantyNarration" aria-label="Narration" placeholder="Narration" autocomplete="off">
    <span class="muted" id="priceGstModeNote" hidden>Prices include GST</span>`,
  keys: [
    { key: 'Alt+S', act: '#takeWarrantyReturnBtn' },
    { key: 'Alt+L', label: 'All returns', act: '#viewAllReturnsBtn' },
  ],
  columns: exchangedColumns,
  wordsOf: ({ brand_name, model_name, prod_name, variant }) => [brand_name, model_name, prod_name, variant].join(' '),
  fixed: ['customerSearch', 'invoiceSearch'],
  idIn: 'edit',
  unsaved: message => message || 'Failed to save warranty return',
  placed() {
    void askPatiently('getSettings').then(saved => (the('#priceGstModeNote').hidden = !settingsOf(saved).gstPriceMode))
    the('#viewAllReturnsBtn').addEventListener('click', async () => {
      const cancelled = await warrantyList()
      if (cancelled.includes(Number(new URLSearchParams(location.search).get('edit')))) go('warranty_return') // a cancelled return can't be corrected
    })
  },
  /** Another choice of goods keeps the narration. */
  show({ header, customer }) {
    if (header || !customer) narration().value = header?.narations ?? ''
  },
  typed: () => ({ narration: narration().value }),
  /** Takes the corrected return out of the page's address: the next one is new. */
  booked: async () => history.replaceState(null, '', location.pathname),
}
