// Works out how many of a product are meant by "500 gram", "24 bottles" or "a dozen". Its own unit decides, or what its name says of its packs.
import { uqcCode } from '../../books/portal-units.ts'
import { roundQuantity } from '../../toolkit/rules/inr.ts'
import type { VoiceCommand } from './command.ts'

const listed = (text: string) => text.split(/\s+/)
const pieces = listed('pc pcs piece pieces no nos unit units nag')
const pills = listed('tablet tablets tab tabs capsule capsules goli goliyan')
const packs =
  listed(`packet packets pkt pkts pack packs paket strip strips patta patte bottle bottles tin tins can cans jar jars pouch pouches sachet sachets tube tubes
  roll rolls bundle bundles bunch bunches pair pairs set sets`)
const large = listed('box boxes dabba dabbe bag bags bori carton cartons')
/** Of what is eaten at once; also 2 pieces are one plate. */
const servings = listed('plate plates cup cups glass glasses bowl bowls parcel parcels')
const dozens = listed('dozen dozens darjan')

/** Of a kilo, a litre or a metre. */
const measures: Record<string, [of: 'kg' | 'l' | 'm', size: number]> = {
  KGS: ['kg', 1],
  GMS: ['kg', 0.001],
  QTL: ['kg', 100],
  LTR: ['l', 1],
  MLT: ['l', 0.001],
  MTR: ['m', 1],
  CMS: ['m', 0.01],
}
const measured = listed(`kg kgs kilo kilos keji g gm gms gram grams quintal ml l ltr litre litres liter liters meter meters metre metres mtr`)
const quarters = listed('pav paav pao')
/** What a unit measures, and how much of a kilo, litre or metre it is: "gram" → kg, 0.001. Undefined for pieces and packs. */
export const measureOf = (unit: string | undefined) => (quarters.includes(unit ?? '') ? (['kg', 0.25] as const) : measures[uqcCode(unit)])

/** All units that are said after a number. */
export const unitWords = new Set([...pieces, ...pills, ...packs, ...large, ...servings, ...dozens, ...measured, ...quarters, 'feet', 'foot'])

const size = /(\d+(?:\.\d+)?)\s*(kgs?|g|gms?|grams?|l|ltrs?|litres?|ml|m|mtrs?|meters?|metres?)\b/i
/** "Box of 12", "2 pcs", "10 tabs". */
const inside = /\b(box|pack|strip|set|case|carton|bottle|jar) of (\d+)\b|\b(\d+)\s*(?:pcs|pieces|nos|tab(?:let)?s?|cap(?:sule)?s?)\b/i
/** A product's name without its size; undefined where it has none. */
export const withoutSize = (name: string) => (size.test(name) ? name.replace(size, ' ') : undefined)
const isWhole = (count: number) => Math.abs(count - Math.round(count)) < 1e-6

export interface Sold {
  name: string
  unit: string
}

/** True for a unit that only counts pieces, and for an empty one. */
export const isPlain = (unit: string) => !unit || /^(?:NOS|PCS|UNT)$/.test(uqcCode(unit))

function byMeasure(amount: number, of: string, { name, unit }: Sold) {
  const own = measureOf(unit)
  if (own) return own[0] === of ? amount / own[1] : undefined
  const [, number, packed] = size.exec(name) ?? []
  if (!packed) return isPlain(unit) ? amount : undefined
  const [ofPack, one] = measureOf(packed)!
  const count = amount / (Number(number) * one)
  if (ofPack !== of) return
  // Shops open a packet of a kilo. Bottles, tins and boxes stay whole.
  const isOpened = of === 'kg' && Number(number) * one === 1 && (isPlain(unit) || /^(?:PAC|BAG)$/.test(uqcCode(unit)))
  return isWhole(count) || isOpened ? count : undefined
}

const stem = (unit: string) =>
  unit
    .toLowerCase()
    .replace(/[^a-z]/g, '')
    .replace(/e?s$/, '')
/** True when the spoken unit is the product's own, under any of its names: "kilo" and "KGS". */
export const isSame = (said: string, unit: string) => stem(said) === stem(unit) || (uqcCode(said) !== 'OTH' && uqcCode(said) === uqcCode(unit))

/** What a word says of a pack; "packet" may be any. */
const packKinds: [words: string[], codes: string][] = [
  [listed('box boxes carton cartons peti crate crates'), 'BOX CTN'],
  [listed('bag bags bori katta'), 'BAG'],
  [listed('sachet sachets'), ''],
  [listed('pouch pouches'), 'PAC'],
  [listed('bottle bottles jar jars'), 'BTL'],
]
/** True when a spoken pack hardly fits this product, so that the user should be asked: "1 carton" of what is sold by the packet, "10 sachets" of a bottle. */
export function isOtherPack(said: string, { name, unit }: Sold) {
  const [words, codes] = packKinds.find(([words]) => words.includes(said)) ?? []
  const code = uqcCode(unit)
  if (!words || isSame(said, unit) || codes!.split(' ').includes(code) || inside.test(name) || words.some(word => name.toLowerCase().includes(word)))
    return false
  if (isPlain(unit) || code === 'OTH') return /^(?:carton|peti|crate|sachet)/.test(said)
  const [, number, of] = size.exec(name) ?? []
  return codes !== 'BAG' || !of || Number(number) * measureOf(of)![1] < 5 // large packs are called bags
}

/** True when the spoken unit measures a part of the product's own: grams of what is sold by the kilo. */
export const isWeighed = (said: string, unit: string) => measureOf(said) !== undefined && measureOf(said)![0] === measureOf(unit)?.[0]

function byPiece(qty: number, said: string, { name, unit }: Sold) {
  const [, pack, ofPack, own] = inside.exec(name) ?? []
  const holds = Number(ofPack ?? own)
  const isPiece = pieces.includes(said)
  if (measureOf(unit)) return
  if (uqcCode(unit) === 'DOZ') return isPiece && isWhole((qty / 12) * 4) ? qty / 12 : undefined
  if (servings.includes(said) || (isSame(said, unit) && !(isPiece && holds))) return qty
  if (/^f(?:ee|oo)t$/.test(said) && /\d ?(?:ft|feet|foot)\b/i.test(name)) return // "ladder 8 feet"
  const isPack = pack ? isSame(said, pack) : holds > 0 && (packs.includes(said) || large.includes(said)) // "2 packets" of "8 pcs"
  if (isPack && !pills.some(pill => isSame(pill, unit))) return qty
  if (holds) return !large.includes(said) && isWhole(qty / holds) ? qty / holds : undefined
  return pills.includes(said) && !isPlain(unit) ? undefined : qty
}

/**
 * Converts a quantity from the spoken unit, `said`, into the product's own: 500 "gram" of what is sold by the kilo → 0.5. Undefined for portions that aren't
 * sold: 2 kg of what comes in bags of 5.
 */
export function countOf(qty: number, said: string | undefined, sold: Sold): number | undefined {
  const unit = said?.toLowerCase() ?? ''
  const measure = measureOf(unit)
  const inDozens = dozens.includes(unit)
  const count = !unit
    ? qty
    : measure
      ? byMeasure(qty * measure[1], measure[0], sold)
      : inDozens && uqcCode(sold.unit) === 'DOZ'
        ? qty
        : byPiece(inDozens ? qty * 12 : qty, inDozens ? 'pieces' : unit, sold)
  const rounded = count && roundQuantity(count)
  return rounded && rounded >= 0.005 ? rounded : undefined
}

/**
 * Returns the quantity that a line has after a command, in the product's own unit. With `change`, the spoken quantity is added to `was` or taken off. An added
 * product without a quantity gets 1. Undefined when no quantity was said, or the product isn't sold in the spoken unit.
 */
export function quantityAfter({ action, qty, target, change }: VoiceCommand, sold: Sold, was = 0) {
  const count = qty && qty > 0 ? countOf(qty, target, sold) : action === 'add_item' ? 1 : undefined
  return count === undefined || !change ? count : roundQuantity(change === 'more' ? was + count : was - count)
}
