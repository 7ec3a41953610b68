// Answers on their way from the host to a page. A long list of alike rows travels as its columns: each name once, and each value of a column that
// has only a few. A shop's products have forty fields, and most say the same of all of them.
import type { Outcome } from './operations.ts'

const LONG = 200
/** So many different values are few in any list; of a longer one a fourth of its rows. */
const FEW = 500
/** Beyond them a column whose values nearly all differ is given up at once: numbers, names of records. */
const NEARLY_ALL = 0.99

interface Columns {
  /** Marks what was a list; no record of the cloud has such a field. */
  '[columns]': Column[]
}
/** The value of each row; or the few different ones, and which of them each row has, as numbers or as a letter each. Nothing: all have the one. */
type Column = [name: string, values: unknown[], which?: number[] | string]

/** Letters that take one byte, from this one on. */
const FIRST_LETTER = 35
const LETTERS = 127 - FIRST_LETTER
function inLetters(which: number[]) {
  const letters = new Uint8Array(which.length)
  for (let row = 0; row < which.length; row++) letters[row] = which[row]! + FIRST_LETTER
  return new TextDecoder().decode(letters)
}

type Row = Record<string, unknown>

/** A column that is being filled, row after row. */
class Filled {
  private readonly places = new Map<unknown, number>()
  /** The few different values, as long as it has few; then the value of each row. */
  private values: unknown[] = []
  private last: unknown = this
  private place = 0

  constructor(
    readonly name: string,
    private which: number[] | undefined,
    private readonly few: number,
  ) {}

  add(value: unknown) {
    if (this.which && value !== this.last) this.find(value)
    if (this.which) this.which.push(this.place)
    else this.values.push(value)
  }

  private find(value: unknown) {
    this.last = value
    this.place = this.places.get(value) ?? this.values.length
    if (this.place < this.values.length) return
    const isMany = this.values.length >= FEW && (this.values.length >= this.few || this.values.length > this.which!.length * NEARLY_ALL)
    if (isMany || (typeof value === 'object' && value !== null)) {
      this.values = this.which!.map(place => this.values[place])
      this.which = undefined
    } else {
      this.places.set(value, this.place)
      this.values.push(value)
    }
  }

  get column(): Column {
    if (!this.which) return [this.name, this.values]
    if (this.values.length === 1) return [this.name, this.values, []]
    return [this.name, this.values, this.values.length > LETTERS ? this.which : inLetters(this.which)]
  }
}

function columnsOf(rows: unknown): Columns | undefined {
  if (!Array.isArray(rows) || rows.length < LONG) return
  const few = rows.length / 4
  const columns = Object.keys(rows[0] ?? {}).map((name, place) => new Filled(name, place === 0 ? undefined : [], few)) // the first tells how many rows there are
  if (columns.length === 0) return
  for (const row of rows) {
    if (typeof row !== 'object' || Array.isArray(row)) return
    let place = 0
    for (const name in row) {
      const column = columns[place++]
      if (column?.name !== name || row[name] === undefined) return // rows that differ travel as they are
      column.add(row[name])
    }
    if (place < columns.length) return
  }
  return { '[columns]': columns.map(({ column }) => column) }
}

// Writing one field in row after row is what the engine does fastest.

function rowsOf({ '[columns]': columns }: Columns) {
  const fields = Object.fromEntries(columns.map(([name, values, which]) => [name, which?.length === 0 ? values[0] : null]))
  const blank: Row = JSON.parse(JSON.stringify(fields)) // a parsed record has room for all its fields from the first, and so have its copies
  const rows = columns[0]![1].map(() => ({ ...blank }))
  for (const [name, values, which] of columns) {
    if (!which) for (let place = 0; place < rows.length; place++) rows[place]![name] = values[place]
    else if (typeof which === 'string') for (let place = 0; place < which.length; place++) rows[place]![name] = values[which.charCodeAt(place) - FIRST_LETTER]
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

// Arguments on their way to the host are JSON. `bytes` of a record, a sound or a file, follow it as they are, after a line break: JSON has none.
declare const TextEncoder: new () => { encode(text: string): Uint8Array<ArrayBuffer> }
declare const TextDecoder: new () => { decode(bytes: Uint8Array): string }
const LINE_BREAK = 10

export function argsOut(args: unknown): string | Uint8Array<ArrayBuffer> {
  const { bytes, ...others } = Object(args) as { bytes?: unknown }
  if (!(bytes instanceof Uint8Array)) return JSON.stringify(args ?? null)
  const record = new TextEncoder().encode(`${JSON.stringify(others)}\n`)
  const whole = new Uint8Array(record.length + bytes.length)
  whole.set(record)
  whole.set(bytes, record.length)
  return whole
}

export function argsIn(body: Uint8Array): unknown {
  const end = body.indexOf(LINE_BREAK)
  const args = JSON.parse(new TextDecoder().decode(end < 0 ? body : body.subarray(0, end)) || 'null') ?? undefined
  return end < 0 ? args : { ...args, bytes: body.subarray(end + 1) }
}
