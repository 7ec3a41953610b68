import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('a screen without the answers that it needs opens when they come, or the user leaves it', async () => {
  const { page, cloud, origin } = await openScreen('login')
  cloud.misbehave('getSettings', 'refuse', 4) // each reading asks twice
  await page.goto(`${origin}/product`)
  const asked = () => page.waitForSelector('.swal2-cancel', { visible: true })
  await asked()
  expect(await page.$eval('.swal2-popup', popup => popup.textContent)).toContain('This screen can’t open now')
  await Promise.all([page.waitForNavigation(), page.keyboard.press('Y')])
  await asked()
  await page.keyboard.press('N')
  await page.waitForFunction(() => location.pathname === '/home')
  await page.goto(`${origin}/product`)
  await page.waitForSelector('#productForm')
})

test('a screen that opened with the facts of last time is loaded again when these have changed', async () => {
  const { page, origin } = await openScreen('product')
  const offersHsn = () => page.waitForSelector('#hsn_code', { visible: true })
  await offersHsn()
  await page.evaluate(() => {
    localStorage['known.productFacts'] = JSON.stringify({ ...JSON.parse(localStorage['known.productFacts']), gst: false })
  })
  await page.goto(`${origin}/product`).catch(() => {}) // it may load again before it has loaded
  await offersHsn()
})
