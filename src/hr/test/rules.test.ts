import { expect, test } from 'vitest'
import { type BootTold, type HrEmployee, wholeBoot } from '../rules/boot.ts'
import { celebrations } from '../rules/dashboard.ts'
import { profileSent } from '../rules/employee.ts'
import { rowSent } from '../rules/entities.ts'
import { cleanName } from '../rules/files.ts'
import { placeOf } from '../rules/notices.ts'
import { wholeReply } from '../rules/reports.ts'
import { type Correction, requests } from '../rules/requests.ts'
import { exitTasks, listIn, onboardTasks, settingFault, slabs } from '../rules/settings.ts'
import { type Node, tree } from '../rules/tree.ts'

test('the organisation chart begins with employees whose manager isn’t in it, and has each employee once', () => {
  const staff = [
    [1, 0],
    [2, 1],
    [3, 99],
    [4, 3],
    [5, 6],
    [6, 5],
  ].map(([emp_id, reports_to]) => ({ emp_id, reports_to }) as HrEmployee)
  const shown = (nodes: Node[]): unknown => nodes.map(({ employee, reports }) => [employee.emp_id, shown(reports)])
  expect(shown(tree(staff))).toEqual([
    [1, [[2, []]]],
    [3, [[4, []]]],
  ])
})

test('typed settings are stored without blanks and in order, and impossible values are refused', () => {
  expect(
    slabs([
      { from: '25000', to: '99999999', amt: '200' },
      { from: '', to: '24999', amt: 'x' },
    ]),
  ).toEqual([
    { from: 0, to: 24_999, amt: 0 },
    { from: 25_000, to: 99_999_999, amt: 200 },
  ])
  expect(onboardTasks(' Laptop | IT \n\nShow the shop')).toEqual([
    { task: 'Laptop', cat: 'IT' },
    { task: 'Show the shop', cat: 'General' },
  ])
  expect(exitTasks('Keys\n \n Laptop ')).toEqual(['Keys', 'Laptop'])
  const faults = [
    ['late_count_halfday', '-3'],
    ['late_count_halfday', '2.5'],
    ['pf_rate', '-1'],
    ['late_count_halfday', '0'],
    ['pf_rate', '12.5'],
    ['pt_slabs', '[]'],
  ] as const
  expect(faults.map(([name, value]) => settingFault(name, value) !== undefined)).toEqual([true, true, true, false, false, false])
  expect([listIn('["Keys"]'), listIn('Keys'), listIn('{}'), listIn(undefined)]).toEqual([['Keys'], [], [], []])
})

test.each([
  ['Letter: 12/A?', 'pdf', 'Letter_ 12_A_.pdf'],
  ['Muster.PDF', 'pdf', 'Muster.PDF'],
  ['', 'xlsx', 'Harlo.xlsx'],
  ['  ', '', 'Harlo'],
])('a file called "%s" is offered as a .%s: %s', (name, ext, offered) => expect(cleanName(name, ext)).toBe(offered))

test('the dashboard has seven celebrations, by day, birthdays first; a notification opens a page that its reader may open', () => {
  const day = (date: string) => ({ emp_name: date, date })
  const birthdays = ['2027-01-02', '2026-12-24', '2026-12-31'].map(day)
  const anniversaries = ['2026-12-24', '2026-12-25', '2026-12-26', '2026-12-27', '2026-12-28', '2026-12-29'].map(date => ({ ...day(date), years: 2 }))
  const shown = celebrations({ birthdays, anniversaries })
  expect(shown.map(({ figure }) => figure)).toEqual(['24/12', '24/12', '25/12', '26/12', '27/12', '28/12', '29/12'])
  expect(shown[0]!.second).toBe('🎂 Birthday')
  expect([placeOf('leave', true), placeOf('leave', false), placeOf('constructor', true)]).toEqual(['hr_approvals', 'hr_myspace', undefined])
})

test('an approver sees that a correction now asks for a whole day', () => {
  const says = (req_status: string) => requests.correction.changing!({ req_status, req_in: '09:00', req_out: '' } as Correction)
  expect([says('HD'), says('P')]).toEqual(['Half day 09:00 AM – …', 'Present 09:00 AM – …'])
})

test('a profile is sent as texts, the email last, and only an inactive employee has a 0', () => {
  const profile = { email: 'gopal@mail.test', dept_id: 0, reports_to: 4, emp_stat: 0, wage_rate: 16_000.5, week_off: '0' }
  expect(Object.entries(profileSent(profile)).join(' ')).toBe('dept_id, reports_to,4 emp_stat,0 wage_rate,16000.5 week_off,0 email,gopal@mail.test')
  expect(profileSent({ dept_id: 2 } as object)).toEqual({ dept_id: '2' }) // an add-on that leaves the email out doesn't delete it
})

test.each([
  ['candidate', { id: 4, job_id: 0, exp_years: 1.5, exp_ctc: 0, rating: 0 }, { id: 4, job_id: '', exp_years: '1.5', exp_ctc: '', rating: '0' }],
  ['onboard_task', { id: 3, done: 0 }, { id: 3, done: 0 }],
  ['shift', { id: 0, grace_min: 0, is_night: 1 }, { id: 0, grace_min: '0', is_night: 1 }],
] as const)('a %s is sent as the texts of its boxes: what was left empty is no 0', (list, row, sent) => {
  expect(rowSent(list, row)).toEqual(sent)
})

test('HR opens for a login without a name, a company or a known role', () => {
  const told = { user: null, org: null, role: '' } as unknown as BootTold
  expect(wholeBoot(told)).toEqual({ user: { name: '' }, org: { org_name: '' }, role: 'viewer' })
})

test('a report opens when the server has nothing for it, in whatever form it says so', () => {
  expect([{}, 'none', null].map(reply => wholeReply('birthdays', reply))).toEqual([[], [], []])
  expect(wholeReply('payroll', { by_dept: [], totals: null })).toEqual({ by_dept: [], totals: { gross: 0, net: 0 } })
})
