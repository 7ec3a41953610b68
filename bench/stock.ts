// Measures the stock reports of a large shop, the entry of opening stock, and the printing of labels.
import { periods, today } from '../src/toolkit/rules/calendar.ts'
import type { Row } from './bench.ts'
import { emptyPdfOf } from './paper.ts'
import { atCloud } from './road.ts'
import type { Trial } from './trial.ts'

/**
 * Builds the rows for stock and labels: two reports and the opening stock run in the large shop,
 * the labels in the small one. The report rows load their screen afresh on each go, beside the
 * cloud's answer for the same endpoint. The other two prepare their page on the first go and stay
 * on it, so that later goes measure only the key or the print.
 */
interface Labels {
  BarcodeLabelPrint: { printBarcodeBatches(items: object[]): Promise<unknown> }
}

export function stockAndLabels(trial: Trial, large: Trial): Row[] {
  trial.printers.installed.push({ name: 'Labels', isDefault: false, isReady: true })
  const report = (screen: string, endpoint: string): Row => ({
    what: `Opening ${screen} for a year, 100,000 products`,
    go: () => large.opens(screen, '.list tbody tr[data-rk]'),
    against: { what: "the cloud's answer alone", go: async () => (await atCloud(large, endpoint, { ...periods.fy.days(today(new Date())), loc: 'all' })).took },
    limit: 1.5,
    goes: 2,
  })
  return [
    report('stock_report', 'getStockReport_desk'),
    report('stock_report_new', 'getStockReportNew_desk'),
    {
      what: 'A quantity typed in opening_stock, 100,000 products',
      async go() {
        // The address tells whether the setup is done. Later goes find the cursor still in the box
        // that was clicked here.
        if (!large.page.url().endsWith('/opening_stock')) {
          await large.host.ask('saveSettings', { opening_stock_enabled: '1' }, large.windows.main)
          // All products have an opening stock in a year that is locked, so the first ones lose theirs, to have a box that can be filled.
          const db = large.cloud.books()
          const first = await db.query<{ id: number }>('SELECT id FROM prod_mas WHERE del_flag = 0 ORDER BY prod_name LIMIT 20')
          for (const { id } of first) await db.remove('stock_mas', { prod_id: id, kind: 'opening' })
          await large.page.goto(`${large.origin}/opening_stock`)
          await large.page.waitForSelector('[data-box=qty]:enabled', { timeout: 60_000 })
          await large.page.click('[data-box=qty]')
        }
        // Counts the page's script, style and layout time, not the time on the clock, so the pause
        // of 300 ms inside presses adds nothing by itself.
        return large.presses('1')
      },
      limit: 16,
      goes: 10,
    },
    {
      what: '60 different labels, until the printer has them',
      async go() {
        const { page, printers, host, windows, origin } = trial
        await page.bringToFront()
        if (!page.url().endsWith('/product?edit=8')) {
          await host.ask('saveSettings', { barcode_enabled: '1' }, windows.main)
          await page.goto(`${origin}/product?edit=8`)
          await (await page.waitForSelector('[data-action=print]'))!.click()
          await page.waitForSelector('#labelCopies')
          // The print box is closed again and waited out, because the measured part looks for the
          // same .swal2 elements and must find only its own box.
          await page.keyboard.press('Escape')
          await page.waitForSelector('.swal2-popup', { hidden: true })
        }
        await page.evaluate(() => {
          // The place makes each label different: place 0 gives SLT-0000-1000 at 100, place 59
          // gives SLT-0000-1059 at 159.
          const batch = (place: number) => ({
            barcode: `SLT-0000-${1000 + place}`,
            mrp: 100 + place,
            prod_price: 90,
            prod_name: `Product ${place}`,
            category: '',
            model_name: '',
          })
          const items = Array.from({ length: 60 }, (_, place) => ({ batch: batch(place), copies: 1 }))
          // Not awaited, for the printing goes on only after the click on .swal2-confirm below,
          // and that click can't come before evaluate has returned.
          void (window as unknown as Labels).BarcodeLabelPrint.printBarcodeBatches(items)
        })
        await page.waitForSelector('#labelPrinter')
        // Counted before the click, so that even a print that arrives at once makes the length
        // differ.
        const before = printers.sent.length
        const from = performance.now()
        await page.click('.swal2-confirm')
        // The pause lets this process do its other work between two looks. It can make the result
        // about 2 ms too long.
        while (printers.sent.length === before) await new Promise(done => setTimeout(done, 2))
        const took = performance.now() - from
        // The time is already taken, so the closing of the box isn't measured, but the next go
        // must start without it.
        await page.waitForSelector('.swal2-popup', { hidden: true })
        return took
      },
      against: emptyPdfOf(trial),
      limit: 6,
      goes: 8,
    },
  ]
}
