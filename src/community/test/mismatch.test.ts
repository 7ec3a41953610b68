import { expect, test } from 'vitest'
import { openTill } from '../../billing/test/till.ts'
import { press } from '../../test/press.ts'
import { openShared, sendFrom } from './two-companies.ts'

test('products that the buyer lacks are matched or created first; the entry then shows what differs, and is saved as one purchase', async () => {
  const { page, cloud, db, told, ...till } = await openTill('home', { company: 'NIVRA2' })
  const line = (name: string, qty: number, rate: number, tax_percent: number) => ({ name, hsn: '04090000', qty, rate, amount: qty * rate, tax_percent })
  await sendFrom(cloud, 'NIVRA1', 'SLT/9', [
    line('Haldiram Aloo Bhujia 400 g', 2, 100, 18),
    line('Wild Honey', 1, 310, 5),
    line('Wild Honey', 1, 0, 5),
    line('Cooker 3L', 1, 1200, 12),
  ])
  const purchases = () => db.query('SELECT inv_num, grand_tot_amt FROM pur_order_mas')
  await openShared(page, 'SLT/9')
  await page.click('[data-act=accept]')

  await page.waitForSelector('[data-resolve="2"]')
  await page.$eval('#mismatchModal', modal => modal.remove()) // as an add-on may
  await page.$eval('#generateInvoiceBtn', button => (button as HTMLButtonElement).click())
  await page.waitForSelector('[data-resolve="2"]')
  await press(page, 'Alt+s')
  await page.waitForSelector('.say-toast ::-p-text(3 item(s) from your supplier still need to be matched)')
  await page.locator('[data-resolve="2"]').click()
  await page.locator('#ownProduct').fill('pressure')
  await page.locator('.own-products label').click()
  await page.click('.mismatch-line .btn-primary')
  await page.locator('[data-resolve="0"]').click()
  await page.locator('#ownProduct').fill('no such thing')
  for (const key of ['ArrowDown', 'Enter'] as const) await page.keyboard.press(key) // as a new product
  await page.waitForSelector('#productQuickModal.show')
  await page.evaluate(() => {
    const choose = (id: string, value: string) => Object.assign(document.querySelector(id)!, { value }).dispatchEvent(new Event('change', { bubbles: true }))
    choose('#q_uom_id', '1')
    choose('#q_prod_price', '380')
    document.querySelector<HTMLFormElement>('#quickProductForm')!.requestSubmit()
  })
  await page.waitForSelector('[data-continue]:not([disabled])')
  expect(await purchases()).toEqual([])
  await page.click('[data-continue]')

  expect(await page.$$eval('.shared-points li', points => points.map(point => point.textContent))).toEqual([
    'Haldiram Aloo Bhujia 400 g: 12% GST here, 18% on the invoice',
    'This entry comes to ₹ 1,894.00, the invoice to ₹ 1,906.00',
  ])
  const [honey] = await db.query('SELECT p.cgst, b.cp FROM prod_mas p JOIN prod_batch b ON b.prod_id = p.id WHERE prod_name = ?', 'Wild Honey')
  expect([honey, await till.lines()]).toEqual([{ cgst: 2.5, cp: 310 }, 4])
  await till.generate()
  await till.pay()
  expect(await purchases()).toEqual([{ inv_num: 'SLT/9', grand_tot_amt: 1894 }])
})

test('what a partner has ordered is sold at once, but not what the stock is too short for', async () => {
  const { page, cloud, db, setting } = await openTill('home', { company: 'NIVRA2' })
  await setting('stock_check_enabled', '1')
  const order = (number: string, qty: number) =>
    sendFrom(cloud, 'NIVRA1', number, [{ name: 'Surf Excel Easy Wash 1.5 kg', qty, rate: 200, amount: qty * 200, tax_percent: 18 }], {
      direction: 'purchase_to_sales',
    })
  const accept = async (number: string) => {
    await openShared(page, number)
    cloud.misbehave('communityTxnDetail_desk', 'refuse', 1) // the answer to the acceptance has the bill, too
    await page.click('[data-act=accept]')
  }
  const sold = () => db.query('SELECT grand_tot_amt FROM bill_mas')
  await order('PO/1', 1)
  await order('PO/2', 100_000)
  cloud.misbehave('getLastInvoiceNumber_desk', 'slow', 1)
  await accept('PO/1')
  await page.waitForSelector('.say-toast ::-p-text(Accounting entry saved automatically)')
  expect(await sold()).toEqual([{ grand_tot_amt: 236 }])

  await page.goto(page.url().replace('billing', 'home'))
  await accept('PO/2')
  await page.locator('[data-resolve="0"]').click()
  await page.locator('.own-products label').click()
  await page.click('.mismatch-line .btn-primary')
  await page.waitForSelector(".say-toast ::-p-text(Couldn't add that item)")
  expect(await sold()).toHaveLength(1)
})
