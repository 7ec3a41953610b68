// What every server tells of documents on their way, and of what the tax portals gave them.
import type { Day } from '../../toolkit/rules/calendar.ts'
import type { VehicleDetails } from './documents.ts'

/** What every server tells of a document on its way, beside the fields of its kind. */
export interface ToldWay extends Omit<VehicleDetails, 'distance'> {
  id: number
  /** Nothing where none was entered: 0 lets the portal find it. */
  distance: number | null
  /** No screen of Nivra's enters them. */
  transporter_name?: string
  transporter_id?: string
  eway_bill_no: string
  eway_valid_till: string
  eway_pdf: string
}
/** One of the company's own. */
export interface ToldPlace {
  name: string
  addr: string
  city: string
  pin: string
}
export interface ToldParty extends ToldPlace {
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
export interface ToldData<Line, From = ToldPlace, To = ToldPlace> {
  items: (ToldLine & Line)[]
  org: { org_gst: string; org_name: string; state_code: string }
  from: From
  to: To
}
interface Taxed {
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
export type ToldPurchase = { purchase: ToldWay & Totals & { resp_num: string } } & ToldData<Priced & Taxes, ToldParty> & Taxed
export type ToldTransfer = { transfer: ToldWay & { stk_trans_date: Day } } & ToldData<{ prod_qty: number; unit_value: number }>
export type ToldChallan = { dc: ToldWay & Totals & Taxes & { cus_id?: number; discount_amt: number } } & ToldData<Priced, ToldPlace, ToldParty> & Taxed

/* ---- what the portals answer; a paper may come later ---- */

export interface ToldMade {
  ewbNo: string
  validTill: string
  ewayPdfUrl?: string
}
export interface ToldSaleMade {
  ewbNo: string
  validTill: string
  /** The portal's own answer. */
  rawData: object
}
export interface ToldMadeByIrn {
  ewbNo: string
  ewbDate: string
  validTill: string
  distance: string
  pdf_url: string | null
}
export interface ToldRegistered {
  irn: string
  ackNo: string
  ackDate: string
  einvoiceNo: string
  pdf_url?: string
}
