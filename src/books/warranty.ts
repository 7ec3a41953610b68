// Goods that go back to their supplier under warranty. They leave the stock of their purchase, and no money moves.
import { type Day, storedTime } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { isBookable, plainNumber, roundMoney } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { among, type Database, type Row } from './database.ts'
import { ofBills, type Returnable, returnable, type Which } from './returns.ts'
import { sendBack } from './send-back.ts'
import { movedAt, placeOf, stockMoves, unbookStock } from './stock.ts'
import { needOpenYear } from './years.ts'

interface Header {
  id: number
  /** The purchases, joined by commas. */
  inv_id: string
  cus_id: number
  waranty_date: Day
  del_flag: number
}
interface Line {
  invoice_id: number
  prod_id: number
  qty: number
  price: number
  tot_price: number
  tot_cgst: number
  tot_sgst: number
}
export interface SentWarrantyReturn {
  /** The return that is corrected. */
  edit_id?: number
  waranty_date: Day
  narration?: string
  items: Line[]
  created_usr: number
}

/** Returns the ids in a text such as "12,15", as numbers. */
export const idsIn = (ids: unknown) =>
  String(ids ?? '')
    .split(',')
    .map(Number)
    .filter(Boolean)
const keyOf = (bill: number, product: number) => `${bill} ${product}`

/** Returns what is left of the goods of purchases, batch by batch. What has been sold of a batch is gone from each of its purchases. */
async function leftOf(db: Database, bills: readonly number[]) {
  const own = `del_flag = 0 AND pur_id IN ${among(bills)}`
  const rows = await db.query<{ pur_id: number; prod_id: number; batch_id: number; cost: number; qty: number }>(
    `SELECT m.pur_id, m.prod_id, m.batch_id, m.cost, CASE WHEN m.qty < b.qty THEN m.qty ELSE b.qty END AS qty
     FROM (SELECT pur_id, prod_id, batch_id, MAX(stock_amt) AS cost, SUM(qty) AS qty FROM stock_mas WHERE ${own} GROUP BY pur_id, prod_id, batch_id) m
     JOIN (SELECT batch_id, SUM(flow * qty) AS qty FROM ${stockMoves} m WHERE ${movedAt()} AND batch_id IN (SELECT batch_id FROM stock_mas WHERE ${own})
       GROUP BY batch_id) b ON b.batch_id = m.batch_id
     WHERE m.qty > 0 AND b.qty > 0 ORDER BY m.batch_id DESC`,
  )
  return groupsOf(rows, ({ pur_id, prod_id }) => keyOf(pur_id, prod_id))
}

/**
 * Returns a row for each product of a purchase. `stock_qty`: how much of it is left in the stock. `which`: an SQL condition and its values, such as
 * `['b.id = ?', 5]`. `b` is the table of purchases.
 */
export async function underWarranty(db: Database, which: Which): Promise<(Returnable & Row & { stock_qty: number })[]> {
  const lines = await returnable(db, 'purchaseReturn', which)
  const left = await leftOf(db, [...new Set(lines.map(({ bill_id }) => bill_id))])
  return lines.map(line => {
    const kept = (left.get(keyOf(line.bill_id, line.prod_id)) ?? []).reduce((sum, { qty }) => sum + qty, 0)
    const pieces = Number(line.pieces) // none of a service
    return { ...line, stock_qty: pieces && Math.floor((kept / pieces) * 1e4 + 1e-6) / 1e4 }
  })
}

/** Returns all warranty returns, newest first, also cancelled ones. `inv_num`: the numbers of the purchases. `id`: only this return. */
export async function warrantyReturns(db: Database, id?: unknown) {
  const rows = await db.query<Header & Row>(
    `SELECT w.*, c.cus_name FROM waranty_return_mas w JOIN cus_mas c ON c.id = w.cus_id WHERE ? IS NULL OR w.id = ? ORDER BY w.waranty_date DESC, w.id DESC`,
    id === undefined ? null : Number(id) || 0,
    id === undefined ? null : Number(id) || 0,
  )
  const [which, ...bills] = ofBills([...new Set(rows.flatMap(({ inv_id }) => idsIn(inv_id)))])
  const numbers = new Map(
    (await db.query<{ id: number; inv_num: string }>(`SELECT b.id, b.inv_num FROM pur_order_mas b WHERE ${which}`, ...bills)).map(bill => [
      bill.id,
      bill.inv_num,
    ]),
  )
  return rows.map(row => ({
    ...row,
    inv_num: idsIn(row.inv_id)
      .flatMap(bill => numbers.get(bill) ?? [])
      .join(', '),
  }))
}

/** Returns a warranty return that may be changed, and refuses any other. */
async function needStanding(db: Database, id: unknown) {
  const [saved] = await warrantyReturns(db, id ?? 0)
  if (!saved || saved.del_flag) throw new Refusal(saved ? 'This warranty return is cancelled' : 'This warranty return no longer exists')
  await needOpenYear(db, saved.waranty_date)
  return saved
}

/**
 * Saves a warranty return, new or corrected, and takes its goods out of the stock. Returns its id. Throws a `Refusal` when the purchases are of different
 * suppliers, or when less is left of a purchase.
 */
export async function saveWarrantyReturn(db: Database, { edit_id, waranty_date: day, narration = '', items, created_usr }: SentWarrantyReturn) {
  const saved = edit_id ? await needStanding(db, edit_id) : undefined
  await needOpenYear(db, day)
  if (items.length === 0) throw new Refusal('Nothing goes back')
  const [left] = saved ? await unbookStock(db, 'warrantyReturn', 'doc = ?', saved.id) : []
  const place = left?.place ?? (await placeOf(db, created_usr))
  if (saved) await db.remove('waranty_return_sub', { sales_rt_id: saved.id })
  const bills = [...new Set(items.map(({ invoice_id }) => invoice_id))]
  const known = new Map((await underWarranty(db, ofBills(bills))).map(line => [keyOf(line.bill_id, line.prod_id), line]))
  const sum = (...amounts: ('tot_price' | 'tot_cgst' | 'tot_sgst')[]) =>
    roundMoney(items.reduce((total, item) => amounts.reduce((total, amount) => total + item[amount], total), 0))
  const row = {
    inv_id: [...new Set([...idsIn(saved?.inv_id), ...bills])].join(','), // also a purchase of which nothing goes back any more: its goods can be chosen again
    waranty_date: day,
    narations: narration,
    tot_amt: sum('tot_price'),
    tot_cgst: sum('tot_cgst'),
    tot_sgst: sum('tot_sgst'),
    grand_tot_amt: sum('tot_price', 'tot_cgst', 'tot_sgst'),
  }
  const cus_id = Number([...known.values()][0]?.cus_id)
  if ([...known.values()].some(line => line.cus_id !== (saved?.cus_id ?? cus_id))) throw new Refusal('These purchases are of different suppliers')
  const id = saved?.id ?? (await db.insert('waranty_return_mas', { ...row, cus_id, created_usr, created_at: storedTime(new Date()) }))
  if (saved) await db.update('waranty_return_mas', { id }, row)

  for (const { invoice_id, prod_id, qty, price, tot_price, tot_cgst, tot_sgst } of items) {
    const of = known.get(keyOf(invoice_id, prod_id))
    if (!of?.pieces || !(qty > 0) || ![price, tot_price, tot_cgst, tot_sgst].every(amount => isBookable(amount)))
      throw new Refusal('A line of this return is not one of goods that were purchased')
    if (String(of.inv_date).slice(0, 10) > day) throw new Refusal(`Purchase ${of.inv_num} is of a later day than this return`)
    await db.insert('waranty_return_sub', { sales_rt_id: id, invoice_id, prod_id, qty, price, tot_price, tot_cgst, tot_sgst })
    // Read anew for each line: two purchases can lie in one batch.
    const batches = (await leftOf(db, [invoice_id])).get(keyOf(invoice_id, prod_id)) ?? []
    const there = batches.reduce((sum, batch) => sum + batch.qty, 0)
    let rest = qty * Number(of.pieces)
    if (rest > there + 0.0001) throw new Refusal(`${of.prod_name}: only ${plainNumber(there / Number(of.pieces))} left in stock from this purchase.`)
    for (const { batch_id, cost, qty: most } of batches) {
      const part = Number(Math.min(most, rest).toFixed(4))
      if (part <= 0) break
      await sendBack(db, 'warrantyReturn', { prod_id, batch_id, cost, pur_id: invoice_id, qty: part, day, doc_id: id, place, created_usr })
      rest -= part
    }
  }
  return id
}

/** Cancels a warranty return and puts its goods back into the stock. The return stays in its list. */
export async function cancelWarrantyReturn(db: Database, id: unknown) {
  const saved = await needStanding(db, id)
  await unbookStock(db, 'warrantyReturn', 'doc = ?', saved.id)
  await db.update('waranty_return_mas', { id: saved.id }, { del_flag: 1 })
}
