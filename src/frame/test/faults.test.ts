import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('errors that nobody expected are told once, and the page tries again on request', async () => {
  const { page } = await openScreen('tax_master')
  await page.waitForSelector('td')
  await page.evaluate(() => {
    for (const text of ['first', 'second']) dispatchEvent(new ErrorEvent('error', { error: new Error(text) }))
  })
  expect(await (await page.waitForSelector('.fault'))!.evaluate(said => said.textContent)).toBe('Something on this page went wrong. Try again')
  await Promise.all([page.waitForNavigation(), page.click('.fault button')])
  await page.waitForSelector('td')
  expect(await page.$('.fault')).toBe(null)
})

test.each([
  ['sales_return', 'The customers and their bills could not be loaded'],
  ['purchaseorder', 'The products could not be loaded'],
])('%s says when the server’s replies bring nothing: %s', async (screen, text) => {
  const { page, cloud, origin } = await openScreen('login')
  cloud.misbehave('*', { status: 200, success: true })
  await page.goto(`${origin}/${screen}`)
  await page.waitForSelector(`.swal2-title ::-p-text(${text})`)
  cloud.behave()
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => !document.querySelector('.swal2-container') && document.activeElement?.matches('input'))
})

test('a button whose request gets no answer says why nothing happens', async () => {
  const { page, cloud } = await openScreen('hr_employees', { company: 'NIVRA2' })
  await page.locator('tr[data-rk] ::-p-text(Rekha Bhat)').click()
  await page.waitForSelector('.profile [data-tab-name=pay]')
  cloud.misbehave('harloEmployeeGet_desk', 'refuse')
  await page.locator('.profile button ::-p-text(Edit)').click()
  await page.waitForSelector('.say-toast.error')
  expect(await page.$('.record-popup')).toBeNull()
})
