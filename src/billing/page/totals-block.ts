// The bill's figures below its lines.
import { the } from '../../toolkit/page/dom.ts'
import { amountWords } from '../../toolkit/rules/amountWords.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { BillTotals } from '../rules/trade-math.ts'
import { type Bill, betweenStates } from './bill.ts'
import { follow } from './follow.ts'

const figure = (id: string, label: string, chip = '') =>
  html`<div class="figure-row" id="${chip}"><span>${label}</span><span id="${id}" class="amount">0.00</span></div>`

export const totalsBlock = html`<div class="bill-foot">
  <div class="bill-notes">
    <label for="specialNote">Note</label><input class="form-control" id="specialNote" placeholder="Printed on the bill" autocomplete="off">
    <div class="row g-2 mt-1"><div class="col-4"><label for="overallDiscountInput">Discount on the bill</label><input class="form-control amount" id="overallDiscountInput" inputmode="decimal" autocomplete="off"></div>
    <div class="col-8"><label for="overallDiscountReason">Reason</label><input class="form-control" id="overallDiscountReason" autocomplete="off"></div></div>
    <p class="muted" id="amountInWords"></p>
  </div>
  <div class="bill-totals" id="billTotals">
    ${figure('grandSubtotal', 'Taxable')}
    ${figure('totalCGST', 'CGST', 'cgstChip')}${figure('totalSGST', 'SGST', 'sgstChip')}${figure('totalIGST', 'IGST', 'igstChip')}
    <span id="totalTax" hidden></span>
    ${figure('discountInput', 'Discount')}
    <span id="grandTotal" hidden></span>
    ${figure('roundingDifference', 'Round off')}
    <div class="figure-row grand"><span>Total</span><span class="amount">₹ <span id="roundedGrandTotal">0.00</span></span></div>
  </div></div>`

const shown: Record<string, keyof BillTotals> = {
  discountInput: 'discount',
  grandSubtotal: 'subtotal',
  totalCGST: 'cgst',
  totalSGST: 'sgst',
  totalIGST: 'tax',
  totalTax: 'tax',
  grandTotal: 'grandTotal',
  roundedGrandTotal: 'rounded',
  roundingDifference: 'roundOff',
}

export function showTotals(bill: Bill) {
  const boxes = Object.entries(shown).map(([id, name]) => [the(`#${id}`), name] as const)
  const draw = () => {
    const totals = bill.totals()
    for (const [box, name] of boxes) box.textContent = totals[name].toFixed(2)
    the('#amountInWords').textContent = `Total Amount in Words: ${amountWords(totals.rounded)} Only`
    const { taxed } = bill.facts
    the('#igstChip').hidden = !taxed || !betweenStates(bill.now)
    the('#cgstChip').hidden = the('#sgstChip').hidden = !taxed || betweenStates(bill.now)
  }
  bill.whenChanged((now, before) => {
    if (now.lines !== before.lines || now.overallDiscount !== before.overallDiscount || now.party !== before.party || now.inclusive !== before.inclusive) draw()
  })
  draw()

  follow(bill, '#overallDiscountInput', {
    read: now => (now.overallDiscount ? String(now.overallDiscount) : ''),
    type: typed => ({ overallDiscount: Number(typed) || 0 }),
  })
  follow(bill, '#overallDiscountReason', { read: now => now.discountReason, type: discountReason => ({ discountReason }) })
  follow(bill, '#specialNote', { read: now => now.note, type: note => ({ note }) })
}
