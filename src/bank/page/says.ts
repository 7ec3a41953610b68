import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'

/** Returns the amount with "Cr" or "Dr" beside it. Money in and out share a column, and the letters hang outside it. */
export const sided = (amount: number, type: string) =>
  html`${money(amount)}<span class="dr-cr" title="${type === 'CR' ? 'Deposit (money in)' : 'Withdrawal (money out)'}">${type === 'CR' ? 'Cr' : 'Dr'}</span>`

const key = (name: string) => `${name}.guideHidden`
/**
 * Shows the page's guide in `box`, unless the user has hidden it before. Each of the `buttons` hides it or shows it again; this PC remembers that under `name`.
 */
export function guide(name: string, box: HTMLElement, ...buttons: HTMLElement[]) {
  box.hidden = localStorage.getItem(key(name)) === '1'
  for (const button of buttons)
    button.addEventListener('click', () => {
      box.hidden = !box.hidden
      localStorage.setItem(key(name), box.hidden ? '1' : '0')
    })
}
