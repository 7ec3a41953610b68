import type { Day } from '../../toolkit/rules/calendar.ts'
/** Money that a salesman has collected, as it was when the office began to post it. `due`: what was then due on the customer's bills, by their ids. */
export interface CollectionOrigin {
  id: number
  day: Day
  cus_id: number
  due: Record<number, number>
  /** The bank account that the receipt names. */
  org_bank_id?: number
}
/** What a document was made of, by kind: the key of the order, visit or other record. Empty for a document that was typed. */
export interface Origins {
  salesOrder?: number
  purchaseOrder?: number
  /**
   * The stay of a hotel's guest. `clean`: 1, the room must be cleaned now. `total`: what the stay came to when the bill was filled. `bill_id`: an earlier invoice,
   * which has the room. `bills`: all earlier ones with something of the stay. `seen`: the invoices with that room, as they were then.
   * `billed`: the products on these. `isPart`: the next bill has the rest, and checks the guest out.
   */
  stay?: {
    id: number
    clean: 0 | 1
    total?: number
    bill_id?: number
    bills?: number[]
    billed?: { prod_id: number; qty: number; rate?: number }[]
    seen?: number[]
    isPart?: boolean
  }
  collection?: CollectionOrigin
  /** An order that a counter had put aside: its key, and which of its entries was opened. `isHere`: only this PC knows it. */
  heldOrder?: { key: string; from: number; isHere?: true }
  /** The visit of guests who order from their phones. */
  tableVisit?: number
  /**
   * A bill that a partner has sent, and its version: null for the one that was accepted, missing for the latest. `isPurchase`: the purchase, typed before, that
   * the user says is the same.
   */
  sharedBill?: { txn_id: number; update_at?: string | null; isPurchase?: number }
  /** A bill that was kept on this PC while the server took none. */
  offlineOrder?: string
}
