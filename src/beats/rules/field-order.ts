// An order that is taken in a shop: its products, the request that saves it, and the note about its prices.
import type { Product } from '../../masters/operations.ts'
import type { BillState } from '../../trade/rules/bill-state.ts'
import type { BeatProduct, DayMeta, FieldOrder } from '../operations.ts'

export interface FieldOrderState {
  visitId: number
  /** True when the salesman has agreed to order more than there is in stock. */
  maybeShort: boolean
}

/** Turns a product that the salesman has found into a product for a bill. `rate` becomes its selling price. CGST and SGST are half of `tax` each. */
export const productOf = ({ rate, mrp, tax, stock, cp, ledg_stat = 0, ...known }: BeatProduct): Product => ({
  uom_id: 0,
  tax_id: 0,
  prod_cat: 0,
  sales_uom_id: 0,
  batch_id: null,
  ...known,
  ledg_stat,
  prod_price: rate ?? 0,
  mrp: mrp ?? 0,
  cp: cp ?? 0,
  cgst: tax / 2,
  sgst: tax / 2,
  available_stock: stock ?? 0,
})

/** Returns the request that saves the order of a visit. */
export const fieldOrderRecord = ({ visitId, party, maybeShort, note, lines }: BillState & FieldOrderState): FieldOrder => ({
  visit_id: visitId,
  cus_name: party?.cus_name,
  items: lines.map(({ id, qty, free_qty, prod_price, mrp, discPercentage, productDiscount }) => ({
    prod_id: id,
    qty,
    free_qty,
    rate: prod_price,
    mrp,
    disc_per: discPercentage,
    disc_amt: productDiscount,
  })),
  spec_note: note,
  confirm_short: maybeShort,
})

/** Returns the sentence that tells the salesman whether an order's prices include GST. */
export const priceNote = ({ gst_ok, price_incl, mrp_pricing }: DayMeta['org_cfg']) =>
  !gst_ok
    ? "GST is not charged on this organisation's orders."
    : !price_incl
      ? 'Prices are before GST — GST is added on top.'
      : mrp_pricing
        ? 'Prices include GST · MRP pricing (discount by customer type).'
        : 'Prices include GST.'
