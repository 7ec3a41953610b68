// Works on the holidays of a year: finds collisions, copies them to another year, and writes what pages say about them.
import { type Day, daysFrom, isDay } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import type { Holiday, holidayTypes } from './entities.ts'
import { dayText } from './words.ts'

export type NewHoliday = Omit<Holiday, 'id'>

const fixed: readonly [monthAndDay: string, name: string, type: keyof typeof holidayTypes][] = [
  ['01-26', 'Republic Day', 'national'],
  ['05-01', 'Labour Day / May Day', 'national'],
  ['08-15', 'Independence Day', 'national'],
  ['10-02', 'Gandhi Jayanti', 'national'],
  ['12-25', 'Christmas', 'festival'],
]
/** Returns the holidays of a year that are on the same date each year, such as Republic Day. */
export const nationalHolidays = (year: number): NewHoliday[] =>
  fixed.map(([day, hol_name, hol_type]) => ({ hol_date: `${year}-${day}`, hol_name, hol_type, branch_id: 0 }))

/** Returns the holidays with the same dates in another year. 29 February is left out in years without it. */
export const movedTo = (year: number, holidays: readonly Holiday[]): NewHoliday[] =>
  holidays.flatMap(({ hol_date, hol_name, hol_type, branch_id }) => {
    const day = `${year}${hol_date.slice(4)}`
    return isDay(day) ? { hol_date: day, hol_name, hol_type, branch_id } : []
  })

/** Returns another holiday on the same day for the same branch; undefined when there is none. A holiday for all branches collides with that of any branch. */
export const collision = <H extends NewHoliday & { id?: number }>(holidays: readonly H[], { hol_date, branch_id, id }: NewHoliday & { id?: number }) =>
  holidays.find(other => {
    const isSame = id !== undefined && other.id === id
    const meet = !other.branch_id || !branch_id || other.branch_id === branch_id
    return !isSame && other.hol_date === hol_date && meet
  })

/** Returns the holidays of a branch, with those for everybody. For `branch` 0 it returns all holidays. */
export const ofBranch = (holidays: readonly Holiday[], branch: number) => holidays.filter(({ branch_id }) => !branch || !branch_id || branch_id === branch)

/**
 * Returns the figures above the calendar, each with its caption: the number of holidays, the number of each type, and the days until the next. `holidays` must
 * be sorted by day.
 */
export function holidayFigures(holidays: readonly Holiday[], year: number, now: Day): [figure: string, caption: string][] {
  const count = (type: string) => holidays.filter(({ hol_type }) => (hol_type || 'festival') === type).length
  const next = holidays.find(({ hol_date }) => hol_date >= now)
  const away = next && daysFrom(now, next.hol_date)
  return [
    [String(holidays.length), `Holidays in ${year}`],
    [`${count('national')} · ${count('festival')}`, 'National · Festival'],
    [`${count('company')} · ${count('optional')}`, 'Company · Optional'],
    next ? [away === 0 ? 'Today' : counted(away!, 'day'), `Next: ${next.hol_name} · ${dayText(next.hol_date)}`] : ['—', `No more holidays in ${year}`],
  ]
}

/** Returns "Done", "Today" or "in 3 days". */
export const whenIs = (day: Day, now: Day) => (day < now ? 'Done' : day === now ? 'Today' : `in ${counted(daysFrom(now, day), 'day')}`)

/** A row of the form that adds several holidays. */
export interface Prepared extends NewHoliday {
  isTicked: boolean
}
/** Returns why the ticked rows can't be added as holidays: no row is ticked, or a date or name is missing. Undefined when they can. */
export function whyNotAdded(rows: readonly Prepared[]) {
  const ticked = rows.filter(({ isTicked }) => isTicked)
  if (ticked.length === 0) return 'Nothing selected'
  if (ticked.some(({ hol_date, hol_name }) => !isDay(hol_date) || !hol_name.trim())) return 'Every selected row needs a date and a name'
}

/** "5 holidays added · 2 skipped (already a holiday)" */
export const addedText = (added: number, skipped: number) =>
  `${counted(added, 'holiday')} added${skipped > 0 ? ` · ${skipped} skipped (already a holiday)` : ''}`
