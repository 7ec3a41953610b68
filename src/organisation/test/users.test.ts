import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import type { UserToSave } from '../operations.ts'
import { userFault } from '../rules/user.ts'

const told = (page: Page, text: string) => page.waitForSelector(`.swal2-popup ::-p-text(${text}), .say-toast ::-p-text(${text})`, { visible: true })
/** Waits for a dialog with this text, and answers it by a key. */
async function answer(page: Page, text: string, key: 'Enter' | 'y' | 'n' = 'Enter') {
  await page.waitForSelector(`.swal2-popup ::-p-text(${text})`, { visible: true })
  await press(page, key)
  await page.waitForFunction(
    text => !document.querySelector('.swal2-popup')?.textContent?.includes(text) || document.querySelector('.swal2-popup.swal2-hide'),
    {},
    text,
  )
}
const quiet = (page: Page) => page.waitForSelector('.swal2-popup', { hidden: true })

async function openPeople(as = 1) {
  const opened = await openScreen('organisation', { as })
  await opened.page.locator('[data-part=orgUsersPane]').click()
  await opened.page.waitForSelector('#usrTableBody [data-user]')
  return opened
}

test('the faults of a new user are reported one at a time, in the order of the boxes', () => {
  const good: UserToSave = { f_name: 'Gita', l_name: '', mobile: '9845012345', email_id: 'g@nivra.test', username: 'g.p', password: 'abcd', new_user_type: 3 }
  const said = (change: Partial<UserToSave>, hasPassword = false) => userFault({ ...good, ...change }, hasPassword)?.field
  expect(said({})).toBeUndefined()
  expect(said({ f_name: '', mobile: '' })).toBe('f_name')
  expect([said({ mobile: '984501234' }), said({ email_id: 'a b@c.d' }), said({ email_id: 'a@b' }), said({ username: 'gi' })]).toEqual([
    'mobile',
    'email_id',
    'email_id',
    'username',
  ])
  expect([said({ password: '' }), said({ password: '' }, true), said({ password: 'ab cd' }, true), said({ new_user_type: 0 })]).toEqual([
    'password',
    undefined,
    'password',
    'new_user_type',
  ])
})

test('only managers see the users, and owners don’t see the permissions', async () => {
  const { page, cloud } = await openScreen('organisation', { as: 5 })
  await page.waitForSelector('.subtabs')
  expect(await page.$('[data-part=orgUsersPane]')).toBeNull()
  expect(cloud.log.map(({ endpoint }) => endpoint)).not.toContain('orgUsersList_desk')
  const { page: owners } = await openPeople(4)
  expect(await owners.$eval('#usrPermCard', card => (card as HTMLElement).hidden)).toBe(true)
})

test('a manager adds a user with a new type and changes another, but can’t change his own type', async () => {
  const { page, cloud, host } = await openPeople(2)
  const { ask } = host
  host.ask = async (name, ...given) => {
    if (name === 'orgUsersList') await new Promise(done => setTimeout(done, 300)) // the user types on meanwhile
    return ask(name, ...given)
  }
  const users = () => cloud.books().query("SELECT f_name, mobile, user_type FROM user_mas WHERE username IN ('gita', 'bharat') ORDER BY id")
  await page.click('#usrTypeQuickAdd')
  await page.waitForSelector('.swal2-popup input', { visible: true })
  await page.keyboard.type('Billing Staff')
  await page.keyboard.press('Enter')
  await told(page, 'User type created')
  await quiet(page)
  expect(await page.$eval('#usrType', list => (list as HTMLSelectElement).selectedOptions[0]!.text)).toBe('Billing Staff')
  await page.focus('#usrFName')
  await page.keyboard.type('Gita \n\nph 98450123459\nbharat@nivra.test\ngita\ntill-4321\n', { delay: 10 })
  await answer(page, 'already used by another user')
  await quiet(page)
  await page.$eval('#usrEmail', box => (box as HTMLInputElement).select())
  await page.type('#usrEmail', 'gita@nivra.test')
  await page.keyboard.press('Enter')
  await told(page, 'User created')

  await quiet(page)
  await page.waitForSelector('::-p-text((You))')
  await page.click('[data-user="2"] button')
  expect(await page.$eval('#usrType', list => (list as HTMLSelectElement).disabled)).toBe(true)
  await page.$eval('#usrFName', box => (box as HTMLInputElement).select())
  await page.type('#usrFName', 'Bharath')
  await page.keyboard.press('Enter')
  await told(page, 'User updated')
  expect(await users()).toEqual([
    { f_name: 'Bharath', mobile: '9845100002', user_type: 2 },
    { f_name: 'Gita', mobile: '9845012345', user_type: expect.any(Number) },
  ])
})

test('changing a user’s type and locking out auditors ask first, and are taken back when the server refuses', async () => {
  const { page, cloud } = await openPeople()
  const typeOfEsha = () => page.$eval('[data-user="5"] select', list => (list as HTMLSelectElement).value)
  const move = async (type: string) => {
    await page.click('[data-user="5"] td input')
    await page.keyboard.type(type)
    await page.keyboard.press('Enter')
  }
  await move('Accounts')
  await answer(page, 'Change user type?', 'n')
  expect(await typeOfEsha()).toBe('5')
  cloud.misbehave('orgUserMapType_desk', 'refuse', 1)
  await move('Accounts')
  await answer(page, 'Change user type?', 'y')
  await answer(page, 'Could not change user type')
  expect(await typeOfEsha()).toBe('5')
  await quiet(page)
  await page.click('[data-user="5"] button')
  await move('Accounts')
  await answer(page, 'Change user type?', 'y')
  await told(page, 'User type updated')
  // The form with this user follows: its save would change the type back.
  await page.waitForFunction(() => document.querySelector<HTMLSelectElement>('#usrType')!.value === '3')
  expect(await cloud.books().query('SELECT user_type FROM user_mas WHERE id = 5')).toEqual([{ user_type: 3 }])

  await quiet(page)
  cloud.misbehave('orgUserTypeCreate_desk', 'lost', 1)
  await page.type('#usrNewTypeName', 'Packer')
  await page.keyboard.press('Enter')
  await answer(page, 'look at the list before you try again')
  await page.waitForSelector('#usrTypeList ::-p-text(Packer)')

  const locked = () => page.$eval('#usrAuditorLock', box => (box as HTMLInputElement).checked)
  await quiet(page)
  cloud.misbehave('orgAuditorLockSet_desk', 'refuse', 1)
  await page.click('#usrAuditorLock')
  await answer(page, 'Lock auditor login?', 'y')
  await answer(page, 'Could not update')
  expect(await locked()).toBe(false)
  await quiet(page)
  await page.click('#usrAuditorLock')
  await answer(page, 'Lock auditor login?', 'y')
  await told(page, 'Auditor login locked')
  expect(await locked()).toBe(true)

  // What is saved beside the user's form leaves the form unsaved.
  const isUnsaved = () => page.evaluate('__unsavedGuardIsDirty()')
  await page.type('#usrFName', 'Gita')
  await quiet(page)
  await page.click('#usrAuditorLock')
  await answer(page, 'Unlock auditor login?', 'y')
  await told(page, 'Auditor login unlocked')
  expect(await isUnsaved()).toBe(true)
  await quiet(page)
  await page.click('#usrTypeQuickAdd')
  await page.waitForSelector('.swal2-popup input')
  await page.keyboard.type('Cashier')
  await page.keyboard.press('Enter')
  await told(page, 'User type created')
  expect(await isUnsaved()).toBe(true)
})

test('the pop-up changes what a user type sees, but a manager can’t hide Organisation from his own type', async () => {
  const { page, cloud } = await openPeople(2)
  const hidden = (type: number) => cloud.books().query('SELECT menu_id FROM menu_access WHERE user_type = ? AND stat = 0', type)
  const save = async () => {
    await page.keyboard.down('Control')
    await page.keyboard.press('s')
    await page.keyboard.up('Control')
  }
  const choose = async (type: string) => {
    await page.click('.access-type input')
    await page.keyboard.type(type)
    await page.keyboard.press('Enter')
  }
  await page.click('#usrPermBtn')
  await page.waitForSelector('.access .ticks')
  await choose('Admin')
  await page.waitForSelector('::-p-text(This is your own user type)')
  await save() // nothing has changed yet
  await page.click('[data-all=hide]')
  await choose('Sales')
  await page.waitForSelector('::-p-text(Discard changes?)')
  await save() // the question keeps the key
  await answer(page, 'Discard changes?', 'n')
  await quiet(page)
  cloud.misbehave('accessPermSave_desk', 'refuse', 1)
  await page.click('.access .btn-primary')
  await answer(page, 'Could not save')
  await page.waitForSelector('.access .btn-primary:focus')
  await quiet(page)
  expect(await hidden(2)).toEqual([])
  await save()
  await told(page, 'Permissions updated for Admin.')
  expect(cloud.log.filter(({ endpoint }) => endpoint === 'accessPermSave_desk')).toHaveLength(2)
  const seen = await cloud.books().query('SELECT menu_id FROM menu_access WHERE user_type = 2 AND stat = 1')
  expect(seen).toEqual([{ menu_id: 15 }])

  await quiet(page)
  await page.click('.access .ticks label')
  await page.keyboard.press('Escape')
  await answer(page, 'Discard changes?', 'y')
  await page.waitForSelector('.access', { hidden: true })

  // An add-on's own call may throw: the pop-up tells why, and closes.
  await page.evaluate(() => {
    const loadPerm = () => {
      throw new Error('No rights to read')
    }
    void (window as unknown as { AccessMapper: { open(options: object): Promise<void> } }).AccessMapper.open({ loadPerm })
  })
  await page.waitForSelector('.access ::-p-text(No rights to read)')
  await page.keyboard.press('Escape')
  await page.waitForSelector('.access', { hidden: true })
})
