import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

const told = (page: Page, text: string) => page.waitForSelector(`::-p-text(${text})`, { visible: true })
const closed = (page: Page) => page.waitForSelector('.swal2-popup', { hidden: true })
/** Returns the financial year whose row has the cursor. */
const onYear = (page: Page, fy: string) => page.waitForFunction(fy => document.activeElement?.querySelector('td')?.textContent === fy, {}, fy)
const activeYears = async (db: Awaited<ReturnType<typeof openScreen>>['cloud']) =>
  (await db.books().query('SELECT fy FROM fy_mas WHERE active = 1')).map(({ fy }) => fy)

test('another year is activated by keys, and the title bar shows it', async () => {
  const { page, cloud } = await openScreen('fy_master')
  const [{ fy: now }, { fy: before }] = (await cloud.books().query<{ fy: string }>('SELECT fy FROM fy_mas ORDER BY from_dt DESC')) as [
    { fy: string },
    { fy: string },
  ]
  await onYear(page, now)
  await page.click('h1')
  await page.keyboard.press('ArrowUp') // back to the list
  await onYear(page, now)
  await page.keyboard.press('ArrowUp') // the first row keeps the cursor
  await page.keyboard.press('Enter') // it is active already
  await page.keyboard.press('ArrowDown')
  await onYear(page, before)
  await page.keyboard.press('Enter')
  await told(page, `Make FY ${before} active?`)
  cloud.misbehave('setActiveFy_desk', 'refuse', 1)
  await page.keyboard.press('Enter')
  await told(page, 'Could not change')
  expect(await activeYears(cloud)).toEqual([now])
  await page.keyboard.press('Enter')
  await closed(page)
  await onYear(page, before)
  await page.keyboard.press('Enter')
  await told(page, `Make FY ${before} active?`)
  cloud.misbehave('setActiveFy_desk', 'lost', 1) // the year is active all the same
  await page.keyboard.press('Enter')
  await told(page, 'It may have been done all the same')
  await page.keyboard.press('Enter')
  await closed(page)
  await told(page, `Today falls in FY ${now}, but FY ${before} is active.`)
  await page.waitForFunction(fy => document.querySelector('#activeYear')!.textContent === fy, {}, before)
  expect(await activeYears(cloud)).toEqual([before])
})

test('a missing year can be added, but not by users who may only see the years', async () => {
  const { page, cloud } = await openScreen('fy_master')
  await page.waitForSelector('#addFyBtn', { visible: true })
  const [first] = await cloud.books().query<{ from_dt: string }>('SELECT from_dt FROM fy_mas ORDER BY from_dt')
  await page.keyboard.down('Alt')
  await page.keyboard.press('n')
  await page.keyboard.up('Alt')
  await page.waitForSelector('#fyModal.show')
  const wanted = Number(first!.from_dt.slice(0, 4)) - 1
  expect(await page.$eval('#fyStart', list => (list as HTMLSelectElement).value)).toBe(String(wanted))
  await page.keyboard.down('Alt')
  await page.keyboard.press('s')
  await page.keyboard.up('Alt')
  await told(page, 'added')
  const [added] = await cloud.books().query<{ fy: string; active: number }>('SELECT fy, active FROM fy_mas WHERE from_dt = ?', `${wanted}-04-01`)
  expect(added!.active).toBe(0)
  await onYear(page, added!.fy)

  await cloud.books().update('user_mas', { id: 1 }, { user_type: 3 })
  await page.reload()
  await page.waitForSelector('#fyList tr:focus')
  expect(await page.evaluate(() => [...document.querySelectorAll<HTMLElement>('#page button')].filter(button => button.checkVisibility()).length)).toBe(0)
})

test('entry pages say when another year than today’s is active, and lead managers to the page that changes it', async () => {
  const { page, cloud, origin } = await openScreen('login')
  const [today, before] = (await cloud.books().query<{ id: number; fy: string }>('SELECT id, fy FROM fy_mas ORDER BY from_dt DESC')) as [
    { id: number; fy: string },
    { id: number; fy: string },
  ]
  await cloud.books().update('fy_mas', {}, { active: 0 })
  await cloud.books().update('fy_mas', { id: before.id }, { active: 1 })
  await page.goto(`${origin}/contra`)
  await told(page, `Today falls in FY ${today.fy}, but FY ${before.fy} is active.`)
  await page.locator('.year-hint button').click()
  await told(page, `Make FY ${today.fy} active?`)
  await page.keyboard.press('Enter')
  await told(page, `FY ${today.fy} is now active`)
  await page.goto(`${origin}/contra`)
  await page.waitForFunction(() => (document.querySelector('#contra_date') as HTMLInputElement)?.max)
  expect(await page.$('.year-hint')).toBeNull()
})
