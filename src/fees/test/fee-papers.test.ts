import { rmSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { InvoiceData } from '../../print/rules/document.ts'
import { openDesk } from './desk.ts'

interface Printing {
  InvoiceDirectPrint: { printInvoice: (template: string, data: InvoiceData) => Promise<{ success: boolean }> }
  printed: [template: string, data: InvoiceData][]
}
/** Keeps on the page what would go to the printer. */
const catchPaper = () => {
  const own = window as unknown as Printing
  own.printed = []
  own.InvoiceDirectPrint.printInvoice = async (template, data) => {
    own.printed.push([template, data])
    return { success: true }
  }
}

test('a fee document opens as a PDF, also where a printer is ready and the settings can’t be read', async () => {
  const { page, cloud, student, fee, press, printers, desktop } = await openDesk()
  printers.installed.push({ name: 'Counter', isDefault: true, isReady: true })
  await page.waitForSelector('#customerSearch')
  await student('Meghana Rao')
  await fee('Computer Lab', 400)
  cloud.misbehave('getSettings', 'refuse')
  await press('F6')
  await expect.poll(() => desktop.asked, { timeout: 10_000 }).toEqual([['open', expect.stringMatching(/Invoice_\d+\.pdf$/)]])
  rmSync(desktop.asked[0]![1] as string)
  expect(printers.printed).toEqual([])
})

test('a fee bill made from a proforma is printed again with the total that was billed', async () => {
  const desk = await openDesk()
  const { page, db, origin } = desk
  const printed = async (count: number) => {
    await page.waitForFunction(count => (window as unknown as Printing).printed.length === count, {}, count)
    return page.evaluate(() => (window as unknown as Printing).printed.at(-1)!)
  }
  await page.waitForSelector('#customerSearch')
  await page.evaluate(catchPaper)
  await desk.student('Meghana Rao')
  // Added up line by line the tax is a paisa less than on the sum.
  for (const fee of ['Computer Lab', 'Annual Day']) await desk.fee(fee, 4.38)
  await desk.fee('School Bag', 4.38)
  await desk.press('F6')
  const [, proforma] = await printed(1)
  expect([proforma.docType, proforma.org_new_stat, proforma.invoiceNo]).toEqual(['PROFORMA', 1, expect.stringContaining('FPI/')])

  const row = '#reportTableBody tr[data-rk]'
  await page.goto(`${origin}/proforma_edu`)
  await page.waitForSelector(row)
  const [{ id }] = (await db.query('SELECT id FROM performa_mas')) as [{ id: number }]
  await page.goto(`${origin}/educationbill?performaEdit=${id}`)
  await page.waitForFunction(() => document.querySelectorAll('#billingTableBody tr').length === 3)
  await desk.pay('d')
  const bill = await desk.last()
  expect((await db.query('SELECT bill_hardware_id FROM performa_mas'))[0]).toEqual({ bill_hardware_id: bill.id })
  expect(bill.grand_tot_amt).toBe(16)

  await page.goto(`${origin}/fees_report`)
  await page.waitForSelector('#invoiceTableBody tr[data-rk]')
  await page.evaluate(catchPaper)
  const pdf = async (count: number) => {
    await page.click('#invoiceTableBody tr[data-rk] .row-more')
    await page.locator('.row-menu ::-p-text(PDF)').click()
    return (await printed(count))[1]
  }
  const again = await pdf(1)
  expect([again.invoiceNo, again.totals.roundedGrandTotal, again.customer.class_name]).toEqual([bill.inv_num, 16, 'Class 2'])
  await db.update('cus_mas', { cus_name: 'Meghana Rao' }, { del_flag: 1 })
  await db.update('edu_bill_mas', { id: bill.id as number }, { discount_amt: 10.3, grand_tot_amt: 5 }) // by another counter: the list still says 16
  expect(await pdf(2)).toMatchObject({ customer: { cus_name: 'Meghana Rao' }, totals: { roundedGrandTotal: 5 } })

  await page.click('#invoiceTableBody tr[data-rk] .row-more')
  await page.locator('.row-menu ::-p-text(Cancel)').click()
  await page.locator('.swal2-confirm').click()
  await page.waitForFunction(() => document.querySelector('#invoiceTableBody')!.textContent!.includes('Cancelled'))
  expect(await page.$('tr.current')).toBeNull() // the list begins anew
  expect(await desk.wrong()).toEqual([])
})

test('a file for the tax portals isn’t made with the old vehicle of a bill unless the user wants that', async () => {
  const { page, origin, last, press } = await openDesk()
  await page.goto(`${origin}/educationbill?edit=${(await last()).id}`)
  await page.waitForSelector('#billingTableBody tr')
  await press('F9')
  await page.waitForSelector('#vehicleModal.show')
  await page.type('#fee_vehicle_no', 'KA01AB1234')
  await press('Alt+S')
  await page.waitForSelector('#vehicleModal', { hidden: true })
  await press('F9')
  await page.waitForSelector('#vehicleModal.show')
  await page.click('[data-portal=ewaybill]')
  await page.waitForSelector('.swal2-popup ::-p-text(Send without your changes?)')
})

test('the search above the list of fee proformas tells students of one name apart', async () => {
  const { page } = await openDesk('proforma_edu')
  await page.type('#customerSearch', 'Ananya Rao')
  await page.waitForSelector('[role=option] ::-p-text(Class 5 · Roll No 2)')
})
