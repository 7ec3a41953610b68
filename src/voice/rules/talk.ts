// Small talk with the shop's voice assistant, who is called Zevra: the common phrases have an answer at once, in the language of whoever says them.
import type { VoiceCommand } from './command.ts'
import { inLatin, type Known } from './known.ts'
import { isLatin } from './script.ts'

export type PartOfDay = 'morning' | 'afternoon' | 'evening' | 'night'

const scripts: [language: string, letters: RegExp][] = [
  ['kn', /[\u0c80-\u0cff]/],
  ['ta', /[\u0b80-\u0bff]/],
  ['te', /[\u0c00-\u0c7f]/],
  ['ml', /[\u0d00-\u0d7f]/],
  ['gu', /[\u0a80-\u0aff]/],
  ['bn', /[\u0980-\u09ff]/],
  ['hi', /[\u0900-\u097f]/],
]
const words: [language: string, words: RegExp][] = [
  ['kn', /\b(?:namaska{1,2}ra|ya{1,2}ru|heg?giddira|hegidira|chennagi|dhanyavada|nimma|neenu|ninu)\b/],
  ['ta', /\b(?:vanakkam|yaar|eppadi|nandri|neenga)\b/],
  ['te', /\b(?:namaskaram|evaru|ela unnaru|dhanyavadalu|nuvvu)\b/],
  ['hi', /\b(?:namaste|namaskar|kaun|kon|kaise|dhanyavad|shukriya|aap|tum|suprabhat)\b/],
]

/** Returns the language of a sentence by its script or its words, as "hi" or "kn"; "en" for all others. `latin`: the sentence in Latin letters. */
export const langOf = (said: string, latin = said) =>
  (scripts.find(([, letters]) => letters.test(said)) ?? words.find(([, words]) => words.test(latin.toLowerCase())))?.[0] ?? 'en'

const to = (...names: string[]) => `(?: (?:${names.join('|')}))?`
const whole = (...phrases: string[]) => new RegExp(`^(?:${phrases.join('|')})$`)

/** Each is the whole sentence. */
const phrases = {
  who: whole(
    `(?:(?:hey|hi|hello|ok|okay) )?(?:zevra )?(?:who are you|who r u|who is this|what(?: is| ?s) your name|your name|tell me about yourself|introduce yourself)`,
    '(?:(?:tum|aap|ap) )?(?:kaun|kon) (?:ho|hai|hain)(?: (?:aa?p|tum))?(?: ji)?',
    '(?:aa?pa?ka|tumhara) naa?m kya(?: hai)?',
    '(?:neenu|ninu|neevu|nivu) yaa?ru',
    'yaa?ru (?:neenu|ninu|neevu|nivu)',
    '(?:nimma|ninna) hesar(?:u y?)?enu',
    '(?:nee|ni|nin|neenga|nin[gk]a|nin[gk]al) yaa?ru?',
    '(?:nuvvu|meeru|miru) y?evaru',
    '(?:nin[gn]al|nee|ni) aa?r(?:aa?nu|a)',
  ),
  hello: whole(
    `(?:${[
      `(?:hi|hello|hey|hai|helo|hii)${to('there', 'zevra', 'sir', 'bro')}`,
      `good (?:morning|afternoon|evening|day)${to('zevra', 'sir', 'bro')}`,
      'namaste|namaskar|namaskaa?ra[mn]?|vanakkam|suprabhat|shubh (?:prabhat|sandhya)|ram ram|salaa?m',
    ].join('|')})${to('ji', 'sir', 'zevra')}`,
  ),
  how: whole(
    `(?:how are you(?: doing)?|how r u|(?:aa?p )?kaise ho|kaise hain|hegg?iddira|hegidira|hegiddiya|chennagiddira|eppa[dt]i irukk?(?:ee|i)n[gk]a|ela unnaru|ela unnav|su[kg]h?amano)${to('zevra', 'sir', 'bro')}`,
  ),
  thanks: whole(
    `(?:thank you(?: so much)?|thanks(?: a lot)?|thank u|dhanyavaa?d|shukriya|dhanyavada|dhanyavadagalu|nand?ri|dhanyavadalu|nanni)${to('zevra', 'sir', 'bro', 'ji')}`,
  ),
  bye: whole(`(?:bye(?: bye)?|good night|goodbye|see you|ala?vida|hogi barth?ini|poy?itt?u varen|vellostanu)${to('zevra', 'sir', 'bro')}`),
}
type Kind = keyof typeof phrases

interface Answers extends Record<Exclude<Kind, 'hello'>, string> {
  tag: string
  /** In the morning, in the afternoon, and later. */
  greets: [morning: string, afternoon: string, evening: string]
  asks: string
}
const english: Answers = {
  tag: 'en-IN',
  greets: ['Good morning!', 'Good afternoon!', 'Good evening!'],
  asks: 'What shall I bill?',
  who: "I'm Zevra, your shop's voice assistant.",
  how: "I'm fine, thank you.",
  thanks: "You're welcome!",
  bye: 'Bye, see you again!',
}
const answers: Record<string, Answers> = {
  en: english,
  hi: {
    tag: 'hi-IN',
    greets: ['सुप्रभात!', 'नमस्ते!', 'शुभ संध्या!'],
    asks: 'क्या बिल करना है?',
    who: 'मैं ज़ेवरा हूँ, आपकी दुकान की सहायक।',
    how: 'मैं ठीक हूँ, धन्यवाद।',
    thanks: 'आपका स्वागत है!',
    bye: 'फिर मिलेंगे!',
  },
  kn: {
    tag: 'kn-IN',
    greets: ['ಶುಭೋದಯ!', 'ನಮಸ್ಕಾರ!', 'ಶುಭ ಸಂಜೆ!'],
    asks: 'ಏನು ಬಿಲ್ ಮಾಡಲಿ?',
    who: 'ನಾನು ಜೆವ್ರಾ, ನಿಮ್ಮ ಅಂಗಡಿಯ ಸಹಾಯಕಿ.',
    how: 'ನಾನು ಚೆನ್ನಾಗಿದ್ದೇನೆ, ಧನ್ಯವಾದಗಳು.',
    thanks: 'ಸಂತೋಷ!',
    bye: 'ಮತ್ತೆ ಸಿಗೋಣ!',
  },
  ta: {
    tag: 'ta-IN',
    greets: ['காலை வணக்கம்!', 'மதிய வணக்கம்!', 'மாலை வணக்கம்!'],
    asks: 'என்ன பில் போடட்டும்?',
    who: 'நான் ஜெவ்ரா, உங்கள் கடையின் உதவியாளர்.',
    how: 'நான் நலமாக இருக்கிறேன், நன்றி.',
    thanks: 'மகிழ்ச்சி!',
    bye: 'மீண்டும் சந்திப்போம்!',
  },
  te: {
    tag: 'te-IN',
    greets: ['శుభోదయం!', 'నమస్కారం!', 'శుభ సాయంత్రం!'],
    asks: 'ఏమి బిల్ చేయాలి?',
    who: 'నేను జెవ్రా, మీ షాప్ సహాయకురాలిని.',
    how: 'నేను బాగున్నాను, ధన్యవాదాలు.',
    thanks: 'సంతోషం!',
    bye: 'మళ్ళీ కలుద్దాం!',
  },
  ml: {
    tag: 'ml-IN',
    greets: ['സുപ്രഭാതം!', 'നമസ്കാരം!', 'ശുഭ സായാഹ്നം!'],
    asks: 'എന്താണ് ബിൽ ചെയ്യേണ്ടത്?',
    who: 'ഞാൻ സെവ്ര, നിങ്ങളുടെ കടയുടെ സഹായി.',
    how: 'എനിക്ക് സുഖമാണ്, നന്ദി.',
    thanks: 'സന്തോഷം!',
    bye: 'വീണ്ടും കാണാം!',
  },
}

function answer(kind: Kind, { tag, greets, asks, ...plain }: Answers, part: PartOfDay) {
  if (kind !== 'hello') return kind === 'who' || kind === 'how' ? `${plain[kind]} ${asks}` : plain[kind]
  return `${greets[part === 'morning' ? 0 : part === 'afternoon' ? 1 : 2]} ${asks}`
}

/** Returns a `chat` command with the assistant's answer to a greeting, thanks and the like. Undefined for other sentences, and while a question is open. */
export function smallTalk(said: string, { question, timeOfDay = 'morning' }: Pick<Known, 'question' | 'timeOfDay'>): VoiceCommand[] | undefined {
  if (question) return
  const latin = inLatin(said.replace('നന്ദി', 'nanni')) // "nandi" is a name
    .toLowerCase()
    .replace(/[.,!?।"'“”’]/g, ' ')
    .replace(/\b(?:jh?|ch)eva?ra\b/g, 'zevra') // as other scripts have it
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/ (?:sar|char)$/, ' sir')
  if (!latin || latin.split(' ').length > 7) return
  const kind = (Object.keys(phrases) as Kind[]).find(kind => phrases[kind].test(latin))
  if (!kind) return
  const [, mirrored] = /^good (morning|afternoon|evening)/.exec(latin) ?? []
  const part = (mirrored as PartOfDay | undefined) ?? timeOfDay
  const own = answers[langOf(said, latin)] ?? english
  return [{ action: 'chat', text: answer(kind, own, part), lang: own.tag, reply_en: answer(kind, english, part) }]
}

const names = 'zevra ಜೆವ್ರಾ ಝೆವ್ರಾ ಜೇವ್ರಾ ज़ेवरा ज़ेव्रा जेवरा जेव्रा ஜெவ்ரா செவ்ரா జెవ్రా జేవ్రా'.split(' ').map(name => name.normalize())
const isCalled = (said: string) => names.some(name => said.normalize().toLowerCase().includes(name))
/** With these a sentence and its answer may both begin, and nobody is called so. */
const noName = new Set(
  `hi hello hey good namaste namaskar namaskara vanakkam namaskaram thank thanks bye who what how tell ok okay i we please aap tum neenu ninu nee nuvvu shubh
  suprabhat`.split(/\s+/),
)

interface Reply {
  text: string
  lang: string
  /** For a PC that has no voice in that language. */
  english?: string
}

/**
 * Returns the reply of a `chat` command, to be shown and said. 'elsewhere' when the sentence, `heard`, begins with another person's name. Undefined when there
 * is no reply.
 */
export function replyTo({ text, lang = '', reply_en }: VoiceCommand, heard: string): Reply | 'elsewhere' | undefined {
  const isEnglish = heard !== '' && isLatin(heard) && langOf(heard) === 'en'
  const reply: Reply =
    isEnglish && reply_en && !/^en/i.test(lang) ? { text: reply_en, lang: 'en-IN' } : { text: text || reply_en || '', lang: lang || 'en-IN', english: reply_en }
  if (!reply.text.trim()) return
  if (heard && !isCalled(heard)) {
    const first = inLatin(heard)
      .toLowerCase()
      .trim()
      .split(/[\s,]+/)[0]!
    const name = first.replace(/[^a-z]/g, '')
    const begins = inLatin(reply.text)
      .toLowerCase()
      .replace(/^[^\p{L}\d]+/u, '')
    if (first.length >= 3 && name && !noName.has(name) && new RegExp(`^${name}\\b`).test(begins)) return 'elsewhere'
  }
  return { ...reply, text: reply.text.trim() }
}
