// Numbers that records keep while a search hides others.
import { type Column, rowText } from '../rules/columns.ts'

/**
 * Returns `count` and `options`. `count` numbers the records that were read, from 1, and returns them. `options` are for `listTable`: the list shows
 * these numbers, and its search finds a record by its number, too. `searched` returns the columns that the search looks through.
 */
export function keptNumbers<Row extends object>(searched: () => readonly Column<Row>[]) {
  const numbers = new WeakMap<Row, number>()
  const number = (row: Row) => numbers.get(row)
  return {
    count<Rows extends readonly Row[]>(rows: Rows) {
      for (const [place, row] of rows.entries()) numbers.set(row, place + 1)
      return rows
    },
    options: { number, words: (row: Row) => `${number(row)} ${rowText(searched(), row)}` },
  }
}
