// A saved warranty return, as the page opens it again and as it is printed.
import type { WarrantyPaper } from '../../print/rules/service-slip.ts'
import type { SavedReturn, SavedWarrantyReturn } from '../operations.ts'

/**
 * Returns a saved warranty return in the form of a return with a refund. It has a header for each purchase, and a number such as "WR No 12". Null when there is
 * none.
 */
export function asReturn(saved: SavedWarrantyReturn | null): SavedReturn | null {
  if (!saved?.mas) return null
  const { mas, items } = saved
  const bills = mas.inv_id.split(',').map(Number)
  const header = { ...mas, salesrt_date: mas.waranty_date, purchase_return_inv_num: `WR No ${mas.id}` }
  return {
    mas: bills.map(inv_id => ({ ...header, inv_id })),
    sub: items.map(item => ({ ...item, inv_id: item.invoice_id ?? bills[0]! })),
  }
}

/** Returns what is printed of a saved warranty return. */
export const warrantyPaper = ({ mas, customer, items }: SavedWarrantyReturn): WarrantyPaper => ({
  wr_no: mas.id,
  invoiceNo: mas.inv_num,
  invoiceDate: mas.waranty_date,
  // some servers have forgotten the supplier
  customer: { cus_name: customer?.cus_name ?? '', gst_num: customer?.gst_num ?? '', tax_type: customer?.tax_type ?? 0 },
  items: items.map(({ brand_name, model_name, prod_name, variant, barcode, qty, price, tot_price: amount }, place) => ({
    sno: place + 1,
    brand_name,
    model_name,
    prod_name,
    variant,
    barcode,
    qty,
    price,
    amount,
  })),
  totals: { subtotal: mas.tot_amt, cgst: mas.tot_cgst, sgst: mas.tot_sgst, grandTotal: mas.grand_tot_amt, narration: mas.narations },
})
