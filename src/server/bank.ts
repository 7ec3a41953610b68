// Lists the money of the books that went through a bank, and marks what is on the bank's statement.

import type { Kind as BankKind } from '../bank/rules/entries.ts'
import { documents, entriesOf, type Kind } from '../books/documents.ts'
import { type Answer, done, type Request, refuse, type Subsystem } from './answers.ts'

/** SQL: the label of a row. Deposits share a list with other documents, so their label says what they are. */
const orDeposit = (kind: Kind, word: string) => `CASE kind WHEN '${kind}' THEN CONCAT('${word} - ', COALESCE(narration, '')) ELSE narration END AS label`

/** The kinds of documents in each list, and what the list calls their fields. */
const lists: Record<BankKind, { kinds: readonly Kind[]; amount: 'in_bank' | 'amount'; says: string }> = {
  sales: { kinds: ['sale', 'feeBill'], amount: 'in_bank', says: 'name AS cus_name, number AS inv_num' },
  advance: {
    kinds: ['advanceReceived', 'advancePaid', 'employeeAdvance', 'prepaid'],
    amount: 'in_bank',
    says: "CASE kind WHEN 'advanceReceived' THEN 'sales' ELSE 'purchase' END AS type, number AS adv_no, CONCAT('Advance - ', COALESCE(name, narration, '')) AS label",
  },
  expense: { kinds: ['expense'], amount: 'in_bank', says: 'narration AS exp_descr' },
  purchase: { kinds: ['purchase'], amount: 'in_bank', says: 'name AS cus_name, number AS inv_num' },
  other_income: { kinds: ['otherIncome'], amount: 'amount', says: 'narration AS label' },
  investment: { kinds: ['investment', 'depositWithdrawal'], amount: 'amount', says: orDeposit('depositWithdrawal', 'From deposit') },
  withdrawal: { kinds: ['withdrawal', 'deposit'], amount: 'amount', says: orDeposit('deposit', 'Deposit') },
  sales_return: { kinds: ['salesReturn'], amount: 'amount', says: "CONCAT(COALESCE(name, ''), ' (', number, ')') AS label" },
  purchase_return: { kinds: ['purchaseReturn'], amount: 'amount', says: "CONCAT(COALESCE(name, ''), ' (', number, ')') AS label" },
  payroll: { kinds: ['payroll'], amount: 'amount', says: "CONCAT('Salary - ', COALESCE(name, '')) AS label" },
  payable: { kinds: ['statutory'], amount: 'amount', says: 'narration AS label' },
}

const tableOf = (kind: Kind) => (documents[kind] as { money?: string }).money ?? documents[kind].header
/** The tables that hold the rows of a list. */
const tablesOf = (kinds: readonly Kind[]) => [...new Set(kinds.map(tableOf))]
/** Is added to the ids of a list's second table, so that each row of the list has an id of its own. */
export const APART = 1_000_000_000

const list =
  ({ kinds, amount, says }: (typeof lists)[BankKind]): Answer =>
  async ({ fromDate, toDate }, { db }) => {
    const tables = tablesOf(kinds)
    const rows = kinds
      .map(kind => `SELECT ${kind}.*, row_id + ${tables.indexOf(tableOf(kind)) * APART} AS id FROM ${entriesOf[kind]} ${kind}`)
      .join(' UNION ALL ')
    return done(
      await db.query(
        `SELECT id, bank AS ${amount}, bank_ref_no, match_stat, day AS txn_date, group_id, ${says} FROM (${rows}) e
         WHERE bank > 0 AND day >= ? AND day <= ? ORDER BY day, id`,
        fromDate || '0000-01-01',
        toDate || '9999-12-31',
      ),
      { deposits: kinds.includes('deposit') },
    )
  }

const mark =
  (flag: 0 | 1): Answer =>
  async ({ parts, ref }, { db }) => {
    for (const { type, id } of (parts ?? []) as { type: BankKind; id: number }[]) {
      const table = tablesOf(lists[type]?.kinds ?? [])[Math.floor(id / APART)]
      const where = { id: id % APART, ...(flag && { del_flag: 0 }) }
      const found = table && (await db.update(table, where, { match_stat: flag, ...(flag && { bank_ref_no: String(ref ?? '') }) }))
      if (!flag) continue
      if (!found) return refuse('This entry no longer exists')
      // A receipt or payment that is corrected gives its entries the reference that it has itself.
      const [{ group_id }] = (await db.find(table, where)) as [Request]
      if (group_id) await db.update('money_group', { id: group_id }, { bank_ref_no: String(ref ?? '') })
    }
    return done()
  }

export const bankBooks: Subsystem = {
  tables: {},
  answers: {
    getSales_recon: list(lists.sales),
    getAdvance_recon: list(lists.advance),
    getExpenses_recon: list(lists.expense),
    getPurchase_recon: list(lists.purchase),
    getOtherIncome_recon: list(lists.other_income),
    getInvestment_recon: list(lists.investment),
    getWithdrawal_recon: list(lists.withdrawal),
    getSalesReturn_recon: list(lists.sales_return),
    getPurchaseReturn_recon: list(lists.purchase_return),
    getPayroll_recon: list(lists.payroll),
    getPayable_recon: list(lists.payable),
    updateBankRef: mark(1),
    unmatchBankRef: mark(0),
  } satisfies Record<string, (request: Request, at: Parameters<Answer>[1]) => unknown>,
}
