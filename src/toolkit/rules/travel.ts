// Packs answers for their way from the host to a page. A long list of similar rows is sent as columns: each name once, and each value once where a column
// has only a few. A shop's products have forty fields, and most are the same for all of them.
import type { Outcome } from './operations.ts'

const LONG = 200
/** Up to so many different values are few in any list; in a longer one, up to a fourth of its rows. */
const FEW = 500
/** With more values than that, a column where nearly all rows differ is given up at once, such as numbers or names. */
const NEARLY_ALL = 0.99

interface Columns {
  /** Marks a packed list; no record of the cloud has such a field. */
  '[columns]': Column[]
}
/**
 * A column. Without `which`, `values` has the value of each row. Otherwise it has the different ones, and `which` says which of them each row has: as
 * numbers, or as a letter each. An empty list: all rows have the same.
 */
type Column = [name: string, values: unknown[], which?: number[] | string]

/** The first of the characters that take one byte and need no escape. */
const FIRST_LETTER = 35
const LETTERS = 127 - FIRST_LETTER
const inLetters = (which: Uint32Array) => new TextDecoder().decode(new Uint8Array(which.map(place => place + FIRST_LETTER)))

type Row = Record<string, unknown>

/** True when all rows have the same names in the same order, and a value for each. */
function areAlike(rows: readonly unknown[], names: readonly string[]): rows is Row[] {
  for (const row of rows) {
    if (typeof row !== 'object' || Array.isArray(row)) return false
    let place = 0
    for (const name in row) if (names[place++] !== name || (row as Row)[name] === undefined) return false
    if (place !== names.length) return false
  }
  return true
}

function columnOf(rows: readonly Row[], name: string): Column {
  const places = new Map<unknown, number>()
  const values: unknown[] = []
  const which = new Uint32Array(rows.length)
  let last: unknown = places // no row has it
  let place = 0
  for (let row = 0; row < rows.length; row++) {
    const value = rows[row]![name]
    if (value !== last) {
      last = value
      place = places.get(value) ?? values.length
      if (place === values.length) {
        const isMany = place >= FEW && (place >= rows.length / 4 || place > row * NEARLY_ALL)
        if (isMany || (typeof value === 'object' && value !== null)) return [name, rows.map(row => row[name])]
        places.set(value, place)
        values.push(value)
      }
    }
    which[row] = place
  }
  if (values.length === 1) return [name, values, []]
  return [name, values, values.length > LETTERS ? Array.from(which) : inLetters(which)]
}

function columnsOf(rows: unknown): Columns | undefined {
  if (!Array.isArray(rows) || rows.length < LONG) return
  const names = Object.keys(rows[0] ?? {})
  if (names.length === 0 || !areAlike(rows, names)) return // rows that differ travel as they are
  const [first, ...others] = names as [string, ...string[]]
  return { '[columns]': [[first, rows.map(row => row[first])], ...others.map(name => columnOf(rows, name))] } // the first tells how many rows there are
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

/** Applies `change` to the answer itself and to its direct fields, where long lists may be. */
function each(answer: unknown, change: (value: unknown) => unknown) {
  const changed = change(answer)
  if (changed !== answer || typeof answer !== 'object' || answer === null || Array.isArray(answer)) return changed
  return Object.fromEntries(Object.entries(answer).map(([field, value]) => [field, change(value)]))
}

/** Returns an answer as `data` of a reply: add-ons read there whether it could be had, and why not. */
const replyWith = ({ answer: data, failed, refusedWith: status }: Outcome) =>
  failed === undefined ? { status: 200, success: true, message: '', data } : { status, success: false, message: failed, error: failed, data }

/** Packs an outcome into the text that is sent to the page. */
export const packed = (outcome: Outcome) =>
  JSON.stringify({ ...outcome, answer: each(outcome.inReply ? replyWith(outcome) : outcome.answer, value => columnsOf(value) ?? value) })

/** Reads the outcome of an operation from the text that the host has sent: its answer, or why it failed. */
export function unpacked(text: string): Outcome {
  const outcome: Outcome = JSON.parse(text)
  const isPacked = (value: unknown): value is Columns => typeof value === 'object' && value !== null && '[columns]' in value
  const answer = each(outcome.answer, value => (isPacked(value) ? rowsOf(value) : value))
  return { ...outcome, answer: outcome.inReply ? (answer as { data: unknown }).data : answer }
}

// Arguments on their way to the host are JSON. The bytes of a sound or a file follow it unchanged after a line break, for JSON has none.
declare const TextEncoder: new () => { encode(text: string): Uint8Array<ArrayBuffer> }
declare const TextDecoder: new () => { decode(bytes: Uint8Array): string }
const LINE_BREAK = 10

/** Packs the arguments of an operation for the host, as JSON. If a field holds bytes, they follow as they are, and the JSON begins with the field's name. */
export function argsOut(args: unknown): string | Uint8Array<ArrayBuffer> {
  const fields = typeof args === 'object' ? Object.entries(args ?? {}) : [] // a text would come apart into its letters
  const [name, bytes] = fields.find(([, value]) => value instanceof Uint8Array) ?? []
  if (name === undefined) return JSON.stringify(args ?? null)
  const record = new TextEncoder().encode(`${JSON.stringify([name, { ...(args as object), [name]: undefined }])}\n`)
  const whole = new Uint8Array(record.length + bytes.length)
  whole.set(record)
  whole.set(bytes, record.length)
  return whole
}

/** Reads an operation's arguments from what a page has sent. */
export function argsIn(body: Uint8Array): unknown {
  const end = body.indexOf(LINE_BREAK)
  const sent = JSON.parse(new TextDecoder().decode(end < 0 ? body : body.subarray(0, end)) || 'null') ?? undefined
  return end < 0 ? sent : { ...sent[1], [sent[0]]: body.subarray(end + 1) }
}
