// Puts the cursor into a screen's first box when the screen opens, unless the screen has put it somewhere itself. `data-kbd-autofocus` marks another box, or a
// button or link on screens without boxes.
import { focusQuietly, rendered, usable } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { watch, watchAttribute } from '../../toolkit/page/watch.ts'

const boxes =
  'input:not([type=hidden], [type=button], [type=submit], [type=reset], [type=checkbox], [type=radio], [type=file], [type=image]), select, textarea, [contenteditable=true]'

const takesFocus = (box: HTMLElement) =>
  !(box as HTMLInputElement).disabled && !(box as HTMLInputElement).readOnly && rendered(box) && box.checkVisibility({ visibilityProperty: true })

const busyElsewhere = () =>
  'kbdNofocus' in document.body.dataset ||
  (document.activeElement !== null && document.activeElement !== document.body) ||
  document.querySelector('.modal.show, .offcanvas.show') !== null

function firstBox() {
  const page = the('#page')
  const marked = [...page.querySelectorAll<HTMLElement>('[data-kbd-autofocus]')].find(takesFocus)
  return marked ?? [...page.querySelectorAll<HTMLElement>(boxes)].find(takesFocus)
}

/** Makes Tab lead to the screen's first box, not through the frame's buttons, while no element has the cursor: at first, or when keys move through a list. */
function tabIntoPage(isUntouched: () => boolean) {
  const isNowhere = () =>
    document.activeElement === document.body && !topModal() && (isUntouched() || the('#page').querySelector(':is(tr, [role=option]).current') !== null)
  const button = () => [...the('#page').querySelectorAll<HTMLElement>('a[href], button')].find(control => control.tabIndex >= 0 && usable(control))
  const goIn = () => {
    const first = firstBox() ?? button()
    if (!first) return false
    first.focus()
  }
  addKeys([{ key: 'Tab', layer: 'last', when: isNowhere, act: goIn }])
}

/** Puts the cursor into the first box when the screen opens. Does nothing when the user has pressed a key, or the cursor is in a box already. */
export function installOpeningFocus() {
  let isUntouched = true
  tabIntoPage(() => isUntouched)
  let done = false
  const settle = () => {
    done = true
  }
  const touch = () => {
    isUntouched = false
    settle()
  }
  const focus = () => {
    if (done) return
    if (busyElsewhere()) return settle()
    const box = firstBox()
    if (!box) return // the screen hasn't drawn its boxes yet
    settle()
    focusQuietly(box)
  }
  const opened = () => {
    watch(`${boxes}, [data-kbd-autofocus]`, focus)
    watchAttribute('hidden', focus) // some screens draw their boxes first and show them later
  }
  document.readyState === 'complete' ? opened() : window.addEventListener('load', opened)
  for (const touched of ['keydown', 'pointerdown']) window.addEventListener(touched, touch, { once: true, capture: true })
}
