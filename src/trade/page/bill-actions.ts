// The buttons below the bill.
import { the } from '../../toolkit/page/dom.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { isComplete } from '../rules/bill-state.ts'
import type { Bill } from './bill.ts'

/** `others`: what else can be done with a complete bill. */
export const billActions = (others?: Markup) => html`<div class="bill-actions">${others}
  <button type="button" class="btn btn-primary" id="generateInvoiceBtn" disabled><span></span> <span class="key">ALT+S</span></button></div>`

export function showActions(bill: Bill) {
  const generate = the<HTMLButtonElement>('#generateInvoiceBtn')
  const buttons = document.querySelectorAll<HTMLButtonElement>('.bill-actions button')
  const { words } = bill.side
  const draw = () => {
    for (const button of buttons) button.disabled = !isComplete(bill.now)
    generate.firstElementChild!.textContent = bill.now.savedId === null ? words.save : words.update
  }
  bill.whenChanged(draw)
  draw()
  generate.addEventListener('click', () => void bill.generate())
}
