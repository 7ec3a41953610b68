// Reads amounts as people type, paste and import them.
import { plainNumber } from './inr.ts'

/** "1,234.50" → "1234.50". */
export const withoutCommas = (amount: string) => amount.replaceAll(',', '')

/** Reads an amount as people write it: "₹ 1,75,300.00", "Rs. 500", "500 Dr", "(250)" → -250. An empty text gives 0. Null when the text is no amount. */
export function readAmount(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  const text = String(value ?? '').trim()
  if (text === '') return 0
  const inBrackets = /^\((.*)\)$/s.exec(text)
  const bare = (inBrackets?.[1] ?? text)
    .replace(/₹|rs\.?|inr/gi, '')
    .replace(/\b[dc]r\.?\s*$/i, '')
    .replace(/[,\s]/g, '')
  if (bare === '') return 0
  if (!/^-?(\d+|\d*\.\d+)$/.test(bare)) return null
  return inBrackets ? 0 - Number(bare) : Number(bare)
}

/** Returns the number in a currency box, whose text may have commas; 0 when the text doesn't begin with a number. */
export function parseCurrency(value: unknown, asNumber: true): number
/** Returns the text of a currency box without its commas. */
export function parseCurrency(value: unknown, asNumber?: false): string
export function parseCurrency(value: unknown, asNumber = false) {
  const text = withoutCommas(String(value ?? ''))
  return asNumber ? Number.parseFloat(text) || 0 : text
}

/** True for digits with at most one point, a minus in front and commas anywhere, also unfinished ones: "", "-", "12.". */
export const isPlainAmount = (text: string) => /^\s*-?\d*(\.\d*)?\s*$/.test(withoutCommas(text))

function partsOf(text: string) {
  const typed = withoutCommas(text).replace(/^\s*(₹|rs\.?|inr)/i, '')
  const number = /e/i.test(typed) ? Number(typed) : Number.NaN
  const full = Number.isFinite(number) ? plainNumber(number) : typed
  const [whole = '', ...decimals] = full.replace(/[^\d.]/g, '').split('.')
  return { sign: /^\s*-/.test(full) ? '-' : '', whole, decimals }
}

/** Returns the plain digits of a text from an amount box: "Rs. 1,23,456.50" → "123456.50", "1e5" → "100000". */
export function bareAmount(text: string) {
  const { sign, whole, decimals } = partsOf(text)
  return `${sign}${whole}${decimals.length > 0 ? `.${decimals.join('')}` : ''}`
}

/**
 * Returns the digits of a sum of money as it is typed, without a minus: "1234.567" → "1234.56", ".5" → "0.5", "00012" → "12". `before`: the text before the
 * cursor. Zeros behind it stay, for the user may be replacing the first digit of 1,000.
 */
export function bareRupees(text: string, before = text) {
  const { whole, decimals } = partsOf(text)
  const [paise] = decimals
  const rupees = whole.slice(/^0+(?=\d)/.exec(partsOf(before).whole)?.[0].length)
  return paise === undefined ? rupees : `${rupees || '0'}.${paise.slice(0, 2)}`
}
