// Allots document numbers, by the rules that the organisation's master shows.
import { isTooLong, type LastNumber, numberAfter, parseInvStartText, prefixIn, shortNumber } from '../organisation/rules/numbering.ts'
import { type Day, startYear, yearLabel } from '../toolkit/rules/calendar.ts'
import { hasGst } from '../toolkit/rules/fields.ts'
import type { Database } from './database.ts'

export interface Series {
  table: string
  /** The company's own last number, or empty for the usual series. */
  last?: string | null
  /** What the usual series' numbers begin with, before the year: "COMP/". */
  usual: string
  width?: number
  column?: string
  /** Another table whose documents are numbered in the same series. */
  beside?: string
}

/** Pairs of tables that share no id, so that an id alone says which of the two is meant. */
const twins: Record<string, string> = { bill_mas: 'edu_bill_mas', edu_bill_mas: 'bill_mas', acc_det: 'edu_acc_det', edu_acc_det: 'acc_det' }

/**
 * Some pairs of tables never share an id, such as sales bills and fee bills. Returns `{ id }`, to be spread into a new row of such a table. Returns `{}` when
 * the database can choose the id.
 */
export async function newId(db: Database, table: string): Promise<{ id?: number }> {
  const twin = twins[table]
  if (!twin) return {}
  const [last] = await db.query<{ own: number; other: number }>(
    `SELECT COALESCE((SELECT MAX(id) FROM ${table}), 0) AS own, COALESCE((SELECT MAX(id) FROM ${twin}), 0) AS other`,
  )
  return last!.other > last!.own ? { id: last!.other + 1 } : {}
}

/**
 * Returns a condition in SQL for texts that begin with a prefix; bind the values of `beginning(prefix)` to it. Its first half lets the database use the
 * column's index.
 */
export const begins = (column: string) => `${column} LIKE ? ESCAPE '|' AND SUBSTR(${column}, 1, ?) = ?`
/** Returns the values to bind to the condition of `begins`. */
export const beginning = (prefix: string) => [`${prefix.replace(/[|%_]/g, '|$&')}%`, prefix.length, prefix] as const

/** Returns the highest number that was given with this prefix, as digits; those of deleted documents count. */
async function highest(db: Database, { table, column = 'inv_num', beside }: Series, { prefix, digits }: LastNumber) {
  const numbersIn = (table: string) => db.query<{ number: string }>(`SELECT ${column} AS number FROM ${table} WHERE ${begins(column)}`, ...beginning(prefix))
  const given = [...(await numbersIn(table)), ...(beside ? await numbersIn(beside) : [])]
  const most = given.reduce((most, { number }) => {
    const rest = number.slice(prefix.length)
    return /^\d+$/.test(rest) ? Math.max(most, Number(rest)) : most
  }, Number(digits))
  return String(most).padStart(digits.length, '0')
}

const isRegistered = async (db: Database) => hasGst((await db.find('org_mas', { del_flag: 0 }))[0]?.org_gst)

/**
 * Returns the next number of a series in the financial year of a day. Numbers of deleted documents aren't used again. A usual prefix gets shorter when the
 * number would be too long for GST.
 */
export async function nextNumber(db: Database, day: Day, series: Series) {
  const { last, usual, width = 1 } = series
  const start = startYear(day)
  const own = parseInvStartText(last ?? '')
  let prefix = own ? prefixIn(own.prefix, start) : `${usual}${yearLabel(start)}/`
  let digits = own?.prefix === prefix ? own.digits : '0'.padStart(own?.digits.length ?? width, '0')
  for (;;) {
    digits = await highest(db, series, { prefix, digits })
    const next = numberAfter({ prefix, digits })
    if (own || !isTooLong(next) || !(await isRegistered(db))) return next
    prefix = parseInvStartText(shortNumber(next))!.prefix
  }
}
