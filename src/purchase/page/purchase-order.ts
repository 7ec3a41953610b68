// The profile of orders to suppliers: what they answer differently from the other documents of a trade page.
import { ask, ifThere, must } from '../../toolkit/page/ask.ts'
import { cachedFirst, freshCopy } from '../../toolkit/page/cached-first.ts'
import { html } from '../../toolkit/rules/html.ts'
import { orgTypes } from '../../toolkit/rules/screens.ts'
import type { SavedBill } from '../../trade/operations.ts'
import type { Bill } from '../../trade/page/bill.ts'
import { columnsOf, orderedColumns } from '../../trade/page/line-columns.ts'
import { isOffered, offerNumber } from '../../trade/page/number-box.ts'
import type { Side } from '../../trade/page/side.ts'
import type { SavedPurchaseOrder } from '../operations.ts'
import { newOrder, type OrderRecord, type OrderState, orderAsBill, orderFromSaved, orderRecord } from '../rules/purchase-order.ts'
import { purchasePricing } from './purchase.ts'

export type PurchaseOrder = Bill<OrderState, OrderRecord>

/** The operation that lists what can be ordered: raw materials for a manufacturer, all products for others. */
async function shelf() {
  const { org_type } = await must('getOrganisation')
  return org_type === orgTypes.manufacturer ? 'getBillingpurchaseData' : 'getBillingpurchaseDataother'
}

export const purchaseOrder: Side<OrderState, OrderRecord, SavedBill & { order: SavedPurchaseOrder }> = {
  words: {
    title: 'Purchase Order',
    document: 'Order',
    documents: 'Orders',
    party: 'Supplier',
    save: 'Save order',
    update: '📝 Update Purchase Order',
    saved: (_number, wasSaved) => `Purchase Order ${wasSaved ? 'Updated' : 'Saved'}`,
    savedLasts: 1600,
  },
  buys: true,
  screen: 'po_order',

  own: newOrder,
  withParty: () => ({}),
  catalogue: {
    first: async (_day, fresh, wanted) => cachedFirst(await shelf(), {}, fresh, undefined, { refreshIf: wanted }),
    fresh: async () => freshCopy(await shelf(), {}),
    hasStock: false,
  },
  card: ({ id }) => ask('getpurchaseCustomerDetails', { customerId: id }),

  pricing: now => ({ ...purchasePricing(now), rates: ['cp', 'prod_price'] }),
  columns(bill) {
    const { qty, price, percent, discount, amount } = columnsOf(bill)
    return [...orderedColumns(bill), qty, { ...price, head: 'Rate', says: 'Rate' }, percent, discount, amount]
  },
  joins: 'product',
  order: 'newest',
  mostParties: 100,
  showsLineDiscounts: true,
  latestDay: 'year',
  priceBadge: 'poModeBadge',
  number: 'typed',
  previewNumber: bill => offerNumber(bill, poDate => ask('poNextNumber', { poDate })),
  checksStock: false,

  record: ({ now, pricing, totals }) => orderRecord(now, pricing(), totals(), isOffered(now)),
  async save({ bill }) {
    const answer = await ask('poSave', bill)
    if (!answer.success) return { success: false, title: 'Not Saved', message: answer.message, icon: 'error' }
    return { success: true, invoiceId: answer.id, number: answer.po_num, more: html`PO No: <b>${answer.po_num}</b>`, old: null, held: [], left: [] }
  },
  async read(poId) {
    const order = await ifThere(must('poGet', { poId }))
    return order && { ...orderAsBill(order), order }
  },
  fromSaved: (saved, { catalogue }) => orderFromSaved(saved.order, saved, catalogue),
}
