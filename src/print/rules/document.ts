// The data of a printed bill: the payload that a screen sends, and what the server adds about the company and the document.

import type { Party } from '../../masters/operations.ts'
import type { Organisation } from '../../organisation/operations.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import type { Markup } from '../../toolkit/rules/html.ts'

/** The kind of a printed document; absent for a sales invoice or a fee receipt. The same layouts print all kinds. */
export type DocType = 'DC' | 'PROFORMA' | 'OFFLINE_SO' | 'PURCHASE' | 'SALES_RETURN' | 'PURCHASE_RETURN'

export interface PrintedLine {
  prod_id: number
  /** The product's id once more, where add-ons look for it. */
  id?: number
  prod_name: string
  barcode?: string
  hsn_code: string
  uom: string
  uom_id: number
  qty: number
  free_qty: number
  mrp: number
  /** The price as billed: with GST on a bill whose prices include it. */
  prod_price: number
  /** The discount on the whole line, in rupees. */
  productDiscount: number
  discPercentage: number
  /** The line's taxable amount. */
  amount: number
  cgst: number
  sgst: number
  cgstAmount: number
  sgstAmount: number
  /** Plain text, or the small markup of its editor. */
  serial_num: string
  ledg_stat: number
  /** What the product costs each type of customer today; null and 0: no price of its own. Only sales bills tell it. */
  ret_sel_price?: number | null
  dis_sel_price?: number | null
  wh_sel_price?: number | null
  /** 1: a part of an asset was sold, with this worth in the books. */
  part?: number
  part_wdv?: number
  /** The company's own name for the tax, printed instead of the bare rate. */
  tax_label?: string
}

export interface InvoiceData {
  docType?: DocType
  invoiceNo: string
  invoiceDate: Day
  /** The bills whose goods this credit or debit note takes back. */
  against?: { number: string; date: string }[]
  /**
   * `pr_type`: the price type, where an add-on gives it by this name. Without a `tax_type` (null), the taxes are printed as IGST; an add-on's empty text is 0.
   */
  customer: Omit<Party, 'tax_type'> & { tax_type: number | string | null; pr_type?: number }
  walkin_name?: string | null
  walkin_phone?: string | null
  walkin_addr?: string | null
  cus_pr_type?: number
  /** 1: the prices include GST. */
  gst_price_mode?: number
  /** What the party owed before this document; negative when it has paid in advance. */
  pending_amount?: number
  driver_name?: string
  vehicle_no?: string
  trans_type?: number | string
  shippingAddress?: string
  shippingPin?: string
  shipping_name?: string
  shipping_city?: string
  shipping_state?: string
  shipping_state_code?: string
  shipping_gst?: string
  created_usr: number
  items: PrintedLine[]
  irn?: string
  ackNo?: string
  ackDate?: string
  ewbNo?: string
  ewbDate?: string
  /** Rich text of the company; empty when none is printed. */
  terms_rtf: string
  /** The same text on a saved proforma, for add-ons that print in their own way. */
  quotation_terms_rtf?: string
  totals: {
    discount: number
    discountReason: string
    spec_note: string
    subtotal: number
    cgst: number
    sgst: number
    grandTotal: number
    roundedGrandTotal: number
    roundingDifference: number
    amountInWords: string
  }
  /** 1 on the fee documents of a school. */
  org_new_stat?: number
  salesType?: number
  purInvoiceId?: number
  /** The id of a saved sales or fee bill: another one may have the same number. */
  bill_id?: number
  dine_info?: { table?: string; waiter?: string; waiter_label?: string }
  /** The id of the template to print with, for operations that print with any. */
  templateId?: string
  /** True: the document goes to the printer without being shown first. */
  directPrint?: boolean
}

/** What the server answers about the company and this document. */
export interface ToldMeta {
  org: Organisation
  user?: { f_name?: string; l_name?: string }
  bank?: { upi_id_bank?: string; org_account_name?: string; org_bank_name?: string; org_acc_no?: string; org_bank_ifsc?: string; org_bank_branch_name?: string }
  settings?: Record<string, string>
  /** Missing where nothing is paid, as on a challan, or not yet. */
  payment?: {
    in_cash?: number
    in_bank?: number
    in_credit?: number
    settlement_amount?: number
    setoff_amount?: number
    setoff_group_amount?: number
    discount_amount?: number
    linked_advance_amount?: number
  } | null
  created_time?: string
  created_by_name?: string
  printed_by_name?: string
  est_stat?: number
  sales_return_amt?: number
  dine_info?: InvoiceData['dine_info']
}

/** The server's print data, with what the host adds. */
export interface PrintMeta extends ToldMeta {
  /** The QR code that pays this bill, as a picture, where the layout shows it. */
  upi_qr?: string
  /** True for the copy that goes to the clipboard. */
  is_shared?: boolean
  /** When the host read this data. */
  printed_at?: string
}

/** Draws a document as a whole page. The layout's own page rule decides paper and direction. */
export type Template = (data: InvoiceData, meta: PrintMeta) => Markup
