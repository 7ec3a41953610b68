// Pay slips, the salary sheet, and what is owed for PF, ESI and taxes. All of it follows from the wages in the books, by the month for which they are paid.
import type { Database } from '../books/database.ts'
import { lockOn } from '../books/years.ts'
import type { EnteredWage, SalarySheet, SheetRow } from '../hr/operations.ts'
import { isWorking } from '../hr/rules/boot.ts'
import { isMonth } from '../hr/rules/days.ts'
import type { Payslip } from '../hr/rules/papers.ts'
import { holds } from '../hr/rules/roles.ts'
import { asOne, ESI_EMPLOYER, earningLines, isInsuredIn, keptBack, ratesOf } from '../hr/rules/salary.ts'
import { monthLabel } from '../hr/rules/words.ts'
import { paysDays } from '../payroll/rules/paid-days.ts'
import { monthBefore } from '../payroll/rules/schedule.ts'
import { addMonths, type Day, monthEnd, today } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { roundMoney, sumOf } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { comparableCell } from '../toolkit/rules/sheet-import.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { unaskedAdvances } from './hr-claims.ts'
import { daysBetween, daysIn, monthFor } from './hr-days.ts'
import { allowedEmployee, hrSettings, staffOf } from './hr-people.ts'
import { hrAnswers } from './hr-who.ts'
import { lowestWage, payBetween, payOf, savedWages, type Wage, wagesFor } from './pay-due.ts'

const sums = ['gross', 'pf', 'esi', 'rfd', 'lwf', 'pt', 'net', 'paid'] as const
/** Adds up wages: one row for each employee. */
const together = (rows: readonly Wage[]) =>
  [...groupsOf(rows, ({ emp_id }) => emp_id)].map(([emp_id, own]) => ({
    emp_id,
    ...(Object.fromEntries(sums.map(name => [name, roundMoney(own.reduce((sum, row) => sum + row[name], 0))])) as Record<(typeof sums)[number], number>),
  }))

/** Overtime in hours, as on slip and sheet. */
const overtimeIn = ({ ot_min }: { ot_min: number }) => Math.round(ot_min / 6) / 10

const monthIn = (sent: unknown) => {
  if (!isMonth(sent)) throw new Refusal('Which month?')
  return sent
}

async function payslip(db: Database, emp_id: number, ym: string): Promise<Payslip> {
  const days = await daysBetween(db, `${ym}-01`, monthEnd(`${ym}-01`), { employee: emp_id })
  const person = days.staff.find(one => one.emp_id === emp_id)
  if (!person) throw new Refusal('This employee no longer exists')
  const [[profile], [org], saved, payFor] = await Promise.all([
    db.query<Request>('SELECT pan_no, uan_no, bank_name, bank_acc FROM emp_profile WHERE emp_id = ? AND del_flag = 0', emp_id),
    db.query<Payslip['org']>('SELECT org_name, org_addr, org_city, org_pin FROM org_mas WHERE del_flag = 0 LIMIT 1'),
    wagesFor(db, ym),
    payOf(db),
  ])
  const paid = together(saved.filter(row => row.emp_id === emp_id))[0]
  const { gross = 0, pf = 0, esi = 0, rfd = 0, lwf = 0, pt = 0, net = 0 } = paid ?? {}
  const total_ded = roundMoney(gross - net)
  const deductions = [
    { label: 'Provident Fund', amt: pf },
    { label: 'ESI', amt: esi },
    { label: 'Professional Tax', amt: pt },
    { label: 'Labour Welfare Fund', amt: lwf },
    { label: 'Advance recovery', amt: rfd },
    { label: 'Other deductions', amt: roundMoney(total_ded - pf - esi - pt - lwf - rfd) },
  ].filter(({ amt }) => amt !== 0)
  const month_days = Number(monthEnd(`${ym}-01`).slice(8))
  const on = days.daysOf(person)
  // In a month without any mark nobody was absent: such wages are entered by hand, and the slip names no days without pay.
  const isMarked = daysIn(ym).some(day => on(day)?.entry ?? on(day)?.leaveOn)
  const { payable_days, lop_days, L, ot_min } = isMarked ? monthFor(days, ym)(person) : { payable_days: month_days, lop_days: 0, L: 0, ot_min: 0 }
  const { emp_name, emp_code, desig_name, dept_name, doj } = person
  return {
    available: paid !== undefined,
    month_label: monthLabel(ym),
    emp: { emp_name, emp_code, desig_name, dept_name, doj, pan_no: '', uan_no: '', bank_name: '', bank_acc: '', ...profile },
    org: org ?? { org_name: '', org_addr: '', org_city: '', org_pin: '' }, // wages may be entered before the organisation is
    earnings: earningLines(gross, payFor(emp_id, ym).structure),
    deductions,
    attendance: { month_days, payable_days, lop_days, leave: L, ot_hours: overtimeIn({ ot_min }) },
    gross,
    total_ded,
    net,
    paid: paid?.paid ?? 0,
    balance: roundMoney(net - (paid?.paid ?? 0)),
  }
}

/** Why wages of a day can't be entered now; empty when they can. */
const lockedOn = (db: Database, day: Day) => lockOn(db, day).catch(() => 'Its financial year is not set up yet')

const entered = (emp_name: string, entries: readonly Wage[], amount = ({ gross }: Wage) => gross): EnteredWage => ({
  emp_name,
  day: entries[0]!.pay_date,
  gross: sumOf(entries.map(amount)),
})

/**
 * Returns the salary sheet of a month, such as "2026-12". `rows`: the wages that are still to be entered, worked out from attendance. The other lists have
 * employees without a row, and wages that somebody should check.
 */
export async function salarySheet(db: Database, ym: string): Promise<SalarySheet> {
  const [from, date, before] = [`${ym}-01`, monthEnd(`${ym}-01`), monthBefore(`${ym}-01`)]
  // The deductions of the month before can be understood only with its attendance.
  const [{ staff, lastDay, days, ...pay }, locked, given] = await Promise.all([payBetween(db, `${before}-01`, date), lockedOn(db, date), unaskedAdvances(db)])
  const rows: SheetRow[] = []
  const [paid, beside, taken_off, within, day_taken] = [[], [], [], [], []] as [EnteredWage[], EnteredWage[], EnteredWage[], EnteredWage[], EnteredWage[]]
  const no_wage: string[] = []
  let open_days = 0
  for (const person of from > today(new Date()) ? [] : staff) {
    const { emp_id, emp_name, doj } = person
    const last = lastDay(person)
    if (doj > date || (last !== undefined && last < from)) continue
    const his = pay.paidDaysOf(emp_id)
    const saved = his.wages.filter(row => row.ym === ym || row.pay_date === date)
    const own = saved.find(({ pay_date }) => pay_date === date)
    if (!own && !(pay.payFor(emp_id, ym).earner.wage_rate > 0)) {
      if (saved.length === 0) no_wage.push(emp_name)
      continue
    }
    const { earner, gross_before: _before, earned, ...left } = pay.due(emp_id, { from, to: date })
    const isMonthly = earner.wage_type === 'monthly'
    const others = saved.filter(entry => entry !== own)
    const isWage = own?.ym === ym && isMonthly && !his.isSettlement(own, ym) && !his.isPaid(ym, date)
    // Wages that were saved just as the page suggests them lack PF and the like. They are on the sheet again, with these, and the import replaces them.
    const again =
      isWage && own.paid === 0 && keptBack(own) === 0 ? pay.salaryFromGross(emp_id, ym, own, others, { most: earned.gross || undefined }) : undefined
    const isDue = left.gross > 0 && (!own || own.ym === ym)
    if (isDue) rows.push({ emp_id, emp_name, date, ...(own ? asOne(own, left) : left) })
    else if (again && keptBack(again) > 0) rows.push({ emp_id, emp_name, date, ...again })
    else if (left.gross > 0) {
      day_taken.push({ emp_name, day: date, gross: left.gross })
      continue
    } else if (saved.length > 0) {
      const { paid: sum } = his.paidFor(ym)
      const isLess = isMonthly && sum > 0 && earned.gross - sum >= 1
      paid.push({ ...entered(emp_name, saved), ...(isLess && { earned: earned.gross }) })
      continue
    } else if (last === undefined) rows.push({ emp_id, emp_name, date, ...left })
    if (isDue && isMonthly) open_days = Math.max(open_days, earned.unfinishedDays)
    const isPart = (entry: Wage) => (!isMonthly || paysDays(entry)) && !his.isSettlement(entry, ym)
    /** Wages that were entered this month for the month before, which was paid already. Nobody knows whether they are a bonus or half of this month's wages. */
    const isSecond = ({ ym: month, pay_date }: Wage & { ym: string }) => {
      if (!isMonthly || month !== before || pay_date < from) return false
      const earlier = his.paidFor(before).entries.filter(entry => entry.pay_date < pay_date)
      return 2 * sumOf(earlier.map(({ gross }) => gross)) >= pay.payFor(emp_id, before).monthly
    }
    const [parts, besides] = [saved.filter(isPart), [...his.wages.filter(isSecond), ...others.filter(entry => !isPart(entry))]]
    if (parts.length > 0) taken_off.push(entered(emp_name, parts, ({ gross, gross_extra }) => gross - gross_extra))
    if (besides.length > 0) beside.push(entered(emp_name, besides))
    if (isDue && own && !isPart(own)) within.push(entered(emp_name, [own]))
  }
  const structures = rows.map(({ emp_id, emp_name }) => ({ emp_id, emp_name, ...pay.payFor(emp_id, ym) }))
  const monthOf = monthFor(days, ym)
  const names = groupsOf(staff, ({ emp_name }) => comparableCell(emp_name))
  return {
    rows,
    left_out: paid.length,
    paid,
    beside,
    taken_off,
    within,
    day_taken,
    open_days,
    locked,
    no_wage,
    other_ded: structures.flatMap(({ emp_name, structure }) => {
      const amount = Number(structure?.other_ded) || 0
      return amount > 0 ? [{ emp_name, amount }] : []
    }),
    advances: rows.flatMap(({ emp_id, emp_name }) => {
      const amount = sumOf(given.filter(advance => advance.emp_id === emp_id).map(({ rem_adv_amt }) => rem_adv_amt))
      return amount > 0 ? [{ emp_name, amount }] : []
    }),
    overtime: structures.flatMap(({ emp_id, emp_name, structure, earner }) => {
      const rate = Number(structure?.ot_rate_hr) || 0
      if (rate <= 0 || earner.wage_type === 'hourly') return [] // whoever is paid by the hour gets these, too
      const hours = overtimeIn(monthOf(staff.find(person => person.emp_id === emp_id)!))
      return hours > 0 ? [{ emp_name, hours, amount: roundMoney(hours * rate) }] : []
    }),
    begins_later: structures.flatMap(({ emp_name, structure, revisions }) => {
      const [first] = revisions.map(({ eff_from }) => eff_from).sort()
      return !structure && first ? [{ emp_name, from: first }] : []
    }),
    namesakes: [...new Set(rows.flatMap(({ emp_name }) => (names.get(comparableCell(emp_name))!.length > 1 ? [emp_name] : [])))],
  }
}

const PF_DUE = 15
const PT_DUE = 20

async function compliance(db: Database, ym: string) {
  const [staff, settings, payFor, saved, profiles] = await Promise.all([
    staffOf(db),
    hrSettings(db),
    payOf(db),
    wagesFor(db, ym).then(together),
    db.query<Request>('SELECT emp_id, pan_no, aadhaar_no, uan_no, esi_no, bank_acc FROM emp_profile WHERE del_flag = 0'),
  ])
  const rates = ratesOf(settings)
  const nameOf = new Map(staff.map(({ emp_id, emp_name }) => [emp_id, emp_name]))
  const profileOf = new Map(profiles.map(profile => [profile.emp_id, profile]))
  const rows = saved
    .flatMap(({ emp_id, gross, pf, esi, pt, lwf }) => (nameOf.has(emp_id) ? [{ emp_id, emp_name: nameOf.get(emp_id)!, gross, pf, esi, pt, lwf }] : []))
    .sort((one, other) => one.emp_name.localeCompare(other.emp_name))
  const sum = (amount: (row: (typeof rows)[number]) => number) => roundMoney(rows.reduce((all, row) => all + amount(row), 0))
  const count = (name: 'pf' | 'esi' | 'pt') => rows.filter(row => row[name] > 0).length
  const next = addMonths(`${ym}-01`, 1).slice(0, 8)

  const missing = staff.filter(isWorking).flatMap(({ emp_id, emp_name, emp_code }) => {
    const { structure } = payFor(emp_id, ym)
    const needed = [
      ['pan_no', 'PAN', true],
      ['aadhaar_no', 'Aadhaar', true],
      ['uan_no', 'UAN', Number(structure?.pf_applicable) === 1],
      ['esi_no', 'ESI no.', Number(structure?.esi_applicable) === 1 && isInsuredIn(ym, month => lowestWage(payFor(emp_id, month)), rates)],
      ['bank_acc', 'Bank account', true],
    ] as const
    const gaps = needed.flatMap(([field, name, isNeeded]) => (isNeeded && !profileOf.get(emp_id)?.[field] ? [name] : []))
    return gaps.length > 0 ? [{ emp_id, emp_name, emp_code, gaps }] : []
  })
  // A wage isn't below the minimum just because of days without pay.
  const below_min = rows
    .map(({ emp_id, emp_name, gross }) => ({ emp_name, gross: Math.max(payFor(emp_id, ym).monthly, gross), min_wage: rates.min_wage_monthly }))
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
    employer: { pf: sum(({ pf }) => pf), esi: sum(({ esi }) => (rates.esi_rate > 0 ? (esi * ESI_EMPLOYER) / rates.esi_rate : 0)) },
    due: { pf: `${next}${PF_DUE}`, esi: `${next}${PF_DUE}`, pt: `${next}${PT_DUE}` },
    rows,
    missing,
    below_min,
    settings: rates,
  }
}

/** Returns the sums of all wages that are dated in the month `ym`. `balance`: what isn't paid yet. */
export async function wagesOfMonth(db: Database, ym: string) {
  const rows = await savedWages(db, 'h.pay_date BETWEEN ? AND ?', `${ym}-01`, monthEnd(`${ym}-01`))
  const sum = (amount: (row: Wage) => number) => roundMoney(rows.reduce((all, row) => all + amount(row), 0))
  return { ym, gross: sum(({ gross }) => gross), net: sum(({ net }) => net), balance: sum(({ net, paid }) => net - paid) }
}
/** Returns what the company still owes an employee: wages, amounts added by journals and his opening balance, less all payments. Advances aren't taken off. */
export async function unpaidOf(db: Database, emp_id: number) {
  const [sum] = await db.query<{ open: number }>(
    `SELECT COALESCE(SUM(CASE m.entry_stat WHEN 0 THEN m.in_credit ELSE -m.in_credit END), 0) AS open
     FROM payroll h JOIN payroll_pay m ON m.payroll_id = h.id AND m.del_flag = 0 WHERE h.emp_id = ? AND h.del_flag = 0`,
    emp_id,
  )
  return roundMoney(sum!.open)
}

export const hrPay: Subsystem = {
  tables: {},
  answers: hrAnswers({
    harloPayslip: async ({ emp_id, ym }, { db, who }) => done(await payslip(db, allowedEmployee(who, emp_id || 0), monthIn(ym))),
    /** Lists the user's own pay slips. HR also gets another employee's, or everybody's of a month. */
    async harloMyPayslips({ emp_id, ym }, { db, who }) {
      const isAll = isMonth(ym) && !Number(emp_id) && holds(who.role, 'hr')
      const rows = isAll ? await wagesFor(db, ym) : await savedWages(db, 'h.emp_id = ?', allowedEmployee(who, Number(emp_id) || who.me))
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
              balance: roundMoney(net - paid),
            })),
          )
          .sort((one, other) => one.emp_name.localeCompare(other.emp_name)),
      )
    },
    harloSalarySheet: async ({ ym }, { db }) => done(await salarySheet(db, monthIn(ym))),
    harloCompliance: async ({ ym }, { db }) => done(await compliance(db, monthIn(ym))),
  }),
}
