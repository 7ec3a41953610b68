// A list's columns: what a row holds there, for showing, searching, filtering, sorting and every file alike.
import { formatDisplayDate } from './calendar.ts'
import { html, type Markup, plainText } from './html.ts'
import { money, rupees } from './inr.ts'

export type ColumnKind = 'text' | 'count' | 'amount' | 'date'
export type CellValue = string | number | null | undefined

export interface Column<Row> {
  /** The field, or a name of its own where `value` works it out. */
  name: string
  head: string
  kind?: ColumnKind
  /** The raw value; the field itself when left out. */
  value?: (row: Row) => CellValue
  /** How the cell shows it; by its kind when left out. */
  show?: (row: Row) => string | Markup
  /** What it says to who can't see it, a filter or a file, where `show` draws a picture or a badge. */
  words?: (row: Row) => string
  /** A quieter second line. */
  second?: (row: Row) => string | null | undefined
  /** Summed below the list; prices and rates are not. The `main` sum is what the user came for. */
  sum?: true | 'main'
  /** What the rows come to, where that isn't the sum of their cells. */
  sumOf?: (rows: readonly Row[]) => number
  /** How its sum is shown; as an amount or count when left out. */
  total?: (sum: number) => string | Markup
  /** Never cut off: long texts take a second line. */
  wide?: true
  /** Takes the room that the other columns leave; a longer text ends in "…". */
  rest?: true
  /** Left out of a report where the window is too narrow for all columns. */
  spare?: true
  /** A tax, or what it is worked out from. A company without GST sees neither in a report that holds no tax. */
  tax?: 'amount' | 'base'
  /** A party's name, behind a circle with its initials. */
  party?: true
  /** Said of it under the mouse. */
  about?: string
  /** Quietly behind its head. */
  note?: string
  /** Files have it, the page doesn't. */
  fileOnly?: true
  /** The id of the head cell, where others look for it. */
  headId?: string
}

/** A workbook of a list with columns of its own; one that holds nothing is left out. */
export interface ListFile<Row> {
  title: string
  base: string
  columns: (Column<Row> & { width: number })[]
}

export const cellValue = <Row>(column: Column<Row>, row: Row): CellValue =>
  column.value ? column.value(row) : ((row as Record<string, CellValue>)[column.name] ?? '')

export const isFigure = ({ kind }: Pick<Column<never>, 'kind'>) => kind === 'amount' || kind === 'count'

/** The figure behind a cell; stored amounts may come as text. */
export const cellAmount = <Row>(column: Column<Row>, row: Row) => Number(cellValue(column, row)) || 0

/** What a cell says, in words. */
export function cellText<Row>(column: Column<Row>, row: Row) {
  if (column.words) return column.words(row)
  const value = cellValue(column, row)
  if (value === null || value === undefined || value === '') return ''
  return column.kind === 'amount' ? money(value) : column.kind === 'date' ? formatDisplayDate(value) : String(value)
}

/** What a file says of it: what the page does, as plain text. Figures stay figures, whatever unit stands behind them there. */
export function writtenText<Row>(column: Column<Row>, row: Row) {
  const shown = !column.words && !column.value && !isFigure(column) && column.show?.(row)
  return shown ? (typeof shown === 'string' ? shown : plainText(shown).replace(/\s+/g, ' ').trim()) : cellText(column, row)
}

/** What a cell shows. */
export const shownCell = <Row>(column: Column<Row>, row: Row): string | Markup =>
  column.show?.(row) ?? (column.kind === 'amount' ? rupees(cellAmount(column, row)) : cellText(column, row))

/** What a search looks through. */
export const rowText = <Row>(columns: readonly Column<Row>[], row: Row) =>
  columns
    .flatMap(column => [cellValue(column, row), column.second?.(row)])
    .filter(value => value !== null && value !== undefined && value !== '')
    .join(' ')
    .toLowerCase()

// ---- the circle before a party's name

const tints = ['#84690c', '#3b7d3b', '#2b4fa8', '#a03b63', '#6b5aa8', '#1f7396', '#a4502a', '#4b6b1f', '#8a3fa0', '#0b7a6f']

/** The same name always gets the same colour. */
const tintOf = (name: string) => {
  let sum = 0
  for (let at = 0; at < name.length; at++) sum += name.charCodeAt(at)
  return tints[sum % tints.length]!
}

/** The first letters of the first two words, or the first two of a single one. */
export function initials(name: string) {
  const [first = '?', second] = name.trim().split(/\s+/).filter(Boolean)
  return (second ? first.charAt(0) + second.charAt(0) : first.slice(0, 2)).toUpperCase()
}

export const circle = (name: string) => html`<span class="avatar" style="--tint: ${tintOf(name || '?')}" aria-hidden="true">${initials(name)}</span>`
