// Document numbers: a series goes on from the last number used; the year part of its text moves on with the financial year.
import { type Day, startYear, yearLabel } from '../toolkit/rules/calendar.ts'
import type { Database } from './database.ts'

export interface LastNumber {
  prefix: string
  digits: string
}

/** "HMT/26-27/009" is the text "HMT/26-27/" and the digits "009"; null when it doesn't end with a digit. */
export function readNumber(text: string): LastNumber | null {
  const [, prefix, digits] = /^(.*?)(\d+)$/s.exec(text.trim()) ?? []
  return digits ? { prefix: prefix!, digits } : null
}

export const numberAfter = ({ prefix, digits }: LastNumber) => prefix + String(Number(digits) + 1).padStart(digits.length, '0')

const yearPart = /(?<!\d)(\d{4}|\d\d)-(\d{4}|\d\d)(?!\d)/

/** The text before the number in the financial year that begins in `start`; texts without a year part stay. */
export const prefixIn = (prefix: string, start: number) =>
  prefix.replace(yearPart, (_, from: string, to: string) => `${String(start).slice(-from.length)}-${String(start + 1).slice(-to.length)}`)

export interface Series {
  table: string
  /** The company's own last number, or empty for the usual series. */
  last?: string | null
  /** What the usual series' numbers begin with, before the year: "COMP/". */
  usual: string
  width?: number
  column?: string
}

/** The next number of a series on a day. Numbers of deleted documents count: they are never given twice. */
export async function nextNumber(db: Database, day: Day, { table, last, usual, width = 1, column = 'inv_num' }: Series) {
  const start = startYear(day)
  const own = readNumber(last ?? '')
  const prefix = own ? prefixIn(own.prefix, start) : `${usual}${yearLabel(start)}/`
  const digits = own?.prefix === prefix ? own.digits : '0'.padStart(own?.digits.length ?? width, '0')
  const given = await db.query<{ number: string }>(`SELECT ${column} AS number FROM ${table} WHERE SUBSTR(${column}, 1, ?) = ?`, prefix.length, prefix)
  const highest = given.reduce((most, { number }) => {
    const rest = number.slice(prefix.length)
    return /^\d+$/.test(rest) ? Math.max(most, Number(rest)) : most
  }, Number(digits))
  return numberAfter({ prefix, digits: String(highest).padStart(digits.length, '0') })
}
