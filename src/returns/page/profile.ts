// What differs between the kinds of returns. The page, the report and the copy are the same for all. On the page, goods that are exchanged under warranty
// differ more from those that are refunded: each of the two has a `ReturnPart`.

import { settingsOf } from '../../core/rules/settings.ts'
import type { Party } from '../../masters/operations.ts'
import type { PrintReply } from '../../print/operations.ts'
import type { ReturnCopy } from '../../print/rules/return-note.ts'
import { ask, askPatiently, must, mustPatiently, Unanswered } from '../../toolkit/page/ask.ts'
import { cachedFirst } from '../../toolkit/page/cached-first.ts'
import type { KeyRow } from '../../toolkit/page/keys.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { type Day, today } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import type { Markup } from '../../toolkit/rules/html.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import type {
  BillLine,
  ForReturn,
  RefundRecord,
  ReturnableBill,
  ReturnRecord,
  ReturnRow,
  ReturnSaved,
  ReturnToSave,
  SavedReturn,
  WhichBills,
  WhichReturn,
} from '../operations.ts'
import { type BillSums, paidLines } from '../rules/paid-lines.ts'
import type { Copied } from '../rules/return-copy.ts'
import { asBooked, asPriced, type ReturnLine } from '../rules/return-lines.ts'
import { asReturn } from '../rules/warranty-copy.ts'
import type { OpenReturn } from './open-return.ts'

export interface Catalogue {
  products: { id: number; prod_name: string; barcode: string; batch_id: number | null }[]
  batches: { batch_id: number; prod_id: number; barcode: string }[]
  customers: Party[]
}

export interface ReturnProfile {
  kind: ReturnToSave['kind']
  screen: ScreenName
  /** Which party list is used: 0 for customers, 1 for suppliers. */
  side: number
  words: {
    /** "Customer" or "Supplier". */
    party: string
    /** Shown in place of the party's details until one is chosen. */
    details: string
    /** Follows the heading of each of these details. */
    colon: ':' | ' :'
    /** Shown in the list of parties until it is read. */
    loading: string
    /** Said when a return is saved. */
    done: string
    /** Said instead of `done` when a saved return was corrected. */
    corrected?: string
    /** Heads the column with the quantities on the bill. */
    had: string
    /** The error when the return is dated before its bill. `unchosen`: its text when no bill was chosen, where that differs. */
    early: { title: string; text: string; unchosen?: string }
    /** The error when more is typed than the `most` that can go back. */
    most: (most: string) => readonly [title: string, text: string]
    /** The amount of each tax until a quantity is typed: on the `empty` page, and once the goods of bills are `listed`. */
    noTax: Record<'empty' | 'listed', '0' | '0.00'>
    /** What the list says until a bill is chosen. */
    unlisted: 'Select invoice' | 'No items'
    /** The error when a saved return can't be read. */
    unread: readonly [title: string, text: string, icon?: 'error']
  }
  /** Reads the bills to choose from. */
  bills: () => Promise<ReturnableBill[]>
  /** Returns a bill's text in the list of bills. */
  billText: (bill: ReturnableBill) => string
  /** Reads the party and the lines of bills. */
  lines: (which: WhichBills) => Promise<ForReturn | null>
  /** Reads a saved return, by its id or by its bills. */
  saved: (which: WhichReturn) => Promise<SavedReturn | null>
  /** Works out the amounts of a line, and the totals. */
  figures: typeof asBooked
  /** Returns the number that the server would give. Throws when it can't be read. Set where users may type their own. */
  nextNumber?: (day: string) => Promise<string>
  /** Parties without a GSTIN have charged no tax. */
  taxNeedsGstin?: true
  /** Emptying the box of the party or the bill takes its goods off the page, too. Without this they stay until others are chosen. */
  emptiesWithBox?: true
  /** Reads the products and barcodes by which a line is found, and the parties. `fresh` gets a newer list, should one arrive later. */
  catalogue: (fresh: (all: Catalogue) => void) => Promise<Catalogue>
}

/** Returns that give money back. */
export interface RefundedProfile extends ReturnProfile {
  kind: 'salesReturn' | 'purchaseReturn'
  /** `none`: what an empty list of returns says. */
  words: ReturnProfile['words'] & { none: string }
  /** Saves a refund. */
  refund: (record: RefundRecord) => Promise<Accepted>
  /** Reads all saved returns of this kind. */
  all: () => Promise<ReturnRow[]>
  print: (copy: ReturnCopy) => Promise<PrintReply>
}

/** The part of the page that differs between goods that are refunded and goods that are exchanged. */
export interface ReturnPart {
  /** The button that saves the return. `again`: its text while a saved return is corrected, where that differs. */
  take: { id: string; says: string; again?: string }
  /** The button beside it. */
  tool: Markup
  /** A box after the date. */
  box?: Markup
  keys?: readonly KeyRow[]
  /** Returns the list's columns. `had` heads the quantities on the bill; `quantity` is the column in which the user types. */
  columns: (had: string, quantity: Column<ReturnLine>) => Column<ReturnLine>[]
  /** Returns the words in which the list's search looks before it looks for a whole barcode. Without this it finds names of products, also by their initials. */
  wordsOf?: (line: BillLine) => string
  /** The ids of the boxes that can't change while a saved return is corrected. */
  fixed: readonly string[]
  /** The field of the page's address that has the id of a saved return. */
  idIn: 'editReturn' | 'edit'
  /** Returns the text for a return that wasn't saved. `message`: the server's reason. */
  unsaved: (message?: string) => string | Markup
  /** Called once when the page is drawn. `onPage` returns the return as it is there at any time, `linesRead` resolves when no lines are being read any more. */
  placed: (onPage: () => Omit<Copied, 'refund'>, linesRead: () => Promise<unknown>) => void
  /** Shows what this part has of a return. */
  show: (open: OpenReturn) => void
  /** Returns the fields that this part adds to the record of the return. */
  typed?: () => Partial<ReturnRecord>
  /** Does what follows when the goods are booked. `saved`: the server's answer; `day`: the day of the return. */
  booked: (open: OpenReturn, saved: ReturnSaved, day: Day) => Promise<void>
}

/**
 * Returns what fills in the lines where a server leaves it out: the bill, when a single one was asked for, and from the company's settings whether prices
 * include GST. `readSettings` reads these. Goods that are refunded are listed also when they can't be read.
 */
const filled =
  ({ invoiceId }: WhichBills, readSettings = () => askPatiently('getSettings')) =>
  async (loaded: ForReturn | null) => {
    if (!loaded?.customer && !loaded?.items.length) return null // the bill is gone
    const items = loaded.items.map(item => ({ ...item, bill_id: item.bill_id || invoiceId }))
    if (!items.some(({ gst_price_mode }) => gst_price_mode == null)) return { ...loaded, items }
    const { gstPriceMode } = settingsOf(await readSettings())
    return { ...loaded, items: items.map(item => ({ ...item, gst_price_mode: item.gst_price_mode ?? Number(gstPriceMode) })) }
  }

/** Returns what fills in each line's part of its bill's discount, worked out from the `list` of bills. Lines that have it already stay as they are. */
const paid = (list: (which: { fromDate: Day; toDate: Day; customerId: number }) => Promise<readonly BillSums[]>) => async (loaded: ForReturn | null) => {
  if (!loaded?.items.some(({ bill_discount }) => bill_discount === undefined)) return loaded
  const { id: customerId, inv_date } = loaded.customer
  const day = new Set(loaded.items.map(({ bill_id }) => bill_id)).size === 1 ? inv_date : ''
  const bills = await list({ fromDate: day, toDate: day, customerId }).catch(error => {
    if (!(error instanceof Unanswered)) throw error
    ui.toast('Discounts not read', 'warning', 'What was let off a whole bill is not taken off its refund.')
    return []
  })
  return { ...loaded, items: paidLines(loaded.items, bills) }
}

const refunded = {
  colon: ':' as const,
  noTax: { empty: '0', listed: '0' } as const,
  unlisted: 'Select invoice' as const,
  most: (most: string) => ['Invalid Return', `Maximum return allowed is ${most}`] as const,
  unread: ['Not Found', "Could not load this return's details."] as const,
}

export const salesReturn: RefundedProfile = {
  kind: 'salesReturn',
  screen: 'sales_return',
  side: 0,
  emptiesWithBox: true,
  words: {
    party: 'Customer',
    details: 'Customer details appear here',
    loading: 'Loading customers…',
    done: 'Sales Return Completed',
    had: 'Sold',
    early: { title: 'Invalid Sales Return', text: 'Please select return date after Sales date' },
    none: 'No sales returns found',
    ...refunded,
  },
  figures: asBooked,
  bills: async () => (await must('getInvoiceList')).toSorted((a, b) => b.id - a.id), // the newest first: most goods come back soon
  billText: ({ inv_num }) => inv_num,
  lines: which =>
    must('getInvoiceForSalesReturn', which)
      .then(filled(which))
      .then(paid(which => must('getInvoiceReport', { ...which, locId: 'all', estStat: 'all', custType: 'all' }))),
  saved: which => must('getExistingSalesReturn', which),
  refund: refund => ask('refundReturn', { kind: 'salesReturn', refund }),
  all: () => must('getAllSalesReturns'),
  print: copy => ask('print-sales-return-template5', copy),
  catalogue: fresh => cachedFirst('getBillingData', { inv_date: today(new Date()) }, fresh, 'getBillingData'),
}

export const purchaseReturn: RefundedProfile = {
  kind: 'purchaseReturn',
  screen: 'purchase_return',
  side: 1,
  emptiesWithBox: true,
  words: {
    party: 'Supplier',
    details: 'Supplier details appear here',
    loading: 'Loading suppliers…',
    done: 'Purchase Return Completed',
    had: 'Purchased',
    early: { title: 'Invalid Purchase Return', text: 'Please select return date after purchase date' },
    none: 'No purchase returns found',
    ...refunded,
    noTax: { empty: '0', listed: '0.00' },
  },
  figures: asBooked,
  bills: () => must('getpurInvoiceList'),
  billText: ({ inv_num, cus_name }) => `${inv_num} - ${cus_name}`,
  lines: which =>
    must('getInvoiceForpurchaseReturn', which)
      .then(filled(which))
      .then(paid(which => must('getpurchaseReport', which))),
  saved: which => must('getExistingpurchaseReturn', which),
  refund: refund => ask('refundReturn', { kind: 'purchaseReturn', refund }),
  all: () => must('getAllPurchaseReturns'),
  print: copy => ask('print-purchase-return-template5', copy),
  nextNumber: ret_date => must('getNextPurchaseReturnInvNum', { ret_date }),
  taxNeedsGstin: true,
  catalogue: fresh => cachedFirst('getBillingpurchaseData', {}, fresh),
}

export const warrantyReturn: ReturnProfile = {
  kind: 'warrantyReturn',
  screen: 'warranty_return',
  side: 1,
  words: {
    party: 'Supplier',
    details: 'Supplier details appear here',
    loading: 'Loading suppliers…',
    done: 'Warranty Return Generated',
    corrected: 'Warranty Return Updated',
    had: 'Purchased',
    colon: ' :',
    noTax: { empty: '0.00', listed: '0.00' },
    unlisted: 'No items',
    early: {
      title: 'Invalid Warranty Return',
      text: 'Please select return date after purchase date',
      unchosen: 'Please select a supplier or purchase invoice first',
    },
    most: most => ['Insufficient Stock', `Only ${most} in stock from this purchase — that's the maximum you can return.`],
    unread: ['Error', 'Could not load this warranty return', 'error'],
  },
  bills: purchaseReturn.bills,
  billText: purchaseReturn.billText,
  lines: which =>
    must('getInvoiceForWarrantyReturn', { invoiceId: which.invoiceIds?.join(',') ?? which.invoiceId, customerId: which.customerId }).then(
      filled(which, () => mustPatiently('getSettings')),
    ),
  saved: async ({ salesReturnId = 0 }) => asReturn(await must('getWarrantyReturnDetail', salesReturnId)),
  figures: asPriced,
  taxNeedsGstin: true,
  catalogue: purchaseReturn.catalogue,
}
