// Which financial years a company can still add.
import type { FinancialYear } from '../../core/operations.ts'
import { shownDay } from '../../toolkit/rules/calendar.ts'

export const startOf = ({ from_dt }: Pick<FinancialYear, 'from_dt'>) => Number(from_dt.slice(0, 4))

/** "01-Apr-2025"; empty when there is no day in it. */
export const dashedDay = (value: unknown) => (/^\d{4}-\d\d-\d\d/.test(String(value ?? '')) ? shownDay(String(value)).replaceAll(' ', '-') : '')

const EARLIER_YEARS = 5

/** The start years to offer, newest first, and the one to begin with. A year can be added once it has begun. */
export function yearsToAdd(have: readonly number[], current: number, preferred?: number) {
  const newest = have.length > 0 ? Math.max(...have) : current - 1
  const lowest = Math.min(newest, current) - EARLIER_YEARS
  const offered: number[] = []
  for (let year = current; year >= lowest; year--) if (!have.includes(year)) offered.push(year)
  return { offered, chosen: [preferred, newest + 1, offered[0]].find(year => year !== undefined && offered.includes(year)) }
}
