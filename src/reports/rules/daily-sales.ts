// The sales of each user by product: a row for each user and product, a column for each day.
import type { ReportDocument } from '../../print/rules/report-document.ts'
import { addDays, type Day, dateTimeText, isDay, months, weekday, weekdays } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, roundMoney, roundQuantity } from '../../toolkit/rules/inr.ts'
import type { DailySalesFor, DailySalesRow } from '../operations.ts'

/** The sales of one product by one user. `days` has the quantity sold on each day. */
export interface StaffSales {
  key: string
  staff: string
  product: string
  days: ReadonlyMap<Day, number>
  qty: number
  value: number
}

const sum = (rows: readonly DailySalesRow[], figure: (row: DailySalesRow) => number) => rows.reduce((total, row) => total + figure(row), 0)
const sumQuantity = (rows: readonly DailySalesRow[]) => roundQuantity(sum(rows, ({ qty, free_qty }) => (qty || 0) + (free_qty || 0)))

/** Returns a row for each user and product, with the quantity sold on each day, and the totals. Two users with the same name have rows of their own. */
export function staffSales(rows: readonly DailySalesRow[]): StaffSales[] {
  const byName = new Intl.Collator().compare
  return [...groupsOf(rows, ({ created_usr, prod_id }) => `${created_usr ?? ''}:${prod_id}`)]
    .map(([key, own]) => ({
      key,
      staff: own[0]!.staff_name?.trim() || '(Unknown Staff)',
      product: own[0]!.prod_name || `Product #${own[0]!.prod_id}`,
      days: new Map([...groupsOf(own, ({ inv_date }) => inv_date)].map(([day, sold]) => [day, sumQuantity(sold)])),
      qty: sumQuantity(own),
      value: roundMoney(sum(own, ({ sale_value }) => sale_value || 0)),
    }))
    .sort((one, other) => byName(one.staff, other.staff) || byName(one.product, other.product))
}

type Range = Pick<DailySalesFor, 'fromDate' | 'toDate'>

const shortDay = (day: Day) => `${day.slice(8)}-${months[Number(day.slice(5, 7)) - 1]}`
const dayHead = (day: Day) => `${shortDay(day)} (${weekdays[weekday(day)]})`
/** "Staff-wise (01-Sep – 30-Sep 2026)" */
export const rangeTitle = ({ fromDate, toDate }: Range) => `Staff-wise (${shortDay(fromDate)} – ${shortDay(toDate)} ${toDate.slice(0, 4)})`

/** Returns every day from `fromDate` to `toDate`, both included. Empty while a date is missing. */
export function daysOf({ fromDate, toDate }: Range) {
  const days: Day[] = []
  if (isDay(fromDate) && isDay(toDate)) for (let day = fromDate; day <= toDate; day = addDays(day, 1)) days.push(day)
  return days
}

/** 2 → "2", 2.5 → "2.50" */
export const quantity = (qty: number) => (Number.isInteger(qty) ? String(qty) : qty.toFixed(2))

const counted = (name: string, head: string, value: (row: StaffSales) => number): Column<StaffSales> => ({
  name,
  head,
  kind: 'count',
  value,
  show: row => (value(row) === 0 ? html`<span class="muted">0</span>` : quantity(value(row))),
})

/** Returns the list's columns: user, product, a column for each day of the range, and the totals. */
export const dailyColumns = (range: Range): Column<StaffSales>[] => [
  { name: 'staff', head: 'Billed By (Staff)' },
  { name: 'product', head: 'Product Name' },
  ...daysOf(range).map(day => counted(day, dayHead(day), ({ days }) => days.get(day) ?? 0)),
  counted('qty', 'Total Qty Sold', ({ qty }) => qty),
  { name: 'value', head: 'Total Sale Value (₹)', kind: 'amount', show: ({ value }) => money(value) },
]

/** Returns the sales of each user as a `document` for Excel or, with `onPaper`, for paper, and its file's `name`. */
export function dailyDocument(rows: readonly StaffSales[], range: Range, now: Date, onPaper: boolean): { document: ReportDocument; name: string } {
  const columns = dailyColumns(range)
  function figure(value: number, kind: Column<StaffSales>['kind']) {
    if (kind === 'amount') return { text: value, format: 'lakhs' as const }
    if (onPaper) return quantity(value)
    return Number.isInteger(value) ? { text: value, format: 'count' as const } : value
  }
  return {
    name: `Daily_Sales_Report_${range.fromDate}_to_${range.toDate}`,
    document: {
      title: 'Daily Sales Report',
      darkHead: true,
      below: [`${rangeTitle(range)} | Generated On: ${dateTimeText(now)}`],
      columns: columns.map(({ head, kind }) => ({ head, align: kind ? 'center' : 'left' })),
      rows:
        rows.length === 0
          ? [{ cells: [{ text: 'No sales in this range', span: columns.length }] }]
          : rows.map(row => ({
              cells: columns.map(({ name, kind, value }) => (kind ? figure(Number(value?.(row) ?? row.value), kind) : row[name as 'staff' | 'product'])),
            })),
    },
  }
}
