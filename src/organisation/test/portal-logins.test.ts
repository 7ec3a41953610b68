import { expect, test } from 'vitest'
import { practicePassword } from '../../../practice-cloud/logins.ts'
import { openScreen } from '../../test/open-screen.ts'

test('an owner stores the login for both tax portals, and its password is never sent back', async () => {
  const { page, cloud, origin } = await openScreen('login', { as: 4 })
  const told = (text: string) => page.waitForSelector(`::-p-text(${text})`, { visible: true })
  const openPane = async () => {
    await page.locator('[data-part=gstPortalLogins]').click()
    await page.locator('#gpcHint button').click()
  }
  cloud.misbehave('getGstPortalCreds_desk', 404, 1)
  await page.goto(`${origin}/organisation`)
  await openPane()
  await page.waitForSelector('#gpcEwbStatus ::-p-text(doesn’t offer this)') // nobody knows whether one is stored
  await page.reload()
  await openPane()
  await page.waitForSelector('#gpcEwbStatus ::-p-text(Not stored)')
  await page.locator('#gpcEwbUser').fill('shree_api')
  await page.keyboard.press('Enter')
  await told('Enter the E-Way Bill password')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#gpcEwbPass:focus')
  await page.keyboard.type(practicePassword)
  await page.keyboard.press('Enter')
  await told('Login saved')
  const shown = () => page.$eval('#gpcEwbPass', box => [(box as HTMLInputElement).value, (box as HTMLInputElement).placeholder])
  expect(await shown()).toEqual(['', '•••••••• saved — type to change'])
  const kept = () => cloud.books().query('SELECT ewb_username, ewb_password, einv_username FROM portal_login')
  expect(await kept()).toEqual([{ ewb_username: 'shree_api', ewb_password: practicePassword, einv_username: 'shree_api' }])

  await page.click('#gpcEwbUser', { clickCount: 3 })
  await page.keyboard.type('other_api')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#gpcEwbUser')!.value === 'other_api' && !document.querySelector('.swal2-popup'))
  expect(await kept()).toEqual([{ ewb_username: 'other_api', ewb_password: practicePassword, einv_username: 'other_api' }])
  await page.click('#gpcEinvClear')
  await told('Remove saved E-Invoice login?')
  await page.keyboard.press('y')
  await told('E-Invoice login removed')
  expect(await kept()).toMatchObject([{ ewb_username: 'other_api', einv_username: '' }])
})
