// What an expense or another income comes to.
import { toPaise } from '../../toolkit/rules/inr.ts'
import type { Expense } from '../operations.ts'

const figure = (amount: unknown) => Number(amount) || 0

export const totalOf = ({ exp_amt, cgst, sgst }: Pick<Expense, 'exp_amt' | 'cgst' | 'sgst'>) => toPaise(figure(exp_amt) + figure(cgst) + figure(sgst))
/** Who was paid, as a list shows it. */
export const paidTo = ({ party_name, exp_cus_name, cus_name }: Pick<Expense, 'party_name' | 'exp_cus_name' | 'cus_name'>) =>
  party_name || exp_cus_name || cus_name || ''

/** Two halves of the tax, each rounded. `inOne`: between states all of it stands in the first. */
export function taxOf(amount: number, percent: number, inOne: boolean) {
  if (inOne) return { cgst: toPaise((amount * percent) / 100), sgst: 0 }
  const half = toPaise((amount * percent) / 200)
  return { cgst: half, sgst: half }
}
