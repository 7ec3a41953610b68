import { expect, test } from 'vitest'
import type { Product } from '../../masters/operations.ts'
import type { SavedBill, SavedLine } from '../operations.ts'
import { billFromSaved, keptGst, unratedLines } from '../rules/saved-bill.ts'

const [soap, rice] = [1, 2]
const products = [soap, rice].map(id => ({ id, cgst: id === soap ? 9 : 0, sgst: id === soap ? 9 : 0 })) as Product[]

test.each([
  ['soap that was sold without GST', [[soap, 100, 0]], false],
  ['soap with GST', [[soap, 100, 9]], true],
  [
    'soap that was given free with rice',
    [
      [rice, 100, 0],
      [soap, 0, 0],
    ],
    null,
  ],
] as const)('whether a saved bill charges GST is told by %s: %j', (_, lines, charges) => {
  const items = lines.map(([prod_id, price, tax]) => ({ prod_id, qty: 1, price, tot_price: price, tot_cgst: tax, tot_sgst: tax }) as SavedLine)
  expect(keptGst({ salesType: 0, est_stat: 0, items } as unknown as SavedBill, products)).toBe(charges)
})

test.each([
  ['has made an estimate a bill', { est_stat: 0 }],
  ['has taken the GST out of the prices', { gst_price_mode: 0 }],
  ['has corrected the number on the supplier’s paper', { inv_num: 'A/17' }],
])('a bill counts as changed elsewhere when another PC %s', (_what, change) => {
  const saved = { inv_num: 'A/71', est_stat: 1, gst_price_mode: 1, items: [] } as unknown as SavedBill
  expect(billFromSaved({ ...saved, ...change }).found).not.toBe(billFromSaved(saved).found)
})

test.each([
  ['asks for its GST when the server doesn’t send the rate', {}, false, [3]],
  ['is saved with the rate that the server sends', { tax_percent: 0 }, false, []],
  ['is saved by a seller without GST', {}, true, []],
])('a bill with a product that has left the list %s', (_, rate, untaxed, ids) => {
  const saved = { gst_price_mode: 0, items: [{ prod_id: 3, qty: 1, price: 100, ...rate }] } as unknown as SavedBill
  const { lines } = billFromSaved(saved, { products, batches: [], customers: [] }, untaxed)
  expect(unratedLines(lines, { untaxed, taxFree: false }).map(({ id }) => id)).toEqual(ids)
})

test.each([
  ['has its product’s GST of today, also from an older copy of the catalogue', 0, [soap], 14],
  ['with GST in its prices keeps the rate that it was saved with', 1, [soap], 9],
  ['keeps that rate for a product that has left the list', 0, [3], 9],
])('a saved bill %s', (_, gst_price_mode, ids, cgst) => {
  const items = ids.map(prod_id => ({ prod_id, qty: 1, price: 100, tax_percent: 18, mas_cgst: 14, mas_sgst: 14 }))
  const { lines } = billFromSaved({ gst_price_mode, items } as unknown as SavedBill, { products, batches: [], customers: [] })
  expect(lines.map(line => line.cgst)).toEqual(ids.map(() => cgst))
})
