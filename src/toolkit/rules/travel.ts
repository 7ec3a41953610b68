// Answers on their way from the host to a page. A long list of alike rows travels as its columns: each name once, a third of the bytes.
import type { Outcome } from './operations.ts'

const LONG = 200

interface Columns {
  /** Marks what was a list; no record of the cloud has such a field. */
  '[columns]': [name: string, values: unknown[]][]
}

type Row = Record<string, unknown>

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
    columns.push([name, values])
  }
  return { '[columns]': columns }
}

function rowsOf({ '[columns]': columns }: Columns) {
  const blank: Row = Object.fromEntries(columns.map(([name]) => [name, null]))
  const rows = columns[0]![1].map(() => ({ ...blank }))
  for (const [name, values] of columns) for (let place = 0; place < rows.length; place++) rows[place]![name] = values[place]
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
