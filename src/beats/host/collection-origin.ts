// The collection of a salesman from which a receipt is made.
import { billing } from '../../billing/operations.ts'
import type { Cloud, UserCloud } from '../../core/host/cloud.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { compareMoney } from '../../toolkit/rules/inr.ts'
import type { Origin } from '../../trade/host/origins.ts'
import type { CollectionOrigin, Origins } from '../../trade/rules/origins.ts'
import { beats } from '../operations.ts'

const posting = 2

/** True when every bill of the customer still owes what it owed when the pop-up opened. */
async function isAsSeen(cloud: UserCloud, { cus_id, due }: CollectionOrigin) {
  const open = await cloud.must(billing.getDebtorsList, { cus_id })
  return open.length === Object.keys(due).length && open.every(({ acc_id, final_credit }) => compareMoney(final_credit, due[acc_id] ?? 0) === 0)
}

/**
 * Checks before the receipt is booked that nobody else has released and posted the collection meanwhile: then its state and the customer's bills would have
 * changed. Marks it as posted afterwards.
 */
export const collection: Origin<CollectionOrigin> = {
  word: 'the mark on its collection',
  async whyNot(cloud, claim) {
    const { id, day } = claim
    const taken = await cloud.must(beats.beatCollectionList, { from: day, to: day, salesman_id: 0, post_stat: posting })
    const own = taken.find(row => row.id === id)
    if (!own || (own.posting_usr && own.posting_usr !== cloud.login().user_id))
      return 'Somebody else has taken this collection meanwhile. Nothing was booked: close this window and look at the list.'
    if (!(await isAsSeen(cloud, claim)))
      return "The customer's bills have changed since this window was opened. Nothing was booked: close it and post the collection again."
  },
  close: (cloud, { id, org_bank_id }, group_id) => cloud.send(beats.beatCollectionPosted, { id, group_id, org_bank_id }),
}

/**
 * Returns the handler that marks a collection as posted when the user says so. If a receipt saved on this PC still lacks that mark, this completes the receipt's
 * save, which would otherwise stay in the list of unfinished ones.
 */
export const markedByUser = (unfinished: Unfinished, cloud: Pick<Cloud, 'asNow'>) => async (asked: { id: number }) => {
  const receipts = unfinished.begun<{ origins?: Origins }>('receipts')
  const own = receipts.find(receipt => receipt.id && receipt.asked?.origins?.collection?.id === asked.id)
  return own ? unfinished.complete(own.name) : cloud.asNow().must(beats.beatCollectionPosted, asked)
}
