// The switch "POS Only" in the title bar, for a PC that is only a counter: Nivra opens with the Sales page then, without Home and menus.
import { the } from '../../toolkit/page/dom.ts'
import { keepText } from '../../toolkit/page/known.ts'
import { latestNotice } from '../../toolkit/page/notices.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import './pos-only.css'

const KEY = 'nivra_pos_only_mode'
/** `on` is false while a console has a client's company open. */
export const posOnly = { on: () => localStorage.getItem(KEY) === '1' && !latestNotice('client') }
publish({ PosOnly: posOnly })

const home = document.body.dataset.screen === 'home'

function show(button: HTMLButtonElement) {
  const on = posOnly.on()
  button.ariaPressed = String(on)
  button.title = on
    ? 'POS Only is ON on this PC — the app opens straight into POS billing. Click to turn OFF.'
    : 'POS Only (this PC): open the app straight into POS billing, without Home and menus'
  document.documentElement.classList.toggle('nivra-pos-only', on && !home)
}

function flip(button: HTMLButtonElement) {
  if (posOnly.on()) localStorage.removeItem(KEY)
  else keepText(KEY, '1')
  show(button)
  if (home && posOnly.on()) {
    button.disabled = true // the second press of a double click would turn it off again
    ui.toast('POS Only ON — opening POS billing', 'success', '', 1600)
    setTimeout(() => location.replace('/billing'), 450)
  }
  if (home) return
  button.hidden = true
  ui.toast('POS Only OFF — menus are back', 'success', '', 1600)
}

/**
 * Adds the switch "POS Only" to the title bar. While the switch is on, Nivra opens with the Sales page and has no menus. Home always shows the switch, other
 * pages only while it is on. While a console has a client's company open, no page shows it.
 */
export function offerPosOnly() {
  if (latestNotice('client') || (!home && !posOnly.on())) return
  the('#netStatusBtn').insertAdjacentHTML('beforebegin', html`<button type="button" class="pos-only" id="posOnlyBtn"><i></i>POS Only</button>`.text)
  const button = the<HTMLButtonElement>('#posOnlyBtn')
  button.addEventListener('click', () => flip(button))
  show(button)
}
