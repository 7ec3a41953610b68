import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'

/** Money in and out share a column: the side hangs outside it. */
export const sided = (amount: number, type: string) =>
  html`${money(amount)}<span class="dr-cr" title="${type === 'CR' ? 'Deposit (money in)' : 'Withdrawal (money out)'}">${type === 'CR' ? 'Cr' : 'Dr'}</span>`

const key = (name: string) => `${name}.guideHidden`
/** What this page is for, until the user hides it. */
export function guide(name: string, box: HTMLElement, ...buttons: HTMLElement[]) {
  box.hidden = localStorage.getItem(key(name)) === '1'
  for (const button of buttons)
    button.addEventListener('click', () => {
      box.hidden = !box.hidden
      localStorage.setItem(key(name), box.hidden ? '1' : '0')
    })
}
