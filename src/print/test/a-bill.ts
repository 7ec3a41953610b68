// A bill as a screen sends it to be printed.
import type { Party } from '../../masters/operations.ts'
import type { InvoiceData, PrintedLine } from '../rules/document.ts'

/**
 * The amounts agree with each other: 10 × 25 is 250, and 2.5 % of that is 6.25 for each tax.
 * Nothing is recalculated, so a caller that passes another `qty` must pass `amount` and the taxes
 * too.
 */
export const aLine = (line: Partial<PrintedLine> = {}): PrintedLine => ({
  prod_id: 1,
  prod_name: 'Tata Salt 1 kg',
  hsn_code: '2501',
  uom: 'Pcs',
  uom_id: 1,
  qty: 10,
  free_qty: 0,
  mrp: 28,
  prod_price: 25,
  productDiscount: 0,
  discPercentage: 0,
  amount: 250,
  cgst: 2.5,
  sgst: 2.5,
  cgstAmount: 6.25,
  sgstAmount: 6.25,
  serial_num: '',
  ledg_stat: 0,
  ...line,
})

/**
 * `gst_num` begins with `state_code`, 29, so change both together; `st_id` is a different number.
 */
export const aParty = (party: Partial<Party> = {}): Party => ({
  id: 5,
  cus_name: 'Hotel Mayura',
  cus_phone: '9845055555',
  cus_addr: '8, Irwin Road, Mysuru',
  cus_pin: '570001',
  cus_city: 'Mysuru',
  gst_num: '29ABCDE1234F1Z5',
  cus_email: 'office@mayura.test',
  cus_pan: '',
  st_id: 28,
  state_code: '29',
  state_name: 'Karnataka',
  cus_cat: 0,
  tax_type: 0,
  cus_pr_type: 0,
  ...party,
})

/**
 * The totals fit one default line: 250 + 6.25 + 6.25 is 262.5, rounded up by 0.5 to 263. A given
 * `totals` or `customer` replaces the whole object, as the spread is shallow.
 */
export const aBill = (bill: Partial<InvoiceData> = {}): InvoiceData => ({
  invoiceNo: 'SLT/26-27/1',
  invoiceDate: '2026-11-12',
  customer: aParty(),
  created_usr: 1,
  items: [aLine()],
  terms_rtf: '',
  totals: {
    discount: 0,
    discountReason: '',
    spec_note: '',
    subtotal: 250,
    cgst: 6.25,
    sgst: 6.25,
    grandTotal: 262.5,
    roundedGrandTotal: 263,
    roundingDifference: 0.5,
    amountInWords: 'Total Amount in Words: Two Hundred and Sixty Three Rupees Only',
  },
  org_new_stat: 0,
  ...bill,
})
