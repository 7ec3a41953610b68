// The buttons below the bill.
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { isComplete } from '../rules/bill-state.ts'
import type { Bill } from './bill.ts'

export const billActions = html`<div class="bill-actions"><span class="muted" id="billCount"></span>
  <button type="button" class="btn btn-quiet" id="printInvoiceBtn" disabled>Print</button>
  <button type="button" class="btn btn-primary" id="generateInvoiceBtn" disabled><span></span> <span class="key">ALT+S</span></button></div>`

export function showActions(bill: Bill) {
  const generate = the<HTMLButtonElement>('#generateInvoiceBtn')
  const print = the<HTMLButtonElement>('#printInvoiceBtn')
  const count = the('#billCount')
  const draw = () => {
    const { lines, savedId } = bill.now
    generate.disabled = print.disabled = !isComplete(bill.now)
    generate.firstElementChild!.textContent = savedId === null ? 'Generate bill' : 'Update bill'
    const pieces = Number(lines.reduce((sum, { qty, free_qty }) => sum + qty + free_qty, 0).toFixed(3))
    count.textContent = lines.length > 0 ? `${lines.length} ${lines.length === 1 ? 'item' : 'items'} · quantity ${pieces}` : ''
  }
  bill.whenChanged(draw)
  draw()
  generate.addEventListener('click', () => void bill.generate())
}
