// Numbers sales: a bill gets the number that its user typed or was shown before. The next one continues the newest bill.
import { companyNumbering } from '../../books/bills.ts'
import type { Database } from '../../books/database.ts'
import { usualPrefix } from '../../organisation/rules/numbering.ts'
import { startYear, today, yearLabel } from '../../toolkit/rules/calendar.ts'

/** Returns the beginning of numbers, up to the year: the current one, whatever day a bill is dated, unless another is given. */
async function prefixOf(db: Database, year = yearLabel(startYear(today(new Date())))) {
  const [org] = await db.query<{ comp_inv: string }>('SELECT comp_inv FROM org_mas ORDER BY id LIMIT 1')
  return `${usualPrefix(org?.comp_inv)}${year}/`
}

/**
 * True when the company continues a number of its own, or has a series for parties without a GSTIN. Its bills then get their numbers from `billNumber`, not
 * from `nextSaleNumber`.
 */
export async function hasOwnSeries(db: Database) {
  const org = await companyNumbering(db)
  return Boolean(org?.inv_no_prefix_off || org?.b2c_series_on)
}

/**
 * The `sales_type` whose newest bill is continued. Sales and sold assets begin alike, so each passes over the numbers of the other. `any`: all are one series.
 * Deleted bills count.
 */
export type Series = number | 'any'
const counted = 'est_stat = 0 AND id <> ?'

const isTaken = async (db: Database, inv_num: string, without: number) =>
  (await db.query(`SELECT id FROM bill_mas WHERE inv_num = ? AND ${counted} LIMIT 1`, inv_num, without)).length > 0

/**
 * Returns the next free number for a bill. `without`: the id of a bill to ignore. `year`: the financial year in the number, such as "26-27". Without it, this
 * is the current year.
 */
export async function nextSaleNumber(db: Database, series: Series, without = 0, year?: string) {
  const prefix = await prefixOf(db, year)
  const [newest] = await db.query<{ inv_num: string }>(
    `SELECT inv_num FROM bill_mas WHERE ${series === 'any' ? '' : `sales_type = ${Number(series)} AND `}${counted} AND SUBSTR(inv_num, 1, ?) = ?
     ORDER BY id DESC LIMIT 1`,
    without,
    prefix.length,
    prefix,
  )
  let next = (Number.parseInt(newest?.inv_num.split('/').at(-1) ?? '', 10) || 0) + 1
  if (await isTaken(db, `${prefix}${next}`, without)) {
    const rows = await db.query<{ inv_num: string }>(
      `SELECT inv_num FROM bill_mas WHERE ${counted} AND SUBSTR(inv_num, 1, ?) = ?`,
      without,
      prefix.length,
      prefix,
    )
    const given = new Set(rows.map(({ inv_num }) => inv_num.slice(prefix.length)))
    while (given.has(String(next))) next++
  }
  return `${prefix}${next}`
}

/**
 * Returns the number to save the bill `id` with. `sent`: the number from the page. Returns the next free number when `sent` is empty, or when another bill has
 * it by now. Numbers in a form of the user's own aren't checked. `own`: the saved bill's number. It stays unless the user has typed another.
 */
export async function numberToSave(db: Database, sent: unknown, series: Series, id: number, own?: string) {
  const typed = String(sent ?? '').trim()
  if (own && (!typed || typed === own)) return own
  if (!typed) return nextSaleNumber(db, series, id)
  const [start, year] = /^.*(\d\d-\d\d)\/(?=\d+$)/.exec(typed) ?? [] // last year's, when the number was shown before midnight
  const isCounted = year !== undefined && start === (await prefixOf(db, year))
  return isCounted && (await isTaken(db, typed, id)) ? nextSaleNumber(db, series, id, year) : typed
}

/** Returns the number after that of the newest purchase. Empty when the newest one has no plain number. */
export async function nextPurchaseNumber(db: Database): Promise<number | ''> {
  const [newest] = await db.query<{ inv_num: string | null }>('SELECT inv_num FROM pur_order_mas ORDER BY id DESC LIMIT 1')
  const next = /^\s*\d+(\.\d+)?\s*$/.test(newest?.inv_num ?? '') ? Math.floor(Number(newest!.inv_num)) + 1 : ''
  return Number.isSafeInteger(next) ? next : ''
}
