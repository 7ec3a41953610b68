// A sentence is cut into clauses, and each is understood by itself. One clause that isn't understood leaves the whole sentence to others.
import { commandOf } from './clauses.ts'
import type { VoiceCommand } from './command.ts'
import type { Known } from './known.ts'
import { score } from './names.ts'
import { numberOf } from './number-words.ts'
import { joined, wordsToDigits } from './numbers.ts'
import { productIn, quantityIn, units } from './products.ts'
import { isLatin, translit } from './script.ts'

const article = '(?:the |an? )?'
const eway = String.raw`e ?way(?: bill)?\b`
const between = String.raw`(?:\s*,)?\s*`
const along = String.raw`${between}(?:(?:and|&|n|plus|then)\b)? ?`
const way = '(?:cash|upi|credit|card|g ?pay|phone ?pe|paytm)'
const sum = String.raw`\d+(?:\.\d+)?`
/** What is said in many ways, made one; in this order. */
const rewrites: [RegExp, string][] = [
  [/([a-z])-(?=[a-z])/g, '$1 '],
  [/\b(alt|ctrl|control|shift|option)\s*(?:\+|plus\b)\s*/g, '$1 '],
  [new RegExp(String.raw`\badd ${article}${eway}`, 'g'), 'addeway'],
  [new RegExp(String.raw`\badd ${article}irn\b`, 'g'), 'addirn'],
  [new RegExp(String.raw`\b(?:draft|hold)${between}(?:and|&|with) (?:print )?(?:the )?kot\b`, 'g'), 'draft with kot'],
  [/\b(?:put|keep|save) it (?:as|in|on) (?:a )?draft\b/g, 'save draft'],
  [new RegExp(String.raw`\bsave${along}(?:the bill)? ?(?:and )?print\b`, 'g'), 'print it'],
  [new RegExp(String.raw`\bprint${along}save\b`, 'g'), 'print it'],
  [new RegExp(String.raw`\bsave${along}share\b`, 'g'), 'share'],
  [new RegExp(String.raw`\bshare${along}save\b`, 'g'), 'share'],
  [new RegExp(String.raw`\bsave${between}(?:(?:and|&|n|plus|with)\b)? ?${eway}`, 'g'), 'save eway'],
  [new RegExp(String.raw`\bsave${along}close\b`, 'g'), 'save'],
  [/ (rest|balance|remaining|baaki|baki|bakki)\b/g, ', $1'],
  [new RegExp(String.raw`(?<=(?:^|, ?)(?:${way} ${sum} )*)(${way} ${sum}) (?=${way}\b)|\b(${sum} ${way}) (?=${sum} ${way}\b)`, 'g'), '$1$2, '],
]

const count = String.raw`(\d+(?:\.\d+)?)(?: (${units}))?`
/** "2 plates, no, 3": what was said last counts. */
const corrected = new RegExp(String.raw`\b${count}[ ,]+(?:(?:no|nahi|sorry|actually|i mean)\b[ ,]+)+${count}(?![\d.])`, 'g')
const lastSaid = (text: string) => text.replace(corrected, (_all, _first, unit, last, own = unit) => (own ? `${last} ${own}` : last))

const plain = (text: string) =>
  text
    .toLowerCase()
    .replace(/[“”"!?]/g, ' ')
    .replace(/\brs\./g, 'rs ')
    .replace(/\.(?!\d)/g, ',')
    .replace(/\s+/g, ' ')
    .trim()
const wordCount = (text: string) => text.split(' ').length
const cut = (text: string, words: string) =>
  text
    .split(new RegExp(String.raw`[,;]|\b(?:${words})\b`))
    .map(clause => clause.trim())
    .filter(Boolean)

/** "Head and Shoulders" is one product, though each half would find it. */
async function isOneName(first: VoiceCommand | undefined, second: VoiceCommand, known: Known) {
  if (first?.action !== 'add_item' || first.qty !== undefined || second.action !== 'add_item') return false
  const whole = `${first.name} ${second.name}`
  const { item } = await known.product(whole)
  return item !== undefined && score(whole, item.name) >= 0.8
}

async function inClauses(clauses: string[], known: Known, understand: (clause: string, last?: VoiceCommand) => Promise<VoiceCommand | undefined>) {
  const commands: VoiceCommand[] = []
  for (const clause of clauses) {
    const last = commands.at(-1)
    const quantity = last?.action === 'add_item' && last.qty === undefined ? quantityIn(bare(clause)) : undefined
    if (quantity) {
      Object.assign(last!, quantity) // "sugar, 2 kg"
      continue
    }
    const command = await understand(clause, last)
    if (!command) return
    if (await isOneName(last, command, known)) Object.assign(last!, command, { name: `${last!.name} ${command.name}` })
    else commands.push(command)
  }
  return commands.length > 0 ? commands : undefined
}

const note = /^\s*(?:add (?:a )?|special )?(?:note|remarks?)\b(?: is\b)?\s*[:-]?\s*(\S.*?)[.\s]*$/is
const polite = /^(?:(?:ok|okay|please|now|bhai|sir|madam|(?:add|put|give)(?: me| him| her)?)\b\s*)+|\s*\b(?:please|sir|bhai)$/g
const adds = /^(?:\w+ )?(?:add|put|give)\b/
/** "7 only" is seven, and "one more salt" another one; "hold only" is an order of its own. */
const bare = (clause: string) =>
  clause
    .replace(polite, '')
    .replace(/^(?!hold|draft|print)(.+) only$/, '$1')
    .replace(/^another (?=\S)/, '1 ')
    .replace(/^(\d+) more (?=\S)|(?<=\S \d+) more$/, '$1 ')
    .trim()

/** "Remove salt and sugar" takes both away. */
async function nextCommand(clause: string, last: VoiceCommand | undefined, known: Known) {
  const command = await commandOf(bare(clause), known)
  const isRemoved = last?.action === 'remove_item' && !adds.test(clause) && (!command || (command.action === 'add_item' && command.qty === undefined))
  return isRemoved ? commandOf(`remove ${bare(clause)}`, known) : command
}

/** A sentence in Latin letters. */
export async function inEnglish(said: string, known: Known): Promise<VoiceCommand[] | undefined> {
  if (!isLatin(said)) return
  const [, text] = note.exec(said) ?? []
  if (text && !/^(?:it|this|that)?\s*(?:down)?$/i.test(text)) return [{ action: 'set_note', text }]
  const spoken = plain(said)
  // Who is entered as Seven Hills Stores keeps his name.
  const counted = /^new (?:customer|product)\b/.test(spoken) ? joined(spoken) : wordsToDigits(spoken)
  const sentence = rewrites.reduce((text, [from, to]) => text.replace(from, to), lastSaid(counted))
  if (!sentence || wordCount(sentence) > 24) return
  const clauses = cut(sentence, 'and then|then|and|also|plus').filter(bare)
  return inClauses(clauses, known, (clause, last) => nextCommand(clause, last, known))
}

/** Said in passing, and too short to be a number anywhere else. */
const short: Record<string, number> = { oru: 1, pach: 5, eelu: 7 }
const fillers = new Set(
  'kilo kg keji packet paket pyaket pis piece chahiye chaahie dijiye dijie dena bhi beku kodi kottu vendum kodunga kavali ivvandi ondhu'.split(' '),
)

/** Products and quantities in an Indian script; all else there is for the service. */
export async function inIndian(said: string, known: Known): Promise<VoiceCommand[] | undefined> {
  if (isLatin(said)) return
  const sentence = plain(translit(said).replace(/\b(?:de do|daa?l do|kar do|de dijiye|kodi saku)\b/g, ' '))
  if (!sentence || wordCount(sentence) > 16) return
  const clauses = cut(sentence, 'aur|matt?hu|mattu|innu|um').map(clause =>
    clause
      .split(' ')
      .map(word => short[word] ?? numberOf(word) ?? word)
      .filter((word, at, all) => !fillers.has(String(word)) || (/^(?:kilo|kg)$/.test(String(word)) && Number(all[at - 1]) > 0))
      .join(' '),
  )
  return inClauses(clauses.filter(Boolean), known, clause => productIn(clause, known, true))
}
