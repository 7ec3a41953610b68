// The boxes that the forms for one table and for many tables share: area, seats and kind.
import { the } from '../../toolkit/page/dom.ts'
import type { Field } from '../../toolkit/page/record-form.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type DiningTable, kinds, mostSeats, seatsOf, type TableKind } from '../rules/tables.ts'

export type SharedBoxes = Pick<DiningTable, 'area' | 'seats' | 'kind'>
export const sharedFields: Field<SharedBoxes>[] = [
  { name: 'area', label: 'Area / Floor', kind: 'choice', wide: 12 },
  { name: 'seats', label: 'Seats', kind: 'amount', start: 4, wide: 12 },
  { name: 'kind', label: '', kind: 'hidden', start: 'table' },
]

/** Adds buttons for one seat more or less to the box. A typed text becomes a valid number when the user leaves the box. */
export function stepSeats(box: HTMLInputElement) {
  const around = document.createElement('div')
  around.className = 'seats'
  box.replaceWith(around)
  around.append(box)
  const step = (by: number, icon: string, name: string) =>
    html`<button type="button" class="btn btn-quiet" tabindex="-1" data-by="${by}" aria-label="${name}"><i class="bi ${icon}"></i></button>`
  box.insertAdjacentHTML('beforebegin', step(-1, 'bi-dash-lg', 'One seat less').text)
  box.insertAdjacentHTML('afterend', step(1, 'bi-plus-lg', 'One seat more').text)
  const put = (seats: string | number) => {
    box.value = String(seatsOf(seats))
    box.dispatchEvent(new Event('input', { bubbles: true }))
  }
  box.addEventListener('change', () => put(box.value))
  around.addEventListener('click', ({ target }) => {
    const { by } = (target as Element).closest<HTMLElement>('[data-by]')?.dataset ?? {}
    if (by) put(Math.min(seatsOf(box.value) + Number(by), mostSeats))
  })
}

export const kindButtons = html`<div><span class="label">Kind</span><div class="tabs" role="radiogroup" aria-label="Kind">${Object.entries(kinds).map(
  ([kind, name]) => html`<button type="button" class="tab" role="radio" data-kind="${kind}">${name}</button>`,
)}</div></div>`

/** Connects the buttons for a table's kind with the hidden `box`. Call the returned function after the form was filled: it marks the right button. */
export function chooseKind(form: HTMLElement, box: HTMLInputElement) {
  const buttons = [...form.querySelectorAll<HTMLElement>('[data-kind]')]
  function show() {
    for (const button of buttons) {
      const on = button.dataset.kind === box.value
      button.classList.toggle('active', on)
      button.ariaChecked = String(on)
    }
  }
  for (const [place, button] of buttons.entries()) {
    const choose = (button: HTMLElement) => {
      box.value = button.dataset.kind as TableKind
      show()
      box.dispatchEvent(new Event('input', { bubbles: true }))
    }
    button.addEventListener('click', () => choose(button))
    button.addEventListener('keydown', event => {
      const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
      const next = by && buttons.at((place + by) % buttons.length)
      if (!next) return
      event.stopPropagation()
      choose(next)
      next.focus()
    })
  }
  return show
}

/** Returns the markup of a pop-up with a form, which Enter saves. `foot`: the buttons below the form; empty for none. */
export const popup = (id: string, title: string, body: unknown, foot: unknown) =>
  html`<div class="modal" id="${id}" tabindex="-1" aria-labelledby="${id}Title"><div class="modal-dialog"><form class="modal-content" autocomplete="off" novalidate data-enter-saves>
    <div class="modal-header"><h2 class="modal-title" id="${id}Title">${title}</h2><button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
    <div class="modal-body">${body}</div>${foot && html`<div class="form-foot">${foot}</div>`}</form></div></div>`
export const formOf = (modal: HTMLElement) => the<HTMLFormElement>('form', modal)
