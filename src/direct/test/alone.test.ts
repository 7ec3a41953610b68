import { expect, test } from 'vitest'
import { alone } from '../../../practice-cloud/alone.ts'
import type { PracticeCloud } from '../../../practice-cloud/cloud.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('a company without a cloud finds nothing on its pages that needs one, and its goods travel all the same', async () => {
  const cloud = await alone('NIVRA3')
  const { page, origin } = await openScreen('home', { company: 'NIVRA3', cloud: cloud as unknown as PracticeCloud })
  const seen = (selector: string) => page.$$eval(selector, found => found.filter(element => element.checkVisibility()).length)
  const open = async (name: string) => {
    await page.goto(`${origin}/${name}`)
    await page.waitForNetworkIdle({ idleTime: 150 })
  }
  await page.waitForSelector('.tile:not([hidden])')
  expect(await page.$$eval('#sidebarMenu [data-menu=community]:not(.menu-role-hidden), #deletealldata:not([hidden])', found => found.length)).toBe(0)

  await open('billing')
  expect([await seen('#vehicleBtn'), await seen('#generateEwayBtn, #generateEinvoiceBtn')]).toEqual([1, 0])
  await press(page, 'F9')
  await page.waitForSelector('#vehicleModal.show')
  await open('organisation')
  await press(page, 'Alt+N')
  await page.waitForSelector('#org_gst')
  expect(await seen('.fetches, [data-part=onlineOrderQr], [data-part=gstPortalLogins]')).toBe(0)
  await open('table_master')
  expect([await seen('#addTableBtn'), await seen('#allQrBtn, [data-does=qr]')]).toEqual([1, 0])
  await open('route_master')
  expect(await page.$eval('.map-lost', said => said.textContent)).toBe('The map comes with the cloud, or from the address in the setting NIVRA_TILES.')

  await press(page, 'Control+Alt+N')
  await expect.poll(() => page.$eval('body', body => body.textContent)).toContain('All PCs of this company work on its own database.')
  expect(cloud.inVain).toEqual([])
})
