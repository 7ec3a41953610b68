/*
 * Checks labels from the text on them to the printer they go to. labelOf picks the lines for a
 * batch and a look, labelStream turns them into printer commands, and sheetsOf reads such a stream
 * back into marks that can be measured. The early tests need no browser, as a simple pen does the
 * drawing. Later ones open screens, press through the dialogs and look at what the recorded
 * printers were sent.
 */
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import JsBarcode from 'jsbarcode'
import { expect, test } from 'vitest'
import { settingsOf } from '../../core/rules/settings.ts'
import { type LabelBatch, type LabelLook, labelLook, labelOf } from '../../masters/rules/label.ts'
import { labelDocument } from '../../masters/rules/label-page.ts'
import { type Block, labelStream, type Pen, wrapWords } from '../../masters/rules/label-tspl.ts'
import type { Printer } from '../../shell/desktop/printers.ts'
import { recordedPrinters } from '../../shell/desktop/recorded.ts'
import { openScreen } from '../../test/open-screen.ts'
import { openLabels } from '../host/labels.ts'
import { sheetsOf } from './paper.ts'

/**
 * Given a plain object instead of an element, JsBarcode stores the bars in it and draws nothing.
 * The parts are joined into one string of ones and zeros.
 */
const encode = (code: string) => {
  const drawn = {} as { encodings: { data: string }[] }
  JsBarcode(drawn, code, { format: 'CODE128' })
  return drawn.encodings.map(({ data }) => data).join('')
}
/**
 * An MRP of 0 counts as missing, so 120 can take its place, and the three spaces in the name must
 * shrink to one.
 */
const batch: LabelBatch = { barcode: 'SLT-0000-0041', mrp: 0, prod_price: '120', prod_name: 'Red   Chilli', category: '', model_name: '' }
const looks: Record<LabelLook['style'], LabelLook> = {
  detailed: { style: 'detailed', perRow: 1, withGst: true },
  simple: { style: 'simple', perRow: 2, withGst: true },
  three: { style: 'three', perRow: 3, withGst: true },
}

test('each style has its own lines; the selling price replaces a missing MRP, but not with three labels in a row', () => {
  // Puts the lines above and below the bars in one list, with the key in front where there is one.
  // The fixed packing date keeps the result the same on every day.
  const said = (look: LabelLook, values = {}) => {
    const { above, below } = labelOf(batch, look, { packedOn: 'today', ...values })
    return [...above, ...below].map(({ key, text }) => (key ? `${key} ${text}` : text))
  }
  expect(said(looks.detailed, { netWeight: '500g' })).toEqual([
    'Net Weight : 500g',
    'Packed On : today',
    'Batch No : -',
    'Price : 120.00',
    '(Inclusive Of All Taxes)',
    'Use Before : -',
  ])
  expect(said(looks.simple)).toEqual(['Product Red Chilli', 'Price ₹120.00'])
  // Here the MRP stays at 0.00, as the selling price has a line of its own.
  expect(said(looks.three)).toEqual(['Red Chilli', 'Rate ₹120.00', 'MRP ₹0.00'])
  const chosen = (data: object) => labelLook(settingsOf({ data }))
  expect(chosen({ barcode_two_per_row_enabled: '2', barcode_simple_format_enabled: '1' })).toMatchObject({ perRow: 2, style: 'simple' })
  // Three in a row wins over the simple format, which has no effect then.
  expect(chosen({ barcode_labels_per_row: '3', barcode_simple_format_enabled: '1' })).toMatchObject({ perRow: 3, style: 'three' })
  expect(chosen({ barcode_labels_per_row: '0', barcode_two_per_row_enabled: '2' }).perRow).toBe(2) // as older programs have left it
})

/** Draws letters that are half as wide as high, on white paper. */
const pen: Pen = {
  // Ten letters at size 20 measure 100, so widths can be worked out by hand. A drawn row is filled
  // up to whole bytes, 42 for 330 dots, and holds no ink.
  measure: (text, size) => (text.length * size) / 2,
  draw: ({ width, height }) => ({ width, height, rowBytes: Math.ceil(width / 8), packed: new Uint8Array(Math.ceil(width / 8) * height).fill(0xff) }),
}

test.each(Object.values(looks))('with $perRow labels in a row, each code stays on its own label, and a driver gets as many rows as the printer', look => {
  const codes = ['8901030865237', 'SLT-0000-0041', 'A"B', 'SLT-0000-0041', 'x']
  const labels = codes.map(barcode => ({ ...batch, barcode, prod_name: 'Moong Dal Split, Washed and Double Polished, Family Pack 2 kg' }))
  const drawn = labels.map(label => labelOf(label, look))
  const sheets = sheetsOf(Buffer.from(labelStream(drawn, look, pen, encode), 'latin1'))
  expect(sheets).toHaveLength(Math.ceil(5 / look.perRow))
  expect(labelDocument(labels, look, encode).html.split('class="label-row"')).toHaveLength(sheets.length + 1)
  const wide = look.perRow === 3 ? 270 : 400
  expect(sheets.flatMap(({ marks }) => marks.flatMap(({ code }) => code ?? []))).toEqual(codes.filter(code => code !== 'A"B')) // whose bars are dots
  for (const { marks, height } of sheets)
    for (const { x, y, w, h } of marks) {
      // The last dot of a mark is x + w - 1. A mark from 0 with a width of 400 ends at 399 and is
      // still on the first label of that width; without the 1 it would count as reaching the
      // second.
      expect(Math.floor(x / wide)).toBe(Math.floor((x + w - 1) / wide))
      expect(y + h).toBeLessThanOrEqual(height)
    }
})

test('a label in the printer’s own commands has its bars in the middle', () => {
  const label = labelOf({ ...batch, barcode: '8901030865237' }, looks.detailed)
  // Each run of white bytes is shortened to one sign. On the 400 dots of the label, a picture from
  // 32 with 42 bytes ends at 368 and leaves 32 on the right too. Downwards, the first ends at 42,
  // the bars run from 43 to 101 and the second begins at 102. The empty last piece comes from the
  // final line break.
  expect(labelStream([label], looks.detailed, pen, encode).replace(/\xff+/g, '…').split('\r\n')).toEqual([
    'SIZE 50.0 mm,25.0 mm',
    'GAP 2.0 mm,0 mm',
    'DIRECTION 0',
    'REFERENCE 0,0',
    'CLS',
    'BITMAP 32,5,42,37,0,…',
    'BARCODE 88,43,"128",58,0,0,2,2,"8901030865237"',
    'BITMAP 32,102,42,79,0,…',
    'PRINT 1,1',
    '',
  ])
})

test.each(Object.values(looks))('marks above the first line of a label lie within its picture: $style', look => {
  const begin = (prod_name: string) => {
    const blocks: Block[] = []
    const draw: Pen['draw'] = block => pen.draw(blocks[blocks.push(block) - 1]!)
    // The name also goes in as net weight, because that is the first line in the detailed style.
    labelStream([labelOf({ ...batch, prod_name, category: '' }, look, { netWeight: prod_name })], look, { ...pen, draw }, encode)
    return Math.min(...blocks[0]!.texts.map(({ y }) => y))
  }
  // The vowel sign needs room over the line, so the text starts 6 dots down and not at the edge.
  expect([begin('Rice flour'), begin('की नमकीन')]).toEqual([0, 6])
})

test('where the page can’t draw, the printer writes the label in its own letters, and long names in two lines', () => {
  const said = (category: string) => {
    const label = labelOf({ ...batch, prod_name: 'ಉಪ್ಪು "A"', category }, looks.simple)
    // Without a pen the stream has TEXT commands. The pattern drops the position across for keys,
    // values and the code, and keeps the rest, beginning with the height.
    return labelStream([label], looks.simple, undefined, encode).match(/(?<=TEXT 32,|TEXT 116,|TEXT 124,).*/g)
  }
  // The printer's own letters can't write this name, so it gives way to the category, and the
  // rupee sign becomes Rs.
  expect(said('Salt')).toEqual([
    '8,"2",0,1,1,"Product"',
    '8,"2",0,1,1,":Salt"',
    '31,"2",0,1,1,"Price"',
    '31,"2",0,1,1,":Rs.120.00"',
    '115,"1",0,1,1,"SLT-0000-0041"',
  ])
  expect(said('Moong Dal Split, Washed and Double Polished')!.slice(0, 3)).toEqual([
    '8,"1",0,1,1,"Product"',
    '8,"1",0,1,1,":Moong Dal Split, Washed and"',
    '21,"1",0,1,1,"Double Polished"',
  ])
  // A word longer than the line is broken, and what is left after the last line, here ij, is
  // dropped.
  expect(wrapWords('abcdefghij', 4, 2)).toEqual(['abcd', 'efgh'])
})

test.each<[string, Partial<Printer>, string | undefined]>([
  ['the default one', {}, 'TSC'],
  ['the first one while the default one is off', { isReady: false, isOff: true }, 'Counter'],
  ['none while the default one lacks paper', { isReady: false }, undefined],
])('labels for which no printer was chosen go to %s', async (_, state, printer) => {
  const printers = recordedPrinters()
  const ready = { isDefault: false, isReady: true }
  // The state comes last, so it overrides the ready values of TSC. Print to PDF is first in the
  // list and still isn't taken when the default printer is off.
  printers.installed.push({ ...ready, name: 'Print to PDF' }, { ...ready, name: 'Counter' }, { ...ready, name: 'TSC', isDefault: true, ...state })
  const labels = openLabels({ folder: mkdtempSync(join(tmpdir(), 'labels-')), printers } as never, undefined as never)
  // A default printer that is on but not ready isn't replaced by another: the caller is told that
  // a printer must be chosen, and nothing is sent.
  expect(await labels.raw({ tsplContent: 'CLS' })).toMatchObject(printer ? { success: true } : { success: false, needsPrinterSelection: true })
  expect(printers.sent.map(({ printer }) => printer)).toEqual(printer ? [printer] : [])
})

test('each row of labels has one page, also where a label has more than fits', async () => {
  const { hidden } = await openScreen('login')
  const folder = mkdtempSync(join(tmpdir(), 'labels-'))
  const pdfs: Uint8Array[] = []
  // Both ways end in the same list, the shown PDF first and the saved one second. For saving, make
  // has to write the file before it can be read back.
  const documents = {
    show: async (_name: string, pdf: Uint8Array) => void pdfs.push(pdf),
    async save({ name }: { name: string }, make: (file: string) => unknown) {
      await make(join(folder, name))
      pdfs.push(readFileSync(join(folder, name)))
      return name
    },
  }
  const labels = openLabels({ folder, hidden } as never, documents as never)
  // A paragraph of 30 mm is higher than the page of 25 mm, yet the two rows must give just two
  // pages.
  const pages = { html: `<body>${'<div class="label-row two"><p style="height: 30mm">Rice</p>Batch 1</div>'.repeat(2)}`, pageWidthMm: 50, pageHeightMm: 25 }
  await labels.show(pages)
  await labels.download(pages)
  const pagesIn = (pdf: Uint8Array) => Buffer.from(pdf).toString('latin1').split('MediaBox').length - 1
  expect(pdfs.map(pagesIn)).toEqual([2, 2])
})

test('labels go to the picked printer, and to the print dialog when it refuses them; a code that is too long for a barcode is named', async () => {
  const { page, cloud, printers, origin } = await openScreen('login')
  const db = cloud.books()
  await db.insert('app_settings', { name: 'barcode_enabled', value: '1' })
  printers.installed.push({ name: 'Office', isDefault: true, isReady: true }, { name: 'TSC', isDefault: false, isReady: true })
  await page.goto(`${origin}/product?edit=8`)
  const print = async (printer: string) => {
    await page.waitForSelector('[data-action=print]')
    await page.click('[data-action=print]')
    await page.waitForSelector('#labelCopies')
    await page.type('#labelCopies', '3')
    await page.keyboard.press('Enter')
    await page.waitForSelector('#labelPrinter')
    await page.select('#labelPrinter', printer)
    await page.click('.swal2-confirm')
  }
  await print('TSC')
  await expect.poll(() => printers.sent.length).toBe(1)
  expect(sheetsOf(printers.sent[0]!.stream)).toHaveLength(3)
  await page.waitForSelector('.swal2-popup', { hidden: true })

  // Notes a call to the print dialog in the page's title: the first 15 characters are exactly the
  // doctype that is waited for below.
  await page.evaluate(() => Object.assign(window, { openPrintDialog: ({ html }: { html: string }) => void (document.title = html.slice(0, 15)) }))
  // Labels that wait may still come out, so the user gets a message and the title must stay as it
  // was.
  printers.fate.sent = { outcome: 'waits', why: 'Out of labels.' }
  await print('TSC')
  await page.waitForFunction(() =>
    document.querySelector('.swal2-popup')?.textContent?.includes("Out of labels. Please wait for them to finish — don't print again"),
  )
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  expect(await page.title()).not.toBe('<!doctype html>')
  printers.fate.sent = { outcome: 'refused', why: 'It prints documents.' }
  await print('Office')
  await page.waitForFunction(() => document.title === '<!doctype html>')

  await db.update('prod_batch', { prod_id: 8 }, { barcode: 'ಉಪ್ಪು' })
  await page.reload()
  await page.waitForSelector('[data-action=print]')
  await page.click('[data-action=print]')
  await page.waitForSelector('#labelCopies')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.querySelector('.swal2-popup')?.textContent?.includes('no barcode can hold its letters'))
})

test('while the printer works on labels, others can be printed, and they keep their style when the settings can’t be read', async () => {
  const { page, cloud, printers, origin } = await openScreen('login')
  const db = cloud.books()
  for (const name of ['barcode_enabled', 'barcode_simple_format_enabled']) await db.insert('app_settings', { name, value: '1' })
  printers.installed.push({ name: 'TSC', isDefault: true, isReady: true })
  printers.fate.sent = new Promise(() => {}) as never // it is never done
  await page.goto(`${origin}/product?edit=8`)
  await page.waitForSelector('[data-action=print]')
  for (const [place, barcode] of [8901, 'A-2'].entries()) {
    await page.evaluate(barcode => {
      const { BarcodeLabelPrint } = window as unknown as { BarcodeLabelPrint: { printBarcodeBatch(batch: object, copies: number): unknown } }
      void BarcodeLabelPrint.printBarcodeBatch({ barcode }, 1)
    }, barcode)
    await page.waitForSelector('#labelPrinter')
    expect(await page.$('#labelNetWeight')).toBeNull() // only the detailed style has it
    await page.click('.swal2-confirm')
    await expect.poll(() => printers.sent.length).toBe(place + 1)
    expect(sheetsOf(printers.sent[place]!.stream)[0]!.marks.flatMap(({ code }) => code ?? [])).toEqual([String(barcode)])
    await page.waitForSelector('.swal2-popup', { hidden: true })
    // From the second round on the settings can't be read, so the missing net weight box then
    // shows that the simple style was kept.
    await page.evaluate(() => {
      const { fetch } = window
      window.fetch = (to, how) => (String(to).endsWith('getSettings') ? Promise.reject(new TypeError('Failed to fetch')) : fetch(to, how))
    })
  }
})

test('whoever printed labels with a barcode that another counter took first is told to print them again', async () => {
  const { page, cloud, printers, origin } = await openScreen('login')
  const db = cloud.books()
  await db.insert('app_settings', { name: 'barcode_enabled', value: '1' })
  printers.installed.push({ name: 'TSC', isDefault: true, isReady: true })
  await page.goto(`${origin}/billing`)
  await page.locator('#addQuickItemBtn').click()
  await page.waitForSelector('#productQuickModal.show')
  // A select takes a value only when it has that option, so the tax rates must be there before the
  // form is filled.
  await page.waitForSelector('#q_tax_id option[value="3"]')
  const fill = (boxes: Record<string, string>) =>
    page.evaluate(boxes => {
      for (const [id, value] of Object.entries(boxes)) Object.assign(document.getElementById(id)!, { value })
      document.getElementById('q_modeAuto')!.click()
    }, boxes)
  await fill({ q_prod_name: 'Ragi Flour', q_hsn_code: '11029090', q_uom_id: '6', q_tax_id: '3', q_mrp: '62' })
  await page.waitForFunction(() => /\d$/.test(document.querySelector<HTMLInputElement>('#q_barcode_input')!.value))
  const barcode = await page.$eval('#q_barcode_input', box => (box as HTMLInputElement).value)
  const press = (id: string) => page.evaluate(id => document.getElementById(id)!.click(), id)
  await press('q_printLabel')
  await page.waitForSelector('#labelPrinter')
  await page.waitForSelector('#labelNetWeight:focus')
  // Tab selects the date in the next box, so typing replaces it.
  await page.keyboard.press('Tab')
  await page.keyboard.type('05-01-27') // in place of today
  expect(await page.$eval('#labelPackedOn', box => (box as HTMLInputElement).value)).toBe('05-01-27')
  await page.click('.swal2-confirm')
  await expect.poll(() => printers.sent.length).toBe(1)
  await page.waitForSelector('.swal2-popup', { hidden: true })
  // Gives the printed barcode to a batch of another product, after the label went out and before
  // this one is saved.
  await db.update('prod_batch', { prod_id: 8 }, { barcode, barcode_type: 'auto' })
  await press('saveProductBtn')
  await page.waitForSelector(`.swal2-popup ::-p-text(The labels say ${barcode})`)
})
