// A payment that is said in parts: "cash 500", then "rest UPI".
import { toPaise } from '../../toolkit/rules/inr.ts'
import type { Typed } from '../../trade/rules/money-split.ts'
import type { PayMode } from './command.ts'

const ways: PayMode[] = ['cash', 'bank', 'credit']

/**
 * Adds one way to what was said of a payment so far. Without an amount, and as the second half, it gets what the others leave of `needed`. A way that gets
 * nothing is undefined.
 */
export function withPart(said: Partial<Typed>, mode: PayMode, amount: number | 'half' | undefined, needed: number): Partial<Typed> {
  const others = ways.filter(way => way !== mode).reduce((sum, way) => sum + (said[way] ?? 0), 0)
  const half = toPaise(needed / 2)
  const part = amount === 'half' && others !== half ? half : amount
  return { ...said, [mode]: (typeof part === 'number' ? part : Math.max(toPaise(needed - others), 0)) || undefined }
}
