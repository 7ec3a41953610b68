// An ear hears sentences, and tells the page of them by `FromEar`. Each goes to `heard` in the order in which it was spoken, as a promise while its text is
// still awaited.
import type { ParseAnswer, ParseAsked } from '../operations.ts'

/** How sentences are heard: "⚡ Live", "Normal" or "💻 Offline". */
export type HearingMode = 'live' | 'normal' | 'offline'

export interface FromEar {
  /**
   * Takes a sentence. A refused promise is one that could not be heard: its error's message is shown and said aloud. The error's `cause`, if it has one, is the
   * text that is said instead. An empty text is nothing.
   */
  heard(text: string | Promise<string>): Promise<void>
  /** Somebody speaks now. */
  speaking(is: boolean): void
  /** The words of a sentence as they come in. */
  words(text: string): void
  /** How loud it is, from 0 to 1. */
  level(now: number): void
  /** Shows in the bar what keeps the ear from hearing: "Connecting…". Without a text all is well. */
  status(text?: string): void
  mode(now: HearingMode): void
  log(text: string): void
  /** The microphone has gone. */
  lost(why: NotHearing): void
  /** Nivra itself is speaking: that is nothing to be heard. */
  isSaying(): boolean
  /** The shop's own words, for the service to write them as the shop does. */
  vocabulary(): string
}

/**
 * Thrown when the ear can't hear: there is no microphone, the system doesn't allow it (`blocked`), or the service isn't set up (`off`). When it is blocked, the
 * bar's status shows the message.
 */
export class NotHearing extends Error {
  constructor(
    message: string,
    readonly why?: 'blocked' | 'off',
  ) {
    super(message)
  }
}

export interface Ear {
  /** Opens the microphone and listens, until `end` aborts: whatever is open then, or opens later, is closed. Throws `NotHearing`. */
  open(page: FromEar, end: AbortSignal): Promise<void>
  pause(): void
  resume(): void
  /** Has the service understand a sentence. */
  parse(asked: ParseAsked): Promise<ParseAnswer>
  /** Sentences since the last report, and the bill that voice has made. Sent even while the page is being left. */
  report(used: { sentences: number; bill_id?: number; invoice_no?: string }): void
  /** Opens the system's settings of the microphone. */
  openSettings(): void
}
