import type { Database } from '../../src/books/database.ts'
import { movesGoods, stockMoves } from '../../src/books/stock.ts'
import { type Left, stockLeft } from '../../src/books/stock-value.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'
import { compareMoney, money } from '../../src/toolkit/rules/inr.ts'

/** SQL: the stock of each product at a place after each movement. */
const lying = `(SELECT prod_id, SUM(flow * qty) OVER (PARTITION BY prod_id, place ORDER BY moment, id) AS qty FROM ${stockMoves} m WHERE ${movesGoods})`

/**
 * Finds goods that became worth more or less by a transfer: all places together must be worth what the company has. Left out are goods that were also sold or
 * used, and places that were short of goods: what these passed on has no cost of its own.
 */
export async function stockWorth(db: Database) {
  const moved = await db.query<{ id: number }>(
    `SELECT prod_id AS id FROM ${stockMoves} m WHERE ${movesGoods} AND prod_id NOT IN (SELECT prod_id FROM ${lying} l WHERE qty < -0.001) GROUP BY prod_id
     HAVING SUM(CASE WHEN kind = 'transfer' THEN 1 ELSE 0 END) > 0 AND SUM(CASE WHEN kind <> 'transfer' AND (flow = -1 OR qty < 0) THEN 1 ELSE 0 END) = 0`,
  )
  if (moved.length === 0) return []
  const of = moved.map(({ id }) => id)
  const left = (place?: number) => stockLeft(db, today(new Date()), { place, of })
  const places = await db.query<{ id: number }>('SELECT 0 AS id UNION ALL SELECT id FROM godown_mas')
  const atPlaces: Left[] = []
  for (const { id } of places) atPlaces.push(...(await left(id)))
  return (await left()).flatMap(({ id, closing_amt }) => {
    const own = atPlaces.filter(row => row.id === id)
    const sum = own.reduce((total, row) => total + row.closing_amt, 0)
    return compareMoney(sum, closing_amt) === 0 ? [] : `product ${id} is worth ${money(closing_amt)}, but ${money(sum)} at its places`
  })
}
