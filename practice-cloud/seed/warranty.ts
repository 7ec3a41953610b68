// Goods that were returned to their supplier under warranty in the last weeks.
import type { Database } from '../../src/books/database.ts'
import { saveWarrantyReturn, underWarranty } from '../../src/books/warranty.ts'
import type { BillLine } from '../../src/returns/operations.ts'
import { asPriced, returnRecord } from '../../src/returns/rules/return-lines.ts'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'

/**
 * Returns one piece of a single purchase, and does nothing when no purchase fits.
 */
export async function seedWarrantyReturns(db: Database) {
  const day = addDays(today(new Date()), -3)
  const lines = await underWarranty(db, ['b.id > ?', 0])
  // The purchase must be older than the day of the return, and at least one piece must still be in
  // stock to send back.
  const of = lines.find(({ inv_date, stock_qty }) => String(inv_date) < day && stock_qty >= 1) as unknown as BillLine | undefined
  if (!of) return
  // The amounts of the line and the totals both come from asPriced, so they are worked out the
  // same way.
  const { items } = returnRecord([{ of, most: 1, saved_qty: 0, ...asPriced.amountsOf({ of }, 1) }], { date: day, sold: day }, asPriced.totals)
  const id = await saveWarrantyReturn(db, { waranty_date: day, narration: 'Seal broken on arrival', items, created_usr: 2 })
  await db.update('waranty_return_mas', { id }, { created_at: day })
}
