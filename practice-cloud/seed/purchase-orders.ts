/*
 * Builds two purchase orders with the same lines and the same supplier, and saves each through
 * savePaper. The lines come from products already stored and priced at their cost, and their sums
 * fill the totals of both headers. So the products and a supplier with a GST number must be there
 * first, and without them nothing is added.
 */
import type { Database } from '../../src/books/database.ts'
import { savePaper } from '../../src/books/papers.ts'
import type { Request } from '../../src/server/answers.ts'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'
import { lineFigures } from '../../src/trade/rules/trade-math.ts'

/** Adds two orders of the last weeks. The goods of the older one have arrived. */
export async function seedPurchaseOrders(db: Database) {
  // Grouping leaves one row per product, even when it has an older batch beside the new one.
  const products = await db.query<Request>(
    'SELECT p.id, p.cgst, p.sgst, b.cp FROM prod_mas p JOIN prod_batch b ON b.prod_id = p.id WHERE p.id IN (1, 8, 13) GROUP BY p.id',
  )
  const [supplier] = await db.query<{ id: number; tax_type: number }>(
    "SELECT id, tax_type FROM cus_mas WHERE cus_cat = 1 AND gst_num <> '' ORDER BY id LIMIT 1",
  )
  if (products.length === 0 || !supplier) return
  const lines = products.map(({ id: prod_id, cgst, sgst, cp }) => {
    const { amount, cgstAmount, sgstAmount } = lineFigures({ qty: 24, prod_price: cp, productDiscount: 0, cgst, sgst }, false)
    return { prod_id, qty: 24, price: cp, tot_price: amount, tot_cgst: cgstAmount, tot_sgst: sgstAmount, tax_percent: cgst + sgst }
  })
  const sum = (field: 'tot_price' | 'tot_cgst' | 'tot_sgst') => lines.reduce((all, line) => all + line[field], 0)
  const [tot_amt, tot_cgst, tot_sgst] = [sum('tot_price'), sum('tot_cgst'), sum('tot_sgst')]
  for (const [ago, po_status] of [
    [16, 1],
    [3, 0],
  ] as const) {
    // The order of 16 days ago was expected 9 days ago, and the one of 3 days ago is expected in 4
    // days.
    const inv_date = addDays(today(new Date()), -ago)
    const header = {
      cus_id: supplier.id,
      inv_date,
      exp_date: addDays(inv_date, 7),
      spec_note: 'Deliver before noon',
      po_status,
      src: 0,
      tax_type: supplier.tax_type,
    }
    const totals = { gst_price_mode: 0, discount_amt: 0, tot_amt, tot_cgst, tot_sgst, grand_tot_amt: Math.round(tot_amt + tot_cgst + tot_sgst) }
    const { id } = await savePaper(db, 'purchaseOrder', null, { header: { ...header, ...totals }, lines }, 2)
    // Puts the creation day back to the order's own day, since the order is really saved now.
    await db.update('po_mas', { id }, { created_at: inv_date })
  }
}
