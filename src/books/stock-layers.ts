// What is left of goods that came at different costs: the oldest leave first.
import { normalizeStockMovesInPlace } from './normalize-stock.ts'

/** A movement of a product, as `stockMoves` has it. */
export interface Layered {
  flow: 1 | -1
  qty: number
  cost: number
  pur_id: number
  moment: string
}

/**
 * Returns what is left of a product after its movements. `moves`: the oldest first. `layers`: a quantity for each unit cost. `missing`: the quantity that went
 * out beyond all that came in. `newest`: the unit cost of the goods that came in last.
 */
export function layersOf(moves: readonly Layered[]) {
  // All are of one product, so neither list names it: goods that came back find their cost only where both do, or none.
  const ins = moves.flatMap(({ flow, qty, cost, pur_id, moment: stock_date }) => (flow === 1 ? { qty, cost, pur_id, stock_date } : []))
  const outs = moves.flatMap(({ flow, moment: use_date, qty }) => (flow === -1 ? { qty, use_date } : []))
  /** What a unit cost that came in last. */
  const newest = ins.at(-1)?.cost ?? 0
  normalizeStockMovesInPlace(ins, outs)
  let missing = outs.reduce((sum, { qty }) => sum + qty, 0)
  const layers: { qty: number; cost: number }[] = []
  // What came back of a product that never came in has no cost.
  for (const { qty, cost = 0 } of ins) {
    const taken = Math.min(qty, missing)
    missing -= taken
    if (qty > taken) layers.push({ qty: qty - taken, cost })
  }
  return {
    /** The oldest goods first. `cost`: of a unit. */
    layers,
    /** The quantity that went out beyond all that came in. */
    missing,
    newest,
  }
}
