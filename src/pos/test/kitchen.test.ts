/*
 * Compares the lines of an order with what the kitchen was last told, and checks the new pieces,
 * the cancelled ones and the next `sent` record. Each case then takes the cancelled pieces out of
 * the old record and asks again, so that the same cancellation is not told twice.
 */
import { expect, test } from 'vitest'
import { type Cooking, cancelledSince, forKitchen, withoutCancelled } from '../rules/kitchen.ts'

const line = (id: number, qty: number, own = {}) => ({ id, prod_name: `Dish ${id}`, qty, free_qty: 0, ...own })
const cooking = (sent: Cooking['sent']): Cooking => ({ sent, numbers: [4], names: { 9: 'Badam Milk' } })
const dishes = (found: { name: string; qty: string }[]) => found.map(({ name, qty }) => `${qty} ${name}`)

test.each([
  ['what is new or more', { 1: 2 }, [line(1, 1), line(1, 2), line(2, 1)], ['1 Dish 1', '1 Dish 2'], [], { 1: 3, 2: 1 }],
  ['without a tail', { 1: 0.1 }, [line(1, 0.3)], ['0.2 Dish 1'], [], { 1: 0.3 }],
  ['less, and not cancelled', { 1: 3 }, [line(1, 1), line(2, 1)], ['1 Dish 2'], ['2 Dish 1'], { 1: 3, 2: 1 }],
  ['gone: it leaves with the next ticket', { 9: 1 }, [line(1, 1)], ['1 Dish 1'], ['1 Badam Milk'], { 1: 1 }],
  ['of what a guest had in his room only what is added', {}, [line(1, 3, { isServed: 2 }), line(2, 5, { isServed: 5 })], ['1 Dish 1'], [], { 1: 1 }],
  ['free pieces are cooked; what was served is not', {}, [line(1, 1, { free_qty: 1 }), line(2, 5, { isServed: 5 })], ['2 Dish 1'], [], { 1: 2 }],
])('the kitchen is told %s', (_what, sent, lines, fresh, cancelled, next) => {
  // A smaller quantity does not lower `told.sent`: 3 told and 1 left gives 2 cancelled and still
  // 3. A dish with no line left is dropped from it.
  const told = forKitchen(lines, cooking(sent))
  expect([dishes(told.fresh), dishes(told.cancelled), told.sent]).toEqual([fresh, cancelled, next])
  const after = withoutCancelled(cooking(sent), told.cancelled)
  expect(forKitchen(lines, after).cancelled).toEqual([])
  // The difference between the two records must give the same cancelled pieces back.
  expect(cancelledSince(cooking(sent), after).map(({ id, qty }) => [id, qty])).toEqual(told.cancelled.map(({ id, qty }) => [id, qty]))
})
