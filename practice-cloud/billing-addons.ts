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
    getInvoiceList_desk: async (_request, { db }) => done(await listed(db, 'sale')),
  },
}
