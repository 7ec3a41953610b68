// Writes days, times and durations as HR shows them.
import { type Day, monthNames, shownClock, slashedDay } from '../../toolkit/rules/calendar.ts'

/** Returns the time in a stored text: "09:04:00" and "2026-12-22 09:04:00" → "09:04 AM". '' for an empty text. */
export const timeOfDay = (stored: string | null | undefined) => {
  const clock = (stored ?? '').split(/[ T]/).at(-1)!.slice(0, 5)
  return clock ? shownClock(clock) : ''
}

/** Returns minutes as hours and minutes: 500 → "8h 20m". */
export const hoursAndMinutes = (minutes: number | string | null | undefined) => {
  const all = Math.round(Number(minutes) || 0)
  return `${Math.floor(all / 60)}h ${all % 60}m`
}

/** "22/08/2026" for a day, or for a moment on it; '' for an empty text. */
export const dayText = (stored: Day | null | undefined) => (stored ? slashedDay(stored.slice(0, 10)) : '')
/** "22/08/2026 09:04 AM"; only the day for a text without a time, and '' for an empty text. */
export const momentText = (stored: string | null | undefined) => `${dayText(stored)} ${timeOfDay(stored?.slice(11))}`.trim()
/** "December 2026" for "2026-12". */
export const monthLabel = (ym: string) => `${monthNames[Number(ym.slice(5, 7)) - 1]} ${ym.slice(0, 4)}`
