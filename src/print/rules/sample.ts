// A sample bill that shows what a template looks like, with the company's own name on it.
import type { Organisation } from '../../organisation/operations.ts'
import type { InvoiceData, PrintedLine, PrintMeta } from './document.ts'

const line = (prod_name: string, hsn_code: string, qty: number, prod_price: number, rate: number): PrintedLine => ({
  prod_id: 0,
  prod_name,
  hsn_code,
  uom: 'Pcs',
  uom_id: 0,
  qty,
  free_qty: 0,
  mrp: prod_price,
  prod_price,
  productDiscount: 0,
  discPercentage: 0,
  amount: qty * prod_price,
  cgst: rate / 2,
  sgst: rate / 2,
  cgstAmount: (qty * prod_price * rate) / 200,
  sgstAmount: (qty * prod_price * rate) / 200,
  serial_num: '',
  ledg_stat: 0,
})

export const sampleBill: InvoiceData = {
  invoiceNo: 'INV/1',
  invoiceDate: '2026-04-01',
  customer: {
    id: 0,
    cus_name: 'Customer',
    cus_phone: '9800000000',
    cus_addr: 'Market Road',
    cus_pin: '',
    cus_city: '',
    gst_num: '',
    cus_email: '',
    cus_pan: '',
    st_id: 0,
    state_code: '',
    state_name: '',
    cus_cat: 0,
    tax_type: 0,
    cus_pr_type: 0,
  },
  created_usr: 0,
  items: [line('Rice 25 kg', '1006', 2, 1500, 5), line('Cooking oil 5 l', '1512', 4, 700, 5), line('Steel bucket', '7323', 5, 240, 18)],
  terms_rtf: '',
  totals: {
    discount: 0,
    discountReason: '',
    spec_note: '',
    subtotal: 7000,
    cgst: 253,
    sgst: 253,
    grandTotal: 7506,
    roundedGrandTotal: 7506,
    roundingDifference: 0,
    amountInWords: 'Total Amount in Words: Seven Thousand Five Hundred and Six Rupees Only',
  },
}

/** Returns what the server would add to the sample bill, with the real company. */
export const sampleMeta = (org: Organisation): PrintMeta => ({ org, settings: {}, payment: { in_cash: 7506 }, created_time: '2026-04-01' })
