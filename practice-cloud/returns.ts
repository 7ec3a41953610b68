// Goods that come back from customers.
import type { Split } from '../src/books/money.ts'
import { ofBills, refund, returnable, returnCredits, type SentReturn, savedReturn, saveReturn } from '../src/books/returns.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { seedReturns } from './seed/returns.ts'
import { columns } from './tables.ts'

/** Which bills are meant: a list, one, or all of a party. */
const asked = ({ invoiceId, customerId, invoiceIds }: Request) =>
  invoiceIds?.length > 0 || invoiceId ? ofBills(invoiceIds ?? [invoiceId]) : (['b.cus_id = ?', Number(customerId) || 0] as const)

export const returns: Subsystem = {
  tables: {
    sales_return_mas: columns({
      entered: true,
      keeps: { cus_id: 'sales returns' },
      whole: 'inv_id shown_inv_id group_id tax_type created_usr',
      money: 'tot_amt tot_cgst tot_sgst grand_tot_amt',
      text: 'salesrt_date sales_return_inv_num created_at',
    }),
    sales_return_sub: columns({
      entered: true,
      keeps: { prod_id: 'sales returns' },
      whole: 'sales_rt_id',
      money: 'qty price tot_price tot_cgst tot_sgst bill_discount',
    }),
    sales_return_acc: columns({
      entered: true,
      keeps: { org_bank_id: 'sales returns' },
      whole: 'sales_rt_id inv_id cus_id tax_type created_usr',
      money: 'in_cash in_bank in_credit tot_cgst tot_sgst',
      text: 'date bank_ref_no',
    }),
  },
  indexes: { sales_return_mas: ['inv_id'], sales_return_sub: ['sales_rt_id'], sales_return_acc: ['sales_rt_id', 'inv_id'] },

  async seed(db, { code }) {
    if (code === 'NIVRA1') await seedReturns(db)
  },

  answers: {
    async getInvoiceForSalesReturn_desk(request, { db }) {
      const lines = await returnable(db, 'salesReturn', asked(request))
      const [customer] = await db.query('SELECT *, state_name AS state FROM cus_mas WHERE id = ?', Number(lines[0]?.cus_id ?? request.customerId) || 0)
      if (!customer) return done(null)
      const inv_date = lines.map(line => String(line.inv_date)).sort()[0]
      const items = lines.map(({ tax_percent, ...line }) => ({ ...line, cgst: Number(tax_percent) / 2, sgst: Number(tax_percent) / 2 }))
      return done({ customer: { ...customer, inv_date }, items })
    },
    async getExistingSalesReturn_desk({ salesReturnId, ...request }, { db }) {
      if (salesReturnId) return done(await savedReturn(db, 'salesReturn', salesReturnId))
      const [which, ...values] = asked(request)
      const [latest] = await db.query<{ id: number }>(
        `SELECT r.id FROM sales_return_mas r JOIN bill_mas b ON b.id = r.inv_id WHERE r.del_flag = 0 AND ${which} ORDER BY r.id DESC LIMIT 1`,
        ...values,
      )
      return done(latest ? await savedReturn(db, 'salesReturn', latest.id) : null)
    },
    async saveSalesReturn_desk({ data }, { db, user }) {
      return done(undefined, await saveReturn(db, 'salesReturn', { ...(data as SentReturn), created_usr: user.id }))
    },
    async saveSalesReturnAcc_desk({ data }, { db }) {
      await refund(db, 'salesReturn', data.sales_rt_id, data as Split)
      return done()
    },
    getAllSalesReturns_desk: async (_request, { db }) =>
      done(
        await db.query(
          `SELECT r.*, b.inv_num, c.cus_name FROM sales_return_mas r JOIN bill_mas b ON b.id = r.inv_id JOIN cus_mas c ON c.id = r.cus_id
           WHERE r.del_flag = 0 ORDER BY r.salesrt_date DESC, r.id DESC`,
        ),
      ),
    getDebtorsReturnCredits_desk: async ({ fd, td, cus_id }, { db }) =>
      done(await returnCredits(db, 'salesReturn', { from: fd, to: td, party: Number(cus_id) || undefined })),
  },
}
