// Cancelling a saved purchase: it stays in the lists, and counts for nothing any more.

import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { settledWords } from '../../trade/rules/settled-words.ts'

/** Why a purchase must stay. An unanswered question is no "no". */
async function whyKept(id: number) {
  if (await must('checkPurchaseexiststat', id)) return 'Asset purchase cannot be deleted. Kindly contact the administrator for assistance.'
  const paid = await must('checkPurchaseAccAdjusted', id)
  if (paid) return settledWords('Payment adjusted. Not able to delete. Contact admin.', paid)
  if (await must('checkPurchaseReturnExists', id)) return 'Purchase Return already mapped to this Purchase. Contact admin to delete.'
}

/** Answers whether it was cancelled; the user knows why not. */
export async function cancelPurchase(invoiceId: number) {
  const why = await ui
    .busy('Checking…', () => whyKept(invoiceId))
    .catch((error: Error) => {
      if (error instanceof Unanswered) return `It could not be checked whether this purchase may be cancelled. ${error.message}`
      throw error
    })
  if (why) return void (await ui.alert('Cannot Delete', why))
  const question = { title: 'Are you sure?', text: 'Do you really want to delete this Purchase?', yes: 'Yes, delete it', no: 'Cancel', loses: true }
  if (!(await ui.ask(question))) return
  const { success, message } = await ui.busy('Deleting…', () => ask('markPurchaseDeleted', { invoiceId }))
  if (!success) return void (await ui.alert('Failed!', html`Error deleting invoice.<br><small>${message}</small>`, 'error'))
  ui.toast('Deleted!', 'success', 'Purchase deleted successfully.')
  return true
}
