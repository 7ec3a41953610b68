/*
 * Sells more than the oldest batch holds, through the real save, and reads from the stock table
 * how the quantity was split.
 */
import { expect, test } from 'vitest'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { bookStock } from '../../books/stock.ts'
import { aSale, day } from './a-sale.ts'
import { openSaves } from './saves.ts'

test('a line without a batch takes what is left of the oldest batch, and the rest from the newest', async () => {
  const { db, host } = await openTill({ onBoth: true })
  const prod_id = await db.insert('prod_mas', { prod_name: 'Jaggery', prod_cat: 0 })
  const older = await db.insert('prod_batch', { prod_id, cp: 40 })
  const newer = await db.insert('prod_batch', { prod_id, cp: 50 })
  // Only the older batch gets an entry here. Of the 5 sold, 2 empty it and the other 3 are booked
  // on the newer one.
  await bookStock(db, 'entry', { prod_id, batch_id: older, qty: 2, cost: 40, day })
  expect(await openSaves().saveSale(host, aSale(1001, [[prod_id, 5, 100]]))).toMatchObject({ success: true })
  expect(await db.query('SELECT batch_id, qty FROM stock_use_mas WHERE prod_id = ? ORDER BY id', prod_id)).toEqual([
    { batch_id: older, qty: 2 },
    { batch_id: newer, qty: 3 },
  ])
})
