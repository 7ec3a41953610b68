import { ui } from '../../toolkit/page/ui.ts'
import { money } from '../../toolkit/rules/inr.ts'

export const comesTo = (amount: number) => `comes to ₹ ${money(amount)}`

/** Asks whether a save may replace what another PC has saved since the page read the document. `there`: what is known of that change. */
export const replacesOthers = (document: string, there = '') =>
  ui.ask({
    title: `${document} Changed Elsewhere`,
    text: `Since you opened it, it was changed on another PC${there && `, and ${there} there`}. Open it again to see that. Saving yours replaces it.`,
    yes: 'Save mine',
    no: 'Not now',
    loses: true,
  })
