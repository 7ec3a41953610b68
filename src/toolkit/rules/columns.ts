// A list's columns: what a row holds there, for showing, searching, sorting and every export alike.
import type { Markup } from './html.ts'

export type ColumnKind = 'text' | 'count' | 'amount' | 'date'

export interface Column<Row> {
  /** The field, or a name of its own where `value` works it out. */
  name: string
  head: string
  kind?: ColumnKind
  /** The raw value; the field itself when left out. */
  value?: (row: Row) => string | number | null | undefined
  /** How the cell shows it; the value when left out. */
  show?: (row: Row) => string | Markup
  /** A quieter second line. */
  second?: (row: Row) => string | null | undefined
  /** Never cut off: long texts take a second line. */
  wide?: true
  /** The id of the head cell, where others look for it. */
  headId?: string
}

export const cellValue = <Row>(column: Column<Row>, row: Row) =>
  column.value ? column.value(row) : ((row as Record<string, string | number | null | undefined>)[column.name] ?? '')

/** What a search looks through. */
export const rowText = <Row>(columns: Column<Row>[], row: Row) =>
  columns
    .flatMap(column => [cellValue(column, row), column.second?.(row)])
    .filter(value => value !== null && value !== undefined && value !== '')
    .join(' ')
    .toLowerCase()
