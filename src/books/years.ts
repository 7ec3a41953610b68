// Financial years: every entry belongs to the one that holds its date, and only the active one takes new entries.
import { type Day, nearest, today } from '../toolkit/rules/calendar.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import type { Database } from './database.ts'

export interface Year {
  id: number
  fy: string
  from_dt: Day
  to_dt: Day
  active: number
}

/** Refused because the date's financial year is read-only. */
export class YearLocked extends Refusal {}

/** Returns the financial years that contain a day: none for a day that a request leaves out. */
const yearsOf = (db: Database, day: Day) => db.query<Year>('SELECT * FROM fy_mas WHERE del_flag = 0 AND ? BETWEEN from_dt AND to_dt', String(day).slice(0, 10))
/** False for a day outside of all financial years. Other programs have saved entries on such days; no balance has them. */
export const isInYear = async (db: Database, day: Day) => (await yearsOf(db, day)).length > 0

/** Returns the financial year of a day. Throws a `Refusal` when there is none. */
export async function yearOf(db: Database, day: Day): Promise<Year> {
  const [year] = await yearsOf(db, day)
  if (!year) throw new Refusal('Financial year not found')
  return year
}

/** Returns the active financial year. Throws a `Refusal` when no year is active. */
export async function activeYear(db: Database): Promise<Year> {
  const [year] = await db.query<Year>('SELECT * FROM fy_mas WHERE del_flag = 0 AND active = 1')
  if (!year) throw new Refusal('No financial year is active')
  return year
}

/** The setting that lets entries into every year. Companies with an own database have it. */
export const EVERY_YEAR = 'entries_in_every_year'
const isOpen = async (db: Database) => (await db.query("SELECT id FROM app_settings WHERE name = ? AND value = '1'", EVERY_YEAR)).length > 0

/** Returns the day for a new entry: today, or the nearest day that takes entries. */
export async function entryDay(db: Database): Promise<Day> {
  const which = (await isOpen(db)) ? '' : 'AND active = 1'
  const [open] = await db.query<{ first: Day | null; last: Day | null }>(
    `SELECT MIN(from_dt) AS first, MAX(to_dt) AS last FROM fy_mas WHERE del_flag = 0 ${which}`,
  )
  return nearest(today(new Date()), open!.first ?? '', open!.last ?? '')
}

const whyLocked = async (db: Database, { active, fy }: Year) => (active || (await isOpen(db)) ? '' : `Financial year ${fy} is locked`)

/** Returns why entries of a day can't change; empty when they can. */
export const lockOn = async (db: Database, day: Day) => whyLocked(db, await yearOf(db, day))

/** Returns the financial year of a day. Throws a `YearLocked` when entries of that year can't change. */
export async function openYear(db: Database, day: Day) {
  const year = await yearOf(db, day)
  const why = await whyLocked(db, year)
  if (!why) return year
  const [active] = await db.query<Year>('SELECT * FROM fy_mas WHERE del_flag = 0 AND active = 1')
  const way = `For this, make ${year.fy} active for a while, under Financial Years.`
  throw new YearLocked(active ? `${why}: only ${active.fy} takes entries. ${way}` : why)
}

/** Throws a `YearLocked` when entries of one of these days can't change. */
export async function needOpenYear(db: Database, ...days: Day[]) {
  for (const day of days) await openYear(db, day)
}

/** Throws a `YearLocked` when a saved entry of this day can't change. One that another program has dated outside of all years can. */
export async function needChangeable(db: Database, saved: Day) {
  if (await isInYear(db, saved)) await openYear(db, saved)
}
