// What somebody has earned by wage and attendance. HR keeps both; the wages of a day and payslips go by it.
import { addMonths, type Day, eachDay, monthEnd, monthStart, weekday } from '../../toolkit/rules/calendar.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'

/** Any other type is a daily wage. */
export interface Earner {
  emp_id: number
  wage_type: string
  wage_rate: number
  /** The numbers of the free days of a week, joined by commas; 0 is Sunday. */
  week_off: string
}
export interface Attended {
  att_date: Day
  work_min: number
  /** How much of the day is paid, also without work: leave, a holiday. Left out, any work pays the whole day. */
  pays?: number
  /** On leave that is paid: a month of it is a month's wage. */
  onLeave?: boolean
}

/** Why a gross is suggested. */
export interface WageHint {
  emp_id: number
  gross: number
  wage_type: string
  rate: number
  present: boolean
  week_off: boolean
  hours: number
  absent: number
  from: Day
  paid_in?: Day | null
}

const isOff = ({ week_off }: Earner, day: Day) => week_off.split(',').some(free => free.trim() !== '' && Number(free) === weekday(day))

/** Earned from one day to another, both included. Only days with attendance count; free days are never taken off a month's wage. */
export function earnedIn(earner: Earner, from: Day, to: Day, attended: readonly Attended[]) {
  const known = attended.filter(({ att_date }) => att_date >= from && att_date <= to)
  const worked = known.filter(({ work_min }) => work_min > 0)
  const hours = toPaise(worked.reduce((sum, { work_min }) => sum + work_min, 0) / 60)
  const paid = new Map(known.map(({ att_date, work_min, pays = work_min > 0 ? 1 : 0 }) => [att_date, pays]))
  const days = eachDay(from, to)
  const absent = days.reduce((sum, day) => sum + 1 - (paid.get(day) ?? (isOff(earner, day) ? 1 : 0)), 0)
  const rate = earner.wage_rate
  const ofMonth = (rate / Number(monthEnd(to).slice(8))) * (days.length - absent)
  const ofDays = rate * worked.reduce((sum, { att_date }) => sum + paid.get(att_date)!, 0)
  const isMonthly = earner.wage_type === 'monthly'
  const present = worked.length > 0 || (isMonthly && known.some(({ onLeave }) => onLeave))
  const gross = !present ? 0 : isMonthly ? ofMonth : earner.wage_type === 'hourly' ? rate * hours : ofDays
  return { gross: toPaise(gross), hours, absent, present }
}

/** The month that is over on a day: what fills itself in by attendance pays a monthly wage for that. */
export const monthPaid = (wage_type: string, day: Day) => (wage_type === 'monthly' ? addMonths(monthStart(day), -1) : monthStart(day)).slice(0, 7)

/** The month for which wages of a day are. A monthly one that is dated on the last day of a month pays for that month, any other for the month before. */
export const monthOfWage = (wage_type: string, day: Day) => (wage_type === 'monthly' && day === monthEnd(day) ? day.slice(0, 7) : monthPaid(wage_type, day))

/** What is suggested for a day. `paid_in`: the other day on which that month's wage is saved already. */
export function suggested(earner: Earner, day: Day, attended: readonly Attended[], paid_in?: Day): WageHint {
  const { emp_id, wage_type, wage_rate: rate } = earner
  const isMonthly = wage_type === 'monthly'
  const from = isMonthly ? `${monthOfWage(wage_type, day)}-01` : day
  const { gross, ...found } = earnedIn(earner, from, isMonthly ? monthEnd(from) : day, attended)
  const isPaid = isMonthly && paid_in !== undefined
  return { emp_id, wage_type, rate, from, week_off: isOff(earner, day), ...found, gross: isPaid ? 0 : gross, ...(isPaid && { paid_in }) }
}
