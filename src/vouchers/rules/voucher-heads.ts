// Lists the ledger heads that each kind of voucher moves, in the order in which they are sent.
import { heads } from '../../books/heads.ts'
import type { HeadRow } from '../../trade/rules/balance-deltas.ts'
import type { Advance, Expense, OtherIncome } from '../operations.ts'

const [cashInHand, cashAtBank] = ['Cash In Hand', 'Cash At Bank']

/** Returns 1 for money from a customer, and -1 for money to anybody else. */
const signOf = ({ per_sub_id }: Advance) => (per_sub_id === heads.advanceReceived ? 1 : -1)
/** Returns the head on which an advance is kept. An advance towards an expense has none. */
const keptOn = ({ per_sub_id, adv_stat }: Advance) => (adv_stat ? undefined : per_sub_id)

export const advanceHeads: HeadRow<Advance>[] = [
  { head: heads.cash, name: cashInHand, amount: advance => signOf(advance) * advance.in_cash },
  { head: keptOn, name: 'The advance in cash', amount: ({ in_cash }) => in_cash },
  { head: heads.bank, name: cashAtBank, amount: advance => signOf(advance) * advance.in_bank },
  { head: keptOn, name: 'The advance by bank', amount: ({ in_bank }) => in_bank },
]

/** Returns the rows for a voucher's tax, which goes to two heads within the state and to one between states. */
const taxRows = <V extends { tax_type: number; cgst: number; sgst: number }>(central: number, state: number, integrated: number): HeadRow<V>[] => [
  { head: central, name: 'CGST', amount: ({ tax_type, cgst }) => (tax_type === 1 ? 0 : cgst) },
  { head: state, name: 'SGST', amount: ({ tax_type, sgst }) => (tax_type === 1 ? 0 : sgst) },
  { head: integrated, name: 'IGST', amount: ({ tax_type, cgst, sgst }) => (tax_type === 1 ? cgst + sgst : 0) },
]

export const expenseHeads: HeadRow<Expense>[] = [
  { head: heads.cash, name: cashInHand, amount: ({ in_cash }) => -in_cash },
  { head: heads.bank, name: cashAtBank, amount: ({ in_bank }) => -in_bank },
  { head: heads.expenseCreditors, name: 'Outstanding Expenses', amount: ({ in_credit, in_provision }) => in_credit + in_provision },
  { head: ({ per_sub_id }) => per_sub_id, name: 'The expense', amount: ({ exp_amt, exp_sign }) => (exp_sign ?? 1) * exp_amt },
  ...taxRows<Expense>(heads.inputCgst, heads.inputSgst, heads.inputIgst),
]

export const incomeHeads: HeadRow<OtherIncome>[] = [
  { head: heads.cash, name: cashInHand, amount: ({ in_cash }) => in_cash },
  { head: heads.bank, name: cashAtBank, amount: ({ in_bank }) => in_bank },
  { head: heads.otherReceivables, name: 'Other Income Receivable', amount: ({ in_credit }) => in_credit },
  ...taxRows<OtherIncome>(heads.cgst, heads.sgst, heads.igst),
]
