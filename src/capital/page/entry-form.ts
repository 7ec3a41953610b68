// Has what the forms for capital, loans and deposits share: list boxes, amounts, checks and the save.
import { ask, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { type Fault, tellFault } from '../../toolkit/page/fault.ts'
import { along, focusFlow, formStops } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import type { RecordPage } from '../../toolkit/page/record-page.ts'
import { isSelectBox } from '../../toolkit/page/selects.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { draftNow, savedOrWhy } from '../../vouchers/page/voucher-page.ts'
import type { OwnersEntries, OwnersKind } from '../operations.ts'
import '../../trade/page/money-boxes.css'
import './entry-form.css'

export const box = (id: string) => the<HTMLInputElement>(`#${id}`)
export const select = (id: string) => the<HTMLSelectElement>(`#${id}`)
export const amountBox = (id: string) => html`<input class="form-control amount" id="${id}" type="number" step="any" min="0" autocomplete="off">`
export const amountIn = (id: string) => Number(box(id).value) || 0
/** Writes a saved amount into a box, with two decimals; for 0 the box is emptied. If the cursor is there, the next digit begins another amount. */
export function putAmount(id: string, amount: unknown) {
  box(id).value = Number(amount) ? Number(amount).toFixed(2) : ''
  if (document.activeElement === box(id)) box(id).select()
}

export interface Choice {
  value: number | string
  text: string
}
/** Fills a list box with choices. The chosen value stays if it is still offered. `first`: the text of the empty choice at the top. */
export function offerChoices(id: string, first: string, choices: readonly Choice[]) {
  const { value } = select(id)
  select(id).innerHTML = html`<option value="">${first}</option>${choices.map(({ value, text }) => html`<option value="${value}">${text}</option>`)}`.text
  if (choices.some(choice => String(choice.value) === value)) select(id).value = value
}
/**
 * Returns the answer to `asked`, a request made with `must`. When it fails, tells the user that `what` could not be read, and returns undefined. `what`: such
 * as "owners".
 */
export async function readOrTell<T>(what: string, asked: Promise<T>) {
  try {
    return await asked
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    ui.toast(`The ${what} could not be read`, 'error', error.message)
  }
}
/** Chooses a value in a list box, and adds it there if it isn't offered. */
export function choose(id: string, { value, text }: Choice) {
  if (![...select(id).options].some(option => option.value === String(value))) select(id).add(new Option(text, String(value)))
  select(id).value = String(value)
}

/** Returns the column for the day of an entry, in the field `name`. The day is written as it is saved: "2026-12-24". */
export const dayColumn = <Name extends string>(name: Name) => ({
  name,
  head: 'Date',
  kind: 'date' as const,
  show: (entry: Record<Name, string>) => entry[name],
})

/** The message when the date is missing. */
export const noDate: Fault = { title: 'Required Field', text: 'Date is required.' }
/**
 * Returns true when one of the boxes is shown but empty. The user is then told its name, and the cursor goes there. `boxes`: ids and names of the boxes, such
 * as { amt: 'Amount' }.
 */
export async function isMissing(boxes: Record<string, string>) {
  const [id, name] = Object.entries(boxes).find(([id]) => box(id).value.trim() === '' && !box(id).closest('[hidden]')) ?? []
  if (!id) return false
  await tellFault({ title: 'Required Field', text: `${name} is required.`, at: box(id) })
  return true
}

/** Puts the bank account between the amounts in cash and by bank, so that Tab goes from one to the next. */
export const placeAccount = () => box('in_bank').closest('.pay-way')!.before(select('bankDropdown').closest('.wide')!)

/** Saves an entry of an owner, a lender or a deposit. Returns true, or the message for the user. `party`: the name under which an unfinished save is listed. */
export async function saveEntry<Kind extends OwnersKind>(kind: Kind, entry: OwnersEntries[Kind], party: string): Promise<true | string | Fault> {
  return savedOrWhy(await ask('saveOwnersEntry', { kind, entry, party, draft: draftNow() } as never))
}

/** Makes Enter in these `boxes` of a form save it. While `isReady` returns false for the box with the cursor, Enter leads to the next one. */
export const saveOnEnter = (form: string, boxes: string, isReady = (_box: HTMLElement) => true) =>
  focusFlow(form, [{ at: boxes, Enter: (from, within) => (isReady(from) ? void (within as HTMLFormElement).requestSubmit() : along(formStops)(from, within)) }])
/**
 * Makes Enter save an entry once its whole amount is in cash or by bank. From the box for cash, Enter first leads to the account for the rest. `amount`: the id
 * of the amount's box.
 */
export const saveWhenPaid = (form: string, amount: string) =>
  saveOnEnter(form, '.form-control', ({ id }) => {
    const [whole, cash, bank] = [amount, 'in_cash', 'in_bank'].map(amountIn) as [number, number, number]
    return whole > 0 && roundMoney(cash + bank) === whole && (id !== 'in_cash' || bank === 0)
  })

/** Adds the keys of the reserve funds: Esc empties the form wherever the cursor is, as its Cancel button does; ← on the first tab and → on the last stay there. */
export function fundKeys() {
  const isOn = (tab: string) => () => document.activeElement?.matches(`.tab:${tab}-child`) === true
  addKeys([
    { key: 'Escape', when: () => !topModal(), act: () => the('#cancelBtn').click() },
    { key: 'ArrowLeft', when: isOn('first'), act: () => {} },
    { key: 'ArrowRight', when: isOn('last'), act: () => {} },
  ])
}

/** Reads the list, and opens the entry that the address names. A new entry begins with the choices of its first select on show. */
export async function beginEntries({ reload, openNamed }: Pick<RecordPage<{ id: number }>, 'reload' | 'openNamed'>) {
  await reload()
  await openNamed(async open => open())
  const box = document.activeElement
  if (!(box instanceof HTMLInputElement) || !isSelectBox(box) || box.value) return
  box.blur()
  box.focus()
}

/** Returns the body of a form: the boxes on the left, and the amount on the right. */
export const entryBody = (parts: readonly Markup[], more?: Markup) =>
  html`<div class="voucher-body"><div class="voucher-boxes">${parts.map(part => html`<section class="voucher-part">${part}</section>`)}</div>
    <aside class="voucher-sum"><div class="figure-row"><span>Amount</span><span class="pay-total">₹ <span id="sumTotal">0.00</span></span></div>${more}</aside></div>`
