import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import type { PurchaseToSave, purchase } from '../operations.ts'
import { completePurchase } from './complete-purchase.ts'
import { madePurchase } from './made-purchase.ts'
import { type PurchaseKept, payPurchase, savePurchase } from './save-purchase.ts'

export const purchaseWork = (unfinished: Unfinished): WorkOf<typeof purchase> => {
  const save = unfinished.kind<PurchaseKept, PurchaseToSave>('purchase', { screen: 'purchaseorder', made: madePurchase, complete: completePurchase })
  return {
    savePurchase: (asked, from) => save({ id: asked.bill.invoiceId, draft: asked.draft, asked }, from, (cloud, record) => savePurchase(cloud, record, asked)),
    savePurchaseAccounts: (payment, from) => save({ id: payment.invoiceId, draft: '' }, from, (cloud, record) => payPurchase(cloud, record, payment)),
  }
}
