// The figures of a trade line and of a whole bill, order or return. Amounts are rupees, rates are percent.
import { amountWords } from '../../toolkit/rules/amount-words.ts'
import { toPaise, toRupee } from '../../toolkit/rules/inr.ts'

/** What a line's figures are worked out from. */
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

/** The taxable part of a figure that contains GST. */
export const withoutGst = (figure: number, rate: number) => (rate > 0 ? (figure * 100) / (100 + rate) : figure)

/** A price that was said with GST in it, or without, as a document reads it. */
export function asRead(price: number, said: { inclusive: boolean }, { inclusive, untaxed = false }: { inclusive: boolean; untaxed?: boolean }, rate: number) {
  if (said.inclusive === inclusive || untaxed || !(rate > 0)) return price
  return inclusive ? (price * (100 + rate)) / 100 : withoutGst(price, rate)
}

export const lineRate = ({ cgst, sgst }: Pick<PricedLine, 'cgst' | 'sgst'>) => (cgst || 0) + (sgst || 0)

/** The discount comes off before any GST is backed out. */
const netOf = ({ qty, prod_price, productDiscount }: PricedLine) => Math.max(toPaise((qty || 0) * (prod_price || 0)) - (productDiscount || 0), 0)

/** `taxed`: the seller charges GST. Else the line keeps its rates, but holds no tax. */
export function lineFigures(line: PricedLine, inclusive: boolean, taxed = true): LineFigures {
  const { cgst, sgst } = taxed ? line : { cgst: 0, sgst: 0 }
  const rate = lineRate({ cgst, sgst })
  const net = netOf(line)
  const amount = inclusive ? toPaise(withoutGst(net, rate)) : net
  const cgstAmount = toPaise((amount * (cgst || 0)) / 100)
  const sgstAmount = toPaise((amount * (sgst || 0)) / 100)
  return { exclusivePrice: withoutGst(line.prod_price || 0, rate), amount, cgstAmount, sgstAmount, totalAmount: toPaise(amount + cgstAmount + sgstAmount) }
}

/** What the customer pays for the line; on an inclusive bill exactly what was typed, so it never drifts by a paisa. */
export const inclusiveFigure = (line: PricedLine & { amount: number }, inclusive: boolean, taxed: boolean) =>
  inclusive ? netOf(line) : toPaise(line.amount + (line.amount * (taxed ? lineRate(line) : 0)) / 100)

export interface BillTotals {
  /** Group discounts and the overall discount together; on orders also what the lines have. */
  discount: number
  /** Taxable. */
  subtotal: number
  cgst: number
  sgst: number
  /** Of both halves as they are kept, in paise: the IGST of a bill between states. */
  tax: number
  grandTotal: number
  /** In whole rupees: what is paid. */
  rounded: number
  roundOff: number
}

/** Tax is taken on each rate group's taxable total, so it may differ by a paisa from the sum of the lines' taxes. The overall discount comes off after tax. */
export function billTotals(
  lines: readonly (PricedLine & { amount: number })[],
  { taxed, overallDiscount, showsLines = false }: { taxed: boolean; overallDiscount: number; showsLines?: boolean },
): BillTotals {
  const groups = new Map<string, { cgst: number; sgst: number; amount: number; discount: number }>()
  for (const line of lines) {
    const key = rateGroup(line)
    const group = groups.get(key) ?? { cgst: line.cgst || 0, sgst: line.sgst || 0, amount: 0, discount: 0 }
    group.amount += line.amount
    group.discount = line.groupDiscount || group.discount
    groups.set(key, group)
  }
  const onLines = showsLines ? lines.reduce((sum, { productDiscount }) => sum + productDiscount, 0) : 0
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
  const rounded = toRupee(grandTotal)
  return { ...sum, tax: toPaise(toPaise(sum.cgst) + toPaise(sum.sgst)), grandTotal, rounded, roundOff: rounded - grandTotal }
}

/** Names the pair of rates that a line is taxed with: "9_9". */
export const rateGroup = ({ cgst, sgst }: Pick<PricedLine, 'cgst' | 'sgst'>) => `${cgst || 0}_${sgst || 0}`

export const totalInWords = ({ rounded }: Pick<BillTotals, 'rounded'>) => `Total Amount in Words: ${amountWords(rounded)} Only`
