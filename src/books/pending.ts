// Lists documents with what is still to be paid of them. A party may also have credit: for goods that came back after their bill was paid, or by journals that
// name no bill. Whenever bills are read, that credit is set against them, so that a list comes to what the ledger says.
import type { Day } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { compareMoney, roundMoney, sumOf } from '../toolkit/rules/inr.ts'
import { among, type Database, type Value } from './database.ts'
import { type Due, dayOf, documents, dueKinds, type Trade, trades } from './documents.ts'

export interface PendingFor {
  from?: Day
  to?: Day
  /** The owners of the documents, one or several: parties, employees or heads, as `whose` in `dues` says. */
  party?: number | readonly number[]
  /** A bill that is left out, for the caller adds it. Credit for goods that came back of it counts. */
  without?: number
  /** What this journal settles of bills counts as open, and its lines on account count for nothing. */
  journal?: number
  /** What this receipt or payment settles counts as open. */
  group?: number
  /** As it was at the end of this day. */
  on?: Day
}

export interface PendingDocument {
  /** The id of the document's header. */
  acc_id: number
  date: Day
  /** What is still to be paid. */
  final_credit: number
}
export interface PendingBill extends PendingDocument {
  inv_id: number
  cus_id: number
  cus_name: string
  inv_num: string
  created_at: string | null
  /** How much of the bill the party's credit has paid, and what that credit is from. */
  less_credit?: From
}
export interface PendingExpense extends PendingDocument {
  per_sub_id: number
  exp_descr: string | null
  exp_party: string | null
  party_name: string
}
export interface PendingIncome extends PendingDocument {
  cus_id: number
  cus_name: string
  income_name: string | null
  inc_descr: string
}
export interface PendingStatutory extends PendingDocument {
  per_sub_id: number
  name: string
}
export interface PendingWages extends PendingDocument {
  emp_id: number
  emp_name: string
}
type Pending<D extends Due> = D extends Trade
  ? PendingBill
  : D extends 'otherIncome'
    ? PendingIncome
    : D extends 'statutory'
      ? PendingStatutory
      : D extends 'payroll'
        ? PendingWages
        : PendingExpense

/** Credit of a party beyond all that it owes. */
export interface Credit {
  cus_id: number
  cus_name: string
  credit: number
  /** The bills and journals that it is from; `returned` when it is all for goods. */
  inv_nums: string
  returned: boolean
}
interface From {
  amount: number
  nums: string
  returned: boolean
}

/** Credit of a party, for returned goods of a bill or by a journal. */
interface Held {
  cus_id: number
  cus_name: string
  /** Of the bill or the journal, and its day. */
  number: string
  date: Day
  /** Below 0: a journal has raised what the party owes. */
  amount: number
  /** The journal's line, its voucher, and whether it is for a student. */
  line?: number
  jv_id?: number
  isStudent?: number
  /** Set for money that has paid a later bill. */
  isMoney?: number
}

type Condition = [sql: string, ...values: Value[]]
const all = (conditions: (Condition | false)[]) => {
  const set = conditions.filter(condition => condition !== false)
  return { sql: set.map(([sql]) => ` AND ${sql}`).join(''), values: set.flatMap(([, ...values]) => values) }
}

const isOf = (column: string, party: PendingFor['party']): Condition | false =>
  typeof party === 'object' ? [`${column} IN ${among(party)}`] : Boolean(party) && [`${column} = ?`, party!]

/** The money rows `m` that count, beside those that are deleted. */
const counted = ({ journal, group, on }: PendingFor): (Condition | false)[] => [
  journal !== undefined && ['m.jv_id <> ?', journal],
  group !== undefined && ['(m.entry_stat = 0 OR m.group_id <> ?)', group],
  on !== undefined && ['(m.entry_stat = 0 OR DATE(m.entry_date) <= ?)', on],
]
const open = (part: string) => `SUM(CASE m.entry_stat WHEN 0 THEN m.${part} ELSE -m.${part} END)`
/** Returns SQL for what was refunded on credit, by bill. */
const refunded = (refunds: string, { sql }: { sql: string }) =>
  `(SELECT inv_id, cus_id, SUM(in_credit) AS back FROM ${refunds} WHERE del_flag = 0 AND in_credit > 0${sql} GROUP BY inv_id, cus_id)`

/** Returns documents with what is open of each, the oldest first, before any credit of their parties. For the parties `anyDay` the period doesn't count. */
async function openDocuments<D extends Due>(db: Database, due: D, asked: PendingFor, anyDay: readonly number[] = []) {
  const { from, to, party, without, on } = asked
  const { kind, part, whose, told, and, refunds } = dueKinds[due]
  const { header, money, link } = documents[kind]
  const day = dayOf(documents[kind])
  const owner = isOf(whose, party)
  const rows = all([...counted(asked), owner && [`m.${link} IN (SELECT id FROM ${header} WHERE ${owner[0]})`, ...owner.slice(1)]])
  const returned = all([on !== undefined && ['date <= ?', on]])
  const left = refunds ? 'owed.credit - COALESCE(r.back, 0)' : 'owed.credit'
  const which = all([
    [`(${day} >= ? AND ${day} <= ?${anyDay.length > 0 ? ` OR h.${whose} IN ${among(anyDay)}` : ''})`, from || '0000-01-01', to || '9999-12-31'],
    on !== undefined && [`${day} <= ?`, on],
    Boolean(without) && ['h.inv_id <> ?', without!],
  ])
  return db.query<Pending<D>>(
    `SELECT h.id AS acc_id, ${day} AS date, ROUND(${left}, 2) AS final_credit, ${told}
     FROM ${header} h
     JOIN (SELECT m.${link} AS doc, ROUND(${open(part)}, 2) AS credit FROM ${money} m WHERE m.del_flag = 0${rows.sql} GROUP BY m.${link}) owed
       ON owed.doc = h.id AND owed.credit > 0
     ${refunds ? `LEFT JOIN ${refunded(refunds, returned)} r ON r.inv_id = h.inv_id AND h.inv_id > 0` : ''}
     ${and}
     WHERE h.del_flag = 0 AND ${left} >= 0.005${which.sql}
     ORDER BY ${day}, h.id`,
    ...rows.values,
    ...(refunds ? returned.values : []),
    ...which.values,
  )
}

/** Returns the credit of parties for returned goods, beyond what they owe on the bills of these. */
async function heldForGoods(db: Database, trade: Trade, asked: PendingFor) {
  const { refunds } = dueKinds[trade]
  if (!refunds) return []
  const { header, money } = documents[trade]
  const { party, without, on } = asked
  const returned = all([isOf('cus_id', party), on !== undefined && ['date <= ?', on]])
  const rows = all([...counted(asked), Boolean(without) && ['h.inv_id <> ?', without!]])
  return db.query<Held>(
    `SELECT * FROM (SELECT r.cus_id, c.cus_name, b.inv_num AS number, b.inv_date AS date, ROUND(r.back - COALESCE((SELECT ${open('in_credit')}
         FROM ${header} h JOIN ${money} m ON m.acc_id = h.id AND m.del_flag = 0 WHERE h.inv_id = r.inv_id AND h.del_flag = 0${rows.sql}), 0), 2) AS amount
       FROM ${refunded(refunds, returned)} r JOIN ${trades[trade].bill} b ON b.id = r.inv_id JOIN cus_mas c ON c.id = r.cus_id) held
     WHERE amount >= 0.005`,
    ...rows.values,
    ...returned.values,
  )
}

/** Returns the credit of parties on an earlier day for money that has paid a later bill. */
async function paidAhead(db: Database, trade: Trade, asked: PendingFor) {
  const { party, without, on } = asked
  if (on === undefined) return []
  const { header, money } = documents[trade]
  const which = all([...counted(asked), isOf('h.cus_id', party), Boolean(without) && ['h.inv_id <> ?', without!]])
  return db.query<Held>(
    `SELECT h.cus_id, c.cus_name, COALESCE(b.inv_num, h.ref_no, '') AS number, h.date, m.in_credit AS amount, 1 AS isMoney
     FROM ${money} m JOIN ${header} h ON h.id = m.acc_id AND h.del_flag = 0 JOIN cus_mas c ON c.id = h.cus_id LEFT JOIN ${trades[trade].bill} b ON b.id = h.inv_id
     WHERE m.entry_stat = 1 AND m.del_flag = 0 AND ${dayOf(documents[trade])} > ?${which.sql}`,
    on,
    ...which.values,
  )
}

/** Returns SQL for the journal lines of parties on account, which name no bill. `credit`: what the party has to its credit by the line; below 0 it owes more. */
export const linesOnAccount = (trade: Trade) => `(
  SELECT l.id, l.party AS cus_id, l.dr_cr, l.amount, CASE l.dr_cr WHEN ${documents[trade].flow === 1 ? 0 : 1} THEN l.amount ELSE -l.amount END AS credit, l.jv_id, j.vch_no, j.jv_date
  FROM jv_det l JOIN jv_mas j ON j.id = l.jv_id AND j.del_flag = 0
  WHERE l.del_flag = 0 AND l.head = ${documents[trade].credit} AND COALESCE(l.ref_type, 0) NOT IN (1, 2))`

function onAccount(db: Database, trade: Trade, { party, journal, on }: PendingFor) {
  const which = all([isOf('l.cus_id', party), journal !== undefined && ['l.jv_id <> ?', journal], on !== undefined && ['l.jv_date <= ?', on]])
  return db.query<Held>(
    `SELECT l.cus_id, c.cus_name, l.vch_no AS number, l.jv_date AS date, l.credit AS amount, l.id AS line, l.jv_id,
       CASE c.cus_cat WHEN 3 THEN 1 ELSE 0 END AS isStudent
     FROM ${linesOnAccount(trade)} l JOIN cus_mas c ON c.id = l.cus_id WHERE 1 = 1${which.sql}`,
    ...which.values,
  )
}

/** Takes an amount off a party's credit, the oldest first. Returns the parts that were taken. */
function takeFrom(held: Held[], amount: number) {
  const taken: Held[] = []
  for (const source of held) {
    const part = roundMoney(Math.min(source.amount, amount - heldIn(taken)))
    if (part <= 0) continue
    source.amount = roundMoney(source.amount - part)
    taken.push({ ...source, amount: part })
  }
  return taken
}
const heldIn = (held: readonly Held[]) => sumOf(held.map(({ amount }) => amount))
const sourceOf = (held: readonly Held[]): From => ({
  amount: heldIn(held),
  nums: [...new Set(held.map(({ number }) => number))].join(', '),
  returned: held.every(({ line, isMoney }) => !line && !isMoney),
})

/**
 * Sets a party's credit against its open bills, the oldest first. Returns the bills that this changes, each with what is left of it; undefined: nothing.
 * `isWhole`: true for a bill that is paid whole or not at all. These are sales bills, whose list shows the credit that is left. Other bills are lowered.
 */
function setAgainst(bills: readonly PendingBill[], held: Held[], isWhole: (bill: PendingBill) => boolean) {
  const changed = new Map<PendingBill, PendingBill | undefined>()
  let isShort = false
  for (const bill of bills) {
    const credit = heldIn(held)
    if (credit <= 0) break
    isShort ||= isWhole(bill) && compareMoney(bill.final_credit, credit) > 0
    if (isWhole(bill) && isShort) continue
    const less_credit = sourceOf(takeFrom(held, bill.final_credit))
    const final_credit = roundMoney(bill.final_credit - less_credit.amount)
    changed.set(bill, final_credit > 0 ? { ...bill, final_credit, less_credit } : undefined)
  }
  return changed
}

const byDay = (one: { date: Day }, other: { date: Day }) => (one.date < other.date ? -1 : one.date > other.date ? 1 : 0)

/** Returns the other trades on the same head, whose bills count together: a student's fee bills and his opening balance. */
const besideIt = (trade: Trade) => (Object.keys(trades) as Trade[]).filter(other => other !== trade && documents[other].credit === documents[trade].credit)

/** Returns a journal's line on account as an open bill, where no credit has paid for it. */
const billOf = ({ line = 0, jv_id = 0, cus_id, cus_name, number, date }: Held, final_credit: number): PendingBill => ({
  acc_id: -line,
  inv_id: -jv_id,
  inv_num: number,
  created_at: null,
  cus_id,
  cus_name,
  date,
  final_credit,
})

/**
 * Returns the open `bills` of a trade and the `credits` of parties. A party's credit pays its oldest bills first: both lists only have what is left after that.
 * `from`, `to`: only bills and credits of these days. `onlyWithCredit`: only bills of parties that have credit.
 */
export async function billsAndCredits(
  db: Database,
  trade: Trade,
  { from, to, ...asked }: PendingFor,
  onlyWithCredit = false,
): Promise<{ bills: PendingBill[]; credits: Credit[] }> {
  const others = besideIt(trade)
  const held = [...(await onAccount(db, trade, asked))]
  for (const one of [trade, ...others]) held.push(...(await heldForGoods(db, one, asked)), ...(await paidAhead(db, one, asked)))
  const parties = groupsOf(held.sort(byDay), ({ cus_id }) => cus_id)
  const ids = [...parties.keys()]
  const bills: PendingBill[] = await openDocuments(db, trade, onlyWithCredit ? { ...asked, party: ids } : { ...asked, from, to }, ids)
  if (ids.length === 0) return { bills, credits: [] }

  const beside = new Set<PendingBill>()
  for (const other of others) for (const bill of await openDocuments(db, other, { ...asked, party: ids })) beside.add(bill)
  const isWhole = (bill: PendingBill) => (trade === 'sale') !== beside.has(bill)
  const theirs = bills.filter(({ cus_id }) => parties.has(cus_id))
  // Of a day sales bills are first, whichever kind is asked for.
  const inOrder = (one: PendingBill, other: PendingBill) => byDay(one, other) || Number(isWhole(other)) - Number(isWhole(one))
  const open = groupsOf(beside.size > 0 ? [...theirs, ...beside].sort(inOrder) : theirs, ({ cus_id }) => cus_id)

  const isIn = ({ date }: { date: Day }) => date >= (from || '') && date <= (to || '9999-12-31')
  const changed = new Map<PendingBill, PendingBill | undefined>()
  const raised: PendingBill[] = []
  const credits: Credit[] = []
  for (const [cus_id, sources] of parties) {
    const credit = sources.flatMap(source => (source.amount > 0 ? [{ ...source }] : []))
    for (const source of sources) {
      const left = source.amount < 0 ? roundMoney(-source.amount - heldIn(takeFrom(credit, -source.amount))) : 0
      if (left > 0 && Boolean(source.isStudent) === (trade === 'feeBill')) raised.push(billOf(source, left))
    }
    for (const [bill, left] of setAgainst(open.get(cus_id) ?? [], credit, isWhole)) changed.set(bill, left)
    const { amount, nums, returned } = sourceOf(credit.filter(source => source.amount > 0 && isIn(source)))
    if (amount > 0) credits.push({ cus_id, cus_name: sources[0]!.cus_name, credit: amount, inv_nums: nums, returned })
  }
  const left = bills.flatMap(bill => (changed.has(bill) ? (changed.get(bill) ?? []) : bill)).filter(isIn)
  return { bills: raised.length > 0 ? [...left, ...raised.filter(isIn)].sort(byDay) : left, credits }
}

/** Returns the sum of open bills less credits, from what `billsAndCredits` returns. Below 0 there is more credit than bills. */
export const balanceOf = ({ bills, credits }: Awaited<ReturnType<typeof billsAndCredits>>) =>
  sumOf([...bills.map(({ final_credit }) => final_credit), ...credits.map(({ credit }) => -credit)])

/**
 * Returns the documents of a kind that aren't paid in full, the oldest first, each with what is open (`final_credit`). What a party's credit pays of its bills
 * is taken off.
 */
export const pending = async <D extends Due>(db: Database, due: D, asked: PendingFor = {}) =>
  (due in trades ? (await billsAndCredits(db, due as Trade, asked)).bills : await openDocuments(db, due, asked)) as Pending<D>[]
