// The pop-up boxes of a console. Only one is open at a time: the next takes its place, and what was typed there is lost.
import { focusQuietly, leaveBox, usable } from '../../toolkit/page/controls.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ignoreSecondPress } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'

interface Parts {
  /** The ids of the box and of its title, for add-ons of other makers. */
  ids?: { box: string; title?: string }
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

/** Opens a pop-up box, in place of the one that is open. `box`: its element. `closed`: a promise that resolves when the box has gone. */
export function openBox({ ids, title, says = '', body, foot, wide }: Parts) {
  const box = document.createElement('div')
  box.className = `modal-dialog modal-dialog-scrollable${wide ? ' modal-xl' : ''}`
  box.innerHTML = html`<div class="modal-content"><div class="modal-header"><div><h2 class="modal-title" ${ids?.title && html`id="${ids.title}"`}>${title}</h2>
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
  modal.id = ids?.box ?? ''
  return { box, closed }
}

export const closeBoxes = () => modal && closeModal(modal)

/** Disables a button, and shows `says` on it while its work runs. Afterwards the caller must enable the button and put its text back. */
export function showBusy(button: HTMLButtonElement, says: string) {
  if (document.activeElement === button) leaveBox(button)
  button.disabled = true
  button.textContent = says
}

/**
 * Returns the function to call after each save from this box. Pass "" after a success: the box closes, and true comes back. Pass the reason after a refusal:
 * `say` must show the reason, and false comes back. `givenUp` is called when the user gives up a refused save: the page may then be out of date.
 */
export function savesFrom({ box, closed }: ReturnType<typeof openBox>, say: (why: string) => void, givenUp: () => unknown) {
  let isRefused = false
  void closed.then(() => isRefused && givenUp())
  return (why: string) => {
    isRefused = why !== ''
    if (!box.isConnected && why) {
      ui.toast(why, 'error')
      givenUp()
    } else if (why) say(why)
    else if (box.isConnected) {
      ignoreSecondPress() // a second Enter would press what has the cursor below the box
      closeModal(box.parentElement!)
    }
    return !why
  }
}

/** Shows a text in a message line, in place of the last text. `isGood`: true when the text is no error. */
export function tell(line: HTMLElement, text: string, isGood = false) {
  line.textContent = text
  line.classList.toggle('good', isGood)
}
