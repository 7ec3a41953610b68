import exceljs from 'exceljs'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { recordsIn, type SheetCell } from '../../toolkit/rules/sheet-import.ts'
import { productLines, productSheet } from '../rules/product-sheet.ts'

test('a row of a product workbook becomes a product, or tells all that is wrong with it', () => {
  const known = {
    products: [{ prod_name: 'Tata Salt' }],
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
  ]
  const read = (facts: { gst: boolean; manufacturer: boolean; bought: boolean }) =>
    productLines(recordsIn(productSheet, [['Products'], [], [], [], heads, ...rows])!, facts, known)

  const shop = read({ gst: true, manufacturer: false, bought: false })
  expect(shop.map(({ product, faults }) => [product.row_no, faults.join(', ')])).toEqual([
    [7, ''],
    [8, 'Duplicate Product Name in Excel, Invalid Selling Price, Invalid Tax'],
    [9, 'Product already exists, Invalid Selling Price'],
    [10, 'Product Name required'],
    [11, 'Product Name required, Duplicate Product Name in Excel'],
  ])
  const soap = { row_no: 7, prod_name: 'Soap', uom: 'PCS', uom_id: 4, prod_price: 40, Barcode: '8901030865275', error: '' }
  expect(shop[0]!.product).toEqual({ ...soap, hsn_code: '03401', cp: 1030.5, cgst: 2.5, sgst: 2.5, tax_id: 2, tax_name: '5%', prod_cat: 0 })
  const maker = read({ gst: false, manufacturer: true, bought: true })
  expect(maker[0]!.product).toEqual({ ...soap, hsn_code: '', cp: 0, cgst: 0, sgst: 0, tax_id: 0, tax_name: '', prod_cat: 1 })
})

test('the product template comes back filled in: good rows are saved, and a refusal leaves them in view', async () => {
  const { page, cloud, folder } = await openScreen('product')
  const shows = (text: string) => page.waitForFunction(text => document.body.textContent!.includes(text), {}, text)
  const file = `${folder}/product_with_gst_template.xlsx`
  await (await page.waitForSelector('[data-pane=allProducts]'))!.click()
  await (await page.waitForSelector('.head-tools ::-p-text(Template)'))!.click()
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
    .query("SELECT prod_price, cp, barcode FROM prod_batch b JOIN prod_mas p ON p.id = b.prod_id WHERE prod_name IN ('Sabudana 500 g', 'Rava')")
  expect(saved).toEqual([{ prod_price: 62.5, cp: 40, barcode: '0890' }])
})
