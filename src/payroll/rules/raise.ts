// Keeps the raises of a wage, each from a day on, so that earlier days are still paid by the earlier wage.
import { type Day, isDay, monthEnd } from '../../toolkit/rules/calendar.ts'
import { compareMoney } from '../../toolkit/rules/inr.ts'

interface Wage {
  wage_type: string
  wage_rate: number
}
/** Until the day before `from` the wage was `was`. */
export interface Raise {
  from: Day
  was: number
}

/** True when the rate or the type of the wage has changed. */
export const isOtherWage = (was: Wage, is: Wage) => was.wage_type !== is.wage_type || compareMoney(Number(was.wage_rate), Number(is.wage_rate)) !== 0

/**
 * Returns an employee's raises after the wage has changed on the day `from`, with the new raise. Earlier raises stay; raises on that day or later are dropped,
 * for they never held. Empty without a day, or when the type of wage changes, such as from daily to monthly.
 */
export function raisesAfterChange(raises: readonly Raise[], before: Wage, after: Wage, from: unknown): Raise[] {
  if (!isDay(from) || before.wage_type !== after.wage_type || !(before.wage_rate > 0)) return []
  const until = raises.find(raise => raise.from >= from)?.was ?? before.wage_rate
  return [...raises.filter(raise => raise.from < from), ...(compareMoney(until, after.wage_rate) === 0 ? [] : [{ from, was: until }])]
}

/**
 * Returns the `wage_rate` at the end of the month `ym`, and the `raises` after its 1st day, also those of later months. `isDated`: it is known since when this
 * wage holds. The arguments are today's wage and all raises.
 */
export function wageAtMonthEnd(wage_rate: number, raises: readonly Raise[], ym: string) {
  const end = monthEnd(`${ym}-01`)
  return {
    wage_rate: raises.find(({ from }) => from > end)?.was ?? wage_rate,
    raises: raises.filter(({ from }) => from > `${ym}-01`),
    isDated: raises.some(({ from }) => from <= end),
  }
}
