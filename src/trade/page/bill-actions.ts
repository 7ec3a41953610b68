// The buttons below the bill, and the words with which the page names it.
import { the } from '../../toolkit/page/dom.ts'
import { atEnd } from '../../toolkit/page/lifetime.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { isComplete } from '../rules/bill-state.ts'
import type { Bill } from './bill.ts'

/** The words and looks of a page that can be several things, such as a challan or an invoice. What is left out is as the side's words say. */
export interface Face {
  title?: string
  /** The label of the number. */
  numbered?: string
  save?: string
  update?: string
  /** A class of the page's body, with colours of its own. */
  look?: string
  /** A selector for the only buttons that show. The others, and every key for them, do nothing. */
  only?: string
}

/**
 * Returns the markup of the buttons below the bill. `others` are put before the one that saves; they work only on a complete bill, unless they have
 * `data-always`.
 */
export const billActions = (others?: Markup) => html`<div class="bill-actions action-footer-bar">${others}
  <button type="button" class="btn btn-primary" id="generateInvoiceBtn" disabled><span></span> <span class="key">ALT+S</span></button></div>`

/** Lets the user save the bill by the main button of `billActions`. Keeps the other buttons, the page's title and the label of the number up to date. */
export function showActions(bill: Bill) {
  const generate = the<HTMLButtonElement>('#generateInvoiceBtn')
  const needComplete = document.querySelectorAll<HTMLButtonElement>('.bill-actions button:not([data-always])')
  const { side } = bill
  let worn: string | undefined
  const draw = () => {
    const { title, numbered = 'Number', save, update, look, only } = { ...side.words, ...side.face?.(bill.now) }
    for (const button of needComplete) button.disabled = !isComplete(bill.now)
    for (const button of document.querySelectorAll<HTMLButtonElement>('.bill-actions button')) button.hidden = only !== undefined && !button.matches(only)
    generate.firstElementChild!.textContent = bill.now.savedId === null ? save : update
    the('.page-head h1').textContent = bill.view.title ?? title
    the('[for=invoiceNo]').textContent = numbered
    if (worn) document.body.classList.remove(worn)
    if (look) document.body.classList.add(look)
    worn = look
  }
  bill.whenChanged(draw)
  draw()
  atEnd(() => worn && document.body.classList.remove(worn))
  generate.addEventListener('click', () => void bill.generate())
}

/** Makes `button` the main button below the bill, in place of the one that saves. */
export function makeMain(button: HTMLElement) {
  const actions = the('.bill-actions')
  the(':scope > .btn-primary', actions).classList.replace('btn-primary', 'btn-quiet')
  button.classList.replace('btn-quiet', 'btn-primary')
  actions.append(button)
}

/** A button that makes another document of the bill. Whoever presses it without the user's hand first asks, naming what it `makes`: "Proforma invoice". */
interface BillAction {
  id: string
  makes: string
  press: () => unknown
}
const actions = new Map<string, BillAction>()
/** Registers what a button does, so that `actionOf` finds this until the bill ends. */
export function offerAction(action: BillAction) {
  actions.set(action.id, action)
  atEnd(() => actions.delete(action.id))
}
/** Returns the action that `offerAction` has registered for the button with this id. Undefined while the button is hidden or disabled. */
export function actionOf(id: string) {
  const button = document.querySelector<HTMLButtonElement>(`#${id}`)
  return button && !button.disabled && !button.closest('[hidden]') ? actions.get(id) : undefined
}

/**
 * Adds a button that makes another document from the bill, and returns the button. `press` also runs on an incomplete bill, and must tell the user what is
 * missing. `key` is only shown: add the key itself by `addKeys`. `makes`: the other document's name. Without a name, `actionOf` doesn't find the button.
 */
export function addBillAction({ id, label, key, makes, press }: { id: string; label: string; key?: string; makes?: string; press: () => unknown }) {
  the('#generateInvoiceBtn').insertAdjacentHTML(
    'beforebegin',
    html`<button type="button" class="btn btn-quiet" id="${id}"><span>${label}</span>${key && html` <span class="key">${key.toUpperCase()}</span>`}</button> `
      .text,
  )
  const button = the<HTMLButtonElement>(`#${id}`)
  button.addEventListener('click', () => void press())
  if (makes) {
    button.dataset.makes = makes
    offerAction({ id, makes, press })
  }
  return button
}
