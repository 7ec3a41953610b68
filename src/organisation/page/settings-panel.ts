// The panel in which Settings slide in over the open screen, which stays as it was.
import Offcanvas from 'bootstrap/js/dist/offcanvas'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys, toFocus } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { html } from '../../toolkit/rules/html.ts'

function build() {
  const element = document.createElement('aside')
  element.className = 'offcanvas offcanvas-end settings-panel'
  element.tabIndex = -1
  element.innerHTML = html`<iframe title="Settings" src="/settings"></iframe>
<button type="button" title="Close"><i class="bi bi-x-lg"></i></button>`.text
  document.body.append(element)
  const panel = new Offcanvas(element)
  const frame = the<HTMLIFrameElement>('iframe', element)
  the('button', element).addEventListener('click', () => panel.hide())
  let before: Element | null = null
  element.addEventListener('show.bs.offcanvas', () => {
    before = document.activeElement
    element.classList.toggle('over-popup', topModal() !== undefined)
  })
  element.addEventListener('shown.bs.offcanvas', () => frame.contentWindow!.focus())
  element.addEventListener('hidden.bs.offcanvas', () => {
    frame.blur() // or the keys would still go to Settings, where the screen had no cursor before
    if (before instanceof HTMLElement) focusQuietly(before)
  })
  frame.addEventListener('load', () => {
    element.classList.add('loaded')
    frame.contentWindow!.focus()
  })
  // All keys go to the panel, so that the screen underneath doesn't save or close.
  const isOpen = () => element.classList.contains('show')
  addKeys([{ key: '*', layer: 'popup', when: isOpen, act: ({ key }: KeyboardEvent) => (key === 'Escape' ? panel.hide() : toFocus), keeps: /./ }])
  return panel
}

let panel: Offcanvas | undefined

/** Opens Settings in a panel over the screen. What was entered there before is still there. */
export function openSettings() {
  panel ??= build()
  panel.show()
}
export const closeSettings = () => panel?.hide()
