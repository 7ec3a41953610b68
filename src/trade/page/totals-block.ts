// The bill's figures below its lines.
import { warnCap } from '../../frame/page/number-boxes.ts'
import { the } from '../../toolkit/page/dom.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { betweenStates } from '../rules/bill-state.ts'
import { type BillTotals, totalInWords } from '../rules/trade-math.ts'
import type { Bill } from './bill.ts'
import { follow } from './follow.ts'
import type { Words } from './side.ts'

const figure = (id: string) => html`<span id="${id}" class="amount">0.00</span>`
const tax = (chip: string, label: string, id: string) => html`<span class="tax-chip" id="${chip}">${label} ${figure(id)}</span>`

/** Returns the markup of the totals below the lines, with the boxes for discount and note. `paid`: with the whole tax, and the total before it is rounded. */
export const totalsBlock = ({ discount = 'Discount', document }: Words, paid = false) => html`<div class="bill-foot">
  <div class="bill-notes">
    <div class="off" id="secondaryDiscountWrap"><label for="overallDiscountInput">${discount} ₹</label><input class="form-control amount" id="overallDiscountInput" inputmode="decimal" autocomplete="off" placeholder="0"></div>
    <div class="why"><label for="overallDiscountReason">Reason of the ${discount.toLowerCase()}</label><input class="form-control" id="overallDiscountReason" autocomplete="off" data-inr-skip></div>
    <div class="note"><label for="specialNote">Note</label><input class="form-control" id="specialNote" placeholder="Printed on the ${document.toLowerCase()}" autocomplete="off"></div>
    <p class="muted" id="amountInWords"></p>
  </div>
  <div class="bill-totals" id="billTotals">
    <div class="figure-row"><span id="subtotalLabel">Taxable</span>${figure('grandSubtotal')}</div>
    <div class="figure-row" id="taxLabel">${tax('cgstChip', 'CGST', 'totalCGST')}${tax('sgstChip', 'SGST', 'totalSGST')}${tax('igstChip', 'IGST', 'totalIGST')}</div>
    <div class="figure-row less"><span>${discount}</span>${figure('discountInput')}</div>
    <div class="figure-row rounds"><span>Round off</span>${figure('roundingDifference')}</div>
    <div class="figure-row grand"><span>Total</span>
      <div class="before-rounding">
        <div class="figure-row" ${!paid && html`hidden`}><span>Total tax</span>${figure('totalTax')}</div>
        <div class="figure-row" ${!paid && html`hidden`}><span>Grand total</span>${figure('grandTotal')}</div>
      </div>
      <span class="amount">₹ ${figure('roundedGrandTotal')}</span></div>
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

/** Returns the amount that the words for a total tell. The discount of an order may be greater than its goods: its total is told without the sign. */
export const worded = ({ side }: Pick<Bill, 'side'>, total: number) => (side.buys || !side.payments ? Math.abs(total) : total)

/** Shows the bill's totals, and keeps the boxes of `totalsBlock` equal to the bill. */
export function showTotals(bill: Bill) {
  const boxes = Object.entries(shown).map(([id, name]) => [the(`#${id}`), name] as const)
  const words = the('#amountInWords')
  const [cgst, sgst, igst] = ['#cgstChip', '#sgstChip', '#igstChip'].map(chip => the(chip)) as [HTMLElement, HTMLElement, HTMLElement]

  const draw = () => {
    const totals = bill.totals()
    for (const [box, name] of boxes) box.textContent = roundMoney(totals[name]).toFixed(2)
    words.textContent = totalInWords({ rounded: worded(bill, totals.rounded) })
    const { untaxed } = bill.pricing()
    the('#subtotalLabel').textContent = untaxed ? 'Subtotal' : 'Taxable'
    const isWithoutTax = Boolean(untaxed) && !bill.side.buys // a supplier without a GSTIN charges a tax of 0
    the('#taxLabel').hidden = isWithoutTax
    if (bill.side.payments) the('#totalTax').parentElement!.hidden = isWithoutTax
    igst.hidden = !betweenStates(bill.now)
    cgst.hidden = sgst.hidden = betweenStates(bill.now)
  }
  bill.whenChanged((now, before) => {
    if (now.lines !== before.lines || now.overallDiscount !== before.overallDiscount || now.party !== before.party) draw()
  })
  draw()

  follow(bill, '#overallDiscountInput', {
    read: now => (now.overallDiscount ? now.overallDiscount.toFixed(2) : ''),
    type: typed => ({ overallDiscount: roundMoney(Math.max(Number(typed) || 0, 0)) }),
  })
  // No discount is drawn as an empty box. When the user has emptied it, it reads 0, as other money boxes do.
  the('#overallDiscountInput').addEventListener('change', ({ target }) => ((target as HTMLInputElement).value ||= '0'))
  if (bill.side.fees) cutDiscount(bill)
  follow(bill, '#overallDiscountReason', { read: now => now.discountReason, type: discountReason => ({ discountReason }) })
  follow(bill, '#specialNote', { read: now => now.note, type: note => ({ note }) })
}

/** Cuts a discount to what the bill comes to, while it is typed and when lines are removed. */
function cutDiscount(bill: Bill) {
  const box = the<HTMLInputElement>('#overallDiscountInput')
  const warn = (most: number | string) => warnCap(`${bill.side.words.discount} cannot be more than the price (max ₹${Number(most).toFixed(2)})`)
  publish({ warnConcessionLimit: warn })
  bill.whenChanged((now, before) => {
    if (now.lines === before.lines && now.overallDiscount === before.overallDiscount) return
    if (now.lines.length + before.lines.length === 0 && document.activeElement !== box) return // the head of a saved bill is shown before its lines
    const { subtotal, cgst, sgst } = bill.totals()
    const most = roundMoney(subtotal + cgst + sgst)
    if (!(now.overallDiscount > most)) return // also while an add-on's new line has no amount yet
    warn(most)
    bill.change({ overallDiscount: most })
    box.value = most.toFixed(2)
  })
}
