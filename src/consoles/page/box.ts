// The pop-up boxes of a console. Only one is open at a time: the next takes its place, and what was typed there is lost.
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
/** Ends the `closed` of the box that is open. */
let gone = () => {}

/** Opens a box in the place of the one before. `closed` ends when the box has gone. */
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

/** Disables a button while its work runs, and shows `says` on it. Esc still closes the box. */
export function showBusy(button: HTMLButtonElement, says: string) {
  if (document.activeElement === button) leaveBox(button)
  button.disabled = true
  button.textContent = says
}

/**
 * Returns the function that takes how a save from this box ended: '' closes the box, a reason is shown in it, or over the page once the box was closed. True:
 * saved. `left` runs when the user gives up a refused save: the page may then show something else than the server has.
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
