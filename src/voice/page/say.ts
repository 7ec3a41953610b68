// Every action answers twice: as a line in the bar, and aloud, as far as the user wants to hear it.
import { atRate, spokenText } from '../rules/speech.ts'
import { bar } from './bar.ts'
import { kept } from './kept.ts'

/** 'prompt': questions, "please repeat" and failures. 'info': results. */
type Level = 'prompt' | 'info'
const modes = ['prompt', 'all', 'mute'] as const
export type VoiceMode = (typeof modes)[number]

const remembered = kept('voiceBillingVoice')
let mode: VoiceMode = modes.find(name => name === remembered.read()) ?? 'prompt'
/** Until then the microphone may still hear what Nivra has said. */
let audibleUntil = 0
let latest: SpeechSynthesisUtterance | undefined
const afterMs = 350
const longestMs = 60_000

/** False on a PC that has no voices, and so says nothing aloud. */
const hasVoices = () => (window.speechSynthesis?.getVoices().length ?? 0) > 0

export const speech = {
  get mode() {
    return mode
  },
  nextMode() {
    mode = modes[(modes.indexOf(mode) + 1) % modes.length]!
    remembered.write(mode)
    if (mode === 'mute') speech.cut()
    return mode
  },
  cut: () => window.speechSynthesis?.cancel(),
  isAudible: () => hasVoices() && (speechSynthesis.speaking || performance.now() < audibleUntil),
}

/** The system's voice for a language, which for English is an Indian one. */
const voiceFor = (language: string) =>
  speechSynthesis.getVoices().find(({ lang }) => (language === 'en' ? /^en[-_]in$/i.test(lang) : lang.toLowerCase().startsWith(language)))

/**
 * Says a text aloud, and cuts off what is still being said. A result ('info') is only said when the user wants to hear everything. Silent when he has muted
 * voice.
 */
export function say(text: string, level: Level) {
  if (!text || !window.speechSynthesis || mode === 'mute' || (level === 'info' && mode !== 'all')) return
  speak(spokenText(text), atRate, voiceFor('en'))
}

function speak(text: string, rate: number, voice: SpeechSynthesisVoice | undefined) {
  speech.cut()
  const reply = Object.assign(new SpeechSynthesisUtterance(text), { lang: voice?.lang.replace('_', '-') ?? 'en-IN', rate })
  reply.voice = voice ?? null
  audibleUntil = performance.now() + longestMs
  latest = reply
  const ended = () => latest === reply && (audibleUntil = performance.now() + afterMs)
  reply.addEventListener('end', ended)
  reply.addEventListener('error', ended)
  try {
    speechSynthesis.speak(reply)
  } catch (error) {
    console.warn('Speech', error) // the bar shows what was to be said
    ended()
  }
}

const chatRate = 1.05
const patience = 500
/** The browser reads the list of voices when it is first asked for it. */
let voices: Promise<unknown> | undefined
const listed = () =>
  (voices ??= hasVoices()
    ? Promise.resolve()
    : new Promise(done => {
        speechSynthesis.addEventListener('voiceschanged', done, { once: true })
        setTimeout(done, patience)
      }))

/** Says the reply to small talk aloud. When the system has no voice for the reply's language, says the `english` text. Silent when the user has muted voice. */
export async function answerAloud({ text, lang, english }: { text: string; lang: string; english?: string }) {
  if (!window.speechSynthesis || mode === 'mute') return
  await listed()
  const language = lang.slice(0, 2).toLowerCase()
  const own = voiceFor(language)
  if (own || language === 'en') speak(text, chatRate, own)
  else if (english) speak(english, chatRate, voiceFor('en'))
}

/** Shows in the bar what was done, and says it aloud when the user wants to hear everything. `spoken`: what is said instead of the text. */
export function ok(text: string, spoken = text) {
  bar.log(text, 'ok')
  say(spoken, 'info')
}
/** Shows in the bar what went wrong or is missing, and says it aloud unless the user has muted voice. `spoken`: what is said instead of the text. */
export function fail(text: string, spoken = text) {
  bar.log(text, 'err')
  say(spoken, 'prompt')
}
