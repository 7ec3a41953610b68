// What the kinds of returns do in their own way. The page, the report and the copy are the same for all.

import type { PrintReply } from '../../print/operations.ts'
import type { ReturnCopy } from '../../print/rules/return-note.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { cachedFirst } from '../../toolkit/page/cached-first.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import type { ForReturn, RefundRecord, ReturnableBill, ReturnRow, ReturnSaved, ReturnToSave, SavedReturn, WhichBills } from '../operations.ts'

export interface Catalogue {
  products: { id: number; prod_name: string; barcode: string; batch_id: number | null }[]
  batches: { batch_id: number; prod_id: number; barcode: string }[]
}

export interface ReturnProfile {
  screen: ScreenName
  /** By which the server keeps its versions. */
  rk: string
  /** The party's side in the party list. */
  side: number
  words: {
    party: string
    details: string
    loading: string
    done: string
    /** What the bill had of a line. */
    had: string
    /** A date before its bill's. */
    early: { title: string; text: string }
    none: string
  }
  bills: () => Promise<ReturnableBill[]>
  billText: (bill: ReturnableBill) => string
  lines: (which: WhichBills) => Promise<ForReturn | null>
  saved: (which: Partial<WhichBills> & { salesReturnId?: number }) => Promise<SavedReturn | null>
  save: (record: Omit<ReturnToSave, 'kind'>) => Promise<ReturnSaved>
  refund: (record: RefundRecord) => Promise<Accepted>
  all: () => Promise<ReturnRow[]>
  print: (copy: ReturnCopy) => Promise<PrintReply>
  /** The number that the server would give it, where users may give their own. */
  nextNumber?: (day: string) => Promise<string>
  /** Parties without a GSTIN have charged no tax. */
  taxNeedsGstin?: true
  /** Where the lines' products and barcodes are known from. */
  catalogue: (fresh: (all: Catalogue) => void) => Promise<Catalogue>
}

export const salesReturn: ReturnProfile = {
  screen: 'sales_return',
  rk: 'sales-return',
  side: 0,
  words: {
    party: 'Customer',
    details: 'Customer details appear here',
    loading: 'Loading customers…',
    done: 'Sales Return Completed',
    had: 'Sold',
    early: { title: 'Invalid Sales Return', text: 'Please select return date after Sales date' },
    none: 'No sales returns found',
  },
  bills: () => ask('getInvoiceList'),
  billText: ({ inv_num }) => inv_num,
  lines: which => must('getInvoiceForSalesReturn', which),
  saved: which => must('getExistingSalesReturn', which),
  save: record => ask('saveReturn', { kind: 'salesReturn', ...record }),
  refund: refund => ask('refundReturn', { kind: 'salesReturn', refund }),
  all: () => must('getAllSalesReturns'),
  print: copy => ask('print-sales-return-template5', copy),
  catalogue: fresh => cachedFirst('getBillingData', { inv_date: today(new Date()) }, fresh, 'getBillingData'),
}

export const purchaseReturn: ReturnProfile = {
  screen: 'purchase_return',
  rk: 'purchase-return',
  side: 1,
  words: {
    party: 'Supplier',
    details: 'Supplier details appear here',
    loading: 'Loading suppliers…',
    done: 'Purchase Return Completed',
    had: 'Purchased',
    early: { title: 'Invalid Purchase Return', text: 'Please select return date after purchase date' },
    none: 'No purchase returns found',
  },
  bills: () => ask('getpurInvoiceList'),
  billText: ({ inv_num, cus_name }) => `${inv_num} - ${cus_name}`,
  lines: which => must('getInvoiceForpurchaseReturn', which),
  saved: which => must('getExistingpurchaseReturn', which),
  save: record => ask('saveReturn', { kind: 'purchaseReturn', ...record }),
  refund: refund => ask('refundReturn', { kind: 'purchaseReturn', refund }),
  all: () => must('getAllPurchaseReturns'),
  print: copy => ask('print-purchase-return-template5', copy),
  nextNumber: ret_date => ask('getNextPurchaseReturnInvNum', { ret_date }),
  taxNeedsGstin: true,
  catalogue: fresh => cachedFirst('getBillingpurchaseDataother', {}, fresh),
}
