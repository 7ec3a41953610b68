// The fields in which a fee bill is saved: those of a sales bill that a school uses.
import type { SalesInvoice } from '../../billing/rules/sales-invoice.ts'

const line = ['prod_id', 'qty', 'price', 'productDiscount', 'totalPrice', 'p_tot_cgst', 'p_tot_sgst', 'taxPercent', 'part', 'part_wdv', 'ledg_stat'] as const

export type FeeInvoice = ReturnType<typeof feeInvoice>
type Sent = Pick<
  SalesInvoice,
  | 'invoiceId'
  | 'existingPerformaId'
  | 'customerId'
  | 'invNum'
  | 'invDate'
  | 'created_usr'
  | 'driver_name'
  | 'vehicle_no'
  | 'shippingAddress'
  | 'shippingPin'
  | 'totals'
  | 'salesType'
> & { items: Pick<SalesInvoice['items'][number], (typeof line)[number]>[] }

/** Returns a fee bill as the server saves it: only those fields of a sales bill that a school uses. */
export const feeInvoice = (bill: Sent) => ({
  invoiceId: bill.invoiceId,
  existingPerformaId: bill.existingPerformaId,
  customerId: bill.customerId,
  invNum: bill.invNum,
  invDate: bill.invDate,
  created_usr: bill.created_usr,
  driver_name: bill.driver_name,
  vehicle_no: bill.vehicle_no,
  shippingAddress: bill.shippingAddress,
  shippingPin: bill.shippingPin,
  totals: bill.totals,
  salesType: bill.salesType,
  items: bill.items.map(item => Object.fromEntries(line.map(field => [field, item[field]])) as Sent['items'][number]),
})
