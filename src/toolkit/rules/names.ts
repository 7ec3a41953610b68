// Finds names by their initials and by the first letters of their words, besides the text that they contain.
// A search box takes `nameSearch`; the others are for screens that search by more than the name.
// "rs" finds Ravi Shankar, "wc" Walk-in Customer, "ram she" Rama Shetty. What contains the query always comes first.

const words = (text: string) => text.split(/[^a-z0-9\u00C0-\uFFFF]+/).filter(Boolean)

const isWord = (code: number) => (code >= 97 && code <= 122) || (code >= 48 && code <= 57) || code >= 0xc0
/** The characters that separate words for the eye: blanks and . , / & ( ), but no hyphen or apostrophe. */
const parts = new Set([...' \t\n\v\f\r\u00A0.,/&()'].map(mark => mark.charCodeAt(0)))

/** The first letters of all words, and then those of the words as the eye separates them: "wic wc" for walk-in customer. */
function initialsOf(lower: string) {
  let strict = ''
  let loose = ''
  let inWord = false
  let inLoose = false
  for (let at = 0; at < lower.length; at++) {
    const code = lower.charCodeAt(at)
    if (isWord(code)) {
      if (!inWord) strict += lower[at]
      if (!inLoose) loose += lower[at]
      inWord = inLoose = true
    } else {
      inWord = false
      if (parts.has(code)) inLoose = false
    }
  }
  return strict === loose ? strict : `${strict} ${loose}`
}

interface Asked {
  text: string
  /** The query as initials: at least two letters with nothing between them but blanks, dots, hyphens and underscores. */
  initials: string
  words: string[]
  /** The first letters of the typed words: a name whose words begin like them has these among its initials. */
  starts: string
}

function read(query: unknown): Asked {
  const text = String(query ?? '')
    .trim()
    .toLowerCase()
  const letters = text.replace(/[^a-z\u00C0-\uFFFF]/g, '')
  const initials = letters.length >= 2 && text.replace(/[\s._-]/g, '').length === letters.length ? letters : ''
  const asked = words(text)
  return { text, initials, words: asked, starts: asked.map(word => word.charAt(0)).join('') }
}

let latest = { query: '' as unknown, asked: read('') }
/** The query, read once: a list asks for the same one many times. */
function asked(query: unknown) {
  if (latest.query !== query) latest = { query, asked: read(query) }
  return latest.asked
}

function startsInTurn(text: string, starts: string[]) {
  const all = words(text)
  return all.some((_, first) => starts.every((start, at) => all[first + at]?.startsWith(start)))
}

/** True when the typed text is in the name, but begins none of its words: "ice" in Back Office, and not "off". */
export function isAmidWord(name: string, typed: string) {
  const [lower, text] = [name.toLowerCase(), typed.trim().toLowerCase()]
  return lower.includes(text) && !startsInTurn(lower, words(text))
}

const byInitials = (lower: string, letters: string, { initials, words, starts }: Asked) =>
  (initials !== '' && letters.includes(initials)) || (words.length >= 2 && letters.includes(starts) && startsInTurn(lower, words))

/** Returns how well a name matches the query. 2: the name contains the query. 1: only its initials or word beginnings match. 0: no match. */
export function nameRank(name: unknown, query: unknown): 0 | 1 | 2 {
  const lower = String(name ?? '').toLowerCase()
  const wanted = asked(query)
  if (lower.includes(wanted.text)) return 2
  return byInitials(lower, initialsOf(lower), wanted) ? 1 : 0
}

/** True when a name contains the query, or matches it by its initials or word beginnings. */
export const nameMatch = (name: unknown, query: unknown) => nameRank(name, query) > 0

/**
 * Returns the list with weak matches at its end. A match is weak when only initials or word beginnings fit the query. Otherwise the order stays. `getText`:
 * returns an item's name.
 */
export function nameSort<T>(list: T[], getText: ((item: T) => unknown) | undefined, query: unknown): T[] {
  if (!Array.isArray(list) || !asked(query).text) return list
  const below: T[] = []
  const above = list.filter(item => nameRank(getText ? getText(item) : item, query) !== 1 || !below.push(item))
  return [...above, ...below]
}

/** Returns the list with exact matches first: for "Raju", Raju comes before Nagaraju. Otherwise the order stays. */
export function wholeFirst<T>(list: readonly T[], getText: (item: T) => string, query: string): readonly T[] {
  const typed = query.trim().toLowerCase()
  function isWhole(item: T) {
    const text = getText(item)?.trim()
    return text?.length === typed.length && text.toLowerCase() === typed // the length first, for lists of 100,000
  }
  const whole = typed ? list.filter(isWhole) : []
  return whole.length > 0 ? [...whole, ...list.filter(item => !isWhole(item))] : list
}

/** Where a record keeps its initials until its name changes. As a symbol it isn't sent or copied as text. */
const known = Symbol('initials')
interface Known {
  [known]?: { name: string; initials: string }
}

function knownInitials(record: Known, name: string) {
  const kept = record[known]
  if (kept?.name === name) return kept.initials
  const initials = initialsOf(name.toLowerCase())
  if (Object.isExtensible(record)) record[known] = { name, initials }
  return initials
}

/**
 * Returns the hits so far (`current`), followed by the other items of `list` whose initials or word beginnings match the query. `getName`: returns an item's
 * name.
 */
export function addInitialHits<T>(list: T[], current: T[], getName: ((item: T) => unknown) | undefined, query: unknown): T[] {
  const hits = Array.isArray(current) ? current : []
  const { text, initials, starts } = asked(query)
  const spaced = /\S\s+\S/.test(text)
  if (!Array.isArray(list) || (!initials && !spaced)) return hits

  const found = list.filter(item => {
    if (!item) return false
    const name = getName ? getName(item) : item
    if (!name) return false
    if (typeof item !== 'object') return nameRank(name, query) === 1
    const letters = knownInitials(item, String(name))
    return (initials && letters.includes(initials)) || (spaced && letters.includes(starts) && nameRank(name, query) === 1)
  })
  if (found.length === 0) return hits
  const idOf = (item: T) => (item as { id?: unknown } | null)?.id
  const there = new Set<unknown>(hits)
  const ids = new Set(hits.map(item => String(idOf(item) ?? '')))
  const added = found.filter(item => !there.has(item) && !(idOf(item) != null && ids.has(String(idOf(item)))))
  return added.length > 0 ? [...hits, ...added] : hits
}

/** Returns a function that gives the places of the texts that contain a query. They are searched as one long text, which is ten times as fast. */
function placesIn(texts: readonly string[]) {
  const all = texts.join('\n')
  const ends = new Uint32Array(texts.length)
  for (let place = 0, end = 0; place < texts.length; place++) ends[place] = end += texts[place]!.length + 1
  return (query: string) => {
    const places: number[] = []
    let place = 0
    for (let at = all.indexOf(query); at >= 0; at = all.indexOf(query, ends[place++])) {
      while (ends[place]! <= at) place++
      places.push(place)
    }
    return places
  }
}

/**
 * Returns a function that searches the list for a typed text. Items that contain the text come first, then those whose initials or word beginnings match. An
 * empty text gives the whole list. `getText`: returns the text to search, where that is more than the name.
 */
export function nameSearch<T>(list: readonly T[], getName: (item: T) => unknown, getText = getName) {
  const lower = (get: typeof getName) => list.map(item => String(get(item) ?? '').toLowerCase())
  const names = lower(getName)
  const texts = getText === getName ? names : lower(getText)
  const containing = placesIn(texts)
  const lettered = placesIn(names.map(initialsOf))
  return (typed: string) => {
    const { text, initials, words, starts } = asked(typed)
    if (!text) return list
    const others = (places: number[]) => places.filter(place => !texts[place]!.includes(text))
    const below = new Set(initials ? others(lettered(initials)) : [])
    if (words.length >= 2) for (const place of others(lettered(starts))) if (startsInTurn(names[place]!, words)) below.add(place)
    const found = containing(text)
    for (const place of [...below].sort((one, other) => one - other)) found.push(place)
    return found.map(place => list[place]!)
  }
}

/** Returns the first letters of a name's first two words, as capitals: "Green Valley Stores" → "GV", "Raju" → "R". `none`: the text for an empty name. */
export const monogram = (name: string, none = '?') =>
  name
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, 2)
    .map(([first = '']) => first.toUpperCase())
    .join('') || none
