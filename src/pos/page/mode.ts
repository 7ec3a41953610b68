// Whether the Sales page shows the counter by touch. It is a second view of the same bill: nothing of that changes with it.
import { foldRail } from '../../frame/page/rail.ts'
import { the } from '../../toolkit/page/dom.ts'
import { hook } from '../../toolkit/page/hook.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { View } from '../../trade/page/bill.ts'
import { tradePage } from '../../trade/page/trade-page.ts'
import { back, catalogue, order, toggle } from './markup.ts'
import { posOnly } from './pos-only.ts'

const REMEMBERED = 'nivra_pos_mode'

export const touchView: View = { party: '#posCustomerBtn', product: '#posSearch', title: 'POS Billing' }

/** These open another document, or a saved bill, which is shown as it was made. */
const documents = ['edit', 'duplicate', 'performaEdit', 'dcEdit']

let isOn = false
/** Why the bill on the page can't be made by touch. */
let whyNot = (): string | undefined => undefined

export const mode = {
  get isOn() {
    return isOn
  },
  /** It is on show now, or no more. */
  changed: hook<boolean>(),
  /** Of the bill that stands on the page. */
  unless: (reason: () => string | undefined) => void (whyNot = reason),

  /** Answers whether it is on. Who asks for it is told why not, and finds it again at the next bill. */
  enter({ remember = true } = {}) {
    const reason = whyNot()
    if (reason && remember) void ui.alert('POS Billing', reason, 'info')
    if (isOn || reason) return isOn
    if (remember) localStorage.setItem(REMEMBERED, '1')
    wear(true)
    return true
  },
  leave({ remember = true } = {}) {
    if (!isOn) return
    if (remember) localStorage.removeItem(REMEMBERED)
    wear(false)
  },
  toggle: () => (isOn ? mode.leave() : void mode.enter()),
}

function wear(on: boolean) {
  isOn = on
  dress()
  void mode.changed.run(on)
}

function dress() {
  document.body.classList.toggle('pos-on', isOn)
  the('#page').classList.toggle('pos', isOn)
  foldRail(isOn || undefined)
  the('#posBackBtn').hidden = !isOn
  const button = the('#posModeToggleBtn')
  button.innerHTML = isOn ? '<i class="bi bi-grid-3x3-gap"></i>' : '<i class="bi bi-receipt"></i>'
  button.title = isOn ? 'POS Billing — click for Standard Billing (ALT+L)' : 'Standard Billing — click for POS Billing (ALT+L)'
  if (isOn) scrollTo(0, 0)
}

tradePage.lies(address => {
  the('#page').insertAdjacentHTML('beforeend', catalogue.text + order.text)
  the('.page-head h1').insertAdjacentHTML('afterend', back.text)
  the('.head-boxes').insertAdjacentHTML('beforeend', toggle.text)
  const isFresh = !documents.some(field => address.has(field))
  if (isFresh) isOn = localStorage.getItem(REMEMBERED) === '1' || posOnly.on()
  dress()
  if (isOn) the('.page-head h1').textContent = touchView.title!
  return isOn ? touchView : undefined
})
