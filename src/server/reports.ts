// Lists of saved documents for reports.
import { dayPart, type Value } from '../books/database.ts'
import { taxesOf } from '../books/gst.ts'
import { done, type Subsystem } from './answers.ts'

/**
 * Returns the SQL and the values of filters: `[['b.cus_id = ?', 5]]` → `{ where: ' AND b.cus_id = ?', values: [5] }`. Leaves out a filter whose value is
 * missing, empty or "all".
 */
export function narrowedBy(filters: [condition: string, value: unknown][]) {
  const set = filters.filter(([, value]) => value !== undefined && value !== null && value !== '' && value !== 'all')
  return { where: set.map(([condition]) => ` AND ${condition}`).join(''), values: set.map(([, value]) => value as Value) }
}

/** SQL: the taxes of bills `b` as they were booked (`a`), even if their parties `c` have moved to another state since. */
export const bookedTaxes = taxesOf('COALESCE(a.tax_type, c.tax_type)', 'b.tot_cgst', 'b.tot_sgst', '_amt')

/** SQL: the day of a bill. */
const day = dayPart('b.inv_date')

export const reports: Subsystem = {
  tables: {},

  answers: {
    /** Adds up what each user has sold. A sale counts at the place where this user works. */
    async getDailySalesStaffWise_desk({ fromDate, toDate, locId, prodId }, { db }) {
      const { where, values } = narrowedBy([
        ['b.inv_date >= ?', fromDate],
        [`${day} <= ?`, toDate],
        ['COALESCE(u.godown_id, 0) = ? + 0', locId],
        ['l.prod_id = ? + 0', prodId],
      ])
      return done(
        await db.query(
          `SELECT b.created_usr, MAX(u.f_name) AS staff_name, l.prod_id, MAX(p.prod_name) AS prod_name, ${day} AS inv_date,
             SUM(l.qty) AS qty, SUM(l.free_qty) AS free_qty, ROUND(SUM(l.tot_price), 2) AS sale_value
           FROM bill_mas b JOIN bill_det l ON l.bill_mas_id = b.id AND l.del_flag = 0
           LEFT JOIN prod_mas p ON p.id = l.prod_id LEFT JOIN user_mas u ON u.id = b.created_usr
           WHERE b.del_flag = 0 AND b.est_stat = 0 AND b.sales_type = 0${where}
           GROUP BY b.created_usr, l.prod_id, ${day} ORDER BY ${day}`,
          ...values,
        ),
      )
    },
    async getInvoiceReport_desk({ fromDate, toDate, customerId, locId, estStat = '0', custType }, { db }) {
      const { where, values } = narrowedBy([
        ['b.inv_date >= ?', fromDate],
        [`${day} <= ?`, toDate],
        ['b.cus_id = ?', customerId],
        ['COALESCE(u.godown_id, 0) = ? + 0', locId],
        ['b.est_stat = ? + 0', estStat],
        ['c.cus_pr_type = ? + 0', custType],
      ])
      return done(
        await db.query(
          `SELECT b.id, b.inv_date, b.inv_num, b.est_stat, b.del_flag, c.cus_name, b.created_at, u.f_name AS created_by_name,
             b.walkin_name, b.walkin_phone, b.walkin_addr, b.tot_amt AS av_amt, b.grand_tot_amt,
             CASE WHEN COALESCE(b.irn, '') = '' AND COALESCE(b.ewb_no, '') = '' THEN 0 ELSE 1 END AS at_portal,
             ${bookedTaxes}, CASE WHEN a.id IS NULL AND b.del_flag = 0 THEN 1 ELSE 0 END AS is_unpaid
           FROM bill_mas b LEFT JOIN cus_mas c ON c.id = b.cus_id LEFT JOIN acc_mas a ON a.inv_id = b.id AND a.del_flag = 0 LEFT JOIN user_mas u ON u.id = b.created_usr
           WHERE 1 = 1${where} ORDER BY ${day} DESC, b.id DESC`,
          ...values,
        ),
      )
    },
  },
}
