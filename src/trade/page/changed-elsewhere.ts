import { ui } from '../../toolkit/page/ui.ts'
import { money } from '../../toolkit/rules/inr.ts'

/** Asked before a save replaces what another PC has saved since the page read the document. False: it stays. */
export const replacesOthers = (document: string, amount?: number) =>
  ui.ask({
    title: `${document} Changed Elsewhere`,
    text: `Since you opened it, it was changed on another PC${amount === undefined ? '' : `, and comes to ₹ ${money(amount)} there`}. Open it again to see that. Saving yours replaces it.`,
    yes: 'Save mine',
    no: 'Not now',
    loses: true,
  })
