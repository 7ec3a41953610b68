// Shows a button to HR on Home to users who see no tiles there, as most employees.
import { mayOpen } from '../../frame/page/menu.ts'
import { the } from '../../toolkit/page/dom.ts'
import { whenKeysChange } from '../../toolkit/page/keys.ts'
import { watchAttribute } from '../../toolkit/page/watch.ts'
import { html } from '../../toolkit/rules/html.ts'

const ID = 'openHr'
function look() {
  const isKnown = document.querySelector<HTMLElement>('#noTiles')?.hidden
  const wanted = isKnown && mayOpen('hr') && !document.querySelector('.tile:not([hidden])')
  const shown = document.getElementById(ID)
  if (!wanted) return shown?.remove()
  if (shown) return
  the('.tiles').insertAdjacentHTML(
    'beforebegin',
    html`<p id="${ID}"><a class="btn btn-primary me-2" href="/hr">Open HR</a><span class="muted">Your payslips, letters and more</span></p>`.text,
  )
  the(`#${ID} a`).focus()
}
watchAttribute('hidden', look)
whenKeysChange(look) // the menu's rights have arrived
