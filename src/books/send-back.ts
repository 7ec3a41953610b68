// Goods go back to their supplier from where they lie, and that needn't be where they came in.
import type { Database } from './database.ts'
import { bookStock, movesGoods, type StockMove, stockMoves } from './stock.ts'

interface Lying {
  place: number
  /** How much is there of the product, and of its batch that goes back. */
  all: number
  batch: number
}

/**
 * Takes goods that go back to a supplier out of the stock, from several places if necessary. Places with the same batch come before places with other batches.
 * In both groups, `place` comes first and the main outlet second. The main outlet's stock goes below 0 by what all places together lack.
 */
export async function sendBack(
  db: Database,
  kind: 'purchaseReturn' | 'warrantyReturn',
  { qty, place: home = 0, ...move }: StockMove & { batch_id: number; pur_id: number },
) {
  const places = await db.query<Lying>(
    `SELECT place, ROUND(SUM(flow * qty), 4) AS "all", ROUND(SUM(CASE WHEN batch_id = ? THEN flow * qty ELSE 0 END), 4) AS batch
     FROM ${stockMoves} m WHERE prod_id = ? AND ${movesGoods} GROUP BY place ORDER BY place`,
    move.batch_id,
    move.prod_id,
  )
  places.sort((one, other) => Number(other.place === home) - Number(one.place === home))
  const given = new Map<number, number>()
  function take(place: number, most: number) {
    const part = Number(Math.min(most, qty).toFixed(4))
    if (part <= 0) return
    given.set(place, (given.get(place) ?? 0) + part)
    qty -= part
  }
  for (const { place, all, batch } of places) take(place, Math.min(all, batch))
  for (const { place, all } of places) take(place, all - (given.get(place) ?? 0))
  take(0, qty)
  for (const [place, part] of given) await bookStock(db, kind, { ...move, place, qty: -part })
}
