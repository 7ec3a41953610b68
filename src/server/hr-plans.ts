// Keeps what held until now when shifts, free days, branches or the rule for late marks change. Otherwise wages and slips of past months would follow
// the new ones.
import type { Database } from '../books/database.ts'
import { type Boot, type HrEmployee, type Shift, weekOff } from '../hr/rules/boot.ts'
import { addDays, type Day, monthEnd, monthStart, today } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { columns } from './tables.ts'

type Ids = { emp_id: number; shift_id: number }
/** What held until `last_day`: an employee's shift, free days and branch, or the hours of a shift. Without either id: the company's settings. */
interface Kept extends Ids {
  last_day: Day
  kept: string
}
type Own = Pick<HrEmployee, 'shift_id' | 'week_off' | 'branch_id'>

export const planTables = { harlo_before: columns({ entered: true, whole: 'emp_id shift_id', text: 'last_day kept' }) }

async function keep(db: Database, { emp_id = 0, shift_id = 0 }: Partial<Ids>, kept: object, last_day = addDays(today(new Date()), -1)) {
  const known = await db.query('SELECT id FROM harlo_before WHERE emp_id = ? AND shift_id = ? AND last_day >= ? AND del_flag = 0', emp_id, shift_id, last_day)
  if (known.length === 0) await db.insert('harlo_before', { emp_id, shift_id, last_day, kept: JSON.stringify(kept) })
}
const differs = (names: readonly string[], was: object, is: object) =>
  names.some(name => name in is && String((was as Record<string, unknown>)[name]) !== String((is as Record<string, unknown>)[name]))

/** Stores an employee's old shift, free days and branch (`was`) if the new ones (`is`) differ. Days before today then still follow the old ones. */
export async function keepFormerPlan(db: Database, emp_id: number, was: Own, is: Partial<Own>) {
  const { shift_id, week_off, branch_id } = was // the branch decides which holidays are free
  const kept = { shift_id, week_off, branch_id }
  if (differs(Object.keys(kept), was, is)) await keep(db, { emp_id }, kept)
}

/**
 * Stores the old shift (`was`) if the new one (`is`) has other hours or limits. Past days then still follow the old one. New hours apply from today. If only
 * limits change, such as the minutes of a full day, they apply from the first of this month.
 */
export async function keepFormerShift(db: Database, was: Shift, is: Shift) {
  if (differs(['start_time', 'end_time', 'is_night'], was, is)) return keep(db, { shift_id: was.id }, was)
  const limits = ['grace_min', 'early_grace_min', 'break_min', 'full_day_min', 'half_day_min', 'ot_after_min']
  if (differs(limits, was, is)) await keep(db, { shift_id: was.id }, was, addDays(monthStart(today(new Date())), -1))
}

type Settings = Boot['settings']
/** Stores the company's old free days and rule for late marks if the new settings (`is`) differ. Days before today then still follow the old ones. */
export async function keepFormerSettings(db: Database, { default_week_off, late_count_halfday }: Settings, is: Settings) {
  const was = { default_week_off, late_count_halfday }
  if (differs(Object.keys(was), was, is)) await keep(db, {}, was)
}

/**
 * Reads the shifts, free days and rule for late marks of each day since `from`. `shiftsOn(day)`: all shifts as they were then. `planOf(person)(day)`: an
 * employee's shift, free days and branch. `lateMarksIn(day)`: how many late marks cost half a day in that month. `shifts` and `settings`: today's.
 */
export async function plansSince(db: Database, from: Day, { shifts, settings }: { shifts: Shift[]; settings: Settings }) {
  const [rows, deleted] = await Promise.all([
    db.query<Kept>('SELECT emp_id, shift_id, last_day, kept FROM harlo_before WHERE last_day >= ? AND del_flag = 0 ORDER BY last_day', from),
    db.query<Shift>('SELECT * FROM shift_mas WHERE del_flag = 1'),
  ])
  const before = groupsOf(
    rows.map(row => ({ ...row, was: JSON.parse(row.kept) as object })),
    ({ emp_id, shift_id }) => `${emp_id} ${shift_id}`,
  )
  /** Returns a function that says what held on a day. Undefined: the same as today. */
  const heldOf = <T>(emp_id: number, shift_id: number) => {
    const held = before.get(`${emp_id} ${shift_id}`)
    return held && ((day: Day) => held.find(({ last_day }) => last_day >= day)?.was as T | undefined)
  }
  const company = heldOf<Settings>(0, 0)
  const now = today(new Date())
  const known = new Map<Day, Shift[]>()
  function shiftsOn(day: Day) {
    const found = known.get(day) ?? [...shifts, ...(day < now ? deleted : [])].map(shift => heldOf<Shift>(0, shift.id)?.(day) ?? shift)
    known.set(day, found)
    return found
  }
  return {
    shiftsOn,
    /** Returns a function that gives an employee's shift, free days and branch on a day. */
    planOf(person: HrEmployee) {
      const own = heldOf<Own>(person.emp_id, 0)
      const plan = ({ shift_id, week_off, branch_id }: Own, on = settings) => ({
        shift_id,
        branch_id: branch_id || person.branch_id, // a branch that is entered later has been his all the time
        free: weekOff({ week_off }, on),
      })
      const current = plan(person)
      return (day: Day) => (own || company ? plan(own?.(day) ?? person, company?.(day) ?? settings) : current)
    },
    /** How many late marks cost half a day in the month of a day. */
    lateMarksIn: (day: Day) => Number((company?.(monthEnd(day)) ?? settings).late_count_halfday) || 0,
  }
}
