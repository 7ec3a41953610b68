// Measures the import of products from a workbook, in a shop with 100,000 products.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import exceljs from 'exceljs'
import { pageFiles } from '../src/frame/host/pages.ts'
import { openApart } from '../src/shell/apart.ts'
import { readSheet } from '../src/toolkit/host/workbooks.ts'
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

const ROWS = 5000

/** Runs in the page, and returns the milliseconds until the preview has a row. */
const untilPreviewed = () =>
  new Promise<number>(done => {
    const from = performance.now()
    const watch = new MutationObserver(() => {
      if (!document.querySelector('[id$=reviewModal] tbody tr')) return
      watch.disconnect()
      done(performance.now() - from)
    })
    watch.observe(document, { childList: true, subtree: true })
  })

/** Measures the time from choosing a file until its preview, compared with only reading the file. `write` makes the file, `open` the page. */
export function untilPreview(
  { page }: Trial,
  file: string,
  { what, button, write, open }: { what: string; button: string; write: () => Promise<void>; open?: () => unknown },
): Row {
  const apart = openApart(pageFiles('build/page'))
  let written: Promise<void> | undefined
  return {
    what,
    async go() {
      await open?.()
      const [chooser] = await Promise.all([page.waitForFileChooser(), page.click(button)])
      await new Promise(done => setTimeout(done, 1000)) // a user needs at least so long to find a file
      const previewed = page.evaluate(untilPreviewed)
      await chooser.accept([file])
      const time = await previewed
      await page.click('[id$=reviewModal] .btn-close')
      await page.waitForSelector('[id$=reviewModal]', { hidden: true })
      return time
    },
    against: {
      what: 'reading it alone',
      async go() {
        await (written ??= write())
        const from = performance.now()
        await readSheet(apart, readFileSync(file).toString('base64'))
        return performance.now() - from
      },
    },
    limit: 2,
    goes: 5,
  }
}

export function productWorkbook(large: Trial): Row {
  const { page, folder, opens, stocked } = large
  const file = join(folder, 'products.xlsx')
  async function write() {
    const workbook = new exceljs.Workbook()
    const sheet = workbook.addWorksheet('Products')
    sheet.addRow(['Product Name', 'HSN Code', 'UOM', 'Cost Price', 'Product Price', 'Tax', 'Barcode'])
    for (let row = 1; row <= ROWS; row++) sheet.addRow([`Workbook product ${row}`, '11081400', 'PCS', 40, 62.5, '5%', ''])
    await workbook.xlsx.writeFile(file)
    await opens('product', 'input:focus')
    await stocked()
    await page.click('[data-pane=allProducts]')
  }
  return untilPreview(large, file, {
    what: `A workbook of ${ROWS} products until its preview, 100,000 products`,
    button: '.head-tools ::-p-text(Import)',
    write,
  })
}
