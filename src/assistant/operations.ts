// What photographs of papers become is asked of the host.
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, local, read, refused, write } from '../toolkit/rules/operations.ts'
import { unreached } from './rules/prompt.ts'
import type { MenuItem, ScannedBill } from './rules/scans.ts'

/** A photograph or a PDF, as it is sent to be read. */
export interface Paper {
  /** Without them the host takes the file that the page holds out (`nivraDropped`) from the disk: large ones would keep other requests waiting. */
  bytes?: Uint8Array
  /** What kind of file it is: `image/jpeg`, `application/pdf`. */
  type: string
  filename?: string
}
/** `unseen`: the file isn't on this PC's disk, and its bytes must be sent. */
export type ScanAnswer<Found> = { success: true; data: Found } | { success: false; message: string; unseen?: true }

/** A question, and what was said before it, oldest first. */
export interface Asking {
  message: string
  history: Said[]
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
  /** Those that were there already. */
  skipped: unknown[]
  /** Photos are being looked for. */
  images: boolean
}

/** How far the search for photos is; without one there may be no `total`. */
export interface PhotoJob {
  total: number
  done: number
  found: number
  running: boolean
}
/** A section of the menu goes by its name, a product by its id. */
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

const answeredWith =
  <Found>(words: string) =>
  (message: string): ScanAnswer<Found> => ({ success: false, message: message || words })
const found = <Found>({ data }: { data: Found }): ScanAnswer<Found> => ({ success: true, data })

export interface Termed {
  photo_query: string
}

export const assistant = {
  askAI: local<Reply, Asking>('read', () => ({ content: unreached, sources: [] })),
  getAIPeriodSummary: read<PeriodSummary | null, { from: Day; to: Day }>('getAIPeriodSummary_desk', {
    send: ({ from, to }) => ({ from_date: from, to_date: to }),
    otherwise: null,
  }),

  /** Whether papers can be read at all; else the words for it. */
  scanReady: local<Accepted>('read', refused),
  scanPurchaseInvoice: local<ScanAnswer<ScannedBill>, Paper>('read', refused as (message: string) => ScanAnswer<ScannedBill>),
  scanMenuFile: local<ScanAnswer<{ items: MenuItem[] }>, Paper>('read', refused as (message: string) => ScanAnswer<{ items: MenuItem[] }>),
  /** A name that the company has is skipped: asked again, it makes nothing twice. */
  bulkCreateMenuProducts: write<ScanAnswer<MadeProducts>, { items: MenuItem[]; category_terms: Record<string, string> }, { data: MadeProducts }>(
    'bulkCreateMenuProducts_desk',
    { patience: 60_000, answer: found, otherwise: answeredWith('Could not create the products') },
  ),
  /** By section, what to look for; a section without a term isn't there. */
  menuCategoryTerms: local<Record<string, string>, { categories: string[] }>('read', {}),
  getMenuImageStatus: read<PhotoJob | null>('menuImageStatus_desk', { otherwise: null }),
  menuPhotoOptions: local<ScanAnswer<{ options: PhotoOption[] }>, Pictured & { name: string }>('read', answeredWith('Could not load photos')),
  menuPhotoPick: write<ScanAnswer<SavedPhoto | null>, Pictured & { token: string }, { data: SavedPhoto | null }>('menuPhotoPick_desk', {
    answer: found,
    patience: 30_000,
    otherwise: answeredWith('Could not save the photo'),
  }),
  refreshMenuPhotos: local<ScanAnswer<{ queued: number }>, { items: { id: number; name: string; category: string }[]; categories: string[] }>(
    'write',
    answeredWith('Could not start'),
  ),
  /** Asked for by the host, which adds what the dishes are called elsewhere. */
  termedPhotoOptions: read<ScanAnswer<{ options: PhotoOption[] }>, Pictured & { name: string } & Termed, { data: { options: PhotoOption[] } }>(
    'menuPhotoOptions_desk',
    { answer: found, patience: 30_000, otherwise: answeredWith('Could not load photos') },
  ),
  refreshTermedPhotos: write<
    ScanAnswer<{ queued: number }>,
    { items: ({ id: number } & Termed)[]; categories: ({ category: string } & Termed)[] },
    { data: { queued: number } }
  >('refreshMenuPhotos_desk', { answer: found, otherwise: answeredWith('Could not start') }),
}
