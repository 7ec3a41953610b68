import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openScreen } from '../../test/open-screen.ts'

test('a contra between two banks needs the second bank, and moves the money in the books', async () => {
  const { page, cloud } = await openScreen('contra')
  const db = cloud.books()
  await page.waitForFunction(() => document.activeElement?.matches('[data-for=contra_stat]'))
  await page.select('#contra_stat', '2')
  await page.select('#contra_bank', '1')
  await page.locator('#contra_amt').fill('2500')
  await page.locator('#saveBtn').click()
  await page.waitForSelector('.swal2-popup ::-p-text(Fill all fields correctly)')
  await page.locator('.swal2-confirm').click()
  await page.select('#to_bank', '2')
  await page.locator('#saveBtn').click()
  await page.waitForFunction(() => document.querySelector('[data-pane=listContra]')!.textContent!.includes('2 records'))

  expect(await db.query('SELECT contra_stat, contra_amt, from_bank, to_bank FROM contra_mas ORDER BY id DESC LIMIT 1')).toEqual([
    { contra_stat: 2, contra_amt: 2500, from_bank: 1, to_bank: 2 },
  ])
  expect(await disagreements(db)).toEqual([])
})

test('a company without a bank account is told that it needs one', async () => {
  const { page, cloud, origin } = await openScreen('login')
  await cloud.books().update('org_bank', {}, { del_flag: 1 })
  await page.goto(`${origin}/contra`)
  await page.locator('#contra_amt').fill('2500')
  await page.locator('#saveBtn').click()
  await page.waitForSelector('.swal2-popup ::-p-text(There is no bank account yet)')
})

test('a To date before its From date is refused, and the list keeps its rows; a date that is still being typed is not refused', async () => {
  const { page } = await openScreen('contra')
  await page.locator('[data-pane=listContra]').click()
  await page.waitForSelector('#listContra tr[data-id]')
  await page.focus('#contra_from_date')
  await page.keyboard.type('01122026')
  await page.focus('#contra_to_date')
  await page.keyboard.type('01112026')
  await page.waitForSelector('.swal2-popup ::-p-text(From date cannot be after To date.)')
  await page.waitForNetworkIdle({ idleTime: 200 })
  expect(await page.$$eval('#contra_from_date, #contra_to_date', boxes => boxes.map(box => (box as HTMLInputElement).value))).toEqual(['2026-12-01', ''])
  expect(await page.$('#listContra tr[data-id]')).not.toBeNull()

  await page.locator('.swal2-confirm').click()
  await page.waitForFunction(() => document.activeElement?.id === 'contra_to_date' && !document.querySelector('.swal2-popup'))
  await page.keyboard.type('15122026')
  await page.focus('#contra_from_date')
  await page.keyboard.type('10122026')
  await page.focus('#contra_to_date')
  await page.keyboard.type('201226') // 02/12 for a moment, which is before From, and the year 26 until the box is left
  await page.focus('#contraSearch')
  await page.waitForNetworkIdle({ idleTime: 200 })
  expect([await page.$eval('#contra_to_date', box => (box as HTMLInputElement).value), await page.$('.swal2-popup')]).toEqual(['2026-12-20', null])
})
