import { contentOfSaved } from '../../billing/host/made-bill.ts'
import type { SaleToSave, SavedInvoice } from '../../billing/operations.ts'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { completing } from '../../trade/host/complete.ts'
import { fees } from '../operations.ts'
import { madeFeeBill } from './made-fee-bill.ts'
import { type FeeKept, feeSaves } from './save-fee-bill.ts'

export const feesWork = (unfinished: Unfinished): WorkOf<typeof fees> => {
  const save = unfinished.kind<FeeKept, SaleToSave>('feeBill', {
    screen: 'educationbill',
    made: madeFeeBill,
    complete: completing<SaleToSave, FeeKept, SavedInvoice>({
      ...feeSaves,
      word: 'fee bill',
      read: fees.getInvoiceById_edu,
      settled: fees.getOldInvoiceDetails_edu,
      contentOf: contentOfSaved,
      tell: (record, now) => record.told('bill', now),
      leave: async () => {},
    }),
  })
  return {
    saveFeeBill: (bill, from) => save({ id: bill.bill.invoiceId, draft: bill.draft, asked: bill }, from, (cloud, record) => feeSaves.save(cloud, record, bill)),
    saveFeeAccounts: (payment, from) => save({ id: payment.invoiceId, draft: '' }, from, (cloud, record) => feeSaves.pay(cloud, record, payment)),
  }
}
