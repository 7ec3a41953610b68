// Works out on which days wages are filled in automatically. The page shows the next day by it, the server fills in by it.
import { addDays, addMonths, type Day, monthEnd, monthStart, weekday, weekdayNames } from '../../toolkit/rules/calendar.ts'

export type Frequency = 'daily' | 'weekly' | 'monthly'
export interface Schedule {
  frequency: Frequency
  /** From 0, Sunday, to 6. */
  week_day: number
  /** From 1 to 31. In a shorter month its last day counts as 29 to 31. */
  month_day: number
}

/** Returns the days of a schedule that may lack them: it then fills in wages on Mondays, or on the 1st of the month. */
export const fillDays = ({ week_day, month_day }: Partial<Record<'week_day' | 'month_day', number | null>>) => ({
  week_day: week_day ?? 1,
  month_day: month_day || 1,
})

const ending = (number: number) => (number % 100 >= 11 && number % 100 <= 13 ? 'th' : (['th', 'st', 'nd', 'rd'][number % 10] ?? 'th'))
const ordinal = (number: number) => `${number}${ending(number)}`
export const monthDays = Array.from({ length: 31 }, (_, place) => ({ value: place + 1, text: place === 30 ? '31 / last day' : ordinal(place + 1) }))

const fits = ({ frequency, week_day, month_day }: Schedule, day: Day) => {
  if (frequency === 'daily') return true
  if (frequency === 'weekly') return weekday(day) === week_day
  const last = monthEnd(day)
  return day === last ? month_day >= Number(last.slice(8)) : Number(day.slice(8)) === month_day
}

/** Returns the first day on or after `from` on which the schedule fills in wages. */
export function nextDue(schedule: Schedule, from: Day): Day {
  let day = from
  while (!fits(schedule, day)) day = addDays(day, 1)
  return day
}

/** Returns the days from `from` to `to` on which the schedule fills in wages; none when `from` is ''. */
export function dueDays(schedule: Schedule, from: Day, to: Day) {
  const days: Day[] = []
  for (let day = from && nextDue(schedule, from); day && day <= to; day = nextDue(schedule, addDays(day, 1))) days.push(day)
  return days
}

/** Returns a schedule in words: "every Saturday", "on the 5th of every month". */
export function scheduleInWords({ frequency, week_day, month_day }: Schedule) {
  if (frequency === 'daily') return 'every day'
  if (frequency === 'weekly') return `every ${weekdayNames[week_day]}`
  return month_day === 31 ? 'on the last day of every month' : `on the ${ordinal(month_day)} of every month`
}

/** Returns the month of a day: "2026-08". */
export const ymOf = (day: Day) => day.slice(0, 7)
/** Returns the month before a day's own: "2026-07" for any day of August. */
export const monthBefore = (day: Day) => addMonths(monthStart(day), -1).slice(0, 7)

export interface Period {
  from: Day
  to: Day
}
/** Returns all days of a month, such as "2026-08". */
export const wholeMonth = (ym: string): Period => ({ from: `${ym}-01`, to: monthEnd(`${ym}-01`) })
/** Returns the period that an automatic fill on `day` pays: that day for "daily", the seven days before for "weekly", the whole month before for "monthly". */
export function periodOfFill(frequency: Frequency, day: Day): Period {
  if (frequency === 'daily') return { from: day, to: day }
  if (frequency === 'weekly') return { from: addDays(day, -7), to: addDays(day, -1) }
  const from = `${monthBefore(day)}-01`
  return { from, to: monthEnd(from) }
}
