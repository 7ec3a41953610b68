import { expect, test } from 'vitest'
import { type Condition, conditionFault, conditionTests, conditionText, type FilterField, type Operator } from '../rules/conditions.ts'

interface Bill {
  no?: string
  party?: string
  day?: string
  sum?: number | null
  left?: number
  goods?: string[]
}
const fields: FilterField<Bill>[] = [
  { name: 'no', label: 'No', type: 'text', value: ({ no = '' }) => no },
  { name: 'party', label: 'Customer', type: 'text', value: ({ party = '' }) => party },
  { name: 'day', label: 'Date', type: 'date', value: ({ day = '' }) => day },
  { name: 'sum', label: 'Amount', type: 'number', value: ({ sum = null }) => sum },
  { name: 'left', label: 'Stock', type: 'number', value: ({ left = null }) => left, shown: ({ left = 0 }) => `${left.toLocaleString('en-IN')} Bag` },
  { name: 'goods', label: 'Items', type: 'text', value: ({ goods = [] }) => goods, detail: true },
]
const when = (field: string, op: Operator, v1 = '', v2 = '', join: 'and' | 'or' = 'and'): Condition => ({ field, op, v1, v2, join })
const plain = { caseSensitive: false, wholeWord: false }
const match = (conditions: Condition[], today = '2026-12-23', how = plain) => conditionTests(conditions, fields, today, how)

test.each<[Condition, Bill, boolean]>([
  [when('sum', 'eq', '100'), { sum: 100.004 }, true],
  [when('sum', 'eq', '100'), { sum: 100.005 }, false],
  [when('sum', 'gt', '100'), { sum: 100.0004 }, false],
  [when('sum', 'ge', '₹ 1,00,000'), { sum: 99_999.996 }, true],
  [when('sum', 'between', '500', '100'), { sum: 300 }, true],
  [when('sum', 'eq', '>1000'), { sum: 1500 }, true],
  [when('sum', 'eq', '100..500'), { sum: 501 }, false],
  [when('sum', 'eq', 'at  least 500'), { sum: 501 }, true],
  [when('sum', 'eq', '>1,'), { sum: 2 }, true], // on the way to ">1,000"
  [when('sum', 'eq', '>1.'), { sum: 2 }, true],
  [when('sum', 'zero'), { sum: null }, true],
  [when('sum', 'lt', '5'), { sum: null }, false],
  [when('party', 'equals', '22-08-2026'), { party: '2026-08-22' }, true],
  [when('party', 'equals', '22-08-2026'), { party: '22 Aug 2026' }, true],
  [when('party', 'equals', '090220'), { party: '09022020' }, false], // two HSN codes
  [when('party', 'equals', '500'), { party: '500.00' }, true],
  [when('party', 'equals', '500'), { party: '' }, false],
  [when('party', 'equals', '18'), { party: '18%' }, true],
  [when('party', 'equals', '500'), { party: '500Cr' }, true],
  [when('party', 'ends', 'STORES'), { party: 'Anand Stores' }, true],
  [when('party', 'contains', 'anand stores'), { party: 'Anand  Stores' }, true], // the list shows one blank
  [when('sum', 'eq', '+₹1,000'), { sum: 1000 }, true],
  [when('goods', 'contains', 'salt'), { goods: ['Rice', 'Salt'] }, true],
  [when('goods', 'not_contains', 'salt'), { goods: ['Rice', 'Salt'] }, false],
  [when('goods', 'empty'), { goods: [] }, true],
  [when('gone', 'empty'), {}, false],
  [when('', 'contains', '1,000'), { sum: 21_000 }, true],
  [when('', 'contains', '₹1,000.00'), { sum: 1000 }, true],
  [when('', 'contains', '1,000'), { party: 'Advance of 1,000' }, true],
  [when('', 'contains', 'above 1000'), { sum: 900, no: '1500' }, false],
  [when('', 'contains', 'bag'), { left: 46 }, true],
  [when('', 'contains', '1,046 bag'), { left: 1046 }, true],
  [when('', 'contains', 'max500'), { goods: ['Fan Max500'] }, true],
  [when('', 'not_contains', 'cash'), { party: 'Cash sale' }, false],
])('whether condition %o matches %o: %s', (condition, bill, holds) => expect(match([condition]).stays(bill)).toBe(holds))

test.each<[Operator, string, string, string, string]>([
  ['this_quarter', '', '2026-05-10', '2026-04-01', '2026-06-30'],
  ['this_quarter', '', '2026-02-10', '2026-01-01', '2026-03-31'],
  ['this_fy', '', '2027-03-15', '2026-04-01', '2027-03-31'],
  ['last_fy', '', '2027-04-01', '2026-04-01', '2027-03-31'],
  ['this_week', '', '2026-12-27', '2026-12-21', '2026-12-27'],
  ['last_month', '', '2026-01-31', '2025-12-01', '2025-12-31'],
  ['d_on', '1-Apr-25', '2026-01-31', '2025-04-01', '2025-04-01'],
  ['d_on', '1/4/25', '2026-01-31', '2025-04-01', '2025-04-01'],
  ['d_on', 'Apr 1, 2025 10:30 AM', '2026-01-31', '2025-04-01', '2025-04-01'],
])('%s %s on %s reaches from %s to %s', (op, typed, today, from, to) => {
  const { stays } = match([when('day', op, typed)], today)
  const beside = (day: string, by: number) => new Date(Date.parse(day) + by * 86_400_000).toISOString().slice(0, 10)
  expect([beside(from, -1), from, to, beside(to, 1)].map(day => stays({ day }))).toEqual([false, true, true, false])
})

test('"a and b or c" is "(a and b) or c", and only what matched is marked', () => {
  const { stays, hits } = match([when('party', 'contains', 'stores'), when('sum', 'gt', '100'), when('no', 'starts', 'EST', '', 'or')])
  expect([{ party: 'Rao Stores', sum: 200 }, { party: 'Rao Stores', sum: 50 }, { no: 'EST/1' }].map(stays)).toEqual([true, false, true])
  expect(hits({ party: 'Rao Stores', sum: 50, no: 'EST/1' })).toEqual(['no'])
})

test('whole words and capitals count when they are asked for', () => {
  const found = (how: object) => match([when('party', 'contains', 'rao')], '', { ...plain, ...how }).stays({ party: 'Raoji & Rao' })
  expect([found({}), found({ wholeWord: true }), found({ caseSensitive: true })]).toEqual([true, true, false])
  expect(match([when('party', 'contains', 'c++')], '', { ...plain, wholeWord: true }).stays({ party: 'in c++' })).toBe(true)
})

test.each([
  [when('sum', 'between', '5000', '25000'), 'Amount between 5000 and 25000'],
  [when('sum', 'eq', 'above 1,000'), 'Amount > 1000'],
  [when('party', 'contains', 'stores'), 'Customer contains "stores"'],
  [when('', 'contains', 'x'), 'Any field contains "x"'],
  [when('day', 'd_after', '1-4-26'), 'Date after 1-4-26'],
  [when('sum', 'non_zero'), 'Amount is not zero'],
])('%o reads "%s"', (condition, text) => expect(conditionText(condition, fields)).toBe(text))

test('a typed value that is no amount or no date is refused', () => {
  const faults = [
    conditionFault(when('sum', 'eq', 'abc'), 'number', ''),
    conditionFault(when('sum', 'eq', '>1000'), 'number', ''),
    conditionFault(when('sum', 'between', '5'), 'number', ''),
    conditionFault(when('day', 'd_on', '31-2-26'), 'date', ''),
    conditionFault(when('day', 'd_on', '12-12'), 'date', ''),
    conditionFault(when('party', 'contains'), 'text', ''),
  ]
  expect(faults).toEqual([
    '“abc” is not an amount',
    undefined,
    'Enter the second value',
    '“31-2-26” is not a date (use dd-mm-yyyy)',
    '“12-12” is not a date (use dd-mm-yyyy)',
    'Enter a value to look for',
  ])
})
