import { expect, test } from 'vitest'
import type { Compliance, SalarySheet } from '../../src/hr/operations.ts'
import type { Payslip } from '../../src/hr/rules/papers.ts'
import { addMonths, monthEnd, monthStart, today } from '../../src/toolkit/rules/calendar.ts'
import { openTill } from './till.ts'

const [owner, accounts, salesman, manager, employee] = [1, 3, 5, 7, 8]
const now = today(new Date())
const lastMonth = addMonths(monthStart(now), -1).slice(0, 7)

async function open() {
  const till = await openTill({ company: 'NIVRA2' })
  const db = till.cloud.books('NIVRA2')
  const idOf = async (name: string) => (await db.query<{ id: number }>('SELECT id FROM emp_mas WHERE emp_name = ?', name))[0]!.id
  return { ...till, db, deepika: await idOf('Deepika Poojary'), raju: await idOf('Raju Poojary'), basavaraj: await idOf('Basavaraj Chikkanagoudar') }
}

test('no month is paid twice, whether by the salary sheet, the payroll page or the automatic fill', async () => {
  const { must, db, deepika } = await open()
  const sheet = async (ym: string) => (await must('harloSalarySheet_desk', { ym })).data as SalarySheet
  const { left_out, rows: none } = await sheet(lastMonth)
  expect(none).toEqual([])
  const day = monthEnd(`${lastMonth}-01`)
  await db.update('payroll', { emp_id: deepika, pay_date: day }, { del_flag: 1 })
  await db.update('harlo_salary_struct', { emp_id: deepika }, { other_ded: 500, del_flag: 1 })
  await db.update('emp_profile', { emp_id: deepika }, { wage_rate: 0 })
  expect(await sheet(lastMonth)).toMatchObject({ rows: [], no_wage: ['Deepika Poojary'] }) // newly hired, without a salary so far
  await db.update('harlo_salary_struct', { emp_id: deepika }, { del_flag: 0 })
  await db.update('emp_profile', { emp_id: deepika }, { wage_rate: 18_000 })
  const { rows, other_ded } = await sheet(lastMonth)
  expect(rows).toMatchObject([{ emp_name: 'Deepika Poojary', date: day }])
  expect(other_ded).toEqual([{ emp_name: 'Deepika Poojary', amount: 500 }]) // the payroll page would lose it silently
  const { gross, pf, esi, rfd, lwf, pt: pf2, net } = rows[0]!
  await must('savePayroll', { date: day, rows: [{ emp_id: deepika, gross, pf, esi, rfd, lwf, pf2, net }] })
  const slip = (await must('harloPayslip_desk', { emp_id: deepika, ym: lastMonth })).data as Payslip
  expect(slip).toMatchObject({ available: true, gross, net, paid: 0, balance: net })
  expect(slip.earnings.reduce((sum, { amt }) => sum + amt, 0)).toBeCloseTo(gross, 2)
  await db.update('harlo_attendance', { emp_id: deepika }, { del_flag: 1 }) // as in a company that doesn't keep attendance
  await db.update('harlo_leave', { emp_id: deepika }, { del_flag: 1 })
  const { attendance } = (await must('harloPayslip_desk', { emp_id: deepika, ym: lastMonth })).data as Payslip
  expect(attendance).toMatchObject({ payable_days: attendance!.month_days, lop_days: 0 })
  const hints = (await must('payrollWageGross', { date: monthStart(now) })).data as { emp_id: number; paid_in?: string }[]
  expect(hints.find(({ emp_id }) => emp_id === deepika)).toMatchObject({ paid_in: day })
  const { rows: shares, totals, due } = (await must('harloCompliance_desk', { ym: lastMonth })).data as Compliance
  expect(shares).toHaveLength(left_out!)
  expect(totals.pf).toBeCloseTo(
    shares.reduce((sum, { pf }) => sum + pf, 0),
    2,
  )
  expect(due.pf).toBe(`${monthStart(now).slice(0, 8)}15`)
})

test('everybody sees only his own pay, payslips and bills', async () => {
  const { ask, must, deepika, basavaraj } = await open()
  const claim = { id: 0, claim_date: now, category: 'Food', amount: 90, descr: 'Tea', file_b64: 'JVBERg==', file_ext: 'pdf' }
  const { data } = await ask('harloClaimSave_desk', { ...claim, emp_id: basavaraj }, employee)
  const asked: [request: string, fields: object, allowed: number[]][] = [
    ['harloPayslip', { emp_id: deepika, ym: lastMonth }, [owner, accounts, employee]],
    ['harloPayslip', { emp_id: basavaraj, ym: lastMonth }, [owner, accounts]],
    ['harloMyPayslips', { emp_id: deepika }, [owner, accounts, employee]],
    ['harloSalarySheet', { ym: lastMonth }, [owner, accounts]],
    ['harloList', { entity: 'salary_struct' }, [owner, accounts]],
    ['harloFile', { kind: 'claim', id: data.id }, [owner, accounts, manager, employee]], // he decides it
    ['harloEmpAdvances', { emp_id: basavaraj }, [owner, accounts]],
  ]
  for (const [request, fields, allowed] of asked)
    for (const as of [owner, accounts, manager, employee])
      expect((await ask(`${request}_desk`, fields, as)).success, `${request} as ${as}`).toBe(allowed.includes(as))
  for (const [as, sees] of [[accounts, true] as const, [salesman, false] as const, [employee, false] as const])
    expect((await ask('getPayroll', {}, as)).success, `wages for ${as}`).toBe(sees)
  const own = (await ask('harloMyPayslips_desk', { ym: lastMonth }, employee)).data
  expect(new Set(own.map(({ emp_id }: { emp_id: number }) => emp_id))).toEqual(new Set([deepika]))
  expect((await must('harloMyPayslips_desk', { ym: lastMonth })).data.length).toBeGreaterThan(30)
})

test('a claim is decided once, and paid only when it is approved; a requested advance is linked to one in the books, and then recovered from wages', async () => {
  const { ask, must, raju } = await open()
  const [open_] = (await ask('harloClaimList_desk', { status: '0' }, employee)).data
  expect(open_).toMatchObject({ emp_name: 'Deepika Poojary', can_decide: 0 })
  expect(await ask('harloClaimMarkPaid_desk', { id: open_.id })).toMatchObject({ message: 'Only what is approved can be marked as paid' })
  expect(await ask('harloClaimDecide_desk', { id: open_.id, approve: 1 }, employee)).toMatchObject({ success: false })
  for (let time = 0; time < 2; time++) await must('harloClaimDecide_desk', { id: open_.id, approve: 1 })
  expect(await ask('harloClaimDecide_desk', { id: open_.id, approve: 0 })).toMatchObject({ message: 'This request is decided already' })
  await must('harloClaimMarkPaid_desk', { id: open_.id, paid_on: now, paid_ref: 'EXP-7' })
  expect((await must('harloClaimList_desk', { status: '3' })).data[0]).toMatchObject({ id: open_.id, paid_ref: 'EXP-7' })

  const [request] = (await must('harloAdvReqList_desk', { status: '0' })).data
  const [his] = (await must('harloEmpAdvances_desk', { emp_id: raju })).data
  await must('harloAdvReqDecide_desk', { id: request.id, approve: 1 })
  expect(await ask('harloAdvReqLink_desk', { id: request.id, adv_pay_id: his.id })).toMatchObject({ message: 'This advance is no longer in the books' })
  await must('harloAdvReqLink_desk', { id: request.id, adv_pay_id: '0' })
  expect(his).toMatchObject({ adv_amt: 10_000, rem_adv_amt: 2_500 }) // three of four parts
})
