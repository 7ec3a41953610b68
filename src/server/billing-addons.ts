// What the Sales page asks for beyond the bill on its screen: earlier bills, prices and contacts.
import type { Kind, Listed, Step } from '../billing-addons/rules/adjacent.ts'
import type { BuyHistory, EarlierBill } from '../billing-addons/rules/buy-history.ts'
import { type Database, dayPart } from '../books/database.ts'
import { ofBills, returnable } from '../books/returns.ts'
import { keptUnit } from '../books/stock.ts'
import { walkIn } from '../masters/rules/party.ts'
import { today } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { roundQuantity } from '../toolkit/rules/inr.ts'
import { done, refuse, type Subsystem } from './answers.ts'

const documents: Record<Kind, string> = { sale: 'bill_mas', purchase: 'pur_order_mas', fee: 'edu_bill_mas' }
const listed = (db: Database, kind: Kind) => db.query<{ id: number } & Listed>(`SELECT id, inv_num, inv_date, del_flag FROM ${documents[kind]}`)

/** The id of the document before or after another, without reading them all. Null at either end. */
async function beside(db: Database, table: string, { invoiceId, direction, order, baseDate }: Step) {
  const [way, sort] = direction === 'next' ? ['>', 'ASC'] : ['<', 'DESC']
  const day = dayPart('inv_date')
  const first = async (where: string, by: string, ...values: (string | number)[]) =>
    (await db.query<{ id: number }>(`SELECT id FROM ${table} WHERE del_flag = 0 AND ${where} ORDER BY ${by} LIMIT 1`, ...values))[0] ?? null
  if (order !== 'date') return invoiceId || direction === 'prev' ? first(`id ${way} ?`, `id ${sort}`, invoiceId ?? Number.MAX_SAFE_INTEGER) : null
  const [now] = invoiceId ? await db.query<{ day: string }>(`SELECT ${day} AS day FROM ${table} WHERE id = ?`, invoiceId) : [{ day: baseDate ?? '' }]
  return now ? first(`(${day}, id) ${way} (?, ?)`, `${day} ${sort}, id ${sort}`, now.day, invoiceId ?? Number.MAX_SAFE_INTEGER) : null
}

interface HistoryLine {
  bill_id: number
  inv_num: string
  inv_date: string
  prod_id: number
  qty: number
  price: number
  prod_name: string
  uom: string
  /** What he has paid for the line, with tax if the bill's prices include it. 0 for what he got free. */
  paid: number
}

const DAY_MS = 86_400_000
const daysTo = (day: string) => Math.round((Date.parse(today(new Date())) - Date.parse(day.slice(0, 10))) / DAY_MS)

/**
 * What a customer buys, and how often. `lines`: all that he has bought, the newest first. A product that was bought twice has a usual time between two
 * purchases.
 */
function buyHistory(lines: HistoryLine[]): BuyHistory {
  const bills = groupsOf(lines, ({ bill_id }) => bill_id)
  const products = groupsOf(lines, ({ prod_id }) => prod_id)
  return {
    summary: { bills: bills.size, last_days_ago: lines[0] ? daysTo(lines[0].inv_date) : null },
    products: [...products.values()].map(bought => {
      const [last] = bought
      const onLast = bought.filter(({ bill_id }) => bill_id === last.bill_id) // a product that was sold from several batches has several lines
      const days = [...new Map(bought.map(({ bill_id, inv_date }) => [bill_id, daysTo(inv_date)])).values()]
      const gap = days.length > 1 ? (days.at(-1)! - days[0]!) / (days.length - 1) : null
      return {
        prod_id: last.prod_id,
        prod_name: last.prod_name,
        uom: last.uom,
        last_qty: roundQuantity(onLast.reduce((sum, { qty }) => sum + qty, 0)),
        last_price: last.price,
        days_ago: days[0]!,
        last_inv_date: last.inv_date,
        last_inv_num: last.inv_num,
        last_bill_id: last.bill_id,
        times: days.length,
        avg_gap_days: gap,
        avg_qty: bought.reduce((sum, { qty }) => sum + qty, 0) / days.length,
        due: gap !== null && gap > 0 && days[0]! >= gap,
      }
    }),
    bills: [...bills.values()].slice(0, 25).map(sold => ({
      bill_id: sold[0].bill_id,
      inv_num: sold[0].inv_num,
      inv_date: sold[0].inv_date,
      days_ago: daysTo(sold[0].inv_date),
      items: sold.map(({ prod_id, qty, prod_name }) => ({ prod_id, qty, prod_name })),
    })),
  }
}

/** A customer's bills since a day, with what he has kept of them. */
async function keptSince(db: Database, lines: readonly HistoryLine[], since: string): Promise<EarlierBill[]> {
  const recent = lines.filter(({ inv_date }) => inv_date.slice(0, 10) >= since)
  const kept = await returnable(db, 'salesReturn', ofBills([...new Set(recent.map(({ bill_id }) => bill_id))]))
  const itemsOf = groupsOf(kept, ({ bill_id }) => bill_id)
  return [...groupsOf(recent, ({ bill_id }) => bill_id)].map(([bill_id, [{ inv_num, inv_date }]]) => ({
    bill_id,
    inv_num,
    inv_date,
    days_ago: daysTo(inv_date),
    items: (itemsOf.get(bill_id) ?? []).flatMap(({ prod_id, qty, returned_qty }) => {
      const left = roundQuantity(qty - returned_qty)
      return left > 0 ? { prod_id, qty: left } : []
    }),
  }))
}

export const billingAddons: Subsystem = {
  tables: {},
  answers: {
    getAdjacentInvoice_desk: async ({ kind, ...step }, { db }) => done(await beside(db, documents[kind as Kind] ?? documents.sale, step as Step)),
    async getPartyLastPrices_desk({ cus_id, exclude_bill_id }, { db }) {
      const lines = await db.query<{ prod_id: number }>(
        `SELECT d.prod_id, d.price - d.area_extra AS price, m.gst_price_mode, d.productDiscount / d.qty AS disc_per_unit, d.disc_percentage,
           CASE WHEN d.mrp = d.price THEN d.mrp - d.area_extra ELSE d.mrp END AS mrp, m.inv_num, m.inv_date
         FROM bill_det d JOIN bill_mas m ON m.id = d.bill_mas_id
         WHERE m.cus_id = ? AND m.id <> ? AND m.sales_type = 0 AND m.del_flag = 0 AND d.del_flag = 0 AND d.qty > 0
           AND d.price * d.qty - d.productDiscount > 0.005 ORDER BY ${dayPart('m.inv_date')}, m.id, d.id`, // not what he got free
        cus_id,
        exclude_bill_id,
      )
      return done(undefined, { enabled: true, prices: Object.fromEntries(lines.map(({ prod_id, ...last }) => [prod_id, last])) })
    },
    async getPartyBuyHistory_desk({ cus_id, exclude_bill_id, since }, { db }) {
      const lines = await db.query<HistoryLine>(
        `SELECT m.id AS bill_id, m.inv_num, m.inv_date, d.prod_id, d.qty, d.price - d.area_extra AS price, p.prod_name, ${keptUnit} AS uom,
           ROUND(d.price * d.qty - d.productDiscount, 2) AS paid
         FROM bill_det d JOIN bill_mas m ON m.id = d.bill_mas_id JOIN prod_mas p ON p.id = d.prod_id
         WHERE m.cus_id = ? AND m.id <> ? AND m.sales_type = 0 AND m.del_flag = 0 AND d.del_flag = 0 ORDER BY ${dayPart('m.inv_date')} DESC, m.id DESC, d.id`,
        cus_id,
        exclude_bill_id,
      )
      const history = buyHistory(lines.filter(({ paid }) => paid > 0)) // a gift would be charged when all of a bill is ordered again
      return done(undefined, since ? { ...history, bills: await keptSince(db, lines, since) } : history)
    },
    getWalkinContacts_desk: async (_request, { db }) =>
      done(
        await db.query(
          `SELECT walkin_phone AS phone, walkin_name AS name, walkin_addr AS addr FROM bill_mas
           WHERE cus_id = ${walkIn} AND del_flag = 0 AND (walkin_phone <> '' OR walkin_name <> '') GROUP BY phone, name, addr ORDER BY MAX(id) DESC`,
        ),
      ),
    async reassignWalkinInvoice_desk({ inv_id, new_cus_id }, { db }) {
      const [bill] = await db.query<{ cus_id: number }>('SELECT cus_id FROM bill_mas WHERE id = ? AND del_flag = 0', Number(inv_id))
      if (bill?.cus_id !== walkIn) return refuse('Only a bill of the walk-in customer can be moved')
      const cus_id = Number(new_cus_id) || 0
      if ((await db.find('cus_mas', { id: cus_id, del_flag: 0 })).length === 0) return refuse('This customer no longer exists')
      await db.update('bill_mas', { id: Number(inv_id) }, { cus_id })
      for (const linked of ['acc_mas', 'exp_mas', 'sales_return_mas', 'sales_return_acc'])
        await db.update(linked, { inv_id: Number(inv_id), cus_id: walkIn }, { cus_id })
      return done()
    },
    getInvoiceList_desk: async (_request, { db }) => done(await listed(db, 'sale')),
  },
}
