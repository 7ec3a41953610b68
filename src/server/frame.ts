// What each user type sees at first, and Home's figures.
import type { Database } from '../books/database.ts'
import { postings } from '../books/documents.ts'
import { heads } from '../books/heads.ts'
import { stockValue } from '../books/stock-value.ts'
import { activeYear } from '../books/years.ts'
import { isAllowedTile } from '../frame/rules/menu-access.ts'
import type { Access } from '../frame/rules/open-pages.ts'
import { type Tile, tiles, tilesWith } from '../frame/rules/tiles.ts'
import { salesPerson, userTypes } from '../organisation/rules/lists.ts'
import { today } from '../toolkit/rules/calendar.ts'
import { roundMoney } from '../toolkit/rules/inr.ts'
import { type ScreenName, screens } from '../toolkit/rules/screens.ts'
import { done, type Subsystem, type User } from './answers.ts'
import { accessOf } from './menus.ts'
import { columns, enteredTables } from './tables.ts'

/**
 * This list is the sales person's whole menu, so a screen that is added to the program stays
 * closed to him until it is named here. For type 3 it is the other way round: `managersOnly` names
 * what stays closed, and a new screen is open at once.
 */
const forSales: ScreenName[] = ['billing', 'so_order', 'beat', 'beat_today', 'debtors', 'customer', 'stock_report', 'invoiceReport']
const managersOnly: ScreenName[] = ['organisation', 'fy_master', 'audit_trail', 'hr']

/** Tests by user type whether its menu has a page at first. Managers, who aren't here, see all. */
const menus: Record<number, (name: ScreenName) => boolean> = {
  3: name => !managersOnly.includes(name),
  [salesPerson]: name => forSales.includes(name),
  10: name => screens[name].kind === 'report',
}
/** The tiles that a user type sees on Home. Other types see those whose pages are in their menu, and those that open no page. */
const widgets: Record<number, number[]> = { [salesPerson]: [1, 4, 17, 18] }
/**
 * `??` asks the menu when the type has no list in `widgets`. For the sales person the list decides
 * alone: widget 4 gives true whatever page it opens, and widget 5 gives false, which `??` lets
 * stand. A type without a test in `menus` gives undefined, and as that isn't false, the tile is
 * shown.
 */
const hasTile = (user_type: number, { widget, opens }: Tile) =>
  widgets[user_type]?.includes(widget) ?? (opens === undefined || menus[user_type]?.(opens) !== false)
/** Returns what a user type may open in a new company: menu entries and tiles on Home. `stat`: 1 for yes, 0 for no. */
export const firstAccess = (user_type: number): Access => ({
  menu: (Object.keys(screens) as ScreenName[]).flatMap(name => {
    // A screen without a menu id gets no row, as `flatMap` drops the empty array.
    const menu_id = screens[name].menu
    return menu_id ? [{ menu_id, stat: menus[user_type]?.(name) === false ? 0 : 1 }] : []
  }),
  tiles: tiles.map(tile => ({ widg_id: tile.widget, stat: hasTile(user_type, tile) ? 1 : 0 })),
})

const balance = (head: number) => `SELECT SUM(per_amt) FROM per_mas_trans WHERE per_id = ${head} AND del_flag = 0`
const unused = (head: number) => `SELECT SUM(rem_adv_amt) FROM adv_pay WHERE per_sub_id = ${head} AND del_flag = 0`
/**
 * With `day`, this counts the rows whose date is `now.today`. That column comes from the query
 * that `row` builds around these texts, so such a text can't run by itself.
 */
const sumOf = (amount: string, table: string, day?: string) =>
  `SELECT SUM(${amount}) FROM ${table} WHERE del_flag = 0${day ? ` AND DATE(${day}) = now.today` : ''}`

/** SQL of Home's figures. Those that aren't today's are of all years. */
const figures: Record<string, string> = {
  total_sales: sumOf('grand_tot_amt', 'bill_mas'),
  daily_sales: sumOf('grand_tot_amt', 'bill_mas', 'inv_date'),
  total_fees: sumOf('grand_tot_amt', 'edu_bill_mas'),
  daily_fees: sumOf('grand_tot_amt', 'edu_bill_mas', 'inv_date'),
  stud: 'SELECT COUNT(*) FROM cus_mas WHERE cus_cat = 3 AND del_flag = 0',
  total_purchase_amt: sumOf('grand_tot_amt', 'pur_order_mas'),
  total_daily_purchase_amt: sumOf('grand_tot_amt', 'pur_order_mas', 'inv_date'),
  expenses: sumOf('exp_amt', 'exp_mas'),
  daily_expense: sumOf('exp_amt', 'exp_mas', 'exp_date'),
  total_otherincome: sumOf('other_amt', 'other_income'),
  daily_otherincome: sumOf('other_amt', 'other_income', 'other_date'),
  invest: sumOf('in_cash + in_bank', 'invest_mas'),
  withdrawal: sumOf('amt', 'withdrawal_mas'),
  adv_received_rem: unused(heads.advanceReceived),
  adv_paid_rem: unused(heads.advancePaid),
  outstandingamt: balance(heads.expenseCreditors),
  credamt: balance(heads.purchaseCreditors),
  debtamt: balance(heads.debtors),
  cashRows: balance(heads.cash),
  bankRows: balance(heads.bank),
  customers: 'SELECT COUNT(*) FROM cus_mas WHERE cus_cat = 0 AND del_flag = 0',
  suppliers: 'SELECT COUNT(*) FROM cus_mas WHERE cus_cat = 1 AND del_flag = 0',
  empCnt: 'SELECT COUNT(*) FROM employee_mas WHERE del_flag = 0',
  products: 'SELECT COUNT(*) FROM prod_mas WHERE prod_cat = 0 AND ledg_stat = 0 AND del_flag = 0',
  susp: `SELECT COUNT(*) FROM exp_mas WHERE per_sub_id = ${heads.unmapped} AND del_flag = 0`,
}

/** Runs several queries of one figure each, and returns the figures by name. */
async function row(db: Database, named: Record<string, string>) {
  // A sum over no rows is NULL, and COALESCE makes it 0. Each name becomes a column alias without
  // quotes, so it must be a plain SQL word.
  const columns = Object.entries(named).map(([name, sql]) => `COALESCE((${sql}), 0) AS ${name}`)
  // A user who sees none of the tiles leaves no figures here, and a SELECT without columns would
  // be an SQL error.
  if (columns.length === 0) return {}
  // `now` is a derived table of one row, to which the subqueries refer. So today is bound once,
  // however many figures use it, and they all count the same day.
  const [found] = await db.query<Record<string, number>>(`SELECT ${columns.join()} FROM (SELECT ? AS today) now`, today(new Date()))
  return Object.fromEntries(Object.entries(found!).map(([name, figure]) => [name, roundMoney(figure)]))
}
const movedToday = (head: number) => `SELECT ROUND(SUM(amount), 2) FROM ${postings} p WHERE head = ${head} AND day = now.today`

/** Returns two tests for Home. `sees(tile)`: may the user see the tile? `shows(figure)`: is the figure on any tile that he may see? */
export async function tileRights(db: Database, user: User) {
  const { tiles: rights } = await accessOf(db, user)
  const sees = ({ widget }: Tile) => isAllowedTile(widget, rights)
  // A figure that no tile carries is hidden, since `some` of an empty list is false.
  return { sees, shows: (figure: string) => tilesWith(figure).some(sees) }
}
async function shown(db: Database, user: User, named: Record<string, string>) {
  const { shows } = await tileRights(db, user)
  // The filter comes before the query, so a figure that the user may not see isn't even computed.
  // It is absent from the answer rather than 0, which would look like a real figure.
  return row(db, Object.fromEntries(Object.entries(named).filter(([name]) => shows(name))))
}

/**
 * Groups by the first seven characters of the date, which are its year and month. A month without
 * documents has no row.
 */
const byMonth = (db: Database, table: string) =>
  db.query(`SELECT SUBSTR(inv_date, 1, 7) AS ym, ROUND(SUM(grand_tot_amt), 2) AS total FROM ${table} WHERE del_flag = 0 GROUP BY SUBSTR(inv_date, 1, 7)`)

export const frame: Subsystem = {
  tables: {
    widget_access: columns({ whole: 'user_type widg_id stat' }),
  },

  first: {
    async menu_access(db) {
      // Refused entries are stored too, with stat 0, so each user type has a row for each menu
      // entry.
      for (const user_type of Object.keys(userTypes).map(Number))
        for (const row of firstAccess(user_type).menu) await db.insert('menu_access', { user_type, ...row })
    },
    async widget_access(db) {
      for (const user_type of Object.keys(userTypes).map(Number))
        for (const row of firstAccess(user_type).tiles) await db.insert('widget_access', { user_type, ...row })
    },
  },

  answers: {
    getDashboardStats_desk: async (_request, { db, user }) => done(await shown(db, user, figures)),
    getDailyCashBank_desk: async (_request, { db, user }) =>
      done(await shown(db, user, { dailyCash: movedToday(heads.cash), dailyBank: movedToday(heads.bank) })),
    // Values the stock as of the active year's `to_dt`, and does this work just for a user who
    // sees a tile with `stock`.
    getClosingStock_desk: async (_request, { db, user }) =>
      done((await tileRights(db, user)).shows('stock') ? { stock: await stockValue(db, (await activeYear(db)).to_dt) } : {}),
    getReserveFundTotal_desk: async (_request, { db, user }) => done(await shown(db, user, { total: sumOf('fund_amt', 'reserve_fund') })),
    async getDashboardMonthlyTrend_desk(_request, { db, user }) {
      const { shows } = await tileRights(db, user)
      // Spreading false adds no property, so a trend that the user may not see is absent. Each
      // trend follows the right to the daily figure of the same documents.
      return done({
        ...(shows('daily_sales') && { sales: await byMonth(db, 'bill_mas') }),
        ...(shows('total_daily_purchase_amt') && { purchase: await byMonth(db, 'pur_order_mas') }),
      })
    },
    async deleteDemoData(_request, { db }) {
      // An empty condition selects every row. `watchChanges` reads no rows for such a write, so
      // the audit trail gets one entry for the whole deletion and no versions of the single
      // records.
      for (const table of enteredTables()) await db.remove(table, {})
      await db.update('block_mas', {}, { blk_amt: 0 })
      await db.update('block_sub', {}, { revalued: 0 })
      return done()
    },
    getDashboardWidgets: async (_request, { db, user }) => done((await accessOf(db, user)).tiles),
  },
}
