// Works out each employee's days from punches and marks, roster, leave and holidays.
import type { Database } from '../books/database.ts'
import { type HrEmployee, isWorking, type Shift } from '../hr/rules/boot.ts'
import {
  type DayLeave,
  type Entry,
  isOver,
  type Judged,
  judged,
  monthSums,
  type Planned,
  paidParts,
  planned,
  type RosterDay,
  wholeDay,
} from '../hr/rules/days.ts'
import type { Holiday } from '../hr/rules/entities.ts'
import { SETTLED, WITHDRAWN } from '../hr/rules/exits.ts'
import type { Attended } from '../payroll/rules/suggested.ts'
import { addDays, type Day, eachDay, indiaTime, monthEnd } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { hrSettings, staffOf } from './hr-people.ts'
import { plansSince } from './hr-plans.ts'
import { listOf } from './hr-rows.ts'

/** Returns the present time in India: "2026-12-22 09:04:00". */
export const momentNow = () => indiaTime(new Date())

/** A day's attendance as it is stored. */
export interface KeptDay extends Entry {
  id: number
  emp_id: number
  att_date: Day
  in_src: string
  out_src: string
  in_addr: string
  remarks: string
  is_regularized: number
}
interface LeaveOn extends DayLeave {
  emp_id: number
  from_date: Day
  to_date: Day
  lt_name: string
}
/** A day as it was worked out, and what it follows from. */
export interface DayFound extends Judged {
  plan: Planned
  entry?: KeptDay
  leaveOn?: LeaveOn
  holiday?: Holiday
}

/**
 * Returns a function that takes an employee, and gives his last working day. Nothing is paid after that day. Undefined: he works here and isn't leaving. Empty:
 * he has left, and no day on which he worked is stored.
 */
export async function lastDays(db: Database) {
  const [exits, worked] = await Promise.all([
    db.query<{ emp_id: number; lwd: Day; status: string }>(
      "SELECT emp_id, lwd, status FROM harlo_exit WHERE lwd <> '' AND status <> ? AND del_flag = 0 ORDER BY id",
      WITHDRAWN,
    ),
    db.query<{ emp_id: number; day: Day }>(
      `SELECT a.emp_id, MAX(a.att_date) AS day FROM harlo_attendance a JOIN emp_profile p ON p.emp_id = a.emp_id AND p.emp_stat IN ('0', '3') AND p.del_flag = 0
       WHERE (a.status IN ('P', 'HD', 'OD') OR (a.status = '' AND a.clock_in <> '')) AND a.del_flag = 0 GROUP BY a.emp_id`,
    ),
  ])
  const last = new Map(exits.map(exit => [exit.emp_id, exit]))
  const lastWorked = new Map(worked.map(({ emp_id, day }) => [emp_id, day]))
  return (person: Pick<HrEmployee, 'emp_id' | 'doj' | 'emp_stat'>) => {
    const exit = last.get(person.emp_id)
    if (exit && exit.lwd >= person.doj && !(exit.status === SETTLED && isWorking(person))) return exit.lwd
    // Without an exit he left on the day on which he worked last. If no day of his is kept, none is paid.
    return isWorking(person) ? undefined : (lastWorked.get(person.emp_id) ?? '')
  }
}

/**
 * Returns, for employees whose day of joining isn't entered, the first day that HR has of them, by employee id: whoever came after the company had begun to
 * keep attendance isn't paid for the Sundays before.
 */
async function firstDays(db: Database) {
  const undated = "emp_id IN (SELECT emp_id FROM emp_profile WHERE doj = '' AND del_flag = 0) AND del_flag = 0 GROUP BY emp_id"
  const rows = await db.query<{ emp_id: number; day: Day }>(
    `SELECT emp_id, MIN(att_date) AS day FROM harlo_attendance WHERE ${undated}
     UNION ALL SELECT emp_id, MIN(from_date) AS day FROM harlo_leave WHERE status = 1 AND ${undated} ORDER BY day DESC`,
  )
  return new Map(rows.map(({ emp_id, day }) => [emp_id, day])) // of two rows the last one counts, which is the earlier day
}

/** The leave of a day. Two halves that are different leaves are joined. */
function leaveOf(found: readonly LeaveOn[] = []): LeaveOn | undefined {
  const [one, other] = found
  if (!one || !other) return one
  return { ...one, half_day: 0, is_paid: (one.is_paid + other.is_paid) / 2, lt_name: [...new Set([one.lt_name, other.lt_name])].join(', ') }
}

const byEmployee = <Row extends { emp_id: number }>(rows: readonly Row[]) => groupsOf(rows, ({ emp_id }) => emp_id)

/**
 * Reads the attendance of a period. `daysOf(person)(day)`: one day, undefined before the employee joined. `lastDay(person)`: the last working day of an
 * employee who leaves. `lateMarksIn(day)`: how many late marks cost half a day. `begun`: the company's first day with attendance. `employee`: reads only the
 * days of the employee with this id.
 */
export async function daysBetween(db: Database, from: Day, to: Day, { employee = 0, now = momentNow() } = {}) {
  const his = (table: string) => (employee ? `AND ${table}emp_id = ${Number(employee)}` : '')
  const [staff, shifts, settings, holidays, entries, roster, leaves, lastDay, firstDay, [first]] = await Promise.all([
    staffOf(db),
    listOf<Shift & { id: number }>(db, 'shift'),
    hrSettings(db),
    db.query<Holiday>('SELECT * FROM harlo_holiday WHERE hol_date BETWEEN ? AND ? AND del_flag = 0 ORDER BY hol_date, id', from, to),
    db.query<KeptDay>(`SELECT * FROM harlo_attendance WHERE att_date BETWEEN ? AND ? ${his('')} AND del_flag = 0`, from, to),
    db.query<RosterDay>(`SELECT * FROM harlo_roster WHERE roster_date BETWEEN ? AND ? ${his('')} AND del_flag = 0`, from, to),
    db.query<LeaveOn>(
      `SELECT l.emp_id, l.from_date, l.to_date, l.half_day, t.is_paid, t.lt_name FROM harlo_leave l JOIN harlo_leave_type t ON t.id = l.lt_id
       WHERE l.status = 1 AND l.from_date <= ? AND l.to_date >= ? ${his('l.')} AND l.del_flag = 0`,
      to,
      from,
    ),
    lastDays(db),
    firstDays(db),
    db.query<{ att_date: Day }>('SELECT att_date FROM harlo_attendance WHERE del_flag = 0 ORDER BY att_date LIMIT 1'),
  ])
  const begun = first?.att_date ?? ''
  const { shiftsOn, planOf, lateMarksIn } = await plansSince(db, from, { shifts, settings })
  const [entriesOf, rosterOf, leavesOf] = [byEmployee(entries), byEmployee(roster), byEmployee(leaves)]

  /** Returns a function that works out one day of an employee. Undefined: he hadn't joined yet. */
  function daysOf(person: HrEmployee) {
    const { emp_id } = person
    const came = firstDay.get(emp_id) ?? ''
    const joined = person.doj || (came > begun ? came : '')
    const planOn = planOf(person)
    const entryOn = new Map(entriesOf.get(emp_id)?.map(entry => [entry.att_date, entry]))
    const rosterOn = new Map(rosterOf.get(emp_id)?.map(row => [row.roster_date, row]))
    const last = lastDay(person) ?? '9999-12-31'
    return (day: Day): DayFound | undefined => {
      if (day < joined) return
      const hasLeft = day > last // nothing is paid after that: no Sunday, and no day for which everybody was marked at once
      const { shift_id, free, branch_id } = planOn(day)
      const plan = planned(day, { shift_id, free: hasLeft ? [] : free }, shiftsOn(day), hasLeft ? undefined : rosterOn.get(day))
      const entry = entryOn.get(day)
      const leaveOn = hasLeft ? undefined : leaveOf(leavesOf.get(emp_id)?.filter(leave => leave.from_date <= day && leave.to_date >= day))
      const holiday = hasLeft ? undefined : holidays.find(({ hol_date, branch_id: where }) => hol_date === day && (!where || where === branch_id))
      // Not spread: a month of 500 people takes half the time.
      const found = Object.assign(judged(day, { plan, entry, leave: leaveOn, isHoliday: holiday !== undefined }, now), { plan, entry, leaveOn, holiday })
      if (hasLeft) return Object.assign(found, { worked: 0, pays: 0 })
      // Before the company kept attendance nobody was absent: a month's wage is paid for such a day, and a day's wage by whoever knows of it.
      return found.code === 'A' && day < begun ? Object.assign(found, { code: 'NM', pays: 1 }) : found
    }
  }

  return { staff, now, today: now.slice(0, 10), begun, lateMarksIn, daysOf, lastDay }
}
export type Days = Awaited<ReturnType<typeof daysBetween>>

/** Returns the employee with this id, from days that `daysBetween` has read. Throws a `Refusal` when there is none. */
export const employeeIn = ({ staff }: Days, emp_id: unknown): HrEmployee => {
  const person = staff.find(one => one.emp_id === Number(emp_id))
  if (!person) throw new Refusal('This employee no longer exists')
  return person
}

/** Returns all days of a month such as "2026-12". */
export const daysIn = (ym: string) => eachDay(`${ym}-01`, monthEnd(`${ym}-01`))

/** Returns the employees who are paid for a month such as "2026-12": all who had joined by its end and hadn't left before it. */
export const staffIn = ({ staff, lastDay }: Days, ym: string) =>
  staff.filter(person => person.doj <= monthEnd(`${ym}-01`) && (isWorking(person) || (lastDay(person) ?? '') >= `${ym}-01`))

/**
 * Returns a function that adds up an employee's attendance in a month, up to today. First read the whole month with `daysBetween`. `ym`: the month, such as
 * "2026-12".
 */
export function monthFor({ daysOf, today, lateMarksIn }: Days, ym: string) {
  const days = daysIn(ym)
  const past = days.filter(day => day <= today).length
  return (person: HrEmployee) => monthSums(days.map(daysOf(person)), { daysPassed: past, lateMarks: lateMarksIn(days[0]!) })
}

/** Reads the attendance of a period for wages. `attendedBy(emp_id, wage_type)`: the employee's days, each with the part of a day's wage that it pays. */
export async function attendedBetween(db: Database, first: Day, last: Day) {
  const days = await daysBetween(db, first, last)
  const { staff, daysOf, lateMarksIn, lastDay, today, now } = days
  const found = new Map(staff.map(person => [person.emp_id, { on: daysOf(person), leaves: lastDay(person) ?? last }]))
  const yesterday = addDays(today, -1) // its night shift may still go on
  /** The days of a period by their months, worked out once for everybody. */
  const spans = new Map<string, Day[][]>()
  function monthsIn(from: Day, to: Day) {
    const months = spans.get(from + to) ?? [...groupsOf(eachDay(from, to), day => day.slice(0, 7)).values()]
    spans.set(from + to, months)
    return months
  }
  /** Returns an employee's days for a `wage_type`. Late marks lower only monthly wages. Only these pay a day that isn't over. */
  function attendedBy(emp_id: number, wage_type: string, from = first, to = last): Attended[] {
    const one = found.get(emp_id)
    if (!one) return []
    const byMonth = wage_type === 'monthly'
    return monthsIn(from, byMonth || to < today ? to : today).flatMap(month => {
      const known = month.flatMap(att_date => {
        const day = one.on(att_date)
        if (!day) return []
        const isOpen = att_date >= yesterday && !isOver(att_date, day.plan.shift, day.entry, now)
        const countsAsWorked = isOpen && byMonth && !day.entry?.status && att_date <= one.leaves
        return { att_date, isOpen, day: countsAsWorked ? { ...day, pays: 1 - day.leave + day.paidLeave } : day }
      })
      const pays = paidParts(
        known.map(({ day }) => day),
        byMonth ? lateMarksIn(month[0]!) : 0,
      )
      return [
        ...month.slice(0, month.length - known.length).map(att_date => ({ att_date, work_min: 0, pays: 0 })),
        ...known.map(({ att_date, isOpen, day }, place) => ({
          att_date,
          work_min: paidTime(day),
          pays: byMonth ? pays[place]! : day.worked + day.paidLeave || day.pays, // only a month's wage pays the free part of a day, too
          isOpen,
          ...(!byMonth && att_date <= one.leaves && paidByPunches(day, wage_type)),
        })),
      ]
    })
  }
  return { staff, lastDay, attendedBy, days }
}
/**
 * What the punches of a day pay, whatever the day counts as: each hour worked when somebody is paid by the hour, and half a day for work on a free day when he
 * is paid by the day. Undefined: they change nothing, as on a day that somebody has marked.
 */
function paidByPunches({ code, work_min, paidLeave, entry, plan: { shift } }: DayFound, wage_type: string) {
  if (work_min === 0 || entry?.status) return
  const onLeave = paidLeave * wholeDay(shift)
  if (wage_type === 'hourly') return { work_min: code === 'L' ? Math.max(work_min, onLeave) : work_min + onLeave }
  if ((code === 'WO' || code === 'H') && shift && work_min >= shift.half_day_min) return { work_min, pays: 0.5 }
}
/** The minutes of a day that are paid. The whole shift counts for an employee who is marked as present without any times, or who is on paid leave. */
function paidTime({ worked, work_min, paidLeave, plan: { shift } }: DayFound) {
  const whole = wholeDay(shift)
  return (worked ? work_min || worked * whole : 0) + paidLeave * whole
}
