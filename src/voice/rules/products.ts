// Understands a product with its quantity and price: "Parle G 5", "2 kg sugar at 45".
import { inEnglishToo, spelling } from './alike.ts'
import type { VoiceCommand } from './command.ts'
import { type Amount, bestFits, type Fit, fitOf, type Goods, isCourtesy, isMuch, isNumberOf, isWorth, phraseOf, surenessOf, type Word } from './judge.ts'
import type { Known } from './known.ts'
import { norm, score } from './names.ts'
import { isRunTogether } from './numbers.ts'
import { measureOf, unitWords } from './units.ts'

/** All words for units, for patterns. */
export const units = [...unitWords].join('|')

const number = String.raw`(\d+(?:\.\d+)?)`
type Quantity = Pick<VoiceCommand, 'qty' | 'target'>
/** A larger number is no quantity, but money or a phone number. */
export const most = 10_000
/** Returns the fields of a command for a quantity. `target` is the unit, and left out when the word is no known unit. */
export const quantity = (qty: number, unit?: string): Quantity => ({ qty, ...(unit && unitWords.has(unit) && { target: unit }) })

const bareQuantity = new RegExp(`^${number}(?: (${units}))?$`)
/** Returns the quantity in a clause such as "2 kg". Undefined when the clause says anything else. */
export function quantityIn(said: string): Quantity | undefined {
  const [, count, unit] = bareQuantity.exec(said) ?? []
  return Number(count) > 0 ? quantity(Number(count), unit) : undefined
}

const priced = new RegExp(String.raw`^(.+?)\s*(?:\bprice|\brate|\bat|@) ?(?:rs\.?|₹|rupees)? ?${number} ?(?:rs|rupees)? ?(?:each)?$`)

/** A name is looked for as it was said, with digits, and by another word for it. */
const spellings: ((word: Word) => string)[] = [({ text }) => text, ({ said }) => said, ({ said }) => inEnglishToo(said)]

/** The names that a phrase may hold: with a quantity before, behind, or none. */
function* namesIn(phrase: readonly Word[]): Generator<{ name: string; amount?: Amount; isPart?: true }> {
  const isUnit = (at: number) => unitWords.has(phrase[at]?.text ?? '') && (phrase[at - 1]?.isNumber || phrase[at]!.text.length > 2)
  const places = [...phrase.keys()].filter(at => !isCourtesy(phrase[at]!))
  const bare = places.filter(at => !isUnit(at))
  const counts = new Set(
    [bare.at(-1), bare[0], undefined].filter(at => at === undefined || (phrase[at]!.isNumber && !isWorth.test(phrase[at + 1]?.text ?? ''))),
  )
  for (const count of counts) {
    const amount = count === undefined ? {} : { amount: { value: Number(phrase[count]!.text), ...(isUnit(count + 1) && { unit: phrase[count + 1]!.text }) } }
    for (const words of [bare, places])
      for (const spelled of spellings) {
        const name = words.flatMap(at => (at === count ? [] : [spelled(phrase[at]!)])).join(' ')
        if (/[^\d. ]|\d{4}/.test(name)) yield { name, ...amount }
      }
  }
  // "Azithral 250 500": which of the numbers is its own?
  const words = bare.filter(at => !phrase[at]!.isNumber)
  if (bare.filter(at => phrase[at]!.isNumber && !isUnit(at + 1)).length > 1) yield { name: words.map(at => phrase[at]!.text).join(' '), isPart: true }
}

/**
 * True when the words that were said for a quantity may mean something else: "saath" is 60 or "with", "two fifty" 250 or 2 and 50. `numbers`: the words that
 * were said for each number.
 */
export function isDoubtful({ qty, target }: Quantity, numbers: Known['numbers']) {
  const said = numbers?.get(String(qty)) ?? ''
  return /^(?:saa?th|tin)$/.test(said) || (isRunTogether(said) && (measureOf(target)?.[1] ?? 1) > 0.01) || (/. sau$/.test(said) && qty! % 1000 === 0)
}

interface Meant {
  name: string
  amount: Amount | undefined
  /** Which product it is: one that is sure, or those to choose from. */
  which: Pick<VoiceCommand, 'candidate_ids' | 'confident' | 'isSure'>
  isOdd?: boolean
  /** How well the name fits. */
  fits: number
}
const surely = ({ id }: Goods) => ({ candidate_ids: [id], confident: true, isSure: true as const })

/** Returns a unit that is a part of the name, for one of these goods is called so: "zenpol tablet" where there is "Zenpol 650 Tab". Empty without any. */
function unitInName(phrase: readonly Word[], goods: readonly Goods[]) {
  const called = new Set(goods.flatMap(({ name }) => norm(name).split(' ')).filter(word => word.length > 2))
  const isCalled = (unit: string) => [...called].some(word => unit.startsWith(word))
  return phrase.find(({ text }, at) => at > 0 && !phrase[at - 1]!.isNumber && unitWords.has(text) && isCalled(text))?.text ?? ''
}

/** All products that a phrase may mean, and the one that has this code or that the user has once picked for its name. */
async function findAll(phrase: readonly Word[], known: Known) {
  const found = new Map<string, Goods>()
  const looked = new Set<string>()
  const sure: (Meant & { item: Goods; isLearned: boolean })[] = []
  for (const { name, amount, isPart } of namesIn(phrase)) {
    if (!name || looked.has(name)) continue
    looked.add(name)
    const { item, choices, near, isLearned } = await known.product(name)
    const isCode = item !== undefined && !near && !isLearned // "8901030865237", "TS 1001"
    if (!isCode && !/[^\d. ]/.test(name)) continue // any other number names nothing
    if (item && (isLearned || isCode) && !isPart) sure.push({ name, item, amount, which: surely(item), fits: 1, isLearned: !isCode })
    for (const goods of [item, ...choices, ...(near ?? [])]) if (goods) found.set(goods.id, goods)
  }
  const all = [...found.values()]
  const unit = unitInName(phrase, all)
  return { found: all, unit, learned: sure.find(({ name, isLearned }) => !isLearned || name.includes(unit)) }
}

const shortest = 5
/** One short word may come from those who talk in the shop. */
const isShort = ({ words, numbers, item, written, amount, isWhole, likeness }: Fit) =>
  words.length === 1 &&
  numbers === 0 &&
  inEnglishToo(words[0]!).length <= shortest &&
  score(words[0]!, item.name) < 0.92 &&
  !(amount && isWhole && (likeness === 3 || spelling(words[0]!) === spelling(written))) // "12 eggs", "2 idli"
/** "Soup" is no soap. */
const isSpelledSo = ({ words, written, likeness }: Fit) => likeness === 3 || spelling(words[0]!) === spelling(written) || inEnglishToo(words[0]!) !== words[0]

async function meantBy(phrase: readonly Word[], known: Known): Promise<Meant | undefined> {
  const { found, unit, learned } = await findAll(phrase, known)
  const fits = bestFits(found.flatMap(item => fitOf(phrase, item) ?? []))
  // A size that was said goes before what was learned for the name, and so does more of a name.
  const isMore = ({ numbers, words }: Fit) => numbers > 0 || words.length > learned!.name.split(' ').length
  const own = fits.find(({ item }) => item.id === learned?.item.id)
  // It was picked in its size: a number is how many, unless it is as large as grams are.
  if (learned && (own || !fits.some(isMore))) return { ...learned, isOdd: learned.amount !== undefined && isMuch(learned.amount, learned.item.unit) }
  const [fit] = fits
  if (!fit || fits.every(fit => surenessOf(fit) === undefined)) return
  const { item, name, written, amount, isOdd, isWhole, isNamedSo, numbers, words } = fit
  if (isShort(fit) && !((amount || fits.length > 1) && isSpelledSo(fit))) return
  // Who says butter means no batter.
  const isOther = words.some(word => !written.split(' ').includes(word) && known.isWord?.(word))
  const isOne = fits.length === 1 && surenessOf(fit) === 'sure' && !isShort(fit) && !isOther
  const isInside = ` ${norm(item.name)} `.includes(` ${written} `) // as in no other name
  const isSure = isOne && (isWhole || isNamedSo || isInside || numbers > 0 || (await known.product(written)).item?.id === item.id)
  const which = isSure ? surely(item) : { candidate_ids: fits.map(({ item }) => item.id), confident: false }
  const isOthers = amount && !amount.unit && found.some(other => isNumberOf(amount.value, other, item))
  const meant = { name, amount, isOdd: isOdd || isOthers === true, which, fits: score(name, item.name) }
  return unit && !isSure && !name.includes(unit)
    ? { ...meant, name: `${name} ${unit}`, amount: amount?.unit === unit ? { value: amount.value } : amount }
    : meant
}

/** "Sugar dal do" is "put sugar", and "toor dal do" two of them. */
const puts = (phrase: readonly Word[]) => /^daa?l$/.test(phrase.at(-2)?.text ?? '') && phrase.at(-1)!.said === 'do'

/**
 * Returns the command that adds the product in a clause, with its quantity and price. When several products may be meant, `candidate_ids` has the ids of all.
 * Undefined when none fits; with `strict`, also when none is surely meant.
 */
export async function productIn(said: string, known: Known, strict = false): Promise<VoiceCommand | undefined> {
  const withPrice = priced.exec(said)
  const [, before, price] = withPrice && !(await isCalled(said, known)) ? withPrice : [] // "amlokind AT 1"
  const phrase = phraseOf((before ?? said).trim(), known.numbers)
  const meant = (await meantBy(phrase, known)) ?? (puts(phrase) ? await meantBy(phrase.slice(0, -2), known) : undefined)
  if (!meant || meant.amount?.value === 0 || (meant.amount?.value ?? 1) > most) return
  const { name, amount, which, isOdd, fits } = meant
  if (strict && !(which.isSure && fits >= 0.8)) return
  const count = amount && quantity(amount.value, amount.unit)
  return {
    action: 'add_item',
    name,
    ...count,
    ...(price && { price: Number(price) }),
    ...which,
    ...((isOdd || (count && isDoubtful(count, known.numbers))) && { asks: true }),
  }
}

/** True when a product's name begins with the words `said`, such as "note book". False for a single word. */
export async function isCalled(said: string, known: Known) {
  const words = said.replace(/ \d[\d.]*(?: [a-z]+)?$/, '').split(' ')
  if (words.length < 2) return false
  const { item, choices, near = [] } = await known.product(words.join(' '))
  const name = words.join('')
  const begins = (own: readonly string[]) => own.some((_word, at) => own.slice(0, at + 1).join('') === name)
  return [item, ...choices, ...near].some(goods => goods && begins(norm(goods.name).split(' ')))
}

const numberAfter = (text: string, words: string) => {
  const [, number] = new RegExp(String.raw`\b(?:${words}) (?:is )?(?:(?:rs\.?|rupees) ?)?(\d+(?:\.\d+)?)`).exec(text) ?? []
  return number === undefined ? undefined : Number(number)
}
/** Returns the price, MRP, GST rate and HSN code in a text such as "price 40 gst 12". Each field is undefined when it wasn't said. */
export const pricesIn = (said: string) => ({
  price: numberAfter(said, 'price|rate'),
  mrp: numberAfter(said, 'm ?r ?p'),
  gst_rate: numberAfter(said, 'gst|tax'),
  hsn: /\bhsn (?:code )?.*?(\d[\d ]*\d)/.exec(said)?.[1],
})
