// Puts an order that was kept on this PC onto a fresh bill, as it was sold. It is then saved like every other.
import type { SaleBill } from '../../billing/page/sale.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { fillBill, kinds, tellNoCustomer } from '../../trade/page/fill-bill.ts'
import { invoiceNoteOf, linesForBill, type OfflineOrder, receivedOn } from '../rules/offline-order.ts'

/**
 * Fills a fresh bill with an order that this PC has kept, at the prices of the sale. `wanted`: the order's `uuid`. `loaded` is called with the order once it is
 * on the bill. If the order can't be read, or was converted or cancelled, the user is told instead.
 */
export async function loadOrder(bill: SaleBill, wanted: string, loaded: (order: OfflineOrder) => void) {
  const { success, data, message } = await ask('getOfflineSoList')
  if (!success) return void (await ui.alert('Offline Sales Orders', message ?? 'They can’t be read.', 'error'))
  const order = data.find(({ uuid }) => uuid === wanted)
  if (order?.status !== 'waiting') return void (await ui.alert('Offline Sales Order not available', 'It is already converted or cancelled.'))
  const { so_no, customer, walkin, totals, received } = order
  const already = bill.now.note.trim()
  const { party, missing } = await fillBill(bill as never, kinds.offlineOrder, {
    find({ products, customers }) {
      const known = new Set(products.map(({ id }) => id))
      return { party: customers.find(({ id }) => id === customer?.id), isWhole: order.items.every(({ prod_id }) => known.has(prod_id)) }
    },
    terms: { date: order.sale_date, inclusive: order.gst_price_mode === 1 },
    content() {
      const { lines, lost } = linesForBill(order, bill.catalogue, bill.pricing().untaxed === true)
      return {
        lines,
        lost,
        changes: {
          customerType: order.customer_type,
          transport: order.transport,
          contact: { name: walkin?.name ?? '', phone: walkin?.phone ?? '', address: walkin?.addr ?? '' },
          overallDiscount: totals.overall_discount,
          discountReason: totals.overall_discount > 0 ? totals.discount_reason : '',
          note: invoiceNoteOf(order, already),
          proformaId: order.proforma_id,
          byTouch: order.by_touch,
          seat: order.seat ?? null,
          origins: { ...order.origins, offlineOrder: order.uuid },
        },
      }
    },
  })
  the('#invoiceDate').dispatchEvent(new Event('change', { bubbles: true })) // for add-ons
  loaded(order)
  if (!party) await tellNoCustomer(bill)
  const now = bill.totals().rounded
  const differs = Math.abs(now - totals.grand_total) > 0.5
  await ui.alert(
    `${so_no} loaded`,
    html`Check the bill, then generate the invoice as usual — the order is marked converted once it is saved.
      ${missing.length > 0 && html`<p>Not added (product missing / not accepted): <b>${missing.join(', ')}</b> — please add manually.</p>`}
      ${differs && html`<p>Total now <b>₹${money(now)}</b> — the order was <b>₹${money(totals.grand_total)}</b>. Please check the lines.</p>`}
      ${receivedOn(order) > 0 && html`<p>Received at the sale: ${receivedText(received)} — enter the same in the payment step.</p>`}`,
    missing.length > 0 ? 'warning' : 'success',
  )
}

export const receivedText = ({ cash, bank }: OfflineOrder['received']) => html`Cash <b>₹${money(cash)}</b> · Bank <b>₹${money(bank)}</b>`
