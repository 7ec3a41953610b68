// How many of a product are meant by "500 gram", "10 kg" or "a dozen": its own unit, or the size of its packs, decides.
import { uqcCode } from '../../books/portal-units.ts'

/** In kilos and litres. */
const measures: Record<string, number> = { KGS: 1, GMS: 0.001, QTL: 100, LTR: 1, MLT: 0.001 }
const measureOf = (unit: string | undefined) => measures[uqcCode(unit)]

const packed = /(\d+(?:\.\d+)?)\s*(kgs?|g|gms?|grams?|l|ltrs?|litres?|ml)\b/i
const isWhole = (count: number) => Math.abs(count - Math.round(count)) < 1e-6

interface Sold {
  name: string
  unit: string
}

/** Nothing where it isn't sold in such portions: 2 kg of what comes in bags of 5. */
export function countOf(qty: number, said: string | undefined, { name, unit }: Sold): number | undefined {
  const sold = measureOf(unit)
  if (uqcCode(said) === 'DOZ') return sold ? undefined : uqcCode(unit) === 'DOZ' ? qty : qty * 12
  const each = said && measureOf(said)
  if (!each) return qty
  const [, size, of] = (!sold && packed.exec(name)) || []
  const one = size ? Number(size) * measureOf(of)! : (sold ?? 1)
  const count = Number(((qty * each) / one).toFixed(3))
  return !size || one === 1 || isWhole(count) ? count : undefined
}
