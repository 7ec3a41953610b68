// Works out what an employee has earned, from the wage and the attendance that HR keeps.
import { type Day, daysFrom, eachDay, monthEnd, weekday } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'

/** An employee's wage. Every `wage_type` other than "monthly" and "hourly" is a daily wage. */
export interface Earner {
  emp_id: number
  wage_type: string
  wage_rate: number
  /** The free days of each week, joined by commas: "0,6" is Sunday and Saturday. */
  week_off: string
}
export interface Attended {
  att_date: Day
  /** The minutes paid by the hour: work and paid leave. */
  work_min: number
  /** The part of the day that is paid, from 0 to 1, also without work: leave, a holiday. Without this field any work pays the whole day. */
  pays?: number
  /** The day isn't over: minutes may be added. */
  isOpen?: boolean
}

/** What is kept back from wages. */
export interface KeptBack {
  pf: number
  esi: number
  /** The part of an advance that is paid back. */
  rfd: number
  lwf: number
  pt: number
}

/** A suggested gross, and how it was worked out. */
export interface WageHint {
  emp_id: number
  gross: number
  wage_type: string
  rate: number
  /** The employee has worked. */
  present: boolean
  /** The day is a weekly free day. */
  week_off: boolean
  hours: number
  /** Days without pay. */
  absent: number
  /** The first day that the gross pays. */
  from: Day
  /** The other day on which the month's wage is saved already. */
  paid_in?: Day | null
  /** Only for daily and hourly wages on the last day of a month: what a wage of this day can still pay of the month. */
  open?: number
  /** The part of the gross that isn't wage: a bonus entered on that day. */
  entered?: number
  /** What HR suggests to keep back. */
  kept?: KeptBack
}

/** What an employee has earned in a period. */
export interface Earned {
  gross: number
  /** The hours that are paid: work and paid leave. */
  hours: number
  absentDays: number
  hasWorked: boolean
  /** How many of the days aren't over yet, so that more may be earned. */
  unfinishedDays: number
}

const isOff = ({ week_off }: Earner, day: Day) => week_off.split(',').some(free => free.trim() !== '' && Number(free) === weekday(day))

/**
 * Returns what an employee has earned from the day `from` to the day `to`. A monthly wage is paid only to an employee who has worked in the month, and then for
 * weekly free days, too. `attended` must therefore cover the whole month.
 */
export function earnedIn(earner: Earner, from: Day, to: Day, attended: readonly Attended[]): Earned {
  const isMonthly = earner.wage_type === 'monthly'
  const known = attended.filter(({ att_date }) => att_date >= from && att_date <= to)
  const worked = known.filter(({ work_min }) => work_min > 0)
  const hours = roundMoney(worked.reduce((sum, { work_min }) => sum + work_min, 0) / 60)
  const paid = new Map(known.map(({ att_date, work_min, pays = work_min > 0 ? 1 : 0 }) => [att_date, pays]))
  const days = daysFrom(from, to) + 1
  const unknown = known.length === days ? [] : eachDay(from, to).filter(day => !paid.has(day) && !isOff(earner, day))
  const absentDays = unknown.length + [...paid.values()].reduce((sum, part) => sum + 1 - part, 0)
  const rate = earner.wage_rate
  const ofMonth = (rate / Number(monthEnd(to).slice(8))) * (days - absentDays)
  const ofDays = rate * worked.reduce((sum, { att_date }) => sum + paid.get(att_date)!, 0)
  const hasWorked = (isMonthly ? attended : worked).some(({ work_min }) => work_min > 0) // a month's free days are paid to everybody who worked in it
  const gross = !hasWorked ? 0 : isMonthly ? ofMonth : earner.wage_type === 'hourly' ? rate * hours : ofDays
  return { gross: roundMoney(gross), hours, absentDays, hasWorked, unfinishedDays: known.filter(({ isOpen, pays }) => isOpen && pays).length }
}

/**
 * Returns the suggested wage for `day`. `from`: the first day that the gross pays. `paid_in`: the other day on which this month's wage is already saved; the
 * page then says so, and no figure changes.
 */
export const hintFor = (
  earner: Earner,
  day: Day,
  from: Day,
  { gross, hours, absentDays, hasWorked }: Omit<Earned, 'unfinishedDays'>,
  paid_in?: Day,
): WageHint => ({
  emp_id: earner.emp_id,
  wage_type: earner.wage_type,
  rate: earner.wage_rate,
  from,
  week_off: isOff(earner, day),
  hours,
  absent: absentDays,
  present: hasWorked,
  gross,
  ...(paid_in && { paid_in }),
})
