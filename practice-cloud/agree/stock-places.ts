/*
 * Works out each product's stock at each place in several ways and returns a sentence for every
 * mismatch. Sums of the movements are the yardstick; against them stand the closing of the
 * product's days, the stock left by value, and the register's opening plus its lines. The places
 * run first and the whole company last, so that running totals by product can be held against it.
 * The company's register lines then go on to be compared with bills and returns.
 */
import type { Database } from '../../src/books/database.ts'
import { endOf, movesGoods, stockMoves, stockOn } from '../../src/books/stock.ts'
import { openingStock, type ProductMoves, productMoves, registerColumns, stockDays, stockRegisterLines } from '../../src/books/stock-register.ts'
import { stockLeft } from '../../src/books/stock-value.ts'
import { type Day, today } from '../../src/toolkit/rules/calendar.ts'
import { returnedGoods, soldGoods } from './stock-moves.ts'

/**
 * A product that is missing from a map counts as 0: undefined against 0 agrees, undefined against
 * 0.5 differs. The margin absorbs rounding, so 5 and 4.9996 agree.
 */
const differ = (one = 0, other = 0) => Math.abs(one - other) >= 0.001

/** Finds products whose stock at a place differs from report to report, and places that don't add up to the company's stock. */
export async function stockPlaces(db: Database) {
  const now = today(new Date())
  const [year] = await db.query<{ from_dt: Day }>('SELECT from_dt FROM fy_mas WHERE active = 1')
  const { from_dt: from } = year!
  const godowns = await db.query<{ id: number }>('SELECT id FROM godown_mas')
  const products = await db.query<{ id: number }>('SELECT id FROM prod_mas WHERE del_flag = 0')
  const moves = new Map<number, ProductMoves>()
  // Read once per product, since the moves serve every place: `stockDays` gets the place later.
  for (const { id } of products) moves.set(id, await productMoves(db, id))
  const found: string[] = []
  /** What all places have so far, by product. */
  const [freeAt, liesAt] = [new Map<number, number>(), new Map<number, number>()]
  // `undefined` stands for all places and must stay last, because the totals by product are
  // complete only after every single place has been added.
  for (const place of [0, ...godowns.map(({ id }) => id), undefined]) {
    const sums = async (which?: string) =>
      new Map((await db.query<{ prod_id: number; qty: number }>(`SELECT * FROM ${stockOn(place, which)} s`, endOf(now))).map(row => [row.prod_id, row.qty]))
    const [available, lying] = [await sums(), await sums(movesGoods)]
    const left = new Map((await stockLeft(db, now, { place })).map(row => [row.id, row.closing_qty + row.overflow_qty]))
    const register = new Map((await openingStock(db, from, now, place)).map(row => [row.prod_id, row.opening]))
    const lines = await stockRegisterLines(db, from, now, place)
    // With an opening of 10, a line of 4 whose column has the factor -1 leaves 6.
    for (const { prod_id, type, qty } of lines) register.set(prod_id, (register.get(prod_id) ?? 0) + registerColumns[type] * qty)
    for (const { id } of products) {
      const days = stockDays(moves.get(id)!, { to: now, place }).at(-1)?.closing
      const compare = (what: string, sum = 0, ...others: (number | undefined)[]) => {
        if (others.some(other => differ(sum, other)))
          found.push(`${what} of product ${id} at ${place ?? 'all places'}: ${sum} by its movements, but otherwise ${others}`)
      }
      // If two places have 4 and 6, the company must have 10. The totals are compared before this
      // round adds to them.
      compare('what is available', available.get(id), days, ...(place === undefined ? [freeAt.get(id)] : []))
      compare('what lies there', lying.get(id), left.get(id), register.get(id), ...(place === undefined ? [liesAt.get(id)] : []))
      freeAt.set(id, (freeAt.get(id) ?? 0) + (available.get(id) ?? 0))
      liesAt.set(id, (liesAt.get(id) ?? 0) + (lying.get(id) ?? 0))
    }
    // Bills and returns are summed without regard to place, so only the company's lines can match
    // them.
    if (place === undefined) found.push(...(await soldInRegister(db, { from, to: now }, lines)))
  }
  return found
}

/**
 * Compares the columns Sales and Sales Ret of the stock register with bills and sales returns. Goods without such a document, in books of older programs, are
 * left out.
 */
async function soldInRegister(db: Database, { from, to }: { from: Day; to: Day }, lines: Awaited<ReturnType<typeof stockRegisterLines>>) {
  // One such movement, of whatever date, leaves the product out of both columns.
  const untold = await db.query<{ prod_id: number }>(`SELECT prod_id FROM ${stockMoves} m WHERE kind = 'mixed' OR (kind = 'salesReturn' AND doc = 0)`)
  const isUntold = new Set(untold.map(({ prod_id }) => prod_id))
  const found: string[] = []
  for (const [column, goods] of [['sales', soldGoods] as const, ['sales_ret', returnedGoods] as const]) {
    const shown = new Map<number, number>()
    for (const { type, prod_id, qty } of lines) if (type === column) shown.set(prod_id, (shown.get(prod_id) ?? 0) + qty)
    const told = await db.query<{ prod_id: number; qty: number }>(
      `SELECT prod_id, SUM(qty) AS qty FROM (${goods}) goods WHERE day BETWEEN ? AND ? GROUP BY prod_id`,
      from,
      to,
    )
    const documents = new Map(told.map(row => [row.prod_id, row.qty]))
    // Keys of both sides, so that goods found only in the register or only on documents are
    // noticed too.
    for (const id of new Set([...shown.keys(), ...documents.keys()]))
      if (!isUntold.has(id) && differ(shown.get(id), documents.get(id)))
        found.push(`${column} of product ${id} in the register: ${shown.get(id) ?? 0}, but its documents say ${documents.get(id) ?? 0}`)
  }
  return found
}
