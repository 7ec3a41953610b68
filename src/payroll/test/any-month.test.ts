// Random months of a small firm. Days are marked late, leave is cancelled, holidays and raises are entered late, somebody leaves; wages are entered by hand or
// fill themselves in, and are corrected and paid.
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { chances } from '../../../practice-cloud/test/chances.ts'
import { itIs, openStaff } from '../../../practice-cloud/test/staff.ts'
import { saveAdvance } from '../../books/advances.ts'
import { rebook } from '../../books/balances.ts'
import { heads } from '../../books/heads.ts'
import type { SalarySheet } from '../../hr/operations.ts'
import type { Page } from '../../shell/windows.ts'
import { addDays, addMonths, type Day, eachDay, monthEnd, monthStart, nearest, weekday } from '../../toolkit/rules/calendar.ts'
import { roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import { wagesOfDay } from '../host/save-wages.ts'
import { hintOf } from '../rules/hint.ts'
import { monthBefore } from '../rules/schedule.ts'
import type { WageHint } from '../rules/suggested.ts'
import { fromStored, netOf, type StoredWages, type WageRow } from '../rules/wages.ts'

const rates = { monthly: 20_000, daily: 700, hourly: 90 }
/** What is kept back of a month's wage: PF up to 15,000 of basic pay, professional tax from 25,000 on, and ESI of a wage that was once within 21,000. */
const limits = { pf: (basic: number) => 0.12 * Math.min(basic, 15_000), other_pf: (gross: number) => (gross < 25_000 ? 0 : 200), esi: 21_000 }
/** What the user knows about an employee. */
interface Person {
  emp_id: number
  wage_type: keyof typeof rates
  /** The part of his wage that is basic pay; undefined when nothing is kept back of it. */
  basic: number | undefined
  /** His first and last day here. */
  from: Day
  to: Day
  raises: { from: Day; rate: number }[]
  /** The part of each day that he has worked. */
  worked: Map<Day, number>
  leaves: { id: number; from: Day; to: Day; half: number }[]
  advances: number
  /** What was added to his wages or taken off by hand. */
  extra: number
  /** By how much days are worth less since they were paid, such as after a cancelled leave. */
  lost: number
}
const monthAfter = (ym: string) => addMonths(`${ym}-01`, 1).slice(0, 7)
const someRupees = 5 // that rounding may cost

test.each([
  [3, '2026-11-01'],
  [5, '2026-11-01'],
  [7, '2026-11-01'],
  [6, '2027-03-01'],
])('everybody is paid once for each of his days, whatever is entered late, and keeps the leave that he has not taken (%i, from %s)', async (seed, first) => {
  const months = [0, 1, 2].map(after => addMonths(first, after).slice(0, 7)) as [string, string, string]
  const last = monthEnd(`${months[2]}-01`)
  const { db, ask, must, hire, paidLeave, openSaves } = await openStaff()
  const { whole, once, of } = chances(seed * 7919)
  for (const table of ['harlo_attendance', 'harlo_leave']) await db.remove(table, {})
  const save = wagesOfDay(openSaves())
  let now: Day = first
  itIs(now)
  await db.insert('fy_mas', { fy: '2027-28', from_dt: '2027-04-01', to_dt: '2028-03-31', active: 0 })
  /** Opens the financial year of a day, and locks the other ones. */
  async function openYear(day: Day) {
    await db.update('fy_mas', {}, { active: 0 })
    await db.update('fy_mas', { from_dt: day < '2027-04-01' ? '2026-04-01' : '2027-04-01' }, { active: 1 })
  }
  /** What happened, for the messages of this test. */
  const story: string[] = []
  const about = ({ emp_id, wage_type }: Person) =>
    `${now}, No. ${emp_id}, ${wage_type}, ${way}: ${story.filter(line => !line.includes('No. ') || line.includes(`No. ${emp_id} `)).join('; ')}`

  const way = of(['by sheet', 'by hand', 'filled in', 'filled in', 'filled in, the rest by sheet'])
  const [isFilled, hasSheet] = [way.startsWith('filled'), way !== 'filled in']
  const schedule = () => ({
    enabled: isFilled,
    frequency: of(['daily', 'weekly', 'monthly']),
    week_day: whole(0, 6),
    month_day: of([1, 5, 31]),
    start_date: first,
  })
  /** Somebody without a wage in HR: his monthly wage is typed once, and then repeats itself. */
  const typed = { emp_id: await hire('Typed', {}), gross: 12_000, payday: of([1, 5, 31]) }
  const own = { emp_id: typed.emp_id, mode: isFilled ? 'monthly' : 'off', week_day: 1, month_day: typed.payday, start_date: first }
  await must('payrollAutoSettingsSave', { ...schedule(), employees: [own] })
  const people: Person[] = []
  for (const [wage_type, rate, basic] of [
    ['monthly', rates.monthly, undefined],
    ['monthly', 30_000, 0.6],
    ['daily', rates.daily, undefined],
    ['daily', 800, 1], // with his next raise he earns more than ESI covers
    ['hourly', rates.hourly, undefined],
  ] as const) {
    const doj = of(['2026-06-01', '2026-06-01', `${months[0]}-16`])
    const structure = basic && (wage_type === 'monthly' ? { basic: rate * basic, hra: rate * (1 - basic) } : {})
    const emp_id = await hire(`No. ${people.length}`, { wage_type, wage_rate: rate, doj }, structure || undefined)
    const none = { raises: [{ from: '', rate }], worked: new Map(), leaves: [], advances: 0, extra: 0, lost: 0 }
    people.push({ emp_id, wage_type, basic, from: nearest(doj, first, ''), to: last, ...none })
  }

  // ---- what the days are worth

  const holidays = new Set<Day>()
  const isFree = (day: Day) => weekday(day) === 0 || holidays.has(day)
  /** Returns the parts of a day that somebody has worked, and was on leave. */
  function partsOf({ worked, leaves }: Person, day: Day) {
    const [leave, other] = isFree(day) ? [] : leaves.filter(({ from, to }) => from <= day && day <= to)
    const most = leave?.half && !other ? 0.5 : 1
    const came = Math.min(worked.get(day) ?? 0, most)
    return { came, away: leave ? Math.min(most, 1 - came) : 0 }
  }
  const paidPart = (person: Person, day: Day) => sumOf(Object.values(partsOf(person, day)))
  /** Returns what somebody's days until `end` are worth. A month's free days are paid to whoever has worked in it. */
  function worth(person: Person, end: Day) {
    const { wage_type, from, to, raises } = person
    const days = eachDay(from, nearest(to, '', end))
    const months = new Set(eachDay(from, to).flatMap(day => (paidPart(person, day) > 0 ? day.slice(0, 7) : [])))
    const parts = days.map(day => {
      const { rate } = raises.findLast(raise => raise.from <= day)!
      if (wage_type !== 'monthly') return paidPart(person, day) * rate * (wage_type === 'hourly' ? 8 : 1)
      return months.has(day.slice(0, 7)) ? ((isFree(day) ? 1 : paidPart(person, day)) * rate) / Number(monthEnd(day).slice(8)) : 0
    })
    return sumOf(parts)
  }

  // ---- wages

  const wagesOf = ({ emp_id }: Pick<Person, 'emp_id'>) =>
    db.query<StoredWages & { pay_date: Day; pays_for: string; gross_before: number; filled: string }>(
      'SELECT * FROM payroll WHERE emp_id = ? AND gross_salary > 0 ORDER BY pay_date',
      emp_id,
    )
  const paidTo = async (person: Person) => sumOf((await wagesOf(person)).map(({ gross_salary }) => gross_salary)) - person.extra
  const latest = async () =>
    (await db.query<{ day: Day | null }>('SELECT MAX(pay_date) AS day FROM payroll WHERE gross_salary > 0 AND emp_id >= ?', people[0]!.emp_id))[0]!.day
  const enter = async (date: Day, rows: WageRow[]) => {
    await openYear(date)
    expect(await save({ date, rows: rows.map(row => ({ ...row, net: netOf(row), emp_name: '' })) }, { tell: () => {} } as unknown as Page)).toEqual({
      success: true,
    })
    await openYear(now)
  }
  const fills = () => must('runPayrollAutoFill_desk', { today: now })
  async function entersSheet() {
    const date = addDays(monthStart(now), -1)
    const { rows } = (await must('harloSalarySheet_desk', { ym: date.slice(0, 7) })).data as SalarySheet
    if (rows.length > 0)
      await enter(
        date,
        rows.map(({ pt: pf2, emp_id, gross, pf, esi, rfd, lwf, net }) => ({ emp_id, gross, pf, esi, rfd, lwf, pf2, net })),
      )
    if (!isFilled) open = monthStart(now)
    story.push(...rows.map(({ emp_id, gross }) => `${now}: sheet of No. ${emp_id} ${gross}`))
    for (const person of people) expect(await paidTo(person), about(person)).toBeGreaterThan(worth(person, date) - someRupees)
  }
  async function entersWeek() {
    const rows = []
    for (const person of people) {
      const gross = person.wage_type === 'monthly' ? 0 : roundMoney(worth(person, now) - (await paidTo(person)))
      if (gross > 0) rows.push({ emp_id: person.emp_id, gross, pf: 0, esi: 0, rfd: 0, lwf: 0, pf2: 0, net: gross })
    }
    if (rows.length > 0) await enter(now, rows)
  }

  const bonuses: Day[] = []
  const wageOf = (gross: number) => ({ emp_id: typed.emp_id, gross, pf: 0, esi: 0, rfd: 0, lwf: 0, pf2: 0, net: gross })
  await enter(addDays(first, -1), [wageOf(typed.gross)])

  // ---- what happens

  /** Whoever has got a whole month by hand isn't paid for what is entered about it later. */
  let open: Day = first
  const recent = (most: number) => nearest(addDays(now, -whole(0, most)), open, '')
  const someone = () => of(people.filter(({ from, to }) => from <= now && now <= to))
  const steps = [
    async function marksLate() {
      const [person, date, status] = [someone(), recent(9), of(['P', 'P', 'HD', 'A'])]
      if (!person || date < person.from || date > now || (isFree(date) && status === 'A')) return
      await must('harloAttendanceMark_desk', { emp_id: person.emp_id, date, status })
      person.worked.set(date, { P: 1, HD: 0.5, A: 0 }[status]!)
      return `No. ${person.emp_id} ${status} ${date}`
    },
    async function takesLeave() {
      const [person, from, half] = [someone(), addDays(recent(9), whole(0, 6)), whole(0, 2)]
      const to = half ? from : addDays(from, whole(0, 2))
      if (!person || from < person.from || to > last) return
      const leave = { emp_id: person.emp_id, lt_id: paidLeave, from_date: from, to_date: to, half_day: half, reason: now, approve_now: 1 }
      if (!(await ask('harloLeaveApply_desk', leave)).success) return // such as when nothing is left
      const [row] = await db.query<{ id: number }>('SELECT MAX(id) AS id FROM harlo_leave')
      person.leaves.push({ id: row!.id, from, to, half })
      return `No. ${person.emp_id} ${from} to ${to}, half ${half}`
    },
    async function cancelsLeave() {
      const person = someone()
      const leave = of(person?.leaves.filter(({ from }) => from >= open) ?? [])
      if (!leave) return
      await must('harloLeaveCancel_desk', { id: leave.id })
      person!.leaves = person!.leaves.filter(one => one !== leave)
      return `No. ${person!.emp_id} ${leave.from}`
    },
    async function entersHoliday() {
      const hol_date = addDays(recent(5), whole(0, 8))
      if (isFree(hol_date) || holidays.size > 4) return
      await must('harloSave_desk', { entity: 'holiday', row: { hol_date, hol_name: hol_date, hol_type: 'festival', branch_id: 0 } })
      holidays.add(hol_date)
      return hol_date
    },
    async function raises() {
      const [person, from] = [someone(), nearest(once(0.5) ? monthStart(now) : addDays(recent(20), whole(0, 15)), open, '')]
      if (!person || person.raises.length > 2 || from === '2027-04-01') return // then ESI depends on which wages were paid before
      const rate = person.raises.at(-1)!.rate + 10 * whole(5, 15)
      await must('harloProfileSave_desk', { emp_id: person.emp_id, profile: { wage_rate: rate, wage_from: from } })
      person.raises = [...person.raises.filter(raise => raise.from < from), { from, rate }]
      return `No. ${person.emp_id} to ${rate} from ${from}`
    },
    async function resigns() {
      const [person, lwd] = [someone(), nearest(addDays(now, whole(-2, 12)), open, last)]
      if (!person || people.some(({ to }) => to < last)) return
      await must('harloExitSave_desk', { emp_id: person.emp_id, status: '1', resign_date: now, lwd })
      person.to = lwd
      return `No. ${person.emp_id} ${lwd}`
    },
    async function getsAdvance() {
      const [person, amount] = [someone(), 100 * whole(5, 50)]
      if (!person) return
      const advance = { adv_date: now, per_sub_id: heads.employeeAdvance, cus_id: person.emp_id, in_cash: amount, in_bank: 0 }
      const adv_pay_id = await rebook(db, 'employeeAdvance', null, () => saveAdvance(db, null, advance))
      await db.insert('harlo_adv_req', { emp_id: person.emp_id, amount, recover_months: whole(1, 3), status: 3, adv_pay_id })
      person.advances += amount
      return `No. ${person.emp_id} ${amount}`
    },
    async function correctsWage() {
      const person = of(people.filter(({ basic }) => !basic))
      const wage = (await wagesOf(person)).at(-1)
      const more = 10 * whole(-20, 90)
      if (!wage || wage.net_wages + more <= 0 || (!wage.filled && (person.wage_type !== 'monthly' || more < 0))) return
      const row = fromStored(wage)
      await enter(wage.pay_date, [{ ...row, gross: row.gross + more }])
      person.extra += more
      return `No. ${person.emp_id} of ${wage.pay_date} by ${more}`
    },
    async function keepsBack() {
      const date = await latest()
      if (!date) return
      const hints = (await must('payrollWageGross', { date })).data as WageHint[]
      const stored = ((await must('getPayrollByDate', { date })).data as StoredWages[]).map(fromStored)
      const rows = stored.flatMap(row => {
        const hint = hints.find(({ emp_id }) => emp_id === row.emp_id)
        const { pt: pf2 = 0, ...kept } = hint?.kept ?? {}
        return row.gross > 0 && row.rfd === 0 && 'rfd' in kept && !hintOf(hint, row) ? [{ ...row, ...kept, pf2 }] : []
      })
      if (rows.length > 0) await enter(date, rows)
      return date
    },
    async function paysWages() {
      const payroll_date = await latest()
      if (!payroll_date) return
      for (const { emp_id, pending } of (await must('getPayrollPaymentList', { date: payroll_date })).data)
        if (pending > 0)
          await must('savePayrollPayment', { emp_id, payroll_date, entry_date: now, in_cash: once(0.5) ? pending : roundMoney(pending / 2), in_bank: 0 })
      return payroll_date
    },
    async function entersBonus() {
      if (bonuses.length > 4) return
      if (isFilled) await fills() // Home has it done before anybody can type
      if ((await wagesOf(typed)).some(({ pay_date }) => pay_date === now)) return
      await enter(now, [wageOf(100 * whole(5, 50))])
      bonuses.push(now)
      return now
    },
    async function changesSchedule() {
      if (!isFilled || once(0.7)) return
      const next = schedule()
      await must('payrollAutoSettingsSave', next)
      return `${next.frequency} ${next.week_day}/${next.month_day}`
    },
  ]

  for (; now <= last; now = addDays(now, 1)) {
    itIs(now, '19:00')
    await openYear(now)
    const came = people.filter(
      ({ from, to, worked, leaves }) => from <= now && now <= to && !worked.has(now) && !leaves.some(one => one.from <= now && now <= one.to) && once(0.9),
    )
    if (!isFree(now)) {
      await must('harloAttendanceBulk_desk', { date: now, emp_ids: came.map(({ emp_id }) => emp_id), status: 'P' })
      for (const { worked } of came) worked.set(now, 1)
    }
    for (const step of [of(steps), of(steps), of(steps)]) {
      const paidUntil = (await latest()) ?? ''
      const before = people.map(person => worth(person, paidUntil))
      const did = await step()
      if (did) story.push(`${now}: ${step.name} ${did}`)
      for (const [at, person] of people.entries()) person.lost += Math.max(before[at]! - worth(person, paidUntil), 0)
    }
    if (isFilled && once(0.4)) await fills()
    if (way === 'by hand' && weekday(now) === 6) await entersWeek()
    if (hasSheet && now.endsWith('-08') && now > months[1]) {
      if (isFilled) await fills()
      await entersSheet()
    }
    for (const person of people) expect(await paidTo(person), about(person)).toBeLessThan(worth(person, now) + person.lost + someRupees)
  }
  now = monthEnd(addMonths(first, 3))
  itIs(now)
  await openYear(now)
  if (isFilled) await fills()
  if (hasSheet) await entersSheet()

  for (const person of people) {
    const where = about(person)
    const [paid, due] = [await paidTo(person), worth(person, last)]
    expect(paid, where).toBeGreaterThan(due - someRupees)
    expect(paid, where).toBeLessThan(due + person.lost + someRupees)
    if (person.basic && way !== 'by hand') {
      const wages = await wagesOf(person)
      const inMonth = (ym: string) =>
        sumOf(
          wages.map(({ pays_for, gross_salary, gross_before }) =>
            pays_for === ym ? gross_salary - gross_before : pays_for === monthAfter(ym) ? gross_before : 0,
          ),
        )
      const paidIn = months.map(inMonth)
      const aMonth = person.wage_type === 'monthly' ? 1 : 26
      /** True when ESI covers him: a wage that held in this half-year, until the month's end, was within the limit. */
      const isCovered = (ym: string) =>
        person.raises.some(({ from, rate }, at) => {
          const until = person.raises[at + 1]?.from ?? '9999'
          return rate * aMonth <= limits.esi && from <= monthEnd(`${ym}-01`) && until > (ym < '2027-04' ? '2026-10-01' : '2027-04-01')
        })
      expect(sumOf(wages.map(({ pf }) => pf)), `PF of ${paidIn}: ${where}`).toBeCloseTo(sumOf(paidIn.map(gross => limits.pf(gross * person.basic!))), 0)
      expect(sumOf(wages.map(({ other_pf }) => other_pf)), `PT of ${paidIn}: ${where}`).toBe(sumOf(paidIn.map(limits.other_pf)))
      const insured = sumOf(paidIn.filter((_gross, at) => isCovered(months[at]!)))
      expect(sumOf(wages.map(({ esi }) => esi)), `ESI of ${paidIn}: ${where}`).toBeCloseTo(0.0075 * insured, 0)
    }
    const { used } = (await must('harloLeaveBalance_desk', { emp_id: person.emp_id })).data.find(({ lt_id }: { lt_id: number }) => lt_id === paidLeave)
    expect(used, where).toBe(sumOf(eachDay('2027-01-01', last).map(day => partsOf(person, day).away)))
    const [{ left }] = (await db.query('SELECT COALESCE(SUM(rem_adv_amt), 0) AS "left" FROM adv_pay WHERE cus_id = ? AND del_flag = 0', person.emp_id)) as [
      { left: number },
    ]
    expect(roundMoney(left + sumOf((await wagesOf(person)).map(({ rfd }) => rfd))), where).toBe(person.advances)
  }
  const repeated = (await wagesOf(typed)).filter(({ pay_date }) => !bonuses.includes(pay_date))
  expect(repeated.map(({ pays_for, gross_salary }) => [pays_for, gross_salary])).toEqual(
    [monthBefore(first), ...(isFilled ? [...months, ...(typed.payday === 31 ? [monthAfter(months[2])] : [])] : [])].map(ym => [ym, typed.gross]),
  )
  expect(await disagreements(db)).toEqual([])
})
