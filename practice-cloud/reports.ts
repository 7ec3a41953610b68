// Lists of saved documents, as reports ask for them.
import type { Value } from '../src/books/database.ts'
import { done, type Subsystem } from './answers.ts'

/** The conditions of the filters that are set; what is missing, empty or "all" doesn't narrow a list. */
export function narrowedBy(filters: [condition: string, value: unknown][]) {
  const set = filters.filter(([, value]) => value !== undefined && value !== null && value !== '' && value !== 'all')
  return { where: set.map(([condition]) => ` AND ${condition}`).join(''), values: set.map(([, value]) => value as Value) }
}

export const reports: Subsystem = {
  tables: {},
  async seed() {},

  answers: {
    async getInvoiceReport_desk({ fromDate, toDate, customerId, locId, estStat = '0', custType }, { db }) {
      const { where, values } = narrowedBy([
        ['b.inv_date >= ?', fromDate],
        ['b.inv_date <= ?', toDate],
        ['b.cus_id = ?', customerId],
        ['COALESCE(u.godown_id, 0) = CAST(? AS INTEGER)', locId],
        ['b.est_stat = CAST(? AS INTEGER)', estStat],
        ['c.cus_pr_type = CAST(? AS INTEGER)', custType],
      ])
      return done(
        await db.query(
          `SELECT b.id, b.inv_date, b.inv_num, b.est_stat, b.del_flag, c.cus_name, b.created_at, u.f_name AS created_by_name,
             b.walkin_name, b.walkin_phone, b.walkin_addr, b.tot_amt AS av_amt, b.grand_tot_amt,
             CASE c.tax_type WHEN 1 THEN 0 ELSE b.tot_cgst END AS cgst_amt, CASE c.tax_type WHEN 1 THEN 0 ELSE b.tot_sgst END AS sgst_amt,
             CASE c.tax_type WHEN 1 THEN b.tot_cgst + b.tot_sgst ELSE 0 END AS igst_amt
           FROM bill_mas b LEFT JOIN cus_mas c ON c.id = b.cus_id LEFT JOIN user_mas u ON u.id = b.created_usr
           WHERE 1 = 1${where} ORDER BY b.inv_date DESC, b.id DESC`,
          ...values,
        ),
      )
    },
  },
}
