// Turns a sentence into commands. The stages are asked in their order, the cheapest first, until one understands the whole sentence.
import type { ParseAnswer } from '../operations.ts'
import type { VoiceCommand } from './command.ts'
import { afterOpening, dotsToCommas, inForm } from './form.ts'
import { isChosenSo, sizedLike } from './judge.ts'
import { inLatin, type Known } from './known.ts'
import { score } from './names.ts'
import { bare, isNo, isTalk, isYes, optionIn, unaddressed } from './phrases.ts'
import { inEnglish, inIndian, withEither } from './sentence.ts'
import { smallTalk } from './talk.ts'
import { tidied } from './tidy.ts'
import { unitWords } from './units.ts'

export interface Asked extends Known {
  /** Asks the service, which costs time and money. */
  parse(said: string): Promise<ParseAnswer>
}

/** Answers to the open question; "undo" is always one. */
function quick(said: string, { question, form }: Known): VoiceCommand[] | undefined {
  const words = bare(said)
  if (!words || words.split(' ').length > 3) return
  if (question?.type === 'confirm' && isYes(words)) return [{ action: 'yes' }]
  if (question && (isNo(words) || (question.type === 'retry' && words === 'skip'))) return [{ action: 'no' }] // before "no" as a unit
  if (question?.type === 'confirm' && question.isCount && unitWords.has(words)) return [{ action: 'yes', target: words }] // "grams"
  if (question?.type === 'choice') {
    const choice = optionIn(unaddressed(words)) ?? (question.labels.length === 1 && isYes(words) && 1)
    if (choice) return [{ action: 'choose', choice }]
  }
  if (words === 'undo' || (words === 'go back' && !form)) return [{ action: 'undo' }]
}

/** An option by what it is called. */
function byOption(said: string, { question }: Known): VoiceCommand[] | undefined {
  if (question?.type !== 'choice') return
  const sized = sizedLike(inLatin(said), question.labels)
  if (sized >= 0) return [{ action: 'choose', choice: sized + 1 }]
  const { customer } = question
  const name = customer === undefined ? inLatin(said) : unaddressed(bare(inLatin(said))).replace(/^the /, '')
  const scores = question.labels.map(label => score(name, label))
  const [best = 0, second = 0] = scores.toSorted((a, b) => b - a)
  const place = scores.indexOf(best)
  if (customer !== undefined && !isChosenSo(name, question.labels[place]!, customer)) return // the name of a new customer, said again
  if (best >= 0.6 && (scores.length === 1 || best - second >= 0.08)) return [{ action: 'choose', choice: place + 1 }]
}

/** The details of a new customer that are boxes of his form. His phone number can also be said with his name. */
const boxNames = String.raw`(?:city|address|(?:gst(?:in)?(?: number| no)?|pin(?: ?code)?)(?= \d)|e-?mail|state)`
const detail = new RegExp(String.raw`(?<=^new customer .*\S)[\s,]+(?=(?:phone|mobile|${boxNames}) )`, 'gi')
/** Writes a comma before each detail of a new customer, as in "new customer ravi, city mysuru". Nothing changes when only his phone number was said. */
const parted = (said: string) => (new RegExp(` ${boxNames} `, 'i').test(said) ? said.replace(detail, ', ') : said)

async function openingForm(said: string, known: Known) {
  const [, first, more] = /^([^,;]+)[,;]\s*(\S.*)$/s.exec(parted(dotsToCommas(said, []))) ?? []
  if (!first || !more || !/^(?:new|edit)\b/i.test(first)) return
  return afterOpening((await inEnglish(first, known)) ?? [], more)
}

type Stage = (said: string, known: Asked) => VoiceCommand[] | undefined | Promise<VoiceCommand[] | undefined>
/** What the page understands by itself. */
const stages: Stage[] = [quick, byOption, smallTalk, inForm, openingForm, inEnglish, inIndian]

type Understood =
  | {
      commands: VoiceCommand[]
      /** True when the page has understood the sentence without the service. */
      atOnce: boolean
    }
  | { failed: string }

/**
 * Returns the `commands` of a sentence. Asks the AI service only when the page doesn't understand the sentence by itself. When the service fails, returns its
 * message as `failed`.
 */
export async function understand(said: string, known: Asked): Promise<Understood> {
  for (const stage of stages) {
    const commands = await stage(said, known)
    if (commands) return { commands: tidied(commands, said, known), atOnce: true }
  }
  const answer = await known.parse(said)
  return answer.success ? { commands: tidied(withEither(answer.commands, said), said, known), atOnce: false } : { failed: answer.message }
}

/** True when a sentence that wasn't understood was probably meant for the bill, and not for somebody in the shop. */
export async function looksLikeBilling(said: string, known: Known) {
  const text = inLatin(said)
  if (isYes(bare(said)) || isNo(bare(said)) || isTalk(said)) return false // to somebody else
  if (/\d/.test(text) || /\b(?:price|rate|qty|quantity|discount|customer|cash|upi|credit|bill?|invoice|save|print|remove|add|total)\b/i.test(text)) return true
  if (text.trim().split(/\s+/).length > 6) return false
  const { item, choices } = await known.product(text)
  return Boolean(item) || choices.length > 0
}
