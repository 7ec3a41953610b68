// A small calculator on the corner of each quantity: a number and + − × or ÷ change it.

import { putBeside } from '../../toolkit/page/beside.ts'
import { focusQuietly, takeTyped } from '../../toolkit/page/controls.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { tabRound } from '../../toolkit/page/focus-flow.ts'
import { addKeys, toFocus } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { BillingItem } from '../rules/line.ts'
import { calculated, type Operator, operators } from '../rules/quantity.ts'
import type { Bill } from './bill.ts'
import { typeCell } from './item-table.ts'

/** The button beside the box of a quantity. */
export const calculatorButton = html`<button type="button" class="calculate" tabindex="-1" title="Qty calculator (+ − × ÷)">+</button>`

const markup = html`<div class="quantity-calculator" hidden><header><span>Qty: <b></b></span><button type="button" class="btn-close" tabindex="-1" title="Close (Esc)"></button></header>
  <input class="form-control amount" inputmode="decimal" autocomplete="off" placeholder="Enter number" data-inr-amt data-keep-zero data-no-unsaved>
  <div>${Object.entries(operators).map(([key, { sign, says }]) => html`<button type="button" class="btn btn-quiet" data-operator="${key}" title="${says}" tabindex="-1">${sign}</button>`)}</div>
  <p class="bad"></p><small class="muted">Keys: + - * /  ·  Esc to close</small></div>`

/** Lets the small button beside each quantity open a calculator that changes the quantity. */
export function showQuantityCalculator(bill: Bill) {
  const box = addElement(markup)
  const number = the<HTMLInputElement>('input', box)
  /** The line whose quantity the calculator changes. */
  let line: BillingItem | undefined
  let before: Element | null = null

  const place = () => bill.placeOf(line!)
  const quantity = () => bill.now.lines[place()]?.qty ?? 0
  function begin(fault = '') {
    the('b', box).textContent = String(quantity())
    the('p', box).textContent = fault
    if (!fault) number.value = ''
    focusQuietly(number)
  }
  function open(button: HTMLElement) {
    takeTyped()
    line = bill.now.lines[Number(the('[data-field=qty]', button.parentElement!).dataset.index)]
    if (!box.contains(document.activeElement)) before = document.activeElement
    box.hidden = false
    begin()
    putBeside(box, button, { side: 'middle', above: true })
  }
  function close() {
    line = undefined
    const hadCursor = box.contains(document.activeElement)
    box.hidden = true
    if (hadCursor && before instanceof HTMLElement) focusQuietly(before)
  }
  function apply(operator: Operator) {
    if (place() < 0) return close()
    const result = calculated(quantity(), operator, number.value)
    if (typeof result === 'string') return begin(result)
    typeCell(bill, place(), 'qty', result)
    begin()
  }

  the('#billingTableBody').addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('.calculate')
    if (button) open(button)
  })
  box.addEventListener('click', ({ target }) => {
    const operator = (target as Element).closest<HTMLElement>('[data-operator]')?.dataset.operator
    if (operator) apply(operator as Operator)
    else if ((target as Element).closest('.btn-close')) close()
  })
  addKeys([
    {
      key: '*',
      layer: 'popup',
      when: () => line !== undefined && !topModal(),
      act({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) {
        if (key === 'Escape') return close()
        if (!box.contains(document.activeElement) || ctrlKey || altKey || metaKey) return false
        if (key in operators) return apply(key as Operator)
        return key === 'Enter' ? undefined : toFocus
      },
    },
  ])
  tabRound(() => (box.contains(document.activeElement) ? box : undefined), 'popup')
}
