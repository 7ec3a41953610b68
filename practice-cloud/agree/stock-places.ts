import type { Database } from '../../src/books/database.ts'
import { endOf, movesGoods, stockOn } from '../../src/books/stock.ts'
import { openings, type ProductMoves, productMoves, registerColumns, registerLines, stockDays } from '../../src/books/stock-register.ts'
import { stockLeft } from '../../src/books/stock-value.ts'
import { type Day, today } from '../../src/toolkit/rules/calendar.ts'

/** What lies at a place of a product is one number, in whatever way it is told, and so is what is available there. */
export async function stockPlaces(db: Database) {
  const now = today(new Date())
  const [year] = await db.query<{ from_dt: Day }>('SELECT from_dt FROM fy_mas WHERE active = 1')
  const { from_dt: from } = year!
  const godowns = await db.query<{ id: number }>('SELECT id FROM godown_mas')
  const products = await db.query<{ id: number }>('SELECT id FROM prod_mas WHERE del_flag = 0')
  const moves = new Map<number, ProductMoves>()
  for (const { id } of products) moves.set(id, await productMoves(db, id))
  const found: string[] = []
  for (const place of [undefined, 0, ...godowns.map(({ id }) => id)]) {
    const sums = async (which?: string) =>
      new Map((await db.query<{ prod_id: number; qty: number }>(`SELECT * FROM ${stockOn(place, which)} s`, endOf(now))).map(row => [row.prod_id, row.qty]))
    const [available, lying] = [await sums(), await sums(movesGoods)]
    const left = new Map((await stockLeft(db, now, { place })).map(row => [row.id, row.closing_qty + row.overflow_qty]))
    const register = new Map((await openings(db, from, now, place)).map(row => [row.prod_id, row.opening]))
    for (const { prod_id, type, qty } of await registerLines(db, from, now, place))
      register.set(prod_id, (register.get(prod_id) ?? 0) + registerColumns[type] * qty)
    for (const { id } of products) {
      const days = stockDays(moves.get(id)!, { to: now, place }).at(-1)?.closing
      const compare = (what: string, sum = 0, ...others: (number | undefined)[]) => {
        if (others.some((other = 0) => Math.abs(sum - other) >= 0.001))
          found.push(`${what} of product ${id} at ${place ?? 'all places'}: ${sum} by its movements, but otherwise ${others}`)
      }
      compare('what is available', available.get(id), days)
      compare('what lies there', lying.get(id), left.get(id), register.get(id))
    }
  }
  return found
}
