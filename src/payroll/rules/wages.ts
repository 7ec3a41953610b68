// The wages of an employee on a day: what is earned, what is kept back, and what is left to pay.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'

/** As they are saved. */
export interface WageRow {
  emp_id: number
  gross: number
  pf: number
  esi: number
  /** Recovered from an advance. */
  rfd: number
  lwf: number
  /** Professional tax. */
  pf2: number
  net: number
}
/** As they are stored: some go by other names there. */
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

export const deducted = (row: Pick<WageRow, (typeof deductions)[number]>) => toPaise(deductions.reduce((sum, part) => sum + row[part], 0))
/** It may be below 0: more is kept back than was earned. */
export const netOf = (row: Omit<Amounts, 'net'>) => toPaise(row.gross - deducted(row))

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

export const totalsOf = (rows: readonly Amounts[]) =>
  Object.fromEntries(all.map(part => [part, toPaise(rows.reduce((sum, row) => sum + row[part], 0))])) as unknown as Amounts

/** What stands there once these are saved: the wages of others stay. */
export function afterwards(stored: readonly WageRow[], saved: readonly WageRow[]) {
  const own = new Set(saved.map(({ emp_id }) => emp_id))
  return [...stored.filter(({ emp_id }) => !own.has(emp_id)), ...saved]
}

/** Two days with the same wages have the same text. */
export const textOf = (rows: readonly WageRow[]) =>
  JSON.stringify(rows.map(row => [row.emp_id, ...all.map(part => toPaise(row[part]))]).sort(([one = 0], [other = 0]) => one - other))

/** Who has been paid more of a day than these wages would leave. `due`: as the day stands before they are saved. */
export const paidBeyond = <Row extends WageRow>(
  rows: readonly Row[],
  stored: readonly WageRow[],
  due: readonly { emp_id: number; total: number; paid: number }[],
) =>
  rows.flatMap(row => {
    const before = stored.find(({ emp_id }) => emp_id === row.emp_id)
    const now = due.find(({ emp_id }) => emp_id === row.emp_id)
    if (!before || !now || row.net >= before.net) return []
    const owed = toPaise(now.total - before.net + row.net)
    const { paid } = now
    return paid > 0 && paid > owed ? [{ row, owed, paid }] : []
  })
