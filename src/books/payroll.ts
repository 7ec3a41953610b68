// Wages of a day, one row for each employee, and what is paid on them.
import type { Day } from '../toolkit/rules/calendar.ts'
import { money, toPaise } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { allocate } from '../toolkit/rules/received.ts'
import { giveBack } from './advances.ts'
import type { Database } from './database.ts'
import { heads } from './heads.ts'
import { moment, pending } from './money.ts'
import { settle, undoGroup } from './settlements.ts'
import { needOpenYear } from './years.ts'

export interface Wages {
  emp_id: number
  gross_salary: number
  pf: number
  esi: number
  rfd: number
  lwf: number
  other_pf: number
  net_wages: number
}
const parts = ['gross_salary', 'pf', 'esi', 'rfd', 'lwf', 'other_pf', 'net_wages'] as const

/** Journals and openings are owed too, but aren't entered as wages of a day. */
const entered = 'jv_id = 0 AND opening = 0 AND del_flag = 0'

export const wagesOn = (db: Database, day: Day) =>
  db.query<Wages & { id: number }>(
    `SELECT id, pay_date AS date, emp_id, ${parts}, pays_for FROM payroll WHERE pay_date = ? AND ${entered} ORDER BY emp_id`,
    day,
  )

/** Writes these employees' wages of a day. Those of others stay, and so does what is paid on them. */
export async function saveWages(db: Database, day: Day, rows: readonly (Wages & { pays_for?: string })[], created_usr: number) {
  await needOpenYear(db, day)
  const stored = new Map((await wagesOn(db, day)).map(row => [row.emp_id, row.id]))
  for (const { emp_id, pays_for, ...wages } of rows) {
    const amounts = Object.fromEntries(parts.map(part => [part, toPaise(Number(wages[part]) || 0)])) as Omit<Wages, 'emp_id'>
    const known = stored.get(emp_id)
    if (known) await db.update('payroll', { id: known }, { ...amounts, pays_for })
    const payroll_id = known ?? (await db.insert('payroll', { pay_date: day, emp_id, ...amounts, pays_for, created_usr }))
    stored.set(emp_id, payroll_id)
    const owed = { in_credit: amounts.net_wages, entry_date: moment(day) }
    if (!(await db.update('payroll_pay', { payroll_id, entry_stat: 0 }, owed))) await db.insert('payroll_pay', { payroll_id, entry_stat: 0, ...owed })
  }
}

export interface WagesDue {
  emp_id: number
  emp_name: string
  total: number
  paid: number
  pending: number
}
/** What is owed to each employee for a day. */
export const wagesDue = (db: Database, day: Day) =>
  db.query<WagesDue>(
    `SELECT h.emp_id, e.emp_name, ROUND(SUM(m.own), 2) AS total, ROUND(SUM(m.paid), 2) AS paid, ROUND(SUM(m.own - m.paid), 2) AS pending
     FROM payroll h JOIN emp_mas e ON e.id = h.emp_id
     JOIN (SELECT payroll_id, SUM(CASE entry_stat WHEN 0 THEN in_credit ELSE 0 END) AS own, SUM(CASE entry_stat WHEN 1 THEN in_credit ELSE 0 END) AS paid
       FROM payroll_pay WHERE del_flag = 0 GROUP BY payroll_id) m ON m.payroll_id = h.id
     WHERE h.pay_date = ? AND h.del_flag = 0 GROUP BY h.emp_id, e.emp_name ORDER BY h.emp_id`,
    day,
  )

export interface WagesPayment {
  emp_id: number
  payroll_date: Day
  entry_date: Day
  in_cash: number
  in_bank: number
  org_bank_id?: number
  bank_ref_no?: string
  created_usr?: number
}
interface StoredPayment {
  id: number
  emp_id: number
  payroll_date: Day
  payment_date: Day
  payment_time: string
  in_cash: number
  in_bank: number
  org_bank_id: number
  bank_ref_no: string
  pay_amt: number
  match_stat: number
}

/** Money that was paid on an employee's wages of a day. One payment may have gone to several entries of that day. */
export const wagesPayments = (db: Database, which: string, ...values: (string | number)[]) =>
  db.query<StoredPayment & { org_bank_name: string | null; org_acc_no: string | null }>(
    `SELECT m.group_id AS id, h.emp_id, h.pay_date AS payroll_date, SUBSTR(MIN(m.entry_date), 1, 10) AS payment_date, SUBSTR(MIN(m.entry_date), 12, 5) AS payment_time,
       ROUND(SUM(m.in_cash), 2) AS in_cash, ROUND(SUM(m.in_bank), 2) AS in_bank, MAX(m.org_bank_id) AS org_bank_id, MAX(m.bank_ref_no) AS bank_ref_no,
       ROUND(SUM(m.in_cash + m.in_bank), 2) AS pay_amt, MAX(m.match_stat) AS match_stat, MAX(b.org_bank_name) AS org_bank_name, MAX(b.org_acc_no) AS org_acc_no
     FROM payroll_pay m JOIN payroll h ON h.id = m.payroll_id AND h.del_flag = 0 LEFT JOIN org_bank b ON b.id = m.org_bank_id
     WHERE m.entry_stat = 1 AND m.jv_id = 0 AND m.del_flag = 0 AND ${which} GROUP BY m.group_id, h.emp_id, h.pay_date ORDER BY MIN(m.entry_date), m.group_id`,
    ...values,
  )

/** Pays wages of a day, or changes such a payment; never more than is owed. */
export async function payWages(db: Database, { emp_id, payroll_date, entry_date, ...paid }: WagesPayment, group_id: number | null = null) {
  const amount = toPaise(paid.in_cash + paid.in_bank)
  if (!(paid.in_cash >= 0 && paid.in_bank >= 0 && amount > 0)) throw new Refusal('Enter a cash and/or bank amount')
  const owed = new Map<number, number>()
  const own = group_id
    ? await db.query<{ payroll_id: number; in_credit: number }>(
        'SELECT payroll_id, in_credit FROM payroll_pay WHERE group_id = ? AND entry_stat = 1 AND del_flag = 0',
        group_id,
      )
    : []
  const add = (id: number, sum: number) => owed.set(id, toPaise((owed.get(id) ?? 0) + sum))
  for (const { acc_id, final_credit } of await pending(db, 'payroll', { from: payroll_date, to: payroll_date, party: emp_id })) add(acc_id, final_credit)
  for (const { payroll_id, in_credit } of own) add(payroll_id, in_credit)
  const entries = [...owed.keys()]
  const most = toPaise([...owed.values()].reduce((sum, part) => sum + part, 0))
  if (toPaise(amount - most) > 0) throw new Refusal(`Only ₹ ${money(most)} of these wages is still to be paid`)
  const payments = allocate([...owed.values()], amount).map((share, place) => ({ acc_id: entries[place]!, amount: share.amount }))
  return settle(db, 'payroll', { ...paid, cus_id: emp_id, entry_date, payments, exact: true, group_id })
}

async function findPayment(db: Database, id: number) {
  const [payment] = await wagesPayments(db, 'm.group_id = ?', id)
  if (!payment) throw new Refusal('This payment no longer exists')
  return payment
}

/** What the bank has confirmed stays: the day, the account and what went through it. */
export async function changePayment(db: Database, id: number, changes: Omit<WagesPayment, 'emp_id' | 'payroll_date'>) {
  const { emp_id, payroll_date, match_stat, ...before } = await findPayment(db, id)
  const { entry_date, in_bank, org_bank_id } = changes
  const isSame = entry_date === before.payment_date && toPaise(in_bank) === before.in_bank && Number(org_bank_id) === before.org_bank_id
  if (match_stat && !isSame) throw new Refusal('The bank has confirmed this payment: its date, bank amount and account stay as they are')
  await payWages(db, { ...changes, emp_id, payroll_date }, id)
}
export async function deletePayment(db: Database, id: number) {
  if ((await findPayment(db, id)).match_stat) throw new Refusal('The bank has confirmed this payment. Unmatch it there first.')
  await undoGroup(db, 'payroll', id)
}

/** What an employee pays back of advances, the oldest first; below 0 it is given back. */
export async function recover(db: Database, emp_id: number, amount: number) {
  const whose = [heads.employeeAdvance, emp_id] as const
  const open = await db.query<{ id: number; rem_adv_amt: number; adv_amt: number }>(
    'SELECT id, rem_adv_amt, adv_amt FROM adv_pay WHERE per_sub_id = ? AND cus_id = ? AND adv_stat = 0 AND del_flag = 0 ORDER BY adv_date, id',
    ...whose,
  )
  const sum = toPaise(open.reduce((sum, { rem_adv_amt, adv_amt }) => sum + (amount > 0 ? rem_adv_amt : adv_amt - rem_adv_amt), 0))
  if (toPaise(Math.abs(amount) - sum) > 0)
    throw new Refusal(amount > 0 ? `Only ₹ ${money(sum)} of advances is left to recover` : `Only ₹ ${money(sum)} was recovered`)
  if (amount < 0) return giveBack(db, ...whose, 0, -amount)
  const shares = allocate(
    open.map(({ rem_adv_amt }) => rem_adv_amt),
    amount,
  )
  for (const [place, share] of shares.entries()) if (share.amount > 0) await db.add('adv_pay', { id: open[place]!.id }, { rem_adv_amt: -share.amount })
}
