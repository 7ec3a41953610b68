// "Parle G 5", "2 kg sugar at 45": a product with its quantity and its price.
import type { VoiceCommand } from './command.ts'
import type { Known } from './known.ts'
import { norm, score } from './names.ts'

const pieces =
  'pc pcs piece pieces no nos unit units strip strips kg kgs box boxes packet packets bottle bottles plate plates cup cups glass glasses bowl bowls parcel parcels'
/** With a name they are words of it, too. */
const measures = 'g gm gms gram grams kilo kilos ml l ltr litre litres liter liters pkt pkts bag bags tin tins can cans dozen'
const measured = new Set(`${pieces} ${measures}`.split(' '))
/** For patterns. */
export const units = [...measured].join('|')

const number = String.raw`(\d+(?:\.\d+)?)`
const bareQuantity = new RegExp(`^${number}(?: (?:${units}))?$`)
/** A quantity without anything else. */
export const quantityIn = (said: string) => Number(bareQuantity.exec(said)?.[1]) || undefined

const priced = new RegExp(String.raw`^(.+?)\s*(?:\bprice|\brate|\bat|@) ?(?:rs\.?|₹|rupees)? ?${number} ?(?:rs|rupees|each)?$`)

/** "Rice 25 kg" has a number of its own, "Maggi 2-Minute" has none. */
const standsIn = (name: string, quantity: number) =>
  [...name.replace(/\([^)]*\)/g, ' ').matchAll(/(?<![^\s])(\d+(?:\.\d+)?)(?=[a-z]*(?:\s|$))/gi)].some(([, own]) => Number(own) === quantity)

interface Reading {
  name: string
  qty?: number
}

function readingsOf(phrase: string): Reading[] {
  const words = phrase.split(' ').filter((word, at, all) => !(measured.has(word) && Number(all[at - 1]) >= 0))
  const numberOf = (word: string | undefined) => (word && /^\d+(\.\d+)?$/.test(word) ? Number(word) : undefined)
  const readings: Reading[] = [{ name: words.join(' ') }]
  if (words.length > 1 && numberOf(words[0]) !== undefined) readings.unshift({ name: words.slice(1).join(' '), qty: numberOf(words[0]) })
  if (words.length > 1 && numberOf(words.at(-1)) !== undefined) readings.unshift({ name: words.slice(0, -1).join(' '), qty: numberOf(words.at(-1)) })
  return readings.filter(({ name, qty }) => name.length > 1 && numberOf(name) === undefined && (qty === undefined || (qty > 0 && qty <= 10_000)))
}

/** `strict`: it must be clear which one is meant. */
export async function productIn(phrase: string, known: Known, strict = false): Promise<VoiceCommand | undefined> {
  const [, before, price] = priced.exec(phrase) ?? []
  const readings = readingsOf((before ?? phrase).trim())
  const found: { reading: Reading; one?: string; best: number }[] = []
  for (const reading of readings) {
    const { item, choices } = await known.product(reading.name)
    const names = item ? [item] : choices
    found.push({ reading, one: item?.id, best: Math.max(0, ...names.map(({ name }) => score(reading.name, name))) })
    if (item && reading.qty !== undefined && standsIn(item.name, reading.qty)) reading.qty = undefined
  }
  const command = ({ name, qty }: Reading): VoiceCommand => ({
    action: 'add_item',
    name,
    ...(qty !== undefined && { qty }),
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
  const close = strict ? undefined : found.find(({ best }) => best >= 0.85)
  return close && command(close.reading)
}
