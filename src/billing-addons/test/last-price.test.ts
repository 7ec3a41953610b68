import { expect, test } from 'vitest'
import { openTill } from '../../billing/test/till.ts'
import type { Product } from '../../masters/operations.ts'
import { newLine, type Pricing } from '../../trade/rules/line.ts'
import { atLastPrice, awaiting, isUntouched } from '../rules/last-price.ts'

const exclusive: Pricing = { inclusive: false, mrpPricing: false, customerType: 0, taxFree: false }
const soap = { id: 1, prod_name: 'Soap', mrp: 130, prod_price: 110, cgst: 9, sgst: 9 } as Product
const last = { price: 118, gst_price_mode: 1, disc_per_unit: 11.8, disc_percentage: 10, mrp: 0, inv_num: 'A1', inv_date: '2026-11-01' }

test.each([
  ['of a bill with GST', last, { prod_price: 100, discPercentage: 10, productDiscount: 20, mrp: 130 }],
  ['with a percentage that no longer fits', { ...last, disc_percentage: 12 }, { discPercentage: 10 }],
  ['of nothing', { ...last, price: 0 }, { prod_price: 110 }],
  ['that was never paid', undefined, { prod_price: 110 }],
])('a last price %s', (_name, price, line) => {
  expect(atLastPrice(newLine(soap, 2, null, exclusive), price, 18, exclusive)).toMatchObject(line)
})

test('another customer brings the usual price back, but never over what was typed', () => {
  const line = atLastPrice(newLine(soap, 2, null, exclusive), last, 18, exclusive)
  expect(awaiting(line, exclusive)).toMatchObject({ prod_price: 110, productDiscount: 0, customerPrice: { awaits: true } })
  expect([isUntouched(line), isUntouched({ ...line, prod_price: 90 }), isUntouched({ ...line, qty: 9 })]).toEqual([true, false, true])
})

test('a customer gets the price of the last time; when it could not be asked, with the next line', async () => {
  const till = await openTill('home')
  const { page, cloud, origin } = till
  await till.setting('party_last_price_enabled', '1')
  await page.goto(`${origin}/billing`)
  await till.party('Ganesh')
  await till.add('Tata Salt', 1)
  await till.setCell(1, 'prod_price', 21)
  await till.generate()
  await till.press('j')
  await till.pay()
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#customerSearch')?.value === '')

  const price = (row: number) => page.$eval(`#billingTableBody tr:nth-child(${row}) [data-field=prod_price]`, box => (box as HTMLInputElement).value)
  cloud.misbehave('getPartyLastPrices_desk', 'drop')
  await till.party('Ganesh')
  await till.add('Tata Salt', 1)
  expect(await price(1)).not.toBe('21.00')
  cloud.behave()
  await till.add('Madhur Pure Sugar', 1)
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#billingTableBody [data-field=prod_price]')!.value === '21.00')
  await till.party('Walk')
  await expect.poll(() => price(1)).not.toBe('21.00')
})
