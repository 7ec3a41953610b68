// A payment that is said in parts: "cash 500", then "rest UPI".
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { Typed } from '../../trade/rules/money-split.ts'
import type { PayMode } from './command.ts'

const ways: PayMode[] = ['cash', 'bank', 'credit']

/**
 * Returns the rupees for each way of paying: those in `said`, with `amount` for `mode`. 'half' means half of `needed`, the sum to pay. Without an amount,
 * `mode` gets what is left of `needed`.
 */
export function withPart(said: Partial<Typed>, mode: PayMode, amount: number | 'half' | undefined, needed: number): Partial<Typed> {
  const others = ways.filter(way => way !== mode).reduce((sum, way) => sum + (said[way] ?? 0), 0)
  const half = roundMoney(needed / 2)
  const part = amount === 'half' && others !== half ? half : amount
  return { ...said, [mode]: (typeof part === 'number' ? part : Math.max(roundMoney(needed - others), 0)) || undefined }
}

const initials = (words: readonly string[]) => words.map(word => word[0]).join('')
/** True when `said` has the initials of a bank: "SBI" for State Bank of India, "BOB" for Bank of Baroda. */
export function isShortFor(said: string, bank: string) {
  const words = bank.toLowerCase().match(/[a-z]+/g) ?? []
  const short = said.toLowerCase().replace(/[^a-z]/g, '')
  return short.length > 2 && [initials(words), initials(words.filter(word => word !== 'of'))].includes(short)
}
