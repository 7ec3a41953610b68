// Makes the requests that save a challan or a proforma, out of the request that would save the bill.
import type { InvoiceLine, SalesInvoice } from '../../billing/rules/sales-invoice.ts'
import { picked } from '../../toolkit/rules/picked.ts'

const shared = ['customerId', 'invDate', 'totals', 'salesType', 'created_usr', 'driver_name', 'vehicle_no', 'shippingAddress', 'shippingPin'] as const
const line = ['prod_id', 'qty', 'price', 'productDiscount', 'mrp', 'totalPrice', 'p_tot_cgst', 'p_tot_sgst', 'taxPercent', 'part', 'part_wdv'] as const

/** The page name that is saved with a challan whose prices include GST. */
export const inclusivePage = 'hardwarebillincludegst'

/** `invNum` is sent by one page only, where the user types the number. Else the server gives it. */
export type ChallanRecord = ReturnType<typeof challanOf> & { invNum?: string }
/**
 * Returns the record that is sent to save a bill's lines as a delivery challan. `challanId`: the saved challan to change, null for a new one. `manufacturer`:
 * only decides which page name is saved with the challan.
 */
export const challanOf = (bill: SalesInvoice, challanId: number | null, manufacturer: boolean) => ({
  invoiceId: challanId,
  srcPage: bill.gst_price_mode === 1 ? inclusivePage : manufacturer ? 'billing' : 'hardwarebill',
  ...picked(bill, shared),
  walkin_name: bill.walkinName,
  walkin_phone: bill.walkinPhone,
  walkin_addr: bill.walkinAddr,
  items: bill.items.map((item: InvoiceLine) => ({ ...picked(item, [...line, 'free_qty', 'discPercentage', 'batch_id']), serial_num: item.serial_num ?? '' })),
})

export type ProformaRecord = ReturnType<typeof proformaOf>
/** Returns the record that is sent to save a bill's lines as a proforma. `proformaId`: the saved proforma to change, null for a new one. */
export const proformaOf = (bill: SalesInvoice, proformaId: number | null) => ({
  checktable: 1,
  invoiceId: proformaId,
  ...picked(bill, [...shared, 'trans_type', 'gstPriceMode']),
  ...picked(bill.totals, ['discount', 'discountReason', 'spec_note']),
  items: bill.items.map((item: InvoiceLine) => picked(item, [...line, 'ledg_stat'])),
})
