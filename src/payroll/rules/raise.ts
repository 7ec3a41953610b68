// Wages that changed on a day that somebody has said: the days before are worth what the wage was.
import { type Day, isDay, monthEnd } from '../../toolkit/rules/calendar.ts'
import { compareMoney } from '../../toolkit/rules/inr.ts'

interface Wage {
  wage_type: string
  wage_rate: number
}
/** From which day on a wage was another one, and what it was until then. */
export interface Raise {
  from: Day
  was: number
}

export const isOtherWage = (was: Wage, is: Wage) => was.wage_type !== is.wage_type || compareMoney(Number(was.wage_rate), Number(is.wage_rate)) !== 0

/**
 * The raises of somebody whose wage becomes another one. What was to hold from the same day or a later one on never did. Without a day nobody knows any more
 * which wage held when.
 */
export function raisedFrom(raises: readonly Raise[], was: Wage, is: Wage, from: unknown): Raise[] {
  if (!isDay(from) || was.wage_type !== is.wage_type || !(was.wage_rate > 0)) return []
  const until = raises.find(raise => raise.from >= from)?.was ?? was.wage_rate
  return [...raises.filter(raise => raise.from < from), ...(compareMoney(until, is.wage_rate) === 0 ? [] : [{ from, was: until }])]
}

/** The wage at the end of a month, and its raises within it. `isKnown`: it holds for its days whatever was paid for them, for somebody has said so. */
export function wageIn(wage_rate: number, raises: readonly Raise[], ym: string) {
  const end = monthEnd(`${ym}-01`)
  return {
    wage_rate: raises.find(({ from }) => from > end)?.was ?? wage_rate,
    raises: raises.filter(({ from }) => from > `${ym}-01` && from <= end),
    isKnown: raises.some(({ from }) => from <= end),
  }
}
