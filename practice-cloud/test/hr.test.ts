import { expect, test } from 'vitest'
import type { Boot } from '../../src/hr/rules/boot.ts'
import { addEmployeeType, saveRole } from '../../src/server/hr-people.ts'
import { openTill } from './till.ts'

const [owner, accounts, salesman, manager, employee] = [1, 3, 5, 7, 8]
const open = async () => {
  const { cloud, ...till } = await openTill({ company: 'NIVRA2' })
  return { ...till, boot: async (as: number) => (await till.ask('harloBoot_desk', {}, as)).data as Boot, db: cloud.books('NIVRA2') }
}

test('each role in HR gets only what it may see', async () => {
  const { ask, boot } = await open()
  const asked: [request: string, fields: object, allowed: number[]][] = [
    ['harloBoot', {}, [owner, accounts, manager, employee]],
    ['harloEmployees', {}, [owner, accounts, manager]],
    ['harloEmployeeGet', { emp_id: 1 }, [owner, accounts, manager]],
    ['harloProfileSave', { emp_id: 1, profile: {} }, [owner, accounts]],
    ['harloSave', { entity: 'department', row: { id: 1, descr: '' } }, [owner, accounts]],
    ['harloRoleSave', { type_id: 5, role: '' }, [owner]],
    ['harloDocList', { emp_id: 1 }, [owner, accounts, manager]], // the manager is this employee
  ]
  for (const [request, fields, allowed] of asked)
    for (const as of [owner, accounts, salesman, manager, employee])
      expect((await ask(`${request}_desk`, fields, as)).success, `${request} as ${as}`).toBe(allowed.includes(as))

  const [other, own] = ['Vikram Shetty', 'Deepika Poojary'].map(name => async (as: number) => (await boot(as)).employees.find(one => one.emp_name === name)!)
  expect(await other!(employee)).toMatchObject({ dept_name: 'Office', phone: '', email: '' })
  expect((await own!(employee)).phone).toMatch(/^\d{10}$/)
  const { emp_id } = await own!(manager)
  expect((await ask('harloEmployeeGet_desk', { emp_id }, manager)).data.profile).toMatchObject({
    wage_rate: 0,
    wage_type: '',
    email: 'deepika@greenvalley.test',
  })
  for (const [as, status] of [[owner, 200] as const, [accounts, 200] as const, [salesman, 403] as const, [employee, 403] as const])
    expect((await ask('getEmployees', {}, as)).status, `getEmployees as ${as}`).toBe(status)
})

test('a row of a list can be changed in part; no two rows share a name, and a row in use can’t be deleted', async () => {
  const { ask, must, boot } = await open()
  const [floor] = (await boot(owner)).departments
  const save = (entity: string, row: object) => ask('harloSave_desk', { entity, row })
  await must('harloSave_desk', { entity: 'department', row: { id: floor!.id, descr: 'Ground floor', 'dept_name" = (SELECT 1), "x': '' } })
  expect((await boot(owner)).departments[0]).toMatchObject({ dept_name: 'Shop floor', descr: 'Ground floor', head_emp_id: floor!.head_emp_id })
  expect(await save('department', { dept_name: 'shop  floor' })).toMatchObject({ message: '"shop floor" already exists' })
  expect(await save('shift', { shift_name: 'Late', start_time: '14:00' })).toMatchObject({ message: 'End is required' })
  await must('harloSave_desk', { entity: 'shift', row: { shift_name: 'Late', start_time: '14:00', end_time: '22:00' } }) // as in a new form, or all of it was overtime
  expect((await boot(owner)).shifts.at(-1)).toMatchObject({ grace_min: 10, full_day_min: 480, ot_after_min: 540 })
  const remove = (entity: string, id: number) => ask('harloDelete_desk', { entity, id })
  expect(await remove('department', floor!.id)).toMatchObject({ message: 'This department stays: 14 employees have it' })
  expect(await remove('shift', 1)).toMatchObject({ message: 'This shift stays: it is the default, and 37 employees have no other' })
  expect(await ask('harloProfileSave_desk', { emp_id: 4, profile: { reports_to: 4 } })).toMatchObject({ success: false })
  const { data } = await must('harloSave_desk', { entity: 'emp_type', row: { type_name: 'Apprentice' } })
  expect((await boot(owner)).emp_types.at(-1)).toMatchObject({ type_name: 'Apprentice', type_code: `type${data.id}` })
  // The reply gets lost, and the same request is sent again.
  expect(await save('emp_type', { type_name: 'Apprentice' })).toMatchObject({ data })
  for (let time = 0; time < 2; time++) expect(await remove('emp_type', data.id)).toMatchObject({ success: true })
  for (let time = 0; time < 2; time++)
    await must('harloDocUpload_desk', { emp_id: 4, doc_type: 'PAN', doc_name: 'PAN card', file_b64: 'JVBERg==', file_ext: 'pdf' })
  expect((await must('harloDocList_desk', { emp_id: 4 })).data).toMatchObject([{ doc_name: 'PAN card', file_name: 'PAN card.pdf' }])
})

test('a login belongs to one employee, and opens what its user type may see', async () => {
  const { ask, must, db } = await open()
  const [anitha, asha] = await db.query<{ id: number }>("SELECT id FROM emp_mas WHERE emp_name IN ('Anitha Devadiga', 'Asha Kotian') ORDER BY emp_name")
  const login = { username: 'gv004', password: 'anitha-1', mobile: '9880040111', email_id: '', new_user_type: 5 }
  for (let time = 0; time < 2; time++) await must('harloCreateLogin_desk', { emp_id: anitha!.id, ...login })
  expect(await ask('harloCreateLogin_desk', { emp_id: asha!.id, ...login, username: 'gv034', new_user_type: 2 }, accounts)).toMatchObject({
    message: 'Select a user type',
  })
  // Users who have only HR can make logins only for others who have only HR.
  const [{ user_type: little }] = (await db.query<{ user_type: number }>('SELECT user_type FROM user_mas WHERE id = ?', employee)) as [{ user_type: number }]
  const hrOnly = await addEmployeeType(db, 'People')
  await saveRole(db, hrOnly, 'hr')
  await db.update('user_mas', { id: manager }, { user_type: hrOnly })
  expect(await ask('harloCreateLogin_desk', { emp_id: asha!.id, ...login, username: 'gv034', new_user_type: 3 }, manager)).toMatchObject({
    message: 'Select a user type',
  })
  const given = (await must('harloRoles_desk', {}, manager)).data.flatMap(({ id, can_give }: { id: number; can_give: number }) => (can_give ? [id] : []))
  expect(given).toEqual([little, hrOnly])
  expect(await ask('login_desk', { email_id: 'gv004', password: 'anitha-1' })).toMatchObject({ success: true })
  const [user] = await db.query<{ id: number }>("SELECT id FROM user_mas WHERE username = 'gv004'")
  await db.update('user_mas', { id: user!.id }, { desk_auth_key: 'till' })
  expect((await ask('harloBoot_desk', {}, user!.id)).data).toMatchObject({ role: 'employee', me: { emp_id: anitha!.id } })
  await must('harloLinkLogin_desk', { emp_id: asha!.id, link_user_id: user!.id })
  const linked = (await must('harloLogins_desk')).data.filter(({ emp_id }: { emp_id: number }) => [anitha!.id, asha!.id].includes(emp_id))
  expect(linked).toMatchObject([{ username: 'gv004', emp_id: asha!.id }])
})

test('an announcement that is sent twice, because its reply got lost, appears once; the same words next month appear again', async () => {
  const { must, db } = await open()
  const told = async () => {
    await must('harloAnnounce_desk', { title: 'Salary is in the bank', body: '' }, accounts)
    return (await db.query("SELECT id FROM harlo_notif WHERE user_id = ? AND ntype = 'announce'", employee)).length
  }
  expect([await told(), await told()]).toEqual([1, 1])
  await db.update('harlo_notif', {}, { created_at: '2001-01-31 18:00:00' })
  expect(await told()).toBe(2)
})
