// "Parle G 5", "2 kg sugar at 45": a product with its quantity and its price.
import type { VoiceCommand } from './command.ts'
import type { Known } from './known.ts'
import { norm, score } from './names.ts'

const pieces = new Set(
  `pc pcs piece pieces no nos unit units strip strips box boxes packet packets pkt pkts bottle bottles plate plates cup cups glass glasses bowl bowls
   parcel parcels bag bags tin tins can cans dozen`.split(/\s+/),
)
/** How many are meant by them depends on the product, which isn't known yet. */
const measures = new Set('kg kgs kilo kilos g gm gms gram grams ml l ltr litre litres liter liters dozen'.split(' '))
const allUnits = new Set([...pieces, ...measures])
/** For patterns. */
export const units = [...allUnits].join('|')

const number = String.raw`(\d+(?:\.\d+)?)`
type Quantity = Pick<VoiceCommand, 'qty' | 'target'>
export const quantity = (qty: number, unit?: string): Quantity => ({ qty, ...(unit && measures.has(unit) && { target: unit }) })

const bareQuantity = new RegExp(`^${number}(?: (${units}))?$`)
/** A quantity without anything else. */
export function quantityIn(said: string): Quantity | undefined {
  const [, count, unit] = bareQuantity.exec(said) ?? []
  return Number(count) > 0 ? quantity(Number(count), unit) : undefined
}

const priced = new RegExp(String.raw`^(.+?)\s*(?:\bprice|\brate|\bat|@) ?(?:rs\.?|₹|rupees)? ?${number} ?(?:rs|rupees)? ?(?:each)?$`)

/** "Rice 25 kg" has a number of its own, "Maggi 2-Minute" has none. Who says "25 bags" means so many all the same. */
const standsIn = (name: string, quantity: number, unit: string | undefined) =>
  [...name.replace(/\([^)]*\)/g, ' ').matchAll(/(?<![^\s])(\d+(?:\.\d+)?)(?=[a-z]*(?:\s|$))(?:(?=\s?(kg|g|gm|l|ltr|ml)\b)|)/gi)].some(
    ([, own, size]) => Number(own) === quantity && !(size && unit && pieces.has(unit)),
  )

interface Reading {
  name: string
  qty?: number
  unit?: string
}

function readingsOf(phrase: string): Reading[] {
  const all = phrase.split(' ')
  const isUnit = (at: number) => allUnits.has(all[at]!) && Number(all[at - 1]) >= 0
  const places = all.flatMap((_word, at) => (isUnit(at) ? [] : [at]))
  const words = places.map(at => all[at]!)
  const numberOf = (word: string | undefined) => (word && /^\d+(\.\d+)?$/.test(word) ? Number(word) : undefined)
  const readings: Reading[] = [{ name: words.join(' ') }]
  const read = (place: number, name: string[]) => {
    const count = numberOf(words.at(place))
    const next = places.at(place)! + 1
    if (words.length > 1 && count !== undefined) readings.unshift({ name: name.join(' '), qty: count, ...(isUnit(next) && { unit: all[next] }) })
  }
  read(0, words.slice(1))
  read(-1, words.slice(0, -1))
  return readings.filter(({ name, qty }) => name.length > 1 && numberOf(name) === undefined && (qty === undefined || (qty > 0 && qty <= 10_000)))
}

/** `strict`: it must be clear which one is meant. */
export async function productIn(phrase: string, known: Known, strict = false): Promise<VoiceCommand | undefined> {
  const [, before, price] = priced.exec(phrase) ?? []
  const readings = readingsOf((before ?? phrase).trim())
  const counted = readings.find(({ unit }) => unit && pieces.has(unit))
  const found: { reading: Reading; one?: string; best: number }[] = []
  for (const reading of readings) {
    const { item, choices, isLearned } = await known.product(reading.name)
    if (item && counted && reading.qty === undefined && !standsIn(item.name, counted.qty!, counted.unit)) continue // "atta 10 bags" is no "Atta 10 kg"
    const names = item ? [item] : choices
    found.push({ reading, one: item?.id, best: isLearned ? 1 : Math.max(0, ...names.map(({ name }) => score(reading.name, name))) })
    if (item && reading.qty !== undefined && standsIn(item.name, reading.qty, reading.unit)) reading.qty = undefined
  }
  const command = ({ name, qty, unit }: Reading): VoiceCommand => ({
    action: 'add_item',
    name,
    ...(qty !== undefined && quantity(qty, unit)),
    ...(price && { price: Number(price) }),
  })
  const clear = found.filter(({ one }) => one !== undefined)
  const [first] = clear
  if (first) {
    if (clear.some(({ one }) => one !== first.one)) return
    const said = norm(first.reading.name)
    const isShort = !said.includes(' ') && said.length <= 5 // one short word may come from those who talk in the shop
    return first.best >= (isShort ? 0.92 : strict ? 0.8 : 0) ? command(first.reading) : undefined
  }
  const close = strict ? undefined : found.find(({ best, reading }) => best >= 0.85 && reading.name.length > 2)
  return close && command(close.reading)
}

const numberAfter = (text: string, words: string) => {
  const [, number] = new RegExp(String.raw`\b(?:${words}) (?:is )?(?:(?:rs\.?|rupees) ?)?(\d+(?:\.\d+)?)`).exec(text) ?? []
  return number === undefined ? undefined : Number(number)
}
/** What is said of a new product after its name. */
export const pricesIn = (said: string) => ({
  price: numberAfter(said, 'price|rate'),
  mrp: numberAfter(said, 'm ?r ?p'),
  gst_rate: numberAfter(said, 'gst|tax'),
  hsn: /\bhsn (?:code )?.*?(\d[\d ]*\d)/.exec(said)?.[1],
})
