import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

declare global {
  interface Window {
    printed?: string
  }
}

test('what a screen prints itself says who printed it: a report’s own page, and the screen as it stands', async () => {
  const { page, origin } = await openScreen('login')
  await page.evaluateOnNewDocument(() => {
    window.print = () => void (window.top!.printed = document.documentElement.outerHTML)
  })
  await page.goto(`${origin}/invoiceReport`)
  await page.waitForSelector('#invoiceTableBody tr[data-rk]')
  await page.keyboard.down('Alt')
  await page.keyboard.press('d')
  await page.keyboard.up('Alt')
  const printed = await (await page.waitForFunction(() => window.printed)).jsonValue()
  expect(printed).toContain('Grand Total')
  expect(printed).toMatch(/Printed on: [^|]+ \| Printed by: Asha Rao/)
  expect(await page.$('iframe.printed')).toBeNull()

  const lines = () => page.$$eval('.print-line', lines => lines.map(line => [getComputedStyle(line).display, line.textContent!.includes('Asha Rao')]))
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  expect(await lines()).toEqual([['none', true]])
  await page.evaluate(() => dispatchEvent(new Event('afterprint')))
  expect(await lines()).toEqual([])
})
