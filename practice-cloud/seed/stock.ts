// The shop's godown: what was moved there and back, what the shop uses up itself, and what must not run out.
import type { Database } from '../../src/books/database.ts'
import { bookStock, stockOf, transferStock } from '../../src/books/stock.ts'
import { addDays, storedTime, today } from '../../src/toolkit/rules/calendar.ts'
import type { Company } from '../companies.ts'

/**
 * Needs products with opening stock and at least one godown. Place 0 stands for the shop itself in
 * the moves below.
 */
export async function seedGodown(db: Database, { code }: Company) {
  if (code !== 'NIVRA1') return
  const now = today(new Date())
  const [{ godown }] = (await db.query('SELECT MIN(id) AS godown FROM godown_mas')) as [{ godown: number }]
  const goods = await db.query<{ id: number }>('SELECT id FROM prod_mas WHERE del_flag = 0 ORDER BY id LIMIT 40')
  const left = (id: number, place: number) => stockOf(db, id, now, { place })
  const moved = async (ago: number, from_stk: number, to_stk: number, share: number, chosen: { id: number }[]) => {
    const items = []
    for (const { id } of chosen) {
      // Rounded down, so a move never takes more than is there. When that leaves nothing, the
      // product is left out of the transfer.
      const prod_qty = Math.floor((await left(id, from_stk)) * share)
      if (prod_qty > 0) items.push({ prod_id: id, prod_qty })
    }
    const day = addDays(now, -ago)
    await transferStock(db, { stk_trans_date: day, from_stk, to_stk, items, created_usr: 2, created_at: storedTime(new Date(`${day}T06:00:00Z`)) })
  }
  // The order matters: the last move takes back goods that the first one brought. Of 40 pieces in
  // the shop, 12 go to the godown, and a quarter of those, 3, come back.
  await moved(2, 0, godown, 0.3, goods.slice(0, 12))
  await moved(1, 0, godown, 0.2, goods.slice(20, 26))
  await moved(0, godown, 0, 0.25, goods.slice(2, 5))
  await db.update('user_mas', { user_type: 5 }, { godown_id: godown })

  // Three products are used up in quantities of 1, 2 and 1. More than 2 must be left, so the shop
  // still has some afterwards.
  for (const [place, { id }] of goods.slice(6, 9).entries())
    if ((await left(id, 0)) > 2) await bookStock(db, 'use', { prod_id: id, qty: 1 + (place % 2), day: now, created_usr: 1 })

  // Nothing runs low at the start, or the alert would cover what tests press.
  for (const { id } of goods.filter((_good, place) => place % 6 === 1))
    await db.insert('low_stock_mas', { prod_id: id, min_qty: Math.floor((await stockOf(db, id, now)) / 2) })
}
