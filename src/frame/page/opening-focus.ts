// The cursor stands in a screen's first box when it opens, unless the screen has put it somewhere itself.
import { focusQuietly, rendered } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { watch } from '../../toolkit/page/watch.ts'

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

export function installOpeningFocus() {
  let done = false
  const settle = () => {
    done = true
  }
  const focus = () => {
    if (done) return
    if (busyElsewhere()) return settle()
    const box = firstBox()
    if (!box) return // the screen's boxes are still to come
    settle()
    focusQuietly(box)
  }
  const opened = () => watch(boxes, focus)
  document.readyState === 'complete' ? opened() : window.addEventListener('load', opened)
  for (const touched of ['keydown', 'pointerdown']) window.addEventListener(touched, settle, { once: true, capture: true })
}
