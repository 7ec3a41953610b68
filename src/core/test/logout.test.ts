import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

const says = (page: Page, title: string) => page.waitForFunction(title => document.querySelector('.swal2-title')?.textContent === title, {}, title)
async function answer(page: Page, question: string, key: 'Y' | 'N') {
  await says(page, question)
  await page.keyboard.press(key)
}
const logout = async (page: Page) => {
  await page.click('#logoutBtn')
  await answer(page, 'Logout?', 'Y')
}

test('logging out ends the login on this PC and on the server', async () => {
  const { page, cloud, host } = await openScreen('home', { as: 2 })
  await logout(page)
  await page.waitForFunction(() => location.pathname === '/login')
  expect([host.session.checkLocalLogin(), host.session.getSecureCode()]).toEqual([false, 'NIVRA1'])
  const control = await page.createCDPSession()
  const wayBack = async () => (await control.send('Page.getNavigationHistory')).entries
  await expect.poll(wayBack).toHaveLength(1) // none to the pages of whoever was here
  expect(await cloud.books().query('SELECT desk_auth_key FROM user_mas WHERE id = 2')).toEqual([{ desk_auth_key: null }])
})

test.each(['drop', 'silent'] as const)('without the server (%s) the login on this PC ends all the same, and the page says so before it goes', async fault => {
  const { page, cloud, host } = await openScreen('home')
  cloud.misbehave('logout_desk', fault)
  await logout(page)
  await says(page, 'Logged out on this PC')
  expect(await page.$eval('.swal2-html-container', said => said.textContent)).toBe('The server has not confirmed it: Network error')
  expect([new URL(page.url()).pathname, host.session.checkLocalLogin()]).toEqual(['/home', false])
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => location.pathname === '/login')
})

test('a user who stays for unsaved entries stays logged in', async () => {
  const { page, cloud, host } = await openScreen('customer')
  await page.waitForSelector('#cus_name')
  await page.type('#cus_name', 'Anand Stores')
  await logout(page)
  await answer(page, 'Leave without saving?', 'N')
  await page.waitForFunction(() => !document.querySelector('.swal2-container'))
  expect([host.session.checkLocalLogin(), cloud.log.some(({ endpoint }) => endpoint === 'logout_desk')]).toEqual([true, false])
  await logout(page)
  await answer(page, 'Leave without saving?', 'Y')
  await page.waitForFunction(() => location.pathname === '/login')
})

test('a save into a locked year is explained on the page', async () => {
  const { page, cloud } = await openScreen('home')
  cloud.misbehave('saveSettings', 'locked')
  await page.evaluate(() => Promise.all([1, 2].map(() => fetch('/host/saveSettings', { method: 'POST', body: '{}' }))))
  await says(page, 'Financial year locked')
  expect(await page.$eval('.swal2-html-container', said => said.textContent)).toMatch(/^Entry not saved — financial year is read-only.*is locked$/)
})
