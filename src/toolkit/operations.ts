// Operations that screens of every subsystem use.
import { type Accepted, local, read, refused, unloaded } from './rules/operations.ts'
import type { ScreenName } from './rules/screens.ts'
import type { SheetCell } from './rules/sheet-import.ts'

export interface CreatedInfo {
  success: boolean
  /** When and by whom each record was made, by its id. `at`: a time in UTC, or a day alone. `by` may be empty. */
  rows: Record<string, { at: string; by: string }>
}

/** A field that a saved record has beyond its row in a list, such as the goods of a bill or its note. */
export interface DetailField {
  key: string
  label: string
  type: 'text' | 'number' | 'date'
  /** True when the value is a list of texts. */
  multi?: boolean
}
export type Details = Record<string, string | number | string[] | null>
export interface AllDetails {
  fields: Required<DetailField>[]
  /** The details of each record, by its id. */
  rows: Record<string, Details>
}
export type DetailAnswer = Accepted & Partial<Omit<AllDetails, 'fields'>> & { fields?: DetailField[] }

/** The server takes at most so many ids in a request. */
const MOST_IDS = 20_000

/** An unfinished save, as the list shows it. */
export interface Leftover {
  name: string
  /** The document's screen. Who may open it may complete the save. */
  screen: ScreenName
  party: string
  number: string
  amount: number
  /** Why the last try failed. */
  why: string
  /** True until this user has seen the save in the list. */
  isNew: boolean
  /** Amounts of which only the books can tell whether they were added, such as to a stock. */
  amounts: { place: number; what: string }[]
  /** The document is complete, except for these amounts: until they are settled, the books may be wrong by them. */
  isWhole: boolean
  /** The server refused everything: nothing of this save is in the books. */
  isRefused: boolean
}

export type Completed =
  /** `opens`: the fields of the address where the user goes on with the document, on its screen. */
  { success: true; message?: string; opens?: Record<string, number> } | { success: false; message: string }

/** The answer of `readAndKeep` when the page already has what the server says. */
export const unchanged = 'unchanged'

/** The key of the second copy beside a kept answer: the parties read since that one was kept. */
export const partiesOf = (key: string) => `${key}:customers`

export const toolkit = {
  // Copies of large answers, kept on this PC for each company.
  'get-cached-data': local<unknown, string>('read', null),
  'save-cached-data': { ...local<{ success: boolean }, { key: string; data: unknown }>('aside', { success: false }), order: ['key', 'data'] },
  /**
   * Asks the operation `name`, and keeps its answer on this PC under `key` before the page gets it: sending it back for keeping would stop the page for a
   * second. A page that has the copy (`known`) gets only `unchanged` while that is still right. Pages that open one after the other share an answer on its
   * way, except for one asked `anew`, after a change.
   */
  readAndKeep: {
    ...local<unknown, { name: string; args: unknown; key: string; known?: boolean; anew?: boolean }>('read', null),
    shares: ({ anew }: { anew?: boolean }) => !anew,
  },

  /** The page begins its next document: an unfinished save of the last one is in the list from now on. */
  documentEnds: local<null>('read', null),

  /** Starts what reads workbooks, because the user is choosing one. */
  expectSheet: local<void>('read', undefined),
  /** The cells of a workbook's first sheet, row by row. The file comes as base64. */
  readSheet: local<SheetCell[][], string>('read', []),

  /** The unfinished saves of this company. */
  getUnfinished: local<Leftover[]>('read', []),
  completeUnfinished: local<Completed, string>('write', message => ({ success: false, message })),
  /** Takes a save off the list that the server has refused, and that won't be entered any more. */
  forgetUnfinished: local<Accepted, string>('write', refused),
  /** Keeps the user's answer to a question about a save; the page then sends its request once more. */
  answerDoubt: local<void, { save: string; about: string; way: string }>('read', undefined),
  /** Ends the doubt about an amount of an unfinished save, after the user has looked into the books: when it `isMissing`, it is booked now. */
  settleAmount: local<Accepted, { name: string; place: number; isMissing: boolean }>('write', refused),

  /** When and by whom records of one kind were made. `ids`: a list; anything else counts as an empty one. */
  getCreatedInfo: read<CreatedInfo, { module: string; ids: unknown }, { data: Pick<CreatedInfo, 'rows'> | null }>('getCreatedInfo_desk', {
    send: ({ module, ids }) => ({ module, ids: Array.isArray(ids) ? ids.slice(0, MOST_IDS) : [] }),
    answer: ({ data }) => ({ success: true, rows: data?.rows ?? {} }),
    otherwise: { success: false, rows: {} },
  }),
  /** The details of these records; without ids only the names of the fields. */
  getDeepFilterData: read<DetailAnswer, { module: string; ids: string[] }, { data: AllDetails }>('getDeepFilterData_desk', {
    send: ({ module, ids }) => ({ module, ids: ids ?? [] }),
    answer: ({ data }) => ({ success: true, ...data }),
    otherwise: unloaded,
  }),
}
