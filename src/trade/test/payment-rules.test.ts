import { expect, test } from 'vitest'
import { saleHeads } from '../../billing/rules/sale-money.ts'
import type { OldInvoiceDetails } from '../operations.ts'
import { balanceDeltas, holdings, type Posted } from '../rules/balance-deltas.ts'
import { extraFigures, moneySplit, spendExcess, spreadAdvance, typedBefore, useAdvance, whyNoSplit, whyStays, withAdvance } from '../rules/money-split.ts'

test.each([
  ['all on credit', 1000, [0, 0, 1000], [0, 0, 1000, 0, 0]],
  ['in three parts', 1000, [400, 250.5, 349.5], [400, 250.5, 349.5, 0, 0]],
  ['too much in cash', 1000, [1200, 0, 0], [1000, 0, 0, 200, 0]],
  ['too much, and credit says so', 1000, [1200, 0, -200], [1000, 0, 0, 200, 0]],
  ['too much in both: cash pays first', 1000, [600, 600, 0], [600, 400, 0, 0, 200]],
  ['too little', 1000, [999.99, 0, 0], undefined],
  ['nothing at all', 1000, [0, 0, 0], undefined],
  ['credit for what cash has paid', 1000, [400, 0, 1000], undefined],
  ['less than nothing', 1000, [-100, 0, 1100], undefined],
] as const)('a payment %s', (_, due, [cash, bank, credit], expected) => {
  const split = moneySplit(due, { cash, bank, credit })
  expect(split && [split.in_cash, split.in_bank, split.in_credit, split.excess.in_cash, split.excess.in_bank]).toEqual(expected)
})

test.each([
  [{ cash: 100, bank: 0, credit: 100 }, 'Cash, bank and credit come to ₹ 200.00, but ₹ 161.00 is to be paid.'],
  [{ cash: -5, bank: 0, credit: 166 }, "Cash and bank can't be below 0."],
])('the user reads why %o does not pay 161', (typed, text) => {
  expect(whyNoSplit(161, typed)).toBe(text)
})

test('money beyond a bill clears older bills first, and the page says so while it is typed', () => {
  expect(spendExcess({ in_cash: 100, in_bank: 150 }, 180)).toEqual({ clears: { in_cash: 100, in_bank: 80 }, keeps: { in_cash: 0, in_bank: 70 } })
  expect(spendExcess({ in_cash: 100, in_bank: 150 }, 120).clears).toEqual({ in_cash: 0, in_bank: 120 }) // one way, where one is enough
  // What later bills have used of it stays an advance, and only the rest clears older ones.
  const used = (cash: number) => spendExcess({ in_cash: cash, in_bank: 0 }, 30_000, 4719)
  expect([used(19_395), used(4000)]).toMatchObject([
    { clears: { in_cash: 14_676 }, keeps: { in_cash: 4719 } },
    { clears: { in_cash: 0 }, keeps: { in_cash: 4000 } },
  ])
  const old = { cus_id: 1001, linkedAdvance: { adv_id: 1, in_cash: 4719, in_bank: 0, rem_adv_amt: 0 } } as OldInvoiceDetails
  expect([whyStays(old, 1001), whyStays(old, 1002)]).toEqual([undefined, expect.stringContaining('₹ 4,719.00')])
  const note = (cash: number, credit: number, owed: number) => extraFigures(1000, { cash, bank: 0, credit }, owed)
  expect(note(1200, 0, 0)).toEqual({ extra: 200, stillOwed: 0, advance: 200 })
  expect(note(1200, 0, 150)).toEqual({ extra: 200, stillOwed: 0, advance: 50 })
  expect(note(1200, 0, 300)).toEqual({ extra: 200, stillOwed: 100, advance: 0 })
  expect(note(0, -200, 0)).toMatchObject({ extra: 200 })
})

test('advances are used from the oldest on, and never beyond what the bill needs', () => {
  expect(spreadAdvance(400, [200, 300], 1000)).toEqual([200, 200])
  expect(spreadAdvance(900, [200, 300], 1000)).toEqual([200, 300])
  expect(spreadAdvance(400, [200, 300], 300)).toEqual([200, 0])
  expect(spreadAdvance(-50, [200], 1000)).toEqual([0])
})

test('each advance can have an amount of its own: no more than it has, and nothing that the bill does not need', () => {
  expect(useAdvance([0, 0], 0, 900, [600, 700], 1000)).toEqual([600, 0])
  expect(useAdvance([600, 0], 1, 700, [600, 700], 1000)).toEqual([600, 0])
  expect(useAdvance([600, 0], 1, 400, [600, 700], 1000)).toEqual([600, 400])
})

test('the boxes show a saved payment as it was typed, less what its advance has paid elsewhere', () => {
  const old_det = { in_cash: 1000, in_bank: 0, in_credit: 0, org_bank_id: 1, bank_ref_no: '' }
  expect(typedBefore({ old_det, linkedAdvance: { adv_id: 1, in_cash: 300, in_bank: 200, rem_adv_amt: 250 } })).toEqual({ cash: 1150, bank: 100, credit: 0 })
  expect(typedBefore({ old_det })).toEqual({ cash: 1000, bank: 0, credit: 0 })
})

test('each ledger head moves by the difference; tax leaves the heads that it stood on', () => {
  const credit: Posted = { in_cash: 0, in_bank: 0, in_credit: 1180, total: 1180, cgst: 90, sgst: 90, taxType: 0, advance: 0, assets: 0 }
  const moved = (now: Posted, before?: Posted) =>
    Object.fromEntries(balanceDeltas(saleHeads, now, before ? holdings(saleHeads, before) : {}).map(({ per_id, diff }) => [per_id, diff]))
  expect(moved(credit)).toEqual({ 1: 0, 2: 0, 3: 1180, 4: 1000, 22: 90, 23: 90 })
  const cash = { ...credit, in_cash: 1000, in_credit: 0, advance: 180 }
  expect(moved(cash, credit)).toEqual({ 1: 1000, 2: 0, 3: -1180, 4: 0, 22: 0, 23: 0, 13: -180 })
  expect(moved({ ...cash, taxType: 1 }, cash)).toEqual({ 1: 0, 2: 0, 3: 0, 4: 0, 22: -90, 23: -90, 24: 180 })
  expect(moved({ ...credit, assets: 1 })).not.toHaveProperty('4')
})

test('the advance of a fee bill that was overpaid is found where the server tells nothing of it', async () => {
  const open = [3, 4].map(id => ({ id, adv_no: `ADV/${id}`, cus_name: 'Varun Shetty', rem_adv_amt: 30, in_cash: 50, in_bank: 0 }))
  const read = async ({ exclude_invoice_adv_id: bill }: { exclude_invoice_adv_id: number | null }) => open.filter(({ id }) => id === 3 || bill !== 72)
  const old = { acc_id: 72, cus_id: 1039 } as OldInvoiceDetails
  expect((await withAdvance(old, 72, read)).linkedAdvance).toEqual({ adv_id: 4, rem_adv_amt: 30, in_cash: 50, in_bank: 0 })
  expect((await withAdvance(old, 73, read)).linkedAdvance).toBeNull()
})
