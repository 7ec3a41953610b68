// Works out which financial years a company can add, and whether today's is missing or inactive.
import type { FinancialYear } from '../../core/operations.ts'
import { shownDay, yearLabel } from '../../toolkit/rules/calendar.ts'

/** The calendar year in which a financial year begins. */
export const startYearOf = ({ from_dt }: Pick<FinancialYear, 'from_dt'>) => Number(from_dt.slice(0, 4))

/** Returns a day as "01-Apr-2025"; empty when the value doesn't begin with a day. */
export const spelledDay = (value: unknown) => (/^\d{4}-\d\d-\d\d/.test(String(value ?? '')) ? shownDay(String(value)).replaceAll(' ', '-') : '')

const EARLIER_YEARS = 5

/**
 * Returns the financial years that can be added, newest first (`offered`). `chosen`: the year to propose. That is `preferred`, else the year after the newest,
 * else the first of `offered`. Each year is given as the calendar year in which it begins. `have`: the years that exist. `current`: today's year, the latest to
 * add.
 */
export function yearsToAdd(have: readonly number[], current: number, preferred?: number) {
  const newest = have.length > 0 ? Math.max(...have) : current - 1
  const lowest = Math.min(newest, current) - EARLIER_YEARS
  const offered: number[] = []
  for (let year = current; year >= lowest; year--) if (!have.includes(year)) offered.push(year)
  return { offered, chosen: [preferred, newest + 1, offered[0]].find(year => year !== undefined && offered.includes(year)) }
}

/**
 * Returns a hint when today's financial year isn't active or isn't added yet, else undefined. `says`: its text. `does`: the text of its button, which opens the
 * screen `fy_master` with `query`. `current`: the calendar year in which today's financial year began.
 */
export function yearHint(years: readonly FinancialYear[], current: number): { says: string; does: string; query: Record<string, number> } | undefined {
  const active = years.find(({ active }) => active === 1)
  const todays = years.find(year => startYearOf(year) === current)
  if (todays && todays === active) return
  const label = todays?.fy ?? yearLabel(current)
  return todays
    ? { says: `Today falls in FY ${label}, but FY ${active?.fy ?? '—'} is active.`, does: `Make ${label} Active`, query: { activate: todays.id } }
    : { says: `Today falls in FY ${label}, which is not added yet.`, does: `Add ${label}`, query: { add: current } }
}
