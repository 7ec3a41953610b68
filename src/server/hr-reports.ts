// HR's reports on employees, their days and their wages.
import { among, type Database } from '../books/database.ts'
import type { Asset } from '../hr/rules/assets.ts'
import { type HrEmployee, isWorking } from '../hr/rules/boot.ts'
import { WITHDRAWN } from '../hr/rules/exits.ts'
import { askedIn, type Group, isReport, type LeaveTaken, type Minutes, type Replies, type ReportAsked, type ReportName, reports } from '../hr/rules/reports.ts'
import { holds } from '../hr/rules/roles.ts'
import { addDays, type Day, monthEnd, monthNames, today } from '../toolkit/rules/calendar.ts'
import { roundMoney, sumOf } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Subsystem } from './answers.ts'
import { daysBetween, daysIn, monthFor, staffIn } from './hr-days.ts'
import { allocationsOf } from './hr-growth.ts'
import { leavesTaken, leaveTypes, leaveWithin } from './hr-leave.ts'
import { staffOf } from './hr-people.ts'
import { listOf } from './hr-rows.ts'
import { type HrAt, hrAnswers, whoseDays } from './hr-who.ts'

/** How many days before it ends a document is in the report. */
const SOON_DAYS = 60

/**
 * Keyed by employee, so that headcount and birthdays look up a gender or date of birth without a
 * query for each person. Someone without a profile is missing from the map, and both reports then
 * use an empty string.
 */
const profilesOf = async (db: Database) =>
  new Map(
    (await db.query<{ emp_id: number; gender: string; dob: string }>('SELECT emp_id, gender, dob FROM emp_profile WHERE del_flag = 0')).map(row => [
      row.emp_id,
      row,
    ]),
  )

/** Counts equal names, the largest group first. */
function grouped(names: readonly string[]): Group[] {
  const counts = new Map<string, number>()
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1)
  // Equal counts go by name, so the order doesn't depend on which name came first. Sales, Ops,
  // Sales, HR gives Sales 2, HR 1, Ops 1.
  return [...counts].map(([name, n]) => ({ name, n })).sort((a, b) => b.n - a.n || (a.name < b.name ? -1 : 1))
}
/**
 * An empty id or '0' becomes 0 and lets everyone through. With '3' only people whose dept_id is 3
 * pass.
 */
const inDepartment = (dept_id: string) => (person: HrEmployee) => !Number(dept_id) || person.dept_id === Number(dept_id)
/**
 * A gender that isn't a key here becomes an empty string in headcount, which counts it under 'Not
 * set'.
 */
const genders: Record<string, string> = { male: 'Male', female: 'Female', other: 'Other' }

/** The days of a month, and the employees in it whose days the user sees. */
async function monthOfAll({ ym, dept_id }: ReportAsked, { db, who }: HrAt) {
  const first = `${ym}-01`
  const [days, sees] = await Promise.all([daysBetween(db, first, monthEnd(first)), whoseDays(db, who)])
  const staff = staffIn(days, ym).filter(person => sees(person.emp_id) && inDepartment(dept_id)(person))
  return { days, staff }
}

/** How many minutes employees were late, or worked overtime, in a month. The most first. */
async function minutesOf(field: 'late_min' | 'ot_min', asked: ReportAsked, at: HrAt) {
  const { days, staff } = await monthOfAll(asked, at)
  // Days are compared as text, year first. Days of the running month that are still to come are
  // dropped.
  const past = daysIn(asked.ym).filter(day => day <= days.today)
  const rows = staff.flatMap((person): Minutes[] => {
    const on = days.daysOf(person)
    // A day counts only if it has both the wanted minutes and worked time: 12 minutes late with
    // nothing worked adds nothing.
    const found = past.flatMap(day => {
      const found = on(day)
      return found && found[field] > 0 && found.worked > 0 ? [found[field]] : []
    })
    // Leaves out people without such a day. Math.max of an empty list would also give -Infinity
    // below.
    if (found.length === 0) return []
    const { emp_id, emp_name } = person
    // Days with 10, 25 and 5 minutes give 3 days, 40 minutes and a max_min of 25.
    return [{ emp_id, emp_name, days: found.length, minutes: found.reduce((all, one) => all + one, 0), max_min: Math.max(...found) }]
  })
  return { rows: rows.sort((a, b) => b.minutes - a.minutes) }
}

/**
 * The mapped type ties each report name to the reply it must give, so a new ReportName doesn't
 * compile until it has a function here. harloReport picks the function by name.
 */
const made: { [Name in ReportName]: (asked: ReportAsked, at: HrAt) => Promise<Replies[Name]> } = {
  async headcount({ dept_id }, { db }) {
    const [all, profiles, types] = await Promise.all([staffOf(db), profilesOf(db), listOf<{ type_code: string; type_name: string }>(db, 'emp_type')])
    const typeOf = new Map(types.map(({ type_code, type_name }) => [type_code, type_name]))
    const rows = all
      .filter(person => isWorking(person) && inDepartment(dept_id)(person))
      .map(person => {
        const { emp_id, emp_name, emp_code, dept_name, desig_name, branch_name, doj, reports_to_name } = person
        // A type that isn't in the list shows its code instead of a name.
        const [emp_type_name, gender] = [typeOf.get(person.emp_type) ?? person.emp_type, genders[profiles.get(emp_id)?.gender ?? ''] ?? '']
        return { emp_id, emp_name, emp_code, dept_name, desig_name, branch_name: branch_name || 'Main', emp_type_name, gender, doj, reports_to_name }
      })
    // Counts the rows already built, not the staff again. Each row falls into exactly one group,
    // so the groups of every breakdown add up to total.
    const by = (field: 'dept_name' | 'desig_name' | 'emp_type_name' | 'branch_name' | 'gender') => grouped(rows.map(row => row[field] || 'Not set'))
    return {
      total: rows.length,
      rows,
      by_dept: by('dept_name'),
      by_desig: by('desig_name'),
      by_type: by('emp_type_name'),
      by_branch: by('branch_name'),
      by_gender: by('gender'),
    }
  },
  async attendance(asked, at) {
    const { days, staff } = await monthOfAll(asked, at)
    const sums = monthFor(days, asked.ym)
    return {
      rows: staff.map(person => {
        const { emp_id, emp_name, emp_code, dept_name } = person
        // From here to the end of the callback, `days` means this person's sums, not the loaded
        // days of the month. The codes stay out of the reply.
        const { codes: _codes, ...days } = sums(person)
        return { emp_id, emp_name, emp_code, dept_name, ...days }
      }),
    }
  },
  late: (asked, at) => minutesOf('late_min', asked, at),
  overtime: (asked, at) => minutesOf('ot_min', asked, at),

  async leave({ from, to, dept_id }, { db, who }) {
    // Finds leaves that overlap the range, hence `to` before `from` in the parameters. For a range
    // of April, a leave from 28 March to 2 April is found too. It has days outside the range, so
    // leaveWithin is given both ends.
    const [types, taken, sees, staff] = await Promise.all([
      leaveTypes(db),
      leavesTaken(db, 'l.status = 1 AND l.from_date <= ? AND l.to_date >= ?', to, from),
      whoseDays(db, who),
      staffOf(db),
    ])
    const found = new Map(staff.map(person => [person.emp_id, person]))
    const rows = new Map<number, LeaveTaken>()
    for (const leave of taken) {
      const { emp_id, emp_name, lt_code } = leave
      const person = found.get(emp_id)
      // Stands before leaveWithin, so nothing is worked out for leaves that aren't reported.
      if (!person || !sees(emp_id) || !inDepartment(dept_id)(person)) continue
      const counted = await leaveWithin(db, leave, from, to)
      const row = rows.get(emp_id) ?? { emp_id, emp_name, total: 0 }
      // Each leave type gets a field named by its code. Two days of type A and then 1.5 of type B
      // give A 2, B 1.5 and total 3.5.
      rows.set(emp_id, { ...row, [lt_code]: Number(row[lt_code] ?? 0) + counted, total: row.total + counted })
    }
    return { types, rows: [...rows.values()].filter(({ total }) => total > 0).sort((a, b) => b.total - a.total) }
  },

  /** Wages count in the month of their date, as in the books. */
  async payroll({ ym }, { db }) {
    // The left joins keep wages of people without a profile or department, under 'No department'.
    // An employee with two wage rows in the month counts once in n, while both amounts are summed.
    const found = await db.query<Replies['payroll']['by_dept'][number]>(
      `SELECT COALESCE(d.dept_name, 'No department') AS name, COUNT(DISTINCT w.emp_id) AS n, SUM(w.gross_salary) AS gross, SUM(w.net_wages) AS net
       FROM payroll w LEFT JOIN emp_profile p ON p.emp_id = w.emp_id AND p.del_flag = 0 LEFT JOIN department_mas d ON d.id = p.dept_id
       WHERE w.pay_date BETWEEN ? AND ? AND w.gross_salary > 0 AND w.del_flag = 0 GROUP BY COALESCE(d.dept_name, 'No department') ORDER BY SUM(w.net_wages) DESC`,
      `${ym}-01`,
      monthEnd(`${ym}-01`),
    )
    // Rounded before the totals are taken, so the totals are built from the same figures the
    // departments show.
    const by_dept = found.map(row => ({ ...row, gross: roundMoney(row.gross), net: roundMoney(row.net) }))
    const sum = (field: 'gross' | 'net') => sumOf(by_dept.map(row => row[field]))
    return { by_dept, totals: { gross: sum('gross'), net: sum('net') } }
  },

  async turnover({ year }, { db }) {
    const now = today(new Date())
    // Withdrawn exits and those without a last day don't count. Of several exits, the latest day
    // holds.
    const [staff, exits] = await Promise.all([
      staffOf(db),
      db.query<{ emp_id: number; lwd: Day }>(
        "SELECT emp_id, MAX(lwd) AS lwd FROM harlo_exit WHERE lwd <> '' AND status <> ? AND del_flag = 0 GROUP BY emp_id",
        WITHDRAWN,
      ),
    ])
    // Consulted only for people who no longer work here. The others get '9999', which sorts after
    // the dates of any month, so they never count as an exit.
    const left = new Map(exits.map(({ emp_id, lwd }) => [emp_id, lwd]))
    // Employees who have left on an unknown day are left out: nobody knows either when they were here.
    const people = staff.flatMap(person =>
      isWorking(person) ? [{ doj: person.doj, until: '9999' }] : left.has(person.emp_id) ? [{ doj: person.doj, until: left.get(person.emp_id)! }] : [],
    )
    // Rounds to one decimal: 3 of 40 is 7.5. With nobody here it gives 0 instead of dividing by
    // zero.
    const percent = (gone: number, here: number) => (here > 0 ? Math.round((gone / here) * 1000) / 10 : 0)
    const months = monthNames.flatMap((label, place) => {
      const first = `${year}-${String(place + 1).padStart(2, '0')}-01`
      // Months that haven't begun get no entry, so they don't pull down the average for the year.
      if (first > now) return []
      const last = monthEnd(first)
      const within = (day: string) => day >= first && day <= last
      const [joins, exits] = [people.filter(({ doj }) => within(doj)).length, people.filter(({ until }) => within(until)).length]
      // Headcount at the end of the month. Someone whose last day is the last of the month is an
      // exit and no longer counts here.
      const headcount = people.filter(({ doj, until }) => doj <= last && until > last).length
      // Divides by the average of the headcounts at the start and end of the month. With 48 at the
      // end, 2 joins and 6 exits there were 52 at the start. The average is 48 + (6 - 2) / 2 = 50,
      // which gives 12 percent.
      return [{ label, joins, exits, headcount, attrition_pct: percent(exits, headcount + (exits - joins) / 2) }]
    })
    const sum = (field: 'joins' | 'exits' | 'headcount') => months.reduce((all, month) => all + month[field], 0)
    const [total_joins, total_exits] = [sum('joins'), sum('exits')]
    // The year's rate divides all exits by the average headcount of the months listed. Headcounts
    // of 40, 42 and 44 with 3 exits give 3 of 42, or 7.1.
    return { year, total_joins, total_exits, attrition_pct: percent(total_exits, sum('headcount') / Math.max(months.length, 1)), months }
  },

  /** In the order of the birthdays in a year. Unknown ones come last. */
  async birthdays(_asked, { db }) {
    const [staff, profiles] = await Promise.all([staffOf(db), profilesOf(db)])
    const people = staff
      .filter(isWorking)
      .map(({ emp_id, emp_name, dept_name, doj }) => ({ emp_id, emp_name, dept_name, dob: profiles.get(emp_id)?.dob ?? '', doj }))
    // Drops the year, so 1990-03-12 sorts as 03-12. An empty date becomes '99', which comes after
    // 12-31.
    const place = (dob: string) => dob.slice(5) || '99'
    return people.sort((a, b) => (place(a.dob) < place(b.dob) ? -1 : place(a.dob) > place(b.dob) ? 1 : 0))
  },
  async documents(_asked, { db }) {
    const working = (await staffOf(db)).filter(isWorking).map(({ emp_id }) => emp_id)
    // There is no lower limit on the date, so documents that have already expired are listed too,
    // and come first.
    return db.query(
      `SELECT d.id, e.emp_name, d.doc_type, d.doc_name, d.doc_no, d.expiry_date FROM harlo_document d JOIN emp_mas e ON e.id = d.emp_id
       WHERE d.expiry_date <> '' AND d.expiry_date <= ? AND d.emp_id IN ${among(working)} AND d.del_flag = 0 ORDER BY d.expiry_date, d.id`,
      addDays(today(new Date()), SOON_DAYS),
    )
  },
  assets: async (_asked, { db }) => ({ assets: await listOf<Asset>(db, 'asset'), allocations: await allocationsOf(db, { open: true }) }),
}

export const hrReports: Subsystem = {
  tables: {},
  answers: hrAnswers({
    async harloReport({ type, dept_id, year, ...asked }, at) {
      // Must come before the check of the right, since reports has no entry to read for an unknown
      // name.
      if (!isReport(type)) throw new Refusal('There is no such report')
      if (!holds(at.who.role, reports[type].right)) throw new Refusal('You are not allowed to do this')
      // A missing department becomes an empty string, which inDepartment takes as all departments.
      return done(await made[type](askedIn({ ...asked, year: String(year), dept: dept_id ?? '' }, today(new Date())), at))
    },
  }),
}
