// Understands several products that are said in one go, without an "and": "lizol 1 harpic 2".
import type { VoiceCommand } from './command.ts'
import { isDimension } from './judge.ts'
import type { Known } from './known.ts'
import { isCalled, productIn } from './products.ts'
import { unitWords } from './units.ts'

/**
 * Returns the places in a list of words, `run`, where another product may begin: "lizol 1 harpic 2" → [2]. That is after each quantity, or before each quantity
 * when the first word is a number. `isMeasure`: true for numbers and units.
 */
export function productStarts(run: readonly string[], isNumber: (word: string) => boolean, isMeasure: (word: string) => boolean) {
  const numberFirst = isNumber(run[0]!)
  const mayCut = (at: number) =>
    numberFirst
      ? isNumber(run[at]!) && !isNumber(run[at - 1]!)
      : !isMeasure(run[at]!) && isMeasure(run[at - 1]!) && run.slice(0, at).some(isNumber) && !(isNumber(run[at - 1]!) && isDimension.test(run[at]!))
  return [...run.keys()].slice(1).filter(mayCut)
}
const isDigits = (word: string) => /^\d/.test(word)
const isMeasured = (word: string) => isDigits(word) || unitWords.has(word)

interface Part {
  words: readonly string[]
  qty: number | undefined
  command: VoiceCommand
}
async function partsOf(words: readonly string[], known: Known): Promise<Part[] | undefined> {
  const whole = await productIn(words.join(' '), known)
  if (whole) return [{ words, qty: whole.qty, command: whole }]
  // The longest first: "maggi 2 minute noodles" is one.
  const cuts = isDigits(words[0]!) ? [...words.keys()].slice(1).filter(at => isDigits(words[at]!)) : productStarts(words, isDigits, isMeasured)
  for (let at of cuts.reverse()) {
    const next = words.slice(at - 1)
    if (!isDigits(next[1] ?? '0') && (await isCalled(next.slice(0, 2).join(' '), known))) at-- // "five pav bhaji"
    const command = await productIn(words.slice(0, at).join(' '), known)
    const others = command && (await partsOf(words.slice(at), known))
    if (others) return [{ words: words.slice(0, at), qty: command.qty, command }, ...others]
  }
}

/**
 * True when it is plain which quantity belongs to which product: all were said before the names, or all after them. Also true for a single product, and without
 * quantities. `numberOf` returns the number that a word means.
 */
export function isOrderly(parts: readonly { words: readonly string[]; qty: number | undefined }[], numberOf: (word: string) => number | undefined) {
  const begins = parts.map(({ words, qty }) => numberOf(words[0]!) === qty)
  const ends = parts.map(({ words, qty }) => numberOf(words.findLast(word => !unitWords.has(word)) ?? '') === qty)
  const isInOrder = (some: boolean[], others: boolean[]) => some.every(Boolean) && !others.some(Boolean)
  const isCounted = parts.some(({ qty }) => qty !== undefined)
  return parts.length === 1 || !isCounted || (parts.every(({ qty }) => qty !== undefined) && (isInOrder(begins, ends) || isInOrder(ends, begins)))
}

/**
 * Returns a command for each product in a clause such as "lizol 1 harpic 2". The commands have `asks` when the quantities are unclear. Undefined when a part of
 * the clause is no product.
 */
export async function productsIn(said: string, known: Known): Promise<VoiceCommand[] | undefined> {
  const parts = await partsOf(said.split(' '), known)
  return parts?.map(({ command }) => (isOrderly(parts, Number) ? command : { ...command, asks: true }))
}
