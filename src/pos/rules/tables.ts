// A restaurant's tables, counters and rooms. Each is in an area, which can have an extra price per item.
import { sameName } from '../../toolkit/rules/name-master.ts'

export const kinds = { table: 'Table', counter: 'Counter', room: 'Room' } as const
export type TableKind = keyof typeof kinds

export interface DiningTable {
  id: number
  table_name: string
  /** The name of its area. Tables don't store the area's id. */
  area: string
  seats: number
  kind: TableKind
  /** The table's place in its area, from 1. */
  sort_order: number
  /** 1: the table is in use. */
  stat: number
}

export interface DiningArea {
  id: number
  area_name: string
  /** The extra price per item, in rupees. Older records have it in `price_pct`, also in rupees. */
  price_amt: number | null
  price_pct?: number | null
  tables: number
}

export interface DineInSettings {
  /** False: the counter doesn't show tables. Null counts as yes. */
  dine_in_enabled: boolean | null
  /** Several parties can share a table, each with its own bill. */
  multi_party: boolean
  /** `manager`: the user may change tables, areas and these switches. Null when the server doesn't say. */
  role: { manager: boolean } | null
}

export const firstArea = 'Main Hall'
/** The extra price per item in an area. */
export const extraOf = ({ price_amt, price_pct }: Partial<Pick<DiningArea, 'price_amt' | 'price_pct'>>) => price_amt ?? price_pct ?? 0
/** "+₹10", "+₹12.5" */
export const extraText = (extra: number) => `+₹${Number(extra.toFixed(2))}`
export const highestExtra = 9999.99

/** Returns the area with this name, whatever its capitals; undefined when there is none. */
export const areaOf = <Area extends Pick<DiningArea, 'area_name'>>(areas: readonly Area[], name: string) =>
  areas.find(({ area_name }) => sameName(area_name, name))

export const mostSeats = 99
/** The number of seats for a typed text, from 1 to 99: "4.7" → 4, "" → 1. */
export const seatsOf = (typed: string | number) => Math.min(Math.max(Math.trunc(Number(typed)) || 1, 1), mostSeats)

/** Returns how many chairs to draw `above` and `below` a table: one for each seat, up to 12. A counter has up to 8, all below. */
export function chairsOf({ seats, kind }: Pick<DiningTable, 'seats' | 'kind'>) {
  const most = Math.max(seats, 1)
  if (kind === 'counter') return { above: 0, below: Math.min(most, 8) }
  const drawn = Math.min(most, 12)
  return { above: Math.ceil(drawn / 2), below: Math.floor(drawn / 2) }
}

/** Returns a group for each area, with its name (`area`) and its `tables`. The areas are in the order of their first tables. */
export const byArea = <Table extends Pick<DiningTable, 'area'>>(tables: readonly Table[]) => {
  const groups = new Map<string, Table[]>()
  for (const table of tables) groups.set(table.area, [...(groups.get(table.area) ?? []), table])
  return [...groups].map(([area, tables]) => ({ area, tables }))
}

export interface BulkRun {
  prefix: string
  /** May be after `to`, for some users type ranges backwards. */
  from: number
  to: number
  area: string
}

/**
 * Returns the `names` of numbered tables, such as "T1" to "T10". `taken`: the names among these that the area has already. For a wrong range, or more than 200
 * tables, returns only an `error` for the user.
 */
export function planRun({ prefix, from, to, area }: BulkRun, tables: readonly Pick<DiningTable, 'table_name' | 'area'>[]) {
  const ends = [from, to].map(end => Math.trunc(end) || 0)
  const [first, last] = [Math.min(...ends), Math.max(...ends)]
  if (first < 1 || last > 999_999) return { error: 'Enter a valid number range.' }
  if (last - first + 1 > 200) return { error: 'At most 200 tables at once.' }
  const names = Array.from({ length: last - first + 1 }, (_, place) => `${prefix.trimStart()}${first + place}`)
  const known = new Set(tables.filter(table => sameName(table.area, area || firstArea)).map(({ table_name }) => table_name.toLowerCase()))
  return { names, taken: names.filter(name => known.has(name.toLowerCase())) }
}

/** How a table is moved in its area: by one place, or before or after another table. */
export type Way = 'earlier' | 'later' | { to: Pick<DiningTable, 'id'>; after: boolean }

/** Returns the ids of all tables in the area, in their new order after `table` was moved. Undefined when the order doesn't change. */
export function idsAfterMove(tables: readonly DiningTable[], table: DiningTable, way: Way) {
  const ids = tables.filter(({ area }) => area === table.area).map(({ id }) => id)
  const from = ids.indexOf(table.id)
  const others = ids.toSpliced(from, 1)
  const to = typeof way === 'string' ? from + (way === 'earlier' ? -1 : 1) : others.indexOf(way.to.id) + (way.after ? 1 : 0)
  return to === from || to < 0 || to > others.length ? undefined : others.toSpliced(to, 0, table.id)
}

/** Returns all tables, with the tables of one area in the order of `ids`. `ids` must have all tables of that area. */
export function withAreaOrder(tables: readonly DiningTable[], ids: readonly number[]) {
  const place = new Map(ids.map((id, at) => [id, at + 1]))
  const numbered = tables.map(table => ({ ...table, sort_order: place.get(table.id) ?? table.sort_order }))
  return byArea(numbered).flatMap(({ tables }) => tables.toSorted((one, other) => one.sort_order - other.sort_order))
}
