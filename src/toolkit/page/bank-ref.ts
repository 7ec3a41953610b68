// The bank's reference of a payment: a UTR, cheque or transaction number. A "+" beside every bank selector opens a small box for it, and the selector keeps
// it in `data-bank-ref`. Without that attribute nothing was typed or loaded, and the server keeps what it has; an empty one means that the reference was
// deleted.
//
// A screen calls `reset` for a new entry, `set` when a saved one is opened, and sends `forSave` as `bank_ref_no`.

import { bankReference } from '../rules/bank-reference.ts'
import { html } from '../rules/html.ts'
import { putBeside } from './beside.ts'
import { focusQuietly } from './controls.ts'
import { the } from './dom.ts'
import { ignoreSecondClick } from './double-tap.ts'
import { tabRound } from './focus-flow.ts'
import { addKeys, toFocus } from './keys.ts'
import { publish } from './publish.ts'
import { watch, watchAttribute } from './watch.ts'

const ids = ['bankDropdown', 'bankDropdown2', 'fs_bankDropdown', 'org_bank_id', 'contra_bank', 'pay_bank_id', 'retBankDropdown']
const selectors = ids.map(id => `select#${id}`).join()

type Bank = string | HTMLElement | null
const elementOf = (bank: Bank) => (typeof bank === 'string' ? document.getElementById(bank) : bank)

export const BankRef = {
  get: (bank: Bank) => elementOf(bank)?.dataset.bankRef,
  /** The reference that a save sends; none for a payment without bank money. */
  forSave: (bank: Bank, amount: number | string) => bankReference(BankRef.get(bank), amount),
  set(bank: Bank, reference: unknown) {
    const select = elementOf(bank)
    if (!select) return
    select.dataset.bankRef = String(reference ?? '')
    refresh(select)
  },
  reset(bank: Bank) {
    const select = elementOf(bank)
    if (!select) return
    delete select.dataset.bankRef
    refresh(select)
  },
}

// ---- the button

const buttons = new WeakMap<HTMLElement, HTMLButtonElement>()

function refresh(select: HTMLElement) {
  const reference = BankRef.get(select)
  const button = buttons.get(select)
  if (!button) return
  button.classList.toggle('has-ref', Boolean(reference))
  button.title = button.ariaLabel = reference ? `Bank Ref. No.: ${reference} (click to change)` : 'Add bank reference no.'
}

/** Puts the "+" at the end of the field: behind the search box of the selector, within its input group, else in a wrapper. */
function attach(select: HTMLElement) {
  const button = Object.assign(document.createElement('button'), { type: 'button', className: 'bank-ref-add', textContent: '+', tabIndex: -1 })
  button.dataset.navSkip = ''
  button.addEventListener('mousedown', event => event.preventDefault()) // the cursor stays where it is
  button.addEventListener('click', () => (opened?.select === select ? close(true) : open(select, button)))
  buttons.set(select, button)
  refresh(select)
  if (select.parentElement!.matches('.input-group')) return select.parentElement!.append(button)
  const standIn = select.nextElementSibling?.matches(`[data-for="${select.id}"]`) ? [select.nextElementSibling] : []
  const wrapper = Object.assign(document.createElement('div'), { className: 'bank-ref-wrap bank-ref-block' })
  for (const field of [select, ...standIn]) field.classList.add('bank-ref-anchor') // add-ons of other makers know the field and its block by these classes
  select.before(wrapper)
  wrapper.append(select, ...standIn, button)
}

// ---- the box

let opened: { box: HTMLElement; select: HTMLElement; button: HTMLElement; before: Element | null } | undefined

const typed = () => the<HTMLInputElement>('input', opened!.box)

function open(select: HTMLElement, button: HTMLElement) {
  close(true)
  const box = Object.assign(document.createElement('div'), { className: 'bank-ref-box', role: 'dialog', ariaLabel: 'Bank Reference No.' })
  box.dataset.noComma = ''
  box.innerHTML = html`<label for="bankRefNo">Bank Reference No.</label>
    <input class="form-control" id="bankRefNo" maxlength="255" autocomplete="off" spellcheck="false" placeholder="UTR / Cheque / Transaction no."
      value="${BankRef.get(select)}" data-inr-skip data-keep-zero>
    <div><small>Enter = OK · Esc = Cancel</small><button type="button" class="btn btn-quiet" data-clear>Clear</button><button type="button" class="btn btn-primary">OK</button></div>`.text
  box.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest('button')
    if (!pressed) return
    if (!('clear' in pressed.dataset)) return close(true)
    typed().value = ''
    typed().focus()
  })
  opened = { box, select, button, before: document.activeElement }
  ;(select.closest('.modal, .offcanvas') ?? document.body).append(box) // a pop-up keeps the focus inside itself
  place()
  ignoreSecondClick() // which would close it again
  focusQuietly(typed())
  typed().select()
}

function close(apply: boolean) {
  if (!opened) return
  const { box, select, before } = opened
  if (apply) BankRef.set(select, typed().value.trim())
  opened = undefined
  box.remove()
  if (before instanceof HTMLElement && before.isConnected) focusQuietly(before)
}

const place = () => opened && putBeside(opened.box, opened.button, { side: 'right' })

/** The bank field that has the cursor: the selector, or its search box. */
const fieldAt = (element: Element | null) =>
  element?.matches(selectors) ? element : document.getElementById((element as HTMLElement | null)?.dataset.for ?? '')

/**
 * Puts a "+" beside the boxes for a bank whose ids are listed in this file, also those that appear later. The "+" opens a box for the payment's reference, such
 * as a cheque number. `BankRef.get` returns what was typed there.
 */
export function installBankRef() {
  watch(selectors, selects => selects.forEach(attach))
  watchAttribute('data-bank-ref', selects => selects.forEach(refresh))
  addKeys([
    {
      key: '+',
      layer: 'popup',
      act() {
        const select = fieldAt(document.activeElement) as HTMLElement | null
        const button = select && buttons.get(select)
        return button ? open(select, button) : false
      },
    },
    {
      key: '*',
      layer: 'popup',
      when: () => opened?.box.contains(document.activeElement) ?? false,
      act({ key, target }: KeyboardEvent) {
        if (key !== 'Escape' && (key !== 'Enter' || target instanceof HTMLButtonElement)) return toFocus
        close(key === 'Enter')
      },
    },
  ])
  tabRound(() => opened?.box, 'popup')
  // Seen before the page's own handlers: a save button that is pressed while the box is open sends what was typed.
  addEventListener(
    'mousedown',
    ({ target }) => {
      if (opened && !opened.box.contains(target as Node) && !opened.button.contains(target as Node)) close(true)
    },
    true,
  )
  for (const moved of ['resize', 'scroll']) addEventListener(moved, place, true)
  publish({ BankRef })
}
