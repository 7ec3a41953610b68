import type { Day } from '../../toolkit/rules/calendar.ts'
/** Money that a salesman has collected, as it was when the office began to post it: with what was due on its customer's bills, by their ids. */
export interface CollectionOrigin {
  id: number
  day: Day
  cus_id: number
  due: Record<number, number>
  /** The account of its receipt. */
  org_bank_id?: number
}
/** What a document may be made of, by kind, and the key of each there: nothing for one that was typed. */
export interface Origins {
  salesOrder?: number
  purchaseOrder?: number
  /**
   * What a hotel's guest had; `clean`: 1, his room is cleaned now. `total`: what that came to when the bill was filled. `bill_id`: an earlier invoice,
   * which has his room. `bills`: all earlier ones with something of his stay. `seen`: his invoices with that room, as they were then.
   */
  stay?: { id: number; clean: 0 | 1; total?: number; bill_id?: number; bills?: number[]; seen?: number[] }
  collection?: CollectionOrigin
  /** An order that a counter had put aside: its key, and which of its entries was opened; `isHere`: the server doesn't know it. */
  heldOrder?: { key: string; from: number; isHere?: true }
  /** The visit of guests who order from their phones. */
  tableVisit?: number
  /** What a partner sent, and which version of it: empty for the one that was accepted. `isPurchase`: a purchase that was typed before is it, says the user. */
  sharedBill?: { txn_id: number; update_at: string | null; isPurchase?: number }
  /** A bill that was kept on this PC while the server took none. */
  offlineOrder?: string
}
