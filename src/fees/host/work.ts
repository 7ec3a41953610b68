import { contentOfSaved } from '../../billing/host/made-bill.ts'
import type { SaleToSave, SavedInvoice } from '../../billing/operations.ts'
import type { UserCloud } from '../../core/host/cloud.ts'
import type { Host } from '../../core/host/host.ts'
import { paidOf, savedReceipt } from '../../ledgers/host/receipts.ts'
import { always, openAmounts } from '../../ledgers/host/still-open.ts'
import type { Page } from '../../shell/windows.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { completing } from '../../trade/host/complete.ts'
import type { SalePayment } from '../../trade/operations.ts'
import { fees } from '../operations.ts'
import { eDocuments } from './e-documents.ts'
import { madeFeeBill } from './made-fee-bill.ts'
import { type FeeKept, feeSaves } from './save-fee-bill.ts'

/** Returns the host's operations that save fee bills, their payments, and their files for the tax portals. */
export const feesWork = (unfinished: Unfinished, host: Pick<Host, 'cloud' | 'desktop'>) => {
  const save = unfinished.saverOf<FeeKept, SaleToSave>('feeBill', {
    screen: 'educationbill',
    made: madeFeeBill,
    arrived: feeSaves.arrived,
    complete: completing<SaleToSave, FeeKept, SavedInvoice>({
      ...feeSaves,
      word: 'fee bill',
      read: (cloud, invoiceId) => cloud.must(fees.getInvoiceById_edu, { invoiceId }),
      settled: fees.getOldInvoiceDetails_edu,
      contentOf: contentOfSaved,
      judge: (record, now) => record.judge('bill', now),
    }),
  })
  const receipt = {
    kind: 'feeBill',
    word: 'receipt',
    screen: 'fee_collect',
    saved: fees.getFeeFullSettlementGroupData,
    open: async (cloud: UserCloud, { cus_id }: { cus_id: number }) => openAmounts(await cloud.must(fees.getFeepenList, { ...always, cus_id })),
  } as const
  return {
    saveFeeFile: eDocuments(host),
    saveFeePayment: savedReceipt(unfinished, 'feeReceipt', fees.saveFeePayment, { ...receipt, documents: ({ acc_id }) => [acc_id] }),
    saveFeeFullSettlement: savedReceipt(unfinished, 'feeReceipts', fees.saveFeeFullSettlement, {
      ...receipt,
      documents: asked => ('payments' in asked ? paidOf(asked.payments) : [0]),
    }),
    saveFeeBill: (bill: SaleToSave, from: Page) =>
      save({ id: bill.bill.invoiceId, draft: bill.draft, asked: bill }, from, (cloud, record) => feeSaves.save(cloud, record, bill)),
    saveFeeAccounts: (payment: SalePayment, from: Page) =>
      save({ id: payment.invoiceId, draft: '' }, from, (cloud, record) => feeSaves.pay(cloud, record, payment)),
  }
}
