// What the three types of customers pay. The MRP contains GST; a discount is taken off its taxable part.

/** By `cus_pr_type`: retailer, distributor, wholesaler. */
export const typeFields = [
  { discount: 'disc_ret', price: 'ret_sel_price' },
  { discount: 'disc_dis', price: 'dis_sel_price' },
  { discount: 'disc_wh', price: 'wh_sel_price' },
] as const

/** Without a tax there are no prices yet; a tax of 0 % is one. */
export type Rate = number | undefined

const taxable = (mrp: number, rate: number) => (mrp * 100) / (100 + rate)

export function priceAfter(discount: number, mrp: number, rate: Rate) {
  if (!mrp || rate === undefined) return
  const full = taxable(mrp, rate)
  const discounted = full - (full * discount) / 100
  return discounted + (discounted * rate) / 100
}

/** Between 0 and 100. A text with six decimals: two would bring a typed price back a paisa off. */
export function discountFor(price: number, mrp: number, rate: Rate) {
  if (!mrp || !price || rate === undefined) return
  const full = taxable(mrp, rate)
  const discount = ((full - price / (1 + rate / 100)) / full) * 100
  return Math.min(Math.max(discount, 0), 100).toFixed(6)
}
