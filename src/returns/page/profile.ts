// What the kinds of returns do in their own way. The page, the report and the copy are the same for all.

import type { PrintReply } from '../../print/operations.ts'
import type { ReturnCopy } from '../../print/rules/return-note.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import type { ForReturn, RefundRecord, ReturnableBill, ReturnRecord, ReturnRow, ReturnSaved, SavedReturn, WhichBills } from '../operations.ts'

export interface ReturnProfile {
  screen: ScreenName
  /** By which the server keeps its versions, and where a header has its own number. */
  rk: string
  number: 'sales_return_inv_num'
  /** The party's side in the party list. */
  side: number
  words: {
    party: string
    details: string
    loading: string
    done: string
    /** A date before its bill's. */
    early: { title: string; text: string }
    none: string
  }
  bills: () => Promise<ReturnableBill[]>
  billText: (bill: ReturnableBill) => string
  lines: (which: WhichBills) => Promise<ForReturn | null>
  saved: (which: Partial<WhichBills> & { salesReturnId?: number }) => Promise<SavedReturn | null>
  save: (record: ReturnRecord) => Promise<ReturnSaved>
  refund: (record: RefundRecord) => Promise<Accepted>
  all: () => Promise<ReturnRow[]>
  print: (copy: ReturnCopy) => Promise<PrintReply>
}

export const salesReturn: ReturnProfile = {
  screen: 'sales_return',
  rk: 'sales-return',
  number: 'sales_return_inv_num',
  side: 0,
  words: {
    party: 'Customer',
    details: 'Customer details appear here',
    loading: 'Loading customers…',
    done: 'Sales Return Completed',
    early: { title: 'Invalid Sales Return', text: 'Please select return date after Sales date' },
    none: 'No sales returns found',
  },
  bills: () => ask('getInvoiceList'),
  billText: ({ inv_num }) => inv_num,
  lines: which => must('getInvoiceForSalesReturn', which),
  saved: which => must('getExistingSalesReturn', which),
  save: record => ask('saveSalesReturnMasSub', record),
  refund: record => ask('saveSalesReturnAcc', record),
  all: () => must('getAllSalesReturns'),
  print: copy => ask('print-sales-return-template5', copy),
}
