// Wages of a day, one row for each employee, and what is paid on them.
import type { Day } from '../toolkit/rules/calendar.ts'
import { compareMoney, money, roundMoney } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { allocate } from '../toolkit/rules/received.ts'
import { advanceNumber, deleteAdvance, freeAdvances, useAdvances } from './advances.ts'
import { rebook } from './balances.ts'
import type { Database } from './database.ts'
import { heads } from './heads.ts'
import { moment } from './money.ts'
import { pending } from './pending.ts'
import { deleteSettlement, settle } from './settlements.ts'
import { needOpenYear } from './years.ts'

export interface Wages {
  emp_id: number
  gross_salary: number
  pf: number
  esi: number
  /** Kept back to recover an advance. */
  rfd: number
  /** Labour welfare fund. */
  lwf: number
  /** Professional tax. */
  other_pf: number
  net_wages: number
}
const parts = ['gross_salary', 'pf', 'esi', 'rfd', 'lwf', 'other_pf', 'net_wages'] as const

/** SQL for wages that were entered for a day. What journals and openings have raised is owed too, but isn't among them. */
const entered = 'jv_id = 0 AND opening = 0 AND del_flag = 0'

/** Returns the wages that were entered for a day, in a row for each employee. */
export const wagesOn = (db: Database, day: Day) =>
  db.query<Wages & { id: number; pays_for: string }>(
    `SELECT id, pay_date AS date, emp_id, ${parts}, pays_for FROM payroll WHERE pay_date = ? AND ${entered} ORDER BY emp_id`,
    day,
  )

/** What an entry of wages is for. A field that is left out stays as it was. */
export interface PaysFor {
  pays_for?: string
  gross_before?: number
  gross_extra?: number
  day_type?: string
  day_rate?: number
  filled?: string
}
/** Saves the wages of a day for the employees in `rows`, in place of their earlier wages for that day. Payments stay, and the balances don't move here. */
export async function saveWages(db: Database, day: Day, rows: readonly (Wages & PaysFor)[], created_usr: number) {
  await needOpenYear(db, day)
  const stored = new Map((await wagesOn(db, day)).map(row => [row.emp_id, row.id]))
  for (const { emp_id, pays_for, gross_before, gross_extra, day_type, day_rate, filled, ...wages } of rows) {
    const amounts = Object.fromEntries(parts.map(part => [part, roundMoney(wages[part] || 0)])) as Omit<Wages, 'emp_id'>
    const known = stored.get(emp_id)
    const time = { pays_for, gross_before, gross_extra, day_type, day_rate, filled }
    if (known) await db.update('payroll', { id: known }, { ...amounts, ...time })
    const payroll_id = known ?? (await db.insert('payroll', { pay_date: day, emp_id, ...amounts, ...time, created_usr }))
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
/** Returns each employee's net wages of a day: the `total`, and how much of it is `paid` and `pending`. */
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
  /** The day of the wages. */
  payroll_date: Day
  /** The day of the payment. */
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

/**
 * Returns payments of wages. `which`: an SQL condition and its `values`, such as `'h.emp_id = ?', 5`. `m` is the table of payments, `h` that of wages. Payments
 * by journals are left out.
 */
export const wagesPayments = (db: Database, which: string, ...values: (string | number)[]) =>
  db.query<StoredPayment & { org_bank_name: string | null; org_acc_no: string | null }>(
    `SELECT m.group_id AS id, h.emp_id, h.pay_date AS payroll_date, SUBSTR(MIN(m.entry_date), 1, 10) AS payment_date, SUBSTR(MIN(m.entry_date), 12, 5) AS payment_time,
       ROUND(SUM(m.in_cash), 2) AS in_cash, ROUND(SUM(m.in_bank), 2) AS in_bank, MAX(m.org_bank_id) AS org_bank_id, MAX(m.bank_ref_no) AS bank_ref_no,
       ROUND(SUM(m.in_cash + m.in_bank), 2) AS pay_amt, MAX(m.match_stat) AS match_stat, MAX(b.org_bank_name) AS org_bank_name, MAX(b.org_acc_no) AS org_acc_no
     FROM payroll_pay m JOIN payroll h ON h.id = m.payroll_id AND h.del_flag = 0 LEFT JOIN org_bank b ON b.id = m.org_bank_id
     WHERE m.entry_stat = 1 AND m.jv_id = 0 AND m.del_flag = 0 AND ${which} GROUP BY m.group_id, h.emp_id, h.pay_date ORDER BY MIN(m.entry_date), m.group_id`,
    ...values,
  )

/** Pays an employee's wages of a day. Returns the payment's id. `replaces`: the id of an earlier payment to change. Throws a `Refusal` when less is owed. */
export async function payWages(db: Database, { emp_id, payroll_date, entry_date, ...paid }: WagesPayment, replaces: number | null = null) {
  const amount = roundMoney(paid.in_cash + paid.in_bank)
  if (!(paid.in_cash >= 0 && paid.in_bank >= 0 && amount > 0)) throw new Refusal('Enter a cash and/or bank amount')
  if (paid.in_bank > 0 && !paid.org_bank_id) throw new Refusal('Through which bank account?')
  const owed = new Map<number, number>()
  const own = replaces
    ? await db.query<{ payroll_id: number; in_credit: number }>(
        'SELECT payroll_id, in_credit FROM payroll_pay WHERE group_id = ? AND entry_stat = 1 AND del_flag = 0',
        replaces,
      )
    : []
  const add = (id: number, sum: number) => owed.set(id, roundMoney((owed.get(id) ?? 0) + sum))
  for (const { acc_id, final_credit } of await pending(db, 'payroll', { from: payroll_date, to: payroll_date, party: emp_id })) add(acc_id, final_credit)
  for (const { payroll_id, in_credit } of own) add(payroll_id, in_credit)
  const entries = [...owed.keys()]
  const most = roundMoney([...owed.values()].reduce((sum, part) => sum + part, 0))
  if (compareMoney(amount, most) > 0) throw new Refusal(`Only ₹ ${money(most)} of these wages is still to be paid`)
  const payments = allocate([...owed.values()], amount).map((share, place) => ({ acc_id: entries[place]!, amount: share.amount }))
  return settle(db, 'payroll', { ...paid, cus_id: emp_id, entry_date, payments, exact: true, group_id: replaces })
}

async function findPayment(db: Database, id: number) {
  const [payment] = await wagesPayments(db, 'm.group_id = ?', id)
  if (!payment) throw new Refusal('This payment no longer exists')
  return payment
}

/** Changes a payment of wages. After the bank has confirmed the payment, throws a `Refusal` for another day, bank account or bank amount. */
export async function changeWagesPayment(db: Database, id: number, changes: Omit<WagesPayment, 'emp_id' | 'payroll_date'>) {
  const { emp_id, payroll_date, match_stat, ...before } = await findPayment(db, id)
  const { entry_date, in_bank, org_bank_id } = changes
  const isSame = entry_date === before.payment_date && compareMoney(in_bank, before.in_bank) === 0 && Number(org_bank_id) === before.org_bank_id
  if (match_stat && !isSame) throw new Refusal('The bank has confirmed this payment: its date, bank amount and account stay as they are')
  await payWages(db, { ...changes, emp_id, payroll_date }, id)
}
/** Deletes a payment of wages. Throws a `Refusal` when the bank has confirmed the payment, or when it no longer exists. */
export async function deleteWagesPayment(db: Database, id: number) {
  await findPayment(db, id)
  await deleteSettlement(db, 'payroll', id)
}

/**
 * Uses `amount` of an employee's advances, oldest first. An amount below 0 becomes available again. Throws a `Refusal` when less is left, or when less was
 * used.
 */
export async function recoverAdvance(db: Database, emp_id: number, amount: number) {
  if (amount > 0) return void (await useAdvances(db, heads.employeeAdvance, emp_id, amount))
  const [all] = await db.query<{ recovered: number | null }>(
    'SELECT SUM(adv_amt - rem_adv_amt) AS recovered FROM adv_pay WHERE per_sub_id = ? AND cus_id = ? AND adv_stat = 0 AND del_flag = 0',
    heads.employeeAdvance,
    emp_id,
  )
  if (compareMoney(-amount, all!.recovered ?? 0) > 0) throw new Refusal(`Only ₹ ${money(all!.recovered)} was recovered`)
  await freeAdvances(db, heads.employeeAdvance, emp_id, 0, -amount)
}

// ---- what journals and openings add

/**
 * Returns an employee's wages that aren't paid in full, oldest first. `open`: what is still to be paid. `journal`: the id of a journal that is being changed.
 * Wages from this journal are left out. Wages that it has paid count as open.
 */
export const unpaidWages = (db: Database, emp_id: number, journal = 0) =>
  db.query<{ id: number; day: Day; open: number }>(
    `SELECT h.id, h.pay_date AS day, ROUND(SUM(CASE m.entry_stat WHEN 0 THEN m.in_credit ELSE -m.in_credit END), 2) AS open
     FROM payroll h JOIN payroll_pay m ON m.payroll_id = h.id AND m.del_flag = 0 AND (m.entry_stat = 0 OR m.jv_id = 0 OR m.jv_id <> ?)
     WHERE h.emp_id = ? AND h.del_flag = 0 AND (h.jv_id = 0 OR h.jv_id <> ?) GROUP BY h.id, h.pay_date
     HAVING ROUND(SUM(CASE m.entry_stat WHEN 0 THEN m.in_credit ELSE -m.in_credit END), 2) > 0 ORDER BY h.pay_date, h.id`,
    journal,
    emp_id,
    journal,
  )

/**
 * Marks `amount` of an employee's wages as paid by the journal `jv_id`. `day`: the day of the wages. `entered`: the day of the journal. The balances don't move
 * here. Throws a `Refusal` when less is open.
 */
export async function settleWages(db: Database, jv_id: number, { emp_id, day, amount, entered }: { emp_id: number; day: Day; amount: number; entered: Day }) {
  const open = (await unpaidWages(db, emp_id, jv_id)).filter(row => row.day === day)
  const [taken] = await db.query<{ sum: number }>(
    'SELECT COALESCE(SUM(m.in_credit), 0) AS sum FROM payroll_pay m JOIN payroll h ON h.id = m.payroll_id WHERE m.jv_id = ? AND h.emp_id = ? AND h.pay_date = ? AND m.del_flag = 0',
    jv_id,
    emp_id,
    day,
  )
  const owed = open.map(row => row.open)
  const most = roundMoney(owed.reduce((sum, part) => sum + part, 0))
  if (compareMoney(taken!.sum + amount, most) > 0) throw new Refusal(`The salary of ${day.split('-').reverse().join('/')} has only ₹ ${money(most)} pending`)
  const [before, after] = [allocate(owed, taken!.sum), allocate(owed, taken!.sum + amount)]
  for (const [place, { id: payroll_id }] of open.entries()) {
    const in_credit = roundMoney(after[place]!.amount - before[place]!.amount)
    if (in_credit > 0) await db.insert('payroll_pay', { payroll_id, in_credit, entry_stat: 1, entry_date: moment(entered), jv_id })
  }
}

/**
 * Saves an employee's opening balance. An earlier one is replaced. `credit`: what the company owed. `debit`: what it had paid in advance. With both 0 the
 * balance is deleted. Throws a `Refusal` when both are above 0, or when the earlier balance was paid or used.
 */
export async function saveSalaryOpening(
  db: Database,
  emp_id: number,
  { debit, credit, date }: { debit: number; credit: number; date: Day },
  created_usr: number,
) {
  if (debit > 0 && credit > 0) throw new Refusal('Enter the opening balance as debit or as credit, not both')
  await needOpenYear(db, date)
  const [owed] = await db.find('payroll', { emp_id, opening: 1, del_flag: 0 })
  const [given] = await db.find('adv_pay', {
    cus_id: emp_id,
    per_sub_id: heads.employeeAdvance,
    opening: 1,
    del_flag: 0,
  })
  const isPaid = owed && (await db.find('payroll_pay', { payroll_id: owed.id, entry_stat: 1, del_flag: 0 })).length > 0
  if (isPaid || (given && compareMoney(given.adv_amt, given.rem_adv_amt) > 0)) throw new Refusal('The opening balance is used already')
  if (owed) await rebook(db, 'payroll', owed.id, () => db.update('payroll', { id: owed.id }, { del_flag: 1 }))
  if (given) await deleteAdvance(db, given.id)
  if (credit > 0)
    await rebook(db, 'payroll', null, async () => {
      const payroll_id = await db.insert('payroll', { pay_date: date, emp_id, opening: 1, net_wages: credit, created_usr })
      await db.insert('payroll_pay', { payroll_id, entry_stat: 0, in_credit: credit, entry_date: moment(date) })
      return payroll_id
    })
  if (debit > 0)
    await rebook(db, 'employeeAdvance', null, async () => {
      const advance = { adv_date: date, adv_amt: debit, rem_adv_amt: debit, per_sub_id: heads.employeeAdvance, cus_id: emp_id, opening: 1, created_usr }
      const id = await db.insert('adv_pay', { ...advance, description: 'Opening balance' })
      await db.update('adv_pay', { id }, { adv_no: advanceNumber(date, id) })
      await db.insert('adv_det', { adv_id: id, entry_stat: 0, entry_date: moment(date) })
      return id
    })
}
