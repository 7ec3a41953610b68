// Fills a purchase with the lines of an order, at the ordered rates. The order is completed when the purchase is saved.
import { mustPatiently, type Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellNotLoaded } from '../../toolkit/page/needed.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { fillBill, kinds } from '../../trade/page/fill-bill.ts'
import { purchaseLines } from '../rules/purchase-order.ts'
import type { PurchaseBill } from './purchase.ts'
import './purchase-order.css'

/** Fills the purchase with the lines of the order `poId`, at the ordered prices. Tells the user what is missing. Saving the purchase completes the order. */
export async function purchaseOfOrder(bill: PurchaseBill, poId: number) {
  bill.change({ origins: { purchaseOrder: poId } }) // the saved purchase completes the order, also when its lines had to be entered by hand

  /** Takes the order out of the address: after a reload the page is an empty purchase. */
  function forget() {
    const address = new URL(location.href)
    address.searchParams.delete('fromPo')
    history.replaceState(history.state, '', address)
  }
  const order = await mustPatiently('poGet', { poId }).catch((error: Unanswered) => void tellNotLoaded('The purchase order', error))
  if (order === undefined) return bill.saved.first(forget) // until then the user can load the page again for the order
  forget()
  if (!order) return ui.alert('Purchase Order not found', 'It may have been deleted.', 'error')
  if (bill.now.salesType === 1) return ui.alert('Asset Purchase', 'Switch to normal Purchase to convert a Purchase Order.')
  const { missing } = await fillBill(bill as never, kinds.purchaseOrder, {
    find({ products, customers }) {
      const known = new Set(products.map(({ id }) => id))
      return { party: customers.find(({ id }) => id === order.cus_id), isWhole: order.items.every(({ prod_id }) => known.has(prod_id)) }
    },
    terms: { inclusive: order.gst_price_mode === 1 },
    content() {
      const { lines, gone } = purchaseLines(order.items, bill.catalogue.products, bill.pricing())
      const overallDiscount = order.discount_amt
      return { lines, lost: gone, changes: overallDiscount > 0 ? { overallDiscount, discountReason: order.discount_reason ?? '' } : {} }
    },
  })

  the('.bill-head').insertAdjacentHTML(
    'afterbegin',
    html`<div class="order-says"><i class="bi bi-cart-check"></i> Loaded from Purchase Order <b>${order.po_num}</b> — enter the supplier's invoice no., check qty/price, then save. The PO is marked Completed after saving.${
      missing.length > 0 && html` <b class="bad">Not found: ${missing.join(', ')}</b>`
    }</div>`.text,
  )
  if (!bill.now.number) the('#invoiceNo').focus()
}
