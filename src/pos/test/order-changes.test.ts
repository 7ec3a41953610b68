import { expect, test } from 'vitest'
import type { Product } from '../../masters/operations.ts'
import { type BillingItem, editLine, newLine, type Pricing, withFigures } from '../../trade/rules/line.ts'
import type { HeldOrder } from '../rules/held-order.ts'
import { type Cooking, nothingCooked } from '../rules/kitchen.ts'
import { changesSince, versionOf, withAdded, withChanges, withTold } from '../rules/order-changes.ts'

const pricing: Pricing = { inclusive: false, mrpPricing: false, customerType: 0, taxFree: false, untaxed: false }
const line = (id: number, qty: number) =>
  newLine({ id, prod_name: `Dish ${id}`, batch_id: id, prod_price: 100, mrp: 118, cgst: 9, sgst: 9 } as Product, qty, null, pricing)
const shown = (lines: readonly BillingItem[]) => lines.map(({ id, qty, amount }) => [id, qty, amount])

test('the lines added since an order was opened have the increase of each dish, without what its guests have ordered by phone', () => {
  const opened = { lines: [line(1, 2), line(2, 1)], held: new Map([[2, 1]]) }
  const now = {
    lines: [line(1, 1), line(2, 3), line(1, 2.5), line(3, 1)],
    held: new Map([
      [2, 2],
      [3, 1],
    ]),
  }
  const addedSince = (bill: typeof now) => changesSince([versionOf(1, opened, nothingCooked)], undefined, bill, nothingCooked, pricing).added
  expect(shown(addedSince(now))).toEqual([
    [2, 1, 100],
    [1, 1.5, 150],
  ])
  expect(shown(withAdded([line(3, 1), line(1, 4)], addedSince(now), pricing))).toEqual([
    [3, 1, 100],
    [1, 5.5, 550],
    [2, 1, 100],
  ])
  expect(addedSince({ ...opened, lines: [line(1, 1)] })).toEqual([])
})

type Dishes = Record<string, number>
const bill = (dishes: Dishes) => ({ lines: Object.entries(dishes).map(([id, qty]) => line(Number(id), qty)), held: new Map() })
const kitchen = (sent: Dishes, numbers: number[]): Cooking => ({ sent, numbers, names: {} })

// Both counters have opened version 1: two pieces of dish 1 and one of dish 2, all of them cooked.
const first = versionOf(1, bill({ 1: 2, 2: 1 }), kitchen({ 1: 2, 2: 1 }, [1]))
test.each<[string, here: [Dishes, sent: Dishes], there: [Dishes, sent: Dishes], joined: [Dishes, sent: Dishes]]>([
  [
    'both add',
    [
      { 1: 3, 2: 1 },
      { 1: 2, 2: 1 },
    ],
    [
      { 1: 3, 2: 1, 3: 1 },
      { 1: 3, 2: 1, 3: 1 },
    ],
    [
      { 1: 4, 2: 1, 3: 1 },
      { 1: 3, 2: 1, 3: 1 },
    ],
  ],
  [
    'cooked here while the line was cut',
    [
      { 1: 2, 2: 1, 3: 1 },
      { 1: 2, 2: 1, 3: 1 },
    ],
    [
      { 1: 2, 2: 2 },
      { 1: 2, 2: 2 },
    ],
    [
      { 1: 2, 2: 2, 3: 1 },
      { 1: 2, 2: 2, 3: 1 },
    ],
  ],
  [
    'taken off here, and the kitchen told',
    [{ 1: 2 }, { 1: 2, 2: 0 }],
    [
      { 1: 3, 2: 1 },
      { 1: 3, 2: 1 },
    ],
    [{ 1: 3 }, { 1: 3, 2: 0 }],
  ],
  [
    'taken off at both',
    [
      { 1: 1, 2: 1 },
      { 1: 1, 2: 1 },
    ],
    [
      { 1: 1, 2: 1 },
      { 1: 1, 2: 1 },
    ],
    [
      { 1: 1, 2: 1 },
      { 1: 0, 2: 1 },
    ],
  ],
])('what two counters have changed in an order is joined: %s', (_what, here, there, joined) => {
  const theirs = { id: 3, past: [first], kotNos: [1, 2] } as unknown as HeldOrder
  // This counter has held its changes as version 2, and opened them again. The other counter has never seen that.
  for (const versions of [[first], [first, versionOf(2, bill(here[0]), kitchen(here[1], [1, 5]))]]) {
    const changes = changesSince(versions, theirs, bill(here[0]), kitchen(here[1], [1, 5]), pricing)
    const lines = withChanges(bill(there[0]), changes, pricing)
    const { sent, numbers } = withTold(kitchen(there[1], [1, 2]), changes.told)
    expect([Object.fromEntries(lines.map(({ id, qty }) => [id, qty])), sent, numbers]).toEqual([...joined, [1, 2, 5]])
  }
})

test('a price or discount that was typed here stays when another counter has changed the order meanwhile', () => {
  const opened = { lines: [line(1, 2), line(2, 1), line(3, 1)], held: new Map() }
  const versions = [versionOf(1, opened, nothingCooked)]
  const [cheaper, discounted] = [editLine(line(1, 2), 'prod_price', 80, pricing).line, editLine(line(2, 1), 'discPercentage', 10, pricing).line]
  const changes = changesSince(versions, undefined, { ...opened, lines: [cheaper, discounted, line(3, 2)] }, nothingCooked, pricing)
  const there = [line(1, 3), line(2, 1), editLine(line(3, 1), 'prod_price', 50, pricing).line]
  expect(shown(withChanges({ lines: there, held: new Map() }, changes, pricing))).toEqual([
    [1, 3, 240],
    [2, 1, 90],
    [3, 2, 100],
  ])
})

test('a dish that both counters have added costs what was typed here; dishes are priced with or without GST as in the order that they come into', () => {
  const products = [line(4, 1)]
  const typed = editLine(line(4, 1), 'prod_price', 80, pricing).line
  const changes = changesSince([first], undefined, { lines: [line(1, 2), line(2, 1), typed, line(5, 1)], held: new Map() }, nothingCooked, pricing, products)
  const inclusive = { ...pricing, inclusive: true }
  const there = [line(1, 2), line(2, 1), line(4, 2)].map(line => withFigures(line, inclusive))
  const joined = withChanges({ lines: there, held: new Map() }, changes, inclusive)
  expect(joined.map(({ id, qty, totalAmount }) => [id, qty, Math.round(totalAmount)])).toEqual([
    [1, 2, 200],
    [2, 1, 100],
    [4, 3, 240],
    [5, 1, 100],
  ])
})

test('an order of which only the answer got lost is known at the other counter: nothing of it is added there again', () => {
  const second = versionOf(2, bill({ 1: 3 }), nothingCooked)
  const theirs = { id: 3, past: [first, second], kotNos: [] } as unknown as HeldOrder
  expect(changesSince([first, second], theirs, bill({ 1: 3 }), nothingCooked, pricing).added).toEqual([])
})
