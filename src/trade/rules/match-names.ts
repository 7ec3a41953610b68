// Finds the company's product or party that somebody else means by a name, and says how sure that is. Names are compared from the start of a word: "Rice" is in
// "Basmati Rice", not in "Price Tag Roll".

export interface Named {
  name: string
  hsn?: string
}

/**
 * How a row was found. `name`: it is called just so, and no other is. `code`: its name begins so, and it alone of these has the HSN code. The others are
 * guesses: its name begins so (`start`), has the words somewhere (`part`), or only shares most of them (`alike`).
 */
export interface Match<Row> {
  row: Row
  by: 'name' | 'code' | 'start' | 'part' | 'alike'
}
/** True when the row is certainly the one that was meant, and no guess. */
export const isSure = ({ by }: Pick<Match<unknown>, 'by'>) => by === 'name' || by === 'code'

/** Returns a name as names are compared: "Tea-Bags (100)" becomes "tea bags 100". */
export const nameKey = (name: unknown) =>
  String(name ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9\u00C0-\uFFFF]+/g, ' ')
    .trim()

const NAMES_A_PIECE = 2000
/** A word in so many names tells none of them apart. */
const TOO_COMMON = 1000

/**
 * Returns the best match for each `wanted` name, in their order; undefined where nothing fits. `of` gives the name and HSN code of a row. It pauses at each
 * `yield`, for 100,000 names take a while, and the page must go on.
 */
export function* matchNames<Row>(rows: readonly Row[], of: (row: Row) => Named, wanted: readonly Named[]): Generator<void, (Match<Row> | undefined)[]> {
  const starts = new Uint32Array(rows.length)
  const parts: string[] = []
  let length = 0
  for (let first = 0; first < rows.length; first += NAMES_A_PIECE) {
    let part = ''
    for (let place = first; place < Math.min(first + NAMES_A_PIECE, rows.length); place++) {
      starts[place] = length + part.length
      part += `\n ${nameKey(of(rows[place]!).name)}`
    }
    parts.push(part)
    length += part.length
    yield
  }
  const all = `${parts.join('')}\n`
  yield

  /** Returns the row whose name is at this place of the text. */
  function placeAt(at: number) {
    let [low, high] = [0, rows.length - 1]
    while (low < high) {
      const middle = (low + high + 1) >> 1
      if (starts[middle]! <= at) low = middle
      else high = middle - 1
    }
    return low
  }
  function placesOf(text: string, most = TOO_COMMON) {
    const places: number[] = []
    for (let at = all.indexOf(text); at >= 0 && places.length < most; at = all.indexOf(text, at + 1)) places.push(placeAt(at))
    return places
  }

  const found: (Match<Row> | undefined)[] = []
  for (const { name, hsn = '' } of wanted) {
    found.push(yield* look(nameKey(name), hsn.trim()))
    yield
  }
  return found

  function* look(key: string, hsn: string): Generator<void, Match<Row> | undefined> {
    const match = (place: number, by: Match<Row>['by']) => ({ row: rows[place]!, by })
    if (!key) return
    const [whole, twin] = placesOf(`\n ${key}\n`, 2)
    if (whole !== undefined) return match(whole, twin === undefined ? 'name' : 'start')
    yield
    const begins = placesOf(`\n ${key}`, hsn ? TOO_COMMON : 1)
    const [coded, ...others] = hsn ? begins.filter(place => of(rows[place]!).hsn?.trim() === hsn) : []
    // "Salt 1" is no beginning of "Salt 10 kg".
    const isWord = coded !== undefined && all[starts[coded]! + 2 + key.length] === ' '
    if (coded !== undefined) return match(coded, isWord && others.length === 0 && begins.length < TOO_COMMON ? 'code' : 'start')
    if (begins[0] !== undefined) return match(begins[0], 'start')
    yield
    const [within] = placesOf(` ${key}`, 1)
    return within === undefined ? yield* alike(key) : match(within, 'part')
  }

  /** Returns the row that shares most letters with the name, in whole beginnings of words, if that is more than half of them. */
  function* alike(key: string): Generator<void, Match<Row> | undefined> {
    const shared = new Map<number, number>()
    let best: number | undefined
    let enough = 0
    for (const word of key.split(' ').filter(word => word.length > 2)) {
      yield
      const places = new Set(placesOf(` ${word}`))
      if (places.size === TOO_COMMON) continue
      enough += word.length / 2
      for (const place of places) {
        const letters = (shared.get(place) ?? 0) + word.length
        shared.set(place, letters)
        if (best === undefined || letters > shared.get(best)!) best = place
      }
    }
    return best !== undefined && shared.get(best)! > enough ? { row: rows[best]!, by: 'alike' } : undefined
  }
}
