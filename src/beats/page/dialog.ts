// The pop-ups of a visit: a few boxes, a sentence about what happens with them, and the button that saves. Enter leads from box to box, and from the last one
// to the button.
import { takeTyped } from '../../toolkit/page/controls.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { along, focusFlow, formStops } from '../../toolkit/page/focus-flow.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'

interface Dialog {
  id: string
  body: Markup
  note?: string
  /** The text of the button that saves; without it the pop-up only shows something. */
  save?: string
  /** Saves. Returns true when the pop-up may close. */
  submit?: () => unknown
  size?: 'modal-lg'
  /** Boxes from which Enter leads somewhere else. */
  steps?: Parameters<typeof focusFlow>[1]
}

/** Adds a pop-up with boxes to the page. Call `open` to show the pop-up. It closes as soon as `submit` returns true. */
export function dialog({ id, body, note = '', save, submit, size, steps = [] }: Dialog) {
  const modal = addElement(
    html`<div class="modal field-dialog" id="${id}" tabindex="-1" aria-labelledby="${id}Title"><div class="modal-dialog ${size}"><form class="modal-content" autocomplete="off" novalidate>
      <div class="modal-header"><h2 class="modal-title" id="${id}Title"></h2><button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)" aria-label="Close"></button></div>
      <div class="modal-body">${body}</div>
      <div class="modal-footer"><span class="muted">${note}</span>${
        save
          ? html`<button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Cancel</button><button class="btn btn-primary">${save} <span class="key">ALT+S</span></button>`
          : html`<button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Close</button>`
      }</div></form></div></div>`,
  )
  const send = once(async () => {
    takeTyped()
    if ((await submit?.()) === true) closeModal(modal)
  })
  the('form', modal).addEventListener('submit', event => {
    event.preventDefault()
    void send()
  })
  focusFlow(`#${id}`, [...steps, { at: 'input:not([type=checkbox]), select', Enter: along(formStops) }])
  return {
    modal,
    /** Finds a box by its name. */
    box: <E extends HTMLElement = HTMLInputElement>(name: string) => the<E>(`[name=${name}]`, modal),
    /** Opens the pop-up, and resolves when it has closed. */
    open(title: string) {
      the('.modal-title', modal).textContent = title
      return openModal(modal)
    },
  }
}
