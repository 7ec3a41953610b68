// The wages of an employee on a day: gross, deductions and net.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'

/** Wages as they are saved. */
export interface WageRow {
  emp_id: number
  gross: number
  pf: number
  esi: number
  /** The part of an advance that is paid back. */
  rfd: number
  lwf: number
  /** Professional tax. */
  pf2: number
  net: number
}
/** Wages as they are stored, with other names for some amounts. */
export interface StoredWages {
  id?: number
  date?: Day
  emp_id: number
  gross_salary: number
  pf: number
  esi: number
  rfd: number
  lwf: number
  other_pf: number
  net_wages: number
}

export const deductions = ['pf', 'esi', 'rfd', 'lwf', 'pf2'] as const
export const entered = ['gross', ...deductions] as const
export type Entered = (typeof entered)[number]
export type Amounts = Omit<WageRow, 'emp_id'>
const all = [...entered, 'net'] as const

/** Returns the sum of all deductions of a wage, such as PF and ESI. */
export const deducted = (row: Pick<WageRow, (typeof deductions)[number]>) => roundMoney(deductions.reduce((sum, part) => sum + row[part], 0))
/** Returns the gross less all deductions. Below 0 when more is kept back than was earned. */
export const netOf = (row: Omit<Amounts, 'net'>) => roundMoney(row.gross - deducted(row))

/** Returns stored wages under the names that pages use. Missing amounts become 0. */
export function fromStored(stored: StoredWages): WageRow {
  const amount = (value: unknown) => Number(value) || 0
  const { emp_id, gross_salary, pf, esi, rfd, lwf, other_pf, net_wages } = stored
  return {
    emp_id,
    gross: amount(gross_salary),
    pf: amount(pf),
    esi: amount(esi),
    rfd: amount(rfd),
    lwf: amount(lwf),
    pf2: amount(other_pf),
    net: amount(net_wages),
  }
}

/** Returns the sum of all rows for each amount: gross, each deduction, and net. */
export const totalsOf = (rows: readonly Amounts[]) =>
  Object.fromEntries(all.map(part => [part, roundMoney(rows.reduce((sum, row) => sum + row[part], 0))])) as unknown as Amounts

/** Returns all wages of a day as they are after a save: the `saved` ones, and the `stored` ones of all other employees. */
export function wagesAfterSave(stored: readonly WageRow[], saved: readonly WageRow[]) {
  const own = new Set(saved.map(({ emp_id }) => emp_id))
  return [...stored.filter(({ emp_id }) => !own.has(emp_id)), ...saved]
}

/** Returns a text to compare two lists of wages by. It is the same for the same wages in any order. */
export const textOf = (rows: readonly WageRow[]) =>
  JSON.stringify(rows.map(row => [row.emp_id, ...all.map(part => roundMoney(row[part]))]).sort(([one = 0], [other = 0]) => one - other))

/**
 * Returns the employees who have already been paid more than their new wages. Each has the new `row`, and what is now `owed` and `paid`. `stored`: the day's
 * wages so far. `due`: what each employee was to get by the stored wages (`total`), and has got (`paid`).
 */
export const overpaid = <Row extends WageRow>(
  rows: readonly Row[],
  stored: readonly WageRow[],
  due: readonly { emp_id: number; total: number; paid: number }[],
) =>
  rows.flatMap(row => {
    const before = stored.find(({ emp_id }) => emp_id === row.emp_id)
    const now = due.find(({ emp_id }) => emp_id === row.emp_id)
    if (!before || !now || row.net >= before.net) return []
    const owed = roundMoney(now.total - before.net + row.net)
    const { paid } = now
    return paid > 0 && paid > owed ? [{ row, owed, paid }] : []
  })
