// Measures the drawing of a poster with a table's QR code.
import type { OrderQr } from '../src/pos/operations.ts'
import type { Row } from './bench.ts'
import { answerOf } from './road.ts'
import type { Trial } from './trial.ts'

/**
 * Adds the table before it returns the row, hence the promise. All goes then draw the poster of
 * this one table.
 */
export const tablePosters = async (trial: Trial): Promise<Row> => {
  const table_id = await trial.cloud
    .books()
    .insert('dining_table_mas', { table_name: 'T1', area: 'Main Hall', seats: 4, kind: 'table', sort_order: 1, stat: 1 })
  return {
    what: 'A poster of a table, from its QR to the PNG',
    async go() {
      if (!trial.page.url().endsWith('/table_master')) await trial.page.goto(`${trial.origin}/table_master`)
      await trial.page.bringToFront()
      // The page's own script puts the drawing function on the window, which may be later than the
      // end of loading.
      await trial.page.waitForFunction(() => 'NivraQrPoster' in window)
      const poster = await answerOf<OrderQr>(trial, 'fetchTableQr', { table_id, generate: true })
      return trial.page.evaluate(async qr => {
        const { renderPoster } = (window as unknown as { NivraQrPoster: { renderPoster(qr: OrderQr): Promise<string> } }).NivraQrPoster
        // The QR has been fetched and handed to the page by now, so the time covers the drawing
        // alone.
        const from = performance.now()
        await renderPoster(qr)
        return performance.now() - from
      }, poster)
    },
    limit: 150,
  }
}
