// A bill as it travels from one company to another, and what the receiving side reads out of it.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { money, roundMoney, roundToRupee } from '../../toolkit/rules/inr.ts'

export interface SharedBillLine {
  /** As the seller calls the product. */
  name: string
  hsn?: string
  qty: number
  rate: number
  /** Before GST. */
  amount: number
  /** CGST and SGST together. */
  tax_percent: number
  /** The discount in rupees, which is exact. In percent it is rounded. */
  discount_amount?: number
  discount_percent?: number
}

/** How the seller was paid. */
export interface SharedSplit {
  cash: number
  bank: number
  credit: number
}

export interface SharedBillPayload {
  items?: SharedBillLine[]
  totals?: { discount?: number; subtotal?: number; cgst?: number; sgst?: number; grandTotal?: number } | null
  note?: string
  from_org?: { name?: string; gstin?: string }
  payment?: SharedSplit
  source_inv_no?: string
  txn_date?: Day | null
}

/** A bill as it was accepted, and as its seller has changed it since. */
export interface Versions {
  payload: SharedBillPayload | null
  grand_total: number
  has_update: boolean
  update_payload: SharedBillPayload | null
  update_grand_total: number | null
}

/** What a bill is for its sender, and becomes for its receiver. */
export type Direction = 'sales_to_purchase' | 'purchase_to_sales'

/** Returns what the user calls the entry that he makes of a partner's bill. */
export const entryName = ({ buys }: { buys?: true }) => (buys ? 'Purchase entry' : 'Sales entry')

/** Reads a number that another company has sent: it may be missing, or a text. */
const amount = (given: unknown) => (Number.isFinite(Number(given)) ? Number(given) : 0)
/** Reads a text that another company has sent. '' when it is missing. */
export const text = (given: unknown) => (typeof given === 'string' || typeof given === 'number' ? String(given).trim() : '')

/** Returns the lines of a bill that another company has sent. Missing texts are empty, missing numbers 0. */
export const linesOf = (payload: SharedBillPayload | null | undefined): SharedBillLine[] =>
  (Array.isArray(payload?.items) ? payload.items : []).map(line => ({
    name: text(line?.name),
    hsn: text(line?.hsn),
    qty: amount(line?.qty),
    rate: amount(line?.rate),
    amount: amount(line?.amount),
    tax_percent: amount(line?.tax_percent),
    discount_amount: amount(line?.discount_amount),
    discount_percent: amount(line?.discount_percent),
  }))

const isEmpty = (payload: SharedBillPayload | null | undefined, total: unknown) => linesOf(payload).length === 0 && amount(total) === 0
/** True when the seller has withdrawn the bill: its latest version has no lines and comes to 0. */
export const isWithdrawn = ({ payload, grand_total, has_update, update_payload, update_grand_total }: Versions) =>
  has_update ? isEmpty(update_payload, update_grand_total) : isEmpty(payload, grand_total)

/** Returns how the seller was paid: in cash, by bank and on credit. Undefined when the bill doesn't say. */
export const splitOf = (payload: SharedBillPayload | null | undefined): SharedSplit | undefined => {
  const { payment } = payload ?? {}
  return payment && typeof payment === 'object' ? { cash: amount(payment.cash), bank: amount(payment.bank), credit: amount(payment.credit) } : undefined
}

/** The line's discount in rupees. */
export const discountOf = ({ qty, rate, discount_amount = 0, discount_percent = 0 }: SharedBillLine) =>
  discount_amount > 0 ? roundMoney(discount_amount) : roundMoney((roundMoney(qty * rate) * discount_percent) / 100)

const netOf = (line: SharedBillLine) => roundMoney(Math.max(roundMoney(line.qty * line.rate) - discountOf(line), 0))
const withTax = ({ amount, tax_percent }: SharedBillLine) => roundMoney(amount + (amount * tax_percent) / 100)

/** Returns whether the rates of a bill's lines include GST. */
export function holdsGst(lines: readonly SharedBillLine[]) {
  const off = (of: (line: SharedBillLine) => number) => lines.reduce((sum, line) => sum + Math.abs(netOf(line) - of(line)), 0)
  return off(withTax) < off(({ amount }) => amount)
}

/** Returns the discount on the whole bill in rupees, without the discounts of its lines. `total`: what the bill comes to. */
export function billDiscount(payload: SharedBillPayload | null | undefined, lines: readonly SharedBillLine[], total: number) {
  const given = amount(payload?.totals?.discount)
  const onLines = lines.reduce((sum, line) => sum + discountOf(line), 0)
  const whole = lines.reduce((sum, line) => sum + withTax(line), 0)
  const fits = (discount: number) => discount >= 0 && Math.abs(roundToRupee(whole - discount) - total) < 1
  return [given, roundMoney(given - onLines), 0].find(fits) ?? given
}

/** "5.8%" for 5.75: `toFixed` alone makes 1.9 of 1.95. */
const inPercent = (rate: number) => `${(Math.round(rate * 10) / 10).toFixed(1)}%`

/**
 * Returns the sums for a bill's card: `subtotal` without GST, and the GST (`tax`). `half`: half the GST rate as a text, such as "9%", for CGST and for SGST.
 * Lines with several rates give the average.
 */
export function cardTotals(lines: readonly SharedBillLine[]) {
  const subtotal = lines.reduce((sum, line) => sum + line.amount, 0)
  const tax = lines.reduce((sum, line) => sum + (line.amount * line.tax_percent) / 100, 0)
  const half = subtotal > 0 ? roundMoney((tax / subtotal / 2) * 100) : 0
  return { subtotal, tax, half: Number.isInteger(half) ? `${half}%` : inPercent(half) }
}

/** A line's discount on the card: "5.0%", else rupees, else "-". */
export const discountShown = ({ discount_percent = 0, discount_amount = 0 }: SharedBillLine) =>
  discount_percent > 0 ? inPercent(discount_percent) : discount_amount > 0 ? money(discount_amount) : '-'
