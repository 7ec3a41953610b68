// The boxes and the foot that both pop-ups for later payments have, as markup, and the amounts in their boxes.
import { the } from '../../toolkit/page/dom.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'

const box = (id: string) => the<HTMLInputElement>(`#${id}`)
/** Returns the amount in a box; 0 when it is empty. */
export const amountIn = (id: string) => roundMoney(Number(box(id).value) || 0)
/** Returns the amount in a box for a discount; 0 where the pop-up has none. */
export const discountIn = (id: string) => (document.getElementById(id) ? amountIn(id) : 0)
/** Writes an amount into a box, and empties the box for 0. */
export const put = (id: string, amount = 0) => void (box(id).value = amount ? amount.toFixed(2) : '')

/** Returns the foot of a pop-up: a line of text with the id `id`, the buttons in `more`, the button that closes, and the one that saves. */
export const foot = (
  save: string,
  id: string,
  more?: Markup,
  close = html`Close<span class="key">ESC</span>`,
) => html`<div class="modal-footer"><p id="${id}" aria-live="polite"></p>${more}
  <button type="button" class="btn btn-quiet" data-bs-dismiss="modal">${close}</button>
  <button type="button" class="btn btn-primary" data-kbd="save">${save}<span class="key">ALT+S</span></button></div>`
/** Returns a box for the date of a payment. `anyDate`: it also takes a later day than today. */
export const dateBox = (id: string, label = 'Date', anyDate = false) =>
  html`<div class="short"><label for="${id}">${label}</label><input type="date" class="form-control" id="${id}"${!anyDate && html` data-until-today`}></div>`
/** Returns a box for a discount; nothing without a name for it. */
export const discountBox = (id: string, name?: string) =>
  name &&
  html`<div class="short waives"><label for="${id}">${name}</label><input class="form-control amount" id="${id}" inputmode="decimal" autocomplete="off" data-inr-amt></div>`
export const bankBox = (id: string, label = 'Bank account') =>
  html`<div class="grow"><label for="${id}">${label}</label><select class="form-select" id="${id}"></select></div>`
/** Returns the box for remarks. It grows with its lines: Enter leads on to the next field, Shift+Enter begins a line. */
export const remarksBox = (id: string) =>
  html`<textarea class="form-control remarks" id="${id}" rows="1" placeholder="Remarks" aria-label="Remarks" title="Shift+Enter begins a new line" autocomplete="off"></textarea>`
