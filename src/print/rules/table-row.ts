// A row of a table that is printed or saved as a file, whatever document is around it.
import type { Day } from '../../toolkit/rules/calendar.ts'

export type Align = 'left' | 'right' | 'center'

export interface TableRow {
  /**
   * `group`: a heading. `subtotal`: the sum below a group. `total`: that of the whole. `balance`: what is carried over. `grand`: the last sum, with a double
   * line below.
   */
  kind?: 'normal' | 'group' | 'subtotal' | 'total' | 'balance' | 'grand'
  /** How deep a group is within others. */
  depth?: number
  /** Has another ground, as every second voucher. */
  banded?: boolean
  italic?: boolean
  cells: (TableCell | string | number)[]
}

export interface TableCell {
  /** A text stays a text in a workbook, also when it looks like a number or a formula. */
  text?: string | number
  /** A line below the text, in a report for print and Excel. */
  second?: string
  span?: number
  /** Aligned as its column unless given. */
  align?: Align
  /**
   * How a number is written. `count`: as it is. `amount`: with commas and two decimals. `lakhs`: like `amount`, but with the commas of the screen in every
   * spreadsheet program: "1,75,300.00". `signed`: like `lakhs`, with a plus sign above zero. `rupees`: like `lakhs`, after "₹". `bare`: only with two decimals.
   * Otherwise the same, but with commas on paper.
   */
  format?: 'count' | 'amount' | 'rupees' | 'signed' | 'lakhs' | 'bare'
  /** The day that `text` shows, as in "24 Dec 2026". Spreadsheet programs then sort and filter by it. */
  day?: Day
  /** Red, for an amount below zero or something wrong. */
  bad?: boolean
  /** Green in a report for print and Excel, for money that came in. */
  good?: boolean
}

/** Returns a cell as a record, also when it is given as a bare text or number. */
export const cellOf = (cell: TableRow['cells'][number]): TableCell => (typeof cell === 'object' ? cell : { text: cell })
