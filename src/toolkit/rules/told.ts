import type { OpenClient } from './consoles.ts'

/** Colours that go with a picture, each "r, g, b": from light to dark `tint`, `soft`, `accent`, `deep`. */
export type Tones = Record<'tint' | 'soft' | 'accent' | 'deep', string>

/** The user's picture behind Home, or behind every screen. */
export interface Theme {
  picture: string
  tones: Tones | null
  everywhere: boolean
}

/** Where an installed Nivra stands with its next version. */
export interface Update {
  /** Offered, on its way, waiting for "Update Now", being installed: the screen waits until that is answered or done. */
  phase: 'idle' | 'available' | 'downloading' | 'ready' | 'installing'
  version: string
  mandatory: boolean
  notes: string
  percent: number
  /** The user had skipped it, and opened it from the title bar. */
  fromIcon: boolean
  /** A skipped version that the title bar still offers. */
  pending: string | null
  /** The version that this start is the first of. */
  installed: string | null
}

/** A ticket that the kitchen has not got. */
export interface FailedTicket {
  id: string
  kotNo: number | string
  heading?: string
  items: { name: string; qty: number | string }[]
  /** Without a reason it is on its way. */
  why?: string
  /** It may have come out, or may still. */
  mayCome?: boolean
}

/** The company's Shop Server, as the cloud sees it: it is live (2), or the cloud has taken over from it (3). */
export interface ShopServer {
  status: 2 | 3
  connected: boolean
  server_name: string
}

/**
 * What the host has to say to every page, a row each. Host work says it with `host.tell('unfinished', 2)`: an open page hears it at once, later ones have
 * it in their HTML. A page follows with `whenTold('unfinished', count => …)`.
 */
export interface Told {
  /** How many documents a save that was cut off has left incomplete. */
  unfinished: number
  theme: Theme | null
  /** By how many milliseconds this PC's clock is late, or early below 0. */
  clockLate: number
  /** The login was ended elsewhere: what the server said. */
  loginEnded: string | null
  /** Whose books these are, when a console has opened them. */
  client: OpenClient | null
  tickets: FailedTicket[]
  /** Null: the company has none. */
  shopServer: ShopServer | null
  /** How this PC stands to its shop's network, as users read it. `works`: through the Shop Server, whatever becomes of the internet. Null: nothing to say. */
  shopNetwork: { tone: 'good' | 'warn' | 'bad'; text: string; works: boolean } | null
  /** Bills kept on this PC until the server takes them. */
  offlineOrders: number
  /** The speech model on its way to this PC, in bytes, or how that ended. */
  speechModel: { done: number; total: number } | { ended: 'ready' | 'stopped'; why?: string }
  /** Only in an installed Nivra. */
  update: Update
}
