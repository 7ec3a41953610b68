// Guests who order from their phones: a party's visit with its PIN, and the one sales order that all of its orders go into.

import { salePricing } from '../billing/rules/pricing.ts'
import { billRows } from '../books/bills.ts'
import { among, type Database } from '../books/database.ts'
import { saveOrder } from '../books/orders.ts'
import { entryDay } from '../books/years.ts'
import type { Product } from '../masters/operations.ts'
import { walkIn } from '../masters/rules/party.ts'
import { dishPrice, orderedHere } from '../pos/rules/guests.ts'
import { extraOf } from '../pos/rules/tables.ts'
import { storedTime } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { roundMoney, roundQuantity } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, refuse, type Subsystem } from './answers.ts'
import { pricingOf } from './beats.ts'
import { areasOf } from './dining.ts'
import { orderFigures } from './order-figures.ts'
import { running } from './pos.ts'
import { listedProduct, withBatch } from './products.ts'
import { columns } from './tables.ts'

/** How long guests can't order while their bill is made, if the counter doesn't renew the pause. */
const PAUSE_MS = 15_000

export interface Visit {
  id: number
  table_id: number
  party_no: number
  pin: string
  /** 0 until the guests have ordered. */
  so_mas_id: number
  paused_until: string
  created_usr: number
}

/** Returns the visits of guests that aren't over, each with the `total` of its order. */
export const openVisits = (db: Database) =>
  db.query<Visit & { total: number }>(
    `SELECT v.*, COALESCE(o.grand_tot_amt, 0) AS total FROM table_visit_mas v LEFT JOIN so_mas o ON o.id = v.so_mas_id
     WHERE v.closed = 0 AND v.del_flag = 0 AND (v.so_mas_id = 0 OR o.del_flag = 0) ORDER BY v.id`,
  )

export interface Ordered {
  prod_id: number
  qty: number
  price: number
  disc_percentage: number
}
/** Returns a function that takes the id of one of these sales orders, and gives a row for each ordered product. The row has the product's whole quantity. */
export async function orderedIn(db: Database, orders: readonly number[]) {
  const lines = await db.query<Ordered & { bill_mas_id: number }>(
    `SELECT bill_mas_id, prod_id, qty, price, disc_percentage FROM so_det WHERE bill_mas_id IN ${among(orders)} AND del_flag = 0 ORDER BY id`,
  )
  const byOrder = groupsOf(lines, ({ bill_mas_id }) => bill_mas_id)
  return (id: number) => {
    const byProduct = new Map<number, Ordered>()
    for (const { prod_id, qty, price, disc_percentage } of byOrder.get(id) ?? []) {
      const before = byProduct.get(prod_id)
      if (before) before.qty = roundQuantity(before.qty + qty)
      else byProduct.set(prod_id, { prod_id, qty, price, disc_percentage })
    }
    return [...byProduct.values()]
  }
}
/** Returns what the guests of a visit have ordered so far: a row for each product, with its whole quantity. */
export const orderedOn = async (db: Database, { so_mas_id }: Pick<Visit, 'so_mas_id'>) => (await orderedIn(db, [so_mas_id]))(so_mas_id)

/**
 * Returns a Map from a product's id to what the dish costs guests. Deleted products are missing. `extra`: the rupees that each dish costs more in the guests'
 * area.
 */
export async function dishPrices(db: Database, ids: readonly number[], extra = 0) {
  const { gst_ok: taxed, price_incl: inclusive, mrp_pricing: mrpEnabled } = await pricingOf(db)
  const pricing = salePricing({ inclusive }, { taxed, mrpEnabled })
  const products = await db.query<Product>(`SELECT ${listedProduct} FROM ${withBatch} WHERE p.del_flag = 0 AND p.id IN ${among(ids)}`)
  return new Map(products.map(product => [product.id, dishPrice(product, extra, pricing)]))
}

/** An order with more dishes. Those ordered before keep their price, for the guests have seen it. */
async function withMore(db: Database, ordered: readonly Ordered[], wanted: readonly Pick<Ordered, 'prod_id' | 'qty'>[], extra?: number) {
  const all = ordered.map(row => ({ ...row }))
  const prices = await dishPrices(
    db,
    wanted.map(({ prod_id }) => prod_id),
    extra,
  )
  for (const { prod_id, qty } of wanted) {
    const found = prices.get(prod_id)
    if (!found || !(qty > 0)) throw new Refusal('One of these dishes can’t be ordered any more')
    const before = all.find(row => row.prod_id === prod_id)
    const { price, disc_percentage } = found
    if (before) before.qty = roundQuantity(before.qty + qty)
    else all.push({ prod_id, qty, price, disc_percentage })
  }
  return all
}

/** Saves a sales order at prices with GST and returns its id and number. Without an `id` it is a new one. */
async function keep(db: Database, ordered: readonly Ordered[], id: number | null, created_usr: number, spec_note?: string) {
  const items = ordered.map(({ price: rate, disc_percentage: disc_per, ...item }) => {
    const disc_amt = roundMoney(roundMoney((rate * disc_per) / 100) * item.qty)
    return { ...item, rate, disc_per, disc_amt }
  })
  const { totals, isKnown: _gone, ...figures } = await orderFigures(db, items, true)
  const invDate = await entryDay(db)
  if (id) await db.update('so_mas', { id }, { inv_date: invDate }) // the year in which the guests began to order may be closed since
  return saveOrder(db, id, billRows({ customerId: walkIn, invDate, totals: { ...totals, spec_note }, ...figures }), created_usr)
}

/**
 * Adds the dishes that guests have chosen on a phone to their table's order, and returns their visit. Throws a `Refusal` for a wrong PIN, and while the bill is
 * being made.
 */
export async function orderAtTable(db: Database, { table_id, pin }: Pick<Visit, 'table_id' | 'pin'>, wanted: readonly Pick<Ordered, 'prod_id' | 'qty'>[]) {
  const visit = (await openVisits(db)).find(visit => visit.table_id === table_id && visit.pin === pin.trim())
  if (!visit) throw new Refusal('This PIN is not right, or no longer works. Ask your waiter.')
  if (visit.paused_until > storedTime(new Date())) throw new Refusal('Your bill is being made. Ask your waiter.')
  const [table] = await db.find('dining_table_mas', { id: visit.table_id })
  const area = (await areasOf(db)).find(({ area_name }) => area_name === table?.area)
  const ordered = await withMore(db, await orderedOn(db, visit), wanted, area && extraOf(area))
  const { id } = await keep(db, ordered, visit.so_mas_id || null, visit.created_usr)
  await db.update('table_visit_mas', { id: visit.id }, { so_mas_id: id })
  return { ...visit, so_mas_id: id }
}

/** Saves an order from the company's website and returns its id and number. `who`: the customer, whom the order's note names. */
export const orderOnline = async (db: Database, who: string, wanted: readonly Pick<Ordered, 'prod_id' | 'qty'>[]) =>
  keep(db, await withMore(db, [], wanted), null, 1, `Ordered online by ${who}`)

const visitOf = async (db: Database, id: unknown) => (await db.find('table_visit_mas', { id: Number(id) }))[0]
const partyOf = (sent: unknown) => Number(sent) || 1

export const visits: Subsystem = {
  tables: {
    table_visit_mas: columns({ entered: true, whole: 'table_id party_no so_mas_id bill_id closed created_usr', text: 'pin paused_until created_at' }),
  },

  answers: {
    async openQrVisit_desk({ table_id, party_no }, { db, user }) {
      const party = partyOf(party_no)
      const open = await openVisits(db)
      const known = open.find(visit => visit.table_id === table_id && visit.party_no === party)
      if (known) return done({ visit_id: known.id, pin: known.pin, party_no: party })
      if ((await db.find('dining_table_mas', { id: table_id, stat: 1, del_flag: 0 })).length === 0) return refuse('This table no longer exists')
      const orders = await db.query(`SELECT h.id FROM ${running} h WHERE h.table_id = ? AND h.party_no = ?`, table_id, party)
      if (orders.length > 0) return refuse(orderedHere)
      const pins = new Set(open.map(({ pin }) => pin))
      let pin = ''
      do pin = String(1000 + Math.floor(Math.random() * 9000))
      while (pins.has(pin))
      const row = { table_id, party_no: party, pin, created_usr: user.id, created_at: storedTime(new Date()) }
      return done({ visit_id: await db.insert('table_visit_mas', row), pin, party_no: party })
    },
    /** Returns the order of the party's open visit, which may be another visit than the counter knows. */
    async readQrVisitOrder_desk({ visit_id }, { db }) {
      const asked = await visitOf(db, visit_id)
      const now = (await openVisits(db)).find(visit => visit.table_id === asked?.table_id && visit.party_no === asked.party_no)
      return done(now ? { visit_id: now.id, pin: now.pin, items: await orderedOn(db, now) } : { visit_id: 0, pin: '', items: [] })
    },
    async pauseQrVisit_desk({ visit_id, pause }, { db }) {
      const visit = (await openVisits(db)).find(({ id }) => id === visit_id)
      if (!visit) return refuse('The guests’ order was closed elsewhere')
      await db.update('table_visit_mas', { id: visit.id }, { paused_until: pause ? storedTime(new Date(Date.now() + PAUSE_MS)) : '' })
      return done({ items: await orderedOn(db, visit) })
    },
    async closeQrVisit_desk({ visit_id, bill_id }, { db }) {
      await db.update('table_visit_mas', { id: visit_id }, { closed: 1, bill_id: Number(bill_id) || 0 })
      return done()
    },
    async findQrVisitOfOrder_desk({ so_mas_id }, { db }) {
      const visit = (await openVisits(db)).find(visit => visit.so_mas_id > 0 && visit.so_mas_id === so_mas_id)
      if (!visit) return done(null)
      const { id: visit_id, table_id, party_no } = visit
      const held = await db.query<{ hold_key: string; entry: string }>(
        'SELECT hold_key, entry FROM pos_hold_mas WHERE table_id = ? AND party_no = ? AND status < 2 AND del_flag = 0',
        table_id,
        party_no,
      )
      const order = held.find(({ entry }) => JSON.parse(entry).soSync?.visitId === visit_id)
      return done({ visit_id, so_mas_id: visit.so_mas_id, table_id, party_no, ...(order && { hold_key: order.hold_key }) })
    },
  },
}
