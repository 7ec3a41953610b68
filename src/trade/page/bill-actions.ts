// The buttons below the bill.
import { the } from '../../toolkit/page/dom.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { isComplete } from '../rules/bill-state.ts'
import type { Bill } from './bill.ts'

/** `others`: what else can be done with a complete bill. */
export const billActions = (others?: Markup) => html`<div class="bill-actions"><span class="muted" id="billCount"></span>${others}
  <button type="button" class="btn btn-primary" id="generateInvoiceBtn" disabled><span></span> <span class="key">ALT+S</span></button></div>`

export function showActions(bill: Bill) {
  const generate = the<HTMLButtonElement>('#generateInvoiceBtn')
  const buttons = document.querySelectorAll<HTMLButtonElement>('.bill-actions button')
  const { words } = bill.side
  const count = the('#billCount')
  const draw = () => {
    const { lines, savedId } = bill.now
    for (const button of buttons) button.disabled = !isComplete(bill.now)
    generate.firstElementChild!.textContent = savedId === null ? words.save : words.update
    const pieces = Number(lines.reduce((sum, { qty, free_qty }) => sum + qty + free_qty, 0).toFixed(3))
    count.textContent = lines.length > 0 ? `${lines.length} ${lines.length === 1 ? 'item' : 'items'} · quantity ${pieces}` : ''
  }
  bill.whenChanged(draw)
  draw()
  generate.addEventListener('click', () => void bill.generate())
}
