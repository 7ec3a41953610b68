// Turns spoken numbers into digits.
import { hindiNumber } from './number-words.ts'

const small = 'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(' ')
const tens = 'twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')
const values: Record<string, number> = {
  ...Object.fromEntries(small.map((word, value) => [word, value])),
  ...Object.fromEntries(tens.map((word, place) => [word, (place + 2) * 10])),
}
const scales: Record<string, number> = { hundred: 100, thousand: 1000, lakh: 1e5, crore: 1e7 }
const scale = Object.keys(scales).join('|')
const word = [...tens, ...small.toReversed(), scale].join('|')
const run = new RegExp(String.raw`\b(?:${word})(?:\s*(?:${word}))*\b`)
const counted = 'plates?|pieces?|pcs|nos|kgs?|packets?|strips?|bottles?|box|boxes|cups?|glass|glasses'

/** "Two fifty" and "twelve fifty" are hundreds, of which nobody says the word. */
const leavesHundred = (group: number, value: number) => (group > 0 && group < 10 && value >= 10) || (group > 10 && group < 20 && value >= 20)

function valueOfRun(text: string) {
  const said = text.match(new RegExp(word, 'g'))!
  if (said.length >= 6 && said.every(word => values[word]! < 10)) return said.map(word => values[word]).join('') // of a phone
  let total = 0
  let group = 0
  for (const word of said) {
    if (word === 'hundred') group = (group || 1) * 100
    else if (scales[word]) {
      total += (group || 1) * scales[word]
      group = 0
    } else group = leavesHundred(group, values[word]!) ? group * 100 + values[word]! : group + values[word]!
  }
  return total + group
}

const plainNumber = new RegExp(String.raw`^(?:(?:${tens.join('|')})\s*)?(?:${small.join('|')})?$|${scale}`)
/** True for a number that may be meant in two ways: "two fifty", "one two". */
export const isRunTogether = (said: string) => run.test(said) && !plainNumber.test(said)

const underHundred = `(?:${tens.join('|')})(?: (?:${small.slice(1, 10).join('|')}))?|${small.slice(10).join('|')}`
const withPaise = new RegExp(`^(.+) (${underHundred})$`)
/** Returns a sum that was said with paise: "twenty seven fifty" → 27.5. Undefined when no paise were said. */
export function moneyIn(said: string) {
  const [, rupees = '', paise = ''] = isRunTogether(said) ? (withPaise.exec(said) ?? []) : []
  return rupees && Number(valueOfRun(rupees)) >= 20 ? Number(valueOfRun(rupees)) + Number(valueOfRun(paise)) / 100 : undefined
}

/** "Fifty two", "two fifty" and "hundred two" are one number. */
const goesOn = (before: number, value: number) => before % 100 === 0 || (before >= 20 && before % 10 === 0 && value < 10) || leavesHundred(before, value)
/** "Two three" are two of them. */
function numbersOf(text: string) {
  if (moneyIn(text) !== undefined || String(valueOfRun(text)).length >= 6) return [text]
  const numbers: string[] = []
  for (const next of text.match(new RegExp(word, 'g'))!) {
    const last = numbers.at(-1)
    if (next === 'hundred' && last?.includes(next))
      numbers.splice(-1, 1, last.replace(/ \w+$/, ''), `${last.split(' ').at(-1)} ${next}`) // said twice
    else if (last && (values[next] === undefined || goesOn(Number(valueOfRun(last)), values[next]))) numbers.splice(-1, 1, `${last} ${next}`)
    else numbers.push(next)
  }
  return numbers
}

/** Removes the commas within numbers: "12,34,567" → "1234567". */
export const withoutCommas = (text: string) => text.replace(/(\d),(?=(?:\d\d,)*\d{3}(?!\d))/g, '$1')

const digit = small.slice(0, 10).join('|')
const repeated = (times: string) => new RegExp(String.raw`\b${times} (${digit}|\d)\b`, 'g')
const [twice, thrice] = [repeated('double'), repeated('triple')]
/** "Ninety eight" is 98, and "forty one one" 411. */
const oneByOne = (said: string) =>
  said
    .match(new RegExp(word, 'g'))!
    .map((word, at, all) => {
      const [value, next = 0] = [values[word]!, values[all[at + 1] ?? '']]
      return value >= 20 && next > 0 && next < 10 ? value / 10 : value
    })
    .join('')
/** Returns the digits of a phone number or PIN code, said one by one or in pairs: "ninety eight double four oh one" → "984401". */
export function digitsIn(said: string) {
  const text = said
    .toLowerCase()
    .replace(/(?<=[a-z])-(?=[a-z])/g, ' ')
    .replace(/\b(?:oh?|shunya)\b/g, 'zero')
    .replace(twice, '$1 $1')
    .replace(thrice, '$1 $1 $1')
  const digits = /hundred|thousand/.test(text) ? text : text.replace(new RegExp(run, 'g'), oneByOne) // "five sixty thousand one" is a PIN code
  return wordsToDigits(digits).replace(/\D/g, '')
}

const ofPhone = String.raw`(?:(?:double |triple )?(?:${[...tens, ...small.toReversed()].join('|')}|oh?|\d+))`
const spokenPhone = new RegExp(String.raw`\b${ofPhone}(?: ${ofPhone})+\b`, 'g')
/** Returns the ten digits of a mobile number without its country's code: "+91 984-501-2345" → "9845012345". Undefined for all other numbers. */
export const mobileIn = (digits: string) => /^(?:91|0)?([6-9]\d{9})$/.exec(digits)?.[1]
/** Writes a mobile number that was said in words, or heard as "+91 984-501-2345", as its ten digits. Expects small letters; other numbers stay as they are. */
export const withPhone = (text: string) =>
  text
    .replace(spokenPhone, said => (/[a-z]/.test(said) && /^[6-9]\d{9}$/.test(digitsIn(said)) ? digitsIn(said) : said))
    .replace(/\+?\d[\d -]*\d/g, said => (/[+-]/.test(said) && mobileIn(said.replace(/\D/g, ''))) || said)

// ---- in Hindi

const weighed = '(?:kgs?|kilos?|lit(?:re|er)s?|ltr|plates?|dozen)'
const isWeighed = new RegExp(`^${weighed}$`)
const isCounted = new RegExp(`^(?:${counted}|${weighed}|grams?|packs?|pav|paav)$`)
const whole = new Map(Object.entries({ dedh: 1.5, derh: 1.5, dhai: 2.5, dhaai: 2.5, adhai: 2.5 }))
/** What such a word adds to the number behind it, and what it is before a unit. */
const beside = new Map<string, [added: number, alone?: number]>([
  ['sava', [0.25, 1.25]],
  ...['saade', 'sadhe', 'saadhe', 'sade'].map((word): [string, [number]] => [word, [0.5]]),
  ...['paune', 'pauna', 'pone'].map((word): [string, [number, number]] => [word, [-0.25, 0.75]]),
])
const times = new Map(Object.entries({ sau: 100, hazaar: 1000, hazar: 1000, hajar: 1000, hajaar: 1000 }))
/** "Hata do", "de do": take away, give. */
const givesBefore = /^(?:de|kar|hata|bana|nikal|likh|laga|lagaa|rakh|bhej|bata|jod|chadha|maar|mar|badal|bol|pack|discount)$/

type Read = [value: number, words: number]

function partAt(words: readonly string[], at: number): Read | undefined {
  const [said = '', next = ''] = words.slice(at)
  const complete = whole.get(said)
  if (complete) return [complete, 1]
  const [added, alone] = beside.get(said) ?? []
  const number = /^\d+$/.test(next) ? Number(next) : hindiNumber(next)
  if (added !== undefined) return number ? [number + added, 2] : alone && (isWeighed.test(next) || times.has(next)) ? [alone, 1] : undefined
  if (said === 'do' && givesBefore.test(words[at - 1] ?? '')) return
  // Also a can: only what stands behind it, or nothing, makes it a number.
  if (said === 'tin' && !(/^(?:$|aur$|and$)/.test(next) || isCounted.test(next) || times.has(next))) return
  if (said === 'tin' && /^\d/.test(words[at - 1] ?? '')) return
  const value = hindiNumber(said) ?? (/^\d+$/.test(said) && times.has(next) ? Number(said) : undefined)
  return value ? [value, 1] : undefined
}

/** "Ek hazaar do sau pachas"; numbers that are only said one after the other stay apart. */
function chainAt(words: readonly string[], from: number): Read | undefined {
  let [total, at, last] = [0, from, Number.POSITIVE_INFINITY]
  for (;;) {
    const [value, used] = partAt(words, at) ?? [1, 0] // "sau" alone is a hundred
    const isMore = at === from || Number.isInteger(value)
    const unit = times.get(words[at + used] ?? '')
    if (!isMore || (used === 0 && !unit) || (unit && unit >= last)) break // "do sau teen sau" are two
    at += used
    if (!unit) {
      total += used && value
      break
    }
    total += value * unit
    at++
    last = unit
    if (!Number.isInteger(value)) break // "dhai sau" is complete
  }
  return at > from ? [total, at - from] : undefined
}

function fromHindi(text: string, note: (words: string, value: number) => string) {
  return text
    .split(/([,;]+\s*)/)
    .map(clause => {
      const words = clause.split(' ')
      const read: string[] = []
      for (let at = 0; at < words.length; ) {
        const [value, used] = chainAt(words, at) ?? []
        read.push(used ? note(words.slice(at, at + used).join(' '), value!) : words[at]!)
        at += used ?? 1
      }
      return read.join(' ')
    })
    .join('')
}

// ---- a sentence

/** Parts of a kilo, a litre or a plate, as a shop says them. */
const parts: Record<string, number> = { quarter: 0.25, paav: 0.25, pav: 0.25, pao: 0.25 }
const part = new RegExp(String.raw`\b(?:an? |one )?(${Object.keys(parts).join('|')}) (?=${weighed}\b)`, 'g')
const signs: Record<string, number> = { '¼': 0.25, '½': 0.5, '¾': 0.75 }
/**
 * Writes fractions as decimals: "½" and "1/2" become "0.5". "50/500" stays, for it is a name. `note` gets each fraction such as "1/2" and its value, and
 * returns the text to write instead.
 */
export const withoutFractions = (text: string, note = (_said: string, value: number) => String(value)) =>
  text
    .replace(/(\d*) ?([¼½¾])/g, (_all, before, sign) => `${Number(before) + signs[sign]!}`)
    .replace(/(?<![\d./])(?:(\d+) )?(1\/[248]|3\/[48])(?![\d./])/g, (said, before, part) => note(said, Number(before ?? 0) + part[0] / part[2]))
/** "One hundred and twenty five" */
const andMore = new RegExp(String.raw`\b(${scale}) and (?=\d|(?:${word})\b)`, 'g')
/** "2 thousand 500", "1.5 lakh" */
const scaled = new RegExp(String.raw`\b\d+(?:\.\d+)? (?:${scale})\b(?: \d+(?: (?:${scale}))?\b)*`, 'g')
const ofScaled = new RegExp(`([\\d.]+)(?: (${scale}))?`, 'g')
const valueOfScaled = (said: string) => [...said.matchAll(ofScaled)].reduce((sum, [, number, scale = '']) => sum + Number(number) * (scales[scale] ?? 1), 0)
/** In a whole sentence "cash 1 thousand 500 UPI" is two numbers. */
const asOneNumber = (said: string) => said.replace(andMore, '$1 ').replace(scaled, said => String(valueOfScaled(said)))
/** "Thirty two and a half" */
const andHalf = new RegExp(String.raw`\b(\d+|(?:(?:${tens.join('|')}) )?(?:${small.slice(1).join('|')})|${tens.join('|')}) and (?:a )?half\b`, 'g')
/** "2 kg 500 gram" is one weight. */
const twofold = /\b(\d+) ?(kgs?|kilos?|lit(?:re|er)s?|ltr|l) (?:and )?(\d{1,3}) ?(?:g|gms?|grams?|ml)\b/g

interface InDigits {
  text: string
  /** What was said for a number: "Das Traders" are no 10 traders. */
  words: ReadonlyMap<string, string>
}

/**
 * Writes the numbers in a text as digits: "one and a half kg" → "1.5 kg". Expects small letters. Returns the `text`, and in `words` the spoken words for each
 * number. "two three" becomes "2 3", or 5 when `apart` is false.
 */
export function inDigits(said: string, { apart = true } = {}): InDigits {
  const words = new Map<string, string>()
  const note = (word: string, value: number | string) => {
    if (!words.has(String(value)) || isRunTogether(word.trim())) words.set(String(value), word.trim())
    return String(value)
  }
  const english = withoutFractions(apart ? said : asOneNumber(said), note)
    .replace(andHalf, (_all, number) => String((Number(number) || Number(valueOfRun(number))) + 0.5))
    .replace(/\b(?:half(?: an?(?= ))?|aa?dha)\b/g, word => note(word, 0.5))
    .replace(part, (_all, word: string) => `${parts[word]} `)
    .replace(new RegExp(String.raw`\btoo? (?=(?:${counted})\b)`, 'g'), '2 ')
    .replace(twice, '$1 $1')
    .replace(new RegExp(run, 'g'), said =>
      (apart ? numbersOf(said) : [said]).map(number => `${note(number, (!apart && moneyIn(number)) || valueOfRun(number))} `).join(''),
    )
  const text = fromHindi(withoutCommas(english.replace(/\s+/g, ' ').trim()), note)
    .replace(twofold, (_all, whole, unit, more) => `${Number(whole) + Number(more) / 1000} ${unit}`)
    .replace(/\s+/g, ' ')
    .trim()
  return { text, words }
}
/**
 * Writes the numbers of a text in small letters as digits: "twenty five kg" → "25 kg", and with paise "twenty seven fifty" → "27.5". Other numbers that follow
 * each other are added up: "two three" → "5".
 */
export const wordsToDigits = (text: string) => inDigits(text, { apart: false }).text

const named = (name: string, word: (number: string) => string | undefined) => name.replace(/(?<!\S)[\d.]+(?!\S)/g, number => word(number) ?? number)
/**
 * Returns how a name with numbers may be written, the likeliest first: as it was said, with digits, with English words. `words`: what was said for each number.
 */
export const spellingsOf = (name: string, words: ReadonlyMap<string, string> = new Map()) => [
  ...new Set([named(name, number => words.get(number)), name, named(name, number => small[Number(number)])]),
]
