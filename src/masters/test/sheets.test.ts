import exceljs from 'exceljs'
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openScreen } from '../../test/open-screen.ts'
import { registered } from '../../test/registered.ts'
import { recordsIn, type SheetCell } from '../../toolkit/rules/sheet-import.ts'
import { buildPartyImportTemplate } from '../host/party-template.ts'
import type { Party } from '../operations.ts'
import { partyLines, partySheet } from '../rules/party-import-schema.ts'
import { productLines, productSheet } from '../rules/product-sheet.ts'

test('a row of a product workbook becomes a product, or lists all its faults', () => {
  const known = {
    inUse: ['Tata Salt'],
    uoms: [{ id: 4, uom_name: 'PCS' }],
    taxes: [{ id: 2, tax_name: '5%', tax_val: 5 }],
  }
  const heads = ['Barcode', 'Product Name', 'Remarks', 'Tax', 'UOM', 'Product Price', 'Cost Price', 'HSN Code']
  const rows: SheetCell[][] = [
    [8901030865275, ' Soap ', '', '5% ', 'pcs', 40, '1,030.5', '03401'],
    ['', '', '', '', '', '', '', ''],
    ['', 'SOAP', '', '', 'box', '1,200', '', ''],
    ['', 'tata salt', '', '5%', '', 0, '', ''],
    ['x', '', '', '5%', '', 1, '', ''],
    ['y', '', '', '5%', '', 1, '', ''],
    ['', '', 'New in May', '', '', '', '', ''],
  ]
  const read = (facts: { gst: boolean; manufacturer: boolean; bought: boolean }) =>
    productLines(recordsIn(productSheet, [['Product Name'], [], [], [], heads, ...rows])!, facts, known)

  const shop = read({ gst: true, manufacturer: false, bought: false })
  expect(shop.map(({ product, faults }) => [product.row_no, faults.join(', ')])).toEqual([
    [7, ''],
    [8, 'Duplicate Product Name in Excel, Invalid Selling Price, Invalid Tax'],
    [9, 'Product already exists, Invalid Selling Price'],
    [10, 'Product Name required'],
    [11, 'Product Name required, Duplicate Product Name in Excel'],
    [12, 'Product Name required, Duplicate Product Name in Excel, Invalid Selling Price, Invalid Tax'],
  ])
  const soap = { row_no: 7, prod_name: 'Soap', uom: 'PCS', uom_id: 4, prod_price: 40, Barcode: '8901030865275', error: '' }
  expect(shop[0]!.product).toEqual({ ...soap, hsn_code: '03401', cp: 1030.5, cgst: 2.5, sgst: 2.5, tax_id: 2, tax_name: '5%', prod_cat: 0 })
  const maker = read({ gst: false, manufacturer: true, bought: true })
  expect(maker[0]!.product).toEqual({ ...soap, hsn_code: '', cp: 0, cgst: 0, sgst: 0, tax_id: 0, tax_name: '', prod_cat: 1 })
})

test('the good rows of a filled product template are saved, and stay in view when the server refuses them', async () => {
  const { page, cloud, folder } = await openScreen('product')
  const shows = (text: string) => page.waitForFunction(text => document.body.textContent!.includes(text), {}, text)
  const file = `${folder}/product_with_gst_template.xlsx`
  await page.locator('[data-pane=allProducts]').click()
  await page.locator('.head-tools ::-p-text(Template)').click()
  await shows('Template downloaded successfully')

  const bringIn = async () => {
    const [chooser] = await Promise.all([page.waitForFileChooser(), page.click('.head-tools ::-p-text(Import)')])
    await chooser.accept([file])
  }
  await bringIn()
  await shows('No data found')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-container', { hidden: true })

  const workbook = await new exceljs.Workbook().xlsx.readFile(file)
  const sheet = workbook.worksheets[0]!
  expect(sheet.getColumn(2).numFmt).toBe('@') // a code may begin with 0
  sheet.getRow(6).values = ['Sabudana 500 g', '11081400', 'pkt', 40, 62.5, '5%', '0890']
  sheet.getRow(7).values = ['Rava', '', '', '', 'ten', '5%']
  await workbook.xlsx.writeFile(file)
  await bringIn()
  await shows('Invalid Selling Price')
  cloud.misbehave('importProductsExcel_desk', 'refuse', 1)
  await page.click('#confirmImportBtn')
  await shows('Import Failed')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-container', { hidden: true })
  await page.click('#confirmImportBtn')
  await shows('Products imported successfully')
  await shows('Sabudana 500 g')
  const saved = await cloud
    .books()
    .query("SELECT b.prod_price, cp, barcode FROM prod_batch b JOIN prod_mas p ON p.id = b.prod_id WHERE prod_name IN ('Sabudana 500 g', 'Rava')")
  expect(saved).toEqual([{ prod_price: 62.5, cp: 40, barcode: '0890' }])
})

test('the preview of a product list judges each row, and a refusal names all products that share a barcode', async () => {
  const { cloud, company } = await registered()
  const db = cloud.books(company)
  await db.insert('org_mas', { org_name: 'Meena Stores', org_gst: '29ABCDE1234F1Z5', org_gst_type: 'regular', org_type: 2 })
  await db.update('setup_mas', {}, { finished: 1 })
  const { page, folder } = await openScreen('product', { cloud, company })
  await page.locator('[data-pane=allProducts]').click()
  const bringIn = async (heads: string[], rows: SheetCell[][]) => {
    const workbook = new exceljs.Workbook()
    const sheet = workbook.addWorksheet('Goods')
    for (const [place, cells] of [heads, ...rows].entries()) sheet.getRow(5 + place).values = cells
    sheet.getColumn(heads.indexOf('Tax') + 1).numFmt = '0%'
    await workbook.xlsx.writeFile(`${folder}/goods.xlsx`)
    const [chooser] = await Promise.all([page.waitForFileChooser(), page.click('.head-tools ::-p-text(Import)')])
    await chooser.accept([`${folder}/goods.xlsx`])
    await page.waitForSelector('#previewSummary')
    return page.$eval('#previewSummary', ({ textContent }) => textContent)
  }
  const goods = [
    ['Bath soap', 42, 0.05, 8901111000011],
    ['Rice', 61.5, 0, ''],
    ['Cola', 40, 0.4, ''],
    ['Ghee', 610, '12%', ''],
    ['Hand soap', 12, 0.05, 8901111000011],
  ]
  expect(await bringIn(['Item Name', 'Product Price', 'Tax', 'Barcode'], goods)).toContain('no heading "Product Name"')
  await page.keyboard.press('Escape')
  await page.waitForSelector('#excelPreviewModal', { hidden: true })
  expect(await bringIn(['Product Name', 'Product Price', 'Tax', 'Barcode'], goods)).toBe('4 will be imported, 1 not: 4')
  const verdicts = await page.$$eval('#previewBody tr', rows => rows.map(({ cells }) => [...cells].slice(-2).map(({ textContent }) => textContent)))
  expect(verdicts).toEqual([
    ['5%', 'Valid'],
    ['0%', 'Valid'],
    ['40%', 'Valid'],
    ['', 'Invalid Tax'],
    ['5%', 'Valid'],
  ])
  await page.click('#confirmImportBtn')
  await page.waitForSelector('.swal2-popup ::-p-text(Bath soap and Hand soap)')
  expect(await db.query('SELECT id FROM prod_mas')).toEqual([])
})

const heads = [
  'NAME *',
  'phone',
  'Address',
  'PIN Code',
  'GST Number',
  'Email',
  'PAN Number',
  'State',
  'Tax  Type',
  'Party Type',
  'Opening Debit (Dr)',
  'Opening Credit (Cr)',
  'Potentiality Class',
]
const good = [
  'Ravi Stores',
  9845012345,
  'MG Road',
  '',
  '29abcde1234f1z5',
  'Ravi@Stores.in',
  '',
  'karnataka',
  'inter state - igst',
  'wholesaler',
  '1,500.50',
  0,
  'A',
]

test('a row of a party workbook becomes a party, or lists all its faults', () => {
  const known = {
    states: [{ id: 12, st_code: '29', st_name: 'Karnataka' }],
    parties: [{ cus_phone: '9000000001', cus_email: 'OLD@shop.in', gst_num: '' } as Party],
  }
  const row = (changes: Record<string, SheetCell>) => good.map((cell, place) => changes[heads[place]!] ?? cell)
  const own = { phone: 9845012346, 'GST Number': '', Email: '' }
  const rows = [
    good,
    row({ 'NAME *': '', phone: '', Address: '' }),
    row({ Email: 'RAVI@stores.in' }),
    row({ ...own, phone: '+91 9845012345', 'PIN Code': '012345', 'Party Type': 'Shop', 'Opening Credit (Cr)': 5 }),
    row({ ...own, phone: 9000000001, Email: 'old@shop.in', State: 'Goa', 'Tax  Type': 'IGST', 'Opening Debit (Dr)': '5 lakh', 'Potentiality Class': 'C' }),
    row({ ...own, State: '', 'Tax  Type': '', 'PAN Number': 'ABC', 'Opening Debit (Dr)': -1, 'GST Number': '29ABC' }),
  ]
  const read = (facts: { hasGST: boolean; isEdu: boolean }) =>
    partyLines(recordsIn(partySheet, [...Array.from({ length: 15 }, () => ['']), heads, ...rows])!, facts, known)
  const lines = read({ hasGST: true, isEdu: false })
  expect(lines.map(({ row }) => row)).toEqual([17, 19, 20, 21, 22]) // as the workbook numbers them
  expect(lines.map(({ faults }) => faults.join(', '))).toEqual([
    '',
    'Duplicate Phone In Excel, Duplicate Email In Excel, Duplicate GST In Excel',
    'Invalid Phone (10 digits, starts 6-9), Invalid PIN Code (6 digits), Party Type Must Be Retailer / Distributor / Wholesaler, Fill Only One Of Opening Debit / Credit',
    'Invalid Opening Amount, Potentiality Class Must Be A or B, State Name Not Matched, Invalid Tax Type, Phone Already Exists, Email Already Exists',
    'Opening Amount Cannot Be Negative, Enter State, Enter Tax Type, Invalid GST Number, Invalid PAN Number',
  ])
  const ravi = { cus_cat: 0, cus_name: 'Ravi Stores', cus_phone: '9845012345', cus_email: 'ravi@stores.in', opening_debit: 1500.5, opening_credit: 0 }
  expect(lines[0]!.party).toMatchObject({
    ...ravi,
    gst_num: '29ABCDE1234F1Z5',
    state_name: 'Karnataka',
    state_code: '29',
    st_id: 12,
    tax_type: 1,
    cus_pr_type: 2,
  })
  // Students are the same only when both name and phone number agree.
  const pupils = ['Asha', 'Ravi', 'asha'].map(name => row({ ...own, 'NAME *': name, phone: 9000000001 }))
  const students = partyLines(recordsIn(partySheet, [heads, ...pupils])!, { hasGST: false, isEdu: true }, known, true)
  expect(students.map(({ party, faults }) => [party.cus_cat, faults.join()])).toEqual([
    [3, ''],
    [3, ''],
    [3, 'Duplicate Student In Excel'],
  ])
  const school = read({ hasGST: false, isEdu: true })[0]!
  expect(school.party).toMatchObject({ ...ravi, gst_num: '', state_name: '', st_id: 0, tax_type: 0, cus_pr_type: 0, p_class: '' })
})

test('the party template has the columns that the company needs, and lists for those with choices', async () => {
  const columns = (hasGST: boolean, isEdu: boolean, states: string[] = []) => {
    const [sheet, instructions, lists] = buildPartyImportTemplate({ hasGST, isEdu, states }).worksheets
    return [sheet!.columnCount, instructions!.rowCount - 10, lists!.getRow(1).values]
  }
  expect([columns(true, false, ['Goa']), columns(true, true), columns(false, false), columns(false, true)]).toEqual([
    [13, 13, [undefined, 'state_name', 'tax_type', 'cus_pr_type']],
    [12, 12, [undefined, 'tax_type']],
    [9, 9, [undefined, 'cus_pr_type']],
    [8, 8, []],
  ])
})

test('a filled party template is saved only when all rows are good', async () => {
  const { page, cloud, folder } = await openScreen('customer')
  const shows = (text: string) => page.waitForFunction(text => document.body.textContent!.includes(text), {}, text)
  const file = `${folder}/gst_customer_supplier_template.xlsx`
  await page.locator('[data-pane=salesCustomerList]').click()
  await page.locator('.head-tools ::-p-text(Template)').click()
  await shows('Template downloaded successfully')

  const bringIn = async (rows: SheetCell[][]) => {
    const workbook = await new exceljs.Workbook().xlsx.readFile(file)
    const sheet = workbook.worksheets[0]!
    expect(sheet.getCell('I900').dataValidation).toMatchObject({ type: 'list', formulae: ['Lists!$A$2:$A$38'] })
    for (const [place, cells] of rows.entries()) sheet.getRow(5 + place).values = cells
    await workbook.xlsx.writeFile(file)
    const [chooser] = await Promise.all([page.waitForFileChooser(), page.click('.head-tools ::-p-text(Import)')])
    await chooser.accept([file])
  }
  const row = (name: string, phone: string, tax = 'Intra State - CGST / SGST') => [name, phone, 'MG Road', '', '', '', '', '', 'Karnataka', tax, '', 250]
  await bringIn([row('Hosa Angadi', '9845099991'), row('Hale Angadi', '98450', '')])
  await shows('Invalid Phone (10 digits, starts 6-9), Enter Tax Type')
  expect(await page.$$eval('#excelPreviewModal td', cells => cells.filter(cell => cell.textContent === 'Intra').length)).toBe(1)
  expect(await page.$eval('#confirmImportBtn', button => (button as HTMLButtonElement).disabled)).toBe(true)
  await page.keyboard.press('Escape')
  await page.waitForSelector('#excelPreviewModal', { hidden: true })
  await bringIn([row('Hosa Angadi', '9845099991'), row('Hale Angadi', '9845099992')])
  await page.locator('#confirmImportBtn:enabled').click()
  await shows('Customers / Suppliers imported successfully')
  await page.keyboard.press('Enter')
  await shows('Hale Angadi')

  // The answer gets lost: the list shows that they are saved.
  await bringIn([row('Hosa Pete', '9845099993'), []])
  cloud.misbehave('bulkImportCustomers', 'lost', 1)
  await page.locator('#confirmImportBtn:enabled').click()
  await shows('look at the list before you try again')
  await page.waitForSelector('#salesCustomerTableBody ::-p-text(Hosa Pete)')
  expect(await disagreements(cloud.books())).toEqual([])
})

test('an add-on imports a workbook, and edits a party that came with it', async () => {
  const { page } = await openScreen('customer')
  const call = (name: string, ...given: unknown[]) =>
    page.evaluate((name, given) => void (window as unknown as Record<string, (...given: unknown[]) => unknown>)[name]!(...given), name, given)
  await page.waitForFunction(() => 'handleExcelUpload' in window)
  await page.evaluate(() => {
    const file = new File(['Name,Phone,Address,State,Tax Type\nHosa Angadi,9845099991,MG Road,Karnataka,Intra State - CGST / SGST\n'], 'parties.csv')
    ;(window as unknown as { handleExcelUpload(event: unknown, category: number): unknown }).handleExcelUpload({ target: { files: [file] } }, 0)
  })
  await page.waitForSelector('#excelPreviewModal.show ::-p-text(Hosa Angadi)')
  await call('confirmExcelImport')
  await page.waitForSelector('.say ::-p-text(imported successfully)')
  const id = await page.waitForFunction(() => {
    const { customers } = (window as unknown as { __customerListData: { customers: { id: number; cus_name: string }[] } }).__customerListData
    return customers.find(({ cus_name }) => cus_name === 'Hosa Angadi')?.id
  })
  await call('editCustomer', await id.jsonValue())
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#cus_phone')!.value === '9845099991')
})
