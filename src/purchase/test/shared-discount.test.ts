import { expect, test } from 'vitest'
import { sharedParts } from '../../books/shared-discount.ts'
import type { Product } from '../../masters/operations.ts'
import { billTotals } from '../../trade/rules/trade-math.ts'
import type { SavedPurchase } from '../operations.ts'
import { asBill, purchaseFromSaved, taxableOf } from '../rules/saved-purchase.ts'

const lines = (shared: (number | null)[] = [], rates = [18, 5, 18]) => rates.map((rate, at) => ({ rate, amount: [100, 200, 300][at]!, shared: shared[at] }))

test.each([
  ['as it was kept', [40, 10, 40], { taxable: 550, tax: 74.3, discount: 50 }, [10, 10, 30]],
  ['of one rate: the tax that it saved tells which', [], { taxable: 560, tax: 74.8, discount: 52.5 }, [10, 0, 30]],
  ['of two rates', [], { taxable: 550, tax: 74.3, discount: 50 }, [10, 10, 30]],
  ['without tax', [], { taxable: 540, tax: 0, discount: 60 }, [10, 20, 30]],
  ['without tax, as it was kept', [40, 10, 40], { taxable: 550, tax: 0, discount: 50 }, [10, 10, 30]],
  ['none: the whole bill had a discount', [], { taxable: 600, tax: 82, discount: 50 }, [0, 0, 0]],
])('what lines of one rate were given together, %s', (_name, shared, booked, parts) => {
  expect(sharedParts(lines(shared), booked)).toEqual(parts)
})

test.each([
  ['a tenth of each', { taxable: 540, tax: 74.7, discount: 60 }, [10, 20, 30]],
  ['all on one', { taxable: 580, tax: 80.6, discount: 20 }, [0, 20, 0]],
  ['on two', { taxable: 550, tax: 75.3, discount: 50 }, [10, 0, 40]],
])('of three rates whose discounts were not kept, %s', (_name, booked, parts) => {
  expect(sharedParts(lines([], [5, 12, 18]), booked)).toEqual(parts)
})

test.each([
  ['of one rate, by how much less it is', [18, 18, 18], { tax: 99, discount: 80 }, 550],
  ['of several', [18, 5, 18], { tax: 73.8, discount: 60 }, 540],
  ['that nothing was shared', [18, 5, 18], { tax: 82, discount: 60 }, 600],
])('where only the tax is known, it tells what lines share: %s', (_name, rates, booked, taxable) => expect(taxableOf(lines([], rates), booked)).toBe(taxable))

test('a purchase opened again comes to what it came to, also where lines were kept without their discount, or the rate of a product has changed', () => {
  const products = [5, 18].map((rate, at) => ({ id: at + 1, cgst: rate / 2, sgst: rate / 2 }) as Product)
  const item = (prod_id: number, tot_price: number) => ({ prod_id, qty: 1, price: tot_price, tot_price, tax_percent: 18 })
  const saved = { id: 4, customer: { gst_num: '29ABCDE1234F1Z5' }, discount_amt: 50, tot_amt: 360, tot_cgst: 32.4, tot_sgst: 32.4 }
  const items = [item(1, 100), item(2, 300)]
  const reopened = purchaseFromSaved(asBill({ ...saved, items } as unknown as SavedPurchase), { products, batches: [], customers: [] })
  expect([reopened.overallDiscount, reopened.lines.map(({ groupDiscount }) => groupDiscount)]).toEqual([10, [10, 30]])
  expect(billTotals(reopened.lines, { taxed: true, overallDiscount: 10 })).toMatchObject({ discount: 50, subtotal: 360 })
})
