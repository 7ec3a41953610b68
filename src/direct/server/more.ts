// Answers what only companies with a database of their own can ask.
import { type Database, dayPart, inPeriod } from '../../books/database.ts'
import { heads } from '../../books/heads.ts'
import { returnedIn } from '../../books/returns.ts'
import { analytics } from '../../server/analytics.ts'
import { type Answer, done, type Request, refuse, type Subsystem } from '../../server/answers.ts'
import { openSpanOf } from '../../server/gst.ts'
import { statements } from '../../server/statements.ts'
import { addDays, type Day } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import { bookedKinds } from '../../toolkit/rules/records.ts'
import { dateFilter, formatDateLocal, formatDateSafe, headLines } from './ledgers.ts'

const spanOf = ({ from, to }: Request) => ({ from: String(from || '0000-01-01'), to: String(to || '9999-12-31') })

/** Returns a day as "Fri 22-Aug". */
const dayLabel = (day: string) => `${formatDateSafe(day).slice(0, 3)} ${formatDateLocal(day).slice(0, 6)}`
async function series(db: Database, sql: string, label = (name: string) => name) {
  const rows = await db.query<{ label: string; value: number }>(sql)
  return { labels: rows.map(row => label(row.label)), values: rows.map(({ value }) => value) }
}
/** Returns the sums of the seven latest days that have entries, newest first. Other programs also write the time of day into `date`. */
const trend = (db: Database, table: string, date: string, amount: string) =>
  series(
    db,
    `SELECT ${dayPart(date)} AS label, ROUND(SUM(${amount}), 2) AS value FROM ${table} WHERE del_flag = 0 GROUP BY ${dayPart(date)} ORDER BY label DESC LIMIT 7`,
    dayLabel,
  )

/** Answers a customer's ledger, with a line for what each bill owes and for each payment. */
const customerLedger: Answer = async (request, { db }) => {
  const { from, to } = spanOf(request)
  const rows = await db.query<Record<'in_credit' | 'in_cash' | 'in_bank', number> & { at: string; ref: string }>(
    `SELECT d.in_credit, d.in_cash, d.in_bank, d.entry_date AS at, COALESCE(b.inv_num, '') AS ref FROM acc_det d
     JOIN acc_mas h ON h.id = d.acc_id AND h.del_flag = 0 LEFT JOIN bill_mas b ON b.id = h.inv_id
     WHERE h.cus_id = ? AND d.del_flag = 0 AND ${dateFilter('d.entry_date')} ORDER BY d.id`,
    Number(request.cus_id) || 0,
    from,
    to === '9999-12-31' ? to : addDays(to, 1),
  )
  const says = { in_credit: 'By Sales', in_cash: 'By Cash Received', in_bank: 'By Bank Received' } as const
  const creditRows = rows.flatMap(row =>
    (Object.keys(says) as (keyof typeof says)[]).flatMap(part =>
      row[part] > 0 ? { date: formatDateSafe(row.at), particulars: says[part], ref: row.ref, details: '', amount: row[part] } : [],
    ),
  )
  const creditTotal = roundMoney(creditRows.reduce((sum, { amount }) => sum + amount, 0))
  return done({ debitRows: [], creditRows, debitTotal: 0, creditTotal, maxTotal: creditTotal })
}

/** Returns the data of a usual answer. When that refuses, this fails too. */
async function told<Data>(answer: Answer | undefined, request: Request, at: Parameters<Answer>[1]) {
  const { success, message, data } = await answer!(request, at)
  if (!success) throw new Refusal(message ?? '')
  return data as Data
}
/** Returns the active year's id, its sales, and the stock at its beginning and end. */
async function yearOf(at: Parameters<Answer>[1]) {
  const { fy_id, netSales } = await told<{ fy_id: number; netSales: number }>(analytics.answers.getNetSales, {}, at)
  const stock = await told<{ opening: number; closing: number }>(statements.answers.getStockPLData_desk, { fy_id }, at)
  return { fy_id, netSales, ...stock }
}

/** Returns the rows of a year's trading and profit-and-loss accounts. */
const getTradingPLInternal = (fy_id: number, at: Parameters<Answer>[1]) =>
  told<{ stat: number; per_amt: number }[]>(statements.answers.getTradingPL_desk, { fy_id }, at)

/** Answers the gross profit in % of sales. It counts all that was earned and spent, with the stock. */
const grossProfitRatio: Answer = async (_request, at) => {
  const { fy_id, netSales, opening, closing } = await yearOf(at)
  const rows = await getTradingPLInternal(fy_id, at)
  const side = (which: number) => rows.reduce((sum, { stat, per_amt }) => sum + (stat === which ? per_amt : 0), 0)
  const grossProfit = roundMoney(closing + side(1) - opening - side(0))
  return done({ grossProfit, netSales, ratio: netSales ? (grossProfit / netSales) * 100 : 0 })
}
/** Answers how often the stock was turned over. The closing stock is taken off the cost of goods, in which purchases count in full. */
const stockTurnoverRatio: Answer = async (_request, at) => {
  const { fy_id, opening: openingStock, closing: closingStock } = await yearOf(at)
  const bought = await told<{ cogs: number }>(analytics.answers.getCOGS, {}, at)
  const [year] = await at.db.query<{ from: Day; to: Day }>('SELECT from_dt AS "from", to_dt AS "to" FROM fy_mas WHERE id = ?', fy_id)
  const cogs = roundMoney(bought.cogs + (await returnedIn(at.db, 'purchaseReturn', year!)))
  const avgInventory = (openingStock + closingStock) / 2
  return done({ cogs, openingStock, closingStock, avgInventory, ratio: avgInventory > 0 ? (cogs - closingStock) / avgInventory : 0 })
}

export const more: Subsystem = {
  tables: {},
  answers: {
    /** Nobody publishes release notes here. */
    getReleaseNotes_desk: () => done([]),
    getChartData: async (_request, { db }) =>
      done({
        salesTrend: await trend(db, 'bill_mas', 'inv_date', 'grand_tot_amt'),
        topProducts: await series(
          db,
          `SELECT p.prod_name AS label, ROUND(SUM(l.qty), 4) AS value FROM bill_det l JOIN bill_mas b ON b.id = l.bill_mas_id AND b.del_flag = 0 AND b.sales_type = 0
           JOIN prod_mas p ON p.id = l.prod_id AND p.prod_cat = 0 AND p.del_flag = 0 WHERE l.del_flag = 0 GROUP BY p.id, p.prod_name ORDER BY value DESC, p.id LIMIT 5`,
        ),
        expenseTrend: await trend(db, 'exp_mas', 'exp_date', 'exp_amt'),
      }),
    getCustomerLedger: customerLedger,
    getGrossProfitRatio: grossProfitRatio,
    getStockTurnoverRatio: stockTurnoverRatio,
    /** Corrects how many of the plates that were made are left. Their total stays, and no bag is changed. */
    async updateProductionEntry({ id, prod_id, plate_count, p_date }, { db }) {
      const entry = { prod_id, plate_count: Math.trunc(plate_count) || 0, p_date }
      return (await db.update('production_entry', { id: id || 0, del_flag: 0 }, entry)) ? done() : refuse('This entry no longer exists')
    },
    getAllProductionEntries: async (_request, { db }) =>
      done(
        await db.query(
          `SELECT e.id, p.prod_name, e.plate_count, e.p_date, e.rem_amt, e.prod_id FROM production_entry e JOIN prod_mas p ON p.id = e.prod_id
           WHERE e.del_flag = 0 AND p.prod_cat = 0 ORDER BY e.id DESC`,
        ),
      ),
    /** Other programs know accounts without returns, and the sales account without what bills took of advances. */
    async getParticularTransactions({ per_id, ...period }, { db }) {
      const { debit, credit } = await headLines(db, per_id || 0, spanOf(period))
      const returns = [bookedKinds.salesReturn.source, bookedKinds.purchaseReturn.source]
      const paid = credit.filter(({ particulars }) => per_id !== heads.sales || !particulars.startsWith('By Advance from Customer'))
      const untimed = (rows: typeof debit) =>
        rows.filter(({ source }) => !returns.includes(source)).map(({ sort_date, ...row }) => ({ ...row, date: formatDateSafe(sort_date) }))
      return done({ debitRows: untimed(debit), creditRows: untimed(paid) })
    },
  },
}

/** True when the company has customers in the classes of a plate maker. */
export const sellsPlates = async (db: Database) =>
  (await db.query("SELECT id FROM cus_mas WHERE p_class IN ('Quality Plate', 'Scrap Plate') AND del_flag = 0 LIMIT 1")).length > 0

/**
 * Answers how much of each product was sold in a period. `gst_group` holds the class of the customers, "Quality Plate" or "Scrap Plate", not the rate of tax.
 */
export const soldByClass: Answer = async (request, { db }) => {
  const { from, to } = openSpanOf(request)
  return done(
    await db.query(
      `SELECT gst_group, prod_name, SUM(qty) AS total_qty, ROUND(SUM(tot_price), 2) AS total_amount FROM (
         SELECT CASE WHEN HEX(c.p_class) = HEX('Quality Plate') THEN 'Quality Plate' ELSE 'Scrap Plate' END AS gst_group, p.prod_name, p.id, l.qty, l.tot_price
         FROM bill_det l JOIN bill_mas b ON b.id = l.bill_mas_id AND b.del_flag = 0 AND b.sales_type = 0 JOIN cus_mas c ON c.id = b.cus_id AND c.cus_cat <> 1
         JOIN prod_mas p ON p.id = l.prod_id AND p.prod_cat = 0 AND p.del_flag = 0 WHERE l.del_flag = 0 AND ${inPeriod('b.inv_date')}
       ) sold GROUP BY gst_group, prod_name, id ORDER BY gst_group DESC, prod_name, id`,
      from,
      to,
    ),
  )
}
