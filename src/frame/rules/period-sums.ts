// Sums up a period for Home: money in, money out and balances, by day or month.
import { type Day, months, shownDay } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { Balances, DayRow, View } from '../operations.ts'
import type { Panel } from './tiles.ts'

/** A number of entries, their amount, and the money that came in and went out. */
export interface Sum {
  cnt: number
  amt: number
  in: number
  out: number
}
const nothing: Sum = { cnt: 0, amt: 0, in: 0, out: 0 }

/** The sums of one tile. */
export interface Line {
  key: string
  panel: Panel
  label: string
  total: Sum
  /** The sums by day ("2026-12-23") or month ("2026-12"). */
  by: Map<string, Sum>
}

export const balanceKeys = ['cash', 'bank', 'pl', 'stock'] as const
/** True for tiles that show a balance, not entries. */
export const isBalance = (key: string) => (balanceKeys as readonly string[]).includes(key)
const bucket = (key: string, view: View) => (view === 'month' ? key.slice(0, 7) : key)
/** Returns "Dec 2026" for the month "2026-12", and the written date for a day. */
export const shownBucket = (key: string) => (key.length === 7 ? `${months[Number(key.slice(5)) - 1]} ${key.slice(0, 4)}` : shownDay(key))

function summed(rows: Sum[]): Sum {
  const sum = { ...nothing }
  for (const row of rows) {
    sum.cnt += row.cnt || 0
    sum.amt += row.amt || 0
    sum.in += row.in || 0
    sum.out += row.out || 0
  }
  return { cnt: sum.cnt, amt: roundMoney(sum.amt), in: roundMoney(sum.in), out: roundMoney(sum.out) }
}

/** Returns the rows that a tile's sums are made of. Days without profit or loss are left out. The stock has no rows: it is looked up for a day, not added up. */
function rowsOf(key: string, view: View, flows: Record<string, DayRow[]>, balances: Balances | undefined): (Sum & { d: string })[] {
  if (!isBalance(key)) return flows[key] ?? []
  if (key === 'cash' || key === 'bank') return balances?.[key].rows ?? []
  return key === 'pl' ? (balances?.pl.rows ?? []).flatMap(({ k, amt }) => (amt === 0 && view === 'day' ? [] : { ...nothing, d: k, amt })) : []
}

/**
 * Returns the sums of Home's tiles (`lines`), in total and by day or month. `columns`: the tiles with something to show. `flows`: the entries of each tile, by
 * the tile's key. `balances`: undefined until they are loaded.
 */
export function sumsOf(tiles: [key: string, panel: Panel, label: string][], view: View, flows: Record<string, DayRow[]>, balances?: Balances) {
  const lines = tiles.map(([key, panel, label]): Line => {
    const rows = rowsOf(key, view, flows, balances)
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
    /** The tiles that have something to show. */
    columns: lines.filter(line => !isEmpty(line)),
    /** The other tiles. */
    empty: lines.filter(isEmpty),
    /** The days or months that have entries, newest first. */
    buckets: [...new Set(lines.flatMap(({ by }) => [...by.keys()]))].sort().reverse(),
  }
}

/** Returns the total of all tiles in a panel. Suspense isn't added: the expenses contain it. */
export const panelSum = (lines: Line[], panel: Panel) =>
  roundMoney(lines.reduce((sum, line) => sum + (line.panel === panel && line.key !== 'suspense' ? line.total.amt : 0), 0))

/** "This month · 01 Dec 2026 to 23 Dec 2026"; "All dates" when `from` is empty. */
export function periodText(label: string, from: Day, to: Day) {
  if (!from) return 'All dates'
  return `${label && `${label} · `}${from === to ? shownDay(from) : `${shownDay(from)} to ${shownDay(to)}`}`
}
