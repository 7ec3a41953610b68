// How Home's figures are worked out and written.
import type { FinancialYear } from '../../core/operations.ts'
import { addMonths, type Day, months } from '../../toolkit/rules/calendar.ts'
import { compareMoney, spacedRupees } from '../../toolkit/rules/inr.ts'
import type { MonthTotal } from '../operations.ts'
import type { NetResult } from './net-result.ts'

/** Returns the financial year that holds today, else the newest. `years` has the newest first. */
export const yearOf = (today: Day, years: FinancialYear[]) => years.find(({ from_dt, to_dt }) => from_dt <= today && today <= to_dt) ?? years[0]

/** "Profit : ₹ 1,200.00" */
export const profitLoss = ({ profit, loss }: NetResult) => `${compareMoney(profit, loss) > 0 ? 'Profit' : 'Loss'} : ${spacedRupees(profit + loss)}`

/** Returns the name and total of this month and the two before, oldest first. A month that `totals` lacks has the total 0. */
export const lastMonths = (today: Day, totals: MonthTotal[] = []) =>
  [-2, -1, 0].map(by => {
    const ym = addMonths(today, by).slice(0, 7)
    return { month: `${months[Number(ym.slice(5)) - 1]} ${ym.slice(0, 4)}`, total: totals.findLast(row => row.ym === ym)?.total ?? 0 }
  })
