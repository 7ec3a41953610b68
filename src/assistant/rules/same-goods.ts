// Decides whether a line on a bill surely means a product of the shop: the same kind and size, counted in the same unit. All soaps have one HSN code, and most
// of their words.
import { uqcCode } from '../../books/portal-units.ts'
import { nameKey } from '../../trade/rules/match-names.ts'

/** Kilograms and litres in grams and millilitres, to compare sizes. */
const measures: Record<string, [of: string, size: number]> = { KGS: ['GMS', 1000], LTR: ['MLT', 1000] }
function sizesIn(name: string) {
  return [...name.toLowerCase().matchAll(/(\d+(?:\.\d+)?) *([a-z]*)/g)].map(([, number, word]) => {
    const unit = uqcCode(word)
    const [of, size] = measures[unit] ?? [unit, 1]
    return { number: Number((Number(number) * size).toFixed(3)), unit, of }
  })
}
/** True when both names have the same sizes: "1 kg" is neither 5 kg nor 1 L. The unit may be missing on one side. */
function hasSizesOf(name: string, other: string) {
  const [own, others] = [sizesIn(name), sizesIn(other)]
  return (
    own.length === others.length &&
    own.every(({ number, of }, at) => number === others[at]!.number && (of === others[at]!.of || [of, others[at]!.of].includes('OTH')))
  )
}

/** Words beside a size that don't make it another product. */
const beside = new Set('rs mrp w v a pouch jar bottle'.split(' '))
/** Returns the words that name the goods. Without a size these are all: a lunch box is no lunch. */
const wordsIn = (name: string) =>
  nameKey(name)
    .replace(/\d+/g, ' ')
    .split(/ +/)
    .filter(word => word && (!/\d/.test(name) || (!beside.has(word) && uqcCode(word) === 'OTH')))
function hasWordsOf(name: string, other: string) {
  const [own, others] = [wordsIn(name), wordsIn(other)]
  return own.length > 0 && own.every(word => others.includes(word)) && others.every(word => own.includes(word))
}

const isSameName = (name: string, other: string) => nameKey(name) !== '' && nameKey(name) === nameKey(other)

/** Units of which one is many pieces, or a part of one. */
const counted = new Set('KGS GMS QTL TON LTR MLT MTR CMS BOX CTN DOZ BDL GRS'.split(' '))
const unitOf = (unit: string) => (/^c(?:a?se?s?|rates?)\b/i.test(unit) ? 'CTN' : uqcCode(unit))
/** Returns true when a quantity in the bill's `unit` can't be a quantity in the shop's `own` unit: 50 kg aren't 50 bags. False when a unit is missing. */
export function isOtherUnit(unit: string, own = '') {
  const [one, other] = [unitOf(unit), unitOf(own)]
  return unit !== '' && own !== '' && one !== other && (counted.has(one) || counted.has(other))
}

/** True when both names surely mean the same product: they are the same, as "Carton Box", or have the same sizes and the same words. */
export const isSameGoods = (read: string, own: string) => isSameName(read, own) || (hasSizesOf(own, read) && hasWordsOf(own, read))
