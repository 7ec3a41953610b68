// Works out what the three types of customers pay. The MRP includes GST; a discount is taken off the part without GST.

/** The fields of each customer type, in the order of `cus_pr_type`: retailer, distributor, wholesaler. */
export const typeFields = [
  { discount: 'disc_ret', price: 'ret_sel_price' },
  { discount: 'disc_dis', price: 'dis_sel_price' },
  { discount: 'disc_wh', price: 'wh_sel_price' },
] as const

/** The GST rate in %; undefined while no tax is chosen. */
export type Rate = number | undefined

const taxable = (mrp: number, rate: number) => (mrp * 100) / (100 + rate)

/** Returns the price with GST after a discount in % off the MRP. The price isn't rounded. Undefined without an MRP or a tax. */
export function priceAfter(discount: number, mrp: number, rate: Rate) {
  if (!mrp || rate === undefined) return
  const full = taxable(mrp, rate)
  const discounted = full - (full * discount) / 100
  return discounted + (discounted * rate) / 100
}

/**
 * Returns the discount in % that brings the MRP down to `price`, as a text with six decimals. Both prices contain GST. Undefined without a price, an MRP or a
 * tax.
 */
export function discountFor(price: number, mrp: number, rate: Rate) {
  if (!mrp || !price || rate === undefined) return
  const full = taxable(mrp, rate)
  const discount = ((full - price / (1 + rate / 100)) / full) * 100
  return Math.min(Math.max(discount, 0), 100).toFixed(6)
}
