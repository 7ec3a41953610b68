// What the counter asks beyond the bill on its screen.
import { adjacent, type Kind, type Listed } from '../src/billing-addons/rules/adjacent.ts'
import type { Database } from '../src/books/database.ts'
import { done, type Subsystem } from './answers.ts'

const documents: Record<Kind, string> = { sale: 'bill_mas', purchase: 'pur_order_mas' }
const listed = (db: Database, kind: Kind) => db.query<{ id: number } & Listed>(`SELECT id, inv_num, inv_date, del_flag FROM ${documents[kind]}`)

export const billingAddons: Subsystem = {
  tables: {},
  async seed() {},
  answers: {
    getAdjacentInvoice_desk: async ({ kind, ...step }, { db }) =>
      done(adjacent(await listed(db, kind === 'purchase' ? 'purchase' : 'sale'), step as Parameters<typeof adjacent>[1])),
    async getPartyLastPrices_desk({ cus_id, exclude_bill_id }, { db }) {
      const lines = await db.query<{ prod_id: number }>(
        `SELECT d.prod_id, d.price, m.gst_price_mode, d.productDiscount / d.qty AS disc_per_unit, d.disc_percentage, d.mrp, m.inv_num, m.inv_date
         FROM bill_det d JOIN bill_mas m ON m.id = d.bill_mas_id
         WHERE m.cus_id = ? AND m.id <> ? AND m.del_flag = 0 AND d.del_flag = 0 AND d.qty > 0 ORDER BY m.inv_date, m.id, d.id`,
        Number(cus_id),
        Number(exclude_bill_id),
      )
      return done(undefined, { enabled: true, prices: Object.fromEntries(lines.map(({ prod_id, ...last }) => [prod_id, last])) })
    },
    getInvoiceList_desk: async (_request, { db }) => done(await listed(db, 'sale')),
  },
}
