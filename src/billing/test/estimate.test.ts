import { expect, test } from 'vitest'
import { newLine, type Pricing, withFigures } from '../../trade/rules/line.ts'
import { type OrderLine, withOrderTax } from '../rules/order-lines.ts'
import { openTill } from './till.ts'

test('an estimate has its own number, and no GST on new lines; it opens again as an estimate', async () => {
  const till = await openTill()
  const { page, text } = till
  const press = async () => {
    await page.keyboard.down('Alt')
    await page.keyboard.press('q')
    await page.keyboard.up('Alt')
  }
  const until = (selector: string, says: string) =>
    page.waitForFunction((box, part) => document.querySelector<HTMLInputElement>(box)!.value.includes(part), {}, selector, says)
  await page.click('#salesTypeToggle')
  await until('#invoiceNo', 'AS/')
  await press()
  await until('#invoiceNo', 'EST/') // also an estimate for fixed assets
  await press()
  await page.click('#salesTypeToggle')
  await till.party('Ganesh')
  await till.add('Tata Salt', 1)
  await press()
  await until('#invoiceNo', 'EST/')
  expect(await text('h1')).toBe('Estimate')
  await till.add('Cadbury Dairy Milk', 2)
  await till.save()
  const { items, est_stat } = till.cloud.log.findLast(({ endpoint }) => endpoint === 'generateInvoice_desk')!.request.data
  expect([est_stat, items.map(({ taxPercent }: { taxPercent: number }) => taxPercent > 0)]).toEqual([1, [false, false]])
  expect(await text('h1')).toBe('Estimate')

  const number = await text('#invoiceNo')
  const estimated = Number(await text('#roundedGrandTotal'))
  await press()
  expect([await text('h1'), await text('#invoiceNo')]).toEqual(['Sales Bill', number])
  expect(Number(await text('#roundedGrandTotal'))).toBeGreaterThan(estimated) // a tax invoice has GST
  await press()
  expect(Number(await text('#roundedGrandTotal'))).toBe(estimated)
})

test('an estimate whose first line had its GST already is paid and saved again at the same total, unless the user takes that GST off', async () => {
  const till = await openTill()
  const { page, text, db } = till
  await till.party('Ganesh')
  await till.add('Maggi', 10)
  await page.evaluate(() => (window as unknown as { toggleEstimateMode(): Promise<void> }).toggleEstimateMode())
  expect(await text('#invoiceNo')).toContain('EST/')
  await till.generate()
  const total = await text('#payTotal')
  const [saved] = await db.query<{ id: number; est_stat: number; tot_cgst: number }>('SELECT * FROM bill_mas ORDER BY id DESC LIMIT 1')
  expect([saved!.est_stat, saved!.tot_cgst > 0]).toEqual([1, true])
  await till.press('j')
  await till.pay()
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#customerSearch')?.value === '')
  await page.goto(`${till.origin}/billing?edit=${saved!.id}&pay=1`)
  await page.waitForSelector('#accountingModal.show')
  expect(await text('#payTotal')).toBe(total)
  await till.press('j')
  await till.pay()
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#customerSearch')?.value === '')
  await till.reopen()
  await page.click('#generateInvoiceBtn')
  await page.locator('::-p-text(Keep Old GST)').click()
  await page.waitForSelector('#accountingModal.show')
  expect(await text('#payTotal')).toBe(total)
})

test('an add-on can ask for an estimate before the page is there; the next bill is an ordinary one', async () => {
  const till = await openTill('home')
  const { page } = till
  const { identifier } = await page.evaluateOnNewDocument(() => void Object.assign(window, { __estimateMode: true }))
  await page.goto(`${till.origin}/billing`)
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#invoiceNo')?.value.includes('EST/'))
  await page.removeScriptToEvaluateOnNewDocument(identifier)
  await till.party('Ganesh')
  await till.add('Tata Salt', 1)
  await till.generate()
  await till.press('j')
  await till.pay()
  await page.waitForFunction(() => /^(?!.*EST).+/.test(document.querySelector<HTMLInputElement>('#invoiceNo')?.value ?? ''))
})

test('a line of an order gets its promised amounts back after an estimate', () => {
  const pricing: Pricing = { inclusive: false, mrpPricing: false, customerType: 0, taxFree: false }
  const product = { id: 1, prod_price: 99.99, cgst: 9, sgst: 9 } as Parameters<typeof newLine>[0]
  const made = newLine(product, 3, null, pricing)
  const promised = { ...made, amount: 299.95, cgstAmount: 26.99 } // a paisa off, so that the order's own amount is known
  const line: OrderLine = { ...promised, __soGst: { ...promised, inclusive: pricing.inclusive } }
  const estimate = withOrderTax(line, true, pricing)
  expect(estimate).toMatchObject({ cgst: 0, amount: 299.97, cgstAmount: 0 })
  expect(withOrderTax(estimate, false, pricing)).toMatchObject({ cgst: 9, amount: 299.95, cgstAmount: 26.99 })
  expect(withOrderTax({ ...estimate, __soGst: promised }, false, pricing).amount).toBe(299.95) // from an add-on
  expect(withOrderTax(withFigures({ ...estimate, qty: 2 }, pricing), false, pricing)).toMatchObject({ cgst: 9, amount: 199.98, cgstAmount: 18 })
  expect(withOrderTax(estimate, false, { ...pricing, inclusive: !pricing.inclusive }).totalAmount).toBe(299.97) // the price includes GST by now
})
