import { expect, test, vi } from 'vitest'
import { saleFromSaved } from '../../billing/rules/saved-sale.ts'
import { openTill } from '../../billing/test/till.ts'
import type { InvoiceData } from '../../print/rules/document.ts'
import { press } from '../../test/press.ts'
import { savedTotals } from '../../trade/rules/saved-bill.ts'
import { isFullySent, paperAsBill, withoutTaxes } from '../rules/saved-paper.ts'

/** A counter with a bill on the screen, and the papers that it prints. */
async function openCounter() {
  const till = await openTill('billing?gpm=1')
  till.printers.installed.push({ name: 'Counter', isDefault: true, isReady: true })
  const payloads: InvoiceData[] = []
  const { ask } = till.host
  till.host.ask = (name, args, from) => {
    if ((args as InvoiceData | undefined)?.invoiceNo) payloads.push(args as InvoiceData)
    return ask(name, args, from)
  }
  const { page } = till
  await page.waitForSelector('#addGenDc')
  const sent = (endpoint: string) => till.cloud.log.filter(asked => asked.endpoint === endpoint).map(({ request }) => request.data)
  const printed = (count: number) => vi.waitUntil(() => till.printers.printed.length === count, 15_000)
  const choose = async (entry: string) => {
    await page.waitForSelector('#reportTableBody [data-rk]')
    await page.focus('#customerSearch')
    for (const key of ['Enter', 'ArrowRight', 'Enter'] as const) await page.keyboard.press(key)
    const found = await page.waitForSelector(`.row-menu ::-p-text(${entry})`)
    await found!.click()
  }
  return { ...till, payloads, sent, printed, choose }
}

test('the lines of a bill can be saved as a challan; saved again, they correct it, also while the printer is at work', async () => {
  const { page, party, add, told, payloads, sent, printed, host } = await openCounter()
  await press(page, 'Alt+d')
  expect(await told()).toBe('Incomplete: Select a customer and add at least one item to generate a DC.')
  await page.waitForSelector('#customerSearch:focus')
  await party('Walk')
  await page.type('#walkinPhone', '9845012345')
  await add('Tata Salt', 3)
  const { ask } = host
  host.ask = (name, args, from) => (name === 'print-invoice' ? new Promise(() => {}) : ask(name, args, from))
  await press(page, 'Alt+d')
  await page.waitForSelector('#addGenDc ::-p-text(Update DC)')
  host.ask = ask
  const savedAgain = () => press(page, 'Alt+d').then(() => sent('saveDC').length > 1)
  await vi.waitUntil(savedAgain, { timeout: 15_000, interval: 300 })
  await printed(1)
  const [first, again] = sent('saveDC')
  expect(first).toMatchObject({ invoiceId: null, srcPage: 'hardwarebillincludegst', walkin_phone: '9845012345', totals: { grandTotal: expect.any(Number) } })
  expect(again).toEqual({ ...first, invoiceId: expect.any(Number) })
  expect(payloads[0]).toMatchObject({ docType: 'DC', invoiceNo: expect.stringContaining('/DC/'), pending_amount: 0, walkin_phone: '9845012345' })
})

test('a saved challan can be corrected only as a challan, printed as it was, and deleted', async () => {
  const { page, db, told, text, payloads, sent, printed, choose, setCell, origin, wrong, cloud } = await openCounter()
  await page.goto(`${origin}/dc_report`)
  await page.click('#newBtn')
  await page.waitForSelector('#addGenDc.btn-primary') // the button for which the page was opened
  await page.goto(`${origin}/dc_report`)
  await choose('Edit')
  await page.waitForSelector('#billingTableBody tr')
  expect([await text('h1'), await text('#invoiceNo')]).toEqual(['🚚 Delivery Challan', expect.stringMatching(/DC.*\/3$/)])
  await page.setViewport({ width: 900, height: 600 })
  await page.waitForSelector('.pbh-docked #pbhDock')
  const [date, history] = await Promise.all([
    page.$eval('.head-boxes > :last-child', part => part.getBoundingClientRect().right),
    page.$eval('#pbhDock', part => part.getBoundingClientRect().left),
  ])
  expect(date).toBeLessThan(history)
  await page.keyboard.down('Alt')
  await page.keyboard.press('s')
  await page.keyboard.up('Alt')
  await setCell(1, 'qty', 5)
  await page.click('#addGenDc')
  await page.waitForSelector('#reportTableBody [data-rk]') // the page leads back to the list
  expect([sent('generateInvoice_desk'), sent('saveDC')]).toMatchObject([[], [{ invoiceId: 3, items: [{ qty: 5 }, {}, {}] }]])

  // The product's GST rates have changed since, but not those on the paper. A line that was saved without an MRP, as from a purchase, has the product's.
  await db.update('prod_mas', {}, { cgst: 14, sgst: 14 })
  await db.update('dup_det', { bill_mas_id: 3 }, { mrp: 0 })
  await choose('Print')
  await printed(2)
  const { subtotal, cgst, roundedGrandTotal } = payloads[0]!.totals
  expect(payloads[1]!.totals).toMatchObject({ subtotal, cgst, roundedGrandTotal })
  expect(payloads[1]!.items[0]!.mrp).toBe(545)

  await db.update('dup_mas', { id: 3 }, { eway_bill_no: '1810' })
  await page.reload()
  await choose('Delete')
  expect(await told()).toContain('Cancel the E-Way Bill first to delete this DC.')
  await db.update('dup_mas', { id: 3 }, { eway_bill_no: '' })
  await page.reload()
  cloud.misbehave('markDCDeleted_desk', 'refuse', 1)
  await choose('Delete')
  const lists = sent('getDCReport_desk').length
  await (await page.waitForSelector('.swal2-confirm'))!.click()
  await page.waitForSelector('.swal2-popup ::-p-text(The server refused this request)')
  expect(await told()).toContain('Error')
  await choose('Delete')
  expect(sent('getDCReport_desk')).toHaveLength(lists) // after a refusal the list stays as it is
  expect(await told()).toContain('Its number is not reused.')
  await page.waitForFunction(() => document.querySelectorAll('#reportTableBody .off[data-rk]').length === 2)
  expect(await wrong()).toEqual([])
})

test('a proforma is printed with the terms for quotations; the bill that is made from it has its id', async () => {
  const { page, party, add, setCell, setting, payloads, sent, printed, choose, origin, generate, text } = await openCounter()
  await setting('use_quotation_terms', '1')
  await setting('quotation_terms_rtf', '<b>Valid for 7 days</b>')
  await party('Ganesh')
  await add('Tata Salt', 3)
  await setCell(1, 'discPercentage', 10)
  await page.keyboard.press('F6')
  await printed(1)
  expect(payloads[0]).toMatchObject({ docType: 'PROFORMA', invoiceNo: expect.stringMatching(/^PI\//), terms_rtf: '<b>Valid for 7 days</b>' })

  await page.evaluate(() => (window as unknown as { __unsavedGuardClear(): void }).__unsavedGuardClear())
  await page.goto(`${origin}/proforma`)
  await choose('Edit')
  await page.waitForSelector('#billingTableBody tr')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#invoiceNo')!.value)
  expect([await text('h1'), await text('#invoiceNo')]).toEqual(['Sales Bill', expect.stringMatching(/^SLT\/\d/)])
  await generate()
  expect(sent('generateInvoice_desk')[0]).toMatchObject({ invoiceId: null, existingPerformaId: expect.any(Number), items: [{ qty: 3, discPercentage: 10 }] })
  expect(sent('generateInvoice_desk')[0].existingPerformaId).toBeGreaterThan(0)
})

test('fixed assets on a challan and a proforma keep their names, GST and parts; once billed, they lower their blocks', async () => {
  const { page, db, origin, party, add, told, text, generate, pay, wrong } = await openTill()
  const worth = async () => (await db.query<{ blk_amt: number }>('SELECT blk_amt FROM block_mas ORDER BY id LIMIT 2')).map(({ blk_amt }) => blk_amt)
  const [furniture, computers] = (await worth()) as [number, number]
  await party('Ganesh')
  await add('Tata Salt', 1)
  await page.click('#salesTypeToggle')
  await press(page, 'Alt+d')
  expect(await told()).toContain('These lines are no fixed assets') // saved as an asset, the salt would be whichever has its id
  await page.click('#billingTableBody [data-does=remove]')
  await add('Laptop', 1)
  await page.type('#partWdvInput', '1500')
  await add('Steel Shelf', 1)
  await page.keyboard.press('F6')
  await page.waitForSelector('#addQuataion ::-p-text(Update Proforma)')
  await press(page, 'Alt+d')
  await page.waitForSelector('#addGenDc ::-p-text(Update DC)')

  for (const [asked, table] of Object.entries({ dcEdit: 'dup_mas', performaEdit: 'performa_mas' })) {
    const [{ id }] = (await db.query(`SELECT MAX(id) AS id FROM ${table}`)) as [{ id: number }]
    await page.evaluate(() => (window as unknown as { __unsavedGuardClear(): void }).__unsavedGuardClear())
    await page.goto(`${origin}/billing?${asked}=${id}`)
    await page.waitForSelector('#billingTableBody tr')
    const names = await page.$$eval('.prod-name-text', found => found.map(({ textContent }) => textContent))
    expect([asked, names, await text('#roundedGrandTotal')]).toEqual([asked, ['Laptop', 'Steel Shelf'], '54870.00'])
  }
  await generate()
  await pay({ bank: 54_870 })
  expect([await worth(), await wrong()]).toEqual([[furniture - 1_500, computers - 42_000], []])
})

test('a saved paper without names, amounts or its customer needs the company’s lists', () => {
  const items = [{ prod_id: 1, qty: 1, price: 5, prod_name: 'Tea', tot_price: 0 }]
  const saved = { customer: { id: 1 }, items } as unknown as Parameters<typeof isFullySent>[0]
  const [{ prod_name, ...unnamed }] = saved.items as [(typeof saved.items)[number]]
  expect([isFullySent(saved), isFullySent({ ...saved, customer: null }), isFullySent({ ...saved, items: [unnamed] })]).toEqual([true, false, false])
})

test('a challan is printed without tax when the company has lost its GSTIN since', () => {
  const items = [{ prod_id: 1, qty: 2, price: 118, tot_price: 200, tot_cgst: 18, tot_sgst: 18, tax_percent: 18 }]
  const saved = { items, tot_amt: 200, tot_cgst: 18, tot_sgst: 18, grand_tot_amt: 236 } as unknown as Parameters<typeof paperAsBill>[0]
  const bill = withoutTaxes(paperAsBill(saved, 1, true))
  const { lines } = saleFromSaved(bill, undefined, true)
  expect(lines).toMatchObject([{ amount: 236, cgstAmount: 0, sgstAmount: 0 }])
  expect(savedTotals(bill, lines)).toMatchObject({ subtotal: 236, tax: 0, rounded: 236 })
})
