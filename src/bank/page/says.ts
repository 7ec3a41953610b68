// What both lists of the bank's pages show in the same way, and their guide.
import { the } from '../../toolkit/page/dom.ts'
import { keepText } from '../../toolkit/page/known.ts'
import { html } from '../../toolkit/rules/html.ts'
import { grouped, money, sumOf } from '../../toolkit/rules/inr.ts'

/** Returns the amount with a green "CR" or a red "DR" beside it. Money in and out share a column, and the letters hang outside it. */
export const sided = (amount: number, type: string) =>
  html`${money(amount)}${type === 'CR' ? html`<span class="dr-cr in" title="Deposit (money in)">CR</span>` : html`<span class="dr-cr out" title="Withdrawal (money out)">DR</span>`}`

/** Adds a foot below a list, and returns the foot. `into`: the element that has the list. */
export function addFoot(into: HTMLElement) {
  const foot = Object.assign(document.createElement('footer'), { className: 'left-over' })
  the('.list-sheet', into).append(foot)
  return foot
}

/**
 * Returns the content of a list's foot: how many lines or entries are open, and the sums of money in (CR) and out (DR). `open`: the amount and side of each
 * line or entry.
 */
export function sumsOfOpen([one, many]: readonly [string, string], open: readonly [amount: number, side: string][]) {
  const sum = (side: string) => sumOf(open.flatMap(([amount, own]) => (own === side ? amount : [])))
  return html`<span>${grouped(open.length)} ${open.length === 1 ? one : many} open</span>${['CR', 'DR'].map(side => html`<span><b>₹${money(sum(side))}</b><small>${side === 'CR' ? 'Cr' : 'Dr'}</small></span>`)}`
}

const key = (name: string) => `${name}.guideHidden`
/**
 * Shows the page's guide in `box`, unless the user has hidden it before. Each of the `buttons` hides the guide or shows it again. This PC remembers that under
 * `name`.
 */
export function addGuide(name: string, box: HTMLElement, ...buttons: HTMLElement[]) {
  box.hidden = localStorage.getItem(key(name)) === '1'
  for (const button of buttons)
    button.addEventListener('click', () => {
      box.hidden = !box.hidden
      keepText(key(name), box.hidden ? '1' : '0')
    })
}
