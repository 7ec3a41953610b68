// Has what the lists of receivables share: sales bills, other income and school fees.
import { go } from '../../toolkit/page/go.ts'
import { publish } from '../../toolkit/page/publish.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import { tellBalance } from './pay-one.ts'
import type { PendingScreen, pendingScreen } from './pending-list.ts'
import type { PendingWords } from './pending-payments.ts'

export const receivables = {
  screenTabs: [
    ['debtors', 'Sales bills'],
    ['other_receivables', 'Other Receivables'],
    ['fee_collect', 'Fees Receivable'],
  ],
  partyWord: 'Customer',
  tabStays: true,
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
  unformattedIfSaved: true,
}

/** Gives add-ons the functions of a list of receivables, and opens the list. */
export async function openReceivables({ calls, open }: ReturnType<typeof pendingScreen>) {
  const { load, save, pay, settle } = calls
  const here = document.body.dataset.screen as ScreenName
  publish({
    loadDebtors: load,
    exportDebtorsExcel: () => save('xlsx'),
    exportDebtorsPDF: () => save('pdf'),
    openPaymentModal: (id: number, _due: number, party?: number) => pay(id, undefined, party),
    updateModalDiscountHint: tellBalance,
    openFullSettlement: (party: number) => settle(party),
    openPaymentModalFromDaybook: (edit: number, group_id: number) => go(here, { edit, group_id }),
    openFullSettlementFromDaybook: (fs_group_id: number) => go(here, { fs_group_id }),
  })
  await open()
}
