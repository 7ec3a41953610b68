import { expect, test } from 'vitest'
import type { Balances } from '../operations.ts'
import { panelSum, periodText, shownBucket, sumsOf } from '../rules/period-sums.ts'
import { tiles } from '../rules/tiles.ts'

const all = tiles.flatMap(({ sums }) => (sums ? [sums] : []))
const day = (d: string, amt: number, cnt = 1) => ({ d, cnt, amt, in: amt, out: 0 })
const flows = {
  sales: [day('2026-11-30', 0.1), day('2026-12-01', 0.2), day('2026-12-02', 100, 3)],
  expense: [day('2026-12-02', 50)],
  suspense: [day('2026-12-02', 20)],
}
const money = { opening: 0, closing: 0, rows: [] }
const balances: Balances = {
  to: '2026-12-02',
  cash: { ...money, rows: [{ d: '2026-12-05', cnt: 2, amt: 0, in: 10, out: 10 }] },
  bank: money,
  pl: {
    total: 30,
    rows: [
      { k: '2026-12-03', amt: 0 },
      { k: '2026-12-04', amt: 30 },
    ],
    monthsCut: false,
    daysCut: false,
  },
  stock: { opening: null, closing: 900, rows: [{ k: '2026-12-09', amt: 900 }] },
}

test('sums are by day or month, newest first; the stock and days without a result add no row, but months do', () => {
  const byDay = sumsOf(all, 'day', flows, balances)
  expect(byDay.buckets).toEqual(['2026-12-05', '2026-12-04', '2026-12-02', '2026-12-01', '2026-11-30'])
  expect(byDay.columns.map(({ key }) => key)).toEqual(['sales', 'expense', 'suspense', 'cash', 'pl', 'stock'])
  const byMonth = sumsOf(all, 'month', flows, balances)
  expect(byMonth.buckets).toEqual(['2026-12', '2026-11'])
  const quiet = { ...balances, pl: { ...balances.pl, rows: [{ k: '2026-10', amt: 0 }] } }
  expect(sumsOf(all, 'month', flows, quiet).buckets).toEqual(['2026-12', '2026-11', '2026-10'])
  expect(byMonth.lines[0]).toMatchObject({
    total: { cnt: 5, amt: 100.3 },
    by: new Map(
      [
        ['2026-11', { cnt: 1, amt: 0.1 }],
        ['2026-12', { cnt: 4, amt: 100.2 }],
      ].map(([key, sum]) => [key, expect.objectContaining(sum)]),
    ),
  })
})

test('suspense has a line in its panel and isn’t counted twice; balances that aren’t loaded keep their columns', () => {
  const { lines, columns } = sumsOf(all, 'day', flows)
  expect([panelSum(lines, 'Money in'), panelSum(lines, 'Money out')]).toEqual([100.3, 50])
  expect(columns.map(({ key }) => key)).toContain('bank')
})

test('the text of a period has its name and its dates', () => {
  expect(periodText('This month', '2026-12-01', '2026-12-23')).toBe('This month · 01 Dec 2026 to 23 Dec 2026')
  expect(periodText('', '2026-12-23', '2026-12-23')).toBe('23 Dec 2026')
  expect(periodText('All dates', '', '')).toBe('All dates')
  expect(['2026-12', '2026-12-01'].map(shownBucket)).toEqual(['Dec 2026', '01 Dec 2026'])
})
