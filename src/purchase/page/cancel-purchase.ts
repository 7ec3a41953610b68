// Cancels a saved purchase: it stays in the lists, but counts in no sum any more.
import { leftAtPortals } from '../../billing/page/at-portals.ts'
import type { AtPortals } from '../../billing/rules/at-portals.ts'
import { hasPortals, PurchaseEway } from '../../eway/page/documents.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { go } from '../../toolkit/page/go.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { settledWords } from '../../trade/rules/settled-words.ts'
import type { PurchaseReportRow } from '../operations.ts'
import { purchaseAtPortal } from './at-portal.ts'

/** Why a purchase can't be cancelled; undefined when it can. Throws when a question gets no answer. */
async function whyKept(id: number) {
  if (await must('checkPurchaseexiststat', id)) return 'Asset purchase cannot be deleted. Kindly contact the administrator for assistance.'
  const paid = await must('checkPurchaseAccAdjusted', id)
  if (paid) return settledWords('Payment adjusted. Not able to delete. Contact admin.', paid)
  if (await must('checkPurchaseReturnExists', id)) return 'Purchase Return already mapped to this Purchase. Contact admin to delete.'
}

/**
 * Asks the user whether to cancel a saved purchase, and cancels it. Returns true when it is cancelled, and when the server gave no answer: then it may be
 * cancelled all the same. Returns undefined when it stays, and the user knows why.
 */
export async function cancelPurchase({ id: invoiceId, inv_num, cus_name }: Pick<PurchaseReportRow, 'id' | 'inv_num' | 'cus_name'>) {
  let held: AtPortals
  try {
    const found = await ui.busy('Checking…', async () => (await whyKept(invoiceId)) ?? purchaseAtPortal(invoiceId))
    if (typeof found === 'string') return void (await ui.alert('Cannot Delete', found))
    held = found
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    return void (await ui.alert('Cannot Delete', `It could not be checked whether this purchase may be cancelled. ${error.message}`))
  }
  const open = () => go('purchaseorder', { edit: invoiceId, unlocked: 1 })
  const left = await leftAtPortals(held, { called: 'purchase', canCancelEway: hasPortals && (await PurchaseEway.isEnabled()), open })
  if (left === undefined) return
  const text = `Do you really want to delete this Purchase?${left}`
  const question = { title: 'Are you sure?', about: `${inv_num} ${cus_name}`, text, yes: 'Yes, delete it', no: 'Cancel', loses: true }
  if (!(await ui.ask(question))) return
  try {
    await ui.busy('Deleting…', () => must('markPurchaseDeleted', { invoiceId }))
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    const maybe = !error.saysNo && '. It may have been deleted all the same: the list shows it.'
    await ui.alert('Failed!', html`Error deleting invoice.<br><small>${error.message}${maybe}</small>`, 'error')
    return error.saysNo ? undefined : true
  }
  ui.toast('Deleted!', 'success', 'Purchase deleted successfully.', 2000)
  return true
}
