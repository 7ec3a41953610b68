// Asks the host to answer questions, to read photographs of bills and menus, and to find photos of dishes.
import type { DailyMoney } from '../frame/operations.ts'
import type { ToldProduct } from '../masters/operations.ts'
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, listIn, local, read, refused, write } from '../toolkit/rules/operations.ts'
import { unreached } from './rules/prompt.ts'
import type { MenuItem, ScannedBill, ScannedMenu } from './rules/scans.ts'

/** A photograph or a PDF, as it is sent to be read. */
export interface Paper {
  /**
   * The file's content. Without it the host reads the file from the disk that the page has published as `nivraDropped`: large files would keep other requests
   * waiting.
   */
  bytes?: Uint8Array
  /** The file's type: `image/jpeg`, `application/pdf`. */
  type: string
  filename?: string
  /** Add-ons send the file as a data URL, in one of these fields, and need no `bytes` and no `type`. With both, the PDF is read. */
  pdf?: string
  image?: string
}
/** `unseen`: the file isn't on this PC's disk, and its bytes must be sent. */
export type ScanAnswer<Found> = { success: true; data: Found } | { success: false; message: string; unseen?: true }

/** A question, and the messages before it, oldest first. */
export interface Asking {
  message?: string
  /** A list of `Said`, the oldest first. Anything else counts as none. */
  history?: unknown
}
export interface Said {
  role: 'user' | 'assistant'
  content: string
}
export interface Reply {
  content: string
  sources: { label: string }[]
}

interface Total {
  amount: number
  count: number
}
interface Moved {
  opening_balance: number
  in: number
  out: number
  net: number
  closing_balance: number
}
export type PeriodSummary = { from: Day; to: Day } & Record<'sales' | 'purchases' | 'expenses' | 'other_income' | 'fees', Total> &
  Record<'cash' | 'bank', Moved>

export interface MadeProducts {
  created: unknown[]
  /** The products that existed already. */
  skipped: unknown[]
  /** True when photos are being looked for. */
  images: boolean
}

/** How far the search for photos is. `total` may be missing when there is no search. */
export interface PhotoJob {
  total: number
  done: number
  found: number
  running: boolean
}
/** Names what a photo is for: a section of the menu by its name, or a product by its id. */
export interface Pictured {
  kind: 'cat' | 'prod'
  id?: number
  category: string
}
export interface SavedPhoto {
  image_url?: string
}
export interface PhotoOption {
  thumb: string
  token: string
}

/** Returns the answer for a refused request: with the server's message, or with `words` when it sent none. */
const answeredWith =
  <Found>(words: string) =>
  (message: string): ScanAnswer<Found> => ({ success: false, message: message || words })
/** `none`: what stands for the data when a server says that it is done, and nothing else. */
const found =
  <Found>(none: Found) =>
  ({ data }: { data: Found }): ScanAnswer<Found> => ({ success: true, data: data ?? none })

export interface Termed {
  photo_query: string
}

const isRecord = (given: unknown): given is object => given instanceof Object && !Array.isArray(given)

/** Servers know two kinds: whatever isn't a section is a product. */
const ofKind = <Args extends Pictured>(args: Args): Args => ({ ...args, kind: args.kind === 'cat' ? 'cat' : 'prod' })

export const assistant = {
  askAI: local<Reply, Asking>('read', () => ({ content: unreached, sources: [] })),
  getAIPeriodSummary: read<PeriodSummary | null, { from: Day; to: Day }>('getAIPeriodSummary_desk', {
    send: ({ from, to }) => ({ from_date: from, to_date: to }),
    otherwise: null,
  }),

  /** Like `getDailyCashBank`, which has zeros where the server tells nothing; null then. */
  knownDailyCashBank: read<DailyMoney | null, void, { data: DailyMoney | null }>('getDailyCashBank_desk', { answer: ({ data }) => data, otherwise: null }),
  /** Like `getProducts`, which has a price of 0 where none was ever entered; null then. */
  knownProducts: read<ToldProduct[]>('getProducts_desk', { otherwise: [] }),

  /** True when papers can be read; else the message says why not. */
  scanReady: local<Accepted>('read', refused),
  scanPurchaseInvoice: local<ScanAnswer<ScannedBill>, Paper>('read', refused as (message: string) => ScanAnswer<ScannedBill>),
  scanMenuFile: local<ScanAnswer<ScannedMenu>, Paper>('read', refused as (message: string) => ScanAnswer<ScannedMenu>),
  /** Makes products of the items. A name that the company has already is skipped, so a second request makes nothing twice. */
  bulkCreateMenuProducts: write<ScanAnswer<MadeProducts>, { items: unknown; category_terms: unknown }, { data: MadeProducts }>('bulkCreateMenuProducts_desk', {
    send: ({ items, category_terms }) => ({ items: listIn<MenuItem>(items), category_terms: isRecord(category_terms) ? category_terms : {} }),
    patience: 60_000,
    answer: found<MadeProducts>({ created: [], skipped: [], images: false }),
    otherwise: answeredWith('Could not create the products'),
  }),
  /** The words to search photos by, for each section; a section without any is missing. */
  menuCategoryTerms: local<Record<string, string>, { categories?: unknown }>('read', {}),
  getMenuImageStatus: read<PhotoJob | null>('menuImageStatus_desk', { otherwise: null }),
  menuPhotoOptions: local<ScanAnswer<{ options: PhotoOption[] }>, Pictured & { name: string }>('read', answeredWith('Could not load photos')),
  menuPhotoPick: write<ScanAnswer<SavedPhoto | null>, Pictured & { token: string }, { data: SavedPhoto | null }>('menuPhotoPick_desk', {
    send: ofKind,
    answer: found<SavedPhoto | null>(null),
    patience: 30_000,
    otherwise: answeredWith('Could not save the photo'),
  }),
  refreshMenuPhotos: local<ScanAnswer<{ queued: number }>, { items?: unknown; categories?: unknown }>('write', answeredWith('Could not start')),
  /** The host sends these two requests itself, with the words to search photos by. */
  termedPhotoOptions: read<ScanAnswer<{ options: PhotoOption[] }>, Pictured & { name: string } & Termed, { data: { options: PhotoOption[] } }>(
    'menuPhotoOptions_desk',
    { send: ofKind, answer: found<{ options: PhotoOption[] }>({ options: [] }), patience: 30_000, otherwise: answeredWith('Could not load photos') },
  ),
  refreshTermedPhotos: write<
    ScanAnswer<{ queued: number }>,
    { items: ({ id: number } & Termed)[]; categories: ({ category: string } & Termed)[] },
    { data: { queued: number } }
  >('refreshMenuPhotos_desk', { answer: found({ queued: 0 }), otherwise: answeredWith('Could not start') }),
}
