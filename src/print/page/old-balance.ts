// Reads the old balance that a printed bill begins with.
import type { Party } from '../../masters/operations.ts'
import { isWalkIn } from '../../masters/rules/party.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'

/**
 * Reads what the customer owed before the bill, for its print data. If that can't be read, `pending` is missing. Returns undefined when the bill would then
 * show a wrong "Net Balance", and the user doesn't want that.
 */
export async function readOldBalance(invoiceId: number, party: Pick<Party, 'id' | 'cus_name'>, template: string): Promise<{ pending?: number } | undefined> {
  const { success, final_credit } = await ask('getCustomerPendingAmountSigned', { cus_id: party.id, exclude_inv_id: invoiceId })
  if (success) return { pending: final_credit }
  if (template !== '9' || isWalkIn(party)) return {} // no other template has a "Net Balance"
  const goesOn = await ui.ask({
    title: 'Leave out the old balance?',
    text: `What ${party.cus_name} owed before can't be read now, so the "Net Balance" would be that of this bill alone. To have it in full, try again in a moment.`,
    yes: 'Leave It Out',
    no: 'Cancel',
    icon: 'warning',
  })
  return goesOn ? {} : undefined
}
