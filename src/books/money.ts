// How documents are settled: what was paid at once, what came later, and what is still owed. The same for bills, purchases, expenses and advances.
import { type Day, indiaClock } from '../toolkit/rules/calendar.ts'
import { money as rupees } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { rebook } from './balances.ts'
import type { Database, Row } from './database.ts'
import { documents, type Paid, type Trade, trades } from './documents.ts'

/** An absent bank reference keeps the stored one; an empty one clears it. */
export interface Split {
  in_cash: number
  in_bank: number
  in_credit?: number
  /** Of expenses: set aside, and paid later. */
  in_provision?: number
  org_bank_id?: number
  bank_ref_no?: string
  group_id?: number
  created_usr?: number
}

/** A day with the clock time of the moment, so that entries of a day keep their order. */
export const moment = (day: Day, now = new Date()) => `${String(day).slice(0, 10)} ${indiaClock(now).slice(11, 19)}`

/**
 * What screens show and send back: all that was paid so far in cash and by bank, and the rest. A waived or set-off part stays in the rest,
 * so that the parts always add up to the document.
 */
export async function splitOf(db: Database, kind: Paid, doc: number) {
  const { money, link } = documents[kind]
  const [own] = await db.query<Split & Row>(`SELECT * FROM ${money} WHERE ${link} = ? AND entry_stat = 0 AND del_flag = 0`, doc)
  if (!own) return null
  const later = await paidLater(db, kind, doc)
  return {
    in_cash: own.in_cash + later.in_cash,
    in_bank: own.in_bank + later.in_bank,
    in_credit: (own.in_credit ?? 0) - later.in_cash - later.in_bank,
    in_provision: own.in_provision,
    org_bank_id: own.org_bank_id,
    bank_ref_no: own.bank_ref_no,
  }
}

async function paidLater(db: Database, kind: Paid, doc: number) {
  const { money, link } = documents[kind]
  const [later] = await db.query<{ in_cash: number; in_bank: number }>(
    `SELECT COALESCE(SUM(in_cash), 0) AS in_cash, COALESCE(SUM(in_bank), 0) AS in_bank FROM ${money} WHERE ${link} = ? AND entry_stat = 1 AND del_flag = 0`,
    doc,
  )
  return later!
}

/** Writes a document's own money row from the split that a screen sends. Later payments stay as they are. */
export async function writeSplit(db: Database, kind: Paid, doc: number, day: Day, split: Split) {
  const { money, link } = documents[kind]
  const later = await paidLater(db, kind, doc)
  const own = {
    in_cash: Number(split.in_cash ?? 0) - later.in_cash,
    in_bank: Number(split.in_bank ?? 0) - later.in_bank,
    ...(documents[kind].credit && { in_credit: Number(split.in_credit ?? 0) + later.in_cash + later.in_bank }),
    in_provision: split.in_provision,
    org_bank_id: split.org_bank_id,
    bank_ref_no: split.bank_ref_no,
    group_id: split.group_id,
    entry_date: moment(day),
  }
  const [existing] = await db.query<{ id: number }>(`SELECT id FROM ${money} WHERE ${link} = ? AND entry_stat = 0 AND del_flag = 0`, doc)
  if (existing) await db.update(money, { id: existing.id }, own)
  return existing?.id ?? (await db.insert(money, { ...own, [link]: doc, entry_stat: 0 }))
}

export interface Payment extends Split {
  discount?: number
}

/** A later payment against what a document left on credit. */
export const pay = (db: Database, kind: Paid, doc: number, day: Day, { in_cash, in_bank, discount = 0, ...payment }: Payment) =>
  rebook(db, kind, doc, () => {
    const { money, link } = documents[kind]
    const cleared = { in_cash, in_bank, in_credit: in_cash + in_bank + discount, ...(documents[kind].discount && { discount }) }
    return db.insert(money, { ...payment, [link]: doc, entry_stat: 1, entry_date: moment(day), ...cleared })
  })

/** What came back of bills on credit comes off what they are owed. */
const backOnCredit = {
  sale: 'SELECT inv_id, SUM(in_credit) AS back FROM sales_return_acc WHERE del_flag = 0 GROUP BY inv_id',
  purchase: 'SELECT 0 AS inv_id, 0 AS back',
}

/** What is still owed on bills of a kind, oldest first. `journal`: what this one settles counts as owed. */
export async function pending(
  db: Database,
  kind: Trade,
  { from, to, party, without, journal = -1 }: { from?: Day; to?: Day; party?: number; without?: number; journal?: number } = {},
) {
  const { header, money } = documents[kind]
  return db.query<PendingBill>(
    `SELECT h.id AS acc_id, h.inv_id, h.cus_id, h.date, ROUND(owed.credit - COALESCE(r.back, 0), 2) AS final_credit, c.cus_name, b.created_at, COALESCE(b.inv_num, NULLIF(h.ref_no, ''), 'Opening Balance') AS inv_num
     FROM ${header} h
     JOIN (SELECT acc_id, ROUND(SUM(CASE entry_stat WHEN 0 THEN in_credit ELSE -in_credit END), 2) AS credit
       FROM ${money} WHERE del_flag = 0 AND jv_id <> ? GROUP BY acc_id) owed ON owed.acc_id = h.id AND owed.credit > 0
     LEFT JOIN (${backOnCredit[kind]}) r ON r.inv_id = h.inv_id AND h.inv_id > 0
     JOIN cus_mas c ON c.id = h.cus_id LEFT JOIN ${trades[kind].bill} b ON b.id = h.inv_id
     WHERE h.del_flag = 0 AND owed.credit - COALESCE(r.back, 0) >= 0.005 AND h.date >= ? AND h.date <= ? AND (? IS NULL OR h.cus_id = ?) AND (? IS NULL OR h.inv_id <> ?)
     ORDER BY h.date, h.id`,
    journal,
    from || '0000-01-01',
    to || '9999-12-31',
    party || null,
    party || null,
    without || null,
    without || null,
  )
}

export interface PendingBill {
  acc_id: number
  inv_id: number
  cus_id: number
  date: Day
  final_credit: number
  cus_name: string
  inv_num: string
  created_at: string | null
}

/** A document whose parts don't add up would put the books out of balance. */
export function needSum(total: number, parts: number, what: string) {
  if (Math.abs(total - parts) >= 0.01) throw new Refusal(`${what} comes to ₹ ${rupees(parts)}, not ₹ ${rupees(total)}`)
}
