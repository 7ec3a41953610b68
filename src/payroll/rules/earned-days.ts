// Works out what an employee has earned in some days, each day by the wage that held on it.
import { addDays, type Day, monthEnd } from '../../toolkit/rules/calendar.ts'
import { sumOf } from '../../toolkit/rules/inr.ts'
import type { Raise } from './raise.ts'
import { type Period, wholeMonth, ymOf } from './schedule.ts'
import { type Attended, type Earned, type Earner, earnedIn } from './suggested.ts'

/** An employee's wage in a month. */
export interface WageInMonth {
  /** The wage that holds at the end of the month. */
  earner: Earner
  /** HR has a wage for the employee. */
  hasWage: boolean
  /** HR says that the wage holds for all days of the month, also for those that were paid by another one. */
  isWhole: boolean
  /** The raises after the first day of the month, also those of later months. */
  raises: readonly Raise[]
}

/** No wage rises eightfold: the other rate was mistyped, and held on no day. */
const MISTYPED = 8

/**
 * Returns two functions for one employee. `wageOn` returns the wage that held on a day, and `earned` what was earned in a period. `paidWages`: the wages by
 * which earlier days were paid, oldest first. `to` is the last day that such a wage paid.
 */
export function earnedDays({
  paidWages,
  wageIn,
  attended,
}: {
  paidWages: readonly { to: Day; wage_type: string; wage_rate: number }[]
  wageIn: (ym: string) => WageInMonth
  attended: (wage_type: string, from: Day, to: Day) => readonly Attended[]
}) {
  const months = new Map<string, WageInMonth>()
  function wageOfMonth(day: Day) {
    const ym = ymOf(day)
    if (!months.has(ym)) months.set(ym, wageIn(ym))
    return months.get(ym)!
  }
  /**
   * Returns the wage that held on a day. Without a dated raise it is the one by which the next wage was paid: a paid day stays paid when the wage rises, and a
   * day marked late is worth what it was then.
   */
  function wageOn(day: Day): Earner {
    const { earner, isWhole, raises } = wageOfMonth(day)
    const now = { ...earner, wage_rate: Number(earner.wage_rate) }
    const raise = raises.find(({ from }) => day < from)
    if (raise) now.wage_rate = raise.was
    const then = isWhole ? undefined : paidWages.find(({ to }) => day <= to)
    if (!then || (raise && then.to >= raise.from)) return now // after the raise, the next wage was paid by the new rate
    const part = then.wage_type === now.wage_type ? then.wage_rate / now.wage_rate : 1
    return part < MISTYPED && part > 1 / MISTYPED ? { ...now, wage_type: then.wage_type, wage_rate: then.wage_rate } : now
  }

  const known = new Map<string, Earned>()
  /** Returns what was earned in some days, each by the wage that held on it. */
  function earned({ from, to }: Period): Earned {
    const found = known.get(from + to)
    if (found) return found
    const spans: (Period & { earner: Earner })[] = []
    const rises = [from, to].flatMap(day => wageOfMonth(day).raises.map(raise => addDays(raise.from, -1)))
    const ends = [monthEnd(from), ...paidWages.map(one => one.to), ...rises, to].filter(end => end >= from && end <= to)
    let first = from
    for (const end of [...new Set(ends)].sort()) {
      const [earner, span] = [wageOn(first), spans.at(-1)]
      const isSame = span?.earner.wage_rate === earner.wage_rate && span.earner.wage_type === earner.wage_type && ymOf(span.to) === ymOf(end)
      if (isSame) span.to = end
      else spans.push({ earner, from: first, to: end })
      if (end < to) first = addDays(end, 1)
    }
    const parts = spans.map(({ earner, from, to }) => {
      const days = earner.wage_type === 'monthly' ? wholeMonth(ymOf(to)) : { from, to }
      return earnedIn(earner, from, to, attended(earner.wage_type, days.from, days.to))
    })
    const sum = (name: 'gross' | 'hours' | 'absentDays' | 'unfinishedDays') => sumOf(parts.map(part => part[name]))
    const all = {
      gross: sum('gross'),
      hours: sum('hours'),
      absentDays: sum('absentDays'),
      unfinishedDays: sum('unfinishedDays'),
      hasWorked: parts.some(({ hasWorked }) => hasWorked),
    }
    known.set(from + to, all)
    return all
  }
  return { wageOn, earned }
}
