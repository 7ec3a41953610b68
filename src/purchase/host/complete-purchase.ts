import { completing } from '../../trade/host/complete.ts'
import { type PurchaseToSave, purchase, type SavedPurchase } from '../operations.ts'
import { contentOfSaved } from './made-purchase.ts'
import { finish, type PurchaseKept, payPurchase, savePurchase } from './save-purchase.ts'

export const completePurchase = completing<PurchaseToSave, PurchaseKept, SavedPurchase>({
  word: 'purchase',
  read: purchase.getpurchaseInvoiceById,
  settled: purchase.getOldpurchaseInvoiceDetails,
  contentOf: (saved, { now }) => contentOfSaved(saved, now.own.asked?.bill.autoInvNum),
  tell: (record, now) => record.told('bill', now),
  save: savePurchase,
  leave: async (_cloud, record) => record.change({ own: { isFollowed: true } }), // the other PC has seen to it
  pay: payPurchase,
  finish,
})
