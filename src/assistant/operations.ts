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
  bulkCreateMenuProducts: write<ScanAnswer<MadeProducts>, { items: MenuItem[]; category_terms: Record<string, string> }>('bulkCreateMenuProducts_desk', {
    patience: 60_000,
    answer: ({ data }) => ({ success: true, data: data as MadeProducts }),
    otherwise: message => ({ success: false, message: message || 'Could not create the products' }),
  }),
}
