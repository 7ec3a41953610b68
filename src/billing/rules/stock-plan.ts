// How saving a bill changes the stock: by each product's difference to what the bill has taken already.

import type { BillBefore } from '../../books/bills.ts'
import type { Settings } from '../../core/rules/settings.ts'
import type { OldInvoiceDetails, SavedBill } from '../../trade/operations.ts'

/** The part of a bill's line that the stock needs. */
export interface StockLine {
  prod_id: number
  batch_id?: number | null
  qty: number
  free_qty?: number | null
}

/** What a bill takes of a product from one batch. */
export interface BatchTaken {
  /** Null: from the oldest batches with stock. */
  batch_id: number | null
  qty: number
}

export interface StockMove {
  prod_id: number
  /** Above 0: taken from the stock. Below 0: given back. 0: only the batches change. */
  qty: number
  /** All that the bill takes of the product, batch by batch. */
  lines: BatchTaken[]
}

/** Returns a map from a product's id to its quantity on all lines, free goods included. */
export function quantitiesByProduct(lines: readonly StockLine[]): Map<number, number> {
  const sums = new Map<number, number>()
  for (const { prod_id, qty, free_qty } of lines) sums.set(prod_id, round((sums.get(prod_id) ?? 0) + qty + (free_qty || 0)))
  return sums
}

/**
 * Returns the total, quantities and payment that a saved bill had before its correction. Undefined for a new bill, or when the server doesn't send the total.
 * `old`: how the bill was paid.
 */
export function asFound(saved: Pick<SavedBill, 'grand_tot_amt' | 'items'> | null, old: OldInvoiceDetails | null): BillBefore | undefined {
  if (!saved || saved.grand_tot_amt == null) return
  const split = old?.old_det
  const paid = split ? { in_cash: split.in_cash, in_bank: split.in_bank, in_credit: split.in_credit } : null
  return { total: saved.grand_tot_amt, held: Object.fromEntries(quantitiesByProduct(saved.items)), paid }
}

/** Sums of kilograms and metres would else end in digits like 0.30000000000000004. */
const round = (qty: number) => Number(qty.toFixed(4))

/**
 * Returns what the lines take of a product, free goods included: the batch and quantity of each line that has it. When no line has the product, returns one row
 * with quantity 0.
 */
export function takenByBatch(lines: readonly StockLine[], prod_id: number): BatchTaken[] {
  const taken = lines.flatMap(line => (line.prod_id === prod_id ? { batch_id: line.batch_id || null, qty: round(line.qty + (line.free_qty || 0)) } : []))
  return taken.length > 0 ? taken : [{ batch_id: null, qty: 0 }]
}

/** What a bill has taken from the stock before it is saved again. */
export interface Holding {
  /** The bill's lines as they were saved; none for a new bill. */
  saved: readonly StockLine[]
  /** The saved bill left the stock alone. */
  skipped?: boolean
  /** What an earlier try has taken, by product, when nobody knows whether it has saved the bill as well. */
  booked?: ReadonlyMap<number, number>
  /** The bill gets another day, so all that it has taken is sent again. */
  onOtherDay?: boolean
}

/** Returns, by product id, what a bill has taken from the stock so far. */
export const takenSoFar = ({ saved, skipped, booked }: Holding): ReadonlyMap<number, number> => booked ?? quantitiesByProduct(skipped ? [] : saved)

/** Returns how the stock must change to match the bill's `lines`, with a row for each product that changes. `holding`: what the bill has taken so far. */
export function stockPlan(lines: readonly StockLine[], holding: Holding): StockMove[] {
  const { saved, booked, onOtherDay } = holding
  const held = takenSoFar(holding)
  const wanted = quantitiesByProduct(lines)
  return [...new Set([...held.keys(), ...wanted.keys()])].flatMap(prod_id => {
    const move = { prod_id, qty: round((wanted.get(prod_id) ?? 0) - (held.get(prod_id) ?? 0)), lines: takenByBatch(lines, prod_id) }
    const isMoved = move.qty !== 0 || booked !== undefined || onOtherDay || JSON.stringify(move.lines) !== JSON.stringify(takenByBatch(saved, prod_id))
    return isMoved ? move : []
  })
}

/** Returns the rows that give back all that a bill has taken from the stock. */
export const stockReturned = (holding: Holding) => stockPlan([], holding)

/** True when bills don't change the stock: "Don't Allow Negative Stock" is on and "Stock Check" is off. */
export const leavesStock = (settings: Settings) => !settings.stock_check_enabled && settings.block_negative_stock_enabled
