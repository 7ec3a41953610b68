// What the host tells every page unasked: a row of `Notices` for each notice, and the types of what they hold.
import type { OpenClient } from './consoles.ts'

/** Colours that go with a picture, each "r, g, b": from light to dark `tint`, `soft`, `accent`, `deep`. */
export type Tones = Record<'tint' | 'soft' | 'accent' | 'deep', string>

/** The user's picture behind Home, or behind every screen. */
export interface Theme {
  picture: string
  tones: Tones | null
  everywhere: boolean
}

/** How far an installed Nivra is with its next version. */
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

/** An order ticket that the kitchen has not received. */
export interface FailedTicket {
  id: string
  kotNo: number | string
  heading?: string
  items: { name: string; qty: number | string }[]
  /** Why it wasn't printed. Without a reason it is still on its way. */
  why?: string
  /** The printer may have printed it, or may do so later. */
  mayCome?: boolean
}

/** The company's Shop Server, as the cloud sees it. `status` 2: it is live; 3: the cloud has taken over from it. */
export interface ShopServer {
  status: 2 | 3
  connected: boolean
  server_name: string
}

/**
 * The notices that the host gives to every page, a row each. Host work gives one with `host.tell('unfinished', 2)`: an open page gets it at once, later
 * pages have it in their HTML. A page follows it with `followNotice('unfinished', count => …)`.
 */
export interface Notices {
  /** How many documents are incomplete because their save was cut off. */
  unfinished: number
  theme: Theme | null
  /** By how many milliseconds this PC's clock is late; below 0 it is early. */
  clockLate: number
  /** The server's message when the login was ended elsewhere. */
  loginEnded: string | null
  /** How often the server has answered a request of HR with 401, as if the login had ended. */
  hrRefused: number
  /** The company whose books a console has opened. */
  client: OpenClient | null
  tickets: FailedTicket[]
  /** Null: the company has no Shop Server. */
  shopServer: ShopServer | null
  /** This PC's connection to its shop's network, in words for the user. `works`: it goes on without the internet. Null: nothing to say. */
  shopNetwork: { tone: 'good' | 'warn' | 'bad'; text: string; works: boolean } | null
  /** How many bills this PC keeps until the server takes them. */
  offlineOrders: number
  /** How many bytes of the speech model are downloaded, or how the download ended. */
  voiceOfflineProgress: { done: number; total: number } | { ended: 'ready' | 'stopped'; why?: string }
  /** Only in an installed Nivra. */
  update: Update
}
