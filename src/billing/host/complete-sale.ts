import { completing } from '../../trade/host/complete.ts'
import { billing, type SaleToSave, type SavedInvoice } from '../operations.ts'
import { contentOfSaved, judgeBill } from './made-bill.ts'
import type { SaleKept, SaleSaves } from './save-sale.ts'

/** Returns the handler that completes a sales bill whose save was interrupted. */
export const completeSale = (saves: SaleSaves) =>
  completing<SaleToSave, SaleKept, SavedInvoice>({
    ...saves,
    word: 'bill',
    read: (cloud, invoiceId) => cloud.must(billing.getInvoiceById, { invoiceId }),
    settled: billing.getOldInvoiceDetails,
    contentOf: contentOfSaved,
    judge: judgeBill,
  })
