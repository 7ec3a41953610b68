// What screens of every subsystem ask for.
import { type Accepted, local, read, refused } from './rules/operations.ts'
import type { ScreenName } from './rules/screens.ts'
import type { SheetCell } from './rules/sheet-import.ts'

export interface CreatedInfo {
  success: boolean
  /** By the record's id. `at` is universal time, or a day alone; `by` may be empty. */
  rows: Record<string, { at: string; by: string }>
}

/** What a saved record holds beyond its row in a list: the goods of a bill, its note. */
export interface DetailField {
  key: string
  label: string
  type: 'text' | 'number' | 'date'
  /** Its value is a list of texts. */
  multi?: boolean
}
export type Details = Record<string, string | number | string[] | null>
export interface AllDetails {
  fields: Required<DetailField>[]
  /** By the record's id. */
  rows: Record<string, Details>
}
export type DetailAnswer = Accepted & Partial<Omit<AllDetails, 'fields'>> & { fields?: DetailField[] }

/** The server answers no more at a time. */
const MOST_IDS = 20_000

/** A save that has not come to its end. */
export interface Leftover {
  name: string
  /** Who may open this screen may complete it. */
  screen: ScreenName
  party: string
  number: string
  amount: number
  /** Why the last try ended there. */
  why: string
  /** This user hasn't seen it in the list yet. */
  isNew: boolean
  /** Movements of sums of which nothing but the books can tell whether they arrived. */
  amounts: { place: number; what: string }[]
  /** The document is complete but for these. Until then the books differ by more than them. */
  isWhole: boolean
  /** The server refused it: nothing of this save stands. */
  isRefused: boolean
}

export type Completed =
  /** `opens`: the user goes on with it on its screen, at this address. */
  { success: true; message?: string; opens?: Record<string, number> } | { success: false; message: string }

/** Said in place of an answer that the page knows already. */
export const unchanged = 'unchanged'

/** Parties that have come since a copy was kept: a copy of their own, until the next whole one. */
export const partiesOf = (key: string) => `${key}:customers`

export const toolkit = {
  // Copies of heavy reads, for each company its own.
  'get-cached-data': local<unknown, string>('read', null),
  'save-cached-data': local<{ success: boolean }, { key: string; data: unknown }>('aside', { success: false }),
  /**
   * Asks another operation and keeps its answer as it passes: to send it back for keeping would stop the page for a second. A page that has what
   * was kept (`known`) is told when that still holds, for a large list takes it as long to read. Pages that open one after the other share what is on
   * its way; who wants it `anew` knows of a change.
   */
  readAndKeep: {
    ...local<unknown, { name: string; args: unknown; key: string; known?: boolean; anew?: boolean }>('read', null),
    shares: ({ anew }: { anew?: boolean }) => !anew,
  },

  /** The page goes on to its next document: what was left over of the last one stands in the list now. */
  documentEnds: local<null>('read', null),

  /** The user looks for a workbook: what reads it gets ready. */
  expectSheet: local<void>('read', undefined),
  /** The cells of a workbook's first sheet, row by row. The file comes as base64. */
  readSheet: local<SheetCell[][], string>('read', []),

  /** Saves that were cut off, of this company. */
  getUnfinished: local<Leftover[]>('read', []),
  completeUnfinished: local<Completed, string>('write', message => ({ success: false, message })),
  /** One that was refused, and won't be entered any more. */
  forgetUnfinished: local<Accepted, string>('write', refused),
  /** What only the user could tell of a save: the page asks it, and sends its request once more. */
  answerDoubt: local<void, { save: string; about: string; way: string }>('read', undefined),
  /** The user has looked: the movement is missing and is booked now, or it is there. */
  settleAmount: local<Accepted, { name: string; place: number; isMissing: boolean }>('write', refused),

  /** When and by whom records of one kind were made. */
  getCreatedInfo: read<CreatedInfo, { module: string; ids: (string | number)[] }, { data: Pick<CreatedInfo, 'rows'> | null }>('getCreatedInfo_desk', {
    send: ({ module, ids }) => ({ module, ids: Array.isArray(ids) ? ids.slice(0, MOST_IDS) : [] }),
    answer: ({ data }) => ({ success: true, rows: data?.rows ?? {} }),
    otherwise: { success: false, rows: {} },
  }),
  /** Without ids the names of the details alone. */
  getDeepFilterData: read<DetailAnswer, { module: string; ids: string[] }, { data: AllDetails }>('getDeepFilterData_desk', {
    send: ({ module, ids }) => ({ module, ids: ids ?? [] }),
    answer: ({ data }) => ({ success: true, ...data }),
    otherwise: message => refused(message || 'Unable to load'),
  }),
}
