// An order that is taken in a shop: its products, the request that saves it, and the note about its prices.
import type { Product } from '../../masters/operations.ts'
import type { BillState } from '../../trade/rules/bill-state.ts'
import type { BeatProduct, DayMeta, FieldOrder } from '../operations.ts'

export interface FieldOrderState {
  visitId: number
  /** True when the salesman has agreed to order more than there is in stock. */
  maybeShort: boolean
}

const figure = (value: unknown) => Number(value) || 0

/**
 * Turns a product that the salesman has found into a product for a bill. `rate` becomes its selling price. CGST and SGST are half of `tax` each. Figures that
 * the server doesn't know, or that are no numbers, count as 0.
 */
export const productOf = ({ rate, mrp, tax, stock, cp, ledg_stat = 0, ...known }: BeatProduct): Product => ({
  uom_id: 0,
  tax_id: 0,
  prod_cat: 0,
  sales_uom_id: 0,
  batch_id: null,
  ...known,
  loose_count: figure(known.loose_count),
  ret_sel_price: figure(known.ret_sel_price),
  dis_sel_price: figure(known.dis_sel_price),
  wh_sel_price: figure(known.wh_sel_price),
  disc_ret: figure(known.disc_ret),
  disc_dis: figure(known.disc_dis),
  disc_wh: figure(known.disc_wh),
  ledg_stat,
  prod_price: figure(rate),
  mrp: figure(mrp),
  cp: figure(cp),
  cgst: figure(tax) / 2,
  sgst: figure(tax) / 2,
  available_stock: figure(stock),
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
