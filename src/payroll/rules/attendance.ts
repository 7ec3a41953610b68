// Works out an employee's month from the staff app's records.
import { type Day, monthNames, months, weekday, weekdays } from '../../toolkit/rules/calendar.ts'
import type { MonthDay } from '../operations.ts'

/** "October 2025" */
export const monthText = (day: Day) => `${monthNames[Number(day.slice(5, 7)) - 1]} ${day.slice(0, 4)}`
/** "Sat Oct 11 2025" */
export const dayText = (day: Day) => `${weekdays[weekday(day)]} ${months[Number(day.slice(5, 7)) - 1]} ${day.slice(8, 10)} ${day.slice(0, 4)}`

/** Returns a month's `days`, each with a `text` such as "Sat Oct 11 2025", and `isPresent` when the employee worked. `present`: how many days were worked. */
export function monthAttended(rows: readonly MonthDay[]) {
  const days = rows.map(row => ({ ...row, text: dayText(row.date), isPresent: row.finished === 1 }))
  const count = (some: typeof days) => some.filter(({ isPresent }) => isPresent).length
  const weeks = Array.from({ length: Math.ceil(days.length / 7) }, (_, week) => count(days.slice(week * 7, week * 7 + 7)))
  return {
    days,
    /** The number of worked days. */
    present: count(days),
    /** The same for days 1 to 7, 8 to 14 and so on. */
    weeks,
  }
}
