// Measures how an order becomes a bill, and a challan a PDF.
import { billRows, saveBill } from '../src/books/bills.ts'
import { saveOrder } from '../src/books/orders.ts'
import { today } from '../src/toolkit/rules/calendar.ts'
import type { Row } from './bench.ts'
import { emptyPdfOf } from './paper.ts'
import type { Trial } from './trial.ts'

/**
 * The query, the totals and the row waited for below share this number: the page is ready when row
 * 100 stands, which assumes that the catalogue yields that many products.
 */
const LINES = 100

export async function ordersAndChallans(large: Trial, trial: Trial): Promise<Row[]> {
  const { cloud, page, origin } = large
  const db = cloud.books()
  const goods = await db.query<{ id: number }>('SELECT id FROM prod_mas WHERE del_flag = 0 AND ledg_stat = 0 AND prod_cat = 0 ORDER BY id LIMIT ?', LINES)
  // Each item is one piece at 10 without tax, so 100 lines give a subtotal and a grand total of
  // 1,000. Change the price in the items and these must change too.
  const totals = { discount: 0, subtotal: 10 * LINES, cgst: 0, sgst: 0, grandTotal: 10 * LINES }
  const items = goods.map(({ id }) => ({ prod_id: id, qty: 1, mrp: 12, price: 10, totalPrice: 10, p_tot_cgst: 0, p_tot_sgst: 0, taxPercent: 0 }))
  const sent = { customerId: 1001, invDate: today(new Date()), gstPriceMode: 0, totals, items }
  // The order and the bill are saved once, before any row is measured. Each go then opens the same
  // two, and the time for saving them isn't counted.
  const order = await saveOrder(db, null, billRows(sent), 1)
  const bill = await saveBill(db, 'sale', { ...sent, created_usr: 1, salesType: 0, est_stat: 0 })
  const last = `#billingTableBody tr:nth-child(${LINES})`

  return [
    {
      what: `An order of ${LINES} lines until it is a bill, 100,000 products`,
      async go() {
        await page.goto(`${origin}/blank`)
        // Session storage belongs to an origin, so a blank page of that origin is opened first.
        // The id must be there before billing opens.
        await page.evaluate(id => sessionStorage.setItem('pendingSoConversionId', String(id)), order.id)
        return large.opens('billing', last)
      },
      against: { what: 'opening a saved bill of as many', go: () => large.opens(`billing?edit=${bill.invoiceId}`, last) },
      limit: 1.5,
      goes: 5,
    },
    {
      what: 'A challan in its list until its PDF stands',
      async go() {
        await trial.opens('dc_report', '#reportTableBody [data-rk]')
        const opened = trial.desktop.asked.length
        await trial.page.click('.row-more')
        // The clock starts with the menu already open, so that only the press on PDF and what
        // follows count.
        const from = performance.now()
        await trial.page.click('.row-menu ::-p-text(PDF)')
        // Looks every 2 ms whether the list has grown since before the click, which makes the
        // result exact to about that much.
        while (trial.desktop.asked.length === opened) await new Promise(done => setTimeout(done, 2))
        return performance.now() - from
      },
      against: emptyPdfOf(trial),
      limit: 2,
      goes: 8,
    },
  ]
}
