// The ids of the accounts that the system itself posts to; the code calls accounts heads. Companies add heads of their own; these keep their ids.
import type { Database } from './database.ts'

export const heads = {
  cash: 1,
  bank: 2,
  debtors: 3,
  sales: 4,
  expenseCreditors: 6,
  unmapped: 7,
  purchaseCreditors: 9,
  purchases: 10,
  advancePaid: 12,
  advanceReceived: 13,
  inputCgst: 19,
  inputSgst: 20,
  inputIgst: 21,
  cgst: 22,
  sgst: 23,
  igst: 24,
  grossSalary: 25,
  loanInterest: 30,
  employeeAdvance: 32,
  netSalary: 33,
  pf: 34,
  esi: 35,
  professionalTax: 36,
  labourWelfare: 47,
  discountAllowed: 48,
  discountReceived: 49,
  /** What a GST return asks to be paid. */
  gstDue: 50,
  otherReceivables: 101,
  feeCollection: 103,
} as const

/** The heads of what is owed to the state. */
export const stateHeads: readonly number[] = [heads.gstDue, heads.pf, heads.esi, heads.professionalTax, heads.labourWelfare]

/** On which side a journal's line begins an advance (1: debit); on the other one it gives money back. */
export const advanceSides: Readonly<Record<number, 0 | 1>> = { [heads.advancePaid]: 1, [heads.advanceReceived]: 0, [heads.employeeAdvance]: 1 }

/**
 * What the books need groups of the chart of accounts for. `acc_role` says which group has which role: companies with books of long ago have groups of their
 * own, and one group may have several roles. Groups of the balance sheet carry their balances from year to year.
 */
export const groupRoles = [
  'liabilities',
  'assets',
  'sales',
  'purchases',
  'directExpenses',
  'indirectExpenses',
  'indirectIncomes',
  'capital',
  'loans',
  'fixedAssets',
] as const
export type GroupRole = (typeof groupRoles)[number]

/** Returns SQL for the ids of the account groups with these roles, in brackets: to be used after `IN`, or with a single role also after `=`. */
export const groupsFor = (...roles: GroupRole[]) => `(SELECT group_id FROM acc_role WHERE role IN ('${roles.join("', '")}'))`
/** Returns the id of the account group with this role, such as "sales". */
export async function groupFor(db: Database, role: GroupRole) {
  const [group] = await db.query<{ group_id: number }>('SELECT group_id FROM acc_role WHERE role = ?', role)
  return group!.group_id
}
