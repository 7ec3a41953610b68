// A shop that has been busy for three years: 10,000 parties, and 50,000 bills a year. The usual bills are copied over and over, with other days and parties, so
// that the books still agree.
import type { Database } from '../../src/books/database.ts'
import { cameBack, postings } from '../../src/books/documents.ts'
import { walkIn } from '../../src/masters/rules/party.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'

const parties = 10_000
const bills = 150_000
/** The distance between the ids of a row's copies. No table has as many rows to copy. */
const STEP = 10_000
const firstParty = 2000

const times = (count: number) => `WITH RECURSIVE copy(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM copy WHERE n < ${count})`

/** Copies the rows of a table so many times; `changes` are SQL over the row `r` and the number `n` of the copy. */
async function copy(db: Database, table: string, count: number, changes: Record<string, string>, which = '1') {
  const [row] = await db.query(`SELECT * FROM ${table} LIMIT 1`)
  const columns = Object.keys(row!)
  const values = columns.map(column => changes[column] ?? (column === 'id' ? `r.id + n * ${STEP}` : `r."${column}"`))
  await db.query(
    `${times(count)} INSERT INTO ${table} (${columns.map(column => `"${column}"`).join(', ')})
     SELECT ${values.join(', ')} FROM copy JOIN ${table} r ON r.id < ${STEP} AND r.del_flag = 0 AND ${which} RETURNING 1`,
  )
}

export async function seedBusyYears(db: Database) {
  const [span] = await db.query<{ first: string; days: number; usual: number }>(
    `SELECT MIN(from_dt) AS first, CAST(JULIANDAY(?) - JULIANDAY(MIN(from_dt)) AS INTEGER) AS days, (SELECT COUNT(*) FROM bill_mas) AS usual FROM fy_mas`,
    today(new Date()),
  )
  const { first, days, usual } = span!
  /** The day of a copy of a document, the same in all its tables. */
  const day = (doc: string) => `DATE('${first}', '+' || ((${doc} * 31 + n * 7919) % ${days}) || ' days')`
  const copied = (doc: string) => `${doc} + n * ${STEP}`
  /** The party of a copied document: regular customers of this state are replaced by others like them. */
  const party = (doc: string) =>
    `CASE WHEN r.cus_id IN (SELECT id FROM cus_mas WHERE tax_type = 0 AND cus_cat = 0 AND id <> ${walkIn}) THEN ${firstParty} + (${doc} * 31 + n * 7) % ${parties} ELSE r.cus_id END`

  const isRegular = (row: string) => `${row}.tax_type = 0 AND ${row}.cus_cat = 0 AND ${row}.id BETWEEN 1001 AND 1999`
  const inTurn = `${isRegular('r')} AND (SELECT COUNT(*) FROM cus_mas b WHERE ${isRegular('b')} AND b.id < r.id) = n % 4`
  await copy(db, 'cus_mas', parties, { id: `${firstParty} + n - 1`, cus_name: "r.cus_name || ' ' || n", gst_num: "''" }, inTurn)
  const head = (doc: string) => ({ inv_date: day(doc), created_at: `${day(doc)} || ' 06:30:00'`, inv_num: `'B/' || (${copied(doc)})` })
  const count = Math.ceil(bills / usual)
  await copy(db, 'bill_mas', count, { ...head('r.id'), cus_id: party('r.id') })
  await copy(db, 'bill_det', count, { bill_mas_id: copied('r.bill_mas_id') })
  await copy(db, 'acc_mas', count, { inv_id: copied('r.inv_id'), date: day('r.inv_id'), cus_id: party('r.inv_id') }, 'r.inv_id > 0')
  const entry = (accounts: string) => `(SELECT inv_id FROM ${accounts} WHERE id = r.acc_id)`
  const paid = (accounts: string) => ({ acc_id: copied('r.acc_id'), entry_date: `${day(entry(accounts))} || ' 06:30:00'` })
  await copy(db, 'acc_det', count, paid('acc_mas'), 'r.entry_stat = 0')
  await copy(db, 'stock_use_mas', count, { doc_id: copied('r.doc_id'), use_date: `${day('r.doc_id')} || ' 06:30:00'` }, "r.kind = 'sale'")
  await copy(db, 'pur_order_mas', count, head('r.id'))
  await copy(db, 'pur_order_det', count, { bill_mas_id: copied('r.bill_mas_id') })
  await copy(db, 'pur_acc_mas', count, { inv_id: copied('r.inv_id'), date: day('r.inv_id') }, 'r.inv_id > 0')
  await copy(db, 'pur_acc_det', count, paid('pur_acc_mas'), 'r.entry_stat = 0')
  await copy(
    db,
    'stock_mas',
    count,
    { doc_id: copied('r.doc_id'), pur_id: copied('r.pur_id'), stock_date: `${day('r.doc_id')} || ' 06:30:00'` },
    "r.kind = 'purchase'",
  )

  const sums = await db.query(
    `SELECT p.head AS per_id, y.id AS fy, SUM(p.amount) AS per_amt, MAX(p.day) AS trans_date FROM ${postings} p
     JOIN fy_mas y ON p.day BETWEEN y.from_dt AND y.to_dt WHERE p.head IS NOT NULL AND NOT ${cameBack.which} GROUP BY p.head, y.id`,
  )
  await db.remove('per_mas_trans', {})
  for (const sum of sums) await db.insert('per_mas_trans', sum)
}
