// Stock in (`stock_mas`) and out (`stock_use_mas`): what is there on a day is the sum of the movements up to it, whole batches included.
import { addDays, type Day } from '../toolkit/rules/calendar.ts'
import type { Database } from './database.ts'
import { moment } from './money.ts'

/** Books stock out; a negative quantity gives it back. A product has one row for a day and place. */
export async function useStock(db: Database, prod_id: number, qty: number, day: Day, created_usr = 0, created_godown_id = 0) {
  const [row] = await db.query<{ id: number }>(
    'SELECT id FROM stock_use_mas WHERE prod_id = ? AND use_date >= ? AND use_date < ? AND created_godown_id = ? AND del_flag = 0',
    prod_id,
    day,
    endOf(day),
    created_godown_id,
  )
  if (row) await db.add('stock_use_mas', { id: row.id }, { qty })
  else await db.insert('stock_use_mas', { prod_id, qty, use_date: moment(day), created_usr, created_godown_id })
}

/** Each product's stock at the end of a day, as a table to join: `prod_id`, `qty`. The day is bound twice. */
export const stockOn = `(SELECT prod_id, ROUND(SUM(qty), 4) AS qty FROM (
  SELECT prod_id, qty FROM stock_mas WHERE del_flag = 0 AND stock_date < ? UNION ALL
  SELECT prod_id, -qty FROM stock_use_mas WHERE del_flag = 0 AND use_date < ?) moved GROUP BY prod_id)`
/** What to bind for the end of a day. */
export const endOf = (day: Day) => addDays(day, 1)

export async function stockOf(db: Database, prod_id: number, day: Day) {
  const [sum] = await db.query<{ qty: number }>(
    `SELECT ROUND((SELECT COALESCE(SUM(qty), 0) FROM stock_mas WHERE del_flag = 0 AND prod_id = ? AND stock_date < ?)
       - (SELECT COALESCE(SUM(qty), 0) FROM stock_use_mas WHERE del_flag = 0 AND prod_id = ? AND use_date < ?), 4) AS qty`,
    prod_id,
    endOf(day),
    prod_id,
    endOf(day),
  )
  return sum!.qty
}

export interface BatchLine {
  batch_id: number | null
  qty: number
}

/** Replaces what a bill takes from a product's batches. A line that names none takes from the oldest batch that has some. */
export async function useBatches(db: Database, bill_mas_id: number, prod_id: number, lines: BatchLine[], day: Day, created_usr = 0) {
  await db.remove('stock_batch_use', { bill_mas_id, prod_id })
  const take = (batch_id: number, qty: number) => db.insert('stock_batch_use', { bill_mas_id, prod_id, batch_id, qty, use_date: moment(day), created_usr })
  for (const { batch_id, qty } of lines) {
    if (!qty) continue
    if (batch_id) {
      await take(batch_id, qty)
      continue
    }
    const batches = await db.query<{ id: number; qty: number }>(
      `SELECT b.id, COALESCE((SELECT SUM(qty) FROM stock_mas s WHERE s.batch_id = b.id AND s.del_flag = 0), 0)
         - COALESCE((SELECT SUM(qty) FROM stock_batch_use u WHERE u.batch_id = b.id AND u.del_flag = 0), 0) AS qty
       FROM prod_batch b WHERE b.prod_id = ? AND b.del_flag = 0 ORDER BY b.id`,
      prod_id,
    )
    let left = qty
    for (const [place, batch] of batches.entries()) {
      const part = place === batches.length - 1 ? left : Math.min(Math.max(batch.qty, 0), left)
      if (part > 0) await take(batch.id, part)
      left -= part
    }
  }
}
