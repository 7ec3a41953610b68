import { expect, test } from 'vitest'
import { editLine, newLine, type Pricing } from '../../trade/rules/line.ts'
import { type BeatProduct, beats, type RunCustomer } from '../operations.ts'
import { withLabels } from '../rules/customer-labels.ts'
import { nextShop, shopsLike } from '../rules/day.ts'
import { productOf } from '../rules/field-order.ts'
import { readPoint, stopsOf } from '../rules/points.ts'

test.each([
  ['10.5, 20.25', [10.5, 20.25]],
  ['-10.5 20', [-10.5, 20]],
  ['https://maps.example/@12.9715987,77.5945627,17z', [12.9715987, 77.5945627]],
  ['10.5;20.25', undefined],
  ['95, 20', undefined],
  ['110.5, 20.25', undefined],
  ['Shop 5, 12 Main Road', undefined],
])('a typed position is read: %s', (text, point) => {
  const read = readPoint(text)
  expect(read && [read.lat, read.lng]).toEqual(point)
})

const shop = (cus_id: number, visit_stat = 0, more: object = {}) =>
  ({
    cus_id,
    cus_name: `Shop ${cus_id}`,
    cus_city: '',
    cus_phone: '0',
    lat: cus_id,
    lng: 76,
    visit: visit_stat ? { visit_stat } : null,
    ...more,
  }) as RunCustomer

test('a route leads through the first ten shops that are still to be seen, or through all when none is left', () => {
  const shops = Array.from({ length: 13 }, (_, place) => shop(place + 1, place < 2 ? 2 : 0))
  expect(stopsOf([shop(50, 0, { lat: null }), ...shops]).map(({ lat }) => lat)).toEqual([3, 4, 5, 6, 7, 8, 9, 10, 11, 12])
  expect(stopsOf(shops.slice(0, 2)).map(({ lat }) => lat)).toEqual([1, 2])
})

test('after a visit the next shop without one is marked, and at the end those that were passed by', () => {
  const shops = [shop(1), shop(2, 2), shop(3, 3), shop(4)]
  expect([nextShop(shops, 2), nextShop(shops, 4), nextShop(shops)].map(next => next?.cus_id)).toEqual([4, 1, 1])
  expect(nextShop([shop(2, 2)], 2)).toBeUndefined()
})

test('a shop is found by its initials, and one that is being visited counts as visited', () => {
  const shops = [shop(1, 1, { cus_name: 'Kaveri Super Market' }), shop(2, 0, { cus_city: 'Mandya' })]
  const ids = (typed: string, state: number | null = null) => shopsLike(shops, typed, state).map(({ cus_id }) => cus_id)
  expect([ids('ksm'), ids('mand'), ids('0'), ids('', 0)]).toEqual([[1], [2], [], [2]])
})

test('an order taken in a shop is priced by the MRP or by the selling price, GST included', () => {
  const pricing: Pricing = { inclusive: true, mrpPricing: true, customerType: 1, taxFree: false, discountWithinPrice: true, percentageCounts: true }
  const product = productOf({ id: 1, prod_name: 'Soap', rate: 90, tax: 18, stock: 4, mrp: 100, dis_sel_price: 80, disc_dis: 5 } as BeatProduct)
  const one = newLine(product, 1, null, pricing)
  const three = editLine(one, 'qty', 3, pricing).line
  expect([one, three].map(({ productDiscount }) => productDiscount)).toEqual([20, 15]) // the price of 80 isn't the 5 % off that the product also has
  const withoutPercent = newLine({ ...product, disc_dis: 0 }, 1, null, pricing)
  expect(editLine(withoutPercent, 'qty', 3, pricing).line.productDiscount).toBe(60) // each costs 80 then
  const third = editLine(one, 'displayPrice', 66.67, pricing).line
  expect(editLine(third, 'qty', 3, pricing).line.productDiscount).toBe(99.99)
  const odd = productOf({ id: 2, prod_name: 'Soap', rate: 90, tax: 'none', stock: '-', mrp: 'n/a', dis_sel_price: '-' } as unknown as BeatProduct)
  expect(newLine(odd, 1, null, pricing)).toMatchObject({ mrp: 0, prod_price: 90, cgst: 0, productDiscount: 0, available_stock: 0 })
  const plain = newLine({ ...product, prod_price: 59 }, 3, null, { ...pricing, mrpPricing: false })
  expect([plain.amount, plain.cgstAmount, plain.sgstAmount, plain.totalAmount]).toEqual([150, 13.5, 13.5, 177])
})

test('each customer of a report has a label that names nobody else, and a shared name names nobody', () => {
  const party = (id: number, cus_name: string, cus_city = '', cus_addr = '') => ({ id, cus_name, cus_city, cus_addr, cus_phone: '0', cus_cat: 0 })
  const all = [party(1, 'Raju', 'Mysuru'), party(2, 'Raju'), party(3, 'raju', '', 'Temple Road'), party(4, 'Kaveri'), party(5, 'Raju', 'Mysuru', 'Fort')]
  expect(withLabels(all).map(({ label }) => label)).toEqual(['Raju · Mysuru', 'Raju · No. 2', 'raju · Temple Road', 'Kaveri', 'Raju · Mysuru · Fort'])
})

test.each([false, 0, '', null])('a beat isn’t saved or deleted when the server answers with nothing: %s', data => {
  const reply = { status: 200, success: true, data }
  expect([beats.beatSave.done(reply), beats.beatDelete.done(reply), beats.beatDelete.done({ ...reply, data: true })]).toEqual([false, false, true])
})

test('money that a server has noted without telling its id isn’t asked for again', () => {
  expect(beats.beatCollectionSave.done({ status: 200, success: true })).toBe(true)
})
