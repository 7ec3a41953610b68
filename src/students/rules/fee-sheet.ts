// Sums and concessions of the fee sheet.
import { roundHalfUp, roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import { parseCurrency } from '../../toolkit/rules/read-amount.ts'
import type { ClassBill, Classmate, FeeColumn } from '../operations.ts'

/** The texts in a student's boxes: a fee under `feeBox`, the concession under "per" and "amt", and the "note". */
export type FeeTexts = Record<string, string>
/** The name of the box for a fee. */
export const feeBox = ({ prod_id }: Pick<FeeColumn, 'prod_id'>) => `fee${prod_id}`

const numberIn = (text?: string) => parseCurrency(text, true)
const amountIn = (text?: string) => roundMoney(numberIn(text))
const paise = (amount: number) => Math.round(amount * 100)

/** Returns how many rupees a percentage of `gross` is. Halves go up: 0.5 % of 201 is 1.01. */
export const partOf = (gross: number, percent: number) => roundHalfUp((gross * percent) / 100)
/** Returns how many percent of `gross` an amount is, with two decimals; 0 when `gross` is 0. */
export const percentOf = (gross: number, amount: number) => (gross > 0 ? Math.round((paise(amount) * 10_000) / paise(gross)) / 100 : 0)

/** Returns the sum of the fees in a student's boxes. */
export const grossOf = (texts: FeeTexts, fees: readonly FeeColumn[]) => sumOf(fees.map(fee => amountIn(texts[feeBox(fee)])))

/** Returns a student's fees (`gross`), the `concession`, and what is left to pay (`net`). `texts`: the texts in the student's boxes. */
export function sumsOf(texts: FeeTexts, fees: readonly FeeColumn[]) {
  const gross = grossOf(texts, fees)
  const concession = amountIn(texts.amt)
  return { gross, concession, net: Math.max(roundMoney(gross - concession), 0) }
}

const shown = (amount: number) => (amount ? amount.toFixed(2) : '')

/**
 * Call this after the user has typed into the box `name`. Returns the texts for the two boxes of a concession: percentage (`per`) and rupees (`amt`). Undefined
 * when `name` is any other box. A concession above the fees is lowered, with a `warning`.
 */
export function concessionTexts(texts: FeeTexts, name: string, fees: readonly FeeColumn[]): { per: string; amt: string; warning?: string } | undefined {
  const gross = grossOf(texts, fees)
  if (name === 'per') {
    const typed = numberIn(texts.per)
    if (typed > 100) return { per: '100', amt: shown(gross), warning: 'Concession % cannot be more than 100' }
    return { per: texts.per ?? '', amt: shown(partOf(gross, typed)) }
  }
  if (name !== 'amt') return
  const typed = amountIn(texts.amt)
  if (typed > gross)
    return { per: gross > 0 ? '100.00' : '0', amt: gross.toFixed(2), warning: `Concession cannot be more than the fee (max ₹${gross.toFixed(2)})` }
  const amt = (texts.amt ?? '').replace(/(\.\d\d)\d+$/, '$1') // whoever types on after the cut would get 600.000
  return { per: shown(percentOf(gross, typed)), amt }
}

/** Returns what is sent to bill a class: each student's fees above 0, concession and total. Students without such a fee are left out. */
export const toBill = (rows: readonly [student: Pick<Classmate, 'id'>, texts: FeeTexts][], fees: readonly FeeColumn[]): ClassBill['students'] =>
  rows.flatMap(([{ id }, texts]) => {
    const items = fees.map(fee => ({ prod_id: fee.prod_id, amt: amountIn(texts[feeBox(fee)]) })).filter(({ amt }) => amt > 0)
    const { gross, concession, net } = sumsOf(texts, fees)
    return items.length === 0
      ? []
      : {
          stud_id: id,
          note: texts.note ?? '',
          gross_total: gross,
          concession_per: numberIn(texts.per),
          concession_amt: concession,
          net_total: net,
          items,
        }
  })
