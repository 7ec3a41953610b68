// Goods that are returned to their supplier under warranty.
import { ofBills } from '../books/returns.ts'
import { cancelWarrantyReturn, idsIn, saveWarrantyReturn, underWarranty, warrantyReturns } from '../books/warranty.ts'
import { done, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

export const warranty: Subsystem = {
  tables: {
    waranty_return_mas: columns({
      entered: true,
      keeps: { cus_id: 'warranty returns' },
      whole: 'created_usr',
      money: 'tot_amt tot_cgst tot_sgst grand_tot_amt',
      text: 'inv_id waranty_date narations created_at',
    }),
    waranty_return_sub: columns({
      entered: true,
      keeps: { prod_id: 'warranty returns' },
      whole: 'sales_rt_id invoice_id',
      money: 'qty price tot_price tot_cgst tot_sgst',
    }),
  },
  indexes: { waranty_return_sub: ['sales_rt_id'] },

  answers: {
    async getInvoiceForWarrantyReturn_desk({ invoiceId, customerId }, { db }) {
      const bills = idsIn(invoiceId)
      const items = await underWarranty(db, bills.length > 0 ? ofBills(bills) : ['b.cus_id = ?', customerId || 0])
      const [customer] = await db.query('SELECT *, state_name AS state FROM cus_mas WHERE id = ?', Number(items[0]?.cus_id ?? customerId) || 0)
      return done(customer ? { customer: { ...customer, inv_date: items.at(-1)?.inv_date }, items } : null)
    },
    async getWarrantyReturnDetail({ sales_rt_id }, { db }) {
      const [mas] = await warrantyReturns(db, sales_rt_id ?? 0)
      if (!mas) return done(null)
      const [customer] = await db.query('SELECT * FROM cus_mas WHERE id = ?', mas.cus_id)
      const items = await db.query(
        `SELECT l.*, p.prod_name, p.brand_name, p.model_name, p.variant,
           (SELECT t.barcode FROM prod_batch t WHERE t.prod_id = l.prod_id AND t.del_flag = 0 ORDER BY t.id DESC LIMIT 1) AS barcode
         FROM waranty_return_sub l JOIN prod_mas p ON p.id = l.prod_id WHERE l.sales_rt_id = ? AND l.del_flag = 0 ORDER BY l.id`,
        mas.id,
      )
      return done({ mas, customer, items })
    },
    getAllWarrantyReturns_desk: async (_request, { db }) => done(await warrantyReturns(db)),
    async saveWarrantyReturnMasSub(request, { db, user }) {
      return done(undefined, { sales_rt_id: await saveWarrantyReturn(db, { ...request, created_usr: user.id }) })
    },
    async cancelWarrantyReturn({ sales_rt_id }, { db }) {
      await cancelWarrantyReturn(db, sales_rt_id)
      return done()
    },
  },
}
