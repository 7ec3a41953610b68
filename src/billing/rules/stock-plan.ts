// What saving a bill moves in the stock: for each product the difference to what the bill already holds.

import type { Settings } from '../../core/rules/settings.ts'

/** A line as the stock sees it. */
export interface StockLine {
  prod_id: number
  batch_id?: number | null
  qty: number
  free_qty?: number | null
}

export interface BatchTaken {
  /** Null: the oldest batches that have some. */
  batch_id: number | null
  qty: number
}

export interface StockMove {
  prod_id: number
  /** Taken from the stock; negative: given back; 0: only other batches than before. */
  qty: number
  /** What the bill takes of the product now, batch by batch. */
  lines: BatchTaken[]
}

/** Quantity and free quantity by product. */
export function quantities(lines: readonly StockLine[]) {
  const sums = new Map<number, number>()
  for (const { prod_id, qty, free_qty } of lines) sums.set(prod_id, round((sums.get(prod_id) ?? 0) + qty + (free_qty || 0)))
  return sums
}

/** Sums of kilograms and metres leave no dust behind. */
const round = (qty: number) => Number(qty.toFixed(4))

/** What lines take of a product, batch by batch. */
export function takenOf(lines: readonly StockLine[], prod_id: number): BatchTaken[] {
  const taken = lines.flatMap(line => (line.prod_id === prod_id ? { batch_id: line.batch_id || null, qty: round(line.qty + (line.free_qty || 0)) } : []))
  return taken.length > 0 ? taken : [{ batch_id: null, qty: 0 }]
}

export interface Holding {
  /** The bill's lines as they were saved; none for a new bill. */
  saved: readonly StockLine[]
  /** The saved bill took nothing from the stock. */
  skipped?: boolean
  /** An earlier try booked this much, and it isn't known whether the bill itself was saved. */
  booked?: ReadonlyMap<number, number>
  /** The bill gets another day, and all that it holds moves along. */
  onOtherDay?: boolean
}

/** By product, what the bill has of the stock. */
export const heldBy = ({ saved, skipped, booked }: Holding): ReadonlyMap<number, number> => booked ?? quantities(skipped ? [] : saved)

export function stockPlan(lines: readonly StockLine[], holding: Holding): StockMove[] {
  const { saved, booked, onOtherDay } = holding
  const held = heldBy(holding)
  const wanted = quantities(lines)
  return [...new Set([...held.keys(), ...wanted.keys()])].flatMap(prod_id => {
    const move = { prod_id, qty: round((wanted.get(prod_id) ?? 0) - (held.get(prod_id) ?? 0)), lines: takenOf(lines, prod_id) }
    const isMoved = move.qty !== 0 || booked !== undefined || onOtherDay || JSON.stringify(move.lines) !== JSON.stringify(takenOf(saved, prod_id))
    return isMoved ? move : []
  })
}

/** Saves a bill without touching the stock; what it held goes back. */
export const stockReturned = (holding: Holding) => stockPlan([], holding)

/** With Don't Allow Negative Stock on and Stock Check off, bills leave the stock alone. */
export const leavesStock = (settings: Settings) => !settings.stock_check_enabled && settings.block_negative_stock_enabled
