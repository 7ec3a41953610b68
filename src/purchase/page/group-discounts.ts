// The box for a discount on all lines of a GST rate, in the first of these lines. A heading above that line shows the sums of the rate.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, roundMoney } from '../../toolkit/rules/inr.ts'
import { readAmount } from '../../toolkit/rules/read-amount.ts'
import { betweenStates } from '../../trade/rules/bill-state.ts'
import { groupDiscounts, groupFigures } from '../../trade/rules/group-discounts.ts'
import { rateGroup } from '../../trade/rules/trade-math.ts'
import type { PurchaseBill } from './purchase.ts'
import './purchase.css'

const price = '[data-field=prod_price]'
const inBox = () => document.activeElement?.matches('.group-discount') ?? false

export function focusBox(box: HTMLElement) {
  box.focus()
  if (box instanceof HTMLInputElement) box.select()
}

/**
 * Lets the user type one discount for all lines with the same GST rate. The box is in the first line with that rate, which also shows the sums of its rate.
 */
export function showGroupDiscounts(bill: PurchaseBill) {
  const body = the<HTMLTableSectionElement>('#billingTableBody')
  /** The boxes stay the same when the rows are drawn anew, so that the user can go on typing. */
  const boxes = new Map<string, HTMLInputElement>()
  let typing: HTMLInputElement | undefined

  function newBox(key: string) {
    const box = Object.assign(document.createElement('input'), { className: 'cell group-discount', inputMode: 'decimal', autocomplete: 'off' })
    box.dataset.key = key
    box.ariaLabel = 'Discount on all lines of this GST rate'
    box.addEventListener('input', () => {
      const groupDiscount = roundMoney(Math.max(Number(box.value) || 0, 0))
      typing = box
      bill.change({ lines: bill.now.lines.map(line => (rateGroup(line) === key ? { ...line, groupDiscount } : line)) })
      typing = undefined
    })
    box.addEventListener('blur', () => typing || draw()) // shows how it was understood; a row that is drawn anew removes the box for a moment, which also fires "blur"
    boxes.set(key, box)
    return box
  }

  const halves = (key: string) => key.split('_').map(Number) as [number, number]
  function says(key: string, { subtotal, cgst, sgst, total }: ReturnType<typeof groupFigures>) {
    const [c, s] = bill.pricing().untaxed ? [0, 0] : halves(key)
    const taxes = betweenStates(bill.now) ? [`IGST (${c + s}%): ₹${money(cgst + sgst)}`] : [`CGST (${c}%): ₹${money(cgst)}`, `SGST (${s}%): ₹${money(sgst)}`]
    return [`Subtotal: ₹${money(subtotal)}`, ...taxes, `Total: ₹${money(total)}`]
  }

  /** Puts the heading of a GST rate into its first line's row: an extra row would get in the way of the keys. */
  function showHead(row: HTMLTableRowElement, key: string, figures: string[], count: number) {
    row.classList.add('begins-rate')
    const [c, s] = halves(key)
    const head = html`<div class="rate-head"><b>${c + s}%</b><span>${counted(count, 'line')}</span>${figures.map(figure => html`<span>${figure}</span>`)}</div>`
    row.querySelector('.line-product')!.insertAdjacentHTML('beforebegin', head.text)
  }

  function draw() {
    const linesOf = (key: string) => bill.now.lines.filter(line => rateGroup(line) === key)
    const shown = new Set<string>()
    for (const row of body.rows) {
      const cell = row.querySelector<HTMLElement>('.rate-discount')
      const line = bill.now.lines[Number(row.querySelector<HTMLElement>('[data-index]')?.dataset.index)]
      if (!cell || !line) continue
      const key = rateGroup(line)
      row.classList.remove('begins-rate')
      row.querySelector('.rate-head')?.remove()
      if (shown.has(key)) {
        cell.replaceChildren()
        continue
      }
      shown.add(key)
      const figures = groupFigures(linesOf(key), !bill.pricing().untaxed)
      const box = boxes.get(key) ?? newBox(key)
      if (box !== typing) box.value = figures.discount ? figures.discount.toFixed(2) : ''
      if (box.parentElement !== cell) cell.replaceChildren(box)
      showHead(row, key, says(key, figures), linesOf(key).length)
    }
    if (typing && document.activeElement !== typing) typing.focus()
  }
  // Each line has the discount of its rate, so that the discount stays when any of them is removed.
  bill.lineAdded.on(({ index, line }) => {
    const groupDiscount = groupDiscounts(bill.now.lines).get(rateGroup(line))
    return groupDiscount ? { index, line: { ...line, groupDiscount } } : undefined
  })
  bill.whenChanged((now, before) => (now.lines !== before.lines || now.party !== before.party || now.inclusive !== before.inclusive) && draw())

  publish({
    /** Shows the sums of the GST rates anew after an add-on has written a discount into the lines, perhaps as a text. */
    updateGroupSummary() {
      for (const line of bill.now.lines) line.groupDiscount = readAmount(line.groupDiscount) ?? 0
      draw()
    },
  })

  const stops = () => [...body.querySelectorAll<HTMLElement>(`${price}, .group-discount`)]
  const here = () => document.activeElement as HTMLElement
  const inPrice = () => here().matches(price)
  /** Moves to the next price or group discount (1), or to the one before (-1). */
  function step(by: number) {
    const next = stops()[stops().indexOf(here()) + by]
    if (next) focusBox(next)
  }
  addKeys(
    ['', 'Shift+', 'Ctrl+', 'Alt+'].flatMap(held => [
      {
        key: `${held}Enter`,
        when: inBox,
        act() {
          let row = here().closest('tr')!.nextElementSibling
          while (row && !row.querySelector(price)) row = row.nextElementSibling
          focusBox(row?.querySelector<HTMLElement>(price) ?? the('#generateInvoiceBtn'))
        },
      },
      { key: `${held}ArrowDown`, when: inBox, act: () => focusBox(stops()[stops().indexOf(here()) + 1] ?? the(bill.view.product)) },
      { key: `${held}ArrowUp`, when: inBox, act: bill.view.product },
    ]),
  )
  // In a price, the same keys alone lead through the lines.
  addKeys(
    ['Shift+', 'Ctrl+', 'Alt+'].flatMap(held => [
      {
        key: `${held}Enter`,
        when: () => inPrice() && here().closest('tr')!.querySelector('.group-discount') !== null,
        act: () => focusBox(here().closest('tr')!.querySelector<HTMLElement>('.group-discount')!),
      },
      { key: `${held}ArrowDown`, when: inPrice, act: () => step(1) },
      { key: `${held}ArrowUp`, when: inPrice, act: () => step(-1) },
    ]),
  )
}
