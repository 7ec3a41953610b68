// Finds the saved document before or after another one, by id or by day.
import type { Day } from '../../toolkit/rules/calendar.ts'
export type Kind = 'sale' | 'purchase' | 'fee'

export interface Step {
  /** The open document; null on a new one. */
  invoiceId: number | null
  direction: 'prev' | 'next'
  order?: 'date'
  /** The day that the user has picked on a new document: "2026-11-10". */
  baseDate?: Day
}

export interface Listed {
  id: number
  inv_date?: Day | null
  del_flag?: number
}

/**
 * Returns the saved document before or after the open one, or null. Skips cancelled documents. `order`: "date" goes by day, otherwise by id. `baseDate`: when
 * no document is open, the search by day begins here.
 */
export function adjacent<Row extends Listed>(rows: readonly Row[], { invoiceId, direction, order, baseDate = '' }: Step): Row | null {
  const there = rows.filter(({ del_flag }) => !Number(del_flag)).toSorted((a, b) => a.id - b.id)
  const isNext = direction === 'next'
  const of = (row: Listed) => row.inv_date?.slice(0, 10) ?? ''
  if (order !== 'date' || !there.some(of)) {
    const now = invoiceId ?? (isNext ? Number.POSITIVE_INFINITY : 0)
    return (isNext ? there.find(({ id }) => id > now) : there.findLast(({ id }) => now === 0 || id < now)) ?? null
  }
  const byDay = there.toSorted((a, b) => of(a).localeCompare(of(b)))
  if (invoiceId) {
    const place = byDay.findIndex(({ id }) => id === invoiceId)
    return place < 0 ? null : (byDay[place + (isNext ? 1 : -1)] ?? null)
  }
  if (!baseDate) return null
  return (isNext ? byDay.find(row => of(row) > baseDate) : byDay.findLast(row => of(row) <= baseDate)) ?? null
}
