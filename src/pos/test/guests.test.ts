import { expect, test } from 'vitest'
import type { Product } from '../../masters/operations.ts'
import { newLine, type Pricing } from '../../trade/rules/line.ts'
import { withGuests } from '../rules/guests.ts'

const pricing: Pricing = { inclusive: true, mrpPricing: false, customerType: 0, taxFree: false }
const product = (id: number) => ({ id, prod_name: `Dish ${id}`, prod_price: 50, mrp: 60, cgst: 2.5, sgst: 2.5 }) as Product
const products = [product(1), product(2)]
const ordered = (prod_id: number, qty: number) => ({ prod_id, qty, price: 60, disc_percentage: 10 })

test('only new orders of the guests are added to the bill: dishes that the cashier has removed stay away, and no answer counts twice', () => {
  const bill = [newLine(products[0]!, 2, null, pricing)] // they had ordered 5
  const grown = withGuests(bill, [ordered(1, 8), ordered(2, 1), ordered(9, 2)], { 1: 5 }, { products, pricing })
  expect(grown.lines).toMatchObject([
    { id: 1, qty: 5, prod_price: 50 },
    { id: 2, qty: 1, prod_price: 60, productDiscount: 6 },
  ])
  expect([grown.added, grown.lost, grown.synced]).toEqual([2, 1, { 1: 8, 2: 1, 9: 2 }])
  const late = withGuests(grown.lines, [ordered(1, 6), ordered(9, 2)], grown.synced, { products, pricing })
  expect(late).toEqual({ ...grown, added: 0, lost: 0 })
})

test('guests get their discount also when the server names no price', () => {
  const { lines } = withGuests([], [{ ...ordered(1, 1), price: 0 }], {}, { products, pricing })
  expect(lines).toMatchObject([{ prod_price: 50, productDiscount: 5 }])
})

test.each<[string, Partial<Pricing>, price: number, off: number]>([
  ['the bill has been switched since', { inclusive: false }, 57.14, 5.71],
  ['prices come from the MRP, and less goes off it than usual', { mrpPricing: true }, 60, 6],
])('guests pay the price that they have seen, though %s', (_what, own, prod_price, productDiscount) => {
  const { lines } = withGuests(
    [],
    [ordered(1, 1)],
    {},
    { products: [{ ...products[0]!, disc_ret: 50 }], pricing: { ...pricing, ...own }, orderPrices: pricing },
  )
  expect(lines).toMatchObject([{ prod_price, productDiscount }])
})
