// Sends a saved entry to the partner for whom its party stands. No page waits for it, and a failure is only logged. Add-ons of other makers call these functions,
// too, by their names on the page.
import { must } from '../../toolkit/page/ask.ts'
import { publish } from '../../toolkit/page/publish.ts'
import type { BillToShare, Source } from '../operations.ts'
import type { SharedSplit } from '../rules/shared-bill.ts'

type Entry = Source & Partial<Omit<BillToShare, keyof Source | 'payload'> & BillToShare['payload']>

/** True when the entry has its id, its party and its direction. Add-ons may have ids as texts: "0" is none, and the host makes numbers of the others. */
const isWhole = (source?: Source) => Boolean(source?.direction && Number(source.cus_id) && Number(source.source_ref))
/** Returns the answer of `asked`, or `otherwise` when the request fails. */
const quietly = <Answer>(name: string, asked: Promise<Answer>, otherwise: Answer) =>
  asked.catch((error: Error) => {
    console.warn(`${name} (non-fatal):`, error.message)
    return otherwise
  })

/** Shares a saved entry with the partner. `pushed` of the answer tells whether the partner has got it. */
export async function communityPushEntry(entry: Entry) {
  const none = { pushed: false }
  if (!isWhole(entry)) return none
  const { cus_id, direction, source_ref, source_inv_no, doc_type, txn_date, grand_total, items, totals, note } = entry
  const payload = { items: Array.isArray(items) ? items : [], totals: totals || null, note: note || '' }
  const head = { source_inv_no: source_inv_no || '', doc_type: doc_type || 'invoice', txn_date: txn_date || null, grand_total: Number(grand_total) || 0 }
  const bill = { cus_id, direction, source_ref, ...head, payload }
  return quietly('communityPushEntry', must('communityPush', bill), none)
}

/** Tells the partner how a shared entry was paid. `updated` of the answer tells whether the partner has got that. */
export async function communityPushPayment(entry: Source & Partial<SharedSplit>) {
  const none = { updated: false }
  if (!isWhole(entry)) return none
  const { cus_id, direction, source_ref, cash, bank, credit } = entry
  const split = { cash: Number(cash) || 0, bank: Number(bank) || 0, credit: Number(credit) || 0 }
  return quietly('communityPushPayment', must('communityTxnSetPayment', { cus_id, direction, source_ref, ...split }), none)
}

/** Tells the server which own entry a received bill has become. Nivra's own saves do that in the host. */
const communityMarkPrefillSaved = (txn_id: number, target_ref: number) =>
  void quietly('communityMarkPrefillSaved', must('communityTxnSetTargetRef', { txn_id, target_ref }), undefined)

publish({ communityPushEntry, communityPushPayment, communityMarkPrefillSaved })
