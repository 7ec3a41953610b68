import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press as pressKeys, wait } from '../../test/press.ts'

const value = (page: Page, selector: string) => page.$eval(selector, box => (box as HTMLInputElement).value)
const told = (page: Page, text: string) => page.waitForSelector(`.swal2-popup ::-p-text(${text})`)
const press = (page: Page, name: string) => page.locator(`::-p-text(${name})`).click()
/** Waits for a row with this text. */
const listed = (page: Page, name: string) =>
  page.waitForFunction(wanted => [...document.querySelectorAll('#salesCustomerTableBody tr')].find(row => row.textContent!.includes(wanted)), {}, name)

test('a GSTIN chooses state and tax; a double click saves the party once, and the search finds it', async () => {
  const { page, cloud } = await openScreen('customer')
  await page.waitForFunction(() => document.querySelector('#state_id')!.children.length > 1)
  await page.type('#cus_name', 'Sri Murugan Stores')
  await page.type('#gst_num', '33AABCS1429B1Z5')
  await page.keyboard.press('Tab')
  const taxType = (wanted: string) => page.waitForFunction(wanted => (document.querySelector('#tax_type') as HTMLSelectElement).value === wanted, {}, wanted)
  await taxType('1')
  await page.click('#gst_num', { count: 3 })
  await page.keyboard.press('Backspace')
  await taxType('0') // as before the GSTIN, which was another party's
  await page.type('#gst_num', '33AABCS1429B1Z5')
  await taxType('1')
  await page.click('#saveCustomerBtn', { count: 2 })
  await listed(page, 'Sri Murugan Stores')
  const saved = await cloud.books().query('SELECT cus_name, state_name, tax_type, cus_cat FROM cus_mas WHERE gst_num = ?', '33AABCS1429B1Z5')
  expect(saved).toEqual([{ cus_name: 'Sri Murugan Stores', state_name: 'Tamil Nadu', tax_type: 1, cus_cat: 0 }])
  expect(cloud.log.filter(({ endpoint }) => endpoint === 'addCustomer_desk')).toHaveLength(1)

  await page.type('#salesSearchInput', 'murugan')
  for (const key of ['ArrowDown', 'Enter', 'Enter'] as const) await page.keyboard.press(key) // the row, its first button
  await page.waitForFunction(() => (document.querySelector('#cus_name') as HTMLInputElement).value === 'Sri Murugan Stores')

  // A click on another row asks before the typed address is lost.
  await page.type('#cus_addr', '12, Main Road')
  const editAnother = async () => {
    await press(page, 'CUSTOMER / SUPPLIER LIST')
    await page.click('#salesSearchInput', { count: 3 })
    await page.keyboard.type('kaveri')
    await (await (await listed(page, 'Kaveri Super Market')).asElement()!.$('[data-action=edit]'))!.click()
    await told(page, 'Discard changes?')
  }
  await editAnother()
  await page.keyboard.press('Escape')
  await page.waitForSelector('#cus_addr', { visible: true })
  expect(await value(page, '#cus_addr')).toBe('12, Main Road')
  await editAnother()
  await page.keyboard.press('y')
  await page.waitForFunction(() => (document.querySelector('#cus_name') as HTMLInputElement).value === 'Kaveri Super Market')
})

test('an add-on that waits for its save and its search finds the party at once', async () => {
  const { page } = await openScreen('customer')
  const rows = () => page.$$eval('#salesCustomerTableBody [data-rk]', all => all.map(row => row.textContent!))
  await page.waitForFunction(() => document.querySelector('#state_id')!.children.length > 1)
  await page.evaluate("cus_name.value = 'Ravi Stores'; saveCustomer()")
  expect(await rows()).toContainEqual(expect.stringContaining('Ravi Stores'))
  await page.evaluate("filterTable('salesCustomerTableBody', 'ravi stores')")
  expect(await rows()).toHaveLength(1)
})

test('Enter leads through the boxes to the Save button, and keys typed during the save open nothing in the list', async () => {
  const { page, cloud, host, windows } = await openScreen('customer')
  await page.waitForFunction(() => document.querySelector('#state_id')!.children.length > 1)
  await page.type('#cus_name', 'Ravi Stores\n9845012345\n12, Main Road\n570001')
  while (await page.evaluate(() => document.activeElement!.id !== 'saveCustomerBtn')) {
    const box = await page.evaluateHandle(() => document.activeElement)
    await wait(100) // an Enter that comes sooner counts as the last one's bounce
    await page.keyboard.press('Enter')
    await page.waitForFunction(box => document.activeElement !== box, {}, box) // another Enter could press the Save button
  }
  cloud.misbehave('checkCustomerDuplicate', 'drop', 1)
  await page.keyboard.press('Enter')
  await told(page, 'Not saved') // without an answer the name may be taken
  await page.keyboard.press('Enter')
  await page.waitForSelector('#saveCustomerBtn:focus')
  cloud.misbehave('addCustomer_desk', 'drop', 1)
  await page.keyboard.press('Enter')
  await told(page, 'It may have been done all the same')
  expect(JSON.parse(String(await host.ask('getLastCustomerSaveMessage', undefined, windows.main))).answer).toBe('Network error') // add-ons compare it
  await page.keyboard.press('Enter')
  await page.waitForSelector('#saveCustomerBtn:focus')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#salesCustomerTableBody tr.current')
  await page.keyboard.type('\n\n\n')
  expect(await value(page, '#cus_id')).toBe('')
  expect(await cloud.books().query('SELECT cus_phone, cus_addr, cus_pin FROM cus_mas WHERE cus_name = ?', 'Ravi Stores')).toEqual([
    { cus_phone: '9845012345', cus_addr: '12, Main Road', cus_pin: '570001' },
  ])
})

test('a new party is listed, whatever was searched for before, and Alt+N keeps it apart from the party in the form', async () => {
  const { page } = await openScreen('customer')
  await press(page, 'CUSTOMER / SUPPLIER LIST')
  await listed(page, 'Kaveri Super Market')
  await page.type('#salesSearchInput', 'kaveri')
  await (await (await listed(page, 'Kaveri Super Market')).asElement()!.$('[data-action=edit]'))!.click()
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#cus_id')!.value)
  await pressKeys(page, 'Alt+N')
  await page.waitForFunction(() => !document.querySelector<HTMLInputElement>('#cus_id')!.value)
  await page.type('#cus_name', 'Ravi Stores')
  await page.click('#saveCustomerBtn')
  await listed(page, 'Ravi Stores')
  await listed(page, 'Kaveri Super Market')
})

test('a party is not deleted when accounts use it, or when the server does not answer or refuses, and the user reads why', async () => {
  const { page, cloud } = await openScreen('customer')
  const parties = () => cloud.books().query('SELECT id FROM cus_mas WHERE del_flag = 0')
  const before = await parties()
  await press(page, 'CUSTOMER / SUPPLIER LIST')
  const remove = async () => (await (await listed(page, 'Kaveri Super Market')).asElement()!.$('[data-action=delete]'))!.click()
  await remove()
  await told(page, 'Not Allowed')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  cloud.misbehave('deleteCusValidation', 'html')
  await remove()
  await told(page, 'It could not be checked whether this is still in use')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  cloud.misbehave('deleteCusValidation', { status: 200, success: true, data: { delete_val: false } })
  cloud.misbehave('deleteCustomer_desk', { status: 400, success: false, message: 'Billed at another counter' })
  await remove()
  await told(page, 'This customer will be deleted')
  await page.click('.swal2-confirm')
  await told(page, 'Billed at another counter')
  expect(await parties()).toEqual(before)
})

test('changing a party asks for the password if the company has switched that on', async () => {
  const { page, cloud } = await openScreen('customer')
  await cloud.books().insert('app_settings', { name: 'edit_delete_pwd_enabled', value: '1' })
  await press(page, 'CUSTOMER / SUPPLIER LIST')
  const edit = async () => (await (await listed(page, 'Kaveri Super Market')).asElement()!.$('[data-action=edit]'))!.click()
  await edit()
  await told(page, 'Enter Edit')
  await page.keyboard.press('Escape')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  expect(await value(page, '#cus_id')).toBe('')
})

test('a school enters students with their class, and a changed student stays a student of it', async () => {
  const { page, cloud, origin } = await openScreen('login')
  await cloud.books().update('org_mas', { id: 1 }, { org_type: 0, org_gst: '' })
  cloud.misbehave('getClasses_desk', 'html', 1)
  await page.goto(`${origin}/customer`)
  await told(page, 'This screen can’t open now') // without the classes a save would take a student out of his
  await page.keyboard.press('y')
  await page.waitForFunction(() => document.querySelector('#listTabText')?.textContent === 'STUDENT LIST')
  await page.type('#cus_name', 'Ananya Krishnamurthy')
  await page.type('#roll_no', '17')
  await page.click('[data-for=class_id]')
  await page.keyboard.type('class 7')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Krishnamurthy B. S.')
  await page.click('#saveCustomerBtn')
  await listed(page, 'Ananya Krishnamurthy17Class 7Krishnamurthy B. S.')

  const namesake = await cloud.books().insert('cus_mas', { cus_name: 'Ananya Krishnamurthy', cus_cat: 3, class_id: 4, cus_pr_type: 2 })
  await page.goto(`${origin}/customer?edit=${namesake}`)
  await page.waitForFunction(() => (document.querySelector('#cus_id') as HTMLInputElement).value !== '')
  await page.type('#roll_no', '18')
  await page.click('#saveCustomerBtn')
  await listed(page, 'Ananya Krishnamurthy18Class 2')
  await cloud.books().update('org_mas', { id: 1 }, { org_type: 5 }) // its form has no box for the class
  await page.goto(`${origin}/customer?edit=${namesake}`)
  await page.waitForFunction(() => (document.querySelector('#cus_id') as HTMLInputElement).value !== '')
  await page.type('#cus_city', 'Mysuru')
  await page.click('#saveCustomerBtn')
  await page.waitForSelector('#salesCustomerList', { visible: true })
  const saved = await cloud.books().query('SELECT cus_cat, cus_pr_type, roll_no, class_id, cus_city FROM cus_mas WHERE id = ?', namesake)
  expect(saved).toEqual([{ cus_cat: 3, cus_pr_type: 0, roll_no: '18', class_id: 4, cus_city: 'Mysuru' }])
})

test('students are entered without batches when the server has none', async () => {
  const { page, cloud, origin } = await openScreen('login', { company: 'NIVRA4' })
  cloud.misbehave('getBatches_desk', 404)
  await page.goto(`${origin}/studentcreate`)
  await page.waitForFunction(() => document.querySelector('#class_id')!.children.length > 1)
  await page.type('#cus_name', 'Ananya Krishnamurthy')
  await page.type('#cus_addr', '4, Mall Road')
  await page.type('[data-for=state_id]', 'Kerala')
  await page.keyboard.press('Enter')
  await page.click('#saveCustomerBtn')
  const saved = () => cloud.books('NIVRA4').query('SELECT cus_cat, batch_id FROM cus_mas WHERE cus_name = ?', 'Ananya Krishnamurthy')
  await expect.poll(saved, { timeout: 10_000 }).toEqual([{ cus_cat: 3, batch_id: 0 }])
})

test('a state that is typed before the list of states has arrived is chosen afterwards', async () => {
  const { page, host, origin } = await openScreen('home')
  const { ask } = host
  let answer = () => {}
  const late = new Promise<void>(done => void (answer = done))
  host.ask = async (name, ...given) => {
    const outcome = await ask(name, ...given)
    if (name === 'getStates') await late
    return outcome
  }
  await page.goto(`${origin}/customer`)
  await page.locator('[data-for=state_id]').click()
  await page.keyboard.type('tamil nadu')
  await page.keyboard.press('Tab')
  answer()
  await page.waitForSelector('#state_id option:nth-child(3)')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('[data-for=state_id]')!.value === 'Tamil Nadu')
  expect(await page.$eval('#tax_type', list => (list as HTMLSelectElement).value)).toBe('1')
})
