// What an expense or another income comes to.

import type { ReportDocument } from '../../print/rules/report-document.ts'
import { formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'
import type { Expense, ExpenseRow, ParticularHead, Period } from '../operations.ts'

const figure = (amount: unknown) => Number(amount) || 0

export const totalOf = ({ exp_amt, cgst, sgst }: Pick<Expense, 'exp_amt' | 'cgst' | 'sgst'>) => toPaise(figure(exp_amt) + figure(cgst) + figure(sgst))
/** What is spent is a debit on any head, also on one whose balance grows on the other side: a loan that is paid back. */
export const signOn = (head: Pick<ParticularHead, 'status'> | null) => (head?.status === 0 ? -1 : 1)
/** Who was paid, as a list shows it. */
export const paidTo = ({ party_name, exp_cus_name, cus_name }: Pick<Expense, 'party_name' | 'exp_cus_name' | 'cus_name'>) =>
  party_name || exp_cus_name || cus_name || ''

/** Two halves of the tax, each rounded. `inOne`: between states all of it stands in the first. */
export function taxOf(amount: number, percent: number, inOne: boolean) {
  if (inOne) return { cgst: toPaise((amount * percent) / 100), sgst: 0 }
  const half = toPaise((amount * percent) / 200)
  return { cgst: half, sgst: half }
}

/** The expenses of a period as their own document: all of them, whatever the list shows. */
export function expenseDocument(rows: readonly ExpenseRow[], { from_date, to_date }: Period): ReportDocument {
  const day = (value: string) => (value ? formatDisplayDate(value) : '')
  const sum = (text: number) => ({ text, format: 'amount' as const })
  return {
    title: 'EXPENSE REPORT',
    below: [`From: ${day(from_date)}  To: ${day(to_date)}`],
    columns: [{ head: 'Sl No' }, { head: 'Date' }, { head: 'Expense' }, { head: 'Party / Customer' }, { head: 'Amount', align: 'right' }],
    rows: [
      ...rows.map((row, at) => ({
        cells: [
          { text: at + 1, format: 'count' as const },
          formatDisplayDate(row.exp_date),
          row.exp_descr,
          row.exp_cus_name || row.cus_name || '',
          sum(totalOf(row)),
        ],
      })),
      { kind: 'total', cells: [{ text: 'GRAND TOTAL', span: 4, align: 'right' }, sum(toPaise(rows.reduce((total, row) => total + totalOf(row), 0)))] },
    ],
  }
}
