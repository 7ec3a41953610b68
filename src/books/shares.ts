// Shares of the profit in per cent. Those of the active investors come to 100.

/** Returns a share with at most two decimals; halves go up. */
export const rounded = (share: number) => Math.round(share * 100) / 100 || 0

/** Returns the shares rescaled so that they add up to `total`. They have two decimals. They are equal when all shares are 0. */
export function rescaled(shares: readonly number[], total: number) {
  const sum = shares.reduce((sum, share) => sum + (share || 0), 0)
  const divided = shares.map(share => rounded(sum > 0 ? ((share || 0) * total) / sum : total / shares.length))
  const left = rounded(total - divided.reduce((sum, share) => sum + share, 0))
  const largest = divided.indexOf(Math.max(...divided))
  return divided.map((share, place) => (place === largest ? rounded(share + left) : share))
}

export const sumOf = (shares: readonly number[]) => rounded(shares.reduce((sum, share) => sum + share, 0))

/** Returns a typed share as a number in digits: "12.345%" → "12.34". It has at most two decimals and six characters. */
export function cleanShare(typed: string) {
  const [whole = '', ...rest] = typed.replace(/[^\d.]/g, '').split('.')
  return (rest.length > 0 ? `${whole}.${rest.join('').slice(0, 2)}` : whole).slice(0, 6)
}

/** Returns a share as a text: "12.5%". */
export const percent = (share: number) => `${rounded(share)}%`

/** Returns why a new owner can't have this share; undefined when that is possible. */
export const whyNoNewcomer = (share: number) => (share > 0 && share < 100 ? undefined : 'Share must be more than 0 and less than 100%.')
/** Returns why these can't be the shares of all active investors, such as when they don't add up to 100. Undefined when they can. */
export function whyNotShared(shares: readonly number[]) {
  const total = sumOf(shares)
  if (total !== 100) return `Shares add up to ${percent(total)} right now.`
  if (shares.some(share => share < 0)) return 'A share is below 0%.'
}
