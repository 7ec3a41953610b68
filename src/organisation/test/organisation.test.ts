import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ElementHandle, Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { organisation } from '../operations.ts'

const value = (page: Page, selector: string) => page.$eval(selector, box => (box as HTMLInputElement).value)
const told = (page: Page, text: string) => page.waitForSelector(`::-p-text(${text})`, { visible: true })
async function answer(page: Page, text: string) {
  await told(page, text)
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
}
async function retype(page: Page, selector: string, text: string) {
  await page.$eval(selector, box => (box as HTMLInputElement).select())
  await page.type(selector, text)
}

/** Opens the master with the company's record in the form. */
async function edited(as = 1) {
  const opened = await openScreen('organisation', { as })
  await opened.page.locator('#formHint button').click()
  await opened.page.waitForFunction(() => document.querySelectorAll('#bankContainer .record-card').length === 3)
  await opened.page.waitForSelector('.swal2-popup', { hidden: true })
  return opened
}
const org = 'SELECT * FROM org_mas WHERE del_flag = 0 ORDER BY id'
const banks = 'SELECT id, org_bank_name, org_bank_branch_name, bank_active FROM org_bank WHERE del_flag = 0'

test('a changed bank account and a new one are saved, and the rest stays, also an account that another PC has changed meanwhile', async () => {
  const { page, cloud } = await edited()
  await cloud
    .books()
    .update('org_mas', { id: 1 }, { org_gst_type: 'composition', hide_org_print: 1, rc_start_pattern: 'RC/7', ownership_type: '4', org_type: null })
  await page.reload()
  await page.locator('#formHint button').click()
  await page.waitForSelector('#org_gst_type_hint', { visible: true })
  await page.waitForFunction(() => document.querySelectorAll('#bankContainer .record-card').length === 3)
  await page.waitForSelector('.swal2-popup', { hidden: true })
  const [before] = await cloud.books().query(org)
  await cloud.books().update('org_bank', { id: 3 }, { org_bank_branch_name: 'Gokulam' })
  await retype(page, '#bankContainer .record-card:nth-child(2) [name=org_bank_branch_name]', 'Jayalakshmipuram')
  await page.click('#addBankBtn')
  const words = ['Shree Lakshmi', 'Savings', 'Karnataka Bank', '0712500101', 'Mysuru', 'KARB0000712']
  for (const word of words) {
    await page.keyboard.type(word)
    await page.keyboard.press(word === 'Savings' ? 'Enter' : 'Tab') // the first chooses from a list, and the cursor goes on
  }
  cloud.misbehave('updateOrganisation_desk', 'drop', 1)
  await page.click('#saveOrganisationBtn')
  await answer(page, 'It may have been done all the same')
  const reloaded = page.waitForNavigation()
  await page.click('#saveOrganisationBtn')
  await told(page, 'Organisation saved')
  await reloaded
  expect((await cloud.books().query(org))[0]).toEqual(before)
  expect((await cloud.books().query(banks)).map(bank => Object.values(bank))).toEqual([
    [1, 'State Bank of India', 'Mysuru Main', 1],
    [2, 'Canara Bank', 'Jayalakshmipuram', 0],
    [3, 'HDFC Bank', 'Gokulam', 0],
    [4, 'Karnataka Bank', 'Mysuru', 0],
  ])
})

test('a bank account in use can’t be deleted, and an unused one is deleted at once', async () => {
  const { page, cloud } = await edited()
  const db = cloud.books()
  const [used] = await db.query<{ org_bank_id: number }>('SELECT org_bank_id FROM acc_det WHERE org_bank_id > 0 LIMIT 1')
  const unused = 3
  await db.update('acc_det', { org_bank_id: unused }, { org_bank_id: used!.org_bank_id })
  for (const table of ['pur_acc_det', 'exp_det', 'adv_det']) await db.update(table, { org_bank_id: unused }, { org_bank_id: used!.org_bank_id })
  const remove = async (id: number) => {
    await page.click(`#bankContainer .record-card:nth-child(${id}) [data-remove-card]`)
    await told(page, 'Delete this bank?')
    await page.keyboard.press('y')
  }
  await remove(used!.org_bank_id)
  await answer(page, 'Bank Already Used')
  expect(await db.query(banks)).toHaveLength(3)
  await page.type('#org_city', ' North')
  await remove(unused)
  await page.waitForFunction(() => document.querySelectorAll('#bankContainer .record-card').length === 2)
  expect((await db.query(banks)).map(({ id }) => id)).not.toContain(unused)
  expect(await page.evaluate('__unsavedGuardIsDirty()')).toBe(true) // the city isn't saved with it
})

test('an organisation that can’t be read is not opened for changes', async () => {
  const { page, cloud } = await openScreen('organisation')
  const before = await cloud.books().query(org)
  await page.waitForSelector('#formHint button')
  cloud.misbehave('getOrganisationById_desk', 'html')
  await page.click('#formHint button')
  await answer(page, 'Network error')
  expect([await value(page, '#org_id'), await page.$eval('#saveOrganisationBtn', button => button.textContent)]).toEqual(['', 'Add Organisation'])
  expect(await cloud.books().query(org)).toEqual(before)
  cloud.misbehave('*', 'drop')
  await page.reload()
  await told(page, 'This screen can’t open now') // an empty form would make a second organisation
})

test('a new organisation is sent with its logo as a file, after PAN, document numbers and PIN were checked', async () => {
  const { page, cloud, folder } = await openScreen('organisation')
  await page.waitForSelector('#formHint button')
  await page.type('#org_name', 'Shree Lakshmi Exports')
  for (const [list, option] of [
    ['ownership_type', '2'],
    ['org_type', '2'],
  ] as const)
    await page.$eval(`#${list}`, (box, option) => void ((box as HTMLSelectElement).value = option), option)
  await page.focus('#b2c_series_on')
  await page.keyboard.press('Space')
  await page.type('#b2c_start_pattern', 'INV-')
  const save = () => page.click('#saveOrganisationBtn')
  await save()
  await answer(page, 'B2C Invoice Continue From')
  await page.keyboard.type('7')
  await save()
  await answer(page, 'Invalid PIN Code')
  await page.keyboard.type('570001')
  await page.type('#org_gst', '33ABCPL1234F1Z5')
  await page.waitForSelector('#org_state_hint', { visible: true })

  const logo = join(folder, 'logo.png')
  const wide = await page.evaluate(() => Object.assign(document.createElement('canvas'), { width: 1000, height: 400 }).toDataURL().split(',')[1]!)
  writeFileSync(logo, Buffer.from(wide, 'base64'))
  const picker = (await page.$('#org_logo ~ [type=file]'))!
  await (picker as ElementHandle<HTMLInputElement>).uploadFile(logo)
  await page.waitForSelector('#org_logo ~ img', { visible: true })
  const size = await page.$eval('#org_logo ~ img', image =>
    (image as HTMLImageElement).decode().then(() => [(image as HTMLImageElement).naturalWidth, (image as HTMLImageElement).naturalHeight]),
  )
  expect(size).toEqual([512, 205])
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await save()
  await answer(page, 'Organisation saved')
  await save() // pressed again before the page has opened anew

  const { request } = cloud.log.find(({ endpoint }) => endpoint === 'addOrganisation_desk')!
  expect(Object.keys(request).slice(-5)).toEqual(['org_logo', 'user_id', 'user_type', 'desk_auth_key', 'secure_code'])
  expect(request.org_logo).toMatchObject({ name: 'logo.jpg', type: 'image/png' })
  const exports = { org_name: 'Shree Lakshmi Exports', state_code: 33, org_gst_type: 'regular', b2c_start_pattern: 'INV-7' }
  await told(page, '2 records')
  expect(await cloud.books().query(org)).toMatchObject([{}, exports])
})

test('a GSTIN decides the state also when the list of states can’t be read', async () => {
  const { page, cloud, origin } = await openScreen('login')
  cloud.misbehave('getStates_desk', 'refuse')
  await page.goto(`${origin}/organisation`)
  await page.waitForSelector('#formHint button')
  await page.type('#org_gst', '33ABCPL1234F1Z5')
  await page.waitForSelector('#org_state_hint', { visible: true })
  expect(await page.evaluate('OrgState.get()')).toBe(33)
})

test('a GSTIN decides the state also when the organisation is saved before the list of states has come', async () => {
  const { page, cloud, origin } = await openScreen('login')
  cloud.misbehave('getStates_desk', 'silent')
  await page.goto(`${origin}/organisation`)
  await page.waitForSelector('#formHint button')
  await page.type('#org_name', 'Shree Lakshmi Exports')
  await page.type('#org_pin', '600001')
  await page.type('#org_gst', '33ABCPL1234F1Z5')
  for (const list of ['ownership_type', 'org_type']) await page.select(`#${list}`, '2')
  await page.click('#saveOrganisationBtn')
  await told(page, 'Organisation saved')
  expect(await cloud.books().query(org)).toMatchObject([{}, { org_gst: '33ABCPL1234F1Z5', state_code: 33 }])
})

test('← leads from the list into the form, also when another tab beside it was open', async () => {
  const { page } = await edited()
  await page.click('[data-part=godowns]')
  await page.click('[data-pane=organisationList]')
  await page.focus('[data-pane=organisationList]') // as → does
  await page.keyboard.press('ArrowLeft')
  await page.waitForSelector('#org_name:focus')
})

test('a company that has just become a school opens with its details, also from the tab for godowns', async () => {
  const { page, cloud } = await openScreen('organisation')
  await page.locator('[data-part=godowns]').click()
  await cloud.books().update('org_mas', { id: 1 }, { org_type: 5 })
  await page.click('#godowns [data-edit-only]')
  await page.waitForSelector('[data-part=godowns]', { hidden: true })
  await page.waitForSelector('#org_name:focus')
})

test('godowns and their users are saved at once; schools have neither godowns nor logins for e-way bills', async () => {
  const { page, cloud } = await edited()
  await page.click('[data-part=godowns]')
  await page.waitForSelector('#godownContainer .record-card')
  await page.click('#addGodownBtn')
  await page.click('.record-card:nth-child(2) [data-save-card]')
  await answer(page, 'Missing Name')
  await page.waitForSelector('.record-card:nth-child(2) [name=godown_name]:focus')
  await page.keyboard.type(' Bannimantap Yard ')
  const save = async () => {
    await page.keyboard.down('Alt')
    await page.keyboard.press('s') // the godown's own save, not the organisation's
    await page.keyboard.up('Alt')
  }
  cloud.misbehave('addGodown_desk', 'lost', 1)
  await save()
  await answer(page, 'It may have been done all the same')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await save()
  await told(page, 'Godown saved')
  const [, yard, ...others] = await cloud.books().query<{ id: number; godown_name: string }>('SELECT id, godown_name FROM godown_mas ORDER BY id')
  expect(yard!.godown_name).toBe('Bannimantap Yard')
  expect(others).toEqual([])

  await page.click('[data-part=userGodowns]')
  await page.waitForSelector(`[data-user="5"] [value="${yard!.id}"]`)
  await page.click('[data-for=""][aria-label="Godown of Esha"]')
  await page.keyboard.type('Banni')
  await page.keyboard.press('Enter')
  await told(page, 'User assigned')
  expect(await cloud.books().query('SELECT godown_id FROM user_mas WHERE id = 5')).toEqual([{ godown_id: yard!.id }])

  cloud.misbehave('mapUserGodown_desk', 'refuse', 1)
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await page.click('[data-for=""][aria-label="Godown of Esha"]')
  await page.keyboard.type('Unass')
  await page.keyboard.press('Enter')
  await answer(page, 'The server refused this request')
  await page.waitForFunction(id => (document.querySelector('[data-user="5"]') as HTMLSelectElement).value === id, {}, String(yard!.id))

  await page.click('[data-part=godowns]')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await page.click('#godownContainer .record-card:nth-child(2) [data-remove-card]')
  await told(page, 'Delete this godown?')
  await page.keyboard.press('y')
  await answer(page, 'used in users')

  await page.$eval('#org_type', list => {
    ;(list as HTMLSelectElement).value = '5'
    list.dispatchEvent(new Event('change', { bubbles: true }))
  })
  await page.waitForSelector('#organisationForm', { visible: true })
  expect(await page.$$eval('.subtabs > [hidden]', tabs => tabs.map(tab => (tab as HTMLElement).dataset.part))).toEqual([
    'godowns',
    'userGodowns',
    'gstPortalLogins',
  ])
})

test.each([
  ['no record yet', null, {}],
  ['its city under another name', { org_city: '', city: 'Kochi' }, { org_city: 'Kochi' }],
])('pages get a company’s record from a server that has %s', (_, data, record) => {
  expect(organisation.getOrganisation.answer({ data } as never)).toMatchObject(record)
})
