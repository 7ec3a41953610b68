import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { stockOf } from '../../books/stock.ts'
import { openScreen } from '../../test/open-screen.ts'
import { today } from '../../toolkit/rules/calendar.ts'

const count = (page: Page, says: string) => page.waitForFunction(text => document.querySelector('#lowStockCount')?.textContent === text, {}, says)
const cardSays = async (page: Page) => (await page.waitForSelector('#lowStockCard p'))!.evaluate(line => line.textContent)

test('a product below the limit entered with it is shown on every screen, until the user puts it aside; others bring the card back', async () => {
  const { page, cloud, host, windows, origin } = await openScreen('product?edit=2')
  const db = cloud.books()
  const save = async (limit: string) => {
    await page.waitForFunction(() => (document.querySelector('#prod_id') as HTMLInputElement)?.value === '2')
    await page.click('.q-stepper li:nth-child(3) button')
    await page.$eval('#low_stock_qty', box => (box as HTMLInputElement).select())
    await page.type('#low_stock_qty', limit)
    await page.click('#saveBtn')
  }
  const limit = () => db.query('SELECT min_qty FROM low_stock_mas WHERE prod_id = 2')
  await db.remove('low_stock_mas', {})
  cloud.misbehave('setLowStockLimit_desk', 'refuse', 1)
  await save('5000')
  await page.waitForSelector('.swal2-popup ::-p-text(its limit stays as it was)')
  expect(await limit()).toEqual([])
  await page.click('.swal2-confirm')

  await page.goto(`${origin}/product?edit=2`)
  await save('5000')
  await count(page, '1')
  expect(await limit()).toMatchObject([{ min_qty: 5000 }])
  expect(await cardSays(page)).toBe('1 product is running low — please purchase soon.')

  await page.goto(`${origin}/stock`)
  await page.waitForSelector('#lowStockCard')
  await page.keyboard.press('Escape') // Remind me later
  await page.waitForFunction(() => !document.querySelector('#lowStockCard'))
  await page.reload()
  await count(page, '1')
  expect(await page.$('#lowStockCard')).toBeNull()
  await page.keyboard.press('Escape')
  await page.click('#lowStockBtn')
  await page.waitForSelector('#lowStockCard')

  const left = await stockOf(db, 3, today(new Date()))
  await host.ask('setLowStockLimit', { prod_id: 3, min_qty: left + 7.125 }, windows.main)
  await page.goto(`${origin}/product`)
  expect(await cardSays(page)).toBe('2 products are running low — please purchase soon.')

  await page.evaluate(() => void (document.body.dataset.built += ' po_order'))
  await page.click('#lowStockAll')
  await page.click('#lowStockModal [data-rk="product:2"] input')
  expect(await page.$eval('#lowStockChosen', foot => foot.textContent)).toBe('1 selected')
  expect(await page.$eval('#lowStockHead input', all => (all as HTMLInputElement).indeterminate)).toBe(true)
  await page.click('#lowStockRaise')
  expect(await page.evaluate(() => JSON.parse(sessionStorage.getItem('po.lowStockPrefill')!))).toMatchObject([{ prod_id: 3, need: 7.125 }])
  await page.waitForSelector('#poLowStockBanner') // ticks in the list are no entries that could be lost
})
