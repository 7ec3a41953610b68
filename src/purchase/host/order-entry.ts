import { savedOnce } from '../../toolkit/host/saved-once.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { compareMoney } from '../../toolkit/rules/inr.ts'
import { purchase } from '../operations.ts'
import type { OrderRecord } from '../rules/purchase-order.ts'

const content = (party: unknown, day: string, lines: readonly { prod_id: number; qty: number; price: number }[]) =>
  JSON.stringify([Number(party), day.slice(0, 10), ...lines.map(({ prod_id, qty, price }) => [prod_id, qty, price].map(Number))])

/** Returns the handler that saves an order to a supplier. A repeated save doesn't enter the order twice. */
export const savePurchaseOrder = (unfinished: Unfinished) =>
  savedOnce<OrderRecord, unknown>(
    unfinished,
    'purchaseOrder',
    {
      word: 'purchase order',
      screen: 'po_order',
      id: ({ poId }) => poId,
      amount: ({ totals }) => totals.grandTotal,
      contentOf: ({ customerId, poDate, items }) => content(customerId, poDate, items),
      async like(cloud, { poDate, totals }) {
        const listed = await cloud.must(purchase.poList, { fromDate: poDate, toDate: poDate })
        return listed.filter(({ grand_tot_amt }) => compareMoney(grand_tot_amt, totals.grandTotal) === 0).map(({ id }) => ({ id }))
      },
      async read(cloud, poId) {
        const saved = await cloud.must(purchase.poGet, { poId })
        return saved ? content(saved.cus_id, saved.po_date_str, saved.items) : ''
      },
    },
    purchase.poSave,
    { row: purchase.poSave, with: (asked, poId) => ({ ...asked, poId }) },
  )
