import { expect, onTestFinished, test } from 'vitest'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { aSale } from '../../billing/test/a-sale.ts'
import { openTill } from '../../billing/test/till.ts'
import { saveBill } from '../../books/bills.ts'
import type { Product } from '../../masters/operations.ts'
import type { InvoiceData } from '../../print/rules/document.ts'
import { billingAddons } from '../../server/billing-addons.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { forCustomerType, newLine, type Pricing } from '../../trade/rules/line.ts'
import type { BuyHistory } from '../rules/buy-history.ts'
import { atLastPrice, awaitingLastPrice, hasGivenPrice, type LastPrice } from '../rules/last-price.ts'

const exclusive: Pricing = { inclusive: false, mrpPricing: false, customerType: 0, taxFree: false }
const soap = { id: 1, prod_name: 'Soap', mrp: 130, prod_price: 110, cgst: 9, sgst: 9 } as Product
const last = { price: 118, gst_price_mode: 1, disc_per_unit: 11.8, disc_percentage: 10, mrp: 0, inv_num: 'A1', inv_date: '2026-11-01' }

test.each([
  ['of a bill with GST', last, { prod_price: 100, discPercentage: 10, productDiscount: 20, mrp: 130 }],
  ['with a percentage that no longer fits', { ...last, disc_percentage: 12 }, { discPercentage: 10 }],
  ['of nothing', { ...last, price: 0 }, { prod_price: 110 }],
  ['of which all was let off', { ...last, price: 21, disc_per_unit: 21, disc_percentage: 100 }, { prod_price: 110, productDiscount: 0 }],
  ['that was never paid', undefined, { prod_price: 110 }],
])('a last price %s', (_name, price, line) => {
  expect(atLastPrice(newLine(soap, 2, null, exclusive), price, 18, exclusive)).toMatchObject(line)
})

test('goods that a customer got free don’t hide the price that he last paid, and aren’t ordered again with his last bill; those on two lines count together', async () => {
  const cloud = await practiceCloud()
  onTestFinished(() => cloud.close())
  const db = cloud.books('NIVRA1')
  await saveBill(db, 'sale', aSale(1001, [[8, 2, 21]]).bill)
  const sample = aSale(1001, [[8, 1, 21]]).bill
  Object.assign(sample.items[0]!, { discPercentage: 100, productDiscount: 21, totalPrice: 0, p_tot_cgst: 0, p_tot_sgst: 0 })
  const twoBatches = aSale(1001, [
    [1, 3, 50],
    [1, 2, 50],
  ]).bill
  sample.items.push(...twoBatches.items)
  await saveBill(db, 'sale', sample)
  const { getPartyLastPrices_desk: lastPrices, getPartyBuyHistory_desk: history } = billingAddons.answers
  const [{ prices }, { bills, products }] = (await Promise.all(
    [lastPrices!, history!].map(answer => answer({ cus_id: 1001, exclude_bill_id: 0 }, { db } as never)),
  )) as unknown as [{ prices: Record<number, LastPrice> }, BuyHistory]
  expect(prices[8]).toMatchObject({ price: 21, disc_per_unit: 0 })
  expect(bills[0]!.items).toMatchObject([
    { prod_id: 1, qty: 3 },
    { prod_id: 1, qty: 2 },
  ])
  expect(products[0]).toMatchObject({ prod_id: 1, last_qty: 5 })
})

test('with another customer a line gets its usual price back, unless its price was typed', () => {
  const line = atLastPrice(newLine(soap, 2, null, exclusive), last, 18, exclusive)
  expect(awaitingLastPrice(line, exclusive)).toMatchObject({ prod_price: 110, productDiscount: 0, customerPrice: { awaits: true } })
  expect([hasGivenPrice(line), hasGivenPrice({ ...line, prod_price: 90 }), hasGivenPrice({ ...line, qty: 9 })]).toEqual([true, false, true])
})

test('the usual price of a line is also that of another type of customer', () => {
  const mrpBill = { ...exclusive, inclusive: true, mrpPricing: true }
  const line = atLastPrice(newLine({ ...soap, disc_wh: 20 }, 1, null, mrpBill), undefined, 18, mrpBill)
  const forWholesaler = forCustomerType(line, { ...mrpBill, customerType: 2 })
  expect(forWholesaler.discPercentage).toBe(20)
  expect([hasGivenPrice(forWholesaler), hasGivenPrice({ ...forWholesaler, discPercentage: 5 })]).toEqual([true, false])
})

test('if the last prices can’t be read, they are asked for when the customer is chosen anew, not with each line; a price that is typed meanwhile stays', async () => {
  const till = await openTill('home')
  const { page, cloud, db, origin } = till
  const paid = { 8: 21, 3: 700, 7: 90 } // for the salt, the rice and the dal
  for (const [prod_id, price] of Object.entries(paid)) await db.update('bill_det', { prod_id: Number(prod_id) }, { price })
  await till.setting('party_last_price_enabled', '1')
  await page.goto(`${origin}/billing`)

  const price = (row: number) => page.$eval(`#billingTableBody tr:nth-child(${row}) [data-field=prod_price]`, box => (box as HTMLInputElement).value)
  cloud.misbehave('getPartyLastPrices_desk', 'drop')
  await till.party('Kaveri')
  await till.add('India Gate Classic', 1)
  await till.setCell(1, 'prod_price', 850)
  await till.add('Tata Salt', 1)
  expect(await price(2)).not.toBe('21.00')
  expect(cloud.log.filter(({ endpoint }) => endpoint === 'getPartyLastPrices_desk')).toHaveLength(1)
  cloud.misbehave('getPartyLastPrices_desk', 'slow', 1)
  await till.party('Walk')
  await till.party('Kaveri')
  await till.add('Chana Dal', 1)
  await expect.poll(() => price(3)).toBe('90.00')
  await page.keyboard.type('85') // the cursor was in this box before the price changed
  await page.keyboard.press('Tab')
  expect([await price(1), await price(2), await price(3)]).toEqual(['850.00', '21.00', '85.00'])
  await till.party('Walk')
  await expect.poll(() => price(2)).not.toBe('21.00')
  expect(await price(3)).toBe('85.00')

  await till.party('Kaveri')
  await page.evaluate(() => {
    const { billingItems, PartyLastPrice } = window as unknown as { billingItems: object[]; PartyLastPrice: { afterAdd(index: number): void } }
    PartyLastPrice.afterAdd(billingItems.push({ ...billingItems[1], qty: '1', prod_price: 30, customerPrice: undefined }) - 1)
  })
  await expect.poll(() => price(4)).toBe('21.00')
})

test.each([
  ['while the save waits for it', 60],
  ['later than the save waits for it', undefined],
] as const)('a last price that comes %s: page, print, accounts and return have what is saved', async (_name, last) => {
  const till = await openTill('home')
  const { page, db, host, origin, press } = till
  till.printers.installed.push({ name: 'Counter', isDefault: true, isReady: true })
  const [turmeric] = (await db.query(
    "SELECT p.id, b.prod_price FROM prod_mas p JOIN prod_batch b ON b.prod_id = p.id WHERE p.prod_name LIKE 'Everest Turmeric%' ORDER BY b.id DESC",
  )) as [{ id: number; prod_price: number }]
  await db.update('bill_det', { prod_id: turmeric.id }, { price: 60, productDiscount: 0, disc_percentage: 0 })
  await db.update('bill_mas', {}, { gst_price_mode: 0 })
  await till.setting('party_last_price_enabled', '1')

  const printed: InvoiceData[] = []
  let answer = () => {}
  const answers = new Promise<void>(done => void (answer = done))
  const { ask } = host
  host.ask = async (name, args, from) => {
    if ((args as InvoiceData | undefined)?.invoiceNo) printed.push(args as InvoiceData)
    if (name === 'getPartyLastPrices') await answers
    return ask(name, args, from)
  }
  await page.goto(`${origin}/billing?gpm=0`)
  await till.party('Walk')
  await till.add('Everest Turmeric', 1)
  await till.party('Kaveri')
  await page.keyboard.down('Alt')
  await page.keyboard.press('s')
  await page.keyboard.up('Alt')
  await page.waitForFunction(() => document.querySelector('.swal2-title')?.textContent === 'Saving…')
  if (last) answer()
  await page.waitForSelector('#accountingModal.show')
  await page.waitForSelector('.swal2-container', { hidden: true })
  answer()
  await press('d')
  await press('p')
  await expect.poll(() => printed.length).toBe(1)

  const price = last ?? turmeric.prod_price
  const total = Math.round(price * 1.05)
  const [saved] = await db.query('SELECT b.grand_tot_amt, a.tot_cgst FROM bill_mas b JOIN acc_mas a ON a.inv_id = b.id ORDER BY b.id DESC LIMIT 1')
  expect([printed[0]!.totals.roundedGrandTotal, saved]).toEqual([total, { grand_tot_amt: total, tot_cgst: roundMoney(price * 0.025) }])
  expect(await till.wrong()).toEqual([])
})
