// The rows on the card of a line's product, in their order. What the line doesn't know is left out.
import { isService } from '../../masters/rules/product.ts'
import { formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import type { BillingItem } from './line.ts'

const isThere = (value: unknown) => value !== undefined && value !== null && value !== ''
const rupees = (value: unknown) => (Number.isNaN(Number(value)) ? undefined : `₹${Number(value).toFixed(2)}`)
const price = (value: unknown) => (isThere(value) ? rupees(value) : undefined)

/** Returns the rows for the card of a line's product, from brand to barcode. Unknown details are left out. */
export function productDetails(line: Partial<BillingItem>): [label: string, value: string][] {
  const rate = Number(line.cgst || 0) + Number(line.sgst || 0) // add-ons may give texts
  const goods: Partial<BillingItem> = line.block_id ? {} : line // a fixed asset has no MRP, and no prices for retailers and others
  const all: [string, unknown][] = [
    ['Brand', line.brand_name],
    ['Category', line.category],
    ['Model', line.model_name],
    ['Variant', line.variant],
    ['HSN', line.hsn_code],
    ['UOM', line.sales_uom_name || line.uom],
    ['GST', rate > 0 ? `${rate.toFixed(2)}%` : ''],
    ['MRP', 'mrp' in goods ? rupees(goods.mrp) : ''],
    ['Price', 'prod_price' in line ? rupees(line.prod_price) : ''],
    ['Cost Price', price(line.cp)],
    ['Retail Price', price(goods.ret_sel_price)],
    ['Wholesale Price', price(goods.wh_sel_price)],
    ['Distributor Price', price(goods.dis_sel_price)],
    ['Stock', isService({ ledg_stat: Number(line.ledg_stat) }) ? '' : line.available_stock],
    ['Batch No', line.batch_no],
    ['Expiry', line.expire && (formatDisplayDate(line.expire) || line.expire)],
    ['Barcode', line.barcode],
  ]
  return all.flatMap(([label, value]) => (isThere(value) ? [[label, String(value)] as [string, string]] : []))
}
