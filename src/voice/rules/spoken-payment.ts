// A payment that is said in parts: "cash 500", then "rest UPI".
import { toPaise } from '../../toolkit/rules/inr.ts'
import type { Typed } from '../../trade/rules/money-split.ts'
import type { PayMode } from './command.ts'

const ways: PayMode[] = ['cash', 'bank', 'credit']

/**
 * Adds a way of paying (`mode`) to those in `said`, and returns the rupees for each. `needed` is the whole sum to be paid. `amount` 'half' is half of that;
 * without an `amount`, `mode` gets what the others leave of it, or undefined when that is nothing.
 */
export function withPart(said: Partial<Typed>, mode: PayMode, amount: number | 'half' | undefined, needed: number): Partial<Typed> {
  const others = ways.filter(way => way !== mode).reduce((sum, way) => sum + (said[way] ?? 0), 0)
  const half = toPaise(needed / 2)
  const part = amount === 'half' && others !== half ? half : amount
  return { ...said, [mode]: (typeof part === 'number' ? part : Math.max(toPaise(needed - others), 0)) || undefined }
}
