// What screens ask the host for about returns: goods that customers bring back, and goods that go back to suppliers.
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, type ApiReply, asReplied, isUnasked, local, read, refused, unrefused, write } from '../toolkit/rules/operations.ts'

/** A bill to choose. */
export interface ReturnableBill {
  id: number
  inv_num: string
  /** The supplier: purchases from several can have the same number. Missing for sales bills. */
  cus_name?: string
  /** Not 0: cancelled. */
  del_flag?: number
}

/** Names one bill (`invoiceId`), all of a party (`customerId`) or several (`invoiceIds`). The ids that aren't used are 0. */
export interface WhichBills {
  invoiceId: number
  customerId: number
  invoiceIds?: number[]
}

/** What a bill has of one product. */
export interface BillLine {
  bill_id: number
  inv_num: string
  inv_date?: Day
  prod_id: number
  prod_name: string
  barcode: string
  cgst: number
  sgst: number
  qty: number
  price: number
  /** 1: the price includes GST. Where it is missing, the company's settings decide. */
  gst_price_mode?: number | null
  hsn_code?: string
  uom?: string
  disc_percentage?: number
  /** The amounts that the bill has booked for this line. */
  tot_price?: number
  tot_cgst?: number
  tot_sgst?: number
  /** The quantity that earlier returns have brought back. Missing where the server doesn't count it. */
  returned_qty?: number
  /** How many pieces of stock one unit of the line moves: more than 1 for a box of goods that are kept by the piece, 0 for a service. */
  pieces?: number
  /** For warranty returns: how much of this purchase is still in stock. */
  stock_qty?: number
  brand_name?: string
  model_name?: string
  variant?: string
  /** The line's share of the discount on the whole bill. Missing where the server sends none. */
  bill_discount?: number
}
/** A line for a return with a refund, which is a share of the booked amounts. */
export type BookedLine = BillLine & Required<Pick<BillLine, 'hsn_code' | 'uom' | 'disc_percentage' | 'tot_price' | 'tot_cgst' | 'tot_sgst'>>
/** A line for a warranty return: goods are exchanged at their price. */
export type WarrantyLine = BillLine & Required<Pick<BillLine, 'stock_qty' | 'brand_name' | 'model_name' | 'variant'>>

export interface BilledParty {
  id: number
  cus_name: string
  cus_addr: string
  /** The phone number is in `cus_phone` or in `mobile`, as the server has it. */
  cus_phone?: string
  mobile?: string
  gst_num: string
  state: string
  state_name?: string
  tax_type: number
  /** The day of the bill. */
  inv_date: Day
  /** 1: the bill is an estimate, which carries no GST. */
  est_stat?: number
}
/** The supplier of goods under warranty, whose id some servers don't tell. */
export type Supplier = Omit<BilledParty, 'id'> & { id?: number }
export interface ForReturn<Line = BillLine, Customer = BilledParty> {
  customer: Customer
  items: Line[]
  /** The return that this bill has already, on servers that allow one for each bill: the page opens it for correction. */
  saved?: SavedReturn
  /** The numbers of the party's bills that have such a return. What else comes back of them is added there. */
  returned?: string[]
}

export interface ReturnHeader {
  id: number
  inv_id: number
  salesrt_date: Day
  sales_return_inv_num?: string
  purchase_return_inv_num?: string
  tot_amt: number
  tot_cgst: number
  tot_sgst: number
  grand_tot_amt: number
  /** Only warranty returns have the fields below. `del_flag` 1: cancelled. */
  inv_num?: string
  narations?: string
  del_flag?: number
}
export interface SavedLine {
  inv_id: number
  prod_id: number
  qty: number
  tot_price: number
  tot_cgst: number
  tot_sgst: number
  bill_discount?: number
}
export interface Refund {
  in_cash: number
  in_bank: number
  in_credit: number
  bank_ref_no?: string
}
export interface SavedReturn {
  /** A header for each bill of the return. */
  mas: ReturnHeader[]
  sub: SavedLine[]
  acc?: Refund | null
}

export interface ReturnRecord {
  salesrt_date: Day
  /** The bills, joined by commas. */
  inv_id: string
  inv_date: Day
  tot_amt: number
  tot_cgst: number
  tot_sgst: number
  grand_tot_amt: number
  items: (Omit<SavedLine, 'inv_id'> & { invoice_id: number; price: number })[]
  /** The return that is corrected. */
  edit_id?: number
  /** The return number that the user typed; empty when the server gives one. */
  ret_inv_num_manual?: string
  narration?: string
}
/** The answer to a save: the return's id and number, or why it wasn't saved. */
export interface ReturnSaved {
  success: boolean
  message?: string
  /** True when too little is in stock. */
  isShort?: true
  /** The id of the return that these bills have already. The new one wasn't saved, as it would have replaced that. */
  standing?: number
  /** True when another PC has changed the return since it was `opened`: it wasn't saved. */
  isChanged?: true
  sales_rt_id?: number
  old_cgst?: number
  old_sgst?: number
  sales_return_inv_num?: string
  purchase_return_inv_num?: string
}

export interface RefundRecord extends Refund {
  sales_rt_id: number
  org_bank_id: number
  /** The day of the return. */
  inv_date: Day
  tax_type: number
  tot_cgst: number
  tot_sgst: number
  tot_igst: number
  old_cgst: number
  old_sgst: number
  items: object[]
}

/** A product that is returned. `pieces`: how many pieces of stock move for each unit on the bill. */
export interface Goods {
  prod_id: number
  name: string
  pieces: number
}
export interface ReturnToSave {
  kind: 'salesReturn' | 'purchaseReturn' | 'warrantyReturn'
  /** The page's own id for a return that isn't saved yet. */
  draft: string
  party: string
  goods: Goods[]
  asked: ReturnRecord
  /** True when the server doesn't count what came back before. It finds a return by its bills, and keeps one at most for the same bills. */
  isByBills?: boolean
  /** The saved return as the page has opened it; undefined when the user wants to replace whatever is there by now. */
  opened?: SavedReturn
}

/** A header in the list; those of one return share a `group_id`. */
export interface ReturnRow extends ReturnHeader {
  /** The day of the return. Some servers send its time, too. */
  salesrt_date: string
  group_id?: number
  inv_num: string
  cus_name: string
}

/** The two names of a return's own number. */
export type OfSales = Record<'sales_return_inv_num', string>
export type OfPurchases = Record<'purchase_return_inv_num', string>
export interface TellsReturn<Number> {
  data: { mas: (ReturnHeader & Number)[]; sub: SavedLine[]; acc: Required<Refund> | null } | null
}
export interface TellsReturns<Number> {
  data: (ReturnRow & Number & { group_id: number })[]
}
export type TellsSaved<Number> = Number & Record<'sales_rt_id' | 'old_cgst' | 'old_sgst', number>

/** A warranty return in its list. Its id is its number. */
export interface WarrantyRow {
  id: number
  waranty_date: Day
  inv_num: string
  cus_name: string
  grand_tot_amt: number
  /** 1: cancelled. */
  del_flag: number
}
export interface SavedWarrantyReturn {
  mas: Omit<WarrantyRow, 'cus_name'> & {
    /** The purchases, joined by commas. */
    inv_id: string
    narations: string
    tot_amt: number
    tot_cgst: number
    tot_sgst: number
  }
  customer: Pick<BilledParty, 'cus_name' | 'gst_num' | 'tax_type'>
  items: (Omit<SavedLine, 'inv_id'> &
    Pick<WarrantyLine, 'price' | 'prod_name' | 'barcode' | 'brand_name' | 'model_name' | 'variant'> & { invoice_id?: number })[]
}

const saves = {
  done: ({ success }: ApiReply) => success === true,
  answer: (reply: ApiReply) => reply as ReturnSaved,
  otherwise: asReplied.otherwise,
}
/** Returns a question without the fields that are null: some pages write that for what they don't ask by. */
const withoutNulls = <Which extends object>(which: Which) =>
  Object.values(which).includes(null) ? (Object.fromEntries(Object.entries(which).filter(([, value]) => value !== null)) as Which) : which
/** Returns what is asked of the server: a bill's id alone asks for that bill. Some pages send the id as a text. */
const asked = <Which extends object>(which: Which | number) => (typeof which === 'object' ? withoutNulls(which) : { invoiceId: Number(which), customerId: 0 })
const billed = { done: unrefused, send: asked<WhichBills>, otherwise: null }
/** Some servers send an empty return for a bill that has none: the answer is null then. */
const saved = {
  done: unrefused,
  send: asked<WhichReturn>,
  answer({ data }: TellsReturn<object>): SavedReturn | null {
    const mas = data ? [data.mas].flat() : []
    return data && mas.length > 0 ? { ...data, mas } : null
  },
  otherwise: null,
}
export type WhichReturn = Partial<WhichBills> & { salesReturnId?: number }

export const returns = {
  /** Saves a return's lines and moves the goods. The refund follows with `refundReturn`. */
  saveReturn: local<ReturnSaved, ReturnToSave>('write', refused),
  refundReturn: local<Accepted, { kind: Exclude<ReturnToSave['kind'], 'warrantyReturn'>; refund: RefundRecord }>('write', refused),

  /** Lists all sales bills. Booking looks through this list, too. */
  getInvoiceList: read<ReturnableBill[], void, { data: (ReturnableBill & { inv_date: Day; del_flag: number })[] }>('getInvoiceList_desk', { otherwise: [] }),
  getInvoiceForSalesReturn: read<ForReturn | null, WhichBills | number, { data: ForReturn<BookedLine> | null }>('getInvoiceForSalesReturn_desk', billed),
  getExistingSalesReturn: read<SavedReturn | null, WhichReturn | number, TellsReturn<OfSales>>('getExistingSalesReturn_desk', saved),
  saveSalesReturnMasSub: write<ReturnSaved, ReturnRecord, TellsSaved<OfSales>>('saveSalesReturn_desk', {
    ...saves,
    send: data => ({ data }),
  }),
  saveSalesReturnAcc: write<Accepted, RefundRecord>('saveSalesReturnAcc_desk', { ...saves, send: data => ({ data }) }),
  getAllSalesReturns: read<ReturnRow[], void, TellsReturns<OfSales>>('getAllSalesReturns_desk', { done: unrefused, otherwise: [] }),

  getpurInvoiceList: read<ReturnableBill[], void, { data: (ReturnableBill & { cus_name: string })[] }>('getPurchaseInvoiceList', {
    done: unrefused,
    otherwise: [],
  }),
  getInvoiceForpurchaseReturn: read<ForReturn | null, WhichBills | number, { data: ForReturn<BookedLine> | null }>('getInvoiceForPurchaseReturn', billed),
  getExistingpurchaseReturn: read<SavedReturn | null, WhichReturn | number, TellsReturn<OfPurchases>>('getExistingPurchaseReturn', saved),
  savepurchaseReturnMasSub: write<ReturnSaved, ReturnRecord, TellsSaved<OfPurchases>>('savePurchaseReturnMasSub', saves),
  /** False when nobody is logged in. */
  savepurchaseReturnAcc: write<Accepted | false, RefundRecord, Accepted>('savePurchaseReturnAcc', {
    ...saves,
    otherwise: (message, reply) => !isUnasked(reply) && saves.otherwise(message, reply),
  }),
  getAllPurchaseReturns: read<ReturnRow[], void, TellsReturns<OfPurchases>>('getAllPurchaseReturns_desk', { otherwise: [] }),
  getNextPurchaseReturnInvNum: read<string, { ret_date?: Day }>('getNextPurchaseReturnInvNum_desk', {
    done: unrefused,
    send: asked => ({ ret_date: asked?.ret_date || '' }),
    otherwise: '',
  }),

  getInvoiceForWarrantyReturn: read<ForReturn | null, { invoiceId: number | string; customerId: number }, { data: ForReturn<WarrantyLine, Supplier> | null }>(
    'getInvoiceForWarrantyReturn_desk',
    {
      done: unrefused,
      // a purchase whose stock the server doesn't tell counts as used up
      answer: ({ data = null }) =>
        data && { ...data, customer: { id: 0, ...data.customer }, items: data.items.map(line => ({ ...line, stock_qty: line.stock_qty ?? 0 })) },
      otherwise: null,
    },
  ),
  getWarrantyReturnDetail: read<SavedWarrantyReturn | null, number>('getWarrantyReturnDetail', {
    done: unrefused,
    send: sales_rt_id => ({ sales_rt_id }),
    otherwise: null,
  }),
  getAllWarrantyReturns: read<WarrantyRow[]>('getAllWarrantyReturns_desk', { otherwise: [] }),
  saveWarrantyReturnMasSub: write<ReturnSaved, ReturnRecord>('saveWarrantyReturnMasSub', {
    ...saves,
    send: ({ salesrt_date: waranty_date, ...record }) => ({ waranty_date, ...record }),
  }),
  cancelWarrantyReturn: write<Accepted, number>('cancelWarrantyReturn', { ...saves, send: sales_rt_id => ({ sales_rt_id }) }),

  /** Returns how much of a product is in stock, over all its batches. */
  checkStockAvailableForReturn: read<number, { prod_id: number }>('checkStockAvailableForReturn', { done: unrefused, otherwise: 0 }),
}
