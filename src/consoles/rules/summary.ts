// What a tile of the owner's console says of a company: four balances and the result of the year.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { money, shortAmount } from '../../toolkit/rules/inr.ts'

export interface Summary {
  cash?: number | null
  bank?: number | null
  /** What customers owe. */
  amount_pending?: number | null
  /** What the company owes: for expenses (`outstanding`) and to its suppliers. */
  pay_pending?: number | null
  outstanding?: number | null
  creditors?: number | null
  /** Below 0: a loss. */
  profit?: number | null
  fy_from?: Day
  fy_to?: Day
  has_fy?: boolean
}

/** A company's figures: undefined until they are read, 'failed' when they can't be. */
export type Known = Summary | 'failed' | undefined

export interface Cell {
  label: string
  /** Missing until the figure is read. */
  text?: string
  help: string
  below?: string
}

const isThere = (value: unknown): value is number => value !== null && value !== undefined && Number.isFinite(Number(value))
const short = (value: unknown) => (isThere(value) ? `₹ ${shortAmount(value)}` : '₹ —')
const full = (value: unknown) => (isThere(value) ? `₹ ${money(value)}` : 'not available')

const balances = { cash: 'Cash', bank: 'Bank', amount_pending: 'Amount Pending', pay_pending: 'Payment Pending' } as const

/** Returns the four balances on a company's tile, each with its label and text. The texts are missing until the figures are read. */
export function cellsOf(known: Known): Cell[] {
  return Object.entries(balances).map(([field, label]) => {
    if (!known) return { label, help: label }
    const record = known === 'failed' ? {} : known
    const value = record[field as keyof typeof balances]
    const cell = { label, text: short(value), help: `${label}: ${full(value)}` }
    if (field !== 'pay_pending') return cell
    const { outstanding, creditors } = record
    const below = isThere(outstanding) || isThere(creditors) ? `Out ${short(outstanding)} · Cred ${short(creditors)}` : ''
    return { ...cell, help: `${cell.help}\nOutstanding: ${full(outstanding)}\nCreditors: ${full(creditors)}`, below }
  })
}

const yearIn = (day = '') => `${day.slice(0, 4)}`

/** The line below the balances: the year's profit or loss. `isLoss` colours it, and is missing where there is no figure. */
export function resultOf(known: Known): Cell & { isLoss?: boolean; year?: string } {
  if (!known) return { label: 'Net Profit', help: 'Profit' }
  const { profit, fy_from, fy_to, has_fy } = known === 'failed' ? ({} as Summary) : known
  const year = fy_from && fy_to ? `${yearIn(fy_from)}-${yearIn(fy_to).slice(2)}` : undefined
  if (!isThere(profit) || (profit === 0 && has_fy === false))
    return { label: 'Net Profit', text: '₹ —', help: has_fy === false ? 'No active financial year' : 'Profit: not available', year }
  const isLoss = profit < 0
  const label = isLoss ? 'Net Loss' : 'Net Profit'
  const amount = Math.abs(profit)
  return { label, text: short(amount), help: `${label}${year ? ` (${fy_from} → ${fy_to})` : ''}: ${full(amount)}`, isLoss, year }
}
