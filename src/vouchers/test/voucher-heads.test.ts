import { expect, test } from 'vitest'
import { headMoves } from '../../trade/rules/balance-deltas.ts'
import { rests, withRest } from '../../trade/rules/money-split.ts'
import type { Advance } from '../operations.ts'
import { advanceHeads } from '../rules/voucher-heads.ts'

const advance = (per_sub_id: number, in_cash: number, in_bank: number, adv_stat = 0) => ({ per_sub_id, in_cash, in_bank, adv_stat }) as Advance

test.each([
  ['from a customer', [advance(13, 1000, 500)], '1 +1000, 13 +1000, 2 +500, 13 +500'],
  ['to a supplier, now partly by bank', [advance(12, 600, 400), advance(12, 1000, 0)], '1 +400, 12 -400, 2 -400, 12 +400'],
  ['towards an expense', [advance(12, 0, 700, 1)], '2 -700'],
  ["an employee's that is a supplier's now", [advance(12, 800, 0), advance(32, 800, 0)], '1 +800, 32 -800, 1 -800, 12 +800'],
  ['with another description', [advance(13, 5, 0), advance(13, 5, 0)], ''],
] as const)('an advance %s moves its heads in order', (_what, [now, before], moves) => {
  const told = headMoves(advanceHeads, now, before).map(({ per_id, diff }) => `${per_id} ${diff > 0 ? '+' : ''}${diff}`)
  expect(told.join(', ')).toBe(moves)
})

test.each([
  ['cash beside a credit that held all', 'expense', 'cash', { cash: 500, bank: 0, credit: 1180.5, provision: 0 }, 1180.5, { cash: 500, credit: 681 }],
  ['more than there is to pay', 'expense', 'bank', { cash: 0, bank: 1500, credit: 1000, provision: 0 }, 1000, { bank: 1000, credit: 0, isCut: true }],
  ['nothing new into boxes with paise', 'expense', 'cash', { cash: 500, bank: 0, credit: 680.5, provision: 0 }, 1180.5, { cash: 500, credit: 680.5 }],
  ['one box alone', 'expense', 'cash', { cash: 300, bank: 0, credit: 0, provision: 0 }, 1000, { cash: 300, credit: 0 }],
  ['the cash of an advance', 'advance', 'cash', { cash: 300, bank: 1000 }, 1000, { cash: 300, bank: 700 }],
  ['more cash than the advance', 'advance', 'cash', { cash: 1500, bank: 1000 }, 1000, { cash: 1500, bank: 0 }],
  ['more than an income with paise', 'income', 'cash', { cash: 1500, bank: 0, credit: 0 }, 1180.12, { cash: 1180, credit: 0, isCut: true }],
  ['more credit than cash leaves of an income', 'income', 'credit', { cash: 500, bank: 300, credit: 1000 }, 1180, { cash: 500, bank: 0, credit: 1000 }],
  ['credit beside bank money', 'income', 'credit', { cash: 0, bank: 1000, credit: 400 }, 1000, { bank: 600, credit: 400 }],
] as const)('typing %s fills the other boxes', (_what, form, typed, parts, due, { isCut = false, ...holds }: Record<string, number | boolean>) => {
  const answer = withRest(rests[form], typed, parts, due)
  expect(answer).toMatchObject({ parts: holds, isCut })
})
