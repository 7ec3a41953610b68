// The list of held orders for the cashier: first those that only this PC has, then those of all counters.
import { dateTimeText, instantOf, timeText } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import type { HeldOrders } from '../operations.ts'
import type { HeldOrder } from './held-order.ts'
import { numbered } from './kitchen.ts'

export interface HeldRow {
  key: string
  /** The name that a walk-in customer has given, or else the customer's. */
  customer: string
  /** The customer's name among the company's customers, such as "Walk-in Customer". */
  party: string
  /** The customer's name on kitchen tickets. Empty when the order has none. */
  guest: string
  table: string
  total: number
  /** How many lines the order has. */
  lines: number
  /** The time at which it was held. */
  at: string
  /** The numbers of its kitchen tickets. */
  numbers: (number | string)[]
  entry: HeldOrder
  /** Only this PC has the order. */
  isHere: boolean
  /** The server has refused the order: it waits here until the user opens it. */
  isRefused?: boolean
  /** Why the server doesn't have the order. */
  why?: string
  /** The user who has held the order. */
  by?: string | null
  /** The user at another counter who has the order open. */
  openedBy?: string
}

/**
 * Returns the rows for the list of held orders: first those that only this PC has, then those of all counters. `open`: the key of the order on the bill, which
 * isn't listed.
 */
export function heldRows({ here, shared }: HeldOrders, open?: string): HeldRow[] {
  const common = (entry: HeldOrder, name: string) => {
    const party = name || 'Customer'
    return { entry, party, customer: entry.walkinName || party, guest: entry.walkinName || name, table: String(entry.tableName ?? '') }
  }
  const own = here.map(({ entry, refused, says }): HeldRow => {
    const { key, customerName, total, lines, at, kotNos } = entry
    return {
      ...common(entry, customerName),
      key,
      total,
      lines: lines.length,
      at,
      numbers: kotNos,
      isHere: true,
      isRefused: refused !== undefined,
      why: refused ?? says,
    }
  })
  const known = new Set([open, ...own.map(({ key }) => key)])
  const others = shared.flatMap((row): HeldRow[] => {
    if (known.has(row.hold_key)) return []
    return [
      {
        ...common(row.entry, row.cus_name),
        key: row.hold_key,
        total: row.total,
        lines: row.item_count,
        at: row.entry.at || row.updated_at || row.created_at, // the server's own times may be in India's time
        by: row.created_by_name,
        numbers: row.kot_nos.split(',').filter(Boolean),
        isHere: false,
        openedBy: row.status === 1 && !row.mine_claim ? row.claimed_by_name || 'another counter' : undefined,
      },
    ]
  })
  return [...own.filter(({ key }) => key !== open), ...others]
}

/** "08:14 pm": small letters, as Indian English has them. */
const clockTime = (time: Date) => timeText(time).toLowerCase()
const dayAndTime = (time: Date) => `${dateTimeText(time).slice(0, 6)}, ${clockTime(time)}`
/** The time as a text; false when it can't be read. */
function timeOf(at: string, written: (time: Date) => string) {
  const time = instantOf(at)
  return !Number.isNaN(time.getTime()) && written(time)
}

const joined = (...parts: unknown[]) => parts.filter(Boolean).join(' · ')
/** "3 items · 24 Dec, 08:14 pm · KOT #4, #7 · by Esha Naik" */
export const aboutRow = (row: HeldRow) =>
  joined(counted(row.lines, 'item'), timeOf(row.at, dayAndTime), row.numbers.length > 0 && `KOT ${numbered(row.numbers)}`, row.by && `by ${row.by}`)
/** "3 items · 08:14 pm" */
export const shortAboutRow = (row: HeldRow) => joined(counted(row.lines, 'item'), timeOf(row.at, clockTime))
