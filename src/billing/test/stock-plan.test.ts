/*
 * Checks, without a database, which stock movements follow from the lines of a bill and from what
 * its saved version holds. `stockPlan` is tried with a table of cases, `stockReturned` with a bill
 * that no longer touches the stock.
 */
import { expect, test } from 'vitest'
import { type Holding, type StockLine, stockPlan, stockReturned } from '../rules/stock-plan.ts'

const line = (prod_id: number, qty: number, { free_qty = 0, batch_id = null as number | null } = {}): StockLine => ({ prod_id, qty, free_qty, batch_id })
/**
 * What a product that left the bill has in place of its lines.
 */
const none = { batch_id: null, qty: 0 }

/**
 * `qty` is the change against the saved bill, while the batches list all that the bill holds
 * afterwards. With 1 saved from batch 7, and now 2 from it and 3 from batch 8, the change is 5 - 1
 * = 4, but the batches show 2 and 3. So a change of 0 can still be a movement, if the batch or the
 * day differs.
 */
const cases: [what: string, lines: StockLine[], holding: Holding, moved: [prod_id: number, qty: number, batches: object[]][]][] = [
  ['free goods leave the shop too', [line(1, 10, { free_qty: 2 })], { saved: [] }, [[1, 12, [{ batch_id: null, qty: 12 }]]]],
  [
    'two batches of a product are one movement',
    [line(1, 2, { batch_id: 7 }), line(1, 3, { batch_id: 8 })],
    { saved: [line(1, 1, { batch_id: 7 })] },
    [
      [
        1,
        4,
        [
          { batch_id: 7, qty: 2 },
          { batch_id: 8, qty: 3 },
        ],
      ],
    ],
  ],
  ['what is the same moves nothing, what left the bill comes back', [line(1, 5)], { saved: [line(1, 5), line(2, 3)] }, [[2, -3, [none]]]],
  ['another batch is taken though the quantity is the same', [line(1, 5, { batch_id: 8 })], { saved: [line(1, 5)] }, [[1, 0, [{ batch_id: 8, qty: 5 }]]]],
  [
    'sums of weights leave no dust',
    [line(1, 0.1), line(1, 0.2)],
    { saved: [line(1, 0.3)], booked: new Map([[1, 0.3]]) },
    [
      [
        1,
        0,
        [
          { batch_id: null, qty: 0.1 },
          { batch_id: null, qty: 0.2 },
        ],
      ],
    ],
  ],
  ['a bill on another day takes what it has along', [line(1, 5)], { saved: [line(1, 5)], onOtherDay: true }, [[1, 0, [{ batch_id: null, qty: 5 }]]]],
  ['a bill that took nothing takes all of it now', [line(1, 5)], { saved: [line(1, 5)], skipped: true }, [[1, 5, [{ batch_id: null, qty: 5 }]]]],
]

test.each(cases)('%s', (_what, lines, holding, moved) => {
  expect(stockPlan(lines, holding)).toEqual(moved.map(([prod_id, qty, batches]) => ({ prod_id, qty, lines: batches })))
})

test('a bill that leaves the stock alone gives back what it holds, and nothing when it holds nothing', () => {
  const saved = [line(1, 5), line(2, 0)]
  // Product 2 holds 0 and gives no movement at all, not one of 0.
  expect(stockReturned({ saved })).toEqual([{ prod_id: 1, qty: -5, lines: [none] }])
  expect(stockReturned({ saved, skipped: true })).toEqual([])
})
