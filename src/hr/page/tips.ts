// Shows the tip of whatever is under the mouse at once, beside the mouse. The browser's own tooltip comes late, and has no bold names.
import { addElement } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'

/** The element whose `title` is shown. Until the mouse leaves it the title is empty, or the browser would show it as well. */
let taken: { from: HTMLElement; title: string } | undefined
function giveBack() {
  if (taken) taken.from.title ||= taken.title
  taken = undefined
}

/** Shows `title` as a tip on this page. Elements with markup in their tip have it in `data-tip` instead. */
export function installTips() {
  const tip = addElement(html`<div class="tip" hidden></div>`)
  const hide = () => void (tip.hidden = true)
  document.addEventListener('mousemove', ({ target, clientX, clientY }) => {
    const at = (target as Element).closest<HTMLElement>('[title], [data-tip]')
    if (at !== taken?.from || at?.title) giveBack()
    if (at?.title) {
      taken = { from: at, title: at.title }
      at.title = ''
    }
    tip.textContent = taken?.title ?? ''
    if (at?.dataset.tip) tip.innerHTML = at.dataset.tip
    tip.hidden = !tip.textContent
    tip.style.left = `${Math.min(innerWidth - tip.offsetWidth - 8, clientX + 12)}px`
    tip.style.top = `${Math.max(clientY - 38, 4)}px`
  })
  for (const begins of ['mousedown', 'keydown']) document.addEventListener(begins, hide, true) // a tip covers what is beside the mouse
  document.documentElement.addEventListener('mouseleave', hide)
}
