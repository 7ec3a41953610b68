// Switches the Sales page between billing without touch and the counter by touch: two views of the same bill.
import { foldRail } from '../../frame/page/rail.ts'
import { the } from '../../toolkit/page/dom.ts'
import { keepText } from '../../toolkit/page/known.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { View } from '../../trade/page/bill.ts'
import { namesDocument } from '../../trade/page/open-saved.ts'
import { tradePage } from '../../trade/page/trade-page.ts'
import type { Counter } from './counter.ts'
import { dining } from './dining.ts'
import { floor } from './floor.ts'
import { back, catalogue, order, toggle } from './markup.ts'
import { posOnly } from './pos-only.ts'
import { askMarks } from './tiles.ts'

const REMEMBERED = 'nivra_pos_mode'

/** Where the cursor goes in this view. While the tables are shown, it goes there. */
export const touchView: View = {
  get party() {
    return floor.isOpen ? '#floorSearch' : '#posCustomerBtn'
  },
  get product() {
    return floor.isOpen ? '#posFloor .areas' : '#posSearch' // a name that is typed fast on the floor must not count as a scanned code
  },
  title: 'POS Billing',
}

/** How many bills this page has shown. */
let bills = 0
/**
 * True when the bill begins with the choice of a table: always where the page's address has no fields. Where it names only the page to go back to, the first bill
 * begins with the dishes, and later ones with a table.
 */
export const beginsAtTables = () => [...new URLSearchParams(location.search).keys()].every(field => field === 'from' && bills > 1)

let isOn = false
/** The bill on the page. `whyNot`: why it can't be made by touch. `show` runs when the view changes. */
interface Shown {
  whyNot(): string | undefined
  show(on: boolean): void
  counter(): Counter
}
let shown: Shown | undefined

export const mode = {
  get isOn() {
    return isOn
  },
  /** The counter of the bill on the page, for billing by voice. */
  counter: () => shown!.counter(),

  /** Connects the view to the next bill. */
  follow(bill: Shown) {
    shown = bill
    if (isOn && bill.whyNot()) mode.leave({ remember: false })
    else if (isOn) bill.show(true)
  },

  /** Shows the counter by touch; true when it is shown. `remember`: the user has asked for it, reads why it can't be, and gets it again with the next bill. */
  enter({ remember = true } = {}) {
    const reason = shown?.whyNot()
    if (reason && remember) void ui.alert('POS Billing', reason, 'info')
    if (isOn || reason) return isOn
    if (remember) keepText(REMEMBERED, '1')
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
  scrollTo(0, 0)
  shown?.show(on)
}

/** Adds the counter's HTML to the page, unless it is there already. */
export function buildCounter() {
  if (!document.querySelector('.catalogue')) the('#page').insertAdjacentHTML('beforeend', catalogue.text + order.text)
}

function dress() {
  if (isOn) buildCounter()
  document.body.classList.toggle('pos-on', isOn)
  the('#page').classList.toggle('pos', isOn)
  foldRail(isOn || undefined)
  the('#posBackBtn').hidden = !isOn
  const button = the('#posModeToggleBtn')
  button.innerHTML = isOn ? '<i class="bi bi-grid-3x3-gap"></i>' : '<i class="bi bi-receipt"></i>'
  button.title = isOn ? 'POS Billing — click for Standard Billing (ALT+L)' : 'Standard Billing — click for POS Billing (ALT+L)'
}

tradePage.lies(address => {
  bills++
  the('.page-head h1').insertAdjacentHTML('afterend', back.text)
  the('.head-boxes').insertAdjacentHTML('beforeend', toggle.text)
  const isFresh = !namesDocument(address) // a saved bill opens in the view in which it was made
  if (isFresh) isOn = localStorage.getItem(REMEMBERED) === '1' || posOnly.on()
  dress()
  if (!isOn) return
  void dining.first()
  floor.attach()
  if (beginsAtTables()) floor.expect()
  the('.page-head h1').textContent = touchView.title!
  void askMarks()
  return touchView
})
