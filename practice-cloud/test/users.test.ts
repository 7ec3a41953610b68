import { expect, test } from 'vitest'
import { practiceOtp } from '../logins.ts'
import { openTill } from './till.ts'

const [asha, bharat, chitra, esha, farid] = [1, 2, 3, 5, 6] // Super Admin, Admin, Accounts, Sales Person, Auditor

test('managers can change users, but nobody can change his own type or make a Super Admin', async () => {
  const { ask, must } = await openTill()
  const { users, types, me } = (await ask('orgUsersList_desk', {}, bharat)).data
  expect(users.map(({ id }: { id: number }) => id)).not.toContain(asha)
  expect(types.find(({ id }: { id: number }) => id === 3)).toMatchObject({ builtin: true, user_count: 1 })
  expect(me).toEqual({ id: bharat })

  const user = { f_name: 'Gita', l_name: 'Pai', mobile: '9845000000', email_id: 'gita@nivra.test', username: 'gita', password: 'till-4321' }
  const { id: new_user_type } = await must('orgUserTypeCreate_desk', { type_name: 'Billing Staff' })
  const { id: gita } = await must('orgUsersCreate_desk', { ...user, new_user_type })
  const signedIn = await ask('login_desk', { email_id: 'gita', password: 'till-4321' })
  expect(signedIn).toMatchObject({ success: true })
  // Her address is also the User ID of somebody before her.
  await must('orgUsersUpdate_desk', {
    ...users.find(({ id }: { id: number }) => id === chitra),
    target_user_id: chitra,
    new_user_type: 3,
    username: user.email_id,
  })
  expect(await ask('login_desk', { email_id: user.email_id, password: user.password })).toEqual(signedIn)
  for (const [endpoint, fields, as] of [
    ['orgUsersCreate_desk', { ...user, new_user_type }, asha],
    ['orgUsersCreate_desk', { ...user, username: 'other', email_id: 'o@nivra.test', new_user_type: 1 }, asha],
    ['orgUsersUpdate_desk', { ...user, target_user_id: gita, new_user_type, password: 'abc' }, asha],
    ['orgUserMapType_desk', { target_user_id: bharat, new_user_type }, bharat],
    ['orgUserMapType_desk', { target_user_id: asha, new_user_type }, bharat],
    ['orgUserTypeDelete_desk', { type_id: new_user_type }, asha],
    ['orgUserTypeDelete_desk', { type_id: 3 }, asha],
    ['orgUsersList_desk', {}, chitra],
    ['updateOrganisation_desk', { data: { org_id: 1, org_name: 'Esha Traders' } }, esha],
    ['saveSettings', { edit_delete_pwd_enabled: '0' }, esha],
  ] as const)
    expect(await ask(endpoint, fields, as), `${endpoint} ${JSON.stringify(fields)}`).toMatchObject({ success: false })
})

test('a new password ends the logins with the old one, and wrong one-time passwords end the right one', async () => {
  const { ask, must } = await openTill()
  const { users } = (await ask('orgUsersList_desk')).data
  const change = (id: number, as: number) => {
    const { user_type: new_user_type, ...user } = users.find((user: { id: number }) => user.id === id)
    return must('orgUsersUpdate_desk', { ...user, new_user_type, target_user_id: id, password: 'monsoon-26' }, as)
  }
  await change(chitra, bharat)
  await change(bharat, bharat)
  expect([await ask('getStates_desk', {}, chitra), await ask('getStates_desk', {}, bharat)]).toMatchObject([{ status: 401 }, { success: true }])

  const { data } = await ask('login_desk', { email_id: 'chitra', password: 'monsoon-26' })
  const verify = (otp: string) => ask('verifyOtp_desk', { otp }, data.user_id)
  for (const otp of ['111111', '222222', '333333', '444444']) expect(await verify(otp)).toMatchObject({ message: 'Invalid OTP' })
  expect((await verify('555555')).message).toContain('sign in again')
  expect(await verify(practiceOtp)).toMatchObject({ success: false })
  await ask('login_desk', { email_id: 'chitra', password: 'monsoon-26' })
  expect(await verify(practiceOtp)).toMatchObject({ success: true })
})

test('a new user type begins with the pages of Sales Person, and gets none that a later version brings', async () => {
  const { db, must } = await openTill()
  const seen = async (target_type: number) => {
    const { menus, widgets } = (await must('accessPermGet_desk', { target_type })).data
    return [menus, widgets].map(rows => rows.flatMap(({ label, stat }: { label: string; stat: number }) => (stat ? [label] : [])))
  }
  const make = async (type_name: string) => seen((await must('orgUserTypeCreate_desk', { type_name })).id)
  const sales = await seen(5)
  expect(sales.map(({ length }) => length)).toEqual([8, 4])
  await db.remove('menu_access', { user_type: 5, menu_id: 69 })
  expect(await make('Billing Staff')).toEqual(sales)
  for (const table of ['menu_access', 'widget_access']) await db.remove(table, { user_type: 5 }) // as in a database of other programs
  expect(await make('Counter')).toEqual(sales)
})

test('menu, Home and permissions agree about what a user type may see', async () => {
  const { ask, must } = await openTill()
  const { menus, widgets, target_type } = (await must('accessPermGet_desk', { target_type: 3 })).data
  expect(target_type).toBe(3)
  const hide = (rows: { id: number }[], hidden: number) => Object.fromEntries(rows.map(({ id }) => [id, Number(id !== hidden)]))
  await must('accessPermSave_desk', { target_type: 3, menus: hide(menus, 1), widgets: hide(widgets, 2) })
  expect((await ask('getMenuAccess', {}, chitra)).data).toContainEqual({ menu_id: 1, stat: 0 })
  expect((await ask('getDashboardWidgets', {}, chitra)).data).toContainEqual({ widg_id: 2, stat: 0 })

  const own = (await ask('accessPermGet_desk', { target_type: 2 }, bharat)).data
  const forced = own.menus.filter(({ forced }: { forced: boolean }) => forced)
  expect(forced).toMatchObject([{ label: 'Organisation', stat: 1 }])
  const { data } = await ask('accessPermSave_desk', { target_type: 2, menus: hide(own.menus, forced[0].id), widgets: {} }, bharat)
  expect(data.menus.find(({ id }: { id: number }) => id === forced[0].id).stat).toBe(1)
})

test('a list doesn’t count as a login key or password, a field name never becomes SQL, and web pages in a browser get no answer', async () => {
  const { cloud, db, must } = await openTill()
  await db.update('user_mas', {}, { desk_auth_key: '', desk_otp: '' })
  const post = (endpoint: string, fields: object, headers = {}) =>
    fetch(cloud.base + endpoint, { method: 'POST', headers, body: JSON.stringify({ secure_code: 'NIVRA1', user_id: 1, ...fields }) })
  const success = async (reply: Promise<Response>) => ((await (await reply).json()) as { success: boolean }).success
  expect(await success(post('getStates_desk', { desk_auth_key: [''] }))).toBe(false)
  expect(await success(post('verifyOtp_desk', { otp: [''] }))).toBe(false)
  expect((await post('validateSecureCode', {}, { origin: 'https://games.example' })).status).toBe(403)

  await db.update('user_mas', {}, { desk_auth_key: 'till' })
  const injected = { id: 1001, cus_name: 'Ganesh', 'cus_addr" = (SELECT password FROM user_mas), "cus_city': 'Udupi' }
  await expect(must('updateCustomer_desk', { customer: injected })).rejects.toThrow('The server failed')
})

test('the password that guards edits is never sent with the company’s record, and can’t be set with it', async () => {
  const { db, ask, must } = await openTill()
  await must('sendEditDeletePasswordOtp_desk')
  const [{ edit_otp }] = (await db.query('SELECT edit_otp FROM org_mas WHERE id = 1')) as [{ edit_otp: string }]
  const [{ id }] = (await db.query('SELECT MAX(id) AS id FROM bill_mas WHERE del_flag = 0')) as [{ id: number }]
  for (const endpoint of ['getOrganisation_desk', 'getPrintInvoiceMeta', 'getEwayData', 'getEinvoiceData']) {
    const { data } = await ask(endpoint, { invoiceId: id }, esha)
    expect(data.org_name ?? data.org.org_name, endpoint).toBeTruthy()
    expect(JSON.stringify(data), endpoint).not.toContain(edit_otp)
  }
  await must('updateOrganisation_desk', { data: { org_id: 1, org_city: 'Udupi', edit_password: 'bharat:his', edit_otp: '000000' } }, bharat)
  expect(await db.query('SELECT org_city, edit_password, edit_otp FROM org_mas WHERE id = 1')).toEqual([{ org_city: 'Udupi', edit_password: '', edit_otp }])
})

test('the code for a new Edit & Delete password can’t be found by trying', async () => {
  const { db, ask, must } = await openTill()
  const code = async () => {
    await must('sendEditDeletePasswordOtp_desk')
    return (await db.query<{ edit_otp: string }>('SELECT edit_otp FROM org_mas WHERE id = 1'))[0]!.edit_otp
  }
  const set = (otp: unknown) => ask('setEditDeletePassword_desk', { otp, newPassword: 'harvest' })
  expect(await set([''])).toMatchObject({ success: false }) // before any was sent
  const first = await code()
  for (let time = 1; time < 5; time++) expect(await set('1')).toMatchObject({ message: 'Invalid OTP' })
  expect(await set('1')).toMatchObject({ message: 'Too many wrong codes. Send a new OTP.' })
  expect(await set(first)).toMatchObject({ success: false })
  expect(await set(await code())).toMatchObject({ success: true })
})

test('wages, phone numbers and addresses are sent only to users whose pages show them', async () => {
  const { ask } = await openTill()
  const [{ id }] = (await ask('getEmployees', {}, asha)).data
  const args = { per_id: id }
  for (const [endpoint, fields] of [
    ['getPayrollByDate', { date: '2026-12-24' }],
    ['getPayroll_recon', {}],
    ['getDayBook_desk', {}],
    ['getParticularTransactionslemployee_desk', { args }],
    ['updateEmployee', { id, emp_name: 'Ravi Kamath', phone: '9845012399' }],
  ] as const) {
    expect(await ask(endpoint, fields, esha), endpoint).toMatchObject({ success: false, status: 403 })
    expect(await ask(endpoint, fields, chitra), endpoint).toMatchObject({ success: true })
  }
  expect((await ask('getDayBook_desk', {}, farid)).success).toBe(true)
  const details = async (as: number) => (await ask('getDeepFilterData_desk', { module: 'employee', ids: [id] }, as)).data.rows
  expect([await details(esha), await details(chitra)]).toMatchObject([{}, { [id]: { phone: '9845012399' } }])
})
