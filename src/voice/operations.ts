// What voice billing asks of the host.
import type { VoiceCommand } from './rules/command.ts'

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
  text: string
  context: ParseContext
  catalog: { customers: Named[]; products: Named[] }
}
/** `message` is what the user reads. */
export type ParseAnswer = { success: true; commands: VoiceCommand[] } | { success: false; message: string }
