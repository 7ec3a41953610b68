// The one book of stock. Rows of `stock_mas` come in, rows of `stock_use_mas` go out, each of a kind and of a document; a row below 0 goes back.
// A transfer does both. Every figure of stock is a filter or a sum over these movements.
import { addDays, type Day } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import type { Bill } from './bills.ts'
import { among, type Database, type Value } from './database.ts'
import { moment } from './money.ts'
import { layersOf } from './stock-layers.ts'
import { needChangeable, needOpenYear } from './years.ts'

const kinds = {
  opening: 'stock_mas',
  entry: 'stock_mas',
  purchase: 'stock_mas',
  /** Below 0: goods that go back to their supplier. */
  purchaseReturn: 'stock_mas',
  /** Below 0: goods that go back under warranty. */
  warrantyReturn: 'stock_mas',
  sale: 'stock_use_mas',
  /** What an order reserves for its customer. */
  hold: 'stock_use_mas',
  /** Below 0: what an order had reserved is free again. */
  release: 'stock_use_mas',
  /** Below 0: goods that a customer brings back. */
  salesReturn: 'stock_use_mas',
  /** What the business uses up itself. */
  use: 'stock_use_mas',
  /** All that went out on a day, in books of long ago: no bill has a part of it. */
  mixed: 'stock_use_mas',
} as const
type Kind = keyof typeof kinds

/** A movement as `stockMoves` has it. */
export interface Moved {
  id: number
  kind: Kind | 'transfer'
  /** The document's id among those of its kind. */
  doc: number
  /** The purchase that the goods came with; -1 for opening stock. */
  pur_id: number
  prod_id: number
  batch_id: number
  /** 0 is the main outlet, any other a godown. */
  place: number
  moment: string
  /** 1 comes in, -1 goes out: the stock is the sum of `flow * qty`. */
  flow: 1 | -1
  qty: number
  /** What a unit cost that came in. */
  cost: number
}

/** SQL for the day of opening stock. It is stored on the eve of its year, where other programs look for it, and is that year's first movement. */
export const openingDay = "CONCAT(SUBSTR(stock_date, 1, 4), '-04-01')"

const moves = {
  stock_mas: `SELECT id, kind, doc_id AS doc, pur_id, prod_id, batch_id, created_godown_id AS place,
    CASE kind WHEN 'opening' THEN ${openingDay} ELSE stock_date END AS moment, 1 AS flow, qty, stock_amt AS cost
  FROM stock_mas WHERE del_flag = 0`,
  stock_use_mas: `SELECT id, kind, doc_id AS doc, 0 AS pur_id, prod_id, batch_id, created_godown_id AS place, use_date AS moment, -1 AS flow, qty, 0 AS cost
  FROM stock_use_mas WHERE del_flag = 0`,
}

/** SQL for the time of a transfer. Those of an earlier Nivra have only their day. */
const transferred = "CASE t.moment WHEN '' THEN t.stk_trans_date ELSE t.moment END"

/** SQL for all movements of the stock, as a table to select from. */
export const stockMoves = `(
  ${moves.stock_mas}
  UNION ALL ${moves.stock_use_mas}
  UNION ALL SELECT d.id, 'transfer', t.id, 0, d.prod_id, d.batch_id, t.to_stk, ${transferred}, 1, d.prod_qty, d.stock_amt
  FROM stk_transfer_det d JOIN stk_transfer_mas t ON t.id = d.stk_trans_id WHERE d.del_flag = 0
  UNION ALL SELECT d.id, 'transfer', t.id, 0, d.prod_id, d.batch_id, t.from_stk, ${transferred}, -1, d.prod_qty, 0
  FROM stk_transfer_det d JOIN stk_transfer_mas t ON t.id = d.stk_trans_id WHERE d.del_flag = 0)`

/**
 * SQL for the unit of a product `p` in the stock, and for what one of its batch `b` costs. Goods that are sold loose are kept by the piece, which may cost parts
 * of a paisa.
 */
export const keptUnit = "COALESCE(CASE p.loose_stat WHEN 1 THEN COALESCE(NULLIF(p.sales_uom_name, ''), p.uom) ELSE p.uom END, '')"
export const keptCost = 'CASE WHEN p.loose_stat = 1 AND p.loose_count > 0 THEN b.cp / p.loose_count ELSE b.cp END'
/** SQL for how many of these units a bought one has. */
export const piecesIn = 'CASE WHEN p.loose_stat = 1 AND p.loose_count > 0 THEN p.loose_count ELSE 1 END'
/** SQL for the pieces that a unit on the line `l` of a purchase had when it came. Old purchases don't say that: they get the product's number of today. */
export const piecesThen = `COALESCE(NULLIF(l.pieces, 0), ${piecesIn})`

/**
 * A condition for the movements that move goods. With it, sums say what is there, and without it what is available. An order moves no goods, it reserves them
 * for its customer (`hold`) until it is billed or cancelled (`release`). The value of the stock never depends on that.
 */
export const movesGoods = "kind NOT IN ('hold', 'release')"

/** Returns a condition in SQL for the movements at a place. Without a place it finds those of the whole company, where a transfer moves nothing. */
export const movedAt = (place?: number) => (place === undefined ? "kind <> 'transfer'" : `place = ${Number(place)}`)
/** Returns the next day, to be bound in `moment < ?` where all movements of `day` count. Throws a `Refusal` for an empty box in place of a day. */
export function endOf(day: Day) {
  if (Number.isNaN(Date.parse(day))) throw new Refusal('Enter the date')
  return addDays(day, 1)
}

/**
 * Returns SQL for a table to join, with what is available of each product at the end of a day: `prod_id`, `qty`. Bind `endOf(day)` to it. `which`: a further
 * condition; with `movesGoods`, goods that orders have reserved count too.
 */
export const stockOn = (place?: number, which = '1 = 1') =>
  `(SELECT prod_id, ROUND(SUM(flow * qty), 4) AS qty FROM ${stockMoves} m WHERE ${movedAt(place)} AND ${which} AND moment < ? GROUP BY prod_id)`

/**
 * Returns how much of a product is available at the end of a day. `place`: only there. `heldBy`: the id of an order. Goods that this order has reserved count
 * as available.
 */
export async function stockOf(db: Database, prod_id: number, day: Day, { place, heldBy = 0 }: { place?: number; heldBy?: number } = {}) {
  const [sum] = await db.query<{ qty: number }>(
    `SELECT ROUND(COALESCE(SUM(flow * qty), 0), 4) AS qty FROM ${stockMoves} m
     WHERE prod_id = ? AND ${movedAt(place)} AND moment < ? AND NOT (kind IN ('hold', 'release') AND doc = ?)`,
    prod_id,
    endOf(day),
    heldBy,
  )
  return sum!.qty
}

/** Returns the id of a user's godown, or 0 for the main outlet. */
export async function placeOf(db: Database, user_id: number) {
  const [user] = await db.query<{ godown_id: number | null }>('SELECT godown_id FROM user_mas WHERE id = ?', user_id)
  return user?.godown_id || 0
}

/**
 * Returns the id of the godown that a sales bill takes its goods from, or 0 for the main outlet. A saved bill takes them from where it was made, whoever corrects
 * it. A new one takes them from the place of `user_id`.
 */
export async function placeOfBill(db: Database, bill_mas_id: number | undefined, user_id: number) {
  if (!bill_mas_id) return placeOf(db, user_id)
  const [bill] = await db.query<{ created_usr: number; place: number | null }>(
    `SELECT b.created_usr, (SELECT MIN(u.created_godown_id) FROM stock_use_mas u WHERE u.kind = 'sale' AND u.doc_id = b.id AND u.del_flag = 0) AS place
     FROM bill_mas b WHERE b.id = ?`,
    bill_mas_id,
  )
  return bill?.place ?? placeOf(db, bill?.created_usr || user_id)
}

export interface BatchLine {
  batch_id?: number | null
  qty: number
}

/** Shares a quantity among a product's batches: the oldest that have some at the place, and the newest for the rest and for what comes back. */
async function shared(db: Database, prod_id: number, { batch_id, qty }: BatchLine, place: number): Promise<{ batch_id: number | undefined; qty: number }[]> {
  if (batch_id) return [{ batch_id, qty }]
  const batches = await db.query<{ id: number }>('SELECT id FROM prod_batch WHERE prod_id = ? AND del_flag = 0 ORDER BY id', prod_id)
  const newest = batches.pop()?.id
  if (batches.length === 0) return [{ batch_id: newest, qty }]
  const sums = await db.query<{ batch_id: number; qty: number }>(
    `SELECT batch_id, SUM(flow * qty) AS qty FROM ${stockMoves} m WHERE batch_id IN ${among(batches.map(({ id }) => id))} AND ${movedAt(place)} GROUP BY batch_id`,
  )
  const left = new Map(sums.map(sum => [sum.batch_id, sum.qty]))
  const parts = []
  for (const { id: batch_id } of batches) {
    const part = Math.min(left.get(batch_id) ?? 0, qty)
    if (part <= 0) continue
    parts.push({ batch_id, qty: part })
    qty = Number((qty - part).toFixed(4))
  }
  return qty ? [...parts, { batch_id: newest, qty }] : parts
}

async function newestBatch(db: Database, prod_id: number) {
  const [batch] = await db.query<{ id: number }>('SELECT COALESCE(MAX(id), 0) AS id FROM prod_batch WHERE prod_id = ? AND del_flag = 0', prod_id)
  return batch!.id
}

export interface StockMove extends BatchLine {
  prod_id: number
  day: Day
  /** The document that moves it. */
  doc_id?: number
  /** What a unit costs that comes in. */
  cost?: number
  /** The purchase whose goods go back. */
  pur_id?: number
  /** Where it comes in or leaves; the main outlet unless said. */
  place?: number
  /** When it was first entered: a corrected movement stays before what has moved since on its day. */
  firstMoment?: string
  created_usr?: number
}

/**
 * Saves a movement of goods. `qty` must be below 0 for kinds that go back, such as `salesReturn`. Returns the id of the row when goods come in, and undefined
 * when they go out. Without a `batch_id`, goods come into the newest batch and go out of the oldest. `isKnown`: the stock has the movement already, in another
 * form, and so its day may be outside of all years.
 */
export async function bookStock(
  db: Database,
  kind: Kind,
  { prod_id, qty, batch_id, day, cost, pur_id, place = 0, firstMoment, ...own }: StockMove,
  isKnown = false,
) {
  await beforeMoving(db, kind, day, isKnown)
  const row = { kind, prod_id, created_godown_id: place, ...own }
  const sameDay = firstMoment?.startsWith(day) ? firstMoment : undefined
  if (kinds[kind] === 'stock_mas') {
    const purchase = kind === 'opening' ? -1 : kind === 'purchase' ? own.doc_id : pur_id
    const batch = batch_id || (await newestBatch(db, prod_id))
    const stock_date = sameDay ?? moment(kind === 'opening' ? addDays(day, -1) : day)
    const id = await db.insert('stock_mas', { ...row, qty, batch_id: batch, pur_id: purchase, stock_amt: cost, stock_date })
    await costTransfers(db, prod_id, day)
    return id
  }
  for (const part of await shared(db, prod_id, { batch_id, qty }, place))
    await db.insert('stock_use_mas', { ...row, ...part, use_date: sameDay ?? moment(day) })
}

/** Corrects the quantity and the unit cost of goods that came in. `id`: the id of their row in `stock_mas`. */
export async function correctStock(db: Database, kind: 'opening' | 'entry' | 'purchase', id: number, { qty, cost }: { qty: number; cost: number }) {
  const [row] = await db.query<Moved>(`SELECT * FROM (${moves.stock_mas}) m WHERE id = ? AND kind = ?`, id, kind)
  if (!row) throw new Refusal('This entry no longer exists')
  await beforeMoving(db, kind, row.moment.slice(0, 10))
  await db.update('stock_mas', { id }, { qty, stock_amt: cost })
  await costTransfers(db, row.prod_id, row.moment.slice(0, 10))
}

/** Deletes movements of a kind and returns them. `which`: an SQL condition and its `values`, such as `'doc = ?', 5`. */
export async function unbookStock(db: Database, kind: Kind, which: string, ...values: Value[]) {
  const rows = await db.query<Moved>(`SELECT * FROM (${moves[kinds[kind]]}) m WHERE kind = ? AND ${which} ORDER BY moment, id`, kind, ...values)
  if (rows[0]) await beforeMoving(db, kind, rows[0].moment.slice(0, 10), true)
  for (const { id } of rows) await db.remove(kinds[kind], { id })
  if (kinds[kind] === 'stock_mas') for (const { prod_id, moment } of rows) await costTransfers(db, prod_id, moment.slice(0, 10))
  return rows
}

const sum = (rows: { qty: number }[]) => rows.reduce((total, { qty }) => total + qty, 0)

/**
 * Takes `qty` of a product out of the stock at a place. Doesn't check how much is there. A `qty` below 0 puts goods back. After the bill was saved, call
 * `linkStockToBill`, which finds these goods by itself.
 */
export async function takeFromStock(
  db: Database,
  { prod_id, qty, day, place, created_usr }: Required<Pick<StockMove, 'prod_id' | 'qty' | 'day' | 'place' | 'created_usr'>>,
) {
  await beforeMoving(db, 'sale', day)
  await db.insert('stock_use_mas', { kind: 'sale', prod_id, qty, created_usr, created_godown_id: place, use_date: moment(day) })
}

/** Returns what has left of a product for a bill, and for bills that have no id yet. */
const takenBy = (db: Database, bill_mas_id: number, prod_id: number) =>
  db.query<Moved>(`SELECT * FROM (${moves.stock_use_mas}) m WHERE kind = 'sale' AND doc IN (0, ?) AND prod_id = ?`, bill_mas_id, prod_id)

/** Saves for which bill `takeFromStock` has taken goods, and from which batches (`lines`). The quantity in stock stays the same. */
export async function linkStockToBill(db: Database, bill_mas_id: number, prod_id: number, lines: BatchLine[], day: Day, created_usr: number) {
  const taken = await takenBy(db, bill_mas_id, prod_id)
  const [own, another] = taken
  const [line, further] = lines
  if (own?.doc === 0 && !another && line && !further && own.qty === line.qty && own.moment.startsWith(day)) {
    // A new bill's only line: no goods move, what has left gets its name.
    const [first, ...rest] = await shared(db, prod_id, line, own.place)
    const named = { doc_id: bill_mas_id, created_usr }
    await db.update('stock_use_mas', { id: own.id }, { ...named, ...first })
    for (const part of rest) await db.insert('stock_use_mas', { kind: 'sale', prod_id, created_godown_id: own.place, use_date: own.moment, ...named, ...part })
    return
  }
  const unnamed = taken.filter(({ doc }) => doc === 0)
  const before = taken.length > unnamed.length ? await unbookStock(db, 'sale', 'doc = ? AND prod_id = ?', bill_mas_id, prod_id) : []
  const place = before[0]?.place ?? (await placeOfBill(db, bill_mas_id, created_usr))
  for (const line of lines) if (line.qty) await bookStock(db, 'sale', { ...line, prod_id, day, doc_id: bill_mas_id, place, created_usr })
  if (Math.abs(sum(unnamed) + sum(before) - sum(lines)) < 0.0001) {
    for (const { id } of unnamed) await db.remove('stock_use_mas', { id })
    return
  }
  const rest = [...before, { qty: -sum(lines), place, moment: moment(day) }]
  for (const { qty, place, moment } of rest)
    if (qty) await db.insert('stock_use_mas', { kind: 'sale', prod_id, qty, created_usr, created_godown_id: place, use_date: moment })
}

/**
 * Call this before a sales bill is cancelled or goods from it come back. Links the goods that were taken for the bill to it, unless `linkStockToBill` has done
 * so. Only linked goods can go back into the stock.
 */
export async function linkRemainingStock(db: Database, { id, inv_date, created_usr }: Bill) {
  const untold = await db.query<{ prod_id: number; qty: number }>(
    `SELECT prod_id, SUM(said) AS qty FROM (
       SELECT l.prod_id, l.qty + l.free_qty AS said, 0 AS named FROM bill_det l JOIN bill_mas b ON b.id = l.bill_mas_id
       WHERE b.id = ? AND b.sales_type = 0 AND b.stock_skip = 0 AND l.del_flag = 0
       UNION ALL SELECT prod_id, 0, qty FROM stock_use_mas WHERE kind = 'sale' AND doc_id = ? AND del_flag = 0
     ) sums GROUP BY prod_id HAVING ABS(SUM(said - named)) > 0.0001`,
    id,
    id,
  )
  for (const { prod_id, qty } of untold)
    if ((await takenBy(db, id, prod_id)).some(({ doc }) => doc === 0)) await linkStockToBill(db, id, prod_id, [{ qty }], inv_date, created_usr)
}

/** A value of a bill's `stock_skip`: its goods are only in the sum of what went out on its day. */
export const ONLY_IN_DAY_SUM = 2

/**
 * Call this before a sales bill is corrected or cancelled, or goods from it come back. In old books only the sum of a day's sales is taken out of the stock.
 * Then this gives the bill movements of its own. Does nothing for other bills.
 */
export async function splitDayStock(db: Database, { id, inv_date, stock_skip, created_usr }: Bill) {
  if (stock_skip !== ONLY_IN_DAY_SUM) return
  const lines = await db.query<{ kind: Kind; doc_id: number; day: Day; prod_id: number; qty: number }>(
    `SELECT 'sale' AS kind, bill_mas_id AS doc_id, ? AS day, prod_id, SUM(qty) AS qty FROM bill_det WHERE bill_mas_id = ? AND del_flag = 0 GROUP BY bill_mas_id, prod_id
     UNION ALL SELECT 'salesReturn', h.id, h.salesrt_date, l.prod_id, -SUM(l.qty) FROM sales_return_mas h JOIN sales_return_sub l ON l.sales_rt_id = h.id
     WHERE h.inv_id = ? AND COALESCE(h.created_at, '') = '' AND h.del_flag = 0 AND l.del_flag = 0 GROUP BY h.id, h.salesrt_date, l.prod_id`,
    inv_date,
    id,
    id,
  )
  for (const { kind, prod_id, qty, doc_id, ...move } of lines) {
    const day = move.day.slice(0, 10)
    const [sum] = await db.query<{ id: number; qty: number; batch_id: number }>(
      `SELECT id, qty, batch_id FROM stock_use_mas WHERE kind IN ('mixed', '') AND prod_id = ? AND use_date >= ? AND use_date < ? AND del_flag = 0 ORDER BY id LIMIT 1`,
      prod_id,
      day,
      endOf(day),
    )
    if (!sum && kind === 'sale') continue // nothing had left for it
    const own = { prod_id, batch_id: sum?.batch_id || (await newestBatch(db, prod_id)), day, created_usr }
    // Other programs, whose new rows have no kind, read only rows above 0: the sum itself gets smaller.
    if (sum) await db.update('stock_use_mas', { id: sum.id }, { qty: Number((sum.qty - qty).toFixed(4)) })
    else await bookStock(db, 'mixed', { ...own, qty: -qty }, true)
    await bookStock(db, kind, { ...own, qty, doc_id }, true)
  }
  await db.update('bill_mas', { id }, { stock_skip: 0 })
}

export interface Transfer {
  stk_trans_date: Day
  /** 0 is the main outlet, any other a godown. */
  from_stk: number
  to_stk: number
  items: { prod_id: number; prod_qty: number }[]
  created_usr: number
  created_at?: string
}

/** Moves goods from one place to another, and returns the transfer's id. Throws a `Refusal` when less is available. */
export async function transferStock(db: Database, { items, ...transfer }: Transfer) {
  const { from_stk: place, to_stk, stk_trans_date: day } = transfer
  if (place === to_stk) throw new Refusal('From and To location cannot be the same')
  await beforeMoving(db, 'transfer', day)
  // What arrives lies behind all that came in the same second.
  const stk_trans_id = await db.insert('stk_transfer_mas', { ...transfer, moment: `${moment(day)}.9` })
  for (const { prod_id, prod_qty } of items) {
    const left = await stockOf(db, prod_id, day, { place })
    if (!(prod_qty > 0) || prod_qty > left + 1e-9) {
      const [product] = await db.query<{ prod_name: string }>('SELECT prod_name FROM prod_mas WHERE id = ?', prod_id)
      throw new Refusal(`${product?.prod_name ?? `Product ${prod_id}`} has only ${left} available`)
    }
    await writeTransferred(db, { id: stk_trans_id, day, place }, prod_id, await shared(db, prod_id, { qty: prod_qty }, place))
  }
  return stk_trans_id
}

interface Transferred {
  id: number
  day: Day
  /** The place that the goods leave. */
  place: number
}

/** Writes the lines of a transfer. Goods arrive at what they cost when they left, and the oldest leave first. `cost`: for those of which the place had none. */
async function writeTransferred(db: Database, { id, day, place }: Transferred, prod_id: number, batches: (BatchLine & { cost?: number })[]) {
  const before = await db.query<Moved>(
    `SELECT * FROM ${stockMoves} m WHERE prod_id = ? AND ${movedAt(place)} AND ${movesGoods} AND moment < ? AND NOT (kind = 'transfer' AND moment >= ? AND doc > ?)
     ORDER BY moment, id`,
    prod_id,
    endOf(day),
    day,
    id,
  )
  const { layers, newest } = layersOf(before)
  for (const { batch_id, qty, cost = newest } of batches)
    for (let left = qty; left > 0; ) {
      const [oldest = { qty: left, cost }] = layers
      const prod_qty = Number(Math.min(left, oldest.qty).toFixed(4))
      if (prod_qty > 0) await db.insert('stk_transfer_det', { stk_trans_id: id, prod_id, batch_id, prod_qty, stock_amt: oldest.cost })
      left = Number((left - prod_qty).toFixed(4))
      oldest.qty -= prod_qty
      if (oldest.qty < 0.0001) layers.shift()
    }
}

/** Corrects what transferred goods cost since a day, after what came in, or its cost, has changed. */
async function costTransfers(db: Database, prod_id: number, since: Day) {
  const moved = await db.query<Transferred & { batch_id: number; qty: number; cost: number }>(
    `SELECT t.id, t.stk_trans_date AS day, t.from_stk AS place, d.batch_id, SUM(d.prod_qty) AS qty, MAX(d.stock_amt) AS cost
     FROM stk_transfer_det d JOIN stk_transfer_mas t ON t.id = d.stk_trans_id WHERE d.prod_id = ? AND d.del_flag = 0 AND t.stk_trans_date >= ?
     GROUP BY t.id, t.stk_trans_date, t.from_stk, d.batch_id ORDER BY t.stk_trans_date, t.id, MIN(d.id)`,
    prod_id,
    since,
  )
  for (const batches of groupsOf(moved, ({ id }) => id).values()) {
    await db.remove('stk_transfer_det', { stk_trans_id: batches[0].id, prod_id })
    await writeTransferred(db, batches[0], prod_id, batches)
  }
}

/**
 * Call this before goods move on a day. Refuses a closed year, and drops the values of the stock that were kept for that day and later ones (`stock_worth`).
 * `isKnown`: the stock has the movement already, which a day outside of all years allows.
 */
async function beforeMoving(db: Database, kind: Moved['kind'], day: Day, isKnown = false) {
  if (kind === 'hold' || kind === 'release') return
  await (isKnown ? needChangeable : needOpenYear)(db, day)
  for (const { id } of await db.query<{ id: number }>('SELECT id FROM stock_worth WHERE day >= ?', day)) await db.remove('stock_worth', { id })
}
