// A receipt or payment that is corrected to nothing is taken back: what that does, as the user is asked.
import { few } from '../../toolkit/rules/counted.ts'
import { money, sumOf } from '../../toolkit/rules/inr.ts'
import type { Group, GroupPaymentData, SettlementGroupData } from '../operations.ts'

/** What a saved one gave to documents, and what it left beyond them. */
export interface HeldByGroup {
  /** What they owe without it. */
  bills: { number: string; due: number }[]
  advance: number
  /** The bank's statement has it. */
  isMatched: boolean
}

/** Nothing once it is gone. */
function heldIn<Data extends { match_stat?: number }>({ success, data, isGone }: Group<Data>, read: (data: Data) => Omit<HeldByGroup, 'isMatched'>) {
  if (isGone) return
  if (!success || !data) throw new Error('The server did not say what became of it. Save it once more.')
  const held = read(data)
  if (sumOf([held.advance, ...held.bills.map(({ due }) => due)]) > 0) return { ...held, isMatched: data.match_stat === 1 }
}

export const heldByOne = (saved: Group<GroupPaymentData>, number: string) =>
  heldIn(saved, ({ original_credit: due, in_cash, in_bank, discount = 0 }) => {
    const paid = sumOf([in_cash, in_bank, discount])
    return paid > 0 ? { bills: [{ number, due }], advance: Math.max(sumOf([paid, -due]), 0) } : { bills: [], advance: 0 }
  })

export const heldByMany = (saved: Group<SettlementGroupData>) =>
  heldIn(saved, ({ total_amount, payments, discounts = [] }) => {
    const bills = new Map<number, { number: string; due: number }>()
    for (const { acc_id, amount, inv_num, exp_descr, original_credit } of [...payments, ...discounts]) {
      const due = original_credit ?? sumOf([bills.get(acc_id)?.due ?? 0, amount])
      bills.set(acc_id, { number: inv_num || exp_descr || '', due })
    }
    return { bills: [...bills.values()], advance: Math.max(sumOf([total_amount, ...payments.map(({ amount }) => -amount)]), 0) }
  })

/** `entry`: what a document is called before its number. */
export function whatFollows(word: 'receipt' | 'payment', entry: string, { bills, advance }: HeldByGroup) {
  const numbers = few(bills.map(({ number }) => number))
  const due = `₹ ${money(sumOf(bills.map(bill => bill.due)))}`
  const owes = bills.length === 1 ? `${entry} ${numbers} owes` : `${numbers} owe`
  return [
    bills.length > 0 && (word === 'receipt' ? `${owes} ${due} again.` : `${due} is to be paid on ${numbers} again.`),
    advance > 0 && `The advance of ₹ ${money(advance)} that it left goes.`,
  ]
    .filter(Boolean)
    .join(' ')
}
