// Fills a bill with a sales order, at the promised prices. The order is closed when the bill is saved.
import type { SaleBill } from '../../billing/page/sale.ts'
import { withOrderTax } from '../../billing/rules/order-lines.ts'
import { priceModeOfOrder } from '../../billing/rules/pricing.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { hook } from '../../toolkit/page/hook.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { fillBill, kinds, tellNoCustomer } from '../../trade/page/fill-bill.ts'
import { billLines, overallOf } from '../rules/order.ts'

/** The key of sessionStorage under which other pages leave an order's id for the Sales page. */
const handOff = 'pendingSoConversionId'
/** Hands an order over to the Sales page: `leave` stores its id, and `take` returns it there, once. */
export const toBeBilled = {
  /** Runs before an order's id is stored. A subsystem that hands the order over itself sets `isSeenTo`. */
  leaves: hook<{ id: number; isSeenTo?: boolean }>(),
  async leave(id: number) {
    const { isSeenTo } = await toBeBilled.leaves.run({ id })
    if (!isSeenTo) sessionStorage.setItem(handOff, String(id))
  },
  take() {
    const id = sessionStorage.getItem(handOff)
    sessionStorage.removeItem(handOff)
    return id
  },
}

/**
 * Adds the goods of the sales order `id` to the bill, at the ordered prices, and sets the order's customer. Saving the bill closes the order. The user is told
 * what is missing, or why the order can't be loaded. `tellsSuccess` false: no message when all went well.
 */
export async function loadOrder(bill: SaleBill, id: number, { tellsSuccess = true } = {}) {
  focusQuietly(the(bill.view.product)) // what is typed or scanned now must not replace the customer
  const found = await ask('getSalesOrderForBilling', id)
  if (!found?.so_mas || found.items.length === 0) {
    return ui.alert('Could not load sales order', found?.message || 'It may have already been converted or cancelled.', 'error')
  }
  const { so_mas: order, items } = found
  const { party, missing } = await fillBill(bill as never, kinds.salesOrder, {
    find({ products, customers }) {
      const known = new Set(products.map(({ id }) => id))
      return { party: customers.find(({ id }) => id === order.cus_id), isWhole: items.every(({ prod_id }) => known.has(prod_id)) }
    },
    terms: order.gst_price_mode == null ? {} : priceModeOfOrder(bill.now, order.gst_price_mode === 1),
    content() {
      const { estimate, inclusive, note, discountReason, overallDiscount, origins } = bill.now
      const pricing = { ...bill.pricing(), taxFree: inclusive && !bill.facts.taxed }
      const { lines, lost, held } = billLines({ items }, bill.catalogue.products, pricing)
      const overall = overallOf(order.discount_amt, items)
      return {
        lines: lines.map(line => withOrderTax(line, estimate, pricing)),
        lost,
        changes: {
          held,
          origins: { ...origins, salesOrder: id },
          overallDiscount: overall || overallDiscount,
          discountReason: overall ? (order.discount_reason ?? '') : discountReason,
          note: note || (order.spec_note ?? ''),
        },
      }
    },
  })
  if (!party) await tellNoCustomer(bill, "The sales order's customer couldn't be matched — please select the customer manually before generating the invoice.")
  if (missing.length === 0 && tellsSuccess)
    ui.toast(
      'Sales order loaded',
      'success',
      "Review the items below, then generate the invoice as usual — the sales order will be cancelled automatically once it's confirmed.",
      3500,
    )
}
