// What is known of the document on the screen. A kind of document may know more: its side says what.

import type { Party } from '../../masters/operations.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import type { BillingItem } from './line.ts'
import type { Origins } from './origins.ts'

export interface BillState {
  party: Party | null
  /** The customer's type for this bill alone; null: the party's own. */
  customerType: number | null
  lines: BillingItem[]
  number: string
  date: Day
  /** Typed prices contain GST. */
  inclusive: boolean
  /** Whether the prices of the order that it is made of contain GST, and whether those of all that is added do. */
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
  /** The saved one charged GST, and goes on charging it, whatever GSTIN the company has by now. */
  wasTaxed: boolean
  /** Why it can be changed without asking for the password for edits: that was given, or this page has made it, as long as it isn't paid. */
  unlocked: 'given' | 'made' | null
  /** What it said when it was opened, as a text to compare; empty once this page has saved it. */
  found: string
  /** What it is made of: each is closed once the document stands. */
  origins: Origins
  /** By product, what the saved bill has taken from the stock. */
  held: ReadonlyMap<number, number>
}

/** Whether the bill's tax is IGST. */
export const betweenStates = ({ party }: Pick<BillState, 'party'>) => party?.tax_type === 1

/** Goods were promised on top of what is paid: they show, whoever may give any. */
export const hasFree = ({ lines }: Pick<BillState, 'lines'>) => lines.some(({ free_qty }) => free_qty > 0)

/** What a bill needs before it can be saved or printed. */
export const isComplete = ({ party, number, date, lines }: BillState) => Boolean(party?.id && number.trim() && date && lines.length > 0)

const figures = ['party', 'customerType', 'lines', 'date', 'inclusive', 'salesType', 'overallDiscount']
/** What changes a bill's figures, and what can be noted on it when they stand. */
export function figuresApart(changes: Partial<BillState>): [figures: Partial<BillState>, others: Partial<BillState>] {
  const pick = (isFigure: boolean) => Object.fromEntries(Object.entries(changes).filter(([field]) => figures.includes(field) === isFigure))
  return [pick(true), pick(false)]
}
