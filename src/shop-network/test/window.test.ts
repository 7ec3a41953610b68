import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { aShopServer } from './a-shop-server.ts'

test('a user connects a counter by keys; from then on it works through the Shop Server, and every page says how that is', async () => {
  const shop = await aShopServer()
  await shop.books.books().update('user_mas', { id: 1 }, { desk_auth_key: 'key-1' })
  const { page, origin, cloud } = await openScreen('shop-network', { shopPlace: shop.shopPlace })
  const says = (selector: string, text: string) =>
    page.waitForFunction((selector, text) => document.querySelector(selector)?.textContent?.includes(text), {}, selector, text)
  await says('#setupNote', 'The Shop Server needs a Windows 10/11 PC or a Mac')
  await page.focus('#btnFind')
  await press(page, 'Enter')
  await page.waitForSelector('#foundList button:focus')
  await press(page, 'Enter')
  await page.keyboard.type(shop.pairing.pairCode().code)
  await press(page, 'Enter')
  await says('.swal2-html-container', 'Connected to the Shop Server')
  await press(page, 'Enter')
  await says('#uReach', 'Connected')

  const before = cloud.log.length
  await page.goto(`${origin}/home`)
  await says('#shopStatusChip', 'Shop Network · online')
  await page.waitForFunction(() => document.querySelector('#navbarTitle')?.textContent)
  expect(cloud.log.slice(before).map(({ endpoint }) => endpoint)).toEqual([])
  expect(shop.asked).toContain('getDashboardStats_desk')
  await page.goto(`${origin}/billing`)
  await page.waitForSelector('#shopStatusChip')

  const opened = new Promise<string>(done => page.once('popup', popup => done(popup!.url())))
  await page.keyboard.down('Control')
  await page.keyboard.down('Alt')
  await page.keyboard.press('KeyN')
  await page.keyboard.up('Alt')
  await page.keyboard.up('Control')
  expect(await opened).toBe(`${origin}/shop-network`)
  await page.goto(`${origin}/login`)
  await says('#shopStatusChip', 'Shop Network · online')
})
