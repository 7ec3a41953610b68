/*
 * Works out the total of one unit of a soap with an MRP of 118, 10% discount and 9% + 9% tax, to
 * show which price a bill starts from. From the MRP, 118 less 10% gives 106.20. From the selling
 * price, 80 plus 18% gives 94.40, with no discount taken off.
 */
import { expect, test } from 'vitest'
import type { Product } from '../../masters/operations.ts'
import { newLine } from '../../trade/rules/line.ts'
import { salePricing } from '../rules/pricing.ts'

const facts = { taxed: true, mrpEnabled: true, noSellingPrice: true }
const soap = { id: 1, prod_name: 'Soap', prod_price: 0, mrp: 118, disc_ret: 10, cgst: 9, sgst: 9 } as Product

test.each([
  ['that has only an MRP', soap, 106.2],
  ['that has a selling price, too', { ...soap, prod_price: 80 }, 94.4],
])('where products are priced from the MRP, a product %s costs something on a bill without GST in its prices', (_, product, total) => {
  expect(newLine(product, 1, null, salePricing({ inclusive: true }, facts)).totalAmount).toBe(106.2)
  expect(newLine(product, 1, null, salePricing({ inclusive: false }, facts)).totalAmount).toBe(total)
  const withOrder = { inclusive: true, orderPrices: { inclusive: true, added: false } } // an order with GST in its prices has come to such a bill
  expect(newLine(product, 1, null, salePricing(withOrder, facts)).totalAmount).toBe(total)
})
