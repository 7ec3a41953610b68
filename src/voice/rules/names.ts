// Tells how well a spoken name fits one that the shop has. Speech writes names as it hears them: "biskut" is a Biscuit. Names that are compared often are kept
// with their words, for 100,000 products share some thousands of them.

/** Returns a text for comparing: in lower case, without what is in brackets. Only a–z, digits and Indian letters stay. */
export const norm = (text: string | null | undefined) =>
  (text ?? '')
    .toLowerCase()
    .replace(/\([^)]*\)/g, ' ')
    .replace(/[^a-z0-9\s\u0900-\u0dff]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()

const alike = { ph: 'f', kh: 'k', gh: 'k', ck: 'k', q: 'k', c: 'k', sh: 's', zh: 's', z: 's' } as Record<string, string>
/** Writes words as they sound, mostly without vowels: "biscuit" and "biskut" → "bskt". Words that sound alike become equal. */
export const phon = (text: string | null | undefined) =>
  norm(text)
    .replace(/ph/g, 'f')
    .replace(/kh|gh|q|ck|c/g, pair => alike[pair]!)
    .replace(/sh|zh|z/g, pair => alike[pair]!)
    .replace(/th/g, 't')
    .replace(/dh/g, 'd')
    .replace(/bh/g, 'b')
    .replace(/w/g, 'v')
    .replace(/(.)\1+/g, '$1')
    .replace(/(?<=[^aeiouy ])[aeiouy]+/g, '')
    .replace(/ +/g, ' ')

let row = new Uint16Array(64)
function distance(a: string, b: string) {
  if (a.length > b.length) [a, b] = [b, a]
  if (row.length <= a.length) row = new Uint16Array(a.length * 2)
  for (let i = 0; i <= a.length; i++) row[i] = i
  for (let j = 1; j <= b.length; j++) {
    const code = b.charCodeAt(j - 1)
    let before = j - 1
    row[0] = j
    for (let i = 1; i <= a.length; i++) {
      const here = row[i]!
      row[i] = a.charCodeAt(i - 1) === code ? before : 1 + Math.min(before, here, row[i - 1]!)
      before = here
    }
  }
  return row[a.length]!
}

/** Returns how alike two words are by their letters, from 0 (all differ) to 1 (equal). */
export function sim(a: string, b: string) {
  const longer = Math.max(a.length, b.length)
  return a === b ? 1 : 1 - distance(a, b) / longer
}

const wordsOf = (text: string) => (text ? text.split(' ') : [])
const hasDigit = (word: string) => /\d/.test(word)
const unlettered = (word: string) => word.replace(/[a-z]/g, '')

interface Word {
  text: string
  sound: string
  /** "650mg" is also said as 650. */
  digits: string
}
const wordOf = (text: string): Word => ({ text, sound: phon(text), digits: hasDigit(text) ? unlettered(text) : '' })

/** How one spoken word fits one of a name. */
function wordFit(said: Word, word: Word) {
  if (said.text === word.text) return 1
  const sounds = said.sound !== '' && said.sound === word.sound ? 0.9 : 0
  const begins = said.text.length >= 3 && word.text.startsWith(said.text) ? 0.88 : 0
  const most = Math.min(said.text.length, word.text.length) / Math.max(said.text.length, word.text.length)
  const least = Math.max(sounds, begins)
  return most <= least ? least : Math.max(least, sim(said.text, word.text))
}

const [perWord, perName] = [0.65, 0.35]
const otherNumber = 0.55
const sameSound = 0.93
const top = 0.99

// ---- many names

/**
 * Makes an empty store of names, which `closest` needs. `add` takes a name in, and returns its entry for the list that `closest` searches. `has` is true for a
 * word of any name.
 */
export function lexicon() {
  const words: Word[] = []
  const places = new Map<string, number>()
  const names = new Map<string, { text: string; words: number[] }>()
  const placeOf = (text: string) => {
    let place = places.get(text)
    if (place === undefined) {
      place = words.push(wordOf(text)) - 1
      places.set(text, place)
    }
    return place
  }
  return {
    words,
    /** True for a word of any name. */
    has: (word: string) => places.has(word),
    /** Returns the name's entry for a `NameList`. */
    add(name: string) {
      let known = names.get(name)
      if (!known) {
        const text = norm(name)
        known = { text, words: wordsOf(text).map(placeOf) }
        names.set(name, known)
      }
      return known
    },
  }
}
export type Lexicon = ReturnType<typeof lexicon>
type Read = ReturnType<Lexicon['add']>

export interface Hit {
  /** The name's place in the list. */
  at: number
  score: number
}

/** Work on many names pauses after so many. */
export const piece = 2000
/** Whole names take longer. */
const pieceOfNames = 200

export type NameList = readonly Read[]

/**
 * Finds the `count` names in a list that are most like what was said. Returns their places and scores, best first, none below `floor`. Pauses now and then, for
 * lists may be long.
 */
export function* closest(said: string, list: NameList, { words }: Lexicon, { count = 6, floor = 0.5 } = {}): Generator<void, Hit[]> {
  const query = norm(said)
  const asked = wordsOf(query).map(wordOf)
  if (asked.length === 0) return floor > 0 ? [] : list.slice(0, count).map((_name, at) => ({ at, score: 0 }))
  const fits: Float64Array[] = []
  for (const word of asked) {
    const fit = new Float64Array(words.length)
    for (let at = 0; at < words.length; at++) {
      fit[at] = wordFit(word, words[at]!)
      if (at % piece === piece - 1) yield
    }
    fits.push(fit)
  }
  /** Spoken numbers, each with the words that have it. */
  const numbers = asked
    .filter(({ text }) => hasDigit(text))
    .map(({ text, digits }) => words.map(word => word.text === text || (digits !== '' && word.digits === digits)))
  yield

  // What each name has at least, and at most: how alike the whole names are takes longest, and is asked only where it can still matter.
  const least = new Float64Array(list.length)
  const most = new Float64Array(list.length)
  const factorOf = ({ words: own }: Read) => (numbers.some(has => !own.some(word => has[word])) ? otherNumber : 1)
  const leaders = leading(count, floor)
  for (let at = 0; at < list.length; at++) {
    if (at % piece === piece - 1) yield
    const name = list[at]!
    const { text, words: own } = name
    if (text === '') continue
    let sum = 0
    for (const fit of fits) {
      let highest = 0
      for (const word of own) if (fit[word]! > highest) highest = fit[word]!
      sum += highest
    }
    const byWords = (sum / asked.length) * perWord
    const length = Math.min(text.length, query.length) / Math.max(text.length, query.length)
    const whole = own.length === asked.length ? Math.max(length, sameSound) : length
    const factor = factorOf(name)
    const inside = text.startsWith(query) ? 0.92 : text.includes(query) ? 0.86 : 0
    least[at] = text === query ? 1 : Math.min(Math.max(inside, byWords) * factor, top)
    most[at] = Math.max(least[at]!, (byWords + perName * whole) * factor)
    leaders.add(least[at]!)
  }

  // Band by band from the top: as soon as enough are found there, those below can't be among the best.
  const hits: Hit[] = []
  const exact = leading(count, leaders.bar)
  let looked = 0
  for (let above = Number.POSITIVE_INFINITY, from = 0.95; above > exact.bar; above = from, from -= 0.05) {
    for (let at = 0; at < list.length; at++) {
      if (most[at]! >= above || most[at]! < from || most[at]! < exact.bar || list[at]!.text === '') continue
      if (++looked % pieceOfNames === 0) yield
      const { text, words: own } = list[at]!
      const sounds = own.length === asked.length && own.every((word, place) => words[word]!.sound === asked[place]!.sound)
      const whole = perName * Math.max(sim(query, text), sounds ? sameSound : 0)
      const score = least[at] === 1 ? 1 : Math.min(Math.max(least[at]!, (byWordsOf(own) + whole) * factorOf(list[at]!)), top)
      exact.add(score)
      if (score >= exact.bar) hits.push({ at, score })
    }
    yield
  }
  return hits.sort((a, b) => b.score - a.score || a.at - b.at).slice(0, count)

  function byWordsOf(own: readonly number[]) {
    const sum = fits.reduce((sum, fit) => sum + Math.max(...own.map(word => fit[word]!)), 0)
    return (sum / asked.length) * perWord
  }
}

/** What a score must reach to be among the best. */
function leading(count: number, floor: number) {
  const scores: number[] = []
  return {
    bar: floor,
    add(score: number) {
      if (score < this.bar) return
      scores.push(score)
      if (scores.length < count * 4) return
      scores.sort((a, b) => b - a).length = count
      this.bar = Math.max(floor, scores.at(-1)!)
    },
  }
}

/** Runs a generator to its end without a pause, and returns its result. */
export function atOnce<Answer>(work: Generator<void, Answer>): Answer {
  for (;;) {
    const { done, value } = work.next()
    if (done) return value
  }
}

/** Returns how well a spoken name fits `name`, from 0 to 1; 1 only for the same name. */
export function score(said: string, name: string) {
  const words = lexicon()
  return atOnce(closest(said, [words.add(name)], words, { count: 1, floor: 0 }))[0]?.score ?? 0
}
