// One row for each kind of saved record: where it is opened again, and by which words the books and the server's log name it.
import type { ScreenName } from './screens.ts'

export interface RecordKind {
  screen: ScreenName
  /** The type in `rk`, the key "<type>:<id>" under which the server keeps a record's versions. */
  rk?: string
  /** What ledgers and the day book call it. */
  words: string[]
  /** The query field that opens it for editing, when that isn't `edit`. */
  opensWith?: 'editReturn' | 'dcEdit' | 'performaEdit'
}

export const records = {
  sale: { screen: 'billing', rk: 'sales', words: ['SALE'] },
  feeBill: { screen: 'educationbill', words: ['Fees Collection'] },
  challan: { screen: 'billing', rk: 'dc', words: [], opensWith: 'dcEdit' },
  proforma: { screen: 'billing', rk: 'proforma', words: [], opensWith: 'performaEdit' },
  jobSheet: { screen: 'jobsheet', rk: 'jobsheet', words: [] },
  purchase: { screen: 'purchaseorder', rk: 'purchase', words: ['PURCHASE', 'PURCHASE_BILL'] },
  salesOrder: { screen: 'so_order', rk: 'sales-order', words: [] },
  purchaseOrder: { screen: 'po_order', rk: 'purchase-order', words: [] },
  salesReturn: { screen: 'sales_return', rk: 'sales-return', words: ['SALES_RETURN'], opensWith: 'editReturn' },
  purchaseReturn: { screen: 'purchase_return', rk: 'purchase-return', words: ['PURCHASE_RETURN'], opensWith: 'editReturn' },
  warrantyReturn: { screen: 'warranty_return', words: [] },
  stockTransfer: { screen: 'stocktransfer', rk: 'stock_transfer', words: [] },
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

/** Later payments of documents: they open on the screens of what is pending. */
const payments: Record<string, { screen: ScreenName; type_pass?: number }> = {
  'Sales Payment': { screen: 'debtors' },
  'Fees Collection Payment': { screen: 'fee_collect' },
  'Purchase Payment': { screen: 'creditors', type_pass: 1 },
  'Expense Payment': { screen: 'creditors', type_pass: 2 },
  'Provision Payment': { screen: 'creditors', type_pass: 3 },
  'Other Income Payment': { screen: 'other_receivables' },
}

/** The screens on which entries of ledgers and day book open. */
export const recordScreens: ReadonlySet<ScreenName> = new Set(
  [...Object.values(records), ...Object.values(payments)].map(({ screen }): ScreenName => screen),
).add('payroll')

/** A record or payment as the day book and the ledgers name it. */
export interface Named {
  /** One of the words above, or of a later payment. */
  type: string
  /** Its id; of a payment, that of what it pays. */
  pass?: number | null
  /** The payments that were made together. */
  group?: number | null
  /** They settle several documents. */
  isWhole?: boolean
}
export interface Address {
  screen: ScreenName
  query: Record<string, string | number>
}

/** "sales:12", the key under which the server keeps a record; nothing for payments and kinds without versions. */
export function keyOf({ type, pass }: Named) {
  const kind: RecordKind | undefined = Object.values<RecordKind>(records).find(({ words }) => words.includes(type))
  return kind?.rk && pass ? `${kind.rk}:${pass}` : undefined
}

/** Where a record or payment is opened again; nothing when nobody can open it. */
export function addressOf({ type, pass, group, isWhole }: Named, billsFees = false): Address | undefined {
  const payment = payments[type]
  if (payment) {
    const { screen, type_pass } = payment
    return { screen, query: { ...(isWhole ? { fs_group_id: group ?? 0 } : { edit: pass ?? 0, group_id: group ?? 0 }), ...(type_pass && { type_pass }) } }
  }
  if (type === 'ADVANCE_RECEIVED' && group) return { screen: 'debtors', query: { fs_group_id: group, fs_cus_id: pass ?? 0 } }
  const kind: RecordKind | undefined = Object.values<RecordKind>(records).find(({ words }) => words.includes(type))
  if (!kind) return
  const screen = kind === records.sale && billsFees ? 'educationbill' : kind.screen
  if (!pass) return kind === records.advance ? { screen, query: {} } : undefined
  return { screen, query: { [kind.opensWith ?? 'edit']: pass } }
}
