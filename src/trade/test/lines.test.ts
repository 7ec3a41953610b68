import { expect, test } from 'vitest'
import { changingState } from '../rules/bill-changes.ts'
import { emptyBill } from '../rules/bill-state.ts'
import type { BillingItem } from '../rules/line.ts'
import { lineOf, lineTracks, shownOrder } from '../rules/lines.ts'

const lines = [
  { id: 1, batch_id: 5, cgst: 9, sgst: 9 },
  { id: 2, batch_id: null, cgst: 2.5, sgst: 2.5 },
  { id: 1, batch_id: 6, cgst: 9, sgst: 9 },
  { id: 3, batch_id: null, cgst: 2.5, sgst: 2.5, serial_num: 'SN 1' },
] as BillingItem[]

test('lines show as they were added, the newest on top, or by rate with the newest rate on top', () => {
  expect([shownOrder(lines, 'added'), shownOrder(lines, 'newest'), shownOrder(lines, 'rate')]).toEqual([
    [0, 1, 2, 3],
    [3, 2, 1, 0],
    [3, 1, 2, 0],
  ])
})

test.each([
  ['of its batch', 'batch', { id: 1, batchId: 6 }, 2],
  ['of none, from another batch', 'batch', { id: 1, batchId: null }, -1],
  ['of none, for its serial numbers are given', 'plain', { id: 3, batchId: null }, -1],
  ['of its batch, whatever its serial numbers', 'batch', { id: 3, batchId: null }, 3],
  ['whatever its batch', 'product', { id: 1, batchId: null }, 0],
  ['that is there already, which refuses it', 'refused', { id: 3, batchId: null }, 3],
] as const)('a product joins the line %s', (_, joins, product, line) => {
  expect(lineOf(lines, product, joins)).toBe(line)
})

test('a line that is being worked on is found again, whatever else comes, goes and changes meanwhile', () => {
  const tracks = lineTracks()
  const [first, twin, last] = [{ id: 1 }, { id: 1 }, { id: 2 }] as BillingItem[]
  const priced = [first, twin, last].map(line => ({ ...line!, prod_price: 5 }))
  tracks.changed([first!, twin!, last!], priced)
  tracks.changed(priced, priced.slice(1))
  const moved = [priced[2]!, { ...priced[1]!, qty: 2 }]
  tracks.changed(priced.slice(1), moved)
  expect([first, twin, last].map(line => tracks.placeOf(moved, line!))).toEqual([-1, 1, 0])

  // An add-on's line comes back in place of its copy. Then the add-on takes it out of the list itself.
  const copies = moved.map(line => ({ ...line }))
  tracks.changed(moved, copies)
  tracks.changed(copies, moved)
  expect(tracks.placeOf([], moved[0]!)).toBe(-1)
})

test('while a bill is being saved its figures stay; what came meanwhile counts only if the save fails', () => {
  let isClosed = false
  const bill = changingState(emptyBill({ date: '2026-12-24', inclusive: false }), () => isClosed)
  const kept = () => [bill.now.lines.length, bill.now.note]
  const saving = (isSaved: boolean, note: string) => {
    bill.fix()
    bill.change({ lines, note })
    const meanwhile = kept()
    bill.free(isSaved)
    return [meanwhile, kept()]
  }
  expect(saving(true, 'Fragile')).toEqual([
    [0, 'Fragile'],
    [0, 'Fragile'],
  ])
  expect(saving(false, 'By noon')).toEqual([
    [0, 'By noon'],
    [4, 'By noon'],
  ])
  isClosed = true
  bill.change({ lines: [] })
  expect(kept()).toEqual([4, 'By noon'])
})
