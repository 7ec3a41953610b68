// Every action answers twice: as a line in the bar, and aloud, as far as the user wants to hear it.
import { atRate, spokenText } from '../rules/speech.ts'
import { bar } from './bar.ts'
import { kept } from './kept.ts'

/** Questions, "please repeat" and failures; or results. */
type Level = 'prompt' | 'info'
const modes = ['prompt', 'all', 'mute'] as const
export type VoiceMode = (typeof modes)[number]

const remembered = kept('voiceBillingVoice')
let mode: VoiceMode = modes.find(name => name === remembered.read()) ?? 'prompt'
/** Until then what was said may still be heard. */
let audibleUntil = 0
let latest: SpeechSynthesisUtterance | undefined
const afterMs = 350
const longestMs = 60_000

/** Without voices nothing comes out of the speaker. */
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

/** A newer reply cuts the one before it. */
export function say(text: string, level: Level) {
  if (!text || !window.speechSynthesis || mode === 'mute' || (level === 'info' && mode !== 'all')) return
  speech.cut()
  const reply = Object.assign(new SpeechSynthesisUtterance(spokenText(text)), { lang: 'en-IN', rate: atRate })
  reply.voice = speechSynthesis.getVoices().find(({ lang }) => /^en[-_]in$/i.test(lang)) ?? null
  audibleUntil = performance.now() + longestMs
  latest = reply
  const ended = () => latest === reply && (audibleUntil = performance.now() + afterMs)
  reply.addEventListener('end', ended)
  reply.addEventListener('error', ended)
  speechSynthesis.speak(reply)
}

export function ok(text: string, spoken = text) {
  bar.log(text, 'ok')
  say(spoken, 'info')
}
export function fail(text: string, spoken = text) {
  bar.log(text, 'err')
  say(spoken, 'prompt')
}
