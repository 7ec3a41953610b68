// The profile of an order that is taken in a shop: a sales order whose products are searched on the server.
import { salesOrder } from '../../orders/page/sales-order.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { Bill } from '../../trade/page/bill.ts'
import { columnsOf } from '../../trade/page/line-columns.ts'
import type { Side } from '../../trade/page/side.ts'
import { type BillingItem, soldBy } from '../../trade/rules/line.ts'
import type { FieldOrder } from '../operations.ts'
import { type FieldOrderState, fieldOrderRecord } from '../rules/field-order.ts'
import { count } from '../rules/product-text.ts'

export type OpenOrder = Bill<FieldOrderState, FieldOrder>

const hsn = { head: 'HSN', width: 84, left: true, show: ({ hsn_code }: BillingItem) => html`<small class="muted">${hsn_code || '—'}</small>` } as const
/** Products of the same name are told apart by their brand. The HSN has a column of its own. */
const product = (line: BillingItem) =>
  html`<div class="line-product"><div><span class="prod-name-text" title="${line.prod_name}">${line.prod_name}</span><span class="second">${line.brand_name}</span></div>
  <button type="button" class="icon-row remove" data-does="remove" tabindex="-1" title="Remove this line (ALT+R)"><i class="bi bi-x-lg"></i></button></div>`
const stock = { head: 'Stock', width: 64, show: stockOf } as const
function stockOf({ available_stock, qty, ledg_stat }: BillingItem) {
  if (ledg_stat === 1) return html`<span class="muted">—</span>`
  const there = available_stock || 0
  return html`<span class="${there < qty && 'short'}">${count(there)}</span>`
}

export const fieldOrder: Side<FieldOrderState, FieldOrder> = {
  ...(salesOrder as unknown as Side<FieldOrderState, FieldOrder>),
  words: { ...salesOrder.words, title: 'Create Order', save: 'Save Order', update: 'Save Order', saving: 'Saving order...', saved: () => 'Order saved' },
  screen: 'beat_today',
  face: () => ({}),
  own: { visitId: 0, maybeShort: false },
  columns(bill) {
    const { product: named, tax, qty, free, mrp, price, priceAfter, percent, discount, amount } = columnsOf(bill)
    const unit = { head: 'UOM', width: 56, left: true, show: (line: BillingItem) => html`<span class="muted">${soldBy(line).uom}</span>` } as const
    return [
      { ...named, show: product },
      { ...tax, isTax: undefined }, // a dash, where no GST is charged
      hsn,
      unit,
      stock,
      { ...qty, beside: undefined },
      free,
      mrp,
      bill.pricing().mrpPricing ? priceAfter : price,
      { ...percent, head: 'Discount (% · ₹/unit)' }, // for both
      { ...discount, head: '' },
      amount,
    ]
  },
  order: 'added',
  checksStock: false,
  previewNumber: undefined,

  record: bill => ({ ...fieldOrderRecord(bill.now), total: bill.totals().rounded }),
  async save({ bill }) {
    const answer = await ask('beatOrderSave', bill)
    if (answer.success) {
      const { so_num, grand_tot_amt } = answer
      return { success: true, invoiceId: bill.visit_id, number: so_num, more: `${so_num} · ₹${money(grand_tot_amt)}`, old: null, held: [], left: [] }
    }
    const { short, message } = answer
    if (short.length === 0) return { success: false, title: 'Order not saved', message, icon: 'error' }
    const figure = (amount: number) => html`<b>${count(amount)}</b>`
    const lines = short.map(({ prod_name, need, stock }) => html`${prod_name}: need ${figure(need)}, stock ${figure(stock)}<br>`)
    const title = 'Not enough stock'
    return {
      success: false,
      title,
      message: '',
      detail: html`${lines}${message !== title && html`${message}.<br>`}Save the order anyway?`, // the last one may be taken back already
      anyway: { yes: 'Save Anyway', knows: { maybeShort: true } satisfies Partial<FieldOrderState> },
    }
  },
}
