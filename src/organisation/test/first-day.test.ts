import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openTill } from '../../billing/test/till.ts'
import { press } from '../../test/press.ts'
import { registered } from '../../test/registered.ts'
import { scan } from '../../test/scan.ts'

async function fill(page: Page, values: Record<string, string>) {
  for (const [id, value] of Object.entries(values)) {
    const box = `#${id}`
    if (await page.$eval(box, box => box.matches('select'))) await page.select(box, value)
    else await page.type(box, value)
  }
}

test('on its first day a shop enters its bank and a product, and sells it by a scan, without a message', async () => {
  const { cloud, company } = await registered()
  const { page, origin, db, ...till } = await openTill('home', { cloud, company })
  await page.waitForSelector('#org_name:focus')
  const shop = { org_name: 'Meena Soaps', org_type: '2', ownership_type: '1', org_gst: '29AABCS1429B1Z1', org_addr: '4, Mall Road' }
  await fill(page, { ...shop, org_city: 'Mysuru', org_pin: '570001', org_phone: '9845012345', org_email: 'meena@soaps.test' })
  await page.click('#nextBtn')
  await page.click('#skipBankBtn')
  await page.waitForFunction(() => location.pathname === '/home')

  await page.goto(`${origin}/organisation`)
  await page.locator('#formHint button').click()
  await page.waitForSelector('#formHint ::-p-text(Editing)')
  await page.click('#addBankBtn')
  for (const word of ['Meena Soaps', 'Current', 'Karnataka Bank', '0712500101', 'Mysuru', 'KARB0000712']) {
    await page.keyboard.type(word)
    await page.keyboard.press(word === 'Current' ? 'Enter' : 'Tab')
  }
  const reloaded = page.waitForNavigation()
  await press(page, 'Alt+s')
  await reloaded

  await page.goto(`${origin}/product`)
  await page.waitForFunction(() => document.querySelectorAll('#tax_id option').length > 1)
  const choose = async (id: string, typed: string) => {
    await page.click(`[data-for=${id}]`)
    await page.keyboard.type(typed)
    await page.keyboard.press('Enter')
  }
  await fill(page, { prod_name: 'Sandal Soap', hsn_code: '3401' })
  await choose('uom_id', 'Pcs')
  await page.click('.q-stepper li:nth-child(2) button')
  await choose('tax_id', '5%')
  await fill(page, { cost_price: '80', prod_price: '100' })
  await page.click('.q-stepper li:nth-child(3) button')
  await page.focus('#barcode_input')
  await scan(page, '8901234567890', '')
  await fill(page, { opening_qty: '20' })
  await press(page, 'Alt+s')
  await page.waitForSelector('.say-toast ::-p-text(Product Added)')

  await page.goto(`${origin}/billing`)
  await till.party('Walk-in')
  await scan(page, '8901234567890')
  await page.waitForSelector('#billingTableBody tr')
  await till.generate()
  await till.pay()
  expect(await db.query('SELECT in_cash, in_bank, in_credit FROM acc_det')).toEqual([{ in_cash: 105, in_bank: 0, in_credit: 0 }])
  expect(await till.stock('Sandal')).toBe(19)
  expect(await till.wrong()).toEqual([])
})
