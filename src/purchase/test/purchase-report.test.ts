import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openScreen } from '../../test/open-screen.ts'
import { addDays, today } from '../../toolkit/rules/calendar.ts'
import type { CopiedPurchase, PurchaseReportRow } from '../operations.ts'
import { savedCopy } from '../rules/purchase-copy.ts'
import { purchaseDocument } from '../rules/purchase-list.ts'
import { supplierPaperName } from '../rules/supplier-paper.ts'

const until = (page: Page, says: string) => page.waitForFunction(text => document.querySelector('.report-list')!.textContent!.includes(text), {}, says)

/** Picks an action from the menu of the first purchase in the list, or of a later one. */
async function choose(page: Page, entry: string, below = 0) {
  await page.focus('#purchaseSearch')
  for (const key of ['Enter', ...Array(below).fill('ArrowDown'), 'ArrowRight', 'Enter'] as const) await page.keyboard.press(key)
  const found = await page.waitForSelector(`.row-menu ::-p-text(${entry})`)
  await found!.click()
}

test('a saved purchase can be found by its supplier, shared as a copy, and cancelled with its stock and its accounts', async () => {
  const { page, cloud, desktop, host, windows, origin } = await openScreen('purchasereport')
  async function find() {
    await until(page, 'Showing 1 to 12 of 12')
    await page.type('#customerSearch', 'deccan', { delay: 50 })
    await page.waitForSelector('.suggest-row')
    await page.keyboard.press('Enter')
    await until(page, 'Showing 1 to 3 of 3')
  }
  await find()

  await choose(page, 'Share Invoice')
  await page.waitForSelector('.swal2-popup ::-p-text(Purchase invoice copied!)', { timeout: 60_000 })
  expect(JSON.stringify(desktop)).toContain('PurchaseInvoice_4107.pdf')
  await page.keyboard.press('Escape')
  await page.waitForSelector('.swal2-popup', { hidden: true })

  const db = cloud.books()
  const ewayMade = (day: string) => {
    const times = { eway_made: `${day} 00:00:01`, eway_valid_till: `${addDays(day, 1)} 23:59:00` }
    return db.update('pur_order_mas', { del_flag: 0 }, { eway_bill_no: '181000000001', ...times })
  }
  await host.ask('saveSettings', { e_way_bill_enabled: '1' }, windows.main)
  await ewayMade(today(new Date()))
  await choose(page, 'Cancel', 1) // goods of the newest purchase were returned, so it can't be cancelled
  await page.waitForSelector('.swal2-popup ::-p-text(The portal cancels e-way bill 181000000001 until)')
  await page.click('.swal2-confirm')
  await page.waitForSelector('.pe-ewb-cancel')
  await page.click('#generateInvoiceBtn')
  await page.waitForSelector('.swal2-popup ::-p-text(this correction doesn’t get there)')
  await page.keyboard.press('Escape')

  await ewayMade('2026-01-01')
  await page.goto(`${origin}/purchasereport`)
  await find()
  await choose(page, 'Cancel', 1)
  await page.waitForSelector('.swal2-popup ::-p-text(The tax portal goes on holding its e-way bill 181000000001)')
  await page.keyboard.press('y')
  await until(page, 'Cancelled')
  expect(await disagreements(db)).toEqual([])
})

test('purchased goods get one label for each piece, with the prices of their batch; single products can be left out', async () => {
  const { page, cloud, printers, origin } = await openScreen('login')
  const db = cloud.books()
  await db.insert('app_settings', { name: 'barcode_enabled', value: '1' })
  printers.installed.push({ name: 'TSC', isDefault: true, isReady: true })
  const [{ id, prod_id }] = (await db.query(
    'SELECT h.id, l.prod_id FROM pur_order_mas h JOIN pur_order_det l ON l.bill_mas_id = h.id WHERE h.purchase_type = 0 ORDER BY h.inv_date DESC, h.id DESC, l.id LIMIT 1',
  )) as [{ id: number; prod_id: number }]
  await db.update('pur_order_det', { bill_mas_id: id, prod_id }, { qty: 2.5 })
  await db.insert('prod_batch', { prod_id, barcode: 'BOUGHT-LATER' })

  await page.goto(`${origin}/purchasereport`)
  await until(page, 'Showing')
  cloud.misbehave('getpurchaseInvoiceById_desk', 'refuse', 1)
  await choose(page, 'Print Barcode')
  await page.waitForSelector('.swal2-popup ::-p-text(The labels could not be prepared)') // and not "no items"
  await page.keyboard.press('Escape')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await choose(page, 'Print Barcode')
  await page.waitForSelector('.labels-to-pick input')
  await page.$$eval('.labels-to-pick input', boxes => boxes.forEach(box => void (box.checked = false)))
  await page.click('.swal2-confirm')
  await page.waitForSelector('.swal2-popup ::-p-text(Select at least one product)')
  await page.click('.labels-to-pick input')
  await page.click('.swal2-confirm')
  await page.waitForSelector('#labelPrinter')
  await page.click('.swal2-confirm')
  await expect.poll(() => printers.sent.length).toBe(1)
  const stream = Buffer.from(printers.sent[0]!.stream).toString('latin1')
  expect([stream.split('BARCODE').length - 1, stream.includes('BOUGHT-LATER')]).toEqual([3, false])
})

test('the printed report lists cancelled purchases too, but doesn’t add them up', () => {
  const row = { id: 1, inv_num: '77', inv_date: '2026-11-12', cus_name: 'Deccan', av_amt: 100, cgst_amt: 9, sgst_amt: 9, igst_amt: 0, grand_tot_amt: 118 }
  const { document, name } = purchaseDocument([{ ...row, del_flag: 1 }], { av_amt: 0 }, { fromDate: '', toDate: '2027-03-31' }, new Date())
  expect(name).toBe('Purchase_Report_all_to_2027-03-31')
  expect(document.rows).toMatchObject([
    { cells: ['1', { text: '12 Nov 2026', day: '2026-11-12' }, '77 (Cancelled)', 'Deccan', ...[100, 9, 9, 0, 118].map(text => ({ text, format: 'bare' }))] },
    { cells: [{}, 0, 0, 0, 0, 0] },
  ])
})

test('the file of a supplier’s invoice is named after its number', () => {
  expect(supplierPaperName({ id: 4, inv_num: 'PUR/26-27/4 a' }, 'image/jpeg')).toBe('Supplier-Invoice-PUR_26-27_4_a.jpg')
  expect(supplierPaperName({ id: 4, inv_num: '' }, 'text/html')).toBe('Supplier-Invoice-purchase-4.bin')
})

const sums = { tot_amt: 100, tot_cgst: 9.2, tot_sgst: 9.2 }
test.each([
  ['it tells', sums],
  ['only the list tells', {}],
])('a copy has the totals that %s: shared discounts are on the lines, and the amount in words has no "and"', (_who, told) => {
  const line = {
    prod_id: 1,
    qty: 2,
    price: 55,
    tax_percent: 18,
    tot_price: 105,
    tot_cgst: 9.45,
    tot_sgst: 9.45,
    discount_prod: 5,
    groupDiscount: 5,
    prod_name: 'Tea',
    batch_id: null,
  }
  const saved = {
    id: 4,
    inv_num: '77',
    items: [line],
    customer: { id: 9, gst_num: '29ABCDE1234F1Z5' },
    grand_tot_amt: 118,
    ...told,
  }
  const row = { av_amt: 100, cgst_amt: 9.2, sgst_amt: 9.2, igst_amt: 0 } as PurchaseReportRow
  const { docType, items, totals } = savedCopy({ ...saved, discount_amt: 5 } as unknown as CopiedPurchase, row)
  expect([docType, totals.subtotal, totals.discount, totals.roundingDifference, totals.roundedGrandTotal]).toEqual(['PURCHASE', 100, 0, -0.4, 118])
  expect(items).toMatchObject([{ productDiscount: 10, amount: 100, cgstAmount: 9, sgstAmount: 9 }])
  expect(totals.amountInWords).toBe('Total Amount in Words: One Hundred Eighteen Rupees Only')
})

test.each([
  ['include GST', 118, 1, 23.6],
  ['exclude GST', 100, 0, 20],
])('the prices and discounts on a copy %s, and it says so, also when the server doesn’t', (_mode, price, gst_price_mode, productDiscount) => {
  const line = { prod_id: 1, qty: 2, price, tax_percent: 18, tot_price: 200, tot_cgst: 18, tot_sgst: 18, discount_prod: 0, groupDiscount: 20 }
  const saved = { id: 4, inv_num: '77', items: [line], customer: { id: 9, gst_num: '29ABCDE1234F1Z5' }, grand_tot_amt: 212, discount_amt: 20 }
  const row = { av_amt: 180, cgst_amt: 16.2, sgst_amt: 16.2, igst_amt: 0 } as PurchaseReportRow
  expect(savedCopy(saved as unknown as CopiedPurchase, row)).toMatchObject({ gst_price_mode, items: [{ prod_price: price, productDiscount, amount: 180 }] })
})

test('suppliers that could not be read are no empty list', async () => {
  const { page, cloud, origin } = await openScreen('home')
  cloud.misbehave('getCustomerspurchase_desk', 'drop')
  await page.goto(`${origin}/purchasereport`)
  await page.waitForSelector('.swal2-popup ::-p-text(The suppliers could not be loaded)')
  cloud.behave()
  await page.locator('.swal2-confirm').click()
  await page.locator('#customerSearch').fill('deccan')
  await page.waitForSelector('.suggest-row')
})
