// What stands in a list: records, and the lines between them. Searching, filtering and sorting leave a list that still makes sense.
import { type Column, cellAmount, cellText, cellValue, isFigure } from './columns.ts'
import type { Markup } from './html.ts'

/** Figures and texts of a line under the names of their columns. */
export type LineCells = Record<string, number | string | Markup>

/** A line that is no record: the head of a group, or an opening, closing or total line. Of groups within groups the inner ones are deeper. */
export class Line<Row = unknown> {
  constructor(
    readonly kind: 'head' | 'sum',
    /** Stands from the left up to the first cell. Of thousands of groups a page shows a few: theirs is worked out when it is asked for. */
    private readonly says: string | Markup | (() => string | Markup),
    /** A head may sum up the records below it that are on show. */
    readonly cells: (rows: readonly Row[]) => LineCells = () => ({}),
    readonly depth = 0,
    /** The head of a group that folds is known by this. */
    readonly key?: string,
  ) {}

  get text() {
    return typeof this.says === 'function' ? this.says() : this.says
  }
}
export type Entry<Row> = Row | Line<Row>

export const isLine = <Row>(entry: Entry<Row>): entry is Line<Row> => entry instanceof Line
export const recordsOf = <Row>(entries: readonly Entry<Row>[]) =>
  entries.some(isLine) ? entries.filter((entry): entry is Row => !isLine(entry)) : (entries as readonly Row[])

/** Puts records into groups, which fold unless told otherwise. Groups stand in the order of their first records, and records keep theirs. */
export function grouped<Row>(
  rows: readonly Row[],
  keyOf: (row: Row) => string,
  head: (key: string, rows: readonly Row[]) => Pick<Line<Row>, 'text' | 'cells'>,
  { folds = true } = {},
) {
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    const key = keyOf(row)
    const group = groups.get(key)
    if (group) group.push(row)
    else groups.set(key, [row])
  }
  const entries: Entry<Row>[] = []
  for (const [key, group] of groups) {
    const { text, cells } = head(key, group)
    entries.push(new Line('head', text, cells, 0, folds ? key : undefined))
    for (const row of group) entries.push(row)
  }
  return entries
}

/** What stands on the page of a list whose groups fold: of a closed one only its head. */
export function unfolded<Row>(entries: readonly Entry<Row>[], isOpen: (key: string) => boolean) {
  let shows = true
  return entries.filter(entry => {
    if (!isLine(entry) || entry.key === undefined) return shows
    shows = isOpen(entry.key)
    return true
  })
}

/** The records below a head: up to the next one that is no deeper. */
export function recordsBelow<Row>(entries: readonly Entry<Row>[], place: number) {
  const { depth } = entries[place] as Line<Row>
  const ends = (entry: Entry<Row>) => isLine(entry) && entry.kind === 'head' && entry.depth <= depth
  let end = place + 1
  while (end < entries.length && !ends(entries[end]!)) end++
  return recordsOf(entries.slice(place + 1, end))
}

/** Leaves some records. The sums are those of the whole list and go; a head goes with its last record. */
export function narrowed<Row>(entries: readonly Entry<Row>[], stays: (row: Row) => boolean): readonly Entry<Row>[] {
  const left = entries.filter(entry => (isLine(entry) ? entry.kind === 'head' : stays(entry)))
  if (!left.some(isLine)) return left
  let below = -1 // how deep a head must be to have a record below it; none has, to begin with
  return left
    .reverse()
    .filter(entry => {
      if (!isLine(entry)) {
        below = Number.POSITIVE_INFINITY
        return true
      }
      const holds = entry.depth < below
      if (holds) below = entry.depth
      return holds
    })
    .reverse()
}

export interface Sort {
  column: string
  down: boolean
}

const texts = new Intl.Collator('en', { numeric: true, sensitivity: 'base' })

/** Sorts the records between two lines among themselves. What is blank comes last, either way; what is equal stays in order. */
export function sorted<Row>(entries: readonly Entry<Row>[], column: Column<Row>, down: boolean): Entry<Row>[] {
  const { kind = 'text' } = column
  const keyOf = (row: Row) => {
    const value = kind === 'text' ? cellText(column, row) : cellValue(column, row)
    return value === '' || value === null || value === undefined
      ? undefined
      : kind === 'date'
        ? String(value)
        : isFigure(column)
          ? cellAmount(column, row)
          : value
  }
  const compare = kind === 'text' ? texts.compare : (one: never, other: never) => (one < other ? -1 : one > other ? 1 : 0)
  /** Long lists hold the same names and days many times: each is compared once. */
  const run = (rows: Row[]) => {
    const groups = new Map<unknown, Row[]>()
    for (const row of rows) {
      const key = keyOf(row)
      const group = groups.get(key)
      if (group) group.push(row)
      else groups.set(key, [row])
    }
    const blank = groups.get(undefined) ?? []
    groups.delete(undefined)
    const keys = [...groups.keys()] as never[]
    keys.sort(down ? (one, other) => compare(other, one) : compare)
    return [...keys.map(key => groups.get(key)!), blank].flat()
  }
  const result: Entry<Row>[] = []
  let rows: Row[] = []
  for (const entry of entries) {
    if (!isLine(entry)) rows.push(entry)
    else {
      for (const row of run(rows)) result.push(row)
      rows = []
      result.push(entry)
    }
  }
  for (const row of run(rows)) result.push(row)
  return result
}
