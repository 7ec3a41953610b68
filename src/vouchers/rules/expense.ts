// Works out the tax and the total of expenses and other income.

import type { ReportDocument } from '../../print/rules/report-document.ts'
import { formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { compareMoney, roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import type { Expense, ExpenseRow, ParticularHead, Period } from '../operations.ts'

const figure = (amount: unknown) => Number(amount) || 0

type Taxed = Pick<Expense, 'exp_amt' | 'cgst' | 'sgst'>
const unrounded = ({ exp_amt, cgst, sgst }: Taxed) => figure(exp_amt) + figure(cgst) + figure(sgst)
/** Returns the amount with tax. */
export const expenseTotal = (expense: Taxed) => roundMoney(unrounded(expense))
/** Returns 1 when an expense raises the head's balance, and -1 when it lowers it: paying back a loan makes the loan smaller. */
export const signOn = (head: Pick<ParticularHead, 'status'> | null) => (head?.status === 0 ? -1 : 1)
/** Returns the name of who was paid, as lists show it. */
export const paidTo = ({ party_name, exp_cus_name, cus_name }: Pick<Expense, 'party_name' | 'exp_cus_name' | 'cus_name'>) =>
  party_name || exp_cus_name || cus_name || ''

/** Returns the tax on an amount as two halves, each rounded. `inOne`: true to return the whole tax in `cgst`, as for expenses between states. */
export function taxOf(amount: number, percent: number, inOne: boolean) {
  if (inOne) return { cgst: roundMoney((amount * percent) / 100), sgst: 0 }
  const half = roundMoney((amount * percent) / 200)
  return { cgst: half, sgst: half }
}

/** Returns the GST rate that gives this tax on an amount, with as few digits as possible: 15 on 1000 → 1.5. */
export function percentOf(tax: number, amount: number) {
  const exact = (tax / amount) * 100
  const isRight = (percent: number) => [true, false].some(inOne => compareMoney(sumOf(Object.values(taxOf(amount, percent, inOne))), tax) === 0)
  return [0, 1, 2, 3, 4].map(digits => Number(exact.toFixed(digits))).find(isRight) ?? exact
}

/** Returns the report that is saved or, with `onPaper`, printed: the given expenses, with their period and their sum. */
export function expenseDocument(rows: readonly ExpenseRow[], { from_date, to_date }: Period, onPaper: boolean): ReportDocument {
  const day = (value: string) => (value ? formatDisplayDate(value) : '')
  const sum = (text: number) => ({ text, format: 'rupees' as const })
  return {
    title: 'EXPENSE REPORT',
    days: { from: day(from_date), to: day(to_date) },
    columns: [{ head: onPaper ? 'Sl' : 'Sl No' }, { head: 'Date' }, { head: 'Expense' }, { head: 'Party / Customer' }, { head: 'Amount', align: 'right' }],
    rows: [
      ...rows.map((row, at) => ({
        cells: [
          { text: at + 1, format: 'count' as const },
          { text: formatDisplayDate(row.exp_date), day: row.exp_date },
          row.exp_descr,
          row.exp_cus_name || row.cus_name || '',
          sum(expenseTotal(row)),
        ],
      })),
      { kind: 'total', cells: [{ text: 'GRAND TOTAL', span: 4, align: 'right' }, sum(roundMoney(rows.reduce((total, row) => total + unrounded(row), 0)))] },
    ],
  }
}
