// Reads the opening balances of ledgers: one amount for each, on the ledger's own side. Owner funds can be on either side.
import { money, roundHalfUp } from '../../toolkit/rules/inr.ts'
import { readAmount } from '../../toolkit/rules/read-amount.ts'
import type { OpeningKind, OpeningLedger } from '../operations.ts'

/** The kinds of ledgers, in the order in which Alt+L goes through them. */
export const ledgerKinds: Record<OpeningKind, { title: string; subtitle: string; icon: string; about: string; amount: string; tab: string }> = {
  fixed_assets: {
    tab: 'Fixed Assets',
    title: 'Opening Fixed Assets',
    icon: 'bi-building',
    subtitle: 'Furniture, machines and other fixed assets.',
    about: 'Enter what they were worth on the opening date, after depreciation.',
    amount: 'Amount (Dr)',
  },
  current_assets: {
    tab: 'Current Assets',
    title: 'Opening Current Assets',
    icon: 'bi-cash-stack',
    subtitle: 'Cash, each bank account, and what else the company had.',
    about: 'Customers and stock have lists of their own.',
    amount: 'Amount (Dr)',
  },
  liabilities: {
    tab: 'Liabilities',
    title: 'Opening Liabilities',
    icon: 'bi-journal-minus',
    subtitle: 'Taxes, salaries and dues that were still to be paid, and overdrawn bank accounts.',
    about: 'Suppliers and loans have lists of their own.',
    amount: 'Amount (Cr)',
  },
  owner_fund: {
    tab: 'Owners Fund',
    title: 'Opening Owners Fund',
    icon: 'bi-safe',
    subtitle: 'Reserves and funds of the owners: they are set aside out of the capital.',
    about: 'D and C choose the side.',
    amount: 'Amount',
  },
}
export const openingKinds = Object.keys(ledgerKinds) as OpeningKind[]
/** Returns the kind that an address asks for, or else the first. */
export const kindIn = (asked: string | null) => openingKinds.find(kind => kind === asked) ?? openingKinds[0]!
/** Returns the kind of ledgers that follows in the order of the tabs; after the last one the first. */
export const nextKind = (kind: OpeningKind) => openingKinds[(openingKinds.indexOf(kind) + 1) % openingKinds.length]!

export type LedgerTexts = Record<'amount' | 'side', string>
export interface LedgerItem {
  ledger: OpeningLedger
  /** The amount as it was typed. */
  typed: number
  /** The amount as it is sent. For an owner fund, below 0 means the debit side. */
  amount: number
  side: string
}

/**
 * Returns the opening that was typed for a ledger. Returns 'bad' for an invalid amount, and undefined without an amount. `isFund`: the ledger is an owners'
 * fund. Its opening can be on either side.
 */
export function typedLedgerOpening(ledger: OpeningLedger, { amount: text, side }: LedgerTexts, isFund: boolean): LedgerItem | 'bad' | undefined {
  const typed = readAmount(text)
  if (typed === null || typed < 0) return 'bad'
  const amount = roundHalfUp(typed)
  return amount > 0 ? { ledger, typed: amount, amount: isFund && side === 'Dr' ? -amount : amount, side: isFund ? side : ledger.side } : undefined
}

/** Returns an amount with its side: "1,000.00 Cr". */
export const withSide = (amount: number, side: string) => `${money(Math.abs(amount))} ${side}`
/** Returns the side of an amount: the ledger's own, or the other one when the amount is below 0. */
export const sideOf = (amount: number, { side }: Pick<OpeningLedger, 'side'>) => (amount < 0 === (side === 'Cr') ? 'Dr' : 'Cr')
