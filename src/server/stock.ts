// Stock: what comes in without a purchase, what the business uses up, what moves between places, and what runs low.
import { type Database, inOneText } from '../books/database.ts'
import {
  bookStock,
  correctStock,
  endOf,
  keptCost,
  keptUnit,
  movesGoods,
  placeOf,
  placeOfBill,
  stockMoves,
  stockOf,
  stockOn,
  transferStock,
  unbookStock,
} from '../books/stock.ts'
import { activeYear, lockOn } from '../books/years.ts'
import { addDays, type Day, storedTime, today } from '../toolkit/rules/calendar.ts'
import { done, refuse, type Subsystem } from './answers.ts'
import { onTheWay } from './eway.ts'
import { goodsPages, opensOne } from './menus.ts'
import { openings, setOpeningStock, withBatch } from './products.ts'
import { settingOf } from './settings.ts'
import { stockReports } from './stock-reports.ts'
import { columns } from './tables.ts'

/** SQL: products that have stock, unlike services. */
const goods = 'p.del_flag = 0 AND p.ledg_stat = 0'

const usedOn = 'prod_id = ? AND place = ? AND moment >= ? AND moment < ?'

const openingIsOn = async (db: Database) => (await settingOf(db, 'opening_stock_enabled')) === '1'

const lowStock = (db: Database, day: Day) =>
  db.query(
    `SELECT p.id AS prod_id, p.prod_name, COALESCE(s.qty, 0) AS available, l.min_qty AS "limit", ${keptUnit} AS uom
     FROM low_stock_mas l JOIN prod_mas p ON p.id = l.prod_id LEFT JOIN ${stockOn()} s ON s.prod_id = p.id
     WHERE ${goods} AND l.del_flag = 0 AND COALESCE(s.qty, 0) < l.min_qty ORDER BY p.prod_name`,
    endOf(day),
  )

export const stock: Subsystem = {
  tables: {
    stock_mas: columns({
      entered: true,
      keeps: { created_godown_id: 'stock entries' },
      whole: 'doc_id pur_id prod_id batch_id created_usr',
      money: 'qty stock_amt',
      text: 'kind stock_date',
    }),
    stock_use_mas: columns({
      entered: true,
      keeps: { prod_id: 'stock entries', created_godown_id: 'stock entries' },
      whole: 'doc_id batch_id created_usr',
      money: 'qty',
      text: 'kind use_date',
    }),
    stk_transfer_mas: columns({
      entered: true,
      keeps: { from_stk: 'stock transfers', to_stk: 'stock transfers' },
      whole: `created_usr ${onTheWay.whole}`,
      text: `stk_trans_date moment created_at ${onTheWay.text}`,
    }),
    stk_transfer_det: columns({ entered: true, keeps: { prod_id: 'stock transfers' }, whole: 'stk_trans_id batch_id', money: 'prod_qty stock_amt' }),
    stock_worth: columns({ entered: true, money: 'value', text: 'day moved' }),
    low_stock_mas: columns({ whole: 'prod_id', money: 'min_qty' }),
  },
  indexes: {
    stock_mas: ['prod_id', 'doc_id', 'batch_id'],
    stock_use_mas: ['prod_id', 'doc_id', 'batch_id'],
    stk_transfer_det: ['prod_id'],
    low_stock_mas: ['prod_id'],
  },
  // The value lacked what orders keep back, and opening stock counted a day too early.
  mends: { 'stock is worth what lies there': db => db.remove('stock_worth', {}) },
  answers: {
    ...stockReports,

    // Without a place the request means the one that the bill takes its goods from.
    getTotalPlateByProduct_desk: async ({ prod_id, inv_date, godown_id, exclude_so_id, bill_mas_id }, { db, user }) =>
      done(undefined, {
        total_plate: await stockOf(db, prod_id, inv_date || today(new Date()), {
          place: godown_id === undefined ? await placeOfBill(db, bill_mas_id, user.id) : godown_id || 0,
          heldBy: Number(exclude_so_id) || 0,
        }),
      }),

    getAllProductsForStock_desk: async (_request, { db }) =>
      done(await db.query(`SELECT p.id, p.prod_name, ROUND(${keptCost}, 2) AS cp FROM ${withBatch} WHERE ${goods} ORDER BY p.prod_name`)),
    getAllProductsForUse_desk: async ({ selected_date }, { db, user }) =>
      done(
        await db.query(
          `SELECT p.id, p.prod_name, COALESCE(s.qty, 0) AS available_stock FROM prod_mas p
           LEFT JOIN ${stockOn(await placeOf(db, user.id))} s ON s.prod_id = p.id WHERE ${goods} ORDER BY p.prod_name`,
          endOf(selected_date || today(new Date())),
        ),
      ),
    getStockEntriesByDate_desk: async ({ date }, { db, user }) =>
      done(
        await db.query(
          `SELECT s.id, s.prod_id, p.prod_name, s.qty, s.stock_amt, s.stock_date FROM stock_mas s JOIN prod_mas p ON p.id = s.prod_id
           WHERE s.kind = 'entry' AND s.created_godown_id = ? AND s.del_flag = 0 AND s.stock_date >= ? AND s.stock_date < ? ORDER BY s.stock_date, s.id`,
          await placeOf(db, user.id),
          date,
          endOf(date),
        ),
      ),
    async saveStockRow_desk({ data: { id, prod_id, qty, amt, date } }, { db, user }) {
      if (!(Number(qty) > 0 && Number(amt) > 0)) return refuse('Enter quantity and amount')
      const row = { qty: Number(qty), cost: Number(amt) }
      if (id) {
        await correctStock(db, 'entry', Number(id), row)
        return done()
      }
      const move = { ...row, prod_id: Number(prod_id), day: date, place: await placeOf(db, user.id), created_usr: user.id }
      return done(undefined, { insertId: await bookStock(db, 'entry', move) })
    },

    // What the business itself uses up: one figure for each product, day and place.
    getUseByDate_desk: async ({ date }, { db, user }) =>
      done(
        await db.query(
          `SELECT prod_id, SUM(qty) AS qty FROM ${stockMoves} m WHERE kind = 'use' AND place = ? AND moment >= ? AND moment < ? GROUP BY prod_id`,
          await placeOf(db, user.id),
          date,
          endOf(date),
        ),
      ),
    async getUsedQtyByDateProduct_desk({ prod_id, date }, { db, user }) {
      const [used] = await db.query<{ qty: number }>(
        `SELECT COALESCE(SUM(qty), 0) AS qty FROM ${stockMoves} m WHERE kind = 'use' AND ${usedOn}`,
        prod_id,
        await placeOf(db, user.id),
        date,
        endOf(date),
      )
      return done(undefined, used)
    },
    async saveStockUseRow_desk({ data: { prod_id, qty, date } }, { db, user }) {
      if (!(Number(qty) >= 0)) return refuse('Enter the quantity')
      const place = await placeOf(db, user.id)
      const [before] = await unbookStock(db, 'use', usedOn, Number(prod_id), place, date, endOf(date))
      await bookStock(db, 'use', { prod_id: Number(prod_id), qty: Number(qty), day: date, place, created_usr: user.id, firstMoment: before?.moment })
      return done()
    },

    /** Returns what runs low, to users who may see goods. Every page asks for it. */
    async getLowStockStatus_desk(_request, { db, user }) {
      if (!(await opensOne(db, user, goodsPages))) return done(undefined, { enabled: false, limits: {}, alerts: [] })
      const limits = await db.query<{ prod_id: number; min_qty: number }>('SELECT prod_id, min_qty FROM low_stock_mas WHERE del_flag = 0')
      return done(undefined, {
        enabled: limits.length > 0,
        limits: Object.fromEntries(limits.map(({ prod_id, min_qty }) => [prod_id, min_qty])),
        alerts: limits.length > 0 ? await lowStock(db, today(new Date())) : [],
      })
    },
    async setLowStockLimit_desk({ prod_id, min_qty }, { db }) {
      await db.remove('low_stock_mas', { prod_id })
      if (min_qty !== null) await db.insert('low_stock_mas', { prod_id, min_qty })
      return done()
    },

    async getMyStockLocation_desk(_request, { db, user }) {
      const place = await placeOf(db, user.id)
      const [found] = place
        ? await db.query("SELECT id AS loc_id, godown_name AS name, 'godown' AS loc_type FROM godown_mas WHERE id = ?", place)
        : await db.query("SELECT 0 AS loc_id, org_name AS name, 'org' AS loc_type FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1")
      return done(found ?? null)
    },
    getStockTransferProducts_desk: async ({ godown_id, trans_date }, { db }) =>
      done(
        await db.query(
          `SELECT p.id, p.prod_name, COALESCE(c.codes, '') AS prod_codes, COALESCE(s.qty, 0) AS available_stock FROM prod_mas p
           LEFT JOIN (SELECT prod_id, ${inOneText('prod_code', ' ')} AS codes FROM prod_batch WHERE del_flag = 0 AND prod_code <> '' GROUP BY prod_id) c ON c.prod_id = p.id
           LEFT JOIN ${stockOn(Number(godown_id) || 0)} s ON s.prod_id = p.id WHERE ${goods} ORDER BY p.prod_name`,
          endOf(trans_date),
        ),
      ),
    getStockTransfers_desk: async (_request, { db }) =>
      done(
        await db.query(
          `SELECT t.id, t.stk_trans_date, t.from_stk, t.to_stk, f.godown_name AS from_godown_name, g.godown_name AS to_godown_name, t.eway_bill_no,
             COUNT(DISTINCT d.prod_id) AS item_count, ROUND(SUM(d.prod_qty), 4) AS total_qty
           FROM stk_transfer_mas t JOIN stk_transfer_det d ON d.stk_trans_id = t.id
           LEFT JOIN godown_mas f ON f.id = t.from_stk LEFT JOIN godown_mas g ON g.id = t.to_stk
           WHERE t.del_flag = 0 GROUP BY t.id ORDER BY t.stk_trans_date DESC, t.id DESC`,
        ),
      ),
    async getStockTransferById_desk({ id }, { db }) {
      const [transfer] = await db.query(
        'SELECT id, stk_trans_date, eway_bill_no, eway_valid_till, eway_pdf, vehicle_no, distance FROM stk_transfer_mas WHERE id = ? AND del_flag = 0',
        id,
      )
      if (!transfer) return refuse('This transfer no longer exists')
      const items = await db.query(
        `SELECT d.prod_id, p.prod_name, ROUND(SUM(d.prod_qty), 4) AS prod_qty FROM stk_transfer_det d LEFT JOIN prod_mas p ON p.id = d.prod_id
         WHERE d.stk_trans_id = ? GROUP BY d.prod_id, p.prod_name ORDER BY MIN(d.id)`,
        id,
      )
      return done({ ...transfer, items })
    },
    async addStockTransfer_desk({ stk_trans_date, from_stk, to_stk, items }, { db, user }) {
      if (from_stk !== (await placeOf(db, user.id))) return refuse('Goods can only be transferred from your own location')
      if (!items?.length) return refuse('Add at least one product to transfer')
      if (Number(to_stk) && !(await db.find('godown_mas', { id: Number(to_stk), del_flag: 0 })).length) return refuse('This location no longer exists')
      const transfer = { stk_trans_date, from_stk, to_stk: Number(to_stk), created_usr: user.id, created_at: storedTime(new Date()) }
      return done(undefined, { stk_trans_id: await transferStock(db, { ...transfer, items }) })
    },

    async getOpeningStockList_desk(_request, { db }) {
      const rows = await db.query<{ day: Day | null }>(
        `SELECT p.id AS prod_id, p.prod_name, b.barcode, b.prod_code, ${keptUnit} AS uom, ${keptCost} AS rate,
           COALESCE(o.qty, 0) AS op_qty, COALESCE(o.stock_amt, 0) AS op_amt, o.day, CASE WHEN o.day IS NULL THEN COALESCE(s.qty, 0) ELSE 0 END AS carried
         FROM ${withBatch} LEFT JOIN ${openings} o ON o.prod_id = p.id LEFT JOIN ${stockOn(undefined, movesGoods)} s ON s.prod_id = p.id
         WHERE ${goods} ORDER BY p.prod_name`,
        endOf(addDays((await activeYear(db)).from_dt, -1)),
      )
      const locks = new Map<Day | null, string>([[null, '']])
      for (const { day } of rows) if (day && !locks.has(day)) locks.set(day, await lockOn(db, day))
      return done({ enabled: await openingIsOn(db), rows: rows.map(({ day, ...row }) => ({ ...row, has_opening: day !== null, locked: locks.get(day) })) })
    },
    async saveOpeningStockBulk_desk({ rows }, { db }) {
      if (!(await openingIsOn(db))) return refuse('Opening Stock is off')
      const counts = { added: 0, updated: 0 }
      for (const { prod_id, qty } of rows) counts[await setOpeningStock(db, prod_id, qty)]++
      return done(counts)
    },
  },
}
