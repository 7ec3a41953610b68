// What voice billing asks of the host.
import { type Accepted, local, refused } from '../toolkit/rules/operations.ts'
import type { VoiceCommand, WholeCommand } from './rules/command.ts'

/** A customer or a product that may be meant. */
export interface Named {
  id: string
  name: string
}

/** What the page shows while the sentence is said. */
export interface ParseContext {
  customer: string
  openForm: string
  rows: { no: number; name: string; qty: string; price: string; disc: string }[]
  /** The line that voice touched last, counted from 1. */
  lastRow: number
  /** The open question, with what is expected. */
  pending: string
  /** YYYY-MM-DD */
  today: string
  timeOfDay: 'morning' | 'afternoon' | 'evening' | 'night'
  formFields: string
  mode: 'POS' | 'standard'
}

/** A sentence that the page doesn't understand by itself. */
export interface ParseAsked {
  text?: string | null
  context?: { [Key in keyof ParseContext]?: ParseContext[Key] | null } | null
  catalog?: { customers?: Named[] | null; products?: Named[] | null } | null
}
/** `message` is what the user reads. */
export type ParseAnswer<Command = VoiceCommand> = { success: true; commands: Command[] } | { success: false; message: string }

/** A recorded sentence. */
export interface Recorded {
  audio: Uint8Array
  mime: string
  /** Names and words of the shop, so that the service hears them right. */
  prompt: string
}
export type Heard = { success: true; text: string } | { success: false; message: string }

/** How the service cuts speech into sentences. What is missing is left to the service. */
export interface LiveAsked {
  prompt: string
  /** So much silence ends a sentence. What is no number counts as missing. */
  silenceMs?: unknown
  /** From 0.1 to 0.9: how surely it must be speech. What is no number counts as missing. */
  threshold?: unknown
  /** Whether the microphone is close to the speaker. */
  noise?: 'near_field' | 'far_field'
}
/** `isOff`: the service has no key, and wouldn't hear recorded sentences either. */
export type LiveAnswer = Accepted & { isOff?: true }
/** Notices from the live line, which pages get as `voiceRtEvent`. `id` names the sentence. */
export type LiveEvent =
  | { type: 'speech_started' | 'speech_stopped'; id: string }
  | { type: 'delta' | 'completed'; id: string; text: string }
  | { type: 'failed'; id: string; message: string }
  | { type: 'error'; message: string }
  | { type: 'closed' }

/** Whether this PC can hear without the internet. */
export interface OfflineStatus {
  success: true
  supported: boolean
  /** The whole speech model is on this PC. */
  ready: boolean
  downloading: boolean
  /** So many bytes of the model are downloaded, of `total`. */
  done: number
  total: number
  lang: 'en'
}
/** `ms`: how long it took to hear. */
export type HeardOffline = { success: true; text: string; ms?: number } | { success: false; message: string }

/** What voice was used for since the last report. */
export interface VoiceUse {
  sentences: number
  /** The bill that was made by voice. */
  bill_id?: number
  invoice_no?: string
}

export const voice = {
  /** Opens the live line, on which the service hears while the user speaks. */
  rtStart: local<LiveAnswer, LiveAsked>('read', refused),
  /** Sends sound on the live line, as samples of 16 bits, 24,000 a second. */
  voiceRtAudio: local<null, { bytes: Uint8Array }>('read', null),
  rtStop: local<Accepted>('read', refused),
  voiceTranscribe: local<Heard, Recorded>('read', refused as (message: string) => Heard),
  voiceParse: local<ParseAnswer<WholeCommand>, ParseAsked>('read', refused as (message: string) => ParseAnswer<WholeCommand>),
  voiceUsageAdd: local<Accepted, VoiceUse>('aside', refused),
  voiceOfflineStatus: local<OfflineStatus>('read', { success: true, supported: false, ready: false, downloading: false, done: 0, total: 0, lang: 'en' }),
  voiceOfflineDownload: local<Accepted>('read', refused),
  voiceOfflineCancel: local<Accepted>('read', refused),
  voiceOfflineWarm: local<Accepted>('read', refused),
  /** `samples`: the bytes of 32-bit floats, 16,000 a second. */
  voiceOfflineTranscribe: local<HeardOffline, { samples: Uint8Array }>('read', refused as (message: string) => HeardOffline),
  /** Whether the system lets this user's programs hear the microphone, and what it says of that. */
  voiceMicAccess: local<{ granted: boolean; status?: 'granted' | 'denied' }>('read', { granted: true }),
  voiceOpenMicSettings: local<Accepted>('read', refused),
}
