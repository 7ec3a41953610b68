import { ui } from '../../toolkit/page/ui.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { Bill } from './bill.ts'

export const comesTo = (amount: number) => `comes to ₹ ${money(amount)}`

/**
 * Asks whether to overwrite what another PC has changed in a document. True when the user agrees. `document`: its name, such as "Booking". `there`: the other
 * PC's version in short, such as "comes to ₹ 500".
 */
export const replacesOthers = (document: string, there = '') =>
  ui.ask({
    title: `${document} Changed Elsewhere`,
    text: `Since you opened it, it was changed on another PC${there && `, and ${there} there`}. Open it again to see that. Saving yours replaces it.`,
    yes: 'Save mine',
    no: 'Not now',
    loses: true,
    startsOnNo: true,
  })

/**
 * Returns a saved bill as the server has it, if another PC has changed it since it was opened here. Undefined if not, and for a new bill; null when it is
 * no longer there. Throws when the bill can't be read.
 */
export async function changedSince(bill: Bill) {
  const { now, side } = bill
  if (now.savedId === null || !now.found) return
  const saved = await ui.busy(side.words.saving ?? 'Saving…', () => side.read(now.savedId!))
  if (!saved || side.fromSaved(saved, bill).found !== now.found) return saved
}
