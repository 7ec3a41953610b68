import { completing } from '../../trade/host/complete.ts'
import { type PurchaseToSave, purchaseSettled, type SavedPurchase } from '../operations.ts'
import { contentOfSaved } from './made-purchase.ts'
import { readPurchase } from './read-purchase.ts'
import type { PurchaseKept, PurchaseSaves } from './save-purchase.ts'

/** Returns the handler that completes a purchase whose save was interrupted. */
export const completePurchase = (saves: PurchaseSaves) =>
  completing<PurchaseToSave, PurchaseKept, SavedPurchase>({
    ...saves,
    word: 'purchase',
    read: readPurchase,
    settled: purchaseSettled,
    contentOf: (saved, { now }) => contentOfSaved(saved, now.own.asked?.bill.autoInvNum),
    judge: (record, now) => record.judge('bill', now),
  })
