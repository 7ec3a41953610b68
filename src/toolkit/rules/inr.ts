// Rupees: rounded, compared and written the way the shop and the books do.

/** Stored amounts may come as text, or be missing. */
type Amount = number | string | null | undefined

/** Puts commas into digits the Indian way: "1234567" → "12,34,567". */
export function groupDigits(digits: string) {
  const head = digits.length - 3
  return head < 1 ? digits : `${digits.slice(0, head).replace(/\B(?=(\d\d)+$)/g, ',')},${digits.slice(head)}`
}

/** Writes a number with all its digits: 1e-7 → "0.0000001". */
export function plainNumber(value: number) {
  const [, sign, whole, decimals = '', power] = /^(-?)(\d+)\.?(\d*)e(.+)$/.exec(String(value)) ?? []
  if (!whole) return String(value)
  const point = Number(power) + 1
  return point > 0 ? sign + (whole + decimals).padEnd(point, '0') : `${sign}0.${'0'.repeat(-point)}${whole}${decimals}`
}

/** Groups the digits of a text or number the Indian way: "₹ 150000" → "1,50,000", -1234.5 → "-1,234.5". Empty when there are no digits. */
export function grouped(value: Amount) {
  const text = (typeof value === 'number' ? plainNumber(value) : String(value ?? '')).replace(/[^\d.-]/g, '')
  if (text === '') return ''
  const [whole, ...decimals] = text.replaceAll('-', '').split('.')
  return `${text.startsWith('-') ? '-' : ''}${groupDigits(whole!)}${decimals.length > 0 ? `.${decimals.join('')}` : ''}`
}

/** Rounds an amount to two decimals, as stored amounts are: 12.3456 → 12.35. */
export function roundMoney(amount: number) {
  const paise = Math.round(amount * 100)
  // Most are whole paise, but for what sums have left over: only the others need their exact digits, which take ten times as long.
  const isWhole = Math.abs(amount * 100 - paise) < 1e-4 && Math.abs(paise) < 1e11
  return (isWhole ? paise / 100 : Number(amount.toFixed(2))) + 0 // + 0 makes -0 a plain 0
}

/** Rounds like `roundMoney`, but always takes half a paisa up: 2.5% of 51 is 1.275, which the computer holds as 1.27499…, and becomes 1.28. */
export const roundHalfUp = (amount: number) => roundMoney(amount + 1e-8)
/** Rounds to whole rupees, half a rupee up: 93.50 → 94, 93.4976 → 93. */
export const rupeeHalfUp = (amount: number) => Math.round(amount + 1e-8) + 0

/** Removes the digits that sums leave over (0.1 + 0.2 → 0.3), and no others: some servers send parts of a paisa, and quantities with four decimals. */
export const exactSum = (sum: number) => Number(sum.toFixed(6)) + 0

/** Rounds a quantity to three decimals, as it is stored: sums of quantities leave more digits over. */
export const roundQuantity = (quantity: number) => Number(quantity.toFixed(3))

/** True when a quantity, price or discount can be booked: it isn't below 0, nor so large that sums of it lose their paise. */
export const isBookable = (figure: number) => figure >= 0 && figure < 1e10

/** Rounds to whole rupees, as bill totals are rounded: first to paise, so that a half rupee still goes up when the sums left it a hair below .50. */
export const roundToRupee = (amount: number) => Math.round(roundMoney(amount)) + 0

/** Writes an amount with two decimals: "1,75,300.00". A missing amount gives "0.00". */
export function money(amount: Amount) {
  const text = roundMoney(Number(amount) || 0).toFixed(2)
  return text.length > 6 ? grouped(text) : text // "999.99" has nothing to group
}

/** Writes an amount as `money` does, but keeps its third decimal if it has one: "1,234.567". */
export function exactMoney(amount: number) {
  const text = amount.toFixed(3)
  return text.endsWith('0') ? money(amount) : grouped(text)
}

/** The sum of amounts, rounded to paise. */
export const sumOf = (amounts: readonly number[]) => roundMoney(amounts.reduce((sum, amount) => sum + amount, 0))

/**
 * The first amount less the second, rounded to paise: 0 when they are the same money, whatever their sums have left over. Round only the difference: two
 * amounts that are rounded each for itself can fall a paisa apart.
 */
export const compareMoney = (one: number, other: number) => roundMoney(one - other)
/** True when two amounts differ by less than a rupee: one of two wages may have been typed without its paise. */
export const isSameRupee = (one: number, other: number) => Math.abs(roundMoney(one - other)) < 1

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

/** From which amount on a larger unit is used: what rounds up to one unit counts as one. */
const units: [from: number, size: number, unit: string][] = [
  [9_995_000, 10_000_000, 'Cr'],
  [99_950, 100_000, 'L'],
  [999.5, 1000, 'K'],
]

/** Writes an amount in short, for tiles: "1.2Cr", "1.5L", "12.0K", "950", "950.25". */
export function shortAmount(value: number): string {
  const amount = Math.abs(value)
  const [, size, unit] = units.find(([from]) => amount >= from) ?? []
  return `${value < 0 ? '-' : ''}${size ? (amount / size).toFixed(1) + unit : Number(amount.toFixed(2))}`
}
