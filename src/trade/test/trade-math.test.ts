import { describe, expect, test } from 'vitest'
import type { Product } from '../../masters/operations.ts'
import { roundHalfUp } from '../../toolkit/rules/inr.ts'
import { asAddedNow, editLine, forCustomerType, newLine, type Pricing, type UnitPrice, unitPriceOf, withCorrectedProduct } from '../rules/line.ts'
import { billTotals, inclusiveFigure, lineFigures } from '../rules/trade-math.ts'

const line = (qty: number, prod_price: number, rate: number, productDiscount = 0) => ({ qty, prod_price, productDiscount, cgst: rate / 2, sgst: rate / 2 })

describe('a line', () => {
  test.each([
    ['GST inside the price', line(1, 118, 18), true, { amount: 100, cgstAmount: 9, sgstAmount: 9, totalAmount: 118 }],
    ['discount before GST is backed out', line(2, 100, 12, 10), true, { amount: 169.64, cgstAmount: 10.18, sgstAmount: 10.18, totalAmount: 190 }],
    ['GST on top', line(3, 50, 5), false, { amount: 150, cgstAmount: 3.75, sgstAmount: 3.75, totalAmount: 157.5 }],
    ['whole paise, whatever is taken off', line(3, 24.41, 18, 60), false, { amount: 13.23 }],
    ['more discount than price', line(1, 40, 18, 50), false, { amount: 0, totalAmount: 0 }],
  ])('%s', (_name, given, inclusive, figures) => {
    expect(lineFigures(given, inclusive)).toMatchObject(figures)
  })

  test('what the customer pays never drifts from what was typed', () => {
    const typed = line(3, 33.33, 28)
    expect(inclusiveFigure({ ...typed, amount: lineFigures(typed, true).amount }, true, true)).toBe(99.99)
  })
})

describe('a bill', () => {
  const bill = (lines: ReturnType<typeof line>[], overallDiscount = 0, taxed = true) =>
    billTotals(
      lines.map(given => ({ ...given, ...lineFigures(given, false) })),
      { taxed, overallDiscount },
    )

  test('taxes the total of each rate, not the rounded lines', () => {
    const { cgst } = bill([line(1, 10.02, 18), line(1, 10.02, 18), line(1, 10.02, 18)])
    expect(cgst.toFixed(2)).toBe('2.71')
  })
  test('takes the overall discount off after tax', () => {
    expect(bill([line(1, 1000, 18)], 100)).toMatchObject({ subtotal: 1000, tax: 180, discount: 100, grandTotal: 1080, rounded: 1080 })
  })
  test.each([
    [1249.5, 1250, 0.5],
    [1249.49, 1249, -0.49],
    [1249.495, 1249, -0.495],
  ])('%d is paid as %d', (price, rounded, roundOff) => {
    const totals = bill([line(1, price, 0)])
    expect(totals.rounded).toBe(rounded)
    expect(totals.roundOff).toBeCloseTo(roundOff, 2)
  })
  test.each([
    ['GST of a sale, by the digits that the computer holds', {}, { cgst: 1.27, sgst: 1.27, tax: 2.54 }],
    ['GST of an order, once', { ordered: true }, { cgst: 1.27, sgst: 1.27, tax: 2.55 }],
    ['GST of a purchase, as on the supplier’s paper', { bought: true }, { cgst: 1.28, sgst: 1.28, tax: 2.55 }],
    ['IGST of a purchase', { igst: true, bought: true }, { cgst: 1.28, sgst: 1.27, tax: 2.55 }],
  ])('rounds half a paisa: %s', (_name, how, taxes) => {
    expect(billTotals([{ ...line(1, 51, 5), amount: 51 }], { taxed: true, overallDiscount: 0, ...how })).toMatchObject(taxes)
  })
  test('a purchase’s total is what its taxable amount and its tax add up to, also at half a paisa', () => {
    const totals = billTotals([{ ...line(1, 184.75, 18), amount: 184.75 }], { taxed: true, overallDiscount: 0, bought: true })
    expect(totals).toMatchObject({ subtotal: 184.75, tax: 33.26, grandTotal: 218.01, rounded: 218 })
  })
  test('carries no tax for a business without a GSTIN', () => {
    expect(bill([line(1, 100, 18)], 0, false)).toMatchObject({ tax: 0, grandTotal: 100 })
  })
})

describe('pricing by customer type', () => {
  const mrpBill: Pricing = { inclusive: true, mrpPricing: true, customerType: 2, taxFree: false }
  const soap = { id: 1, prod_name: 'Soap', mrp: 100, prod_price: 95, cgst: 9, sgst: 9, disc_wh: 12, wh_sel_price: 90, batch_id: 4 } as Product
  const box = { ...soap, mrp: 1000, loose_stat: 1, loose_count: 10, wh_sel_price: 900 }

  test.each([
    ['the exact price kept on the product', soap, 10],
    ['the percentage when there is none', { ...soap, wh_sel_price: 0 }, 12],
    ['a piece of a box', box, 10],
    ['a price above the MRP is no surcharge', { ...soap, wh_sel_price: 120 }, 0],
  ])('%s', (_name, product, perUnit) => {
    const sold = newLine(product, 3, null, mrpBill)
    expect(sold).toMatchObject({ prod_price: 100, mrp: 100, productDiscount: perUnit * 3, ecom_batch_id: 4 })
    const retail = forCustomerType(sold, { ...mrpBill, customerType: 0 })
    expect(forCustomerType(retail, mrpBill)).toEqual(sold)
  })
  test('without an MRP there is no discount on it, whichever customer is picked', () => {
    const sold = newLine({ ...soap, mrp: 0 }, 1, null, mrpBill)
    expect(sold.productDiscount).toBe(0)
    expect(forCustomerType(sold, mrpBill)).toBe(sold)
  })
  test('a corrected product brings its new price; a line of an older batch keeps its own', () => {
    const sold = { ...newLine(soap, 3, null, mrpBill), free_qty: 1, serial_num: 'S1', isServed: 4, available_stock: 23 }
    const dearer = { ...soap, prod_name: 'Soap XL', mrp: 200, wh_sel_price: 180, cgst: 6, sgst: 6 }
    expect(withCorrectedProduct(sold, dearer, mrpBill)).toMatchObject({
      prod_name: 'Soap XL',
      prod_price: 200,
      productDiscount: 60,
      free_qty: 1,
      serial_num: 'S1',
      isServed: 4, // or the kitchen would cook it again
      available_stock: 23,
    })
    expect(withCorrectedProduct({ ...sold, batch_id: 3 }, dearer, mrpBill)).toMatchObject({
      prod_name: 'Soap XL',
      prod_price: 100,
      productDiscount: 30,
      cgst: 6,
    })
  })
  test('a corrected product leaves its line the discount that the user has typed', () => {
    const bill: Pricing = { inclusive: false, mrpPricing: false, customerType: 0, taxFree: false }
    const sold = editLine(newLine({ ...soap, prod_price: 90 }, 2, null, bill), 'discPercentage', 10, bill).line
    expect(withCorrectedProduct(sold, { ...soap, prod_price: 100 }, bill)).toMatchObject({
      prod_price: 100,
      discPercentage: 10,
      productDiscount: 20,
      amount: 180,
    })
  })
  test('a corrected name or HSN code leaves its line the price that was typed, ordered or saved', () => {
    for (const pricing of [mrpBill, { ...mrpBill, inclusive: false, mrpPricing: false }]) {
      const agreed = { ...editLine(newLine(soap, 2, null, pricing), 'prod_price', 80, pricing).line, isPromised: true as const }
      const named = withCorrectedProduct(agreed, { ...soap, hsn_code: '3401' }, pricing, soap)
      expect(named).toEqual({ ...agreed, hsn_code: '3401' })
      expect(withCorrectedProduct(agreed, { ...soap, hsn_code: '3401' }, { ...pricing, taxFree: true }, soap)).toEqual(named) // an estimate that has kept its GST
    }
  })
  test('a wholesale price that is corrected on a retailer’s bill counts once the customer is a wholesaler', () => {
    const retail = { ...mrpBill, customerType: 0 }
    const corrected = withCorrectedProduct(newLine(soap, 1, null, retail), { ...soap, wh_sel_price: 85 }, retail, soap)
    expect([corrected, forCustomerType(corrected, mrpBill)].map(({ productDiscount }) => productDiscount)).toEqual([0, 15])
  })
  test('a line from yesterday’s catalogue takes the new price and GST; what was typed, and the GST that an estimate has kept, stay', () => {
    const old = { product: soap, pricing: mrpBill }
    const dearer = { ...old, product: { ...soap, mrp: 200, wh_sel_price: 180, cgst: 6, sgst: 6 } }
    const sold = { ...newLine(soap, 3, 4, mrpBill), free_qty: 1, serial_num: 'S1' }
    expect(asAddedNow(sold, old, old)).toBe(sold)
    expect(asAddedNow(sold, old, dearer)).toEqual({ ...newLine(dearer.product, 3, 4, mrpBill), free_qty: 1, serial_num: 'S1' })
    const typed = editLine(sold, 'displayPrice', 70, mrpBill).line
    expect(asAddedNow(typed, old, dearer)).toMatchObject({ prod_price: 100, productDiscount: 90, cgst: 6, totalAmount: 210 })
    const [usual, own] = [sold, { ...sold, prod_price: 95 }].map(unitPriceOf) as [UnitPrice, UnitPrice]
    const agreed = asAddedNow({ ...sold, prod_price: 95, customerPrice: { usual, own } }, old, dearer)
    expect(agreed).toMatchObject({ prod_price: 95, customerPrice: { usual: { prod_price: 200 }, own } }) // the next customer pays today's price
    const estimate = { ...mrpBill, taxFree: true }
    expect(asAddedNow(sold, { ...old, pricing: estimate }, { ...dearer, pricing: estimate })).toMatchObject({ prod_price: 200, cgst: 9 })
  })
  test('a line that was added before the company’s GSTIN was known gets its GST', () => {
    const [untaxed, taxed] = [true, false].map(taxFree => ({ product: soap, pricing: { ...mrpBill, mrpPricing: false, taxFree, untaxed: taxFree } }))
    expect(asAddedNow(newLine(soap, 1, null, untaxed!.pricing), untaxed!, taxed!)).toEqual(newLine(soap, 1, null, taxed!.pricing))
  })
  test('on a purchase a corrected product brings its cost price, whatever the batch, and the line keeps its discount', () => {
    const buys: Pricing = { inclusive: false, mrpPricing: false, customerType: 0, taxFree: false, rates: ['cp'], discountOn: 'line' }
    const bought = editLine({ ...newLine({ ...soap, cp: 50 }, 2, 3, buys), groupDiscount: 7 }, 'discPercentage', 10, buys).line
    const corrected = withCorrectedProduct(bought, { ...soap, cp: 60, hsn_code: '3401' }, buys)
    expect(corrected).toMatchObject({ cp: 60, prod_price: 60, hsn_code: '3401', batch_id: 3, discPercentage: 10, productDiscount: 12, groupDiscount: 7 })
  })
  test('a part-value line of a fixed asset keeps its price', () => {
    const asset = { ...newLine(soap, 1, null, mrpBill), part: 1, productDiscount: 33 }
    expect(forCustomerType(asset, mrpBill)).toBe(asset)
  })
})

describe('typing into a line', () => {
  const plain: Pricing = { inclusive: false, mrpPricing: false, customerType: 0, taxFree: false }
  const sold = newLine({ id: 1, prod_name: 'Tea', prod_price: 99.99, mrp: 120, cgst: 2.5, sgst: 2.5 } as Product, 3, null, plain)

  test('a percentage stays when the quantity changes', () => {
    const { line: discounted } = editLine(sold, 'discPercentage', 10, plain)
    expect(discounted.productDiscount).toBe(30)
    expect(editLine(discounted, 'qty', 4, plain).line.productDiscount).toBe(40)
    expect(editLine(sold, 'qty', 3.33333, plain).line.qty).toBe(3.333)
    const { line: little } = editLine(editLine(sold, 'qty', 0.125, plain).line, 'discPercentage', 2.5, plain) // 0.31 in all
    expect(editLine(little, 'qty', 4, plain).line.productDiscount).toBe(10)
  })
  test('a discount on a unit is the same on each of two', () => {
    const fridge = newLine({ id: 3, prod_name: 'Fridge', prod_price: 15000 } as Product, 1, null, plain)
    const { line: less } = editLine(fridge, 'productDiscount', 10, plain)
    expect(editLine(less, 'qty', 2, plain).line).toMatchObject({ productDiscount: 20, amount: 29980 })
    const { line: cheese } = editLine(newLine({ id: 4, prod_name: 'Cheese', prod_price: 333 } as Product, 0.25, null, plain), 'productDiscount', 20, plain)
    expect([cheese, editLine(cheese, 'qty', 10, plain).line].map(line => unitPriceOf(line).perUnit)).toEqual([20, 20]) // and not 6.01%, which is 20.01
  })
  test('a discount is cut to the price, and to 100 %', () => {
    expect(editLine(sold, 'productDiscount', 150, plain)).toMatchObject({
      line: { productDiscount: 299.97, discPercentage: 100, amount: 0 },
      warning: 'Discount cannot be more than the price (max ₹99.99)',
    })
    expect(editLine(sold, 'discPercentage', 150, plain)).toMatchObject({ line: { discPercentage: 100 }, warning: 'Discount % cannot be more than 100' })
  })
  test('a price typed under MRP pricing becomes a discount on the MRP', () => {
    const mrpBill = { ...plain, inclusive: true, mrpPricing: true }
    const soap = newLine({ id: 2, prod_name: 'Soap', mrp: 100, cgst: 9, sgst: 9 } as Product, 2, null, mrpBill)
    expect(editLine(soap, 'displayPrice', 90, mrpBill).line).toMatchObject({ discPercentage: 10, productDiscount: 20, mrp: 100 })
    const { line: dearer } = editLine(soap, 'displayPrice', 110, mrpBill)
    expect([dearer, editLine(dearer, 'qty', 3, mrpBill).line].map(({ totalAmount }) => totalAmount)).toEqual([220, 330])
  })
  test.each([Number.NaN, -1])('%d changes nothing', typed => {
    expect(editLine(sold, 'qty', typed, plain).line).toBe(sold)
  })
})

describe('what a supplier bills', () => {
  const purchase: Pricing = { inclusive: true, mrpPricing: false, customerType: 0, taxFree: false, rates: ['cp', 'prod_price'], discountOn: 'line' }
  const tea = { id: 1, prod_name: 'Tea', cp: 80, prod_price: 100, cgst: 9, sgst: 9 } as Product
  const bought = newLine(tea, 3, null, purchase)

  test('comes at its cost, which a new rate replaces', () => {
    expect(bought).toMatchObject({ prod_price: 80, cp: 80 })
    expect(newLine({ ...tea, cp: 0 }, 1, null, purchase)).toMatchObject({ prod_price: 100, cp: 100 })
    expect(editLine(bought, 'prod_price', 90, purchase).line).toMatchObject({ prod_price: 90, cp: 90 })
  })
  test('has its discount on the whole line; a percentage follows the quantity, an amount that comes to none stays', () => {
    const { line: less } = editLine(bought, 'productDiscount', 24, purchase)
    expect(less).toMatchObject({ productDiscount: 24, discPercentage: 10 })
    expect(editLine(less, 'qty', 5, purchase).line).toMatchObject({ productDiscount: 40 })
    expect(editLine(bought, 'productDiscount', 1.38, { ...purchase, round: roundHalfUp }).line).toMatchObject({ discPercentage: 0.58 }) // 0.575
    const { line: paisa } = editLine(bought, 'productDiscount', 0.01, purchase)
    expect(editLine(paisa, 'qty', 5, purchase).line).toMatchObject({ productDiscount: 0.01, discPercentage: 0 })
    expect(editLine(bought, 'productDiscount', 300, purchase)).toMatchObject({
      line: { productDiscount: 240, amount: 0 },
      warning: 'Discount cannot be more than the price (max ₹240.00)',
    })
  })
  test('holds no tax when the supplier has no GSTIN, and its lines keep their rates for one who has', () => {
    const untaxed = newLine(tea, 3, null, { ...purchase, untaxed: true })
    expect(untaxed).toMatchObject({ cgst: 9, amount: 240, cgstAmount: 0, exclusivePrice: 80 })
    expect(editLine(untaxed, 'qty', 3, purchase).line).toMatchObject({ amount: 203.39, cgstAmount: 18.31 })
  })
  test('shows the discount of its lines too, on an order', () => {
    const lines = [{ ...bought, productDiscount: 24 }]
    expect(billTotals(lines, { taxed: true, overallDiscount: 5, ordered: true }).discount).toBe(29)
    expect(billTotals(lines, { taxed: true, overallDiscount: 5 }).discount).toBe(5)
  })
})
