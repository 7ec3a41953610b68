// Words the ledgers of capital and of prepaid expenses as these companies know them.
import { among, type Database } from '../../books/database.ts'
import { besideHeads, CAPITAL, invested } from '../../books/documents.ts'
import type { Request } from '../../server/answers.ts'
import { addDays, type Day } from '../../toolkit/rules/calendar.ts'
import { compareMoney, roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import type { PartyLine } from './parties.ts'

const idIn = ({ ref }: PartyLine) => Number(ref.split(':').at(-1)) || 0

async function byId(db: Database, table: string, ids: readonly unknown[]) {
  const rows = await db.query<Request>(`SELECT * FROM ${table} WHERE id IN ${among(ids)}`)
  return new Map(rows.map(row => [Number(row.id), row]))
}

/** Returns a ledger's line with its wording; one line may become several. */
export type Wording = (row: PartyLine) => PartyLine[]

/**
 * Returns a function that takes a line of the capital ledger, and returns the lines to show instead. Money that came in becomes two lines, for cash and for
 * bank. What came in for a type that another program has deleted has no line. `rows`: all lines of the ledger.
 */
export async function investmentWording(db: Database, rows: readonly PartyLine[]): Promise<Wording> {
  const from = (table: string) => byId(db, table, rows.filter(({ source }) => source === table).map(idIn))
  const [drawn, brought] = [await from('withdrawal_mas'), await from('invest_mas')]
  const types = await byId(
    db,
    'invest_type_mas',
    [...brought.values()].map(({ invest_type }) => invest_type),
  )
  return row => {
    if (row.source === 'withdrawal_mas') {
      const gone = drawn.get(idIn(row))
      return [gone ? { ...row, particulars: `To ${gone.owner_name ?? ''}- ${gone.asset_type ?? ''}`, details: 'Cash Withdrawal' } : row]
    }
    const came = row.source === 'invest_mas' && brought.get(idIn(row))
    if (!came) return [row]
    if (types.get(Number(came.invest_type))?.del_flag) return []
    if (compareMoney(came.in_cash + came.in_bank, row.amount) !== 0) return [row]
    const details = came.investor_name ?? ''
    const ways = [
      { ...row, details, particulars: 'By Cash in Hand', amount: came.in_cash },
      { ...row, details, particulars: 'By Cash at Bank', amount: came.in_bank },
    ]
    return ways.filter(({ amount }) => amount > 0)
  }
}

/**
 * Returns a function that takes a line of the ledger for prepaid expenses, and returns a list with the line to show instead. `rows`: all lines of the ledger.
 */
export async function prepaidWording(db: Database, rows: readonly PartyLine[]): Promise<Wording> {
  const expenses = await byId(
    db,
    'exp_mas',
    rows.map(({ exp_id }) => exp_id),
  )
  const expenseOf = ({ exp_id }: PartyLine) => expenses.get(Number(exp_id))
  const advanceOf = (row: PartyLine) => Number(row.adv_id ?? expenseOf(row)?.adv_id) || 0
  const advances = await byId(db, 'adv_pay', rows.map(advanceOf))
  const accounts = await byId(
    db,
    'per_mas',
    [...expenses.values()].map(({ per_sub_id }) => per_sub_id),
  )
  return row => {
    const advance = advances.get(advanceOf(row))
    if (!advance) return [row]
    const { adv_name, adv_no } = advance
    const expense = expenseOf(row)
    return [
      expense
        ? { ...row, particulars: `By ${adv_name || accounts.get(Number(expense.per_sub_id))?.p_name || ''}`, details: '', ref: adv_no }
        : { ...row, particulars: 'To Prepaid', details: adv_name ?? '' },
    ]
  }
}

interface PrepaidRow {
  per_id?: number
  p_name: string
  per_amt: number
  is_prepaid?: unknown
}
/**
 * Returns the rows of a statement with prepaid expenses divided by name: one ledger has all that was paid to a payee, such as rent and insurance. `to`: the day
 * of the rows' balances.
 */
export async function prepaidByName<Row extends PrepaidRow>(db: Database, rows: readonly Row[], to: Day): Promise<Row[]> {
  if (!rows.some(({ is_prepaid }) => is_prepaid)) return [...rows]
  const parts = await db.query<{ id: number; name: string; amount: number }>(
    `SELECT p.ledger_id AS id, COALESCE(a.adv_name, '') AS name, SUM(p.amount) AS amount FROM ${besideHeads} p
     LEFT JOIN exp_mas e ON p.kind = 'expense' AND e.id = p.doc JOIN adv_pay a ON a.id = COALESCE(e.adv_id, p.doc)
     WHERE p.ledger = 'prepaid' AND p.day <= ? GROUP BY p.ledger_id, COALESCE(a.adv_name, '') ORDER BY MIN(a.id)`,
    to,
  )
  return rows.flatMap(row => {
    const [first, ...others] = row.is_prepaid ? parts.filter(({ id }) => id === row.per_id) : []
    if (!first) return row
    const named = (name: string, amount: number) => ({ ...row, p_name: `Prepaid\n   ${name}`, per_amt: roundMoney(amount) })
    return [named(first.name, row.per_amt - sumOf(others.map(({ amount }) => amount))), ...others.map(({ name, amount }) => named(name, amount))]
  })
}

/**
 * Returns a function that takes the name of a type of loan, and returns its lenders who are investors, with what each is owed at the end of the day `to`. Only
 * other programs save loans of investors.
 */
export async function lendersOf(db: Database, to: Day) {
  const before = addDays(to, 1)
  const rows = await db.query<{ type: string; lender: string; amount: number }>(
    `SELECT t.invest_type_name AS type, MIN(TRIM(m.investor_name)) AS lender, SUM(${invested('m')} - COALESCE(w.repaid, 0)) AS amount
     FROM invest_mas m JOIN invest_type_mas t ON t.id = m.invest_type LEFT JOIN (
       SELECT invest_own_id, SUM(amt - interest) AS repaid FROM withdrawal_mas WHERE del_flag = 0 AND withdraw_date < ? GROUP BY invest_own_id
     ) w ON w.invest_own_id = m.id
     WHERE m.invest_type <> ${CAPITAL} AND m.investor_id > 0 AND m.del_flag = 0 AND m.invest_date < ? AND TRIM(m.investor_name) <> ''
     GROUP BY t.invest_type_name, LOWER(TRIM(m.investor_name)) ORDER BY MIN(m.id)`,
    before,
    before,
  )
  return (type: string) => rows.filter(row => row.type === type && roundMoney(row.amount) !== 0)
}
