// The buttons below the bill.
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type Bill, isComplete } from './bill.ts'

export const billActions = html`<div class="bill-actions"><span class="muted" id="billCount"></span>
  <button type="button" class="btn btn-quiet" id="printInvoiceBtn" disabled>Print</button>
  <button type="button" class="btn btn-primary" id="generateInvoiceBtn" disabled></button></div>`

export function showActions(bill: Bill) {
  const generate = the<HTMLButtonElement>('#generateInvoiceBtn')
  const print = the<HTMLButtonElement>('#printInvoiceBtn')
  const count = the('#billCount')
  const draw = () => {
    const { lines, savedId } = bill.now
    generate.disabled = print.disabled = !isComplete(bill.now)
    generate.textContent = savedId === null ? 'Generate bill' : 'Update bill'
    count.textContent = lines.length > 0 ? `${lines.length} ${lines.length === 1 ? 'line' : 'lines'}` : ''
  }
  bill.whenChanged(draw)
  draw()
  generate.addEventListener('click', () => void bill.generate())
}
