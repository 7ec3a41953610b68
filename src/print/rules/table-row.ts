// A row of a table that leaves Nivra on paper or as a file, whatever the document is around it.

export type Align = 'left' | 'right' | 'center'

export interface TableRow {
  /** A heading, the sum below a group, that of the whole, what is carried over, and the last sum, with a double line below. */
  kind?: 'normal' | 'group' | 'subtotal' | 'total' | 'balance' | 'grand'
  /** Of groups within groups the inner ones are deeper. */
  depth?: number
  cells: (TableCell | string | number)[]
}

export interface TableCell {
  /** A text stays a text, whatever it looks like. */
  text?: string | number
  span?: number
  /** As its column, unless stated. */
  align?: Align
  /** How a number is written: as it is, or grouped; otherwise with two decimals. */
  format?: 'count' | 'amount'
  /** Below zero, or wrong. */
  bad?: boolean
}

export const cellOf = (cell: TableRow['cells'][number]): TableCell => (typeof cell === 'object' ? cell : { text: cell })
