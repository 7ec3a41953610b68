// Sales bills: the catalogue they are made from, saving, numbering and paying them.
import type { Party, Product } from '../masters/operations.ts'
import { read } from '../toolkit/rules/operations.ts'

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

export const billing = {
  getBillingData: read<Catalogue, { inv_date: string }>('getBillingData_desk', { otherwise: { products: [], batches: [], customers: [] } }),
  getCustomerDetails: read<PartyCard | null, { customerId: number | string }>('getCustomerDetails_desk', { otherwise: null }),
  getTotalPlateByProduct: read<StockOnHand, { prod_id: number; inv_date: string; exclude_so_id?: number }>('getTotalPlateByProduct_desk', {
    answer: ({ total_plate }) => ({ success: true, total_plate: Number(total_plate) || 0 }),
    otherwise: { success: false, total_plate: 0 },
  }),
  getOldInvoiceDetails: read<OldInvoiceDetails, number>('getOldInvoiceDetails_desk', {
    send: inv_id => ({ inv_id }),
    otherwise: { acc_id: null, old_inv_amt: 0, old_det: null, adv_inv_amt: 0, tot_cgst: 0, tot_sgst: 0 },
  }),
}
