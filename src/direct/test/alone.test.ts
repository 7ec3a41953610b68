import { expect, test } from 'vitest'
import { alone } from '../../../practice-cloud/alone.ts'
import type { PracticeCloud } from '../../../practice-cloud/cloud.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('a company without a cloud sees nothing on its pages that needs one, and can still note how its goods travel', async () => {
  const cloud = await alone('NIVRA3')
  const { page, origin } = await openScreen('home', { company: 'NIVRA3', cloud: cloud as unknown as PracticeCloud })
  const open = async (name: string, sign: string) => {
    await page.goto(`${origin}/${name}`)
    await page.waitForSelector(sign)
  }
  const there = (selector: string) => page.$$eval(selector, found => found.map(({ outerHTML }) => outerHTML))
  await page.waitForSelector('.tile:not([hidden])')
  expect(await there('#sidebarMenu [data-menu=community]:not(.menu-role-hidden), #deletealldata:not([hidden])')).toEqual([])

  await open('billing', '#vehicleBtn')
  expect(await there('#generateEwayBtn, #einvoiceActionGroup:not([hidden])')).toEqual([])
  await press(page, 'F9')
  await page.waitForSelector('#vehicleModal.show')
  await open('organisation', '#org_gst')
  expect(await there('.fetches, [data-part=onlineOrderQr], [data-part=gstPortalLogins]')).toEqual([])
  await open('table_master', '#addTableBtn:not([hidden])')
  expect(await there('#allQrBtn, [data-does=qr]')).toEqual([])
  await cloud.books().insert('app_settings', { name: 'dinein_enabled', value: '1' })
  await page.evaluate(() => localStorage.setItem('nivra_pos_mode', '1'))
  await open('billing', '.table-card')
  await page.click('.table-card')
  await page.waitForSelector('.waiters [data-does=none]')
  expect(await there('.waiters [data-does=phones]')).toEqual([])
  await open('chart', '#salesMap')
  expect(await there('#salesMap:not([hidden]), #purchaseMap:not([hidden])')).toEqual([])
  await open('route_master', '.map-lost')
  expect(await page.$eval('.map-lost', said => said.textContent)).toBe('The map comes with the cloud, or from the address in the setting NIVRA_TILES.')

  await press(page, 'Control+Alt+N')
  await expect.poll(() => page.$eval('body', body => body.textContent)).toContain('All PCs of this company work on its own database.')
  expect(cloud.inVain).toEqual([])
})
