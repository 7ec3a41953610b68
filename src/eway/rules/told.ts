// What every server tells of documents on their way, and of what the tax portals gave them.
import type { Day } from '../../toolkit/rules/calendar.ts'
import type { VehicleDetails } from './documents.ts'

/** What every server tells of a document on its way, beside the fields of its kind. */
export interface ToldWay extends Omit<VehicleDetails, 'distance'> {
  id: number
  /** Nothing where none was entered: 0 lets the portal find it. */
  distance: number | null
  transporter_name: string
  transporter_id: string
  eway_bill_no: string
  eway_valid_till: string
  eway_pdf: string
}
export interface ToldEnd {
  name: string
  addr: string
  city: string
  pin: string
  gstin: string
  state_code: string
}
export interface ToldLine {
  prod_id: number
  prod_name: string
  hsn_code: string
  uom: string
}
export interface Priced {
  qty: number
  free_qty: number
  tot_price: number
  tax_percent: string
}
export interface ToldData<Line> {
  items: (ToldLine & Line)[]
  org: { org_gst: string; org_name: string; state_code: string }
  from: ToldEnd
  to: ToldEnd
  taxType: number
}
export interface Totals {
  inv_num: string
  inv_date: Day
  grand_tot_amt: number
}
export interface Taxes {
  tot_cgst: number
  tot_sgst: number
}
export type ToldPurchase = { purchase: ToldWay & Totals & { resp_num: string } } & ToldData<Priced & Taxes>
export type ToldTransfer = { transfer: ToldWay & { stk_trans_date: Day } } & ToldData<{ prod_qty: number; unit_value: number }>
export type ToldChallan = { dc: ToldWay & Totals & Taxes & { cus_id: number; discount_amt: number } } & ToldData<Priced>

/* ---- what the portals answer ---- */

export interface ToldMade {
  ewbNo: string
  validTill: string
  ewayPdfUrl: string | null
}
export interface ToldSaleMade {
  ewbNo: string
  ewbDate: string
  validTill: string
  distance: string
  pdf_url: string | null
  rawData: object
}
export interface ToldRegistered {
  irn: string
  ackNo: string
  ackDate: string
  einvoiceNo: string
  pdf_url: string | null
}
