// Allots document numbers, by the rules that the organisation's master shows.
import { numberAfter, parseInvStartText, prefixIn } from '../organisation/rules/numbering.ts'
import { type Day, startYear, yearLabel } from '../toolkit/rules/calendar.ts'
import type { Database } from './database.ts'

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
  const own = parseInvStartText(last ?? '')
  const prefix = own ? prefixIn(own.prefix, start) : `${usual}${yearLabel(start)}/`
  const digits = own?.prefix === prefix ? own.digits : '0'.padStart(own?.digits.length ?? width, '0')
  const given = await db.query<{ number: string }>(`SELECT ${column} AS number FROM ${table} WHERE SUBSTR(${column}, 1, ?) = ?`, prefix.length, prefix)
  const highest = given.reduce((most, { number }) => {
    const rest = number.slice(prefix.length)
    return /^\d+$/.test(rest) ? Math.max(most, Number(rest)) : most
  }, Number(digits))
  return numberAfter({ prefix, digits: String(highest).padStart(digits.length, '0') })
}
