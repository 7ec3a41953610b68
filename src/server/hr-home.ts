// HR's start page for each user: the day at a glance, and notifications.
import type { Database } from '../books/database.ts'
import { isWorking } from '../hr/rules/boot.ts'
import type { Dashboard } from '../hr/rules/dashboard.ts'
import type { Who } from '../hr/rules/rights.ts'
import { holds } from '../hr/rules/roles.ts'
import { addDays, addMonths, type Day, indiaTime, monthStart, today } from '../toolkit/rules/calendar.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Subsystem } from './answers.ts'
import { attendanceNow } from './hr-attendance.ts'
import { employeeAdvances } from './hr-claims.ts'
import { hiringNow } from './hr-hiring.ts'
import { wagesOfMonth } from './hr-pay.ts'
import { waitingFor } from './hr-requests.ts'
import { hrAnswers, hrUsers, notify } from './hr-who.ts'
import { columns } from './tables.ts'

/**
 * The dashboard looks this many days ahead for birthdays, anniversaries, ends of probation and
 * expiring papers. The last day counts too.
 */
const SOON_DAYS = 30
/** An announcement that is sent again within this time is the same one. */
const AGAIN_MS = 10 * 60_000

/** The next anniversary of a day, counted from `from` on. */
function nextOf(day: Day, from: Day) {
  // Days are compared as texts, which works because they start with the year. Example: for
  // 1990-03-10 counted from 2024-05-01, `years` is 34 and 2024-03-10 is already past, so the
  // result is 2025-03-10. A day equal to `from` is its own next anniversary.
  const years = Number(from.slice(0, 4)) - Number(day.slice(0, 4))
  const thisYear = addMonths(day, 12 * years)
  return thisYear >= from ? thisYear : addMonths(day, 12 * (years + 1))
}

export const hrHome: Subsystem = {
  tables: { harlo_notif: columns({ entered: true, whole: 'user_id is_read', text: 'title body created_at ntype ref_type' }) },
  indexes: { harlo_notif: ['user_id'] },

  answers: hrAnswers({
    /** Returns the user's notifications. Who has left keeps only his letters, and nothing about those whom he led. */
    harloNotifList: async (_request, { db, user, who }) =>
      done(
        await db.query(
          `SELECT id, title, body, created_at, is_read, ntype, ref_type FROM harlo_notif
           WHERE user_id = ? ${who.has_left ? "AND ntype = 'letter'" : ''} AND del_flag = 0 ORDER BY id DESC LIMIT 200`,
          user.id,
        ),
      ),
    async harloNotifRead({ all, id }: { all?: 1; id?: number }, { db, user }) {
      // With `all` set to 1 the spread adds nothing, so the condition is the user alone and all
      // his notifications become read. Otherwise a missing or unreadable id turns into 0 instead
      // of NaN. `user_id` stays in the condition either way, so nobody marks another user's
      // notifications.
      await db.update('harlo_notif', { user_id: user.id, ...(Number(all) !== 1 && { id: Number(id) || 0 }) }, { is_read: 1 })
      return done()
    },
    async harloAnnounce({ title, body }, { db, user }) {
      if (!(title ?? '').trim()) throw new Refusal('Title is required')
      // Trimmed before the search below, so that a repeat differing only in outer blanks still
      // counts as the same announcement.
      const told = { title: title.trim(), body: (body ?? '').trim(), ntype: 'announce' }
      const again = indiaTime(new Date(Date.now() - AGAIN_MS))
      // The sender's own copy stands for the whole announcement, so this finds a repeat only if he
      // was among those told. `created_at` is a text column, which is why the time limit is a text
      // as well.
      const same = await db.query(
        'SELECT id FROM harlo_notif WHERE user_id = ? AND title = ? AND body = ? AND created_at >= ?',
        user.id,
        told.title,
        told.body,
        again,
      )
      if (same.length > 0) return done() // it was sent before, and its answer got lost; the same words next month are new
      await notify(
        db,
        (await hrUsers(db)).flatMap(({ user_id, has_left }) => (has_left ? [] : [user_id])),
        told,
      )
      return done()
    },
    harloDashboard: async (_request, { db, who }) => done(await dashboard(db, who, today(new Date()))),
  }),
}

/**
 * Gathers the figures first and puts them together in one object at the end. `now` is passed in,
 * so that all limits worked out here start from the same day.
 */
async function dashboard(db: Database, who: Who, now: Day): Promise<Dashboard> {
  const { staff: all, my, kpi, trend, late_today } = await attendanceNow(db, who)
  // `all` is still needed below: somebody who joined this month and no longer works here counts
  // among the month's joiners.
  const staff = all.filter(isWorking)
  const until = addDays(now, SOON_DAYS)
  const profiles = await db.query<{ emp_id: number; dob: string; doj: string; probation_end: string }>(
    'SELECT emp_id, dob, doj, probation_end FROM emp_profile WHERE del_flag = 0',
  )
  const profileOf = new Map(profiles.map(profile => [profile.emp_id, profile]))
  // An employee without a profile, or with an empty day in it, is left out. Example: joined on
  // 2020-06-15 and seen on 2024-06-01, he has his anniversary on 2024-06-15, before the limit
  // 2024-07-01, with `years` 4. Somebody who joins today or later gets 0 years, which is why the
  // anniversaries are filtered once more.
  const soon = (field: 'dob' | 'doj') =>
    staff.flatMap(({ emp_id, emp_name }) => {
      const day = profileOf.get(emp_id)?.[field]
      const date = day && nextOf(day, now)
      return date && date <= until ? [{ emp_name, date, years: Number(date.slice(0, 4)) - Number(day.slice(0, 4)) }] : []
    })
  const counts = new Map<string, number>()
  for (const { dept_name } of staff) counts.set(dept_name || 'No department', (counts.get(dept_name || 'No department') ?? 0) + 1)
  // Holds working staff only, so `nameOf.has` also serves as the filter for papers and probation.
  const nameOf = new Map(staff.map(({ emp_id, emp_name }) => [emp_id, emp_name]))
  const isHr = holds(who.role, 'hr')
  type Paper = { emp_id: number; doc_name: string; expiry_date: string }
  // There is no lower limit, so papers that have expired already are listed too. An empty date
  // would sort before every other and has to be excluded by itself.
  const due = await db.query<Paper>(
    "SELECT emp_id, doc_name, expiry_date FROM harlo_document WHERE expiry_date <> '' AND expiry_date <= ? AND del_flag = 0 ORDER BY expiry_date, id",
    until,
  )
  const holidays = await db.query<{ hol_name: string; hol_type: string; hol_date: string }>(
    'SELECT hol_name, hol_type, hol_date FROM harlo_holiday WHERE hol_date >= ? AND del_flag = 0 ORDER BY hol_date, id LIMIT 5',
    now,
  )
  const { count, leaves, corrections, claims, advances } = await waitingFor(db, who)
  // For users without HR's rights, `recruit` and `payroll` are null, the outstanding advances 0
  // and the expiring papers empty. The previous month is counted from the first of this month,
  // because a day such as the 31st may not exist in the month before.
  return {
    kpi: {
      ...kpi,
      pending_approvals: count,
      joiners_month: all.filter(({ doj }) => doj >= monthStart(now) && doj <= now).length,
      on_notice: staff.filter(({ emp_stat }) => emp_stat === 2).length,
    },
    my,
    trend,
    departments: [...counts].map(([name, n]) => ({ name, n })).sort((a, b) => b.n - a.n),
    approvals: { leaves, corrections: corrections.length, claims: claims.length, advances: advances.length },
    birthdays: soon('dob').map(({ years: _years, ...birthday }) => birthday),
    anniversaries: soon('doj').filter(({ years }) => years > 0),
    holidays,
    recruit: isHr ? await hiringNow(db) : null,
    payroll: isHr ? { current: await wagesOfMonth(db, now.slice(0, 7)), previous: await wagesOfMonth(db, addMonths(monthStart(now), -1).slice(0, 7)) } : null,
    advances_outstanding: isHr ? (await employeeAdvances(db)).reduce((sum, { rem_adv_amt }) => sum + Number(rem_adv_amt), 0) : 0,
    late_today,
    expiring_docs: due.flatMap(({ emp_id, ...paper }) => (isHr && nameOf.has(emp_id) ? [{ emp_name: nameOf.get(emp_id)!, ...paper }] : [])),
    probation_due: profiles
      .filter(({ emp_id, probation_end }) => nameOf.has(emp_id) && probation_end >= now && probation_end <= until)
      .map(({ emp_id, probation_end: date }) => ({ emp_name: nameOf.get(emp_id)!, date }))
      .sort((a, b) => (a.date < b.date ? -1 : 1)),
    today: now,
  }
}
