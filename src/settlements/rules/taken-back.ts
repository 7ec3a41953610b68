// A receipt or payment that is corrected to 0 is taken back. This tells the user what that does.
import { few } from '../../toolkit/rules/counted.ts'
import { money, sumOf } from '../../toolkit/rules/inr.ts'
import type { Group, GroupPaymentData, SettlementGroupData } from '../operations.ts'

/** What a saved receipt or payment has settled, and what was left of it as an `advance`. */
export interface ReceiptEffect {
  /** `due` is what the document owes without the receipt. */
  bills: { number: string; due: number }[]
  advance: number
  /** True when the receipt is matched with the bank's statement. */
  isMatched: boolean
}

/** Returns undefined when the receipt is gone, and throws when it couldn't be read. */
function effectOf<Data extends { match_stat?: number }>({ success, data, isGone }: Group<Data>, read: (data: Data) => Omit<ReceiptEffect, 'isMatched'>) {
  if (isGone) return
  if (!success || !data) throw new Error('The server did not say what became of it. Save it once more.')
  const held = read(data)
  if (sumOf([held.advance, ...held.bills.map(({ due }) => due)]) > 0) return { ...held, isMatched: data.match_stat === 1 }
}

/**
 * Returns what a saved receipt for a single document has settled. Undefined when the receipt is gone or has no amount. Throws when it couldn't be read.
 * `number`: the document's number.
 */
export const effectOfOne = (saved: Group<GroupPaymentData>, number: string): ReceiptEffect | undefined =>
  effectOf(saved, ({ original_credit: due, in_cash, in_bank, discount = 0 }) => {
    const paid = sumOf([in_cash, in_bank, discount])
    return paid > 0 ? { bills: [{ number, due }], advance: Math.max(sumOf([paid, -due]), 0) } : { bills: [], advance: 0 }
  })

/** Returns what a saved receipt for several documents has settled. Undefined when the receipt is gone or has no amount. Throws when it couldn't be read. */
export const effectOfMany = (saved: Group<SettlementGroupData>): ReceiptEffect | undefined =>
  effectOf(saved, ({ total_amount, payments, discounts = [] }) => {
    const bills = new Map<number, { number: string; due: number }>()
    for (const { acc_id, amount, inv_num, exp_descr, original_credit } of [...payments, ...discounts]) {
      const due = original_credit ?? sumOf([bills.get(acc_id)?.due ?? 0, amount])
      bills.set(acc_id, { number: inv_num || exp_descr || '', due })
    }
    return { bills: [...bills.values()], advance: Math.max(sumOf([total_amount, ...payments.map(({ amount }) => -amount)]), 0) }
  })

/** Returns what happens when a receipt or payment is taken back: "Bill A/7 owes ₹ 500.00 again." `entry`: the word for a document, here "Bill". */
export function takeBackText(word: 'receipt' | 'payment', entry: string, { bills, advance }: ReceiptEffect) {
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
