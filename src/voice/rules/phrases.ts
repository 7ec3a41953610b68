// Recognises short answers in the languages that a counter hears, and phrases that order nothing.
import { isLatin, translit, withoutJoiners } from './script.ts'

const listed = (text: string) => new Set(text.split(',').map(word => word.trim()))

const yesWords = listed(
  `yes, yeah, yep, yup, ok, okay, okey, haan, han, haa, ha, hanji, haanji, ji, theek hai, thik hai, howdu, houdu, hoon, hu, sari, seri, aamaa, aama, amam,
  aamam, avunu, aunu, sare, confirm, confirmed, done, sure, correct, bilkul, sahi hai, kar do,
  haan kar do, हाँ, हां, हा, जी, ठीक है, ಹೌದು, ಹೂಂ, ಸರಿ, ஆமா, ஆமாம், சரி, అవును, సరే, అలాగే, അതെ, ശരി, होय, हो, હા`,
)
const noWords = listed(
  `no, nope, nahi, nahin, nai, na, illa, beda, venda, vendam, illai, ledu, vaddu, cancel, rehne do, mat karo, abhi nahi,
  नहीं, नही, ना, ಇಲ್ಲ, ಬೇಡ, இல்லை, வேண்டாம், లేదు, వద్దు, ഇല്ല, വേണ്ട,
  नको, ના`,
)
const numberWords = [
  'one, first, pehla, pehli, ek, ondu, onnu, okati, एक, ಒಂದು, ஒன்று, ஒண்ணு, ఒకటి',
  'two, second, doosra, dusra, dusri, do, eradu, rendu, दो, ಎರಡು, இரண்டு, ரெண்டு, రెండు',
  'three, third, teesra, tisra, teen, mooru, moonu, moodu, तीन, ಮೂರು, மூன்று, మూడు',
  'four, fourth, char, chaar, naalku, nalku, naalu, nalugu, चार, ನಾಲ್ಕು, நான்கு, నాలుగు',
  'five, fifth, paanch, panch, aidu, anju, पांच, पाँच, ಐದು, ஐந்து, ఐదు',
  'six, sixth, chhe, che, aaru, छह, ಆರು, ஆறு, ఆరు',
].map(listed)

/** Returns a text in small letters, without punctuation. */
export const bare = (said: string) =>
  withoutJoiners(said)
    .toLowerCase()
    .replace(/[.,!?।॥"'“”]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()

/** What is said to somebody, and is no part of an order. */
const address = '(?:please|bhaiya|bhai|sir|madam|ji|anna|akka|(?:hey |ok )?zevra)'
export const addressed = {
  first: new RegExp(`^(?:${address} )+(?!k[aei]\\b)`),
  last: new RegExp(`(?: ${address})+$`),
  alone: new RegExp(`^${address}$`),
}
/** Removes the person that an order is said to: "bhaiya ek aur please" → "ek aur". */
export const unaddressed = (said: string) => said.replace(addressed.last, '').replace(addressed.first, '')

/** "No no" is one. */
const once = (said: string) => unaddressed(said).replace(/^(\S+)(?: \1)+$/, '$1')
/** True when a text is nothing but a yes in one of the counter's languages: "haan ji", "ok ok". Expects small letters without punctuation. */
export const isYes = (said: string) => yesWords.has(once(said))
/** True when a text is nothing but a no in one of the counter's languages: "nahi", "cancel". Expects small letters without punctuation. */
export const isNo = (said: string) => noWords.has(once(said))

/**
 * Returns the number of the option that was said: "2", "option two" and "second one" → 2. Undefined when no number was said. Expects small letters without
 * punctuation.
 */
export function optionIn(said: string) {
  const word = said
    .replace(/^(number|no|option|namba|nambar|the) /, '')
    .replace(/^(first|second|third|pehl|doosr|dusr|teesr|tisr)(.*) (?:one|option|wal[ai])$/, '$1$2')
  const number = /^\d+$/.test(word) ? Number(word) : numberWords.findIndex(words => words.has(word)) + 1
  return number || undefined
}

/** Words that answer a message of the page. */
const answers = {
  other: listed('hold, hold only, only hold, without kot, no kot, just hold, draft only'),
  yes: listed('print, print kot, kot, yes print, confirm, clear, clear all, ok'),
  no: listed('cancel, close, no thanks, escape'),
}
/**
 * Returns the user's answer to a message of the page: 'yes', 'no' or 'other'. 'other' is "hold only", without a ticket for the kitchen. Undefined when the text
 * is no answer.
 */
export function answerIn(said: string) {
  const forms = [bare(said), bare(isLatin(said) ? said : translit(said))].map(unaddressed)
  if (forms.some(words => answers.other.has(words))) return 'other'
  if (forms.some(words => answers.yes.has(words) || isYes(words))) return 'yes'
  if (forms.some(words => answers.no.has(words) || isNo(words))) return 'no'
}

/** What speech recognition writes when it hears only the room. */
const noise = listed(
  `thank you, thanks, bye, you, bye bye, thank you very much, thank you so much, thanks for watching, thank you for watching, please subscribe, subscribe,
  like and subscribe, see you next time, see you in the next video, the end, music, applause, silence, subtitles by the amara org community, hmm, uh, um`,
)
/** True for a text that speech recognition writes when it hears only the room: "thanks for watching". */
export const isNoise = (said: string) => noise.has(bare(said.replace(/[[\]()♪*]/g, ' ')))
/** True when nothing but thanks or "bye" was said. */
export const isThanks = (said: string) => /^(thank you(?: so much)?|thanks|bye(?: bye)?)[.!]*$/i.test(said.trim())

/** True for a phrase about time that people say to each other and that orders nothing: "one minute", "wait five minutes". */
export const isTalk = (said: string) =>
  /^(?:(?:just|wait|give(?: me)?) )?(?:(?:\d+|an?|one|two|five|ten) )?(?:more )?(?:minutes?|mins?|seconds?|secs?|hours?|days?|times?)$/.test(
    unaddressed(bare(said)),
  )

/** True when a text has a word such as "is", "here" or "coming": then people talk about a customer ("customer is waiting"), and it is no name. */
export const isOfSomebody = (said: string) =>
  /\b(?:are|is|was|were|will|coming|came|come|today|tomorrow|here|there|waiting|has|have|had|not|no|ready|gone|went)\b/.test(said)
