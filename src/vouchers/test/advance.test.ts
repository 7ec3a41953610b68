import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { saveAdvance } from '../../books/advances.ts'
import { rebook } from '../../books/balances.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { today } from '../../toolkit/rules/calendar.ts'

test('an advance is entered, corrected and deleted, and the ledgers follow each time', async () => {
  const { page, cloud } = await openScreen('advance')
  const db = cloud.books()
  await page.waitForSelector('#cus_id option[value="1001"]')
  const isShown = (text: string) => page.waitForFunction(wanted => document.querySelector('#list')!.textContent!.includes(wanted), {}, text)
  const saved = async () =>
    (
      await db.query(
        'SELECT a.adv_amt, d.in_cash, d.in_bank FROM adv_pay a JOIN adv_det d ON d.adv_id = a.id AND d.del_flag = 0 WHERE a.del_flag = 0 ORDER BY a.id DESC LIMIT 1',
      )
    )[0]

  await page.waitForFunction(() => document.activeElement?.id === 'adv_date')
  await page.keyboard.press('Enter') // to the customer
  await page.keyboard.type('gane')
  await page.keyboard.press('Enter') // and on to the amount
  await page.keyboard.type('1400')
  await page.locator('#adv_cash').fill('1400')
  await page.locator('#adv_amt').fill('1300')
  const parts = () => page.$$eval('#adv_cash, #adv_bank', boxes => boxes.map(box => (box as HTMLInputElement).value))
  expect(await parts()).toEqual(['1300.00', '0']) // all of it still comes in cash
  await page.locator('#adv_cash').fill('900')
  expect(await parts()).toEqual(['900', '0'])
  await page.locator('#adv_amt').fill('1500')
  await page.locator('#adv_cash').fill('1000')
  await page.select('#org_bank_id', '')
  await page.locator('#saveBtn').click()
  await page.waitForSelector('.swal2-popup ::-p-text(Please select a bank)')
  await press(page, 'Enter')
  await page.select('#org_bank_id', '2')
  await page.locator('#saveBtn').click()
  await isShown('₹1,500.00')
  expect(await saved()).toEqual({ adv_amt: 1500, in_cash: 1000, in_bank: 500 })
  expect(await disagreements(db)).toEqual([])

  await page.locator('#list [data-fold]').click()
  await page.locator('#list [data-action=edit]').click()
  await page.waitForFunction(() => document.querySelector('#saveBtn')!.textContent === 'Update Advance')
  await page.locator('#adv_amt').fill('1200')
  await press(page, 'Control+s')
  await isShown('₹1,200.00')
  expect(await saved()).toEqual({ adv_amt: 1200, in_cash: 0, in_bank: 1200 })
  expect(await disagreements(db)).toEqual([])

  const edit = async () => {
    await page.locator('#list [data-action=edit]').click() // the group of its day is still open
    await page.waitForFunction(() => document.querySelector('#saveBtn')!.textContent === 'Update Advance')
  }
  await edit()
  await page.locator('#adv_cash').fill('1200')
  await page.locator('#saveBtn').click()
  await page.waitForFunction(() => document.querySelector('#saveBtn')!.textContent !== 'Update Advance')
  await edit()
  await page.locator('#adv_amt').fill('1300')
  await page.locator('#saveBtn').click()
  await isShown('₹1,300.00')
  expect(await saved()).toEqual({ adv_amt: 1300, in_cash: 1300, in_bank: 0 }) // it was received in cash, and still is
  expect(await disagreements(db)).toEqual([])

  await page.locator('#list [data-action=delete]').click()
  await page.locator('.swal2-confirm').click()
  await page.waitForFunction(() => !document.querySelector('#list')!.textContent!.includes('₹1,300.00'))
  expect(await disagreements(db)).toEqual([])
})

test('an advance that an overpaid supplier has shows his name when a ledger opens it', async () => {
  const { page, cloud } = await openScreen('home')
  const db = cloud.books()
  const [supplier] = await db.query<{ id: number; cus_name: string }>('SELECT id, cus_name FROM cus_mas WHERE cus_cat = 1 AND del_flag = 0 LIMIT 1')
  const left = { adv_date: today(new Date()), per_sub_id: 12, cus_id: supplier!.id, in_cash: 300, in_bank: 0 }
  const id = await rebook(db, 'advancePaid', null, () => saveAdvance(db, null, left))
  await page.goto(page.url().replace('home', `advance?edit=${id}`))
  await page.waitForFunction(name => (document.querySelector('#adv_name') as HTMLInputElement | null)?.value === name, {}, supplier!.cus_name)
})

test('an employee’s advance stays his when it is corrected by a user who may not see the employees', async () => {
  const { page, cloud } = await openScreen('home')
  const db = cloud.books()
  const paid = { adv_date: today(new Date()), per_sub_id: 32, cus_id: 1, in_cash: 300, in_bank: 0 }
  const id = await rebook(db, 'employeeAdvance', null, () => saveAdvance(db, null, paid))
  cloud.misbehave('getEmployees', 'refuse')
  await page.goto(page.url().replace('home', `advance?type=32&edit=${id}`))
  await page.waitForFunction(() => (document.querySelector('#emp_id') as HTMLSelectElement | null)?.value === '1')
  await page.locator('#adv_amt').fill('400')
  await page.locator('#saveBtn').click()
  await page.waitForFunction(() => document.querySelector('#list')!.textContent!.includes('₹400.00'))
  expect(await db.query('SELECT cus_id, adv_amt FROM adv_pay WHERE id = ?', id)).toEqual([{ cus_id: 1, adv_amt: 400 }])
})

test('an amount typed before the guest of a booking is chosen isn’t taken for the date', async () => {
  const { page, cloud, origin } = await openScreen('login', { company: 'NIVRA3' })
  cloud.misbehave('getCustomersadvance_desk', 'slow')
  await page.goto(`${origin}/advance?type=13&cus=1008&cusName=Fathima+Begum&from=booking`)
  await page.waitForFunction(() => document.activeElement?.id === 'adv_date')
  await page.keyboard.type('1500')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#adv_amt')!.value.replace(',', '') === '1500')
  expect(await page.$eval('#adv_date', box => (box as HTMLInputElement).value)).toBe(today(new Date()))
})
