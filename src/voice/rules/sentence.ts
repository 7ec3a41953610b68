// A sentence is cut into clauses, and each is understood by itself. One clause that isn't understood leaves the whole sentence to others.
import { commandOf } from './clauses.ts'
import type { VoiceCommand } from './command.ts'
import type { Known } from './known.ts'
import { numberOf } from './number-words.ts'
import { joined, wordsToDigits } from './numbers.ts'
import { productIn, quantityIn } from './products.ts'
import { isLatin, translit } from './script.ts'

const article = '(?:the |an? )?'
const eway = String.raw`e ?way(?: bill)?\b`
const between = String.raw`(?:\s*,)?\s*`
/** What is said in many ways, made one; in this order. */
const rewrites: [RegExp, string][] = [
  [/([a-z])-(?=[a-z])/g, '$1 '],
  [/\b(alt|ctrl|control|shift|option)\s*(?:\+|plus\b)\s*/g, '$1 '],
  [new RegExp(String.raw`\badd ${article}${eway}`, 'g'), 'addeway'],
  [new RegExp(String.raw`\badd ${article}irn\b`, 'g'), 'addirn'],
  [new RegExp(String.raw`\b(?:draft|hold)${between}(?:and|&|with) (?:print )?(?:the )?kot\b`, 'g'), 'draft with kot'],
  [/\b(?:put|keep|save) it (?:as|in|on) (?:a )?draft\b/g, 'save draft'],
  [new RegExp(String.raw`\bsave${between}(?:(?:and|&|n|plus|then)\b)? ?(?:the bill)? ?(?:and )?print\b`, 'g'), 'print it'],
  [new RegExp(String.raw`\bprint${between}(?:(?:and|&|n|plus|then)\b)? ?save\b`, 'g'), 'print it'],
  [new RegExp(String.raw`\bsave${between}(?:(?:and|&|n|plus|then)\b)? ?share\b`, 'g'), 'share'],
  [new RegExp(String.raw`\bshare${between}(?:(?:and|&|n|plus|then)\b)? ?save\b`, 'g'), 'share'],
  [new RegExp(String.raw`\bsave${between}(?:(?:and|&|n|plus|with)\b)? ?${eway}`, 'g'), 'save eway'],
  [/\bsave (?:(?:and|&) )?close\b/g, 'save'],
  [/ (rest|balance|remaining|baaki|baki|bakki)\b/g, ', $1'],
]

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

async function inClauses(clauses: string[], understand: (clause: string) => Promise<VoiceCommand | undefined>) {
  const commands: VoiceCommand[] = []
  for (const clause of clauses) {
    const last = commands.at(-1)
    const quantity = last?.action === 'add_item' && last.qty === undefined ? quantityIn(clause) : undefined
    if (quantity !== undefined) {
      last!.qty = quantity // "sugar, 2 kg"
      continue
    }
    const command = await understand(clause)
    if (!command) return
    commands.push(command)
  }
  return commands.length > 0 ? commands : undefined
}

const note = /^\s*(?:add (?:a )?|special )?(?:note|remarks?)\b(?: is\b)?\s*[:-]?\s*(\S.*?)[.\s]*$/is
const polite = /^(?:(?:ok|okay|please|now|bhai|sir|madam|add|put|give)\b\s*)+|\s*\b(?:please|sir|bhai)$/g

/** A sentence in Latin letters. */
export async function inEnglish(said: string, known: Known): Promise<VoiceCommand[] | undefined> {
  if (!isLatin(said)) return
  const [, text] = note.exec(said) ?? []
  if (text) return [{ action: 'set_note', text }]
  const spoken = plain(said)
  // Who is entered as Seven Hills Stores keeps his name.
  const counted = /^new (?:customer|product)\b/.test(spoken) ? joined(spoken) : wordsToDigits(spoken)
  const sentence = rewrites.reduce((text, [from, to]) => text.replace(from, to), counted)
  if (!sentence || wordCount(sentence) > 24) return
  const clauses = cut(sentence, 'and then|then|and|also|plus').map(clause => clause.replace(polite, '').trim())
  return inClauses(clauses.filter(Boolean), clause => commandOf(clause, known))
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
      .filter(word => !fillers.has(word))
      .map(word => short[word] ?? numberOf(word) ?? word)
      .join(' '),
  )
  return inClauses(clauses.filter(Boolean), clause => productIn(clause, known, true))
}
