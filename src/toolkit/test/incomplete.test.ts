import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('a form names the first box that is missing, on whichever step, and moves the cursor there', async () => {
  const { page } = await openScreen('product')
  await page.waitForSelector('#prod_name:focus')
  const lacks = async (text: string) => {
    await press(page, 'Alt+S')
    await page.waitForSelector(`.pg-msg ::-p-text(${text})`)
    expect(await page.$$eval('.pg-msg', all => all.length)).toBe(1)
  }
  await lacks('Product Name is missing')
  await page.keyboard.type('Soap') // the cursor is in the box
  await lacks('HSN code is missing')
  await page.keyboard.type('3401')
  await lacks('UOM is missing')
  await page.keyboard.type('Nos')
  await page.keyboard.press('Enter')
  await lacks('Tax is missing')
  expect(await page.evaluate(() => (document.activeElement as HTMLElement).dataset.for)).toBe('tax_id')
})

test('a date outside the financial year is corrected before the entry is saved', async () => {
  const { page } = await openScreen('journal_entry', { now: '2026-12-10T06:00Z' })
  await page.waitForSelector('#jv_date')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#jv_date')!.max === '2027-03-31')
  await page.focus('#jv_date')
  await page.keyboard.type('05042027')
  await press(page, 'Alt+S')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#jv_date')!.value === '2027-03-31')
})

test('in a long form, the first missing box comes into view with its message, and the first box with the cursor', async () => {
  const { page } = await openScreen('organisation')
  await page.locator('#addBankBtn').click()
  await page.type('#org_name', 'Shree Lakshmi Exports')
  for (const list of ['ownership_type', 'org_type']) await page.$eval(`#${list}`, box => void ((box as HTMLSelectElement).value = '2'))
  await page.focus('#org_name')
  await page.evaluate(() => scrollTo(0, 0))
  await press(page, 'Alt+S')
  const message = await page.waitForSelector('.pg-msg ::-p-text(Account Holder Name is missing)')
  expect(await message!.isIntersectingViewport({ threshold: 1 })).toBe(true)
  await press(page, 'Alt+N')
  const name = await page.waitForSelector('#org_name:focus')
  expect(await name!.isIntersectingViewport({ threshold: 1 })).toBe(true)
})
