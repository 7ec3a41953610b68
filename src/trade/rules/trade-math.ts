// The figures of a trade line and of a whole bill, order or return. Amounts are rupees, rates are percent.
import { rupeesInWords } from '../../toolkit/rules/amount-words.ts'
import { roundHalfUp, roundMoney, roundToRupee, rupeeHalfUp } from '../../toolkit/rules/inr.ts'

/** The fields of a line from which its taxes and amounts are worked out. */
export interface PricedLine {
  qty: number
  /** As typed: with GST on a bill whose prices include it, without GST on the others. */
  prod_price: number
  /** Of the whole line, in rupees. */
  productDiscount: number
  cgst: number
  sgst: number
  groupDiscount?: number
}

export interface LineFigures {
  /** The unit price without GST, for display; never rounded. */
  exclusivePrice: number
  /** Taxable. */
  amount: number
  cgstAmount: number
  sgstAmount: number
  totalAmount: number
}

/** Returns a figure less the GST that it contains. `rate`: the whole GST rate, in percent. */
export const withoutGst = (figure: number, rate: number) => (rate > 0 ? (figure * 100) / (100 + rate) : figure)

/**
 * Returns `price` with GST if `to` is `inclusive`, else without. The result isn't rounded. `from`: whether the price contains GST now. `rate`: the whole GST
 * rate, in percent. If the seller charges no GST (`untaxed`), the price stays as it is.
 */
export function convertPrice(price: number, from: { inclusive: boolean }, to: { inclusive: boolean; untaxed?: boolean }, rate: number) {
  if (from.inclusive === to.inclusive || to.untaxed || !(rate > 0)) return price
  return to.inclusive ? (price * (100 + rate)) / 100 : withoutGst(price, rate)
}

/** The whole GST rate of a line, in percent. */
export const lineRate = ({ cgst, sgst }: Pick<PricedLine, 'cgst' | 'sgst'>) => (cgst || 0) + (sgst || 0)

const slabs = [0, 0.1, 0.25, 1, 1.5, 3, 5, 6, 7.5, 12, 18, 28, 40]
/** Returns the GST rate that is nearest to the taxes of a saved line whose own rate isn't known. */
export function rateByTaxes({ tot_price, tot_cgst, tot_sgst }: { tot_price: number; tot_cgst: number; tot_sgst: number }) {
  if (tot_price <= 0) return 0
  const rate = (100 * (tot_cgst + tot_sgst)) / tot_price
  return slabs.reduce((nearest, slab) => (Math.abs(slab - rate) < Math.abs(nearest - rate) - 1e-9 ? slab : nearest))
}

/** Rounds an amount to paise: `roundMoney`, or `roundHalfUp`. */
export type Round = (amount: number) => number

/** Returns what is left of price and quantity after the line's discount, with GST where the price contains it. */
const netOf = ({ qty, prod_price, productDiscount }: PricedLine, round: Round) =>
  Math.max(roundMoney(round((qty || 0) * (prod_price || 0)) - (productDiscount || 0)), 0)

/**
 * Returns a line's taxable amount, its taxes and their sum. `inclusive`: the line's price contains GST. `taxed` false: the seller charges no GST, so all taxes
 * are 0.
 */
export function lineFigures(line: PricedLine, inclusive: boolean, taxed = true, round: Round = roundMoney): LineFigures {
  const { cgst, sgst } = taxed ? line : { cgst: 0, sgst: 0 }
  const rate = lineRate({ cgst, sgst })
  const net = netOf(line, round)
  const amount = inclusive ? round(withoutGst(net, rate)) : net
  const cgstAmount = round((amount * (cgst || 0)) / 100)
  const sgstAmount = round((amount * (sgst || 0)) / 100)
  const price = line.prod_price || 0
  // Only purchases round half a paisa up. On sales, add-ons expect the price less GST, whether it contains GST or not.
  const isPlainCost = !inclusive && round === roundHalfUp
  return {
    exclusivePrice: isPlainCost ? price : withoutGst(price, rate),
    amount,
    cgstAmount,
    sgstAmount,
    totalAmount: roundMoney(amount + cgstAmount + sgstAmount),
  }
}

/** Returns what the customer pays for the line, with GST. Where prices include GST (`inclusive`), that is exactly what was typed, less the discount. */
export const inclusiveFigure = (line: PricedLine & { amount: number }, inclusive: boolean, taxed: boolean, round: Round = roundMoney) =>
  inclusive ? netOf(line, round) : round(line.amount + (line.amount * (taxed ? lineRate(line) : 0)) / 100)

export interface BillTotals {
  /** Group discounts and the overall discount together; on orders also what the lines have. */
  discount: number
  /** Taxable. */
  subtotal: number
  cgst: number
  sgst: number
  /** The sum of both halves: the IGST of a bill between states. */
  tax: number
  grandTotal: number
  /** In whole rupees: what is paid. */
  rounded: number
  roundOff: number
}

/**
 * Returns the totals of a bill. GST is worked out on the taxable sum of each rate, and may differ by a paisa from the lines' taxes. `overallDiscount` comes off
 * after GST. `igst`: GST is one tax; its halves may differ by a paisa. `ordered`: the bill is an order, whose `discount` includes that of the lines. `bought`:
 * the bill is a supplier's, on which half a paisa goes up, and the total to the nearest rupee. On others the total is rounded to paise first. On the company's
 * own bills `tax` is the sum of the rounded halves, as they are booked; elsewhere it is rounded as a whole, and adds up to the total.
 */
export function billTotals(
  lines: readonly (PricedLine & { amount: number })[],
  { taxed, overallDiscount, ordered, igst, bought }: { taxed: boolean; overallDiscount: number; ordered?: boolean; igst?: boolean; bought?: boolean },
): BillTotals {
  const groups = new Map<string, { cgst: number; sgst: number; amount: number; discount: number }>()
  for (const line of lines) {
    const key = rateGroup(line)
    const group = groups.get(key) ?? { cgst: line.cgst || 0, sgst: line.sgst || 0, amount: 0, discount: 0 }
    group.amount += line.amount
    group.discount = line.groupDiscount || group.discount
    groups.set(key, group)
  }
  const onLines = ordered ? lines.reduce((sum, { productDiscount }) => sum + (productDiscount || 0), 0) : 0
  const sum = { discount: overallDiscount + onLines, subtotal: 0, cgst: 0, sgst: 0 }
  for (const { cgst, sgst, amount, discount } of groups.values()) {
    const given = Math.min(discount, amount)
    sum.discount += given
    sum.subtotal += amount - given
    if (!taxed) continue
    sum.cgst += ((amount - given) * cgst) / 100
    sum.sgst += ((amount - given) * sgst) / 100
  }
  const grandTotal = sum.subtotal + sum.cgst + sum.sgst - overallDiscount
  const rounded = bought ? rupeeHalfUp(grandTotal) : roundToRupee(grandTotal)
  const round = bought ? roundHalfUp : roundMoney
  const [cgst, half] = [round(sum.cgst), round(sum.sgst)]
  const tax = ordered || bought ? round(sum.cgst + sum.sgst) : roundMoney(cgst + half)
  const sgst = igst ? roundMoney(tax - cgst) : half
  const total = bought ? round(grandTotal) : grandTotal // 218.005 reads 218.01, as taxable amount and tax add up to
  return { ...sum, cgst, sgst, tax, grandTotal: total, rounded, roundOff: rounded - total }
}

/** Returns the CGST and SGST rates of a line as a text, "9_9", by which lines are grouped. */
export const rateGroup = ({ cgst, sgst }: Pick<PricedLine, 'cgst' | 'sgst'>) => `${cgst || 0}_${sgst || 0}`

export const totalInWords = ({ rounded }: Pick<BillTotals, 'rounded'>) => `Total Amount in Words: ${rupeesInWords(rounded)} Only`
