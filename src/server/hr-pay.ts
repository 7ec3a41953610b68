// Pay slips, the salary sheet and what offices are owed: all of it read from the wages of the books, by the month that they pay for.
import type { Database } from '../books/database.ts'
import { unpaidWages } from '../books/payroll.ts'
import { isWorking } from '../hr/rules/boot.ts'
import { isMonth } from '../hr/rules/days.ts'
import type { Payslip } from '../hr/rules/papers.ts'
import { holds } from '../hr/rules/roles.ts'
import { ESI_EMPLOYER, earningLines, monthlyGross, ratesOf, type Salary, type Structure, salaryOf, structureIn } from '../hr/rules/salary.ts'
import { monthLabel } from '../hr/rules/words.ts'
import { type Earner, earnedIn, monthOfWage } from '../payroll/rules/suggested.ts'
import { addMonths, type Day, monthEnd } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { toPaise } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { recoveries } from './hr-claims.ts'
import { attendedBetween, daysBetween, daysIn, monthFor } from './hr-days.ts'
import { hrSettings, ownOr, staffOf } from './hr-people.ts'
import { listOf } from './hr-rows.ts'
import { harlo } from './hr-who.ts'

interface Wage extends Salary {
  emp_id: number
  pay_date: Day
  pays_for: string
  wage_type: string
  paid: number
}
const sums = ['gross', 'pf', 'esi', 'rfd', 'lwf', 'pt', 'net', 'paid'] as const

/** Wages of the books, each with its month. Those that an older program has saved don't say it. */
async function wages(db: Database, which: string, ...values: (string | number)[]) {
  const rows = await db.query<Wage>(
    `SELECT h.emp_id, h.pay_date, h.pays_for, COALESCE(p.wage_type, '') AS wage_type, h.gross_salary AS gross, h.pf, h.esi, h.rfd, h.lwf, h.other_pf AS pt,
       h.net_wages AS net, COALESCE(m.paid, 0) AS paid
     FROM payroll h LEFT JOIN emp_profile p ON p.emp_id = h.emp_id AND p.del_flag = 0
     LEFT JOIN (SELECT payroll_id, SUM(in_credit) AS paid FROM payroll_pay WHERE entry_stat = 1 AND del_flag = 0 GROUP BY payroll_id) m ON m.payroll_id = h.id
     WHERE h.gross_salary > 0 AND h.jv_id = 0 AND h.opening = 0 AND h.del_flag = 0 AND ${which} ORDER BY h.pay_date, h.id`,
    ...values,
  )
  return rows.map(row => ({ ...row, ym: row.pays_for || monthOfWage(row.wage_type, row.pay_date) }))
}
/** All that was paid for a month, one row for each employee. */
const together = (rows: readonly Wage[]) =>
  [...groupsOf(rows, ({ emp_id }) => emp_id)].map(([emp_id, own]) => ({
    emp_id,
    ...(Object.fromEntries(sums.map(name => [name, toPaise(own.reduce((sum, row) => sum + Number(row[name]), 0))])) as Record<(typeof sums)[number], number>),
  }))
/** A month is paid for within it or in the one after. */
const wagesFor = async (db: Database, ym: string) =>
  (await wages(db, 'h.pay_date BETWEEN ? AND ?', `${ym}-01`, monthEnd(addMonths(`${ym}-01`, 1)))).filter(row => row.ym === ym)

const monthIn = (sent: unknown) => {
  if (!isMonth(sent)) throw new Refusal('Which month?')
  return sent
}

/** What each employee earns in a month, as far as HR knows: by his wage, else by his structure. */
export async function payOf(db: Database, ym: string) {
  const structures = groupsOf(await listOf<Structure>(db, 'salary_struct'), ({ emp_id }) => emp_id)
  const profiles = new Map(
    (await db.query<Earner>('SELECT emp_id, wage_type, wage_rate, week_off FROM emp_profile WHERE del_flag = 0')).map(row => [row.emp_id, row]),
  )
  return (emp_id: number) => {
    const profile = profiles.get(emp_id)
    const structure = structureIn(structures.get(emp_id) ?? [], ym)
    const whole = monthlyGross(structure)
    const byStructure = { emp_id, wage_type: 'monthly', wage_rate: whole, week_off: profile?.week_off ?? '' }
    const earner: Earner = profile && Number(profile.wage_rate) > 0 ? profile : byStructure
    const monthly = earner.wage_type === 'monthly' ? Number(earner.wage_rate) : whole
    // A wage may have risen since the structure was written.
    return { structure, earner, monthly, basic: whole > 0 ? toPaise((monthly * Number(structure!.basic)) / whole) : monthly }
  }
}

async function payslip(db: Database, emp_id: number, ym: string): Promise<Payslip> {
  const days = await daysBetween(db, `${ym}-01`, monthEnd(`${ym}-01`), { employee: emp_id })
  const person = days.staff.find(one => one.emp_id === emp_id)
  if (!person) throw new Refusal('This employee no longer exists')
  const [[profile], [org], saved, payFor] = await Promise.all([
    db.query<Request>('SELECT pan_no, uan_no, bank_name, bank_acc FROM emp_profile WHERE emp_id = ? AND del_flag = 0', emp_id),
    db.query<Payslip['org']>('SELECT org_name, org_addr, org_city, org_pin FROM org_mas WHERE del_flag = 0 LIMIT 1'),
    wagesFor(db, ym),
    payOf(db, ym),
  ])
  const paid = together(saved.filter(row => row.emp_id === emp_id))[0]
  const { gross = 0, pf = 0, esi = 0, rfd = 0, lwf = 0, pt = 0, net = 0 } = paid ?? {}
  const total_ded = toPaise(gross - net)
  const deductions = [
    { label: 'Provident Fund', amt: pf },
    { label: 'ESI', amt: esi },
    { label: 'Professional Tax', amt: pt },
    { label: 'Labour Welfare Fund', amt: lwf },
    { label: 'Advance recovery', amt: rfd },
    { label: 'Other deductions', amt: toPaise(total_ded - pf - esi - pt - lwf - rfd) },
  ].filter(({ amt }) => amt !== 0)
  const month_days = Number(monthEnd(`${ym}-01`).slice(8))
  const on = days.daysOf(person)
  // Where nobody is marked, nobody was absent: wages are entered by hand, and a slip names no days without pay that nobody has taken off.
  const isMarked = daysIn(ym).some(day => on(day)?.entry ?? on(day)?.leaveOn)
  const { payable_days, lop_days, L, ot_min } = isMarked ? monthFor(days, ym)(person) : { payable_days: month_days, lop_days: 0, L: 0, ot_min: 0 }
  const { emp_name, emp_code, desig_name, dept_name, doj } = person
  return {
    available: paid !== undefined,
    month_label: monthLabel(ym),
    emp: { emp_name, emp_code, desig_name, dept_name, doj, pan_no: '', uan_no: '', bank_name: '', bank_acc: '', ...profile },
    org: org!,
    earnings: earningLines(gross, payFor(emp_id).structure),
    deductions,
    attendance: { month_days, payable_days, lop_days, leave: L, ot_hours: Math.round(ot_min / 6) / 10 },
    gross,
    total_ded,
    net,
    paid: paid?.paid ?? 0,
    balance: toPaise(net - (paid?.paid ?? 0)),
  }
}

/** The wages of a month as attendance has them; who has his already is left out. */
export async function salarySheet(db: Database, ym: string) {
  const [from, date] = [`${ym}-01`, monthEnd(`${ym}-01`)]
  const [staff, attendedBy, payFor, recoveriesOf, settings, paid, under] = await Promise.all([
    staffOf(db),
    attendedBetween(db, from, date),
    payOf(db, ym),
    recoveries(db),
    hrSettings(db),
    wagesFor(db, ym),
    wages(db, 'h.pay_date = ?', date),
  ])
  const isPaid = new Set([...paid, ...under].map(({ emp_id }) => emp_id))
  const rates = ratesOf(settings)
  const due = staff.filter(({ emp_id, doj }) => !isPaid.has(emp_id) && !(doj && doj > date))
  const hasWage = ({ emp_id }: { emp_id: number }) => Number(payFor(emp_id).earner.wage_rate) > 0
  const rows = due.filter(hasWage).flatMap(person => {
    const { emp_id, emp_name } = person
    const { earner, structure } = payFor(emp_id)
    const { gross } = earnedIn(earner, from, date, attendedBy(emp_id, earner.wage_type === 'monthly'))
    if (gross === 0 && !isWorking(person)) return []
    return [{ emp_id, emp_name, date, ...salaryOf(gross, { structure, rates, advances: recoveriesOf(emp_id) }) }]
  })
  const other_ded = rows.flatMap(({ emp_id, emp_name }) => {
    const amount = Number(payFor(emp_id).structure?.other_ded) || 0
    return amount > 0 ? [{ emp_name, amount }] : []
  })
  const no_wage = due.flatMap(person => (isWorking(person) && !hasWage(person) ? [person.emp_name] : []))
  return { rows, left_out: isPaid.size, other_ded, no_wage }
}

const PF_DUE = 15
const PT_DUE = 20

async function compliance(db: Database, ym: string) {
  const [staff, settings, payFor, saved, profiles] = await Promise.all([
    staffOf(db),
    hrSettings(db),
    payOf(db, ym),
    wagesFor(db, ym).then(together),
    db.query<Request>('SELECT emp_id, pan_no, aadhaar_no, uan_no, esi_no, bank_acc FROM emp_profile WHERE del_flag = 0'),
  ])
  const rates = ratesOf(settings)
  const nameOf = new Map(staff.map(({ emp_id, emp_name }) => [emp_id, emp_name]))
  const profileOf = new Map(profiles.map(profile => [profile.emp_id, profile]))
  const rows = saved
    .flatMap(({ emp_id, gross, pf, esi, pt, lwf }) => (nameOf.has(emp_id) ? [{ emp_id, emp_name: nameOf.get(emp_id)!, gross, pf, esi, pt, lwf }] : []))
    .sort((one, other) => one.emp_name.localeCompare(other.emp_name))
  const sum = (amount: (row: (typeof rows)[number]) => number) => toPaise(rows.reduce((all, row) => all + amount(row), 0))
  const count = (name: 'pf' | 'esi' | 'pt') => rows.filter(row => row[name] > 0).length
  const next = addMonths(`${ym}-01`, 1).slice(0, 8)

  const missing = staff.filter(isWorking).flatMap(({ emp_id, emp_name, emp_code }) => {
    const { structure, monthly } = payFor(emp_id)
    const needed = [
      ['pan_no', 'PAN', true],
      ['aadhaar_no', 'Aadhaar', true],
      ['uan_no', 'UAN', Number(structure?.pf_applicable) === 1],
      ['esi_no', 'ESI no.', Number(structure?.esi_applicable) === 1 && monthly <= rates.esi_gross_ceiling],
      ['bank_acc', 'Bank account', true],
    ] as const
    const gaps = needed.flatMap(([field, name, isNeeded]) => (isNeeded && !profileOf.get(emp_id)?.[field] ? [name] : []))
    return gaps.length > 0 ? [{ emp_id, emp_name, emp_code, gaps }] : []
  })
  // Days without pay make nobody's wage too low.
  const below_min = rows
    .map(({ emp_id, emp_name, gross }) => ({ emp_name, gross: Math.max(payFor(emp_id).monthly, gross), min_wage: rates.min_wage_monthly }))
    .filter(({ gross, min_wage }) => min_wage > 0 && gross < min_wage)

  return {
    totals: {
      pf: sum(({ pf }) => pf),
      esi: sum(({ esi }) => esi),
      pt: sum(({ pt }) => pt),
      lwf: sum(({ lwf }) => lwf),
      pf_emps: count('pf'),
      esi_emps: count('esi'),
      pt_emps: count('pt'),
    },
    employer: { pf: sum(({ pf }) => pf), esi: sum(({ esi, gross }) => (esi > 0 ? toPaise((gross * ESI_EMPLOYER) / 100) : 0)) },
    due: { pf: `${next}${PF_DUE}`, esi: `${next}${PF_DUE}`, pt: `${next}${PT_DUE}` },
    rows,
    missing,
    below_min,
    settings: rates,
  }
}

/** What the books have of two months' wages, by their dates. */
export async function wagesOfMonth(db: Database, ym: string) {
  const rows = await wages(db, 'h.pay_date BETWEEN ? AND ?', `${ym}-01`, monthEnd(`${ym}-01`))
  const sum = (amount: (row: Wage) => number) => toPaise(rows.reduce((all, row) => all + amount(row), 0))
  return { ym, gross: sum(({ gross }) => gross), net: sum(({ net }) => net), balance: sum(({ net, paid }) => net - paid) }
}
/** What is still owed to somebody as salary: wages, what a journal has added, and what was owed when the books began. */
export const unpaidOf = async (db: Database, emp_id: number) => toPaise((await unpaidWages(db, emp_id)).reduce((sum, { open }) => sum + Number(open), 0))

export const hrPay: Subsystem = {
  tables: {},
  answers: harlo({
    harloPayslip: async ({ emp_id, ym }, { db, who }) => done(await payslip(db, ownOr(who, Number(emp_id) || 0), monthIn(ym))),
    /** One's own; for HR those of an employee, or everybody's of a month. */
    async harloMyPayslips({ emp_id, ym }, { db, who }) {
      const isAll = isMonth(ym) && !Number(emp_id) && holds(who.role, 'hr')
      const rows = isAll ? await wagesFor(db, ym) : await wages(db, 'h.emp_id = ?', ownOr(who, Number(emp_id) || who.me))
      const names = isAll ? new Map((await staffOf(db)).map(one => [one.emp_id, one.emp_name])) : undefined
      return done(
        [...groupsOf(rows, row => row.ym)]
          .sort(([one], [other]) => (one < other ? 1 : -1))
          .flatMap(([month, own]) =>
            together(own).map(({ emp_id, gross, net, paid }) => ({
              emp_id,
              emp_name: names?.get(emp_id) ?? '',
              ym: month,
              label: monthLabel(month),
              gross,
              net,
              balance: toPaise(net - paid),
            })),
          )
          .sort((one, other) => one.emp_name.localeCompare(other.emp_name)),
      )
    },
    harloSalarySheet: async ({ ym }, { db }) => done(await salarySheet(db, monthIn(ym))),
    harloCompliance: async ({ ym }, { db }) => done(await compliance(db, monthIn(ym))),
  }),
}
