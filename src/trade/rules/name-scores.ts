// Says how much two whole names are alike, from 0 to 1. It is for papers, on which a name has more or fewer words than in the books; `match-names.ts` is for
// names that begin alike.
import { nameKey } from './match-names.ts'

export interface Scored<Row> {
  row: Row
  score: number
}

const LONG_ENOUGH = 4
/** The least score when one name is within the other. */
const WITHIN = 0.8
/** The score of the very same name: above all others, whatever `more` adds to them. */
const SAME = 2
const NAMES_A_PIECE = 2000

/** Returns a name as it is compared: "1KG" is "1 kg". */
export const comparedName = (name: unknown) => nameKey(name).replace(/\d(?=[a-z])/g, '$& ')

export interface Looked<Row> {
  /** Only rows with a higher score are found. */
  above: number
  most: number
  /** Adds to the score of a row that has anything in common with the name; `upTo` is the most that it adds. */
  more?: { upTo: number; of: (row: Row) => number }
}
/** Returns at most `most` rows: the very same name first, then the most alike, then those that come first in the list. It pauses at each `yield`. */
export type Look<Row> = (name: string, looked: Looked<Row>) => Generator<void, Scored<Row>[]>

/**
 * Prepares the names of `rows`, and returns the function that finds the rows whose names are most like a given one. The score is the share of words that both
 * names have, wherever they are; it is at least 0.8 when one name is within the other.
 */
export function* nameScores<Row>(rows: readonly Row[], nameOf: (row: Row) => unknown): Generator<void, Look<Row>> {
  const withWord = new Map<string, number[]>()
  const called = new Map<string, number[]>()
  const sizes = new Uint16Array(rows.length)
  const starts = new Uint32Array(rows.length)
  const add = (map: Map<string, number[]>, key: string, place: number) => {
    const places = map.get(key)
    if (places) places.push(place)
    else map.set(key, [place])
  }
  const parts: string[] = []
  let length = 0
  for (const [place, row] of rows.entries()) {
    const key = comparedName(nameOf(row))
    starts[place] = length
    parts.push(key)
    length += key.length + 1
    if (key) {
      const words = new Set(key.split(' '))
      sizes[place] = words.size
      for (const word of words) add(withWord, word, place)
      add(called, key, place)
    }
    if (place % NAMES_A_PIECE === 0) yield
  }
  const all = parts.join('\n')
  yield

  const shared = new Uint16Array(rows.length)
  const isWithin = new Uint8Array(rows.length)

  return function* look(name, { above, most, more }) {
    const key = comparedName(name)
    if (!key) return []
    const touched: number[] = []
    const touch = (place: number) => shared[place] === 0 && isWithin[place] === 0 && touched.push(place)
    const words = new Set(key.split(' '))
    for (const word of words)
      for (const place of withWord.get(word) ?? []) {
        touch(place)
        shared[place]!++
      }
    const within = (place: number) => {
      touch(place)
      isWithin[place] = 1
    }
    if (key.length >= LONG_ENOUGH) {
      let place = 0
      for (let at = all.indexOf(key); at >= 0; at = all.indexOf(key, at + 1)) {
        while (place + 1 < rows.length && starts[place + 1]! <= at) place++
        within(place)
      }
      for (let from = 0; from < key.length; from++)
        for (let to = from + LONG_ENOUGH; to <= key.length; to++) for (const place of called.get(key.slice(from, to)) ?? []) within(place)
    }

    const found: (Scored<Row> & { place: number })[] = []
    const upTo = more?.upTo ?? 0
    for (const place of touched) {
      const alike = (2 * shared[place]!) / (words.size + sizes[place]!)
      const least = found.length === most ? found[most - 1]!.score : above
      if (alike + upTo < least && isWithin[place] === 0) {
        shared[place] = 0 // most share a unit and nothing else
        continue
      }
      const own = parts[place] === key ? SAME : isWithin[place] ? Math.max(alike, WITHIN) : alike
      shared[place] = isWithin[place] = 0
      const score = own + (more?.of(rows[place]!) ?? 0) // over 1 it still says which is nearer
      if (score <= above) continue
      const last = found.at(-1)
      const isBefore = (other: typeof last) => !other || score > other.score || (score === other.score && place < other.place)
      if (found.length === most && !isBefore(last)) continue
      const at = found.findIndex(isBefore)
      found.splice(at < 0 ? found.length : at, 0, { row: rows[place]!, score, place })
      if (found.length > most) found.pop()
    }
    yield
    return found.map(({ row, score }) => ({ row, score: Math.min(score, 1) }))
  }
}
