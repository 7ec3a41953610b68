// Has what the lists of receivables share: sales bills, other income and school fees.
import type { PendingScreen } from './pending-list.ts'
import type { PendingWords } from './pending-payments.ts'

export const receivables = {
  beside: [
    ['debtors', 'Sales bills'],
    ['other_receivables', 'Other Receivables'],
    ['fee_collect', 'Fees Receivable'],
  ],
  party: 'Customer',
  total: 'Total Receivable',
  pay: 'Receive',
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
