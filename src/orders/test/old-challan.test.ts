import { expect, test } from 'vitest'
import type { Product } from '../../masters/operations.ts'
import type { Page as Window } from '../../shell/windows.ts'
import { openScreen } from '../../test/open-screen.ts'
import { otherCloud } from '../../test/system.ts'
import { challanLine, challanTotals, linesByRate, savedChallanLine } from '../rules/old-challan.ts'

const product = (prod_price: number, half: number) => ({ id: 7, prod_name: 'Salt', prod_price, cgst: half, sgst: half }) as Product
const plain = { inclusive: false, mrpPricing: false, customerType: 0, taxFree: false }

test('lines are grouped by GST rate, and the total is rounded to the rupee', () => {
  const lines = [challanLine(product(45.5, 2.5), 7, plain), challanLine(product(120, 9), 2, plain), challanLine(product(0, 2.5), 1, plain)]
  expect(linesByRate(lines).map(group => group.map(({ place }) => place))).toEqual([[0, 2], [1]])
  expect(challanTotals(lines)).toMatchObject({ subtotal: 558.5, cgst: 29.56, sgst: 29.56, grandTotal: 617.62, rounded: 618, difference: 0.38 })
  expect(challanTotals([challanLine(product(170.85, 9), 1.5, plain)])).toMatchObject({ subtotal: 256.28, cgst: 23.07 }) // half a paisa is taken up
  expect(savedChallanLine({ prod_id: 9, qty: 2, price: 118, tot_price: 200, tax_percent: 18 }, true)).toMatchObject({
    prod_name: 'Product 9',
    prod_price: 100,
    cgst: 9,
  })
})

test('GST is charged once where prices include it, and never without a GSTIN', () => {
  const total = (price: Partial<Product>, pricing: object) => challanTotals([challanLine({ ...product(59, 9), ...price }, 3, { ...plain, ...pricing })])
  expect(total({}, { inclusive: true })).toMatchObject({ subtotal: 150, cgst: 13.5, grandTotal: 177 })
  expect(total({ prod_price: 0, mrp: 100, disc_dis: 41 }, { inclusive: true, mrpPricing: true, customerType: 1 })).toMatchObject({
    subtotal: 150,
    grandTotal: 177,
  })
  expect(total({}, { taxFree: true })).toMatchObject({ subtotal: 177, cgst: 0, grandTotal: 177 })
})

test('a challan keeps its typed number, unless the server numbers it, and stays open after a save; today’s page shows the same challan', async () => {
  const { page, cloud, host, windows, origin } = await openScreen('dc')
  const db = cloud.books()
  const pick = async (box: string, name: string, list: string) => {
    await page.locator(box).fill(name)
    await page.locator(`${list} [data-value]`).click()
  }
  await page.waitForFunction(() => document.activeElement !== null)
  await pick('#customerSearch', 'gane', '#customerDropdown')
  await pick('#productSearch', 'Tata Salt', '#productDropdown')
  await page.locator('#quantityInput').fill('3')
  await page.locator('#productSearch').fill('Soap') // typed over, but not chosen: nothing can be added
  await page.waitForFunction(() => document.querySelector<HTMLButtonElement>('#addItemBtn')!.disabled)
  await pick('#productSearch', 'Tata Salt', '#productDropdown')
  await page.locator('#addItemBtn').click()
  await page.locator('[data-rate]').click() // closes the group of lines
  await page.waitForFunction(() => !document.querySelector('[data-index]'))
  await page.locator('#invoiceNo').fill('OLD/7')
  const save = async (says: string) => {
    await page.locator('#generateInvoiceBtn').click()
    await page.waitForFunction(text => document.querySelector('.swal2-popup')?.textContent?.includes(text), {}, says)
    await page.locator('.swal2-confirm').click()
    await page.waitForFunction(() => !document.querySelector('.swal2-popup'))
  }
  await save('Invoice generated successfully: ')
  const given = await page.$eval('#invoiceNo', box => (box as HTMLInputElement).value)
  expect(given === 'OLD/7').toBe(!otherCloud)
  await save(`Invoice updated successfully: ${given}`)
  const made = await db.query('SELECT id FROM dup_mas WHERE inv_num = ?', given)
  expect(made.length).toBe(1)
  cloud.misbehave('getPrintInvoiceMeta', 'refuse', 1)
  await page.locator('#printInvoiceBtn').click()
  await page.waitForFunction(() => document.querySelector('.swal2-popup')?.textContent?.includes('Print Failed'))
  const total = await page.$eval('#roundedGrandTotal', text => text.textContent)

  await page.goto(`${origin}/billing?dcEdit=${made[0]!.id}`)
  await page.waitForFunction(() => document.querySelector('#billingTableBody')?.textContent?.includes('Tata Salt'))
  await page.goto(`${origin}/dc?edit=${made[0]!.id}`)
  await page.waitForFunction(was => document.querySelector('#roundedGrandTotal')?.textContent === was, {}, total)
  await page.goto(`${origin}/dc?edit=99999`)
  await page.waitForFunction(() => document.querySelector('.swal2-popup')?.textContent?.includes('Challan not found'))

  const invoiceId = made[0]!.id
  const ask = async (name: string, args: object) => JSON.parse(String(await host.ask(name, args, windows.main as Window))).answer
  expect(await ask('getDcById', { invoiceId })).toMatchObject({ inv_num: given, items: [{ qty: 3 }] })
  expect(await ask('del-dc', {})).toMatchObject({ success: false })
  expect(await ask('del-dc', { invoiceId })).toEqual({ success: true })
  expect(await ask('getDcById', { invoiceId })).toBeNull()
})
