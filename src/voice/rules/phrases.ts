// Recognises short answers in the languages that a counter hears, and phrases that order nothing.
import { isLatin, translit } from './script.ts'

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

/** A short answer without its marks. */
export const bare = (said: string) =>
  said
    .toLowerCase()
    .replace(/[.,!?।॥"'“”]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()

/** What is said to somebody, and is no part of an order. */
const address = '(?:please|bhaiya|bhai|sir|madam|ji|anna|akka)'
export const addressed = {
  first: new RegExp(`^(?:${address} )+(?!k[aei]\\b)`),
  last: new RegExp(`(?: ${address})+$`),
  alone: new RegExp(`^${address}$`),
}
/** Removes the person that an order is said to: "bhaiya ek aur please" → "ek aur". */
export const unaddressed = (said: string) => said.replace(addressed.last, '').replace(addressed.first, '')

/** "No no" is one. */
const once = (said: string) => unaddressed(said).replace(/^(\S+)(?: \1)+$/, '$1')
export const isYes = (said: string) => yesWords.has(once(said))
export const isNo = (said: string) => noWords.has(once(said))

/** The number of an option, as a digit or a word. */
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
  no: listed('cancel, close, no thanks'),
}
/** Which of a message's answers was said. Undefined: none. */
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
export const isNoise = (said: string) => noise.has(bare(said.replace(/[[\]()♪*]/g, ' ')))
/** Said to somebody who has just done something. */
export const isThanks = (said: string) => /^(thank you|thanks|bye)[.!]*$/i.test(said.trim())

/** True for what people say to each other all day, though many a product has the word: "one minute". */
export const isTalk = (said: string) =>
  /^(?:(?:just|wait|give(?: me)?) )?(?:(?:\d+|an?|one|two|five|ten) )?(?:more )?(?:minutes?|mins?|seconds?|secs?|hours?|days?|times?)$/.test(
    unaddressed(bare(said)),
  )

/** True when people talk about somebody, and name nobody: "customer is waiting". */
export const isOfSomebody = (said: string) =>
  /\b(?:are|is|was|were|will|coming|came|come|today|tomorrow|here|there|waiting|has|have|had|not|no|ready|gone|went)\b/.test(said)
