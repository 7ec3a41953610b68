// The boxes of a console: one at a time, and what was entered in one goes with it.
import { focusQuietly, leaveBox, usable } from '../../toolkit/page/controls.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'

interface Parts {
  title: string
  says?: string | Markup
  body: Markup
  foot?: Markup
  /** For tables. */
  wide?: true
}

let modal: HTMLElement | undefined
/** Tells whoever opened the last one that it is gone. */
let gone = () => {}

export function openBox({ title, says = '', body, foot, wide }: Parts) {
  const box = document.createElement('div')
  box.className = `modal-dialog modal-dialog-scrollable${wide ? ' modal-xl' : ''}`
  box.innerHTML = html`<div class="modal-content"><div class="modal-header"><div><h2 class="modal-title">${title}</h2>
<span class="muted">${says}</span></div><button type="button" class="btn-close" title="Close (Esc)" aria-label="Close" data-bs-dismiss="modal"></button></div>
<div class="modal-body">${body}</div>${foot && html`<div class="modal-footer">${foot}</div>`}</div>`.text
  gone()
  const closed = new Promise<void>(done => (gone = done))
  if (modal) {
    modal.replaceChildren(box)
    focusQuietly([...box.querySelectorAll<HTMLElement>('input, select')].find(usable) ?? modal)
  } else {
    const shown = Object.assign(document.createElement('div'), { className: 'modal console-box', tabIndex: -1 })
    modal = shown
    shown.append(box)
    document.body.append(shown)
    void openModal(shown).then(() => {
      shown.remove()
      modal = undefined
      gone()
    })
  }
  modal.ariaLabel = title
  return { box, closed }
}

export const closeBoxes = () => modal && closeModal(modal)

/** A button's work has begun: it takes no second press, and Esc is still heard. */
export function rest(button: HTMLButtonElement, says: string) {
  if (document.activeElement === button) leaveBox(button)
  button.disabled = true
  button.textContent = says
}

/**
 * For a box whose save may be refused: it tells there why, or over the page once the box was closed. `left`: a refused save was given up, so that what
 * stands may not be what the page shows. Answers whether it is saved, and then the box is closed.
 */
export function savesFrom({ box, closed }: ReturnType<typeof openBox>, say: (why: string) => void, left: () => unknown) {
  let isRefused = false
  void closed.then(() => isRefused && left())
  return (why: string) => {
    isRefused = why !== ''
    if (!box.isConnected && why) {
      ui.toast(why, 'error')
      left()
    } else if (why) say(why)
    else if (box.isConnected) closeModal(box.parentElement!)
    return !why
  }
}

/** Writes into a message line. */
export function tell(line: HTMLElement, text: string, isGood = false) {
  line.textContent = text
  line.classList.toggle('good', isGood)
}
