import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { itIs, openStaff } from '../../../practice-cloud/test/staff.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { saveAdvance } from '../../books/advances.ts'
import { rebook } from '../../books/balances.ts'
import { heads } from '../../books/heads.ts'
import type { Page } from '../../shell/windows.ts'
import { addDays, monthStart, today, weekday } from '../../toolkit/rules/calendar.ts'
import { wagesOfDay } from '../host/save-wages.ts'
import { payrollWork } from '../host/work.ts'
import { netOf } from '../rules/wages.ts'

const day = '2026-12-19'
const page = { tell: () => {} } as unknown as Page

async function openWages() {
  const till = await openTill()
  const { db, cloud } = till
  const advance = { adv_date: '2026-12-01', per_sub_id: heads.employeeAdvance, cus_id: 2, in_cash: 800, in_bank: 0 }
  await rebook(db, 'employeeAdvance', null, () => saveAdvance(db, null, advance))
  const unfinished = till.openSaves()
  const wages = wagesOfDay(unfinished)
  const save = async (...rows: [emp_id: number, gross: number, rfd: number][]) => {
    const from = cloud.log.length
    const amounts = (gross: number, rfd: number) => ({ gross, pf: 0, esi: 0, rfd, lwf: 0, pf2: 0 })
    const all = rows.map(([emp_id, gross, rfd]) => ({ emp_id, emp_name: `No. ${emp_id}`, ...amounts(gross, rfd), net: netOf(amounts(gross, rfd)) }))
    const why = await wages({ date: day, rows: all }, page).then(
      () => '',
      (error: Error) => error.message,
    )
    const moved = cloud.log.slice(from).flatMap(({ endpoint, request, success }) => {
      if (!success) return []
      if (endpoint === 'applyRfdToAdvance') return [`advance ${request.emp_id} ${request.rfd_amt}`]
      return endpoint === 'changePerMasAmount_desk' ? [`${request.data.per_id} ${request.data.delta}`] : []
    })
    return { why, moved }
  }
  const left = async () => (await db.query<{ sum: number }>('SELECT SUM(rem_adv_amt) AS sum FROM adv_pay WHERE per_sub_id = 32 AND cus_id = 2'))[0]!.sum
  return { ...till, unfinished, save, left }
}

test('saving wages moves the accounts by the difference, and recovers advances', async () => {
  const { save, left, db, cloud } = await openWages()
  const none = ['33 0', '34 0', '35 0', '36 0', '47 0', '32 0', '25 0']
  expect(await save([2, 10_000, 500], [3, 8_000, 0])).toEqual({
    why: '',
    moved: ['advance 2 500', '33 17500', '34 0', '35 0', '36 0', '47 0', '32 -500', '25 18000'],
  })
  expect((await save([2, 10_000, 500], [3, 8_000, 0])).moved).toEqual(none)
  expect((await save([2, 10_000, 300], [3, 8_000, 0])).moved).toEqual(['advance 2 -200', '33 200', '34 0', '35 0', '36 0', '47 0', '32 200', '25 0'])
  expect(await left()).toBe(500)
  // Employees who aren't named keep their wages, also on a server that replaces the whole day.
  expect(await save([3, 8_000, 0])).toEqual({ why: '', moved: none })
  const sent = cloud.log.findLast(({ endpoint }) => endpoint === 'savePayroll')!.request.rows
  expect(sent.map(({ emp_id, net }: { emp_id: number; net: number }) => [emp_id, net])).toEqual([
    [2, 9_700],
    [3, 8_000],
  ])
  expect(await disagreements(db)).toEqual([])
})

test('a refused save moves nothing, and one without an answer continues where it was', async () => {
  const { save, left, db, cloud, must } = await openWages()
  expect((await save([2, 10_000, 900])).why).toMatch(/recovery of No. 2.*Only ₹ 800.00/)
  cloud.misbehave('savePayroll', 'refuse', 1)
  expect((await save([2, 10_000, 500])).why).toMatch(/payroll was not saved/)
  expect([await left(), await disagreements(db)]).toEqual([800, []])

  cloud.misbehave('savePayroll', 'lost', 1)
  expect((await save([2, 10_000, 500])).why).toMatch(/did not answer/)
  expect((await save([2, 10_000, 500])).why).toBe('')
  cloud.misbehave('savePayroll', 'drop', 1)
  expect((await save([2, 9_000, 400])).why).toMatch(/did not answer/)
  expect((await save([2, 9_000, 300])).why).toBe('')
  expect([await left(), await disagreements(db)]).toEqual([500, []])
  // A workbook has only some of the employees whose wages never arrived.
  cloud.misbehave('savePayroll', 'drop', 1)
  expect((await save([2, 9_000, 700], [3, 0, 0])).why).toMatch(/did not answer/)
  expect((await save([3, 0, 0])).moved).toContain('advance 2 -400')
  expect([await left(), await disagreements(db)]).toEqual([500, []])
  cloud.misbehave('getPayrollByDate', 'refuse', 1)
  expect((await save([2, 1, 0])).moved).toEqual([])

  // Another PC saves the day between the first read and the wages.
  cloud.misbehave('changePerMasAmount_desk', 'far')
  const mine = save([2, 10_000, 0], [3, 500, 0])
  await expect.poll(() => cloud.log.at(-1)!.endpoint).toBe('changePerMasAmount_desk')
  await Promise.all([33, 25].map(per_id => must('changePerMasAmount_desk', { data: { per_id, delta: 700, date_d: day } })))
  await must('savePayroll', { date: day, rows: [{ emp_id: 3, gross: 700, pf: 0, esi: 0, rfd: 0, lwf: 0, pf2: 0, net: 700 }] })
  expect([(await mine).why, await left(), await disagreements(db)]).toEqual(['', 800, []])
})

test('a recovery that never arrived isn’t undone when another PC has saved the day since', async () => {
  const { save, left, db, cloud, openSaves } = await openWages()
  cloud.misbehave('applyRfdToAdvance', 'drop', 1)
  expect((await save([2, 10_000, 500])).why).toMatch(/did not answer/)
  const wages = { emp_id: 2, emp_name: 'No. 2', gross: 9_000, pf: 0, esi: 0, rfd: 0, lwf: 0, pf2: 0, net: 9_000 }
  await wagesOfDay(openSaves('office'))({ date: day, rows: [wages] }, page)
  expect([(await save([2, 9_500, 0])).why, await left(), await disagreements(db)]).toEqual(['', 800, []])
})

test('wages whose correction was cut off before it was sent are corrected when the day is completed', async () => {
  const { save, db, cloud, unfinished } = await openWages()
  cloud.misbehave('savePayroll', 'lost', 1)
  await save([2, 10_000, 0])
  cloud.misbehave('changePerMasAmount_desk', 'drop', 1)
  await save([2, 9_000, 0])
  unfinished.leave(page)
  await unfinished.complete(unfinished.list()[0]!.name)
  expect([await db.query('SELECT gross_salary FROM payroll WHERE pay_date = ? AND emp_id = 2 AND del_flag = 0', day), await disagreements(db)]).toEqual([
    [{ gross_salary: 9_000 }],
    [],
  ])
})

test('wages that are due are filled in once, like the last ones', async () => {
  const { must, db } = await openTill()
  const now = addDays(monthStart(today(new Date())), 27)
  const week_day = weekday(addDays(now, -3))
  const settings = { enabled: true, frequency: 'weekly', week_day, month_day: 1, start_date: addDays(now, -11) }
  const own = { emp_id: 3, mode: 'daily', week_day: 0, month_day: 1, start_date: now }
  await db.update('emp_profile', {}, { wage_rate: 0 }) // otherwise the wages would follow from attendance
  await must('payrollAutoSettingsSave', { ...settings, employees: [own] })
  const run = async () => {
    const { created, emp_created } = (await must('runPayrollAutoFill_desk', { today: now })).data
    return [created.map(({ date }: { date: string }) => date), emp_created.map(({ date }: { date: string }) => date)]
  }
  const [first, second] = [addDays(now, -10), addDays(now, -3)]
  const both = await Promise.all([run(), run()])
  expect(both.flat(2).sort()).toEqual([first, second, now])
  const paid = async (date: string) =>
    (await must('getPayrollByDate', { date })).data.map((row: Record<string, number>) => [row.emp_id, row.gross_salary, row.net_wages])
  expect([...(await paid(second)), ...(await paid(now))]).toEqual(await paid(monthStart(now)))
  expect((await must('payrollAutoInfo')).data.log).toMatchObject([{ payroll_date: second, emp_count: 2 }, { payroll_date: first }])
  expect(await disagreements(db)).toEqual([])
})

test('a fill that failed because nobody was logged in doesn’t hold up the next one', async () => {
  const host = { cloud: { send: () => Promise.reject(new Error('Not logged in')) }, session: { getSecureCode: () => '' } }
  const { payrollAutoRun } = payrollWork(host as never, undefined as never, (await openTill()).openSaves())
  for (let time = 0; time < 2; time++) expect(await payrollAutoRun({ today: day }, page)).toEqual({ created: [], error: 'Network error' })
})

test('a schedule without days fills in wages on Mondays, or on the 1st', async () => {
  const { must, db } = await openTill()
  const start_date = addDays(today(new Date()), 40)
  await must('payrollAutoSettingsSave', { enabled: true, frequency: 'monthly', start_date, employees: [{ emp_id: 3, mode: 'weekly', start_date }] })
  await db.update('payroll_auto', {}, { month_day: 0 }) // as it was saved before
  const { next_due_date, employees } = (await must('payrollAutoInfo')).data
  expect([next_due_date.slice(8), weekday(employees[0].next_due_date)]).toEqual(['01', 1])
  await expect(must('payrollAutoSettingsSave', { enabled: true, frequency: 'weekly', week_day: 7, start_date })).rejects.toThrow()
})

test.each([
  ['monthly', ['2026-12-05', '2027-01-05', '2027-02-05', '2027-03-05']],
  ['weekly', ['2026-12-07', '2026-12-14', '2026-12-21', '2026-12-28']],
])('whoever’s wage was set to 0 gets no more wages by repetition, until one is entered again: %s', async (frequency, [first, ...others]) => {
  const { db, must, hire } = await openStaff()
  const [stays, leaves, alone] = [await hire('Stays', {}), await hire('Leaves', {}), await hire('Alone', {})]
  const enter = (date: string, emp_id: number, gross: number) =>
    must('savePayroll', { date, rows: [{ emp_id, gross, pf: 0, esi: 0, rfd: 0, lwf: 0, pf2: 0, net: gross }] })
  for (const emp_id of [stays, leaves, alone]) await enter('2026-11-05', emp_id, 10_000)
  const schedule = { week_day: 1, month_day: 5, start_date: '2026-12-01' }
  await must('payrollAutoSettingsSave', { enabled: true, frequency, ...schedule, employees: [{ emp_id: alone, mode: frequency, ...schedule }] })
  const filled = async (now: string) => {
    itIs(now)
    await must('runPayrollAutoFill_desk', { today: now })
    const rows = await db.query<{ emp_id: number }>('SELECT emp_id FROM payroll WHERE pay_date = ? AND gross_salary > 0 ORDER BY emp_id', now)
    return rows.map(({ emp_id }) => emp_id)
  }
  expect(await filled(first!)).toEqual([stays, leaves, alone])
  for (const emp_id of [leaves, alone]) await enter(first!, emp_id, 0)
  for (const day of others.slice(0, 2)) expect(await filled(day)).toEqual([stays])
  await enter(others[1]!, leaves, 9_000)
  expect(await filled(others[2]!)).toEqual([stays, leaves])
})
