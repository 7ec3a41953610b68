// Money that was received, split into cash and bank.
import { roundMoney } from './inr.ts'

export interface Received {
  in_cash: number
  in_bank: number
}

/** Takes `amount` from the cash, and the rest from the bank. Returns how much comes from each: together less than `amount` when there isn't enough money. */
export function cashFirst({ in_cash, in_bank }: Received, amount: number): Received {
  const cash = Math.min(in_cash, amount)
  return { in_cash: roundMoney(cash), in_bank: roundMoney(Math.min(in_bank, amount - cash)) }
}
/** Returns the first money less the second, for cash and bank each. */
export const minus = (one: Received, other: Received): Received => ({
  in_cash: roundMoney(one.in_cash - other.in_cash),
  in_bank: roundMoney(one.in_bank - other.in_bank),
})

/** Returns a share of the money, the same of cash and bank: for 0.5, half of each. */
export const partOf = ({ in_cash, in_bank }: Received, part: number): Received => ({ in_cash: roundMoney(in_cash * part), in_bank: roundMoney(in_bank * part) })

/** A document's share of a payment. */
export interface Share {
  amount: number
  /** The discount that is given beside it. */
  discount: number
}

/**
 * Spreads a payment and a discount over documents, and returns the share of each document. `due`: what is open on each. The payment goes to the documents in
 * their order. Then the discount goes to what is still open.
 */
export function allocate(due: readonly number[], amount: number, discount = 0): Share[] {
  const spread = (parts: readonly number[], whole: number) => {
    let left = roundMoney(whole)
    return parts.map(part => {
      if (left <= 0) return 0
      const share = roundMoney(Math.max(Math.min(part, left), 0))
      left = roundMoney(left - share)
      return share
    })
  }
  const paid = spread(due, amount)
  const waived = spread(
    due.map((part, place) => roundMoney(part - paid[place]!)),
    discount,
  )
  return paid.map((amount, place) => ({ amount, discount: waived[place]! }))
}
