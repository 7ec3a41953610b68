import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { disagreements } from '../../books/agree.ts'
import { openScreen } from '../../test/open-screen.ts'
import type { SavedPurchase } from '../operations.ts'
import { savedCopy } from '../rules/purchase-copy.ts'

const until = (page: Page, says: string) => page.waitForFunction(text => document.querySelector('.report-list')!.textContent!.includes(text), {}, says)

async function choose(page: Page, entry: string) {
  await page.focus('#purchaseSearch')
  for (const key of ['Enter', 'ArrowRight', 'Enter'] as const) await page.keyboard.press(key)
  const found = await page.waitForSelector(`.row-menu ::-p-text(${entry})`)
  await found!.click()
}

test('a saved purchase is found by its supplier, shared as the copy of it, and cancelled with all that it moved', async () => {
  const { page, cloud, desktop } = await openScreen('purchasereport')
  await until(page, 'Showing 1 to 12 of 12')
  await page.type('#customerSearch', 'deccan', { delay: 50 })
  await page.waitForSelector('.suggest-row')
  await page.keyboard.press('Enter')
  await until(page, 'Showing 1 to 3 of 3')

  await choose(page, 'Share Invoice')
  await page.waitForSelector('.swal2-popup ::-p-text(Invoice copied!)', { timeout: 60_000 })
  expect(JSON.stringify(desktop)).toContain('PurchaseInvoice_4107.pdf')
  await page.keyboard.press('Escape')
  await page.waitForSelector('.swal2-popup', { hidden: true })

  await choose(page, 'Cancel')
  await page.waitForSelector('.swal2-popup ::-p-text(Are you sure?)')
  await page.keyboard.press('y')
  await until(page, 'Cancelled')
  expect(await disagreements(cloud.books())).toEqual([])
})

test('a copy comes to what was saved, in words without "and"', () => {
  const line = {
    prod_id: 1,
    qty: 2,
    price: 60,
    tax_percent: 18,
    tot_price: 105,
    tot_cgst: 9.45,
    tot_sgst: 9.45,
    discount_prod: 5,
    prod_name: 'Tea',
    batch_id: null,
  }
  const saved = {
    id: 4,
    inv_num: '77',
    items: [line],
    customer: { id: 9, gst_num: '29ABCDE1234F1Z5' },
    tot_amt: 100,
    tot_cgst: 9,
    tot_sgst: 9,
    grand_tot_amt: 118,
  }
  const { docType, items, totals } = savedCopy({ ...saved, discount_amt: 5, purchase_type: 0, gst_price_mode: 0 } as unknown as SavedPurchase)
  expect([docType, items[0]!.productDiscount, items[0]!.amount, totals.subtotal, totals.roundedGrandTotal]).toEqual(['PURCHASE', 5, 105, 100, 118])
  expect(totals.amountInWords).toBe('Total Amount in Words: One Hundred Eighteen Rupees Only')
})
