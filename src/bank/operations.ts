// The bank's statement, which stays on this PC, and what the server knows of it: which entries are matched.
import { type Accepted, local, refused } from '../toolkit/rules/operations.ts'
import type { Entry } from './rules/entries.ts'
import type { Match } from './rules/matching.ts'
import type { Store } from './rules/store.ts'

/** The statement and its matches as they are now, or why nothing has changed. */
export interface Changed extends Accepted {
  store?: Store
}
export interface Uploaded extends Changed {
  added?: number
  skipped?: number
  /** Rows with an amount below zero. */
  leftOut?: number
}
export interface Matched extends Changed {
  /** Entries of which the server hasn't heard. */
  untold?: number
}
export interface Kept {
  store: Store
  /** The file couldn't be read: it was set aside, and this is a new one. */
  isLost: boolean
}

const failed = (message: string): Changed => refused(message)

export const bank = {
  /** All bank entries of the books: a payment that a period cuts would be another one. */
  getBankEntries: local<Entry[]>('read', []),
  readReconStore: local<Kept | null>('read', null),
  /** Adds the lines of a statement that aren't there yet. The file comes as base64. */
  addStatement: local<Uploaded, { file: string; name: string }>('aside', failed),
  /** Keeps matches, and tells the server of each entry that they complete. */
  matchLines: local<Matched, Match[]>('aside', failed),
  /** The server is told first. `flagged`: the entries that it calls matched, though this PC may never have heard that it was told. */
  unmatchLines: local<Changed, { ids: string[]; flagged?: string[] }>('aside', failed),
  /** An entry that was matched before a statement was kept here. */
  unmatchEntry: local<Changed, Pick<Entry, 'key' | 'parts'>>('aside', failed),
  /** Tells the server what it hasn't heard yet; answers of how many entries. It gets the references that these have themselves, by their keys. */
  tellMatches: local<number, Readonly<Record<string, string>> | undefined>('aside', 0),
  setReconRange: local<Changed, Store['range']>('aside', failed),
  clearReconStore: local<Changed>('aside', failed),
  saveStatementTemplate: local<Accepted>('read', refused),
}
