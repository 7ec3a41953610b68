// What the stock is worth: the oldest goods leave first, and what is left is valued at what it cost.
import type { Day } from '../toolkit/rules/calendar.ts'
import type { Database } from './database.ts'
import { endOf } from './stock.ts'

/** The value at the end of a day. What was used beyond the stock in hand comes off later goods. */
export async function stockValue(db: Database, day: Day) {
  const [sum] = await db.query<{ value: number }>(
    `SELECT ROUND(COALESCE(SUM(cost * CASE WHEN so_far <= used THEN 0 WHEN so_far - used < qty THEN so_far - used ELSE qty END), 0), 2) AS value
     FROM (SELECT s.qty, s.stock_amt AS cost, s.stock_date, SUM(s.qty) OVER (PARTITION BY s.prod_id ORDER BY s.stock_date, s.id) AS so_far,
         COALESCE(u.used, 0) AS used
       FROM stock_mas s LEFT JOIN (SELECT prod_id, SUM(qty) AS used FROM stock_use_mas WHERE del_flag = 0 AND use_date < ? GROUP BY prod_id) u
         ON u.prod_id = s.prod_id
       WHERE s.del_flag = 0 AND s.qty > 0) layers
     WHERE stock_date < ?`,
    endOf(day),
    endOf(day),
  )
  return sum!.value
}
