import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import type { purchase } from '../operations.ts'
import { completePurchase } from './complete-purchase.ts'
import { isMade } from './made-purchase.ts'
import { type PurchaseKept, payPurchase, savePurchase } from './save-purchase.ts'

export const purchaseWork = (unfinished: Unfinished): WorkOf<typeof purchase> => {
  const save = unfinished.kind<PurchaseKept>('purchase', { screen: 'purchaseorder', isMade, complete: completePurchase })
  return {
    savePurchase: (asked, from) => save({ id: asked.bill.invoiceId, draft: asked.draft }, from, (cloud, record) => savePurchase(cloud, record, asked)),
    savePurchaseAccounts: (payment, from) => save({ id: payment.invoiceId, draft: '' }, from, (cloud, record) => payPurchase(cloud, record, payment)),
  }
}
