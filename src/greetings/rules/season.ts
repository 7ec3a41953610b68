// Which greetings a company is offered, and which of them are new to it.
import { addDays, type Day, daysFrom, instantOf, shownDay } from '../../toolkit/rules/calendar.ts'
import type { Greeting } from '../operations.ts'

/** Returns a stored time in milliseconds; undefined when it can't be read. */
export const storedInstant = (stored: string | undefined) => {
  const time = stored ? instantOf(stored).getTime() : Number.NaN
  return Number.isNaN(time) ? undefined : time
}

/** When a greeting was last changed or got a photo or video, in milliseconds. */
export const greetingTime = ({ created_at, updated_at, media = [] }: Greeting) =>
  Math.max(0, ...[created_at, updated_at, ...media.map(item => item.created_at)].map(stored => storedInstant(stored) ?? 0))

const ANNOUNCED_DAYS = 3
/**
 * Returns the greetings that count as new: added or changed since the user last looked (`seen`, in milliseconds), and for a day that is at most three days
 * past.
 */
export const newGreetings = (greetings: readonly Greeting[], seen: number, today: Day) =>
  greetings.filter(greeting => (greeting.event_date ?? '') >= addDays(today, -ANNOUNCED_DAYS) && greetingTime(greeting) > seen)

export const seasons = { upcoming: 'Upcoming', recent: 'Recent' }
export type Season = keyof typeof seasons
const RECENT_DAYS = 60

/** Returns the greetings from today on, the next day first. For 'recent', returns those of the last 60 days, the latest day first. */
export function ofSeason<G extends Greeting>(greetings: readonly G[], season: Season, today: Day) {
  const days = (greeting: G) => greeting.event_date ?? ''
  const isUpcoming = season === 'upcoming'
  return greetings
    .filter(greeting => (isUpcoming ? days(greeting) >= today : days(greeting) < today && days(greeting) >= addDays(today, -RECENT_DAYS)))
    .sort((a, b) => days(a).localeCompare(days(b)) * (isUpcoming ? 1 : -1))
}

/** "Tomorrow", "in 9 days", "6 days ago" */
export function relativeDay(day: Day, today: Day) {
  const days = daysFrom(today, day)
  const near: Record<number, string> = { 0: 'Today', 1: 'Tomorrow', [-1]: 'Yesterday' }
  return near[days] ?? (days > 0 ? `in ${days} days` : `${-days} days ago`)
}

const long = new Intl.DateTimeFormat('en-GB', { weekday: 'long', timeZone: 'UTC' })
const monthName = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'long', year: 'numeric', timeZone: 'UTC' })
/** "Saturday, 22 August 2026" */
export function longDate(day: string) {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number)
  if (!year) return ''
  const instant = new Date(Date.UTC(year, month - 1, date))
  return `${long.format(instant)}, ${monthName.format(instant)}`
}
/** "22 Aug 2026" */
export const shortDate = (day: string) => shownDay(day).replace(/^0/, '')

/** Returns the words for a chat or a mail with a greeting: "Happy Diwali — Anand Stores". */
export function shareText({ greeting = '', title = '' }: Greeting, orgName: string) {
  const wish = greeting.trim() || (title.trim() && `Happy ${title.trim()}`) || 'Warm wishes'
  return `${wish} — ${orgName}`
}

/** Returns the width of a greeting on its card, in pixels, so that the whole card fits into a window of this size. `top`: where the card begins. */
export const cardWidth = (width: number, height: number, top: number) => Math.max(200, Math.min(300, (height - top - 8 - 150) / 1.25, width - 90))
