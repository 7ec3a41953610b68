// Sales bills: the catalogue they are made from, saving, numbering and paying them.
import type { Party, Product } from '../masters/operations.ts'
import { type Accepted, type ApiReply, accepted, local, read, refused, write } from '../toolkit/rules/operations.ts'
import type { Held } from './rules/balance-deltas.ts'
import type { Split } from './rules/money-split.ts'
import type { SalesInvoice, Transport } from './rules/sales-invoice.ts'
import type { BatchTaken } from './rules/stock-plan.ts'

/** A batch of any product, for finding what a barcode belongs to. */
export type BatchRow = Pick<
  Product,
  'cp' | 'prod_price' | 'mrp' | 'disc_ret' | 'disc_dis' | 'disc_wh' | 'ret_sel_price' | 'dis_sel_price' | 'wh_sel_price' | 'barcode' | 'prod_code'
> & { batch_id: number; prod_id: number }

/** Everything a bill is made from, with the stock of one day. */
export interface Catalogue {
  products: Product[]
  batches: BatchRow[]
  customers: Party[]
}

/** What of a product is in stock on a day; an order being billed keeps its reserved goods. */
export interface StockOnHand {
  success: boolean
  total_plate: number
}

export interface PartyCard {
  cus_phone: string | null
  cus_address: string | null
  gst_number: string | null
}

/** A saved line, with what its product is called now. */
export interface SavedLine {
  prod_id: number
  batch_id: number | null
  qty: number
  free_qty: number | null
  mrp: number | null
  price: number
  productDiscount: number | null
  disc_percentage: number | null
  tot_price: number
  tot_cgst: number
  tot_sgst: number
  tax_percent: number | null
  taxPercent?: number
  part: number | null
  part_wdv: number | null
  ledg_stat: number
  ecom_stat?: number | null
  serial_num: string | null
  created_usr: number
  prod_name?: string | null
  hsn_code?: string | null
  uom?: string | null
  uom_id?: number
  loose_stat?: number
  sales_uom_name?: string | null
  sales_uom_id?: number
  barcode?: string | null
}

/** A saved bill, whole. */
export interface SavedBill extends Partial<Transport> {
  id: number
  inv_num: string
  inv_date: string
  customer_id: number
  customer?: Party | null
  salesType: number | string
  est_stat: number
  gst_price_mode: number
  cus_pr_type: number | null
  discount_amt: number
  discount_reason: string | null
  spec_note: string | null
  walkin_name: string | null
  walkin_phone: string | null
  walkin_addr: string | null
  items: SavedLine[]
}

/** A bill to be saved, with everything that belongs to it. */
export interface SaleToSave {
  bill: SalesInvoice
  /** What the products are called, for messages. */
  names: Record<number, string>
  /** By product, what an earlier, unanswered try of this bill took from the stock. */
  booked?: [prod_id: number, qty: number][]
}

/** `booked`: by product, what the stock holds for the bill now. */
export type SaleAnswer =
  | {
      success: true
      invoiceId: number
      number: string
      /** The server's own reference, or "(updated)". */
      respNum: string
      /** How a bill that was saved before is settled; null for a new one. */
      old: OldInvoiceDetails | null
      booked: [prod_id: number, qty: number][]
      /** What could not be written after it, in words. */
      left: string[]
    }
  | {
      success: false
      title: string
      message: string
      detail?: string | null
      /** A write was not answered: the bill may be saved. */
      unsure?: boolean
      /** By product, what the stock holds for it when that has changed: the next try goes on from there. */
      booked?: [prod_id: number, qty: number][]
    }

/** What was received in each way. */
export interface Received {
  in_cash: number
  in_bank: number
}

/** How a saved bill was settled so far. */
export interface OldInvoiceDetails {
  /** Its accounting header; null when no accounts were saved yet. */
  acc_id: number | null
  old_inv_amt: number
  tot_cgst: number
  tot_sgst: number
  /** The advances that it used, and the one that the header names. */
  adv_inv_amt: number
  adv_id?: number
  old_det: (Received & { in_credit: number; org_bank_id: number; bank_ref_no: string }) | null
  /** What its overpayment became: an advance, and money for the customer's older bills. */
  linkedAdvance?: (Received & { adv_id: number; rem_adv_amt: number }) | null
  settlement_group_id?: number
  settlementAmount?: Received | null
  /** The party and the kind of tax (1: IGST) of then, whose heads hold the tax. */
  cus_id?: number
  tax_type?: number
  date?: string
}

const numberOf = ({ data }: ApiReply) => String((data as { invoiceNumber?: unknown } | null)?.invoiceNumber ?? '')
const nextNumber = (endpoint: string) => read<string>(endpoint, { answer: numberOf, otherwise: '' })

const succeeded = ({ success }: ApiReply) => success === true
/** Whether a saved bill may still be changed; the server has the last word when it is saved. */
const stands = (endpoint: string) =>
  read<boolean, number | null>(endpoint, { send: invoiceId => ({ invoiceId }), done: succeeded, answer: ({ data }) => data === true, otherwise: false })

export interface InvoiceNumbers {
  invoiceId: number
  respNum: string
  /** The number that the server gave the bill. */
  invNum_pass: string
}
type InvoiceAnswer = ({ success: true } & InvoiceNumbers) | { success: false; message: string }
const notDone = (message: string): InvoiceAnswer => ({ success: false, message })

/** Taken from a product's stock; a negative quantity gives back. */
export interface StockTaken {
  prod_id: number
  qty: number
  date: string
  created_usr?: number
}
/** What a bill takes of a product's batches, in place of what it took before. */
export interface BatchesTaken extends Omit<StockTaken, 'qty'> {
  lines: BatchTaken[]
  bill_mas_id: number
}

// ---- how a bill is paid

/** Money of a party that no bill has used yet. */
export interface OpenAdvance extends Received {
  id: number
  adv_no: string
  cus_name: string
  rem_adv_amt: number
}

/** The header of a bill's accounts. `advId` names one of the advances that it used, and is read back as `adv_id`. */
export interface AccountsHeader {
  date: string
  inv_amt: number
  cus_id: number
  adv_inv_amt: number
  advId: number
  tot_cgst: number
  tot_sgst: number
  settlement_group_id: number
}
export type SavedHeader = Omit<AccountsHeader, 'advId'> & { id: number; inv_id: number; adv_id: number }

/** An absent bank reference keeps the one that the server has; an empty one clears it. */
export interface SplitRow extends Split {
  acc_id: number
  org_bank_id: number
  bank_ref_no?: string
  group_id: number
}

export interface PendingBill {
  acc_id: number
  inv_id: number
  cus_id: number
  cus_name: string
  inv_num: string
  /** What is still owed on it. */
  final_credit: number
}

/** One receipt for several bills of a party, saved whole; with a group it replaces what the group held. */
export interface FullSettlement extends Received {
  cus_id: number
  entry_date: string
  mode: 'cash' | 'bank'
  amount: number
  payments: { acc_id: number; amount: number }[]
  discounts: { acc_id: number; amount: number }[]
  org_bank_id: number
  bank_ref_no?: string
  group_id: number | null
  remarks: string
}

/** The one advance that a bill's overpayment makes; targets of 0 cancel it. */
export interface LinkedAdvance {
  cus_id: number
  invoice_adv_id: number
  adv_id: number | null
  target_cash: number
  target_bank: number
  entry_date: string
  org_bank_id: number
  bank_ref_no?: string
  description: string
  cancel_if_zero: boolean
  group_id: number
}

/** Everything that is to be recorded of a bill's payment. */
export interface SalePayment {
  invoiceId: number
  number: string
  date: string
  cus_id: number
  /** 1: the bill's tax is IGST. */
  taxType: number
  salesType: 0 | 1
  total: number
  cgst: number
  sgst: number
  split: Split
  /** Money beyond the bill: what clears the customer's older bills, and what stays as an advance. */
  clears: Received
  keeps: Received
  /** Advances that the bill uses, in all and one by one; without the list they stay as they were saved. */
  applied: number
  advances?: { id: number; amount: number }[]
  org_bank_id: number
  bankRef?: string
  /** Where an earlier try was cut short. */
  booked?: BookedPayment
}

export interface BookedPayment {
  heads: Held
  /** By advance, what it would have left without this bill. */
  free: Record<number, number>
  /** The receipt by which it cleared older bills; 0 for a group that the server didn't tell. */
  settled?: { settlement_group_id: number; settlementAmount: Received }
  /** A receipt that may stand, and what those bills came to before it. */
  unanswered?: { owed: number; received: Received }
}

export type PaymentAnswer =
  | {
      success: true
      /** What the customer owes on all other bills; negative: paid in advance. */
      oldBalance: number
      /** Why the advance from the overpayment is not as it should be. */
      advanceProblem?: string
    }
  | { success: false; title: string; message: string; booked?: BookedPayment }

export interface Inserted {
  success: boolean
  insertId: number | null
}
const inserted = {
  answer: ({ insertId }: ApiReply): Inserted => ({ success: true, insertId: insertId as number }),
  otherwise: { success: false, insertId: null },
}
const changed = { answer: accepted, otherwise: refused }

export interface PendingAmount {
  success: boolean
  final_credit: number
}
const pendingAmount = {
  answer: ({ final_credit }: ApiReply) => ({ success: true, final_credit: Number(final_credit) || 0 }),
  otherwise: { success: false, final_credit: 0 },
}

export const billing = {
  /** Books the stock, saves the bill and what follows from it, in that order, and takes the stock back when the bill is refused. */
  saveSale: local<SaleAnswer, SaleToSave>('write', message => ({ success: false, title: 'Bill not saved', message })),
  getInvoiceById: read<SavedBill | null, { invoiceId: number }>('getInvoiceById_desk', { otherwise: null }),
  getInvoiceProducts: read<SavedLine[], number | null>('getInvoiceProducts_desk', { send: invoiceId => ({ invoiceId }), otherwise: [] }),
  'generate-invoice': write<InvoiceAnswer, SalesInvoice>('generateInvoice_desk', {
    send: data => ({ data }),
    answer: ({ data }) => (data ? { success: true, ...(data as InvoiceNumbers) } : notDone('Something went wrong')),
    otherwise: notDone,
  }),
  saveStockSales: write<boolean, StockTaken>('saveStockSales_desk', { send: data => ({ data }), done: succeeded, answer: succeeded, otherwise: false }),
  saveStockSalesBatch: write<boolean, BatchesTaken>('saveStockSalesBatch_desk', {
    send: data => ({ data }),
    done: succeeded,
    answer: succeeded,
    otherwise: false,
  }),
  /** Whether a bill was saved without taking anything from the stock. */
  getBillStockSkip: read<boolean, number>('getBillStockSkip_desk', {
    send: bill_id => ({ bill_id }),
    answer: ({ skipped }) => skipped === true,
    otherwise: false,
  }),
  setBillStockSkip: write<boolean, { bill_id: number; skipped: boolean }>('setBillStockSkip_desk', { answer: () => true, otherwise: false }),
  checkSalesReturnExists: stands('checkSalesReturnExists'),
  checkSalesAccAdjusted: stands('checkSalesAccAdjusted'),

  // What a new bill's number is expected to be. The server gives the real one when the bill is saved.
  getlastinvoicenumber: nextNumber('getLastInvoiceNumber_desk'),
  getlastestimateinvoicenumber: nextNumber('getLastEstimateInvoiceNumber_desk'),
  getlastinvoicenumberblock: nextNumber('getLastInvoiceNumberBlock_desk'),
  getlastinvoicenumberforparty: read<{ invoiceNumber: string; b2cSeriesOn: 0 | 1 }, { cusId: number | string | null; invDate: string }>(
    'getLastInvoiceNumber_desk',
    {
      send: ({ cusId, invDate }) => ({ cus_id: cusId || null, ...(invDate && { invDate }) }),
      answer: reply => ({ invoiceNumber: numberOf(reply), b2cSeriesOn: Number((reply.data as { b2cSeriesOn?: unknown } | null)?.b2cSeriesOn) === 1 ? 1 : 0 }),
      otherwise: { invoiceNumber: '', b2cSeriesOn: 0 },
    },
  ),

  getBillingData: read<Catalogue, { inv_date: string }>('getBillingData_desk', { otherwise: { products: [], batches: [], customers: [] } }),
  getCustomerDetails: read<PartyCard | null, { customerId: number | string }>('getCustomerDetails_desk', { otherwise: null }),
  getTotalPlateByProduct: read<StockOnHand, { prod_id: number; inv_date: string; exclude_so_id?: number }>('getTotalPlateByProduct_desk', {
    answer: ({ total_plate }) => ({ success: true, total_plate: Number(total_plate) || 0 }),
    otherwise: { success: false, total_plate: 0 },
  }),
  getCustomerPendingAmount: read<PendingAmount, number | string>('getCustomerPendingAmount', { send: cus_id => ({ cus_id }), ...pendingAmount }),
  /** Negative when the customer has paid in advance. */
  getCustomerPendingAmountSigned: read<PendingAmount, number | string | { cus_id: number | string; exclude_inv_id: number }>('getCustomerPendingAmountSigned', {
    send: asked => (typeof asked === 'object' ? asked : { cus_id: asked }),
    ...pendingAmount,
  }),
  getOldInvoiceDetails: read<OldInvoiceDetails, number>('getOldInvoiceDetails_desk', {
    send: inv_id => ({ inv_id }),
    otherwise: { acc_id: null, old_inv_amt: 0, old_det: null, adv_inv_amt: 0, tot_cgst: 0, tot_sgst: 0 },
  }),

  /** Records the split, uses and makes advances, clears older bills and moves the ledger heads, in an order that can be taken up again. */
  saveSalePayment: local<PaymentAnswer, SalePayment>('write', message => ({ success: false, title: 'Accounts Not Saved', message })),
  getAccMasByInvoice: read<SavedHeader | null, number>('getAccMasByInvoice_desk', { send: inv_id => ({ inv_id }), otherwise: null }),
  getAccMasById: read<SavedHeader | null, number>('getAccMasById_desk', { send: accMasId => ({ accMasId }), otherwise: null }),
  insertAccMas: write<Inserted, AccountsHeader & { inv_id: number }>('insertAccMas_desk', inserted),
  insertAccDet: write<Inserted, SplitRow & { per_id: 0; ent_dt: string }>('insertAccDet_desk', inserted),
  updateAccMas: write<Accepted, AccountsHeader & { id: number }>('updateAccMas_desk', changed),
  /** `entry_stat` 0 is the row written with the bill. */
  updateAccDet: write<Accepted, SplitRow & { entry_stat: 0; ed_date: string }>('updateAccDet_desk', changed),
  /** Moves the balance of a ledger head in the financial year of the day. */
  updatePerMasAmount: write<Accepted, { per_id: number; diff: number; date_d: string }>('updatePerMasAmount_desk', {
    answer: accepted,
    otherwise: message => refused(message || 'Error'),
  }),
  getCustomerAdvancesForBilling: read<OpenAdvance[], number | string | { cus_id: number | string; exclude_invoice_adv_id: number | null }>(
    'getCustomerAdvancesForBilling_desk',
    { send: asked => (typeof asked === 'object' ? asked : { cus_id: asked, exclude_invoice_adv_id: null }), otherwise: [] },
  ),
  /** What is left of the advance becomes the size of `amt`. */
  applyAdvanceAmount: write<{ success: boolean; error?: string }, { adv_id: number; amt: number }>('applyAdvanceAmount_desk', {
    send: data => ({ data }),
    answer: () => ({ success: true }),
    otherwise: error => ({ success: false, error }),
  }),
  reconcileInvoiceAdvance: write<Accepted & { adv_id?: number | null; rem_adv_amt?: number }, LinkedAdvance>('reconcileInvoiceAdvance_desk', {
    answer: ({ adv_id, rem_adv_amt }) => ({ success: true, adv_id: adv_id as number | null, rem_adv_amt: Number(rem_adv_amt) || 0 }),
    otherwise: message => refused(message || 'Error'),
  }),
  /** The customer's sales returns that no bill has shown yet will be shown on this one. */
  claimPendingSalesReturns: write<Accepted, { cus_id: number; inv_id: number }>('claimPendingSalesReturns_desk', changed),

  /** Bills on which something is still owed, oldest first. */
  getDebtorsList: read<PendingBill[], { fd?: string | null; td?: string | null; cus_id?: number | string | null; exclude_inv_id?: number | null }>(
    'getDebtorsList_desk',
    { send: ({ cus_id, exclude_inv_id, fd, td }) => ({ fd, td, cus_id: cus_id || null, exclude_inv_id: exclude_inv_id || null }), otherwise: [] },
  ),
  saveFullSettlement: write<Accepted & { group_id?: number }, FullSettlement>('saveFullSettlement_desk', {
    done: succeeded,
    answer: ({ group_id }) => ({ success: true, group_id: group_id as number | undefined }),
    otherwise: refused,
  }),
}
