// The sums of a period on Home: what came in, what went out, and what was left, day by day or month by month.
import { type Day, months, shownDay } from '../../toolkit/rules/calendar.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'
import type { Balances, DayRow, View } from '../operations.ts'
import type { Panel } from './tiles.ts'

export interface Sum {
  cnt: number
  amt: number
  in: number
  out: number
}
const nothing: Sum = { cnt: 0, amt: 0, in: 0, out: 0 }

export interface Line {
  key: string
  panel: Panel
  label: string
  total: Sum
  /** By day or month. */
  by: Map<string, Sum>
}

export const balanceKeys = ['cash', 'bank', 'pl', 'stock'] as const
export const isBalance = (key: string) => (balanceKeys as readonly string[]).includes(key)
const bucket = (key: string, view: View) => (view === 'month' ? key.slice(0, 7) : key)
/** "2026-12" reads "Dec 2026". */
export const shownBucket = (key: string) => (key.length === 7 ? `${months[Number(key.slice(5)) - 1]} ${key.slice(0, 4)}` : shownDay(key))

function summed(rows: Sum[]): Sum {
  const sum = { ...nothing }
  for (const row of rows) {
    sum.cnt += row.cnt || 0
    sum.amt += row.amt || 0
    sum.in += row.in || 0
    sum.out += row.out || 0
  }
  return { cnt: sum.cnt, amt: toPaise(sum.amt), in: toPaise(sum.in), out: toPaise(sum.out) }
}

/** The rows of a line. The stock is looked up for a day, not added. */
function rowsOf(key: string, flows: Record<string, DayRow[]>, balances: Balances | undefined): (Sum & { d: string })[] {
  if (!isBalance(key)) return flows[key] ?? []
  if (key === 'cash' || key === 'bank') return balances?.[key].rows ?? []
  return key === 'pl' ? (balances?.pl.rows ?? []).flatMap(({ k, amt }) => (amt === 0 ? [] : { ...nothing, d: k, amt })) : []
}

export function sumsOf(tiles: [key: string, panel: Panel, label: string][], view: View, flows: Record<string, DayRow[]>, balances?: Balances) {
  const lines = tiles.map(([key, panel, label]): Line => {
    const rows = rowsOf(key, flows, balances)
    const parts = new Map<string, Sum[]>()
    for (const row of rows) {
      const part = parts.get(bucket(row.d, view))
      part ? part.push(row) : parts.set(bucket(row.d, view), [row])
    }
    return { key, panel, label, total: summed(rows), by: new Map([...parts].map(([name, part]) => [name, summed(part)])) }
  })
  const isEmpty = ({ key, total }: Line) =>
    key !== 'stock' && key !== 'pl' && !((key === 'cash' || key === 'bank') && !balances) && !Object.values(total).some(amount => amount !== 0)
  return {
    lines,
    /** Those with something to show have a column. */
    columns: lines.filter(line => !isEmpty(line)),
    empty: lines.filter(isEmpty),
    /** Newest first. */
    buckets: [...new Set(lines.flatMap(({ by }) => [...by.keys()]))].sort().reverse(),
  }
}

/** What a panel comes to. Suspense is in the expenses already. */
export const panelSum = (lines: Line[], panel: Panel) =>
  toPaise(lines.reduce((sum, line) => sum + (line.panel === panel && line.key !== 'suspense' ? line.total.amt : 0), 0))

/** "This month · 01 Dec 2026 to 23 Dec 2026" */
export function periodText(label: string, from: Day, to: Day) {
  if (!from) return 'All dates'
  return `${label && `${label} · `}${from === to ? shownDay(from) : `${shownDay(from)} to ${shownDay(to)}`}`
}
