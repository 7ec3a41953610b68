import { expect, test } from 'vitest'
import { productDetails } from '../rules/product-details.ts'
import { calculated, type Operator } from '../rules/quantity.ts'

test.each<[number, Operator, string, number | string]>([
  [1, '+', '2', 3],
  [10, '/', '3', 3.333],
  [2, '*', '1,000', 2000],
  [2, '-', '2', 'Qty must be greater than 0'],
  [2, '/', '0', 'Cannot divide by 0'],
  [2, '+', '', 'Enter a number'],
])('%d %s %s makes %s', (now, operator, typed, result) => expect(calculated(now, operator, typed)).toBe(result))

test('the card of a line tells what the line knows', () => {
  const line = { prod_name: 'Soap', brand_name: '', cgst: 9, sgst: 9, mrp: 0, prod_price: 1250, cp: undefined, expire: '2026-11-11', available_stock: 0 }
  expect(productDetails(line)).toEqual([
    ['GST', '18.00%'],
    ['MRP', '₹0.00'],
    ['Price', '₹1250.00'],
    ['Stock', '0'],
    ['Expiry', '11 Nov 2026'],
  ])
  expect(productDetails({ ledg_stat: 1, available_stock: 5 })).toEqual([])
})
