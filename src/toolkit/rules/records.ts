// One row for each kind of saved record: where it is opened again, and by which words the books and the server's log name it.
import type { ScreenName } from './screens.ts'

export interface RecordKind {
  screen: ScreenName
  /** The type in `rk`, the key "<type>:<id>" under which the server keeps a record's versions. */
  rk?: string
  /** What ledgers and the day book call it. */
  words: string[]
  /** The query field that opens it for editing, when that isn't `edit`. */
  opensWith?: 'editReturn'
}

export const records = {
  sale: { screen: 'billing', rk: 'sales', words: ['SALE'] },
  feeBill: { screen: 'educationbill', words: ['Fees Collection'] },
  purchase: { screen: 'purchaseorder', rk: 'purchase', words: ['PURCHASE', 'PURCHASE_BILL'] },
  salesOrder: { screen: 'so_order', rk: 'sales-order', words: [] },
  purchaseOrder: { screen: 'po_order', rk: 'purchase-order', words: [] },
  salesReturn: { screen: 'sales_return', words: ['SALES_RETURN'], opensWith: 'editReturn' },
  purchaseReturn: { screen: 'purchase_return', words: ['PURCHASE_RETURN'], opensWith: 'editReturn' },
  product: { screen: 'product', rk: 'product', words: ['PRODUCT'] },
  party: { screen: 'customer', rk: 'party', words: [] },
  expense: { screen: 'expense', rk: 'expense', words: ['Expense'] },
  otherIncome: { screen: 'other_income', rk: 'other-income', words: ['OTHER_INCOME'] },
  advance: { screen: 'advance', rk: 'advance', words: ['ADVANCE_RECEIVED', 'ADVANCE_PAID', 'PREPAID_EXPENSE', 'Employee_Advance'] },
  contra: { screen: 'contra', rk: 'contra', words: ['CONTRA'] },
  journal: { screen: 'journal_entry', rk: 'journal', words: ['JOURNAL'] },
  investment: { screen: 'investment', rk: 'investment', words: ['INVESTMENT'] },
  withdrawal: { screen: 'withdrawal', words: ['WITHDRAWAL'] },
  deposit: { screen: 'deposit', words: ['DEPOSIT'] },
  depositWithdrawal: { screen: 'deposit_withdrawal', words: ['DEPOSIT_WITHDRAWAL'] },
} satisfies Record<string, RecordKind>
