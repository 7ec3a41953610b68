// Answers on their way from the host to a page. A long list of alike rows travels as its columns: each name once, a third of the bytes.
import type { Outcome } from './operations.ts'

const LONG = 200

interface Columns {
  /** Marks what was a list; no record of the cloud has such a field. */
  '[columns]': [name: string, values: unknown[]][]
}

type Row = Record<string, unknown>

function columnsOf(rows: unknown): Columns | undefined {
  if (!Array.isArray(rows) || rows.length < LONG || typeof rows[0] !== 'object' || rows[0] === null || Array.isArray(rows[0])) return
  const columns = Object.keys(rows[0]).map((name): [string, unknown[]] => [name, []])
  for (const row of rows as Row[]) {
    let place = 0
    for (const name in row) {
      const column = columns[place++]
      if (column?.[0] !== name || row[name] === undefined) return
      column[1].push(row[name])
    }
    if (place === 0 || place !== columns.length) return
  }
  return { '[columns]': columns }
}

function rowsOf({ '[columns]': columns }: Columns) {
  return columns[0]![1].map((_, place) => {
    const row: Row = {}
    for (const [name, values] of columns) row[name] = values[place]
    return row
  })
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
