// Has what the lists of receivables share: sales bills, other income and school fees.
import type { PendingScreen } from './pending-list.ts'
import type { PendingWords } from './pending-payments.ts'

export const receivables = {
  screenTabs: [
    ['debtors', 'Sales bills'],
    ['other_receivables', 'Other Receivables'],
    ['fee_collect', 'Fees Receivable'],
  ],
  partyWord: 'Customer',
  totalLabel: 'Total Receivable',
  payLabel: 'Receive',
} satisfies Partial<PendingScreen>

export const receiving: PendingWords = {
  word: 'receipt',
  entry: 'Bill',
  entries: 'bills',
  takes: 'Receive',
  amount: 'Amount received',
  mode: 'Received in',
  discount: 'Discount Allowed',
  saved: ['Payment Saved!', 'Payment recorded successfully.'],
}
