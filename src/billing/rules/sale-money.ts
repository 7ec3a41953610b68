// The accounts, requests and texts with which sales bills are paid.
import { heads } from '../../books/heads.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { HeadRow, Posted } from '../../trade/rules/balance-deltas.ts'
import type { Money } from '../../trade/rules/money.ts'
import { billing } from '../operations.ts'

/** The accounts that a paid bill changes, in the order of the requests. */
export const saleHeads: HeadRow<Posted>[] = [
  { head: heads.cash, name: 'Cash In Hand', amount: ({ in_cash }) => in_cash },
  { head: heads.bank, name: 'Cash At Bank', amount: ({ in_bank }) => in_bank },
  { head: heads.debtors, name: 'Debtors', amount: ({ in_credit }) => in_credit },
  { head: heads.sales, name: 'Sales', amount: ({ assets, total, cgst, sgst }) => (assets ? undefined : total - cgst - sgst) },
  { head: heads.cgst, name: 'CGST', amount: ({ taxType, cgst }) => (taxType === 1 ? undefined : cgst) },
  { head: heads.sgst, name: 'SGST', amount: ({ taxType, sgst }) => (taxType === 1 ? undefined : sgst) },
  { head: heads.igst, name: 'IGST', amount: ({ taxType, cgst, sgst }) => (taxType === 1 ? cgst + sgst : undefined) },
  { head: heads.advanceReceived, name: 'Customer advance', amount: ({ advance }) => -advance, ifChanged: true },
]

export const saleMoney: Money = {
  heads: saleHeads,
  accounts: {
    settled: billing.getOldInvoiceDetails,
    header: billing.getAccMasById,
    insertHeader: billing.insertAccMas,
    updateHeader: billing.updateAccMas,
    insertSplit: billing.insertAccDet,
    updateSplit: billing.updateAccDet,
    moveHead: billing.updatePerMasAmount,
    moveBlock: billing.updatesalesBlockMasAmount,
    advances: billing.getCustomerAdvancesForBilling,
    older: { owed: billing.getDebtorsList, settle: billing.saveFullSettlement },
    balance: billing.getCustomerPendingAmountSigned,
    claimReturns: billing.claimPendingSalesReturns,
  },
  words: {
    beyond: (amount, isWalkIn) =>
      html`Beyond the bill: ₹<b>${amount.toFixed(2)}</b><br>${isWalkIn ? 'Give it back, or choose who keeps it.' : 'It will be kept as an advance.'}`,
    isMeant: (cleared, kept) => ({
      text: html`${cleared > 0 && html`₹ ${money(cleared)} clears older bills of this customer.<br>`}${kept > 0 && html`₹ <b>${money(kept)}</b> will be kept as the customer's advance.`}`,
      yes: 'Save it so',
      no: 'Change',
    }),
    mismatch: 'Amount Mismatch',
    walkIn: due => `A walk-in customer can't pay more than the bill: ₹ ${money(due)}.`,
    advance: number => `Excess from Invoice ${number}`,
    notKept: why => `The invoice saved, but the customer's advance couldn't be updated (${why}). Please check and re-save.`,
  },
  advanceBoxes: 'one',
  staysTyped: false,
  looseKeys: 'DFJSWHP',
}
