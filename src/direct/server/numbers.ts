// A sale is called what its user typed, or what was shown to him before. The next number follows the newest bill.
import type { Database } from '../../books/database.ts'
import { usualPrefix } from '../../organisation/rules/numbering.ts'
import { startYear, today, yearLabel } from '../../toolkit/rules/calendar.ts'

/** What numbers begin with this year, whatever day a bill is dated. */
async function prefixNow(db: Database) {
  const [org] = await db.query<{ comp_inv: string }>('SELECT comp_inv FROM org_mas ORDER BY id LIMIT 1')
  return `${usualPrefix(org?.comp_inv)}${yearLabel(startYear(today(new Date())))}/`
}

/** Those of sales and of sold assets count apart, with the same beginning. Deleted bills count. */
const counted = 'sales_type = ? AND est_stat = 0 AND id <> ?'

const isTaken = async (db: Database, inv_num: string, sales_type: number, without: number) =>
  (await db.query(`SELECT id FROM bill_mas WHERE inv_num = ? AND ${counted} LIMIT 1`, inv_num, sales_type, without)).length > 0

export async function nextSale(db: Database, sales_type: number, without = 0) {
  const prefix = await prefixNow(db)
  const [newest] = await db.query<{ inv_num: string }>(
    `SELECT inv_num FROM bill_mas WHERE ${counted} AND SUBSTR(inv_num, 1, ?) = ? ORDER BY id DESC LIMIT 1`,
    sales_type,
    without,
    prefix.length,
    prefix,
  )
  let next = (Number.parseInt(newest?.inv_num.split('/').at(-1) ?? '', 10) || 0) + 1
  while (await isTaken(db, `${prefix}${next}`, sales_type, without)) next++ // somebody has typed it
  return `${prefix}${next}`
}

/** The number under which a bill is kept: the one that was sent, unless another counter has saved it since it was shown. */
export async function numberOf(db: Database, sent: unknown, sales_type: number, id: number) {
  const typed = String(sent ?? '').trim()
  if (!typed) return nextSale(db, sales_type, id)
  const prefix = await prefixNow(db)
  const isCounted = typed.startsWith(prefix) && /^\d+$/.test(typed.slice(prefix.length))
  return isCounted && (await isTaken(db, typed, sales_type, id)) ? nextSale(db, sales_type, id) : typed
}
