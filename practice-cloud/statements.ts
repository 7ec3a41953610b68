// The figures of a year's statements, summed from the postings.
import type { Database } from '../src/books/database.ts'
import { postings } from '../src/books/documents.ts'
import { stockValue } from '../src/books/stock-value.ts'
import type { Year } from '../src/books/years.ts'
import { addDays } from '../src/toolkit/rules/calendar.ts'
import { done, type Request, refuse, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

/** The days that a statement covers: a financial year, or a part of it. */
async function period(db: Database, { fy_id, customFrom, customTo }: Request) {
  const [year] = await db.query<Year>('SELECT * FROM fy_mas WHERE id = ? AND del_flag = 0', Number(fy_id))
  return year && { from: String(customFrom ?? year.from_dt), to: String(customTo ?? year.to_dt) }
}

const ofPeriod =
  (figures: (db: Database, from: string, to: string) => Promise<unknown>): Subsystem['answers'][string] =>
  async (request, { db }) => {
    const days = await period(db, request)
    return days ? done(await figures(db, days.from, days.to)) : refuse('Financial year not found', 404)
  }

export const statements: Subsystem = {
  tables: {
    income_mas: columns({ text: 'income_name' }),
    other_income: columns({
      entered: true,
      keeps: { cus_id: 'other income', tax_id: 'other income', org_bank_id: 'other income' },
      whole: 'inc_id tax_type created_usr',
      money: 'other_amt in_cash in_bank in_credit cgst sgst',
      text: 'other_date inc_descr other_cus_name bank_ref_no',
    }),
    block_mas: columns({ whole: 'status acc_map_id', money: 'blk_amt', text: 'block_name' }),
    block_sub: columns({ keeps: { tax_id: 'assets' }, whole: 'block_id black_sub_mas_id', money: 'dep_rate cgst sgst prod_price', text: 'item_name' }),
  },
  async seed() {},

  answers: {
    sendBalanceSheetTallyAlert_desk: () => done(),
    getStockPLData_desk: ofPeriod(async (db, from, to) => ({ opening: await stockValue(db, addDays(from, -1)), closing: await stockValue(db, to) })),

    getTradingPL_desk: ofPeriod((db, from, to) =>
      db.query(
        `SELECT m.id, m.p_name, s.acc_main_id AS acc_mn_id, s.stat, ROUND(SUM(p.amount), 2) AS per_amt
         FROM ${postings} p JOIN per_mas m ON m.id = p.head JOIN acc_sub_map s ON s.id = m.acc_map_id AND s.acc_main_id > 1
         WHERE p.day BETWEEN ? AND ? GROUP BY m.id, m.p_name, s.acc_main_id, s.stat HAVING ROUND(SUM(p.amount), 2) <> 0`,
        from,
        to,
      ),
    ),

    getOtherIncomePL_desk: ofPeriod((db, from, to) =>
      db.query(
        `SELECT i.id, i.income_name, SUM(o.other_amt) AS total_amt FROM other_income o LEFT JOIN income_mas i ON i.id = o.inc_id
         WHERE o.del_flag = 0 AND DATE(o.other_date) BETWEEN ? AND ? GROUP BY i.id, i.income_name`,
        from,
        to,
      ),
    ),

    /** Assets sold above and below what they stood for in the books; one doesn't make up for the other. */
    getBlockProfitLoss_desk: ofPeriod((db, from, to) =>
      db.query(
        `SELECT block_name, SUM(CASE WHEN gain > 0 THEN gain ELSE 0 END) AS total_profit, SUM(CASE WHEN gain < 0 THEN -gain ELSE 0 END) AS total_loss
         FROM (SELECT k.id, k.block_name, d.tot_price - d.qty * CASE d.part WHEN 1 THEN d.part_wdv ELSE i.prod_price END AS gain
           FROM bill_det d JOIN bill_mas b ON b.id = d.bill_mas_id JOIN block_sub i ON i.id = d.prod_id JOIN block_mas k ON k.id = i.block_id
           WHERE b.sales_type = 1 AND b.del_flag = 0 AND d.del_flag = 0 AND DATE(b.inv_date) BETWEEN ? AND ?) sold
         WHERE gain <> 0 GROUP BY id, block_name ORDER BY block_name`,
        from,
        to,
      ),
    ),
  },
}
