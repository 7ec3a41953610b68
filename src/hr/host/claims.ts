// Saves claims and requests for advances only once: after a lost answer, the next try finds the one that has arrived.
import { savedOnce } from '../../toolkit/host/saved-once.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import { type AdvanceAsked, type ClaimAsked, hr } from '../operations.ts'

const isFor = (asked: { emp_id?: string | number }, emp_id: number) => !asked.emp_id || Number(asked.emp_id) === emp_id

const claimed = ({ claim_date, category, amount, descr }: Pick<ClaimAsked, 'claim_date' | 'category' | 'amount' | 'descr'>) =>
  JSON.stringify([claim_date, category, roundMoney(Number(amount)), descr?.trim() ?? ''])
const advance = ({ amount, recover_months, reason }: AdvanceAsked) => JSON.stringify([roundMoney(Number(amount)), Number(recover_months), reason?.trim() ?? ''])

/**
 * Returns `harloClaimSave`, which saves an expense claim, and `harloAdvReqSave`, which saves a request for an advance. When an answer gets lost, the next try
 * doesn't enter the same request twice.
 */
export const claimWork = (unfinished: Unfinished) => ({
  harloClaimSave: savedOnce<ClaimAsked, Accepted>(
    unfinished,
    'claim',
    {
      word: 'claim',
      screen: 'hr_expenses',
      id: ({ id }) => id || null,
      amount: ({ amount }) => Number(amount) || 0,
      contentOf: claimed,
      like: async (cloud, asked) =>
        (await cloud.must(hr.harloClaimList, { status: '' })).flatMap(row => (isFor(asked, row.emp_id) ? [{ id: row.id, holds: claimed(row) }] : [])),
    },
    hr.harloClaimSave,
    { row: hr.harloClaimSave, with: (asked, id) => ({ ...asked, id }) },
  ),
  harloAdvReqSave: savedOnce<AdvanceAsked, Accepted>(
    unfinished,
    'advanceRequest',
    {
      word: 'advance request',
      screen: 'hr_expenses',
      amount: ({ amount }) => Number(amount) || 0,
      contentOf: advance,
      stays: () => 'The first one waits for its decision: whoever decides it can reject it.',
      like: async (cloud, asked) =>
        (await cloud.must(hr.harloAdvReqList, { status: '' })).flatMap(row => (isFor(asked, row.emp_id) ? [{ id: row.id, holds: advance(row) }] : [])),
    },
    hr.harloAdvReqSave,
  ),
})
