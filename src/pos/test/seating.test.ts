// Taps on the floor, with answers to its questions that each test gives.
import { expect, test } from 'vitest'
import type { Seat } from '../../billing/rules/sales-invoice.ts'
import { type DiningFloor, noFloor, type PartyRow } from '../rules/floor.ts'
import { type Desk, openSeating, type Ways } from '../rules/seating.ts'

const table = (id: number) => ({ id, table_name: `T${id}`, area: 'Hall', seats: 4, kind: 'table' as const, sort_order: id, stat: 1, price_amt: 0 })
const order = (table_id: number, party_no = 1) => ({
  hold_key: `${table_id}/${party_no}`,
  table_id,
  party_no,
  total: 90,
  item_count: 1,
  mins: 1,
  waiter_name: '',
})
const seat = (tableId: number, partyNo = 1, own: Partial<Seat> = {}): Seat => ({
  tableId,
  partyNo,
  tableName: `T${tableId}-${'AB'[partyNo - 1]}`,
  waiterId: null,
  waiterName: '',
  ...own,
})
const ravi = { id: 7, name: 'Ravi', phone: '', desig_id: 0, desig_name: '' }

/**
 * `answers`: the cashier's answer to each question, and the seat of the `newer` version that opens in place of an order that is put aside. `late`: another
 * counter's order, which takes its table just before.
 */
function openTables(
  floor: Partial<DiningFloor>,
  desk: Partial<Desk>,
  answers: Partial<Record<'choose' | 'party' | 'action' | 'newer', unknown>> & { late?: DiningFloor['holds'][number] } = {},
) {
  const done: string[] = []
  function note(text: string): void
  function note<T>(text: string, answer: T): T
  function note(text: string, answer?: unknown) {
    done.push(text)
    return answer
  }
  let now: Desk = { seat: null, lines: 0, isSaved: false, isChanged: false, ...desk }
  function next() {
    now = { seat: null, lines: 0, isSaved: false, isChanged: false }
    return true
  }
  const rows: DiningFloor = { ...noFloor, multi_party: true, tables: [table(1), table(2)], ...floor }
  const ways: Ways = {
    floor: () => rows,
    load: async () => {},
    desk: () => now,
    say: async title => note(title),
    choose: async ({ title }) => note(title, answers.choose as 'yes'),
    party: async (name, all, next) => note(`${name}: ${[...all, ...(next ? [next] : [])].map(({ letter }) => letter)}`, answers.party as number),
    action: async ({ label }) => note(`order of ${label}`, answers.action as 'add'),
    waiter: async () => ravi,
    async hold() {
      if (answers.late) {
        rows.holds = [answers.late]
        if (!(await seating.findPlace())) return false
      }
      if (!answers.newer) return note('held', next())
      now = { ...now, seat: answers.newer as Seat }
      return note('changed elsewhere', false)
    },
    drop: async () => note('dropped', next()),
    sit: seat => {
      const title = seating.source ? `, and the floor asks where ${seating.source.tableName} goes` : ''
      note(seat ? `at ${seat.tableName} (${seat.waiterName})${title}` : 'takeaway')
      now = { ...now, seat }
    },
    open: async key => {
      now = { ...now, holdKey: key, lines: 1 }
      return note(`opened ${key}`, true)
    },
    generate: async isLater => note(isLater ? 'printed' : 'billed'),
    collect: async (row: PartyRow) => note(`collects ${row.bill!.bill_id}`),
    serve: async () => note('guests served', true),
    moved: (from, to) => () => {
      note(`${from.tableName} moved to ${to.tableName}`)
      return new Promise(() => {}) // the printer hangs: the next tap must not wait for it
    },
    show: isFloor => note(isFloor ? 'floor' : 'bill'),
  }
  const seating = openSeating(ways)
  return Object.assign(seating, { done })
}

const unsaved = { seat: seat(1), lines: 2, isChanged: true }
const opened = { ...unsaved, holdKey: '1/1' }
const [two] = [{ holds: [order(2)] }]
test.each<[string, number, Partial<DiningFloor>, Partial<Desk>, object, string[]]>([
  ['a free table', 1, {}, {}, {}, ['at T1-A (Ravi)', 'bill']],
  ['an order, to add to it', 2, two, {}, { action: 'add' }, ['order of T2-A', 'opened 2/1', 'bill']],
  ['an order, paid later', 2, two, {}, { action: 'later' }, ['order of T2-A', 'opened 2/1', 'bill', 'printed']],
  ['an order, thought better of', 2, two, {}, {}, ['order of T2-A']],
  ['a bill that waits', 2, { unpaid: [{ ...order(2), bill_id: 5, inv_no: '', cus_name: '' }] }, {}, {}, ['collects 5']],
  [
    'guests who order by phone',
    2,
    { visits: [{ visit_id: 1, table_id: 2, party_no: 1, pin: '1', so_mas_id: 3, total: 9, new_items: 1 }] },
    {},
    {},
    ['guests served', 'at T2-A (Ravi)', 'bill'],
  ],
  [
    'another table with an unsaved bill, put aside',
    2,
    two,
    unsaved,
    { choose: 'yes', action: 'add' },
    ['T1-A is not saved', 'held', 'order of T2-A', 'opened 2/1', 'bill'],
  ],
  ['another table, and the bill stays', 2, two, unsaved, {}, ['T1-A is not saved']],
  ['another table from an order that nobody changed', 2, {}, { ...opened, isChanged: false }, {}, ['dropped', 'at T2-A (Ravi)', 'bill']],
  [
    'another table from an order that lost its items',
    2,
    {},
    { ...opened, lines: 0 },
    { choose: 'other' },
    ['T1-A — all items removed', 'dropped', 'at T2-A (Ravi)', 'bill'],
  ],
  [
    'another table with the order of guests',
    2,
    {},
    { seat: seat(1, 1, { soSync: { visitId: 1, soMasId: 2, synced: {} } }), lines: 1, isChanged: true },
    {},
    ['Finish this order first'],
  ],
  [
    'another table after the dishes of guests were taken off the bill',
    2,
    {},
    { seat: seat(1, 1, { soSync: { visitId: 1, soMasId: 2, synced: {} } }) },
    {},
    ['dropped', 'at T2-A (Ravi)', 'bill'],
  ],
  ['its own table, to change the waiter', 1, { holds: [order(1)] }, opened, {}, ['at T1-A (Ravi)', 'bill']],
  ['a table that two share', 2, { holds: [order(2), order(2, 2)] }, {}, { party: 3 }, ['T2: A,B,C', 'at T2-C (Ravi)', 'bill']],
])('a tap on %s', async (_name, id, floor, desk, answers, done) => {
  const tables = openTables(floor, desk, answers)
  await Promise.all([tables.pickTable(id), tables.pickTable(id)]) // the second tap does nothing
  expect(tables.done).toEqual(done)
})

test('a long press on a table asks for the party; "Takeaway" doesn’t change the table of an opened order', async () => {
  const asked = openTables({ holds: [order(1)] }, {}, { party: 2 })
  await asked.pickTable(1, true)
  expect(asked.done).toEqual(['T1: A,B', 'at T1-B (Ravi)', 'bill'])
  const away = openTables({}, opened)
  await away.takeaway()
  expect(away.done).toEqual(['bill'])
})

test('an order can be moved to another table, and stays where it was if that fails', async () => {
  const taken = openTables({ ...two, multi_party: false }, opened)
  await taken.beginMove()
  await taken.pickTable(1)
  await taken.pickTable(2)
  expect([taken.done, taken.source?.tableId]).toEqual([['floor', 'Same table', 'T2 is occupied'], 1])
  const shared = openTables(two, opened, { choose: 'yes' })
  await shared.beginMove()
  await shared.pickParty(2, 1)
  expect(shared.done).toEqual(['floor', 'Shift T1-A → T2-B?', 'at T2-B ()', 'held', 'T1-A moved to T2-B'])
  const moved = openTables({ tables: [table(1), table(2), table(3)] }, opened, { choose: 'yes', newer: seat(3) })
  await moved.beginMove()
  await moved.pickTable(2)
  expect(moved.done).toEqual(['floor', 'Shift T1-A → T2-A?', 'at T2-A ()', 'changed elsewhere', 'bill']) // it stays at T3, where the other counter has moved it
})

test('when another counter takes the new table of an order that is being moved, the kitchen and the cashier read where it really is', async () => {
  const tables = [table(1), table(2), table(3)]
  const beside = openTables({ tables }, opened, { choose: 'yes', late: order(2) })
  await beside.beginMove()
  await beside.pickTable(2)
  expect(beside.done.slice(-2)).toEqual(['held', 'T1-A moved to T2-B'])
  const elsewhere = openTables({ tables, multi_party: false }, opened, { choose: 'yes', late: order(2) })
  await elsewhere.beginMove()
  await elsewhere.pickTable(2)
  expect(elsewhere.done.slice(-2)).toEqual(['floor', 'at T1-A (), and the floor asks where T1-A goes'])
})

test('when two counters seat guests at one table, the second keeps its lines and gets another party', async () => {
  const late = openTables({ holds: [order(1)] }, unsaved, { choose: 'yes' })
  expect([await late.canHold(undefined), await late.canHold('1/1'), await late.findPlace(), late.done]).toEqual([
    false,
    true,
    true,
    ['Table busy', 'Table busy', 'at T1-B ()'],
  ])
})
