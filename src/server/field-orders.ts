// Orders that salesmen take at a customer's shop, and new shops that they enter on the way.
import type { BeatProduct } from '../beats/operations.ts'
import { billRows } from '../books/bills.ts'
import type { Database } from '../books/database.ts'
import { closeOrder, missingProducts, saveOrder } from '../books/orders.ts'
import { endOf, stockOn } from '../books/stock.ts'
import { entryDay } from '../books/years.ts'
import { today } from '../toolkit/rules/calendar.ts'
import { lineRate } from '../trade/rules/trade-math.ts'
import { done, type Request, refuse, type Subsystem } from './answers.ts'
import { addToBeat, openVisitFor, visitFor } from './beat-runs.ts'
import { beatFor, savePlace } from './beats.ts'
import { saveParty } from './masters.ts'
import { orderFigures } from './order-figures.ts'
import { listedProduct, withBatch } from './products.ts'

/** The place whose stock counts for such orders: the main outlet. */
const outlet = 0

/** Products with every typed word in their name, brand, HSN or code, first those with exactly this name. `most`: how many at most. */
async function search(db: Database, typed: string, most: number) {
  const words = typed.trim().toLowerCase().split(/\s+/).filter(Boolean)
  const holds = "INSTR(LOWER(CONCAT_WS(' ', p.prod_name, p.brand_name, p.hsn_code, b.barcode)), ?) > 0"
  const rows = await db.query<Omit<BeatProduct, 'rate' | 'tax'> & { prod_price: number; cgst: number; sgst: number }>(
    `SELECT ${listedProduct}, COALESCE(s.qty, 0) AS stock FROM ${withBatch} LEFT JOIN ${stockOn(outlet)} s ON s.prod_id = p.id
     WHERE p.del_flag = 0 AND p.prod_cat = 0${words.map(() => ` AND ${holds}`).join('')} ORDER BY LOWER(p.prod_name) <> ?, p.prod_name, p.id LIMIT ${Math.min(most || 40, 100)}`,
    endOf(today(new Date())),
    ...words,
    typed.trim().toLowerCase(),
  )
  return rows.map(({ prod_price: rate, cgst, sgst, ...product }) => ({ ...product, rate, tax: lineRate({ cgst, sgst }) }))
}

export const fieldOrders: Subsystem = {
  tables: {},

  answers: {
    beatProducts_desk: async ({ q, limit }, { db }) => done(await search(db, q ?? '', limit)),
    async beatOrderSave_desk({ visit_id, items, spec_note, confirm_short }, { db, user }) {
      const { id, cus_id: customerId } = await openVisitFor(db, user, visit_id)
      if (!items?.length) return refuse('Add at least one product')
      if (items.some(({ qty }) => !(qty > 0))) return refuse('Enter quantity for every product')
      const { isKnown, totals, ...figures } = await orderFigures(db, items)
      if (!isKnown) return refuse('One of these products no longer exists')
      const invDate = await entryDay(db)
      const { header, lines } = billRows({ customerId, invDate, totals: { ...totals, discountReason: '', spec_note }, ...figures })
      const order = await saveOrder(db, null, { header: { ...header, visit_id: id }, lines }, user.id)
      const short = confirm_short ? [] : await missingProducts(db, order.id, invDate)
      if (short.length > 0)
        return refuse('Not enough stock', 409, { data: { short: short.map(({ available: stock, ...product }) => ({ ...product, stock })) } })
      await db.update('beat_visit', { id }, { no_order_reason: '' }) // it was given before the visit was opened again
      return done({ so_num: order.number, grand_tot_amt: totals.grandTotal }, { insertId: order.id })
    },
    async beatOrderCancel_desk({ so_mas_id }, { db, user }) {
      const [order] = await db.query<{ visit_id: number }>('SELECT visit_id FROM so_mas WHERE id = ?', so_mas_id || 0)
      await visitFor(db, user, order?.visit_id)
      await closeOrder(db, so_mas_id, 1, user.id)
      return done(true)
    },
    async beatCustomerAdd_desk({ beat_id, lat, lng, st_id, ...sent }, { db, user }) {
      const beat = await beatFor(db, user, beat_id)
      const [state] = await db.query<Request>('SELECT id AS st_id, st_code AS state_code, st_name AS state_name FROM state_mas WHERE id = ?', st_id)
      const cus_id = await saveParty(db, user, {
        ...sent,
        ...state,
        cus_cat: 0,
      })
      await addToBeat(db, beat.id, cus_id)
      if (lat != null) await savePlace(db, cus_id, { lat, lng })
      return done({ cus_id })
    },
  },
}
