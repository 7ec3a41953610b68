// A bill and its payment, as the Sales page sends them to be saved.
import { today } from '../../toolkit/rules/calendar.ts'
import type { SalePayment } from '../../trade/operations.ts'
import type { SaleToSave } from '../operations.ts'
import { noTransport, type SalesInvoice } from '../rules/sales-invoice.ts'

export const day = today(new Date())
export const names: Record<number, string> = { 1: 'Aashirvaad Whole Wheat Atta', 8: 'Tata Salt' }

export function aSale(customerId: number, lines: [prod_id: number, qty: number, price: number][], invoiceId: number | null = null, tax = 5): SaleToSave {
  const items = lines.map(([prod_id, qty, price]) => ({
    prod_id,
    qty,
    price,
    batch_id: null,
    free_qty: 0,
    mrp: 0,
    discPercentage: 0,
    productDiscount: 0,
    totalPrice: qty * price,
    p_tot_cgst: (qty * price * tax) / 200,
    p_tot_sgst: (qty * price * tax) / 200,
    taxPercent: tax,
    part: 0,
    part_wdv: 0,
    ledg_stat: 0,
    serial_num: null,
  }))
  const sum = (figure: 'totalPrice' | 'p_tot_cgst') => items.reduce((sum, item) => sum + item[figure], 0)
  const [subtotal, half] = [sum('totalPrice'), sum('p_tot_cgst')]
  const bill: SalesInvoice = {
    ...noTransport,
    invoiceId,
    existingPerformaId: 0,
    customerId,
    invNum: '',
    invDate: day,
    created_usr: 1,
    walkinName: null,
    walkinPhone: null,
    walkinAddr: null,
    items,
    salesType: 0,
    est_stat: 0,
    gst_price_mode: 0,
    gstPriceMode: 0,
    totals: { discount: 0, discountReason: '', spec_note: '', subtotal, cgst: half, sgst: half, grandTotal: subtotal + 2 * half },
  }
  return { bill, names, party: 'Sharada Stores', draft: 'draft' }
}

type Money = Pick<SalePayment, 'split' | 'clears' | 'keeps' | 'applied' | 'advances'>
const none = { in_cash: 0, in_bank: 0 }
export const aPayment = ({ customerId, totals }: SalesInvoice, money: Partial<Money>): Omit<SalePayment, 'invoiceId' | 'number'> => ({
  date: day,
  cus_id: customerId,
  taxType: 0,
  salesType: 0,
  total: totals.grandTotal,
  cgst: totals.cgst,
  sgst: totals.sgst,
  org_bank_id: 1,
  split: { in_cash: totals.grandTotal, in_bank: 0, in_credit: 0 },
  clears: none,
  keeps: none,
  applied: 0,
  advances: [],
  ...money,
})
