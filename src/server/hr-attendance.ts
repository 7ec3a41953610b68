// Attendance. Punches, marks and the roster are stored; everything else follows from them.
import type { Database } from '../books/database.ts'
import { bulkMarks, CLEAR, type DayRow, type Muster, marks, type OwnMonth, type Register } from '../hr/rules/attendance.ts'
import { type HrEmployee, isWorking } from '../hr/rules/boot.ts'
import type { MyDay } from '../hr/rules/dashboard.ts'
import { dayOfPunch, FROM_SHIFT, isAhead, isMonth, momentOf, monthAsked, OFF, type RosterDay, rotated } from '../hr/rules/days.ts'
import type { Holiday } from '../hr/rules/entities.ts'
import { gone, type Who } from '../hr/rules/rights.ts'
import { holds } from '../hr/rules/roles.ts'
import { addDays, type Day, daysFrom, eachDay, isDay, monthEnd, slashedDay, today, weekday, weekdays } from '../toolkit/rules/calendar.ts'
import { counted, few } from '../toolkit/rules/counted.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Subsystem } from './answers.ts'
import { type DayFound, type Days, daysBetween, daysIn, employeeIn, type KeptDay, momentNow, monthFor, staffIn } from './hr-days.ts'
import { followFreeDays } from './hr-leave.ts'
import { staffOf } from './hr-people.ts'
import { keepFormerShift, planTables } from './hr-plans.ts'
import { type Change, listOf } from './hr-rows.ts'
import { hrAnswers, whoseDays } from './hr-who.ts'
import { columns } from './tables.ts'

/** The sources of times that somebody has punched on a PC or typed. */
const PUNCHED = 'Desktop'
const BY_HAND = 'By hand'

const dayOf = (sent: unknown): Day => {
  if (!isDay(sent)) throw new Refusal('Date is required')
  return sent
}
const pastDay = (sent: unknown) => {
  const day = dayOf(sent)
  if (day > today(new Date())) throw new Refusal('That date is in the future')
  return day
}
const clockIn = (sent: unknown) => (/^([01]\d|2[0-3]):[0-5]\d/.exec(String(sent ?? '')) ?? [''])[0]

/** Returns a test: may `who` mark this employee's days? HR marks everybody's, others those that they see, but for their own. */
async function whomMarks(db: Database, who: Who) {
  const sees = await whoseDays(db, who)
  return (emp_id: number) => sees(emp_id) && (emp_id !== who.me || holds(who.role, 'hr'))
}

/** Saves these fields of an employee's attendance on a day and leaves the day's other fields as they are. A day that isn't stored yet is added. */
export async function saveAttendance(db: Database, emp_id: number, att_date: Day, changes: Partial<KeptDay>) {
  if (!(await db.update('harlo_attendance', { emp_id, att_date, del_flag: 0 }, changes))) await db.insert('harlo_attendance', { emp_id, att_date, ...changes })
}

/** Sets what the roster has for an employee's day, and counts his leave anew: it takes no free day. */
async function setRoster(db: Database, emp_id: number, roster_date: Day, plan: Pick<RosterDay, 'shift_id' | 'is_off'>) {
  if (!(await db.update('harlo_roster', { emp_id, roster_date, del_flag: 0 }, plan))) await db.insert('harlo_roster', { emp_id, roster_date, ...plan })
  await followFreeDays(db, roster_date, roster_date, id => id === emp_id)
}

/**
 * Returns the in and out times that a user has typed for a day, as columns to store. An unchanged time keeps its seconds and its source. A new time gets the
 * source `src`. Throws a `Refusal` when the out time isn't after the in time.
 */
export function typedTimes(day: Day, { plan, entry }: Pick<DayFound, 'plan' | 'entry'>, typed: { clock_in: unknown; clock_out: unknown }, src = BY_HAND) {
  const [from, to] = [clockIn(typed.clock_in), clockIn(typed.clock_out)]
  const momentIn = (clock: string) => momentOf(day, clock, plan.shift)
  /** True when somebody came after the end of his night shift: he has worked by day instead, and both times are of `day` itself. */
  const isByDay = plan.shift !== undefined && from !== '' && (to === '' || from < to) && momentIn(from) >= momentIn(plan.shift.end_time)
  const time = (field: 'clock_in' | 'clock_out') => {
    const [clock, stored] = [clockIn(typed[field]), entry?.[field] ?? '']
    const source = field === 'clock_in' ? 'in_src' : 'out_src'
    if (clock && stored.slice(11, 16) === clock) return { [field]: stored, [source]: entry![source] }
    return { [field]: clock && (isByDay ? `${day} ${clock}:00` : momentIn(clock)), [source]: clock && src }
  }
  const times = { ...time('clock_in'), ...time('clock_out') } as Pick<KeptDay, 'clock_in' | 'clock_out' | 'in_src' | 'out_src'>
  if (times.clock_in && times.clock_out && times.clock_out <= times.clock_in) throw new Refusal('The out time must be after the in time')
  return times
}

/** True when somebody has said that the day's status stays, whatever its times say. A status beside one time only says what is known so far. */
const isKept = (entry: KeptDay | undefined) =>
  entry !== undefined && entry.status !== '' && entry.clock_in !== '' && entry.clock_out !== '' && entry.in_src !== FROM_SHIFT

// A day as pages show it. Written field by field for speed, as in `staffOf`.
const seen = (person: HrEmployee, { plan, entry, leaveOn, holiday, code, work_min, late_min, early_min, ot_min }: DayFound): DayRow => ({
  emp_id: person.emp_id,
  emp_name: person.emp_name,
  emp_code: person.emp_code,
  desig_name: person.desig_name,
  shift_name: plan.shift?.shift_name ?? '',
  shift_start: plan.shift?.start_time ?? '',
  shift_end: plan.shift?.end_time ?? '',
  status: code,
  leave: (code === 'L' && leaveOn?.lt_name) || '',
  holiday: (code === 'H' && holiday?.hol_name) || '',
  is_regularized: entry?.is_regularized ?? 0,
  by_hand: entry?.by_hand ?? 0,
  force_status: Number(isKept(entry)),
  clock_in: entry?.clock_in ?? '',
  clock_out: entry?.clock_out ?? '',
  in_src: entry?.in_src ?? '',
  out_src: entry?.out_src ?? '',
  in_addr: entry?.in_addr ?? '',
  work_min,
  late_min,
  early_min,
  ot_min,
  remarks: entry?.remarks ?? '',
})

/**
 * Returns the attendance on one day. `rows`: the employees whom the user sees. `summary`: how many of them have each status. `dept`: the id of a department, 0
 * for all.
 */
export async function registerOf(db: Database, who: Who, day: Day, dept = 0): Promise<Register> {
  const [days, sees] = await Promise.all([daysBetween(db, day, day), whoseDays(db, who)])
  const rows = days.staff.flatMap(person => {
    if (!isWorking(person) || !sees(person.emp_id) || (dept && person.dept_id !== dept)) return []
    const day_ = days.daysOf(person)(day)
    return day_ ? seen(person, day_) : []
  })
  const count = (code: string) => rows.filter(({ status }) => status === code).length
  return {
    summary: {
      total: rows.length,
      P: count('P'),
      HD: count('HD'),
      OD: count('OD'),
      L: count('L'),
      A: count('A'),
      NM: count('NM'),
      late: rows.filter(({ late_min }) => late_min > 0).length,
    },
    rows,
  }
}

/** Reads the days from so many days ago until today. */
function recentDays(db: Database, before: number, employee = 0) {
  const now = momentNow()
  const current = now.slice(0, 10)
  return daysBetween(db, addDays(current, -before), current, { employee, now })
}

/** Returns the attendance for the dashboard, of the employees whose days the user may see. */
export async function attendanceNow(db: Database, who: Who) {
  const [days, sees] = await Promise.all([recentDays(db, 6), whoseDays(db, who)])
  const now = days.today
  const staff = days.staff.filter(person => isWorking(person) && sees(person.emp_id))
  const dates = eachDay(addDays(now, -6), now)
  const found = staff.map(person => ({ person, on: dates.map(days.daysOf(person)) }))
  const today = found.flatMap(({ person, on }) => (on.at(-1) ? { person, day: on.at(-1)! } : []))
  const count = (...codes: string[]) => today.filter(({ day }) => codes.includes(day.code)).length
  const late = today.filter(({ day }) => day.late_min > 0)
  const missing = today.filter(({ day }) => day.code === 'NM' && !isAhead(now, day.plan.shift?.start_time, days.now))
  return {
    /** All employees, also those whose days the user may not see. */
    staff: days.staff,
    /** The user's own day; null when he is no employee. */
    my: who.me ? myDay(days, who.me) : null,
    /** Today's attendance. */
    kpi: {
      total: staff.length,
      present: count('P', 'HD', 'OD'),
      on_leave: count('L'),
      absent: count('A'),
      not_marked: missing.length,
      late: late.length,
    },
    /** The last seven days. */
    trend: dates.map((date, place) => {
      const working = found.flatMap(({ on }) => (on[place] && !['WO', 'H', ''].includes(on[place].code) ? on[place] : []))
      const present = working.filter(day => day.worked > 0).length
      const pct = working.length > 0 ? Math.round((present / working.length) * 100) : 0
      return { date, label: weekdays[weekday(date)]!, present, working: working.length, pct }
    }),
    late_today: late.map(({ person, day }) => ({ emp_name: person.emp_name, clock_in: day.entry!.clock_in, late_min: day.late_min })),
  }
}

/** The day to which an employee's punch belongs now: in a night shift it may be yesterday's. Or a text that says why he can't punch. */
function dayNow(days: Days, emp_id: number) {
  const { now, today: current } = days
  const person = employeeIn(days, emp_id)
  const on = days.daysOf(person)
  const [before, next] = [on(addDays(current, -1)), on(current)]
  if (!next) return `Your first day is ${slashedDay(person.doj)}`
  if (!isWorking(person)) return gone
  const day = before ? dayOfPunch(now, { ...before.plan, clock_in: before.entry?.clock_in ?? '' }, next.plan) : current
  return { now, day, on: day === current ? next : before! }
}

function myDay(days: Days, emp_id: number): MyDay {
  const today = dayNow(days, emp_id)
  if (typeof today === 'string') {
    const none = { clock_in: '', clock_out: '', late_min: 0, work_min: 0, shift_name: '', shift_start: '', shift_end: '', status: '', leave: '', holiday: '' }
    return { ...none, no_clock: today }
  }
  const { plan, entry, leaveOn, holiday, code, late_min, work_min } = today.on
  return {
    clock_in: entry?.clock_in ?? '',
    clock_out: entry?.clock_out ?? '',
    late_min,
    work_min,
    shift_name: plan.shift?.shift_name ?? '',
    shift_start: plan.shift?.start_time ?? '',
    shift_end: plan.shift?.end_time ?? '',
    status: code,
    leave: (code === 'L' && leaveOn?.lt_name) || '',
    holiday: (code === 'H' && holiday?.hol_name) || '',
  }
}

export const shiftChange: Change = {
  /** Refuses to delete the first shift while it is the default of somebody: the next shift in the list would take its place, for past days, too. */
  async keeps({ is, was }, { db }) {
    if (is || (await listOf<{ id: number }>(db, 'shift'))[0]?.id !== was?.id) return
    const users = (await staffOf(db)).filter(person => isWorking(person) && !person.shift_id).length
    if (users > 0) throw new Refusal(`This shift stays: it is the default, and ${counted(users, 'employee has', 'employees have')} no other`)
  },
  async after({ is, was }, { db }) {
    if (is && was) await keepFormerShift(db, was as never, is as never)
  },
}

export const hrAttendance: Subsystem = {
  tables: {
    /** Punches and marks. A day without either has no row. */
    harlo_attendance: columns({
      entered: true,
      whole: 'emp_id by_hand is_regularized',
      text: 'att_date status clock_in clock_out in_src out_src in_addr remarks',
    }),
    harlo_roster: columns({ entered: true, whole: 'emp_id shift_id is_off', text: 'roster_date' }),
    ...planTables,
  },
  indexes: { harlo_attendance: ['att_date', 'emp_id'], harlo_roster: ['roster_date'] },

  answers: hrAnswers({
    harloAttendanceDay: async ({ date, dept_id }, { db, who }) => done(await registerOf(db, who, dayOf(date), Number(dept_id) || 0)),

    async harloAttendanceMonth({ ym, dept_id }, { db, who }) {
      if (!isMonth(ym)) throw new Refusal('Which month?')
      const [first, dept] = [`${ym}-01`, Number(dept_id) || 0]
      const [days, sees] = await Promise.all([daysBetween(db, first, monthEnd(first)), whoseDays(db, who)])
      const sums = monthFor(days, ym)
      const muster: Muster = {
        days: daysIn(ym).length,
        rows: staffIn(days, ym)
          .filter(person => sees(person.emp_id) && (!dept || person.dept_id === dept))
          .map(person => {
            const { emp_id, emp_name, emp_code, dept_name } = person
            return { emp_id, emp_name, emp_code, dept_name, ...sums(person) }
          }),
      }
      return done(muster)
    },

    async harloAttendanceMark({ emp_id, date, status, clock_in, clock_out, force_status, remarks }, { db, who }) {
      const day = pastDay(date)
      const days = await daysBetween(db, day, day, { employee: emp_id || 0 })
      const person = employeeIn(days, emp_id)
      if (!(await whomMarks(db, who))(person.emp_id)) throw new Refusal('You are not allowed to do this')
      if (status === CLEAR) {
        await db.update('harlo_attendance', { emp_id: person.emp_id, att_date: day, del_flag: 0 }, { del_flag: 1 })
        return done()
      }
      if (!Object.hasOwn(marks, status)) throw new Refusal('Status is required')
      const on = days.daysOf(person)(day)
      if (!on) throw new Refusal(`${person.emp_name} had not joined yet`)
      const times = typedTimes(day, on, { clock_in, clock_out })
      const isAsWorkedOut = status === on.code && !on.entry?.status // such as that of somebody at work, whose times aren't complete yet
      const isWorkedOut = times.clock_in && (times.clock_out || isAsWorkedOut) && force_status !== 1
      await saveAttendance(db, person.emp_id, day, { ...times, status: isWorkedOut ? '' : status, by_hand: 1, remarks: (remarks ?? '').trim() })
      return done()
    },

    async harloAttendanceBulk({ date, emp_ids, status, with_shift_times }, { db, who }) {
      const day = pastDay(date)
      if (!Object.hasOwn(bulkMarks, status)) throw new Refusal('Status is required')
      const asked = new Set((Array.isArray(emp_ids) ? emp_ids : []).map(Number)) // without names nobody is marked
      const [days, mayMark] = await Promise.all([daysBetween(db, day, day), whomMarks(db, who)])
      let updated = 0
      for (const person of days.staff) {
        const on = asked.has(person.emp_id) && mayMark(person.emp_id) ? days.daysOf(person)(day) : undefined
        if (!on || (on.entry?.clock_in && on.entry.in_src !== FROM_SHIFT)) continue
        const { shift } = on.plan
        const isFilled = status === 'P' && with_shift_times === 1 && shift !== undefined
        const filled = (clock: string) => (isFilled && momentOf(day, clock, shift) <= days.now ? clock : '') // a time that is still to come stays empty
        const times = typedTimes(day, on, { clock_in: filled(shift?.start_time ?? ''), clock_out: filled(shift?.end_time ?? '') }, FROM_SHIFT)
        await saveAttendance(db, person.emp_id, day, { ...times, status, by_hand: 1 })
        updated++
      }
      return done({ updated })
    },

    /** Punches in or out. A second press changes nothing. */
    async harloClock({ action }, { db, who }) {
      if (action !== 'in' && action !== 'out') throw new Refusal('In or out?')
      const today = dayNow(await recentDays(db, 1, who.me), who.me)
      if (typeof today === 'string') throw new Refusal(today)
      const { now, day, on } = today
      const { clock_in = '', clock_out = '', status = '', in_src = '' } = on.entry ?? {}
      if (action === 'out' && !clock_in) throw new Refusal('You have not clocked in yet')
      if (action === 'in' ? clock_in : clock_out) return done()
      const punch = action === 'in' ? { clock_in: now, in_src: PUNCHED } : { clock_out: now, out_src: PUNCHED }
      // Whoever clocks in wasn't absent, whatever was marked before. And if somebody else has entered when he came, both times now decide.
      const isFreed = action === 'in' && ['WO', 'H'].includes(status)
      const isOpen = isFreed || (action === 'in' ? ['P', 'HD', 'A'].includes(status) : status === 'P' && in_src !== PUNCHED)
      if (isFreed) await setRoster(db, who.me, day, { shift_id: on.plan.shift?.id ?? 0, is_off: 1 }) // the day stays free, and his work on it is paid
      await saveAttendance(db, who.me, day, { ...punch, ...(isOpen && { status: '', by_hand: 0 }) })
      return done()
    },

    async harloMyToday(_request, { db, who }) {
      const now = today(new Date())
      const upcoming_holidays = await db.query<{ hol_name: string; hol_date: string }>(
        `SELECT h.hol_name, h.hol_date FROM harlo_holiday h LEFT JOIN emp_profile p ON p.emp_id = ? AND p.del_flag = 0
         WHERE h.hol_date >= ? AND (h.branch_id = 0 OR h.branch_id = p.branch_id) AND h.del_flag = 0 ORDER BY h.hol_date, h.id LIMIT 5`,
        who.me,
        now,
      )
      return done({ ...myDay(await recentDays(db, 1, who.me), who.me), upcoming_holidays })
    },

    async harloMyAttendance({ ym, emp_id }, { db, who }) {
      const month = monthAsked(ym, today(new Date()))
      const id = Number(emp_id) || who.me
      if (!id || !(await whoseDays(db, who))(id)) throw new Refusal('You are not allowed to do this')
      const days = await daysBetween(db, `${month}-01`, monthEnd(`${month}-01`), { employee: id })
      const person = employeeIn(days, id)
      const on = days.daysOf(person)
      const punches = daysIn(month).flatMap(att_date => {
        const day = on(att_date)
        if (!day?.entry) return []
        const { clock_in, clock_out, work_min, late_min, ot_min, remarks, in_src, force_status } = seen(person, day)
        return { att_date, att_status: day.code, clock_in, clock_out, work_min, late_min, ot_min, remarks, in_src, force_status }
      })
      return done({ ym: month, summary: monthFor(days, month)(person), punches: punches.reverse() } satisfies OwnMonth)
    },

    harloHolidays: async ({ year }, { db }) =>
      done((await listOf<Holiday>(db, 'holiday')).filter(({ hol_date }) => hol_date.startsWith(`${year || today(new Date()).slice(0, 4)}-`))),

    /** Returns everybody's roster, for the planner lists everybody: without his roster an employee would be shown in a shift that he doesn't have. */
    harloRosterGet: async ({ from, to }, { db }) =>
      done(
        await db.query<RosterDay>(
          'SELECT emp_id, roster_date, shift_id, is_off FROM harlo_roster WHERE roster_date BETWEEN ? AND ? AND del_flag = 0 ORDER BY roster_date, emp_id',
          dayOf(from),
          dayOf(to),
        ),
      ),

    async harloRosterSave({ emp_ids, from, to, rotation, rotate_every_days, weekdays, clear }, { db, who }) {
      const [first, last] = [dayOf(from), dayOf(to)]
      if (last < first) throw new Refusal('To date must be on or after From date')
      if (daysFrom(first, last) > 366) throw new Refusal('A roster is planned for a year at most')
      const sees = await whoseDays(db, who)
      const mayChange = (emp_id: number) => emp_id !== who.me || first >= today(new Date()) || holds(who.role, 'hr') // a past day that becomes a day off would be paid
      const ids = (Array.isArray(emp_ids) ? emp_ids : []).map(Number)
      if (ids.length === 0) throw new Refusal('Select employees')
      const others = ids.filter(id => !sees(id))
      if (others.length > 0) {
        const names = (await staffOf(db)).flatMap(({ emp_id, emp_name }) => (others.includes(emp_id) ? emp_name : []))
        throw new Refusal(`You plan the shifts of your own people: leave out ${few(names)}`)
      }
      if (!ids.every(mayChange)) throw new Refusal('Your own days that are over are changed by HR: leave yourself out, or begin today')
      const items = clear === 1 ? [''] : ((Array.isArray(rotation) ? rotation : []) as unknown[]).map(String)
      if (items.length === 0) throw new Refusal('Tick at least one shift')
      const days = rotated(items, { from: first, to: last, every: Number(rotate_every_days), weekdays: (Array.isArray(weekdays) ? weekdays : []).map(Number) })
      const stored = await db.query<RosterDay & { id: number }>(
        'SELECT id, emp_id, roster_date FROM harlo_roster WHERE roster_date BETWEEN ? AND ? AND del_flag = 0',
        first,
        last,
      )
      const known = new Map(stored.map(({ id, emp_id, roster_date }) => [`${emp_id} ${roster_date}`, id]))
      for (const emp_id of ids) {
        for (const { day: roster_date, item } of days) {
          const id = known.get(`${emp_id} ${roster_date}`)
          const row = { shift_id: Number(item) || 0, is_off: Number(item === OFF) }
          if (clear === 1) id && (await db.update('harlo_roster', { id }, { del_flag: 1 }))
          else if (id) await db.update('harlo_roster', { id }, row)
          else await db.insert('harlo_roster', { emp_id, roster_date, ...row })
        }
      }
      await followFreeDays(db, first, last, emp_id => ids.includes(emp_id))
      return done({ saved: clear === 1 ? 0 : ids.length * days.length })
    },
  }),
}
