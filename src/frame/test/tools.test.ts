import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

/** "Alt+Shift+C" */
async function press(page: Page, keys: string) {
  const [key, ...held] = keys.split('+').reverse()
  for (const other of held) await page.keyboard.down(other as 'Alt')
  await page.keyboard.press(key as 'C')
  for (const other of held) await page.keyboard.up(other as 'Alt')
}
const text = (page: Page, selector: string) => page.$eval(selector, element => element.textContent)

test('the calculator opens by a key, keeps the keys from the screen behind, and gives the cursor back', async () => {
  const { page } = await openScreen('billing')
  await page.waitForSelector('#productSearch')
  await page.focus('#productSearch')
  await press(page, 'Alt+Shift+C')
  await page.waitForSelector('#calculatorModal.show')
  await page.keyboard.type('12.5*4')
  await press(page, 'Alt+H') // would lead Home
  await page.click('[data-calc="0"]')
  expect(await text(page, '#calcDisplay')).toBe('12.5×40')
  await page.keyboard.press('Enter')
  expect(await text(page, '#calcDisplay')).toBe('500')
  await page.keyboard.press('Escape')
  expect(await text(page, '#calcDisplay')).toBe('0')
  await page.keyboard.press('Escape')
  await page.waitForSelector('#calculatorModal', { hidden: true })
  expect(await page.evaluate(() => document.activeElement!.id)).toBe('productSearch')
})
