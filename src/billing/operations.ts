// Sales bills: the catalogue they are made from, saving, numbering and paying them.
import type { Party, Product } from '../masters/operations.ts'
import { type ApiReply, local, read, write } from '../toolkit/rules/operations.ts'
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
}
