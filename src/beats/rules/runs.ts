// A run is one beat on one day. These rules say on which days a schedule has a run, how far it has got, and what its sums are. Both screens, all reports and
// the server use them, so that they count alike.
import { type Day, dashedDay, daysFrom, monthEnd, weekday, weekdays } from '../../toolkit/rules/calendar.ts'
import { rupees, sumOf } from '../../toolkit/rules/inr.ts'
import type { CustomerFacts, DayPlan, RunSummary, ScheduleRow, VisitMark } from '../operations.ts'

export const frequencies: Record<number, string> = { 1: 'Daily', 2: 'Weekly', 3: 'Fortnightly', 4: 'Monthly' }
const fortnightly = 3
export const monthly = 4

export const payModes: Record<number, string> = { 1: 'Cash', 2: 'UPI', 3: 'Bank Transfer', 4: 'Cheque' }
export const cash = 1

/** The look of a `badge-soft`: its class. An empty one is blue. */
export type Look = 'good' | 'warn' | 'bad' | 'off' | ''
export type Word = readonly [text: string, look: Look]
/** The text and the look of each code, wherever it is shown. */
export const words = {
  visit: { 0: ['Not visited', 'off'], 1: ['In progress', 'warn'], 2: ['Visited', 'good'], 3: ['Not available', 'bad'] },
  order: { 0: ['Open', ''], 1: ['Cancelled', 'off'], 2: ['Invoiced', 'good'] },
  claim: { 0: ['Pending', 'warn'], 1: ['Posted', 'good'], 2: ['Posting', ''], 3: ['Rejected', 'bad'] },
  request: { 0: ['Pending', 'warn'], 1: ['Processed', 'good'], 2: ['Rejected', 'bad'] },
} satisfies Record<string, Record<number, Word>>
/** Returns text and look of a code. An unknown code counts as 0. */
export const wordOf = (kind: keyof typeof words, code: unknown): Word => (words[kind] as Record<number, Word>)[Number(code)] ?? words[kind][0]

/** Returns how many unpaid bills a customer has, and what salesmen have collected from him since: "2 bill(s) · ₹500.00 collected, not posted yet". */
export const owedText = ({ pending_bills = 0, unposted = 0 }: Partial<CustomerFacts> = {}) =>
  [pending_bills > 0 && `${pending_bills} bill(s)`, unposted > 0 && `${rupees(unposted)} collected, not posted yet`].filter(Boolean).join(' · ')

/** The codes that other files need. */
export const visited = 2
export const notAvailable = 3
const open = 1
export const completed = 2
export const cancelledOrder = 1
export const pendingClaim = 0
export const rejectedClaim = 3
export const rejectedRequest = 2

/**
 * Returns text and look of a beat's state on a day, such as "Completed" or "Not run". `plan_stat`: the saved code of the state; null or undefined when the beat
 * wasn't started on that day.
 */
export function runState(date: Day, plan_stat: number | null | undefined, today: Day): Word {
  if (plan_stat === completed) return ['Completed', 'good']
  if (plan_stat != null) return ['In progress', 'warn']
  return date < today ? ['Not run', 'bad'] : date === today ? ['Today', ''] : ['Planned', 'off']
}

/** Returns the days of a stored schedule, from 0 for Sunday: "1,4" → [1, 4] */
export const weekDays = (listed: string) =>
  listed
    .split(',')
    .filter(day => day.trim())
    .map(Number)

type When = Pick<ScheduleRow, 'freq_type' | 'week_days' | 'month_day' | 'start_date' | 'end_date' | 'active_stat'>

/** True when this line of a schedule has a run on `day`. A line that is switched off has none. A fortnightly line counts its weeks from its first day. */
export function fallsOn({ freq_type, week_days, month_day, start_date, end_date, active_stat }: When, day: Day) {
  if (!active_stat || day < start_date || (end_date && day > end_date)) return false
  if (freq_type === monthly) return Number(day.slice(8)) === Math.min(month_day, Number(monthEnd(day).slice(8)))
  if (!weekDays(week_days).includes(weekday(day))) return false
  return freq_type !== fortnightly || Math.floor(daysFrom(start_date, day) / 7) % 2 === 0
}

/** Returns a line of a schedule as a text: "Weekly · Mon, Thu". */
export function scheduleText({ freq_type, week_days, month_day }: Pick<ScheduleRow, 'freq_type' | 'week_days' | 'month_day'>) {
  const days = weekDays(week_days).map(day => weekdays[day])
  return `${frequencies[freq_type] ?? ''} · ${freq_type === monthly ? `day ${month_day}` : days.join(', ')}`
}

/**
 * Returns the figures of one beat on one day: its customers by the state of their visit, its orders and its payments. `total`: the number of the beat's
 * customers. `visits`: the visits of that day.
 */
export function summaryOf(total: number, visits: readonly (Omit<VisitMark, 'id' | 'check_in' | 'check_out'> & { payments: number })[]): RunSummary {
  const count = (stat: number) => visits.filter(({ visit_stat }) => visit_stat === stat).length
  return {
    total,
    visited: count(visited),
    not_available: count(notAvailable),
    pending: total - visits.length,
    in_progress: count(open),
    orders: visits.reduce((sum, { orders }) => sum + orders, 0),
    order_amt: sumOf(visits.map(({ order_amt }) => order_amt)),
    payments: visits.reduce((sum, { payments }) => sum + payments, 0),
    collected: sumOf(visits.map(({ collected }) => collected)),
  }
}

/** Returns the number of customers who are still to be visited. An open visit counts, for it isn't done. */
export const notVisited = ({ pending, in_progress }: RunSummary) => pending + in_progress
/** Returns the share of customers that are done, in whole per cent. */
export const progress = ({ visited, not_available, total }: RunSummary) => (total > 0 ? Math.round((100 * (visited + not_available)) / total) : 0)

/** Returns the sum of each figure over several runs. */
export function totalOf(summaries: readonly RunSummary[]): RunSummary {
  const sum = (field: keyof RunSummary) => sumOf(summaries.map(summary => summary[field]))
  return {
    total: sum('total'),
    visited: sum('visited'),
    not_available: sum('not_available'),
    pending: sum('pending'),
    in_progress: sum('in_progress'),
    orders: sum('orders'),
    order_amt: sum('order_amt'),
    payments: sum('payments'),
    collected: sum('collected'),
  }
}

/** Returns the state of a visit. Once the day is over an open visit counts as visited, for nobody can end it any more. */
export const visitState = (visit_stat: number, date: Day, today: Day) => (visit_stat === open && date < today ? visited : visit_stat)

/** True when customers without a visit count as missed: the run is completed, or its day is over, whether it was started or not. */
export const countsMissed = (date: Day, plan: Pick<DayPlan, 'plan_stat'> | null, today: Day) => plan?.plan_stat === completed || date < today

/** Returns the time of day in a stored moment: "2026-08-22 15:35:00" → "3:35 PM". Empty when there is none. */
export function clockOf(moment: string | null | undefined) {
  const [, hour, minute] = /[ T](\d\d):(\d\d)/.exec(moment ?? '') ?? []
  return hour ? `${Number(hour) % 12 || 12}:${minute} ${hour < '12' ? 'AM' : 'PM'}` : ''
}

/** "22-08-2026, 3:35 PM" */
export const momentOf = (moment: string | null | undefined) => [dashedDay(moment), clockOf(moment)].filter(Boolean).join(', ')
