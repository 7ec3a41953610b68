import { expect, test } from 'vitest'
import type { Product } from '../../masters/operations.ts'
import { areaExtra, atOwnPrice, inArea } from '../rules/area-price.ts'
import { editLine, forCustomerType, newLine, type Pricing } from '../rules/line.ts'

const usual: Pricing = { inclusive: true, mrpPricing: false, customerType: 0, taxFree: false }
const tea = { id: 1, prod_name: 'Tea', mrp: 40, prod_price: 40, cgst: 0, sgst: 0, wh_sel_price: 30, disc_wh: 25 } as Product

test.each([[usual], [{ ...usual, mrpPricing: true }]])(
  'an order costs what its area adds, and nothing of that when it moves back; a typed price stays',
  pricing => {
    const line = inArea(newLine(tea, 3, null, pricing), 0, pricing)
    const moved = inArea(line, 15, pricing)
    expect([moved.totalAmount, areaExtra(moved)]).toEqual([165, 15])
    expect(inArea(JSON.parse(JSON.stringify(moved)), 0, pricing)).toMatchObject({ totalAmount: 120, prod_price: 40, mrp: 40 })
    const typed = editLine(moved, 'prod_price', 50, pricing).line
    expect([inArea(typed, 0, pricing).prod_price, areaExtra(typed)]).toEqual([50, 0])
    const free = newLine({ ...tea, mrp: 0, prod_price: 0 }, 1, null, pricing)
    expect(inArea(free, 15, pricing).prod_price).toBe(0)
  },
)

test('a customer’s own price is that of the product, and the area’s extra comes on top', () => {
  const pricing = { ...usual, mrpPricing: true, customerType: 2 }
  const line = inArea(newLine(tea, 1, null, usual), 10, usual)
  expect(atOwnPrice(line, pricing, own => forCustomerType(own, pricing))).toMatchObject({
    prod_price: 50,
    discPercentage: 25,
    areaPrice: { base: 40, extra: 10 },
  })
  expect(atOwnPrice(line, pricing, own => own)).toBe(line)
})
