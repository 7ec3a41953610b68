// Money as it was received: in cash and by bank.
import { toPaise } from './inr.ts'

export interface Received {
  in_cash: number
  in_bank: number
}

/** So much of the money, cash first. */
export function take({ in_cash, in_bank }: Received, amount: number): Received {
  const cash = Math.min(in_cash, amount)
  return { in_cash: toPaise(cash), in_bank: toPaise(Math.min(in_bank, amount - cash)) }
}
export const less = (one: Received, other: Received): Received => ({
  in_cash: toPaise(one.in_cash - other.in_cash),
  in_bank: toPaise(one.in_bank - other.in_bank),
})
