// What is known of the document on the screen. A kind of document may know more: its side says what.

import type { Party } from '../../masters/operations.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import type { BillingItem } from './line.ts'
import type { Origins } from './origins.ts'

export interface BillState {
  /** The customer or supplier. On an order its id is 0 while the search box has another text: then nothing can be added or saved. */
  party: Party | null
  /** The customer's type for this bill alone; null: the party's own. */
  customerType: number | null
  lines: BillingItem[]
  number: string
  /** The document can be saved without a number: it gets one then. Otherwise the number must be there first. */
  numberedLater?: true
  date: Day
  /** Typed prices contain GST. */
  inclusive: boolean
  /** For a bill that is made of an order: whether the order's prices contain GST, and whether those of lines added later do. */
  orderPrices?: { inclusive: boolean; added: boolean }
  /** 0 revenue, 1 capital: fixed assets are traded. */
  salesType: 0 | 1
  overallDiscount: number
  discountReason: string
  note: string
  /** The saved bill that is open; null while the bill is new. */
  savedId: number | null
  /** The date that it was saved with. */
  savedDate: Day
  /** Whether the saved bill charges GST. That stays, whatever GSTIN the company has by now. Null: it does as the company. */
  chargesGst: boolean | null
  /** Why the bill can be changed without the password for edits: the password was given, or this page has made the bill and it isn't paid. */
  unlocked: 'given' | 'made' | null
  /** The saved bill's content when it was opened, as a text to compare; empty once this page has saved it. */
  found: string
  /** What the bill is made of, such as an order: each is closed once the bill is saved. */
  origins: Origins
  /** By product, what the saved bill has taken from the stock. */
  held: ReadonlyMap<number, number>
}

/** Returns the state of a new bill: without a party, a number and lines. */
export const emptyBill = (start: Pick<BillState, 'date' | 'inclusive'>): BillState => ({
  party: null,
  customerType: null,
  lines: [],
  number: '',
  salesType: 0,
  overallDiscount: 0,
  discountReason: '',
  note: '',
  savedId: null,
  savedDate: '',
  chargesGst: null,
  unlocked: null,
  found: '',
  origins: {},
  held: new Map(),
  ...start,
})

/** True when the bill's tax is IGST. */
export const betweenStates = ({ party }: Pick<BillState, 'party'>) => party?.tax_type === 1

/** True when a line has goods that are given free. */
export const hasFree = ({ lines }: Pick<BillState, 'lines'>) => lines.some(({ free_qty }) => free_qty > 0)

/** True when the bill has a party, a date, at least one line and, unless it is `numberedLater`, a number, so that it can be saved or printed. */
export const isComplete = ({ party, number, numberedLater, date, lines }: BillState) =>
  Boolean(party?.id && (numberedLater || number.trim()) && date && lines.length > 0)
