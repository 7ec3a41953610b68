// Finds the customer or product that a spoken name means. The service only proposes: a name that isn't in the shop's own list means nothing, and an unclear one
// is a choice for the user.
import type { Named } from '../operations.ts'
import type { VoiceCommand } from './command.ts'
import { closest, type Hit, type Lexicon, type NameList, norm, piece, score } from './names.ts'
import { isLatin } from './script.ts'

export interface Listed extends Named {
  /** Of a customer. */
  phone?: string | null
  /** Of a product: its barcode and its own code, and what else its name is known by. */
  codes?: (string | null | undefined)[]
  brand?: string | null
  unit?: string
}

/** The shop's customers or products, ready to be found. */
export interface Shelf<Item extends Listed> {
  items: readonly Item[]
  names: NameList
  words: Lexicon
  byId: ReadonlyMap<string, Item>
  /** What was looked for already: one sentence asks for the same name more than once. */
  found: Map<string, Hit[]>
}

/**
 * Makes a list of customers or products ready to be searched by name. `read` turns a record into its id, name, phone and codes. Pauses now and then, for lists
 * may be long.
 */
export function* openShelf<Item extends Listed, From = Item>(
  records: readonly From[],
  words: Lexicon,
  read: (record: From) => Item = record => record as unknown as Item,
): Generator<void, Shelf<Item>> {
  const items: Item[] = []
  const names: NameList[number][] = []
  const byId = new Map<string, Item>()
  for (const record of records) {
    const item = read(record)
    items.push(item)
    names.push(words.add(item.name))
    byId.set(item.id, item)
    if (items.length % piece === 0) yield
  }
  return { items, names, words, byId, found: new Map() }
}

/** What a name means: `item` if that is sure, else `choices`. With neither, the list has nothing of that name. */
export interface Found<Item> {
  item?: Item
  choices: Item[]
  /** All whose names are close, best first. */
  near?: Item[]
  /** The user has once picked this item for this name. */
  isLearned?: true
}

const most = 6
const digitsOf = (text: string | null | undefined) => (text ?? '').replace(/\D/g, '')

function byPhone<Item extends Listed>({ phone }: VoiceCommand, said: string, items: readonly Item[]): Found<Item> | undefined {
  const digits = digitsOf(phone) || (/^\d[\d\s]{5,}$/.test(said) ? digitsOf(said) : '')
  if (digits.length < 6) return
  const hits = items.filter(item => digitsOf(item.phone).endsWith(digits.slice(-10)))
  if (hits.length > 0) return hits.length === 1 ? { item: hits[0], choices: [] } : { choices: hits.slice(0, most) }
}

function byCode<Item extends Listed>(said: string, items: readonly Item[]): Found<Item> | undefined {
  const code = said.replace(/\s/g, '').toLowerCase()
  if (code.length < 4 || !/\d/.test(code)) return
  const item = items.find(({ codes }) => codes?.some(own => own?.toLowerCase() === code))
  return item && { item, choices: [] }
}

function* near<Item extends Listed>(said: string, { names, words, found }: Shelf<Item>): Generator<void, Hit[]> {
  const known = found.get(said)
  if (known) return known
  const hits = yield* closest(said, names, words)
  if (found.size > 200) found.clear()
  found.set(said, hits)
  return hits
}

/**
 * Finds the customer or product that a command means, by phone, code or name. Returns `item` when it is clear, else `choices`. `learned`: the id that the user
 * once picked for this name.
 */
export function* resolve<Item extends Listed>(command: VoiceCommand, shelf: Shelf<Item>, learned?: string): Generator<void, Found<Item>> {
  const { items, byId } = shelf
  const sure = command.isSure && byId.get(command.candidate_ids![0]!)
  if (sure) return { item: sure, choices: [] }
  const said = command.name?.trim() ?? ''
  const known = byPhone(command, said, items) ?? byCode(said, items)
  if (known) return known
  const own = learned === undefined ? undefined : byId.get(learned)
  if (own) return { item: own, choices: [], isLearned: true }

  const proposed = (command.candidate_ids ?? []).flatMap(id => byId.get(id) ?? [])
  const hits = said ? yield* near(said, shelf) : []
  const local = hits.map(({ at }) => items[at]!)
  const [first, second] = hits
  const [given] = proposed
  if (given) {
    const same = local[0] === undefined || local[0] === given
    const agree = same || score(said, given.name) >= 0.45 || first!.score < 0.75
    if (command.confident && agree && (proposed.length === 1 || same)) return { item: given, choices: [] }
    return { choices: [...new Set([...proposed, ...local])].slice(0, most) }
  }
  if (!first) return { choices: [] }
  // A whole name is 0.08 better than the beginning of another one, less a hair.
  const isClear = first.score >= 0.9 && (!second || first.score - second.score >= 0.08 - 1e-9)
  return isClear || (!second && first.score >= 0.75) ? { item: local[0], choices: [], near: local } : { choices: local }
}

/** Longer lists are cut to what the sentence may mean. */
const whole = { latin: 800, any: 2000 }

/**
 * Returns the ids and names that the AI service may choose from: a short list whole, of a long one those that fit the sentence best. `near`: how many of these.
 */
export function* catalogue(shelf: Shelf<Listed>, said: string, near: number): Generator<void, Named[]> {
  const { items, names, words } = shelf
  const entry = ({ id, name }: Listed) => ({ id, name })
  const inLatin = isLatin(said)
  if (items.length <= (inLatin ? whole.latin : whole.any)) return items.map(entry)
  const count = inLatin ? near : 400
  const best = new Map<number, number>()
  const asked = norm(said)
    .split(' ')
    .filter(word => word.length >= 2 && !/^\d+$/.test(word))
  for (const word of asked)
    for (const { at, score } of yield* closest(word, names, words, { count, floor: 0 })) best.set(at, Math.max(best.get(at) ?? 0, score))
  if (asked.length === 0) return items.slice(0, count).map(entry)
  return [...best]
    .sort(([at, score], [other, others]) => others - score || at - other)
    .slice(0, count)
    .map(([at]) => entry(items[at]!))
}
