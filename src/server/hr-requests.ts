// What employees ask for and somebody else decides: leave, and corrections of a day.
import type { Database } from '../books/database.ts'
import { type Correction, datesOf, decidedAlready, isOpen, type Waiting } from '../hr/rules/requests.ts'
import type { Who } from '../hr/rules/rights.ts'
import { holds } from '../hr/rules/roles.ts'
import { addMonths, type Day, isDay, slashedDay, today } from '../toolkit/rules/calendar.ts'
import { counted } from '../toolkit/rules/counted.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Subsystem } from './answers.ts'
import { saveAttendance, typedTimes } from './hr-attendance.ts'
import { claimsOf, requestedAdvances } from './hr-claims.ts'
import { daysBetween, employeeIn, momentNow } from './hr-days.ts'
import { APPROVED, deciderName, employeeName, mayDecide, REJECTED, requestFilter, shownTo } from './hr-decide.ts'
import { balancesOf, followFreeDays, leaves, leaveTypes, lengthOf } from './hr-leave.ts'
import { employeeOf } from './hr-people.ts'
import type { Change } from './hr-rows.ts'
import { decidersOf, hrAnswers, loginsToNotify, notify, whoseDays, whoseRequests } from './hr-who.ts'
import { columns } from './tables.ts'

const CANCELLED = 3
const dayOf = (sent: unknown, label: string): Day => {
  if (!isDay(sent)) throw new Refusal(`${label} is required`)
  return sent
}
const text = (sent: unknown) => String(sent ?? '').trim()

// ---- leave

export const holidayChange: Change = {
  async after({ is, was }, { db }) {
    for (const day of new Set([is, was].flatMap(row => row?.hol_date ?? []))) await followFreeDays(db, day, day)
  },
}

// ---- corrections

const corrections = (db: Database, which: string, ...values: (string | number)[]) =>
  db.query<Correction>(
    `SELECT c.*, e.emp_name FROM harlo_correction c JOIN emp_mas e ON e.id = c.emp_id AND e.del_flag = 0 WHERE ${which} AND c.del_flag = 0 ORDER BY c.id DESC`,
    ...values,
  )

/** The times that a day gets by a correction. Impossible ones are refused when somebody asks for them, not when they are decided. */
async function timesAsked(db: Database, { emp_id, att_date, req_in, req_out }: Pick<Correction, 'emp_id' | 'att_date' | 'req_in' | 'req_out'>) {
  const days = await daysBetween(db, att_date, att_date, { employee: emp_id })
  const on = days.daysOf(employeeIn(days, emp_id))(att_date)
  if (!on) throw new Refusal('That day lies before the first one here')
  const stored = (moment: string | undefined) => moment?.slice(11, 16)
  const asked = { clock_in: req_in || stored(on.entry?.clock_in), clock_out: req_out || stored(on.entry?.clock_out) }
  return typedTimes(att_date, on, asked, 'Correction')
}

/** Returns all requests that this user can decide now, in a list for each kind. `count`: their number. */
export async function waitingFor(db: Database, who: Who): Promise<Waiting> {
  const shown = await requestFilter(db, who)
  const open = async <R extends { emp_id: number; status: number }>(rows: Promise<R[]>) => shown(await rows).filter(({ can_decide }) => can_decide)
  const [waitingLeaves, waitingCorrections, claims, advances] = await Promise.all([
    open(leaves(db, 'l.status IN (0, 4)')),
    open(corrections(db, 'c.status IN (0, 4)')),
    open(claimsOf(db, 'c.status = 0')),
    open(requestedAdvances(db, 'r.status = 0')),
  ])
  const count = waitingLeaves.length + waitingCorrections.length + claims.length + advances.length
  return { count, leaves: waitingLeaves, corrections: waitingCorrections, claims, advances }
}

const type = (lt_code: string, lt_name: string, color: string, granted: number) => ({ lt_code, lt_name, color, granted, is_paid: Number(granted > 0) })

export const hrRequests: Subsystem = {
  tables: {
    harlo_leave_type: columns({ whole: 'is_paid', money: 'granted', text: 'lt_code lt_name color' }),
    harlo_leave: columns({
      entered: true,
      whole: 'emp_id lt_id half_day status',
      money: 'days days_after',
      text: 'from_date to_date reason created_at approver_name approver_remarks',
    }),
    harlo_leave_balance: columns({ entered: true, whole: 'emp_id lt_id year', money: 'opening adjusted', text: 'remarks' }),
    harlo_correction: columns({
      entered: true,
      whole: 'emp_id status',
      text: 'att_date req_status req_in req_out reason created_at approver_name approver_remarks',
    }),
  },
  indexes: { harlo_leave: ['emp_id', 'to_date'], harlo_correction: ['emp_id'] },
  first: {
    async harlo_leave_type(db) {
      for (const row of [
        type('CL', 'Casual Leave', '#2563eb', 12),
        type('SL', 'Sick Leave', '#d97706', 7),
        type('EL', 'Earned Leave', '#0d9488', 15),
        type('LWP', 'Leave Without Pay', '#64748b', 0),
      ])
        await db.insert('harlo_leave_type', row)
    },
  },

  answers: hrAnswers({
    async harloLeaveApply({ lt_id, half_day, from_date, to_date, reason, emp_id, approve_now }, { db, who, user }) {
      const id = Number(emp_id) || who.me
      if (!id) throw new Refusal('Employee is required')
      if (id !== who.me && !(holds(who.role, 'mgr') && (await whoseDays(db, who))(id))) throw new Refusal('You are not allowed to do this')
      const type = (await leaveTypes(db)).find(type => type.id === lt_id)
      if (!type) throw new Refusal('Leave type is required')
      const half = [1, 2].includes(Number(half_day)) ? Number(half_day) : 0
      const from = dayOf(from_date, 'From')
      const to = half ? from : dayOf(to_date, 'To')
      if (to < from) throw new Refusal('To date must be on or after From date')
      if (to >= addMonths(from, 12)) throw new Refusal('Leave of a year or more is entered year by year')

      const isApproved = Number(approve_now) === 1 && holds(who.role, 'hr') && (await whoseRequests(db, who))(id)
      const known = await leaves(db, 'l.emp_id = ? AND l.status IN (0, 1, 4) AND l.from_date <= ? AND l.to_date >= ?', id, to, from)
      const other = known.find(one => !half || !one.half_day || one.half_day === half)
      const waits = other !== undefined && isOpen(other)
      const isSame = other?.lt_id === type.id && other.from_date === from && other.to_date === to && other.half_day === half && other.reason === text(reason)
      if (isSame && !(isApproved && waits)) return done({ days: other.days }) // it was sent before, and its answer got lost
      if (other) throw new Refusal(`There is ${other.lt_name} on ${datesOf(other)} already${waits ? ', which waits for approval' : ''}`)

      const around = await daysBetween(db, from, to, { employee: id })
      const person = employeeIn(around, id)
      if (from < person.doj) throw new Refusal(`The first working day is ${slashedDay(person.doj)}`)
      const last = around.lastDay(person)
      if (last && to > last) throw new Refusal(`The last working day is ${slashedDay(last)}`)
      const { days, days_after } = lengthOf(around, { emp_id: id, from_date: from, to_date: to, half_day: half })
      if (days === 0) throw new Refusal('These days are free anyway')
      for (const [year, asked] of [[from, days - days_after] as const, [to, days_after] as const]) {
        const left = asked > 0 ? (await balancesOf(db, id, Number(year.slice(0, 4)))).find(({ lt_id }) => lt_id === type.id)!.available : null
        if (left !== null && left < asked)
          throw new Refusal(`${type.lt_name}: ${left > 0 ? `only ${counted(left, 'day')} left` : 'nothing left'} in ${year.slice(0, 4)}`)
      }

      await db.insert('harlo_leave', {
        emp_id: id,
        lt_id: type.id,
        half_day: half,
        from_date: from,
        to_date: to,
        days,
        days_after,
        reason: text(reason),
        created_at: momentNow(),
        ...(isApproved && { status: APPROVED, approver_name: await deciderName(db, user) }),
      })
      const told = { body: `${type.lt_name} · ${datesOf({ from_date: from, to_date: to })} · ${counted(days, 'day')}`, ntype: 'leave', ref_type: 'leave' }
      if (isApproved) await notify(db, await loginsToNotify(db, id), { title: 'Leave approved', ...told })
      else await notify(db, await decidersOf(db, id), { title: `${await employeeName(db, id)} asks for leave`, ...told })
      return done({ days })
    },

    async harloLeaveList({ mine, from, to }, { db, who }) {
      const [first, last] = [isDay(from) ? from : '', isDay(to) ? to : '9999-12-31']
      const rows = await leaves(db, 'l.to_date >= ? AND l.from_date <= ?', first, last)
      return done(await shownTo(db, who, mine ? rows.filter(({ emp_id }) => emp_id === who.me) : rows))
    },

    async harloLeaveBalance({ emp_id }, { db, who }) {
      const id = Number(emp_id) || who.me
      if (!id || !(await whoseDays(db, who))(id)) throw new Refusal('You are not allowed to do this')
      return done(await balancesOf(db, id))
    },

    async harloLeaveBalanceAdjust({ emp_id, lt_id, year, opening, adjusted, remarks }, { db }) {
      const { id: employee } = await employeeOf(db, emp_id)
      const where = { emp_id: employee, lt_id: lt_id || 0, year: year || Number(today(new Date()).slice(0, 4)), del_flag: 0 }
      const type = (await leaveTypes(db)).find(({ id }) => id === where.lt_id)
      if (!type?.is_paid) throw new Refusal('Unpaid leave has no balance')
      const changes = { opening, adjusted, remarks: remarks && text(remarks) } // what isn't sent stays
      if (!(await db.update('harlo_leave_balance', where, changes))) await db.insert('harlo_leave_balance', { ...where, ...changes })
      return done()
    },

    async harloLeaveDecide({ id, approve, remarks }, { db, who, user }) {
      const [leave] = await leaves(db, 'l.id = ?', id || 0)
      const status = approve === 1 ? APPROVED : REJECTED
      if (!(await mayDecide(db, who, leave, status))) return done()
      await db.update('harlo_leave', { id: leave!.id }, { status, approver_name: await deciderName(db, user), approver_remarks: text(remarks) })
      await notify(db, await loginsToNotify(db, leave!.emp_id), {
        title: status === APPROVED ? 'Leave approved' : 'Leave rejected',
        body: [`${leave!.lt_name} · ${datesOf(leave!)}`, text(remarks)].filter(Boolean).join(' — '),
        ntype: 'leave',
        ref_type: 'leave',
      })
      return done()
    },

    async harloLeaveCancel({ id }, { db, who }) {
      const [leave] = await leaves(db, 'l.id = ?', id || 0)
      const isHr = holds(who.role, 'hr')
      if (!leave || !(isHr || leave.emp_id === who.me)) throw new Refusal('This request no longer exists')
      if (leave.status === CANCELLED) return done()
      const isToCome = leave.status === APPROVED && (isHr || leave.from_date > today(new Date()))
      if (!isOpen(leave) && !isToCome) throw new Refusal(leave.status === APPROVED ? 'Leave that has begun is cancelled by HR' : decidedAlready)
      await db.update('harlo_leave', { id: leave.id }, { status: CANCELLED })
      const body = `${leave.lt_name} · ${datesOf(leave)}`
      // Otherwise he would stay at home on leave that he no longer has.
      if (leave.emp_id !== who.me)
        await notify(db, await loginsToNotify(db, leave.emp_id), { title: 'Leave cancelled', body, ntype: 'leave', ref_type: 'leave' })
      return done()
    },

    async harloCorrectionRequest({ date, req_status, req_in, req_out, reason }, { db, who }) {
      const att_date = dayOf(date, 'Date')
      if (att_date > today(new Date())) throw new Refusal('That date is in the future')
      if (!text(reason)) throw new Refusal('Reason is required')
      const asked = {
        req_status: ['P', 'HD', 'OD'].includes(req_status) ? text(req_status) : 'P',
        req_in: text(req_in).slice(0, 5),
        req_out: text(req_out).slice(0, 5),
        reason: text(reason),
      }
      await timesAsked(db, { emp_id: who.me, att_date, ...asked })
      const [other] = await corrections(db, 'c.emp_id = ? AND c.att_date = ? AND c.status IN (0, 4)', who.me, att_date)
      // A second request for the same day replaces the first.
      if (other) await db.update('harlo_correction', { id: other.id }, asked)
      else {
        await db.insert('harlo_correction', { emp_id: who.me, att_date, created_at: momentNow(), ...asked })
        const title = `${await employeeName(db, who.me)} asks for a correction`
        await notify(db, await decidersOf(db, who.me), {
          title,
          body: `${slashedDay(att_date)} — ${asked.reason}`,
          ntype: 'correction',
          ref_type: 'correction',
        })
      }
      return done()
    },

    harloCorrectionList: async (_request, { db, who }) => done(await shownTo(db, who, await corrections(db, '1 = 1'))),

    async harloCorrectionDecide({ id, approve, remarks }, { db, who, user }) {
      const [correction] = await corrections(db, 'c.id = ?', id || 0)
      const status = approve === 1 ? APPROVED : REJECTED
      if (!(await mayDecide(db, who, correction, status))) return done()
      const { emp_id, att_date, req_status } = correction!
      if (status === APPROVED) {
        const times = await timesAsked(db, correction!)
        await saveAttendance(db, emp_id, att_date, { ...times, status: req_status, by_hand: 1, is_regularized: 1 })
      }
      await db.update('harlo_correction', { id: correction!.id }, { status, approver_name: await deciderName(db, user), approver_remarks: text(remarks) })
      await notify(db, await loginsToNotify(db, emp_id), {
        title: status === APPROVED ? 'Attendance corrected' : 'Correction rejected',
        body: [slashedDay(att_date), text(remarks)].filter(Boolean).join(' — '),
        ntype: 'correction',
        ref_type: 'correction',
      })
      return done()
    },

    harloApprovals: async (_request, { db, who }) => done(await waitingFor(db, who)),
  }),
}
