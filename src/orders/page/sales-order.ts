// The profile of sales orders: what they answer differently from the other documents of a trade page.
import { sale } from '../../billing/page/sale.ts'
import { priceModeOfOrder, salePricing } from '../../billing/rules/pricing.ts'
import { settingsOf } from '../../core/rules/settings.ts'
import { isService, productFacts } from '../../masters/rules/product.ts'
import { ask, ifThere, must } from '../../toolkit/page/ask.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { SavedBill } from '../../trade/operations.ts'
import type { Bill } from '../../trade/page/bill.ts'
import { columnsOf, orderedColumns } from '../../trade/page/line-columns.ts'
import { shownStock } from '../../trade/page/line-entry.ts'
import type { Side } from '../../trade/page/side.ts'
import { hasFree } from '../../trade/rules/bill-state.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import type { SavedOrder } from '../operations.ts'
import { newOrder, type OrderRecord, type OrderState, orderFromSaved, orderRecord, salesOrderAsBill } from '../rules/order.ts'

export type SalesOrder = Bill<OrderState, OrderRecord>

/** Shows the number that a new order will probably get. The server gives the real one when it saves the order. */
function previewNumber(bill: SalesOrder) {
  const show = latest(
    () => ask('soNextNumber', { soDate: bill.now.date }),
    number => bill.now.savedId === null && bill.change({ number }),
  )
  bill.whenChanged((now, before) => now.savedId === null && now.date !== before.date && void show())
  void show()
}

/** The available stock, below a line's quantity. */
function stockOf(bill: Bill, line: BillingItem) {
  if (isService(line) || line.available_stock === undefined) return
  const stock = shownStock(bill, line)
  return html`<span class="second ${line.qty > stock && 'short'}" title="Available stock">Stock: ${stock}</span>`
}

export const salesOrder: Side<OrderState, OrderRecord, SavedBill & { order: SavedOrder }> = {
  words: {
    title: 'Sales Order',
    document: 'Order',
    documents: 'Orders',
    party: 'Customer',
    save: 'Save order',
    update: '📝 Update Sales Order',
    saved: (_number, wasSaved) => (wasSaved ? 'Sales Order Updated' : 'Sales Order Saved'),
    savedLasts: 1800,
    short: (product, inStock) => (inStock > 0 ? `${product} — only ${inStock} available.` : `${product} is out of stock.`),
  },
  screen: 'so_order',
  list: 'salesOrderReport',
  face: ({ status }) => (status === 0 ? {} : { look: 'order-closed', only: '#soPrintOnlyBtn' }),

  own: newOrder,
  withParty: () => ({}),
  catalogue: sale.catalogue,
  card: ({ id }) => ask('getCustomerDetails', { customerId: id }), // also of walk-in customers
  cardHasState: true,
  listsPhones: true,
  mostParties: 100,

  pricing: (now, facts) => ({
    ...salePricing(now, facts),
    mrpPricing: now.inclusive && facts.mrpEnabled, // also on an order that was saved while the company's prices included GST
    taxFree: !facts.taxed,
    untaxed: !facts.taxed,
    discountWithinPrice: true,
    percentageCounts: true,
  }),
  columns(bill) {
    const { qty, free, mrp, priceAfter, price, percent, discount, amount } = columnsOf(bill)
    return [
      ...orderedColumns(bill).map(({ isTax: _, ...column }) => column), // the GST column stays for a company without GST, and shows dashes
      { ...qty, below: line => stockOf(bill, line) },
      ...(hasFree(bill.now) ? [free] : []),
      mrp,
      bill.pricing().mrpPricing ? priceAfter : price,
      percent,
      discount,
      amount,
    ]
  },
  joins: 'product',
  order: 'newest',
  showsLineDiscounts: true,
  latestDay: 'year',
  priceBadge: 'soModeBadge',
  number: 'server',
  previewNumber,
  checksStock: 'always',
  keptAt: ({ savedId }) => ({ godown_id: 0, ...(savedId && { exclude_so_id: savedId }) }),

  record: bill => orderRecord(bill.now, bill.totals(), bill.facts.taxed),
  async save({ bill }) {
    const answer = await ask('soSave', bill)
    if (answer.success) {
      const more = html`SO No: <b>${answer.so_num}</b><br>Stock reserved for this order.`
      return { success: true, invoiceId: answer.id, number: answer.so_num, more, old: null, held: [], left: [] }
    }
    const { short, message } = answer
    if (short.length === 0) return { success: false, title: 'Not Saved', message, icon: 'error' }
    const detail = html`<br>${short.map(({ prod_name, need, available }) => html`<b>${prod_name}</b> — ordered ${need}, available ${available}<br>`)}`
    return { success: false, title: 'Out of Stock', message: 'Not enough stock for:', detail }
  },
  async read(soMasId) {
    const [order, org, settings] = await Promise.all([ifThere(must('soGet', { soMasId })), must('getOrganisation'), must('getSettings')])
    return order && { ...salesOrderAsBill(order, productFacts(org, settingsOf(settings)).priceWithGst), order }
  },
  fromSaved(saved, { catalogue, facts, now }) {
    const order = orderFromSaved(saved.order, saved, catalogue, !facts.taxed)
    const date = order.date || now.date
    return { ...order, date, savedDate: date, ...priceModeOfOrder(now, order.inclusive) }
  },
}
