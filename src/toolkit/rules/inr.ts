// Rupees: rounded, compared and written the way the shop and the books do.

/** Stored amounts may come as text, or be missing. */
type Amount = number | string | null | undefined

/** "1234567" → "12,34,567": the last three digits, then pairs. */
export function groupDigits(digits: string) {
  const head = digits.length - 3
  return head < 1 ? digits : `${digits.slice(0, head).replace(/\B(?=(\d\d)+$)/g, ',')},${digits.slice(head)}`
}

/** A number's digits, never as "1e-7": what is left of a balance after subtracting is often that small. */
export function plainNumber(value: number) {
  const [, sign, whole, decimals = '', power] = /^(-?)(\d+)\.?(\d*)e(.+)$/.exec(String(value)) ?? []
  if (!whole) return String(value)
  const point = Number(power) + 1
  return point > 0 ? sign + (whole + decimals).padEnd(point, '0') : `${sign}0.${'0'.repeat(-point)}${whole}${decimals}`
}

/** Groups whatever digits a text or number has and keeps its decimals: "₹ 1500" → "1,500", -1234.5 → "-1,234.5". */
export function grouped(value: Amount) {
  const text = (typeof value === 'number' ? plainNumber(value) : (value ?? '')).replace(/[^\d.-]/g, '')
  if (text === '') return ''
  const [whole, ...decimals] = text.replaceAll('-', '').split('.')
  return `${text.startsWith('-') ? '-' : ''}${groupDigits(whole!)}${decimals.length > 0 ? `.${decimals.join('')}` : ''}`
}

/** Rounded to paise, in rupees. Every stored figure is rounded this way. */
export function toPaise(amount: number) {
  const paise = Math.round(amount * 100)
  // Most are whole paise, but for what sums have left over: only the others need their exact digits, which take ten times as long.
  const isWhole = Math.abs(amount * 100 - paise) < 1e-4 && Math.abs(paise) < 1e11
  return (isWhole ? paise / 100 : Number(amount.toFixed(2))) + 0 // + 0 makes -0 a plain 0
}

/** Quantities are kept to a thousandth: sums of them leave more digits over. */
export const toThousandths = (quantity: number) => Number(quantity.toFixed(3))

/** Whether a quantity, a price or a discount can be booked: not below 0, and not so large that sums of it lose their paise. */
export const isBookable = (figure: number) => figure >= 0 && figure < 1e10

/** Rounded to the rupee as a bill total is: to paise first, so that a half rupee which the sums left a hair below .50 still goes up. */
export const toRupee = (amount: number) => Math.round(toPaise(amount)) + 0

/** "1,75,300.00"; a missing amount is 0. */
export function money(amount: Amount) {
  const text = toPaise(Number(amount) || 0).toFixed(2)
  return text.length > 6 ? grouped(text) : text // "999.99" has nothing to group
}

/** What amounts come to. */
export const sumOf = (amounts: readonly number[]) => toPaise(amounts.reduce((sum, amount) => sum + amount, 0))

/**
 * By how much the first amount is above the second: 0 when they are the same money, whatever the sums behind them left over. The difference is rounded:
 * two amounts that are rounded each for itself can fall a paisa apart.
 */
export const compareMoney = (one: number, other: number) => toPaise(one - other)
/** Two wages that were worked out, of which one may have been typed without its paise. */
export const isSameRupee = (one: number, other: number) => Math.abs(toPaise(one - other)) < 1

// ---- amounts in a text: a name for each way to write them

/** "₹1,750.00" */
export const rupees = (amount: Amount) => `₹${money(amount)}`
/** "₹ 1,750.00" */
export const spacedRupees = (amount: Amount) => `₹ ${money(amount)}`
/** "₹1,750", "₹1,750.50": whole rupees need no paise. */
export const trimmedRupees = (amount: Amount) => rupees(amount).replace(/\.00$/, '')
/** "₹1,750", rounded */
export const wholeRupees = (amount: Amount) => `₹${grouped(Math.round(Number(amount) || 0))}`
/** "₹ 1,750", rounded */
export const spacedWholeRupees = (amount: Amount) => `₹ ${grouped(Math.round(Number(amount) || 0))}`

/** From where an amount is written in a larger unit: what rounds up to one is one. */
const units: [from: number, size: number, unit: string][] = [
  [9_995_000, 10_000_000, 'Cr'],
  [99_950, 100_000, 'L'],
  [999.5, 1000, 'K'],
]

/** "1.5L", "12.0K", "950": on charts and tiles. `none` stands for 0. */
export function shortAmount(value: number, none = ''): string {
  const amount = Math.abs(value)
  if (!amount) return none
  const [, size, unit] = units.find(([from]) => amount >= from) ?? []
  return `${value < 0 ? '-' : ''}${size ? (amount / size).toFixed(1) + unit : Number(amount.toFixed(2))}`
}
