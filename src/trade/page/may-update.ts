// Asks for the company's password, where edits need one, when a saved document is saved again. Looking at it, printing it and taking its payment are free,
// however it was opened.
import { guardEditDelete } from '../../organisation/page/gate.ts'
import type { Bill } from './bill.ts'

const content = (bill: Bill) => bill.now.party && JSON.stringify(bill.side.record(bill))
const opened = new WeakMap<Bill, ReturnType<typeof content>>()
/** Notes the content of a saved bill when it was opened, so that `mayUpdate` can tell whether the user has changed it. */
export const noteOpened = (bill: Bill) => bill.facts.editsAsk && opened.set(bill, content(bill))
/** True when the bill is as it was when `noteOpened` was called. */
export const isAsOpened = (bill: Bill) => opened.get(bill) === content(bill)

/**
 * Returns true when the bill may be saved. Some companies want a password for saved bills that were changed or are paid: returns false when the user doesn't
 * give it. Call `noteOpened` when a saved bill opens, or the bill counts as changed.
 */
export async function mayUpdate(bill: Bill) {
  const { facts, side, now } = bill
  if (!facts.editsAsk || !side.payments || now.savedId === null || now.unlocked === 'given') return true
  const isFree = now.unlocked === 'made' || isAsOpened(bill)
  const settled = isFree && (await side.payments.settled(now.savedId).catch(() => null))
  if (settled && !settled.acc_id) return true
  if (!(await guardEditDelete(() => true))) return false
  bill.change({ unlocked: 'given' })
  return true
}
