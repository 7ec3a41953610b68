// The boxes of a console: one at a time, and what was entered in one goes with it.
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'

interface Parts {
  title: string
  says?: string | Markup
  body: Markup
  foot?: Markup
  /** For tables. */
  wide?: true
}

let last: HTMLElement | undefined

export function openBox({ title, says = '', body, foot, wide }: Parts) {
  closeBoxes()
  const box = document.createElement('div')
  box.className = 'modal console-box'
  box.tabIndex = -1
  box.ariaLabel = title
  box.innerHTML =
    html`<div class="modal-dialog modal-dialog-scrollable ${wide && 'modal-xl'}"><div class="modal-content"><div class="modal-header"><div><h5 class="modal-title">${title}</h5>
<span class="muted">${says}</span></div><button type="button" class="btn-close" title="Close (Esc)" aria-label="Close" data-bs-dismiss="modal"></button></div>
<div class="modal-body">${body}</div>${foot && html`<div class="modal-footer">${foot}</div>`}</div></div>`.text
  document.body.append(box)
  last = box
  const closed = openModal(box).then(() => {
    box.remove()
    if (last === box) last = undefined
  })
  return { box, closed, close: () => closeModal(box) }
}

export const closeBoxes = () => last && closeModal(last)

/** Writes into a message line. */
export function tell(line: HTMLElement, text: string, isGood = false) {
  line.textContent = text
  line.classList.toggle('good', isGood)
}
