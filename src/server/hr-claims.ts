// Money that employees ask for: expenses to be paid back, and advances on their salary. The books pay it; here a request is only marked as paid.
import { type Database, dayPart } from '../books/database.ts'
import { heads } from '../books/heads.ts'
import { billKinds } from '../hr/rules/files.ts'
import { type AdvanceRequest, type Claim, claimCategories } from '../hr/rules/requests.ts'
import type { Who } from '../hr/rules/rights.ts'
import { holds } from '../hr/rules/roles.ts'
import type { Recovery } from '../hr/rules/salary.ts'
import { isDay, slashedDay, today } from '../toolkit/rules/calendar.ts'
import { isBookable, money, roundMoney } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { APPROVED, deciderName, employeeName, mayDecide, REJECTED, shownTo } from './hr-decide.ts'
import { allowedEmployee, checkFile, employeeOf } from './hr-people.ts'
import { decidersOf, hrAnswers, loginsToNotify, notify } from './hr-who.ts'
import { columns } from './tables.ts'

/**
 * The status of a request once it is paid, stored in both tables beside 0 for an undecided one and
 * the two decisions. It also goes into the SQL of `recoveries` and `unaskedAdvances`, so another
 * number here would cut off the rows that are already stored.
 */
const PAID = 3

/** Returns expense claims of employees, the newest first. `which` and `values`: a condition in SQL on the claim `c`, such as "c.id = ?" and 5. */
export const claimsOf = (db: Database, which: string, ...values: (string | number)[]) =>
  db.query<Claim>(
    `SELECT c.id, c.emp_id, e.emp_name, c.claim_date, c.category, c.amount, c.descr, c.file_name AS bill_file, c.status, c.approver_name, c.approver_remarks, c.paid_ref
     FROM harlo_claim c JOIN emp_mas e ON e.id = c.emp_id AND e.del_flag = 0 WHERE ${which} AND c.del_flag = 0 ORDER BY c.claim_date DESC, c.id DESC`,
    ...values,
  )
/**
 * Returns the requests of employees for an advance, the newest first. `which` and `values`: a condition in SQL on the request `r`, such as "r.id = ?" and 5.
 */
export const requestedAdvances = (db: Database, which: string, ...values: (string | number)[]) =>
  db.query<AdvanceRequest>(
    `SELECT r.*, e.emp_name FROM harlo_adv_req r JOIN emp_mas e ON e.id = r.emp_id AND e.del_flag = 0 WHERE ${which} AND r.del_flag = 0 ORDER BY r.id DESC`,
    ...values,
  )

/**
 * Returns a function that takes an employee's id, and gives his advances, the newest first. Advances that he didn't request in HR are left out: they are taken
 * off his wages by hand.
 */
export async function recoveries(db: Database) {
  // The amount and what is left of it come from the books, the number of months from the request.
  // The inner join drops a paid request that is linked to no advance, as there is nothing in the
  // books to recover.
  const rows = await db.query<Recovery & { emp_id: number }>(
    `SELECT r.emp_id, a.adv_amt AS amount, r.recover_months AS months, a.rem_adv_amt AS "left" FROM harlo_adv_req r
     JOIN adv_pay a ON a.id = r.adv_pay_id AND a.del_flag = 0 WHERE r.status = ${PAID} AND r.del_flag = 0 ORDER BY ${dayPart('a.adv_date')} DESC, a.id DESC`,
  )
  // All rows are read once, before this function is returned, so that asking for many employees
  // costs no further query. The filter keeps the order of the query, and an employee without
  // advances gets an empty list.
  return (emp_id: number) => rows.filter(row => row.emp_id === emp_id)
}

/** Returns the open advances of employees that were entered in the books without a request in HR. */
export const unaskedAdvances = (db: Database) =>
  employeeAdvances(db, `a.rem_adv_amt > 0 AND a.id NOT IN (SELECT adv_pay_id FROM harlo_adv_req WHERE status = ${PAID} AND del_flag = 0)`)

/**
 * Returns the advances that the books have for employees, the oldest first. `which` and `values`: a condition in SQL on the advance `a`, such as "a.id = ?" and
 * 5.
 */
export const employeeAdvances = (db: Database, which = '1 = 1', ...values: number[]) =>
  db.query<Request>(
    `SELECT a.id, a.cus_id AS emp_id, e.emp_name, a.adv_date, a.adv_no, a.adv_amt, a.rem_adv_amt, a.description FROM adv_pay a JOIN emp_mas e ON e.id = a.cus_id
     WHERE a.adv_stat = 0 AND a.per_sub_id = ${heads.employeeAdvance} AND a.del_flag = 0 AND ${which} ORDER BY ${dayPart('a.adv_date')}, a.id`,
    ...values,
  )

/**
 * Null and undefined become an empty text, so a remark that wasn't sent isn't stored as
 * "undefined".
 */
const text = (sent: unknown) => String(sent ?? '').trim()
/**
 * What isn't a number becomes 0 and is refused like a negative amount. Rounding comes before the
 * test, so an amount that rounds to 0 is refused, too.
 */
function amountOf(sent: unknown) {
  const amount = roundMoney(Number(sent) || 0)
  if (!(amount > 0 && isBookable(amount))) throw new Refusal('Amount is required')
  return amount
}

/** The id of the employee who asks, or for whom HR asks. */
async function asker(db: Database, who: Who, sent: unknown) {
  // The id that was sent counts only for HR. For others it is ignored, not refused: their request
  // is entered as their own. HR also falls back to its own id when none is sent.
  const id = (holds(who.role, 'hr') && Number(sent)) || who.me
  if (!id) throw new Refusal('Your login is not linked to an employee yet')
  return (await employeeOf(db, id)).id
}

/** The requests that the user may see, with this status (empty: any). A viewer sees how the company works, but not what its people spend. */
const listed = async <R extends { emp_id: number; status: number }>(db: Database, who: Who, rows: readonly R[], status: unknown) =>
  (await shownTo(db, who, rows)).filter(row => (who.role !== 'viewer' || row.emp_id === who.me) && (text(status) === '' || row.status === Number(status)))

/**
 * A request that is paid already passes as well, so its reference or its advance can still be
 * changed. One that is undecided or rejected doesn't.
 */
function toPay<R extends { status: number }>(found: R | undefined) {
  if (!found) throw new Refusal('This request no longer exists')
  if (found.status !== APPROVED && found.status !== PAID) throw new Refusal('Only what is approved can be marked as paid')
  return found
}

/**
 * A request starts undecided with status 0, then gets a decision, then is marked as paid. Claims
 * and advances share these steps, but a claim keeps the day and reference of its payment, while an
 * advance keeps the id of its entry in the books.
 */
export const hrClaims: Subsystem = {
  tables: {
    harlo_claim: columns({
      entered: true,
      whole: 'emp_id status created_usr',
      money: 'amount',
      text: 'claim_date category descr file_name file_b64 approver_name approver_remarks paid_on paid_ref',
    }),
    harlo_adv_req: columns({
      entered: true,
      whole: 'emp_id recover_months status adv_pay_id',
      money: 'amount',
      text: 'req_date reason approver_name approver_remarks paid_ref',
    }),
  },
  indexes: { harlo_claim: ['emp_id'], harlo_adv_req: ['emp_id'] },

  answers: hrAnswers({
    // Every claim is read, and `listed` then narrows them down. The bill's content isn't among the
    // columns that `claimsOf` selects, so the list carries only file names.
    harloClaimList: async ({ status }, { db, who }) => done(await listed(db, who, await claimsOf(db, '1 = 1'), status)),
    async harloClaimSave({ id, emp_id, claim_date, category, amount, descr, file_b64, file_ext }, { db, who, user }) {
      if (!isDay(claim_date)) throw new Refusal('Expense date is required')
      // The bill is optional. Without one, `claim` has no file columns at all, so changing a claim
      // leaves its stored bill in place.
      if (file_b64) checkFile(file_b64, file_ext, billKinds)
      const claim = {
        claim_date,
        category: claimCategories.includes(category) ? category : 'Other',
        amount: amountOf(amount),
        descr: text(descr),
        ...(file_b64 && { file_b64, file_name: `Bill ${slashedDay(claim_date).replaceAll('/', '-')}.${file_ext}` }),
      }
      if (id) {
        // `who.me` is an employee and `user.id` a login, so a claim can be changed by the one it
        // is for and by the one who entered it. The brackets are needed: `claimsOf` adds its own
        // AND, which binds more tightly than OR and would let deleted claims through.
        const [stored] = await claimsOf(db, 'c.id = ? AND (c.emp_id = ? OR c.created_usr = ?)', id, who.me, user.id)
        if (!stored) throw new Refusal('This claim no longer exists')
        // What was approved must stay what is paid, so a decided claim is closed to changes.
        if (stored.status !== 0) throw new Refusal('This request is decided already')
        await db.update('harlo_claim', { id: stored.id }, claim)
        return done({ id: stored.id })
      }
      // Only a new claim gets an employee. On a change the `emp_id` that was sent has no effect,
      // and nobody is notified again.
      const employee = await asker(db, who, emp_id)
      const saved = await db.insert('harlo_claim', { emp_id: employee, ...claim, created_usr: user.id })
      await notify(db, await decidersOf(db, employee), {
        title: `${await employeeName(db, employee)} claims an expense`,
        body: `${claim.category} · ₹${money(claim.amount)}`,
        ntype: 'claim',
        ref_type: 'claim',
      })
      return done({ id: saved })
    },
    async harloClaimDecide({ id, approve, remarks }, { db, who, user }) {
      const [claim] = await claimsOf(db, 'c.id = ?', id || 0)
      // Only the number 1 approves; anything else, also a missing value, rejects.
      const status = approve === 1 ? APPROVED : REJECTED
      // The claim may be undefined here. The lines below rely on `mayDecide` to let only a found
      // claim through. When it answers false, nothing is stored and nobody is notified.
      if (!(await mayDecide(db, who, claim, status))) return done()
      await db.update('harlo_claim', { id: claim!.id }, { status, approver_name: await deciderName(db, user), approver_remarks: text(remarks) })
      await notify(db, await loginsToNotify(db, claim!.emp_id), {
        title: status === APPROVED ? 'Expense claim approved' : 'Expense claim rejected',
        body: [`${claim!.category} · ₹${money(claim!.amount)}`, text(remarks)].filter(Boolean).join(' — '),
        ntype: 'claim',
        ref_type: 'claim',
      })
      return done()
    },
    async harloClaimMarkPaid({ id, paid_on, paid_ref }, { db }) {
      const claim = toPay((await claimsOf(db, 'c.id = ?', id || 0))[0])
      // A day that isn't valid is stored as empty, not refused. Marking a paid claim again
      // overwrites both the day and the reference, also with empty ones.
      await db.update('harlo_claim', { id: claim.id }, { status: PAID, paid_on: isDay(paid_on) ? paid_on : '', paid_ref: text(paid_ref) })
      return done()
    },

    harloAdvReqList: async ({ status }, { db, who }) => done(await listed(db, who, await requestedAdvances(db, '1 = 1'), status)),
    async harloAdvReqSave({ emp_id, amount, recover_months, reason }, { db, who }) {
      if (!text(reason)) throw new Refusal('Reason is required')
      const employee = await asker(db, who, emp_id)
      // The months are rounded and kept within 1 to 120: 2.6 becomes 3, 500 becomes 120, and 0, -4
      // or nothing becomes 1.
      const request = { amount: amountOf(amount), recover_months: Math.min(Math.max(Math.round(recover_months || 1), 1), 120), reason: text(reason) }
      // Unlike a claim, a request for an advance can't be changed here: each call adds a new one,
      // dated today.
      const saved = await db.insert('harlo_adv_req', { emp_id: employee, req_date: today(new Date()), ...request })
      await notify(db, await decidersOf(db, employee), {
        title: `${await employeeName(db, employee)} asks for an advance`,
        body: `₹${money(request.amount)} — ${request.reason}`,
        ntype: 'advance',
        ref_type: 'advance',
      })
      return done({ id: saved })
    },
    async harloAdvReqDecide({ id, approve, remarks }, { db, who, user }) {
      const [request] = await requestedAdvances(db, 'r.id = ?', id || 0)
      const status = approve === 1 ? APPROVED : REJECTED
      if (!(await mayDecide(db, who, request, status))) return done()
      await db.update('harlo_adv_req', { id: request!.id }, { status, approver_name: await deciderName(db, user), approver_remarks: text(remarks) })
      await notify(db, await loginsToNotify(db, request!.emp_id), {
        title: status === APPROVED ? 'Salary advance approved' : 'Salary advance rejected',
        body: [`₹${money(request!.amount)}`, text(remarks)].filter(Boolean).join(' — '),
        ntype: 'advance',
        ref_type: 'advance',
      })
      return done()
    },
    async harloAdvReqLink({ id, adv_pay_id }, { db }) {
      const request = toPay((await requestedAdvances(db, 'r.id = ?', id || 0))[0])
      const advance = Number(adv_pay_id) || 0
      // Without an `adv_pay_id` both lookups are skipped: the request is marked as paid with no
      // advance, which also undoes an earlier link. The condition on `cus_id` keeps out an advance
      // of another employee.
      const [paid] = advance ? await employeeAdvances(db, 'a.id = ? AND a.cus_id = ?', advance, request.emp_id) : []
      if (advance && !paid) throw new Refusal('This advance is no longer in the books')
      // One advance belongs to one request, or `recoveries` would return it twice. Leaving out the
      // request itself allows the same link to be saved again.
      const [other] = advance ? await requestedAdvances(db, 'r.adv_pay_id = ? AND r.id <> ?', advance, request.id) : []
      if (other) throw new Refusal('This advance belongs to another request')
      // From here on `recoveries` includes the linked advance, and `unaskedAdvances` leaves it
      // out.
      await db.update('harlo_adv_req', { id: request.id }, { status: PAID, adv_pay_id: advance, paid_ref: String(paid?.adv_no ?? '') })
      return done()
    },

    async harloEmpAdvances({ emp_id }, { db, who }) {
      // HR gets everybody's advances when it names no employee, also those with nothing left to
      // recover. For anyone else a missing id means himself.
      if (!Number(emp_id) && holds(who.role, 'hr')) return done(await employeeAdvances(db))
      return done(await employeeAdvances(db, 'a.cus_id = ?', allowedEmployee(who, Number(emp_id) || who.me)))
    },
  }),
}
