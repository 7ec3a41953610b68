// Openings of ledgers: one amount for each, on its own side. Owner funds may stand on either.
import { money, toPaise } from '../../toolkit/rules/inr.ts'
import { readAmount } from '../../toolkit/rules/read-amount.ts'
import type { OpeningKind, OpeningLedger } from '../operations.ts'

/** In the order in which Alt+L leads through them. */
export const ledgerKinds: Record<OpeningKind, { title: string; about: string; amount: string; tab: string }> = {
  fixed_assets: {
    tab: 'Fixed Assets',
    title: 'Opening Fixed Assets',
    about: 'What blocks of furniture, machines and the like stood for on the opening date.',
    amount: 'Amount (Dr)',
  },
  current_assets: {
    tab: 'Current Assets',
    title: 'Opening Current Assets',
    about: 'Cash, each bank account, and what else the company had. Customers and stock have lists of their own.',
    amount: 'Amount (Dr)',
  },
  liabilities: {
    tab: 'Liabilities',
    title: 'Opening Liabilities',
    about: 'Taxes, salaries and dues that were still to be paid, and overdrawn bank accounts. Suppliers and loans have lists of their own.',
    amount: 'Amount (Cr)',
  },
  owner_fund: {
    tab: 'Owners Fund',
    title: 'Opening Owners Fund',
    about: 'Reserves and funds of the owners: they are set aside out of the capital. D and C choose the side.',
    amount: 'Amount',
  },
}
export const openingKinds = Object.keys(ledgerKinds) as OpeningKind[]
export const kindIn = (asked: string | null) => openingKinds.find(kind => kind === asked) ?? openingKinds[0]!
export const nextKind = (kind: OpeningKind) => openingKinds[(openingKinds.indexOf(kind) + 1) % openingKinds.length]!

export type LedgerTexts = Record<'amount' | 'side', string>
export interface LedgerItem {
  ledger: OpeningLedger
  /** As it was typed. */
  typed: number
  /** On the ledger's own side; of owner funds below 0 on the debit side. */
  amount: number
  side: string
}

export function ledgerItem(ledger: OpeningLedger, { amount: text, side }: LedgerTexts, isFund: boolean): LedgerItem | 'bad' | undefined {
  const typed = readAmount(text)
  if (typed === null || typed < 0) return 'bad'
  const amount = toPaise(typed)
  return amount > 0 ? { ledger, typed: amount, amount: isFund && side === 'Dr' ? -amount : amount, side: isFund ? side : ledger.side } : undefined
}

/** "1,000.00 Cr" */
export const withSide = (amount: number, side: string) => `${money(Math.abs(amount))} ${side}`
/** What is below 0 stands on the other side than the ledger usually does. */
export const sideOf = (amount: number, { side }: Pick<OpeningLedger, 'side'>) => (amount < 0 === (side === 'Cr') ? 'Dr' : 'Cr')
export const sumOf = (amounts: readonly number[]) => toPaise(amounts.reduce((sum, amount) => sum + amount, 0))
