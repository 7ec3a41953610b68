// What the page knows while a sentence is said.
import type { FormBox } from '../../toolkit/rules/record-fields.ts'
import { likeness } from './alike.ts'
import type { Goods } from './judge.ts'
import { norm, phon, score, sim } from './names.ts'
import { isLatin, translit } from './script.ts'
import type { Found } from './shelf.ts'
import type { PartOfDay } from './talk.ts'

export type Question =
  /** Yes or no. `isCount`: the question is about a quantity. */
  | { type: 'confirm'; isCount?: boolean }
  /** A choice from a list of `labels`. `customer`: the name that was heard, when customers are offered for it. */
  | { type: 'choice'; labels: readonly string[]; customer?: string }
  /** A name was found nowhere, and is asked for again. */
  | { type: 'retry' }

export interface Known {
  question?: Question
  /** The products on the bill, line by line. */
  lines: readonly string[]
  /** The line that voice touched last, from 0. */
  lastLine?: number
  /** The unit by which the product of that line is sold. */
  unit?: string
  /** Voice has just added a line: a number alone is its quantity. */
  justAdded: boolean
  timeOfDay?: PartOfDay
  /** The boxes of the form that is open. */
  form?: readonly FormBox[]
  /** The bill's total. A sentence with this sum alone is said to the buyer. */
  total?: number
  /** The payment popup is open. */
  isPaying?: boolean
  /** What was said for the numbers of this sentence. */
  numbers?: ReadonlyMap<string, string>
  /** The product that a name means. */
  product(name: string): Promise<Found<Goods>>
  /** True when a name of the shop has this very word: then no other word was misheard. */
  isWord?(word: string): boolean
  /** Whether a customer is called so, or several are: with his whole name, a part of it, or a name that is only similar. */
  isCustomer?(name: string): Promise<false | 'whole' | 'part' | 'like'>
}

/** What was said, in Latin letters, whatever its script. */
export const inLatin = (said: string) => (isLatin(said) ? said : translit(said))

/** Words for the line that was touched last. */
export const isLast = /^(?:the )?(?:last(?: item| one| 1| wala)?|(?:that|this)(?: item| one| 1)?|it|woh?|yeh?|[ui]sko)$/

/**
 * Returns the number of the bill's line that a name means, 1 for the first line. `name`: in lowercase. "it" and "last item" mean the line that voice touched
 * last. Undefined when no line fits, or lines of different products do.
 */
export function lineNamed(name: string, { lines, lastLine }: Pick<Known, 'lines' | 'lastLine'>) {
  if (lines.length === 0) return
  if (isLast.test(name)) return (lastLine ?? lines.length - 1) + 1
  const scores = lines.map(line => score(name, line))
  const best = Math.max(...scores)
  const place = scores.indexOf(best)
  const isOther = scores.some((other, at) => other > best - 0.05 && lines[at] !== lines[place])
  return best >= 0.72 && !isOther ? place + 1 : undefined
}

const namingWords = (name: string) =>
  norm(name)
    .split(' ')
    .filter(word => word.length >= 3 && !/^\d+$/.test(word))

/**
 * True when the sentence `said` names this line of the bill. Half of the words in the line's name are enough. `added`: the name of a product that the sentence
 * adds. A single word is enough, too, if it isn't in `added`.
 */
export function isNamed(line: string, said: string, added = '') {
  const counted = namingWords(line)
  const spoken = norm(inLatin(said)).split(' ')
  const others = namingWords(added)
  const isSaid = (word: string) => spoken.some(other => sim(word, other) >= 0.8 || (phon(word) !== '' && phon(word) === phon(other)))
  const isOwn = (word: string) => spoken.some(other => likeness(other, word) > 1) && !others.some(other => likeness(other, word) > 1)
  return counted.some(isOwn) || (counted.length > 0 && counted.filter(isSaid).length >= counted.length / 2)
}
