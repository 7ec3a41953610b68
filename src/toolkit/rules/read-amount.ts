// Amounts as people type, paste and import them.
import { plainNumber } from './inr.ts'

/** Reads "₹ 1,75,300.00", "Rs. 500", "500 Dr" or "(250)", which is minus 250. Nothing reads 0; null means that it is no amount. */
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

/** What a currency box or a grouped text holds, without its commas; as a number, the one that it begins with, or 0. */
export function parseCurrency(value: unknown, asNumber: true): number
export function parseCurrency(value: unknown, asNumber?: false): string
export function parseCurrency(value: unknown, asNumber = false) {
  const text = String(value ?? '').replaceAll(',', '')
  return asNumber ? Number.parseFloat(text) || 0 : text
}

/** Digits with at most one point and a minus in front, commas anywhere, perhaps not finished: "", "-", "12." */
export const isPlainAmount = (text: string) => /^\s*-?\d*(\.\d*)?\s*$/.test(text.replaceAll(',', ''))

/** The bare amount in whatever was typed or pasted into an amount box: "Rs. 1,23,456.50" → "123456.50", "1e5" → "100000". */
export function bareAmount(text: string) {
  const typed = text.replaceAll(',', '').replace(/^\s*(₹|rs\.?|inr)/i, '')
  const number = /e/i.test(typed) ? Number(typed) : Number.NaN
  const full = Number.isFinite(number) ? plainNumber(number) : typed
  const [whole, ...decimals] = full.replace(/[^\d.]/g, '').split('.')
  return `${/^\s*-/.test(full) ? '-' : ''}${whole}${decimals.length > 0 ? `.${decimals.join('')}` : ''}`
}
