import type { UserCloud } from '../../core/host/cloud.ts'
import { purchase } from '../operations.ts'
import { wholePurchase } from '../rules/saved-purchase.ts'

/** Returns a saved purchase with all its fields; null when it doesn't exist any more. */
export const readPurchase = async (cloud: UserCloud, invoiceId: number) =>
  wholePurchase(invoiceId, await cloud.must(purchase.getpurchaseInvoiceById, { invoiceId }), () =>
    cloud.must(purchase.getPurchaseInvoiceForPrint, { invoiceId }),
  )
