// The words for a party's opening balance. Debit and credit mean opposite things when selling and when buying.
import { money } from '../../toolkit/rules/inr.ts'
import type { OpenedSide, PartySide } from '../operations.ts'

interface Side {
  label: string
  who: string
  debit: { short: string; hint: readonly [before: string, strong: string, after: string] }
  credit: { short: string; hint: readonly [before: string, strong: string, after: string] }
  other: string
}

/** What the user reads when a party with an opening balance wasn't saved, and the server gave no reason. */
export const notOpened = 'Could not save the party with its opening balance.'

export const openingSides: Record<PartySide, Side> = {
  sales: {
    label: 'Sales side',
    who: 'customer',
    debit: { short: 'has to pay you', hint: ['Customer has to ', 'pay you', ' — old amount pending.'] },
    credit: { short: 'advance received', hint: ['Customer already ', 'paid you in advance', ' — adjusted in his next bills.'] },
    other: 'In Purchase it works the other way: Debit = advance you paid, Credit = amount you have to pay.',
  },
  purchase: {
    label: 'Purchase side',
    who: 'supplier',
    debit: { short: 'advance paid', hint: ['You already ', 'paid the supplier in advance', ' — adjusted in your next purchases.'] },
    credit: { short: 'you have to pay', hint: ['You have to ', 'pay the supplier', ' — old purchase amount pending.'] },
    other: 'In Sales it works the other way: Debit = he has to pay you, Credit = advance received.',
  },
}
export const amountNames = ['debit', 'credit'] as const

/** Returns the amounts of an opening balance that are above 0. `name`: "Debit" or "Credit". `short`: what the amount means, such as "has to pay you". */
export const openingAmounts = (side: PartySide, opened: OpenedSide) =>
  amountNames.flatMap(name => {
    const amount = opened[name] || 0
    return amount > 0 ? [{ name: name === 'debit' ? 'Debit' : 'Credit', amount, short: openingSides[side][name].short }] : []
  })

/** Returns a balance with its side: "500.00 Dr" for what a party owes, "500.00 Cr" for -500. */
export const carriedText = (balance: number) => `${money(Math.abs(balance))} ${balance > 0 ? 'Dr' : 'Cr'}`
