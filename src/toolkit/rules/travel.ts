// Answers on their way from the host to a page. A long list of alike rows travels as its columns: each name once, and each value of a column that
// has only a few. A shop's products have forty fields, and most say the same of all of them.
import type { Outcome } from './operations.ts'

const LONG = 200
/** More different values than this are no few. */
const FEW = 500

interface Columns {
  /** Marks what was a list; no record of the cloud has such a field. */
  '[columns]': Column[]
}
/** The value of each row; or the few different ones, and which of them each row has. Nothing: all have the one. */
type Column = [name: string, values: unknown[], which?: number[]]

type Row = Record<string, unknown>

function column(name: string, values: unknown[]): Column {
  const few = new Map<unknown, number>()
  const which: number[] = []
  for (const value of values) {
    let place = few.get(value)
    if (place === undefined) {
      if (few.size === FEW || (typeof value === 'object' && value !== null)) return [name, values]
      few.set(value, (place = few.size))
    }
    which.push(place)
  }
  return [name, [...few.keys()], few.size > 1 ? which : []]
}

// Both directions go column by column: reading or writing one field in row after row is what the engine does fastest.

function columnsOf(rows: unknown): Columns | undefined {
  if (!Array.isArray(rows) || rows.length < LONG) return
  const names = Object.keys(rows[0] ?? {})
  const isAlike = (row: unknown) => typeof row === 'object' && row !== null && !Array.isArray(row) && Object.keys(row).length === names.length
  if (names.length === 0 || !rows.every(isAlike)) return
  const columns: Columns['[columns]'] = []
  for (const name of names) {
    const values = rows.map((row: Row) => row[name])
    if (values.includes(undefined)) return
    columns.push(columns.length === 0 ? [name, values] : column(name, values)) // the first tells how many rows there are
  }
  return { '[columns]': columns }
}

function rowsOf({ '[columns]': columns }: Columns) {
  const blank: Row = Object.fromEntries(columns.map(([name, values, which]) => [name, which?.length === 0 ? values[0] : null]))
  const rows = columns[0]![1].map(() => ({ ...blank }))
  for (const [name, values, which] of columns) {
    if (!which) for (let place = 0; place < rows.length; place++) rows[place]![name] = values[place]
    else for (let place = 0; place < which.length; place++) rows[place]![name] = values[which[place]!]
  }
  return rows
}

/** The answer itself and its direct fields may be such lists. */
function each(answer: unknown, change: (value: unknown) => unknown) {
  const changed = change(answer)
  if (changed !== answer || typeof answer !== 'object' || answer === null || Array.isArray(answer)) return changed
  return Object.fromEntries(Object.entries(answer).map(([field, value]) => [field, change(value)]))
}

export const packed = (outcome: Outcome) => JSON.stringify({ ...outcome, answer: each(outcome.answer, value => columnsOf(value) ?? value) })

export function unpacked(text: string): Outcome {
  const outcome: Outcome = JSON.parse(text)
  const isPacked = (value: unknown): value is Columns => typeof value === 'object' && value !== null && '[columns]' in value
  return { ...outcome, answer: each(outcome.answer, value => (isPacked(value) ? rowsOf(value) : value)) }
}
