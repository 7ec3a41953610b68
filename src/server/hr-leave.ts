// Leave: what was asked for, and what each kind still allows.
import type { Database } from '../books/database.ts'
import type { LeaveBalance } from '../hr/operations.ts'
import type { LeaveType } from '../hr/rules/boot.ts'
import { leaveDays, leaveEarned } from '../hr/rules/days.ts'
import { isOpen, type LeaveRequest } from '../hr/rules/requests.ts'
import { type Day, eachDay, nearest, today } from '../toolkit/rules/calendar.ts'
import { sumOf } from '../toolkit/rules/inr.ts'
import { type DayFound, type Days, daysBetween, employeeIn } from './hr-days.ts'

interface StoredType extends LeaveType {
  lt_code: string
  color: string
  is_paid: number
  /** Days that everybody gets in a year. */
  granted: number
}
export interface StoredLeave extends LeaveRequest {
  emp_id: number
  lt_id: number
  /** How many of its days are in the next year, if it ends there. */
  days_after: number
}

export const leaveTypes = (db: Database) => db.query<StoredType>('SELECT * FROM harlo_leave_type WHERE del_flag = 0 ORDER BY id')

/**
 * Returns requests for leave, the newest first, each with the names of the employee and the kind of leave. `which` and `values`: a condition in SQL on the
 * request `l`, such as "l.id = ?" and 5.
 */
export const leaves = (db: Database, which: string, ...values: (string | number)[]) =>
  db.query<StoredLeave>(
    `SELECT l.*, e.emp_name, t.lt_code, t.lt_name, t.color FROM harlo_leave l JOIN emp_mas e ON e.id = l.emp_id AND e.del_flag = 0
     JOIN harlo_leave_type t ON t.id = l.lt_id WHERE ${which} AND l.del_flag = 0 ORDER BY l.id DESC`,
    ...values,
  )

const isFree = (day: DayFound | undefined) => day?.plan.off !== undefined || day?.holiday !== undefined

/**
 * Returns how many working days leave takes (`days`), and how many of them are in the next year (`days_after`). The first argument is the result of
 * `daysBetween` for these days.
 */
export function lengthOf(days: Days, { emp_id, from_date: from, to_date: to, half_day }: Pick<StoredLeave, 'emp_id' | 'from_date' | 'to_date' | 'half_day'>) {
  const on = days.daysOf(employeeIn(days, emp_id))
  const isFreeOn = (day: Day) => isFree(on(day))
  const newYear = `${to.slice(0, 4)}-01-01`
  return { days: leaveDays(from, to, half_day, isFreeOn), days_after: from < newYear ? leaveDays(newYear, to, 0, isFreeOn) : 0 }
}

/**
 * Returns leave without what the employee has worked of it, and without days that HR has marked as free, for these stay in his balance. The first argument is
 * the result of `daysBetween` for these days.
 */
function withoutKept(days: Days, leave: StoredLeave): StoredLeave {
  if (isOpen(leave)) return leave
  const { to_date, half_day, days_after } = leave
  const on = days.daysOf(employeeIn(days, leave.emp_id))
  const kept = (day: DayFound | undefined) => (!day?.leaveOn || isFree(day) ? 0 : Math.max((half_day ? 0.5 : 1) - day.leave, 0))
  const keptFrom = (from: Day) => sumOf(eachDay(from, to_date).map(day => kept(on(day))))
  return {
    ...leave,
    days: leave.days - keptFrom(leave.from_date),
    days_after: days_after && days_after - keptFrom(`${to_date.slice(0, 4)}-01-01`),
  }
}

/** Returns leave as `leaves` does, but without the days that stay in the employee's balance, such as those on which he has worked. */
export async function leavesTaken(db: Database, which: string, ...values: (string | number)[]) {
  const taken = await leaves(db, which, ...values)
  if (taken.length === 0) return taken
  const ends = taken.flatMap(({ from_date, to_date }) => [from_date, to_date]).sort()
  const { emp_id } = taken[0]!
  const days = await daysBetween(db, ends[0]!, ends.at(-1)!, { employee: taken.every(leave => leave.emp_id === emp_id) ? emp_id : 0 })
  return taken.map(leave => withoutKept(days, leave))
}

/** Returns how many working days of this leave are in a period. */
export async function leaveWithin(db: Database, leave: StoredLeave, from: Day, to: Day) {
  const part = { ...leave, from_date: nearest(leave.from_date, from, ''), to_date: nearest(leave.to_date, '', to) }
  if (part.from_date > part.to_date) return 0
  if (part.from_date === leave.from_date && part.to_date === leave.to_date) return leave.days
  const days = await daysBetween(db, part.from_date, part.to_date, { employee: leave.emp_id })
  return withoutKept(days, { ...part, ...lengthOf(days, part) }).days
}

/**
 * Call this when somebody has changed which days from `from` to `to` are free. It counts the days of leave anew, because leave takes no free day, and deletes
 * the mark "absent" on days that are free now. `isFor`: gets an employee's id, and returns false to leave him out.
 */
export async function followFreeDays(db: Database, from: Day, to: Day, isFor: (emp_id: number) => boolean = () => true) {
  const taken = (await leaves(db, 'l.status IN (0, 1, 4) AND l.from_date <= ? AND l.to_date >= ?', to, from)).filter(({ emp_id }) => isFor(emp_id))
  const marked = await db.query<{ id: number; emp_id: number; att_date: Day }>(
    `SELECT a.id, a.emp_id, a.att_date FROM harlo_attendance a JOIN emp_mas e ON e.id = a.emp_id AND e.del_flag = 0
     WHERE a.att_date BETWEEN ? AND ? AND a.status = 'A' AND a.clock_in = '' AND a.del_flag = 0`,
    from,
    to,
  )
  const absent = marked.filter(({ emp_id }) => isFor(emp_id))
  const ends = [...taken.flatMap(({ from_date, to_date }) => [from_date, to_date]), ...absent.map(({ att_date }) => att_date)].sort()
  if (ends.length === 0) return
  const days = await daysBetween(db, ends[0]!, ends.at(-1)!)
  for (const leave of taken) {
    const last = days.lastDay(employeeIn(days, leave.emp_id))
    if (last !== undefined && leave.to_date > last) continue // after his last working day an employee has no free days
    const now = lengthOf(days, leave)
    if (now.days !== leave.days || now.days_after !== leave.days_after) await db.update('harlo_leave', { id: leave.id }, now)
  }
  const free = absent.filter(({ emp_id, att_date }) => isFree(days.daysOf(employeeIn(days, emp_id))(att_date)))
  await db.updateAmong(
    'harlo_attendance',
    free.map(({ id }) => id),
    { del_flag: 1 },
  )
}

/** The kind of leave that is carried over into the next year, and paid out when somebody leaves. So many days are carried over at most. */
const EARNED = 'EL'
const MOST_CARRIED = 30

/** Reads all that an employee's leave follows from. */
async function leaveBook(db: Database, emp_id: number) {
  const [types, taken, changes, [profile], [kept]] = await Promise.all([
    leaveTypes(db),
    leavesTaken(db, 'l.emp_id = ? AND l.status IN (0, 1, 4)', emp_id),
    db.query<{ lt_id: number; year: number; opening: number; adjusted: number }>(
      'SELECT lt_id, year, opening, adjusted FROM harlo_leave_balance WHERE emp_id = ? AND del_flag = 0',
      emp_id,
    ),
    db.query<{ doj: Day }>('SELECT doj FROM emp_profile WHERE emp_id = ? AND del_flag = 0', emp_id),
    db.query<{ day: Day | null }>('SELECT MIN(att_date) AS day FROM harlo_attendance WHERE emp_id = ? AND del_flag = 0', emp_id),
  ])
  const firstYear = kept?.day ? Number(kept.day.slice(0, 4)) : Number.POSITIVE_INFINITY
  const yearOf = (day: Day) => Number(day.slice(0, 4))
  const daysIn = (year: number, { from_date, to_date, days, days_after }: StoredLeave) =>
    yearOf(from_date) === year ? days - days_after : yearOf(to_date) === year ? days_after : 0
  const asked = (lt_id: number, year: number, isIn: (leave: StoredLeave) => boolean) =>
    taken.reduce((all, leave) => all + (leave.lt_id === lt_id && isIn(leave) ? daysIn(year, leave) : 0), 0)

  /** The days with which a year began, and those that HR has added. Where HR has saved them, nothing is carried over from the year before. */
  function startOf(type: StoredType, year: number): { opening: number; adjusted: number } {
    const saved = changes.find(change => change.lt_id === type.id && change.year === year)
    if (saved) return saved
    const isCarried = type.lt_code === EARNED && year > firstYear
    return { opening: isCarried ? Math.min(Math.max(leftOn(type, `${year - 1}-12-31`), 0), MOST_CARRIED) : 0, adjusted: 0 }
  }
  /** Returns the days of leave that the employee has earned from the beginning of the year, or from joining, until `day`. */
  const earnedBy = ({ granted }: StoredType, day: Day) => leaveEarned(granted, profile?.doj ?? '', day)
  /** The days of leave that the employee has earned by this day and not taken. */
  function leftOn(type: StoredType, day: Day): number {
    const { opening, adjusted } = startOf(type, yearOf(day))
    return earnedBy(type, day) + opening + adjusted - asked(type.id, yearOf(day), leave => !isOpen(leave))
  }
  return { types, taken, daysIn, asked, startOf, earnedBy, leftOn }
}

/** Returns an employee's balance in a year for each kind of leave. */
export async function balancesOf(db: Database, emp_id: number, year = Number(today(new Date()).slice(0, 4))): Promise<LeaveBalance[]> {
  const { types, asked, startOf, earnedBy } = await leaveBook(db, emp_id)
  return types.map(type => {
    const { id: lt_id, lt_code, lt_name, color, is_paid } = type
    const { opening, adjusted } = startOf(type, year)
    const [used, pending, total] = [
      asked(lt_id, year, leave => !isOpen(leave)),
      asked(lt_id, year, isOpen),
      earnedBy(type, `${year}-12-31`) + opening + adjusted,
    ]
    return { lt_id, lt_code, lt_name, color, is_paid, year, opening, adjusted, total, used, pending, available: is_paid ? total - used - pending : null }
  })
}

/**
 * Returns how many days of earned leave are paid out to an employee who leaves. `last`: his last working day. Leave that was granted for later days is paid
 * out, too.
 */
export async function leavePaidOut(db: Database, emp_id: number, last: Day) {
  const { types, taken, daysIn, leftOn } = await leaveBook(db, emp_id)
  const earned = types.find(({ lt_code }) => lt_code === EARNED)
  if (!earned) return 0
  const year = last.slice(0, 4)
  let untaken = 0
  for (const leave of taken) {
    if (leave.lt_id !== earned.id || isOpen(leave) || leave.to_date <= last) continue
    untaken += daysIn(Number(year), leave) - (await leaveWithin(db, leave, `${year}-01-01`, last))
  }
  return Math.max(leftOn(earned, last) + untaken, 0)
}
