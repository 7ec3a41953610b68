import { ui } from '../../toolkit/page/ui.ts'
import { money } from '../../toolkit/rules/inr.ts'

export const comesTo = (amount: number) => `comes to ₹ ${money(amount)}`

/**
 * Asks whether to save over what another PC has changed since this page read the document; true when the user agrees. `document`: its name; `there`: what is
 * known of the change, such as "comes to ₹ 500".
 */
export const replacesOthers = (document: string, there = '') =>
  ui.ask({
    title: `${document} Changed Elsewhere`,
    text: `Since you opened it, it was changed on another PC${there && `, and ${there} there`}. Open it again to see that. Saving yours replaces it.`,
    yes: 'Save mine',
    no: 'Not now',
    loses: true,
  })
