// The advances of each party: what was given, used and is still open, summed from the raw movements.
import type { ReportDocument } from '../../print/rules/report-document.ts'
import type { TableRow } from '../../print/rules/table-row.ts'
import { type Day, formatDisplayDate, indiaDay } from '../../toolkit/rules/calendar.ts'
import { exactSum } from '../../toolkit/rules/inr.ts'
import { Line } from '../../toolkit/rules/list-lines.ts'
import type { AdvanceDayRow, AdvanceReportFor, AdvanceReportRow } from '../operations.ts'

export const ADV_CATEGORY = { DEBTOR: 0, SUPPLIER: 1, EXPENSE: 2, EMPLOYEE: 3 } as const
const { DEBTOR, SUPPLIER, EXPENSE, EMPLOYEE } = ADV_CATEGORY

export const CATEGORY_LABELS = ['🧑‍💼 Debtors (Advance Received)', '🚚 Suppliers (Advance Given)', '🧾 Expense / Prepaid', '👷 Employees (Advance Given)']
/** Returns the name of a category of advances; "Other" for an unknown number. */
export const categoryLabel = (category: number) => CATEGORY_LABELS[category] ?? 'Other'

interface Given {
  per_sub_id: number
  adv_stat: number
  party_id: number
  in_cash: number
  in_bank: number
  /** A day or an instant. */
  entry_date: string | null
  adv_date: string | null
}
interface Used {
  party_id: number
  adv_stat?: number
  tx_date: string | null
  amount: number | string | null
}
interface Party {
  id: number
  name: string
  cus_cat?: number | null
}
export interface AdvanceMovements {
  parties: { debtors: Party[]; suppliers: Party[]; expenseAccounts: Party[]; employees: Party[] }
  given: Given[]
  openingMigrated: { per_sub_id: number; adv_stat: number; party_id: number; adv_amt: number }[]
  used: { usedSales: Used[]; usedExpense: Used[]; usedPurchase: Used[]; usedPayroll: Used[] }
}

const figure = (amount: unknown) => Number(amount) || 0
const advKey = (category: number, party: unknown) => `${category} ${party}`
/** Returns the day of a movement in India; empty when it has none. */
const dayOf = (text: string | null | undefined) => indiaDay(text) ?? ''

const classifyGivenRow = ({ per_sub_id, adv_stat }: Pick<Given, 'per_sub_id' | 'adv_stat'>) =>
  ({ 13: DEBTOR, 12: [SUPPLIER, EXPENSE][adv_stat], 32: EMPLOYEE })[per_sub_id]
const givenDay = (category: number, { adv_date, entry_date }: Pick<Given, 'adv_date' | 'entry_date'>) => dayOf(category === EXPENSE ? adv_date : entry_date)

interface Move {
  day: Day
  given: number
  used: number
}

/**
 * Returns a row for each party that fits the choices, with the advances given, used and still open. The opening amount has everything from before `from`.
 * Parties without advances have a row of zeros.
 */
export function advanceReport(
  { parties, given, openingMigrated, used }: AdvanceMovements,
  { from, to, category, party_id }: AdvanceReportFor,
): AdvanceReportRow[] {
  const moves = new Map<string, Move[]>()
  const add = (key: string, move: Move) => void (moves.get(key)?.push(move) ?? moves.set(key, [move]))
  for (const row of given) {
    const kind = classifyGivenRow(row)
    const amount = figure(row.in_cash) + figure(row.in_bank)
    if (kind !== undefined && amount) add(advKey(kind, row.party_id), { day: givenDay(kind, row), given: amount, used: 0 })
  }
  const take = (rows: Used[], kindOf: (row: Used) => number) => {
    for (const row of rows) if (row.amount) add(advKey(kindOf(row), row.party_id), { day: dayOf(row.tx_date), given: 0, used: figure(row.amount) })
  }
  take(used.usedSales, () => DEBTOR)
  take(used.usedExpense, ({ adv_stat }) => (adv_stat === 1 ? EXPENSE : SUPPLIER))
  take(used.usedPurchase, () => SUPPLIER)
  take(used.usedPayroll, () => EMPLOYEE)

  const openings = new Map<string, number>()
  for (const row of openingMigrated) {
    const kind = classifyGivenRow(row)
    if (kind !== DEBTOR && kind !== SUPPLIER) continue
    const key = advKey(kind, row.party_id)
    openings.set(key, (openings.get(key) ?? 0) + figure(row.adv_amt))
  }

  const listed = [parties.debtors, parties.suppliers, parties.expenseAccounts, parties.employees].flatMap((list, kind) =>
    list.map(party => ({ ...party, kind })),
  )
  return listed.flatMap(({ id, name, cus_cat, kind }) => {
    const key = advKey(kind, id)
    const own = moves.get(key) ?? []
    const isOthers = kind <= SUPPLIER && cus_cat !== null && cus_cat !== undefined && cus_cat !== kind
    const isWanted = ['', String(kind)].includes(String(category ?? '')) && String(party_id ?? id) === String(id)
    if (!isWanted || (isOthers && own.length === 0 && !openings.has(key))) return []
    const row = { party_id: id, name, category: kind, opening_amt: openings.get(key) ?? 0, given_amt: 0, used_amt: 0, closing_amt: 0 }
    for (const { day, given, used } of own) {
      if (from && day && day < from) row.opening_amt += given - used
      else if (!to || !day || day <= to) {
        row.given_amt += given
        row.used_amt += used
      }
    }
    row.closing_amt = row.opening_amt + row.given_amt - row.used_amt
    for (const name of amounts) row[name] = exactSum(row[name]) // what is used up to the paisa is no longer open
    return row
  })
}

export interface PartyMovements {
  given: Given[]
  used: Used[]
  openingMigratedAmt?: number
}

/**
 * Returns a row for each day on which a party was given or has used an advance. A row has the open amount before and after. The first row begins with the
 * opening amount entered for the party. Advances from before `from` don't count here. `category`: as in `ADV_CATEGORY`.
 */
export function advanceDays(
  { given, used, openingMigratedAmt }: PartyMovements,
  { category, from, to }: { category: number; from: string; to: string },
): AdvanceDayRow[] {
  const days = new Map<string, { inward: number; outward: number }>()
  const add = (day: string, inward: number, outward: number) => {
    if (!day || (from && day < from) || (to && day > to)) return
    const sum = days.get(day) ?? { inward: 0, outward: 0 }
    days.set(day, { inward: sum.inward + inward, outward: sum.outward + outward })
  }
  for (const row of given) add(givenDay(category, row), figure(row.in_cash) + figure(row.in_bank), 0)
  for (const { tx_date, amount } of used) add(dayOf(tx_date), 0, figure(amount))
  let balance = figure(openingMigratedAmt)
  return [...days]
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([date, { inward, outward }]) => {
      const opening = balance
      balance = exactSum(balance + inward - outward)
      return { date, opening, inward: exactSum(inward), outward: exactSum(outward), closing: balance }
    })
}

// ---- how they are shown

/** Rounds to whole rupees, halves upward. */
export const wholeRupees = (amount: number) => String(Math.round(amount) + 0)

/** Returns the rows sorted by category, with a heading above each category. */
export const underCategories = (rows: readonly AdvanceReportRow[]) =>
  rows
    .toSorted((one, other) => one.category - other.category)
    .flatMap((row, at, all) => (row.category === all[at - 1]?.category ? [row] : [new Line<AdvanceReportRow>('head', categoryLabel(row.category)), row]))

const amounts = ['opening_amt', 'given_amt', 'used_amt', 'closing_amt'] as const
const right = { align: 'right' } as const

/** Returns the report of advances as a document for paper, in whole rupees. */
export function advanceDocument(rows: readonly AdvanceReportRow[], { from, to }: Pick<AdvanceReportFor, 'from' | 'to'>): ReportDocument {
  const sums = amounts.map(name => rows.reduce((sum, row) => sum + Math.round(row[name]), 0))
  const lines = rows.flatMap((row, at): TableRow[] => [
    ...(row.category === rows[at - 1]?.category ? [] : [{ kind: 'group' as const, cells: [{ text: categoryLabel(row.category), span: 6 }] }]),
    { cells: [String(at + 1), row.name, ...amounts.map(name => wholeRupees(row[name]))] },
  ])
  return {
    title: 'Advance Pending Report',
    below: [from || to ? `From: ${from || 'Beginning'} To: ${to || 'Today'}` : 'Period: All'],
    columns: [
      { head: '#' },
      { head: 'Party' },
      { head: 'Opening', ...right },
      { head: 'Given', ...right },
      { head: 'Used', ...right },
      { head: 'Pending', ...right },
    ],
    rows: [...lines, { kind: 'total', cells: [{ text: 'TOTAL', span: 2 }, ...sums.map(wholeRupees)] }],
  }
}

export const dayHeads = ['Date', 'Opening', 'Given', 'Used', 'Pending']
/** Returns the cells for a day of a party's advances, in the order of `dayHeads`. */
export const dayCells = ({ date, opening, inward, outward, closing }: AdvanceDayRow) => [formatDisplayDate(date), opening, inward, outward, closing]
