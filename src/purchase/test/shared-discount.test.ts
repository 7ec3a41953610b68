/*
 * Checks that a saved purchase comes to the same totals when it is opened again, although the
 * saved figures may not tell which line had which part of the discount. The first tests give
 * `sharedParts` the booked totals and expect each line's part. The later ones mostly take the
 * whole path: `purchaseAsBill` turns the saved record into a bill, `purchaseFromSaved` makes lines
 * and an overall discount of it, and `billTotals` adds them up again.
 */
import { expect, test } from 'vitest'
import { sharedParts } from '../../books/shared-discount.ts'
import type { Product } from '../../masters/operations.ts'
import { discountParts, withDiscountParts } from '../../trade/rules/group-discounts.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { lineOf } from '../../trade/rules/lines.ts'
import { billTotals } from '../../trade/rules/trade-math.ts'
import type { PurchaseReportRow, SavedPurchase } from '../operations.ts'
import { purchaseAsBill, purchaseFromSaved, withSums } from '../rules/saved-purchase.ts'

/**
 * Amounts are 100, 200 and 300, so at 18, 5 and 18% the full tax is 18 + 10 + 54 = 82. `shared` is
 * the discount of a line's whole rate group, not the line's own part: 40 on both 18% lines means
 * 10 and 30, by amount.
 */
const lines = (shared: (number | null)[] = [], rates = [18, 5, 18]) => rates.map((rate, at) => ({ rate, amount: [100, 200, 300][at]!, shared: shared[at] }))

// A discount on lines lowers the taxable sum and the tax, one on the whole bill lowers neither. In
// the second case 600 - 560 = 40 is shared and 82 - 74.8 = 7.2 of tax is saved, which is 18% of
// 40: so all of it lies on the 18% lines, and the other 12.5 belongs to the bill.
test.each([
  ['as it was kept', [40, 10, 40], { taxable: 550, tax: 74.3, discount: 50 }, [10, 10, 30]],
  ['of one rate: the tax that it saved tells which', [], { taxable: 560, tax: 74.8, discount: 52.5 }, [10, 0, 30]],
  ['of two rates', [], { taxable: 550, tax: 74.3, discount: 50 }, [10, 10, 30]],
  ['without tax', [], { taxable: 540, tax: 0, discount: 60 }, [10, 20, 30]],
  ['without tax, as it was kept', [40, 10, 40], { taxable: 550, tax: 0, discount: 50 }, [10, 10, 30]],
  ['none: the whole bill had a discount', [], { taxable: 600, tax: 82, discount: 50 }, [0, 0, 0]],
])('the discount that lines of one rate share is found again, %s', (_name, shared, booked, parts) => {
  expect(sharedParts(lines(shared), booked)).toEqual(parts)
})

// The full tax is 5 + 24 + 54 = 83. Two totals alone can't settle three parts, so these cases also
// fix which split is preferred. For "on two", 50 off saves 7.7: 5% of 10 and 18% of 40.
test.each([
  ['a tenth of each', { taxable: 540, tax: 74.7, discount: 60 }, [10, 20, 30]],
  ['all on one', { taxable: 580, tax: 80.6, discount: 20 }, [0, 20, 0]],
  ['on two', { taxable: 550, tax: 75.3, discount: 50 }, [10, 0, 40]],
])('the discounts on three rates are found from the saved taxes, %s', (_name, booked, parts) => {
  expect(sharedParts(lines([], [5, 12, 18]), booked)).toEqual(parts)
})

// In the last case the tax is still the full 82, so the 60 counts as a discount on the whole bill,
// even though the listed taxable sum is lower.
test.each<[string, rates: number[], listed: [taxable: number, tax: number], shared: number]>([
  ['lines of one rate share 20', [18, 5, 18], [580, 78.4], 20],
  ['lines share all of it', [18, 5, 18], [540, 73.8], 60],
  ['one without GST has 30', [18, 0, 18], [570, 72], 30],
  ['nothing is shared', [18, 5, 18], [600, 82], 0],
  ['nothing is shared, but the list takes it off what is taxable', [18, 5, 18], [540, 82], 0],
])(
  'where only the list of purchases tells what one with 60 off came to, it comes to the same when it is saved again: %s',
  (_name, rates, [av_amt, tax], shared) => {
    const items = lines([], rates).map(({ rate, amount }, at) => ({ prod_id: at, qty: 1, price: amount, tot_price: amount, tax_percent: rate }))
    const saved = { id: 4, customer: { gst_num: '29ABCDE1234F1Z5' }, discount_amt: 60, items } as unknown as SavedPurchase
    const row = { av_amt, cgst_amt: 0, sgst_amt: 0, igst_amt: tax } as PurchaseReportRow
    const { lines: reopened, overallDiscount } = purchaseFromSaved(purchaseAsBill(withSums(saved, row)))
    expect(overallDiscount).toBe(60 - shared)
    const totals = billTotals(reopened, { taxed: true, overallDiscount })
    expect([totals.subtotal, totals.tax, totals.discount]).toEqual([600 - shared, expect.closeTo(tax), 60])
  },
)

test('a purchase that is opened again has the same total, also if its lines were saved without their discount, or a product’s rate has changed', () => {
  const products = [5, 18].map((rate, at) => ({ id: at + 1, cgst: rate / 2, sgst: rate / 2 }) as Product)
  const item = (prod_id: number, tot_price: number) => ({ prod_id, qty: 1, price: tot_price, tot_price, tax_percent: 18 })
  // At the saved 18%, 400 - 360 = 40 is shared and split 10 to 30; the other 10 of the 50 stays
  // with the bill. Product 1 now has 5%, which must not replace the saved rate.
  const saved = { id: 4, customer: { gst_num: '29ABCDE1234F1Z5' }, discount_amt: 50, tot_amt: 360, tot_cgst: 32.4, tot_sgst: 32.4 }
  const items = [item(1, 100), item(2, 300)]
  const reopened = purchaseFromSaved(purchaseAsBill({ ...saved, items } as unknown as SavedPurchase), { products, batches: [], customers: [] })
  expect([reopened.overallDiscount, reopened.lines.map(({ groupDiscount }) => groupDiscount)]).toEqual([10, [10, 30]])
  expect(billTotals(reopened.lines, { taxed: true, overallDiscount: 10 })).toMatchObject({ discount: 50, subtotal: 360 })
})

test('lines without GST that get it share their discount as before, though their rates differ now', () => {
  const lines = [100, 300].map(amount => ({ cgst: 0, sgst: 0, amount, groupDiscount: 40 }) as BillingItem)
  const taxed = lines.map((line, place) => ({ ...line, cgst: [2.5, 9][place]! }))
  // The parts come from the lines as they were at one rate: 40 over 100 and 300.
  expect(withDiscountParts(taxed, discountParts(lines)).map(({ groupDiscount }) => groupDiscount)).toEqual([10, 30])
})

test('the lines of a purchase that is opened again keep their GST and their discount in rupees: half a paisa goes up, as on the supplier’s paper', () => {
  const saved = { id: 4, customer: { gst_num: '29ABCDE1234F1Z5' }, items: [{ prod_id: 1, qty: 1, price: 61, productDiscount: 10, disc_percentage: 0 }] }
  const { lines } = purchaseFromSaved(purchaseAsBill(saved as unknown as SavedPurchase), {
    products: [{ id: 1, cgst: 2.5, sgst: 2.5 } as Product],
    batches: [],
    customers: [],
  })
  // 2.5% of 61 - 10 is 1.275, which binary fractions can't hold exactly, so plain rounding may
  // give 1.27.
  expect(lines).toMatchObject([{ discPercentage: 0, cgstAmount: 1.28, sgstAmount: 1.28 }])
})

test('goods that are scanned on a purchase that is opened again join their line', () => {
  const saved = { id: 4, customer: { gst_num: '' }, items: [{ prod_id: 1, qty: 1, price: 51 }] }
  const products = [{ id: 1, batch_id: 7, cgst: 0, sgst: 0 } as Product]
  const { lines } = purchaseFromSaved(purchaseAsBill(saved as unknown as SavedPurchase), { products, batches: [], customers: [] })
  // The saved item names no batch, so batch 7 can only come from the product. The 0 is the line's
  // place.
  expect(lineOf(lines, { id: 1, batchId: 7 }, 'batch')).toBe(0)
})
