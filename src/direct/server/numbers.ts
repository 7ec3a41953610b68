// A sale is called what its user typed, or what was shown to him before. The next number follows the newest bill.
import type { Database } from '../../books/database.ts'
import { usualPrefix } from '../../organisation/rules/numbering.ts'
import { startYear, today, yearLabel } from '../../toolkit/rules/calendar.ts'

interface Numbered {
  id: number
  inv_num: string
}

/** What numbers begin with this year, whatever day a bill is dated. */
async function prefixNow(db: Database) {
  const [org] = await db.query<{ comp_inv: string }>('SELECT comp_inv FROM org_mas ORDER BY id LIMIT 1')
  return `${usualPrefix(org?.comp_inv)}${yearLabel(startYear(today(new Date())))}/`
}

/** Those of sales and of sold assets count apart, with the same beginning. Deleted bills count. */
const given = (db: Database, prefix: string, sales_type: number, without: number) =>
  db.query<Numbered>(
    'SELECT id, inv_num FROM bill_mas WHERE SUBSTR(inv_num, 1, ?) = ? AND sales_type = ? AND est_stat = 0 AND id <> ? ORDER BY id DESC',
    prefix.length,
    prefix,
    sales_type,
    without,
  )

export async function nextSale(db: Database, sales_type: number, without = 0) {
  const prefix = await prefixNow(db)
  const bills = await given(db, prefix, sales_type, without)
  const taken = new Set(bills.map(({ inv_num }) => inv_num))
  let next = (Number.parseInt(bills[0]?.inv_num.split('/').at(-1) ?? '', 10) || 0) + 1
  while (taken.has(`${prefix}${next}`)) next++ // somebody has typed it
  return `${prefix}${next}`
}

/** The number under which a bill is kept: the one that was sent, unless another counter has saved it since it was shown. */
export async function numberOf(db: Database, sent: unknown, sales_type: number, id: number) {
  const typed = String(sent ?? '').trim()
  if (!typed) return nextSale(db, sales_type, id)
  const prefix = await prefixNow(db)
  const isCounted = typed.startsWith(prefix) && /^\d+$/.test(typed.slice(prefix.length))
  const isTaken = isCounted && (await given(db, prefix, sales_type, id)).some(({ inv_num }) => inv_num === typed)
  return isTaken ? nextSale(db, sales_type, id) : typed
}
