// The saved returns as their list shows them: one row for each, however many bills it is against.
import { type Day, dayWritten, today } from '../../toolkit/rules/calendar.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { nameMatch } from '../../toolkit/rules/names.ts'
import type { ReturnRow } from '../operations.ts'

export interface ReturnFilter {
  fromDate: Day
  toDate: Day
  party: string
  /** The number of a bill, or a part of it. */
  search: string
}

export interface ListedReturn extends Omit<ReturnRow, 'inv_id'> {
  /** The ids of the bills, joined by commas. */
  against: string
  /** The ids of the return's headers, one for each bill. */
  ids: number[]
}

/** Returns the day of a return. Most servers send it as "2026-12-24", some with the time, few in words. Empty when `sent` is no date. */
function dayOf(sent: string): Day {
  if (/^\d{4}-\d\d-\d\d/.test(sent)) return dayWritten(sent)
  const time = Date.parse(sent)
  return time ? today(new Date(time)) : ''
}

const amounts = ['tot_amt', 'tot_cgst', 'tot_sgst', 'grand_tot_amt'] as const

/**
 * Returns the returns that fit the filter, the newest first, one row for each however many bills it is against. If only some of these bills fit, the row has
 * only what came back of them.
 */
export function listedReturns(rows: readonly ReturnRow[], { fromDate, toDate, party, search }: ReturnFilter): ListedReturn[] {
  const number = search.trim().toLowerCase()
  const shown = rows.filter(({ salesrt_date, cus_name, inv_num }) => {
    const day = dayOf(salesrt_date)
    const isInside = !day || ((!fromDate || day >= fromDate) && (!toDate || day <= toDate))
    return isInside && nameMatch(cus_name, party.trim()) && inv_num.toLowerCase().includes(number)
  })
  const newest = shown.toSorted((one, other) => (Date.parse(other.salesrt_date) || 0) - (Date.parse(one.salesrt_date) || 0))
  return [...groupsOf(newest, ({ id, group_id }) => (group_id ? `group ${group_id}` : id)).values()].map(own => ({
    ...own[0],
    salesrt_date: dayOf(own[0].salesrt_date),
    ...Object.fromEntries(amounts.map(amount => [amount, roundMoney(own.reduce((sum, row) => sum + row[amount], 0))])),
    against: own.map(({ inv_id }) => inv_id).join(','),
    inv_num: own.flatMap(({ inv_num }) => inv_num || []).join(', '),
    ids: own.map(({ id }) => id),
  }))
}
