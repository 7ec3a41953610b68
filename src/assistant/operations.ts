// What photographs of papers become is asked of the host.
import { type Accepted, local, refused } from '../toolkit/rules/operations.ts'
import type { ScannedBill } from './rules/scans.ts'

/** A photograph or a PDF, as it is sent to be read. */
export interface Paper {
  bytes: Uint8Array
  /** What kind of file it is: `image/jpeg`, `application/pdf`. */
  type: string
  filename?: string
}
export type ScanAnswer<Found> = { success: true; data: Found } | { success: false; message: string }

export const assistant = {
  /** Whether papers can be read at all; else the words for it. */
  scanReady: local<Accepted>('read', refused),
  scanPurchaseInvoice: local<ScanAnswer<ScannedBill>, Paper>('read', refused as (message: string) => ScanAnswer<ScannedBill>),
}
