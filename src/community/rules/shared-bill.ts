// A bill as it travels from one company to another, and what the receiving side reads out of it.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { money, toPaise, toRupee } from '../../toolkit/rules/inr.ts'

export interface SharedBillLine {
  /** As the seller calls the product. */
  name: string
  hsn?: string
  qty: number
  rate: number
  /** Before GST. */
  amount: number
  /** The whole GST rate. */
  tax_percent: number
  /** In rupees, which is exact, and rounded in percent. */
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

/** A bill that was sent always becomes the other side's: a sale its purchase, a purchase its sale. */
export type Direction = 'sales_to_purchase' | 'purchase_to_sales'

/** What others send may lack anything, or have texts for numbers. */
const amount = (given: unknown) => (Number.isFinite(Number(given)) ? Number(given) : 0)
export const text = (given: unknown) => (typeof given === 'string' || typeof given === 'number' ? String(given).trim() : '')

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
/** Its seller has taken it back: as it is now, it has no lines and comes to nothing. */
export const isWithdrawn = ({ payload, grand_total, has_update, update_payload, update_grand_total }: Versions) =>
  has_update ? isEmpty(update_payload, update_grand_total) : isEmpty(payload, grand_total)

export const splitOf = (payload: SharedBillPayload | null | undefined): SharedSplit | undefined => {
  const { payment } = payload ?? {}
  return payment && typeof payment === 'object' ? { cash: amount(payment.cash), bank: amount(payment.bank), credit: amount(payment.credit) } : undefined
}

export const discountOf = ({ qty, rate, discount_amount = 0, discount_percent = 0 }: SharedBillLine) =>
  discount_amount > 0 ? toPaise(discount_amount) : toPaise((toPaise(qty * rate) * discount_percent) / 100)

const netOf = (line: SharedBillLine) => toPaise(Math.max(toPaise(line.qty * line.rate) - discountOf(line), 0))
const withTax = ({ amount, tax_percent }: SharedBillLine) => toPaise(amount + (amount * tax_percent) / 100)

/** Whether its rates hold GST. That isn't said anywhere, but the lines tell: what is left after the discount is either their amount, or that with its GST. */
export function holdsGst(lines: readonly SharedBillLine[]) {
  const off = (of: (line: SharedBillLine) => number) => lines.reduce((sum, line) => sum + Math.abs(netOf(line) - of(line)), 0)
  return off(withTax) < off(({ amount }) => amount)
}

/** What the bill gives beyond its lines. Some versions counted the lines' own discounts too: the total tells. */
export function billDiscount(payload: SharedBillPayload | null | undefined, lines: readonly SharedBillLine[], total: number) {
  const given = amount(payload?.totals?.discount)
  const onLines = lines.reduce((sum, line) => sum + discountOf(line), 0)
  const whole = lines.reduce((sum, line) => sum + withTax(line), 0)
  const fits = (discount: number) => discount >= 0 && Math.abs(toRupee(whole - discount) - total) < 1
  return [given, toPaise(given - onLines), 0].find(fits) ?? given
}

/** As the card of a bill adds up: by its lines alone. */
export function cardTotals(lines: readonly SharedBillLine[]) {
  const subtotal = lines.reduce((sum, line) => sum + line.amount, 0)
  const tax = lines.reduce((sum, line) => sum + (line.amount * line.tax_percent) / 100, 0)
  const half = subtotal > 0 ? toPaise((tax / subtotal / 2) * 100) : 0
  return { subtotal, tax, half: `${Number.isInteger(half) ? half : half.toFixed(1)}%` }
}

/** "-" where no line has one. */
export const discountShown = ({ discount_percent = 0, discount_amount = 0 }: SharedBillLine) =>
  discount_percent > 0 ? `${discount_percent.toFixed(1)}%` : discount_amount > 0 ? money(discount_amount) : '-'
