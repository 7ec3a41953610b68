// How Home's figures are worked out and written.
import type { FinancialYear } from '../../core/operations.ts'
import { addMonths, type Day, months } from '../../toolkit/rules/calendar.ts'
import { compareMoney, grouped, money } from '../../toolkit/rules/inr.ts'
import type { MonthTotal } from '../operations.ts'

/** "₹ 1,75,300": whole rupees; a missing amount is 0. */
export const rupees = (amount: number) => `₹ ${grouped(amount)}`
/** "₹ 1,75,300.00" */
export const exactRupees = (amount: number | null | undefined) => `₹ ${money(amount)}`

/** The financial year that holds today, else the newest; the list comes newest first. */
export const yearOf = (today: Day, years: FinancialYear[]) => years.find(({ from_dt, to_dt }) => from_dt <= today && today <= to_dt) ?? years[0]

export interface ProfitLossParts {
  fy_id: number
  stockData: { opening: number; closing: number }
  /** `stat` 0 stands on the debit side, 1 on the credit side. */
  rows: { per_amt: number; stat: number }[]
  otherIncome: { total_amt: number }[]
  blockPL: { total_profit: number; total_loss: number }[]
}

export function profitLoss({ stockData, rows, otherIncome, blockPL }: ProfitLossParts) {
  const sum = <Row>(list: Row[], amount: (row: Row) => unknown) =>
    Array.isArray(list) ? list.reduce((total, row) => total + (Number(amount(row)) || 0), 0) : 0
  const side = (stat: number) => sum(rows, row => (Number(row.stat) === stat ? row.per_amt : 0))
  const debit = side(0) + (Number(stockData?.opening) || 0) + sum(blockPL, row => row.total_loss)
  const credit = side(1) + (Number(stockData?.closing) || 0) + sum(otherIncome, row => row.total_amt) + sum(blockPL, row => row.total_profit)
  return `${compareMoney(credit, debit) > 0 ? 'Profit' : 'Loss'} : ${exactRupees(Math.abs(credit - debit))}`
}

/** The month of `today` and the two before it, oldest first. */
export const lastMonths = (today: Day, totals: MonthTotal[] = []) =>
  [-2, -1, 0].map(by => {
    const ym = addMonths(today, by).slice(0, 7)
    return { month: `${months[Number(ym.slice(5)) - 1]} ${ym.slice(0, 4)}`, total: totals.findLast(row => row.ym === ym)?.total ?? 0 }
  })
