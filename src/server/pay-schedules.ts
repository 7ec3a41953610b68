// The schedules by which wages fill themselves in: one for everybody, and those that some people have of their own.
import type { Database } from '../books/database.ts'
import { type Frequency, fillDays, nextDue, periodOfFill, type Schedule } from '../payroll/rules/schedule.ts'
import type { Day } from '../toolkit/rules/calendar.ts'

interface Settings extends Schedule {
  enabled: number
  start_date: Day
}
interface Own extends Omit<Schedule, 'frequency'> {
  emp_id: number
  mode: 'off' | Frequency
  start_date: Day
}
/** Returns a stored schedule with its days. Some were saved without them, and the search for the next day would never end. */
const withDays = <Stored extends Pick<Schedule, 'week_day' | 'month_day'>>(stored: Stored): Stored => ({ ...stored, ...fillDays(stored) })

/** Returns the company's settings for filling in wages automatically; undefined when nobody has saved any. */
export const settingsOf = async (db: Database) => (await db.find<Settings>('payroll_auto', { del_flag: 0 })).map(withDays)[0]
/** Returns the schedules of single employees, which take the place of the company's. */
export const ownSchedules = async (db: Database) => (await db.find<Own>('payroll_auto_emp', { del_flag: 0 })).map(withDays)
export const scheduleOf = ({ mode, week_day, month_day }: Own): Schedule => ({ frequency: mode as Frequency, week_day, month_day })

/**
 * Returns a function that takes an employee's id, and gives the first day for which his wages are filled in automatically. Undefined when he has never had a
 * schedule.
 */
export async function filledSince(db: Database) {
  const [settings, own, filled] = await Promise.all([
    settingsOf(db),
    ownSchedules(db),
    db.query<{ emp_id: number; day: Day; filled: Frequency | null }>(
      `SELECT f.emp_id, f.day, (SELECT MAX(h.filled) FROM payroll h WHERE h.pay_date = f.day AND h.del_flag = 0 AND (h.emp_id = f.emp_id OR (f.emp_id = 0
           AND NOT EXISTS (SELECT o.id FROM payroll_fill o WHERE o.payroll_date = f.day AND o.emp_id = h.emp_id AND o.del_flag = 0)))) AS filled
       FROM (SELECT emp_id, MIN(payroll_date) AS day FROM payroll_fill WHERE del_flag = 0 GROUP BY emp_id) f`,
    ),
  ])
  const firstOf = (schedule: Schedule, start: Day) => periodOfFill(schedule.frequency, nextDue(schedule, start)).from
  const begun = filled.map(({ emp_id, day, filled }) => ({ emp_id, day: filled ? periodOfFill(filled, day).from : day }))
  if (settings?.enabled) begun.push({ emp_id: 0, day: firstOf(settings, settings.start_date) })
  for (const one of own) if (one.mode !== 'off') begun.push({ emp_id: one.emp_id, day: firstOf(scheduleOf(one), one.start_date) })
  return (emp_id: number) =>
    begun
      .flatMap(one => (one.emp_id === 0 || one.emp_id === emp_id ? one.day : []))
      .sort()
      .at(0)
}
