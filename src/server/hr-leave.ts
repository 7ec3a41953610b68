// Leave as it is kept: what was asked for, and what each kind still allows.
import type { Database } from '../books/database.ts'
import type { LeaveType } from '../hr/rules/boot.ts'
import { isOpen, type LeaveRequest } from '../hr/rules/requests.ts'
import { today } from '../toolkit/rules/calendar.ts'

interface StoredType extends LeaveType {
  /** Days that everybody gets in a year. */
  granted: number
}
interface StoredLeave extends LeaveRequest {
  /** Of its days, those in the year in which it ends, where that is another one. */
  days_after: number
}

export const leaveTypes = (db: Database) => db.query<StoredType>('SELECT * FROM harlo_leave_type WHERE del_flag = 0 ORDER BY id')

export const leaves = (db: Database, which: string, ...values: (string | number)[]) =>
  db.query<StoredLeave>(
    `SELECT l.*, e.emp_name, t.lt_code, t.lt_name, t.color FROM harlo_leave l JOIN emp_mas e ON e.id = l.emp_id AND e.del_flag = 0
     JOIN harlo_leave_type t ON t.id = l.lt_id WHERE ${which} AND l.del_flag = 0 ORDER BY l.id DESC`,
    ...values,
  )

/** What each kind of leave still allows somebody in a year. */
export async function balancesOf(db: Database, emp_id: number, year = Number(today(new Date()).slice(0, 4))) {
  const [types, taken, changes] = await Promise.all([
    leaveTypes(db),
    leaves(db, 'l.emp_id = ? AND l.status IN (0, 1, 4) AND l.from_date <= ? AND l.to_date >= ?', emp_id, `${year}-12-31`, `${year}-01-01`),
    db.query<{ lt_id: number; opening: number; adjusted: number }>(
      'SELECT lt_id, opening, adjusted FROM harlo_leave_balance WHERE emp_id = ? AND year = ? AND del_flag = 0',
      emp_id,
      year,
    ),
  ])
  const daysIn = ({ from_date, days, days_after }: StoredLeave) => (Number(from_date.slice(0, 4)) === year ? days - days_after : days_after)
  return types.map(({ id: lt_id, lt_code, lt_name, color, is_paid, granted }) => {
    const { opening = 0, adjusted = 0 } = changes.find(change => change.lt_id === lt_id) ?? {}
    const sum = (isIn: (leave: StoredLeave) => boolean) => taken.reduce((all, leave) => all + (leave.lt_id === lt_id && isIn(leave) ? daysIn(leave) : 0), 0)
    const [used, pending, total] = [sum(leave => !isOpen(leave)), sum(isOpen), granted + opening + adjusted]
    return { lt_id, lt_code, lt_name, color, is_paid, year, opening, adjusted, total, used, pending, available: is_paid ? total - used - pending : null }
  })
}
