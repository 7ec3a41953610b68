import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { asCloud, openOwn, password } from './own.ts'

test('the login says why a database can’t be used and can try again; the right name and password then open Home', async () => {
  const own = await openOwn({ on: '' })
  const fault = own.road.fault!
  let isAway = true
  const road = { ...own.road, fault: async () => (isAway ? 'The company’s database can’t be reached. Is its server switched on?' : fault()) }
  await own.login('meena')
  const { page, host } = await openScreen('index', { as: null, cloud: asCloud({ ...own, road }) })
  const said = () => page.$eval('#message', message => message.textContent)
  await expect.poll(said).toContain('Is its server switched on?')
  isAway = false
  await page.keyboard.press('Enter')
  await page.waitForSelector('#signIn.active')

  const enter = async (typed: string) => {
    await page.keyboard.type(typed)
    await page.keyboard.press('Enter')
  }
  await enter('meena')
  await enter('monsoon')
  await expect.poll(said).toBe('Invalid credentials')
  await enter(password)
  await page.waitForFunction(() => location.pathname !== '/index')
  expect(host.session.getUserDetails()).toMatchObject({ user_type: 1 })
  expect(await own.db.query('SELECT stat FROM user_mas')).toEqual([{ stat: 1 }])
})
