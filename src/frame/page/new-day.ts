// A page that stands open over night would show yesterday as today, and date the first bill of the morning so: it opens afresh.
import { topModal } from '../../toolkit/page/modals.ts'
import { isUnsaved } from '../../toolkit/page/unsaved.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { screenAt } from '../../toolkit/rules/screens.ts'

const LEFT_ALONE_MS = 10 * 60_000
const LOOK_MS = 60_000

/** Something is being entered, or waits for an answer. */
export const isInUse = () => isUnsaved() || topModal() !== undefined || document.querySelector('.swal2-container, .offcanvas.show, .tf-dialog') !== null

export function installNewDay() {
  if (screenAt(document.body.dataset.screen!)?.kind !== 'entry') return // a report says of which days it is
  const opened = today(new Date())
  let touched = Date.now()
  const look = () => {
    const now = new Date()
    if (today(now) !== opened && now.getTime() - touched > LEFT_ALONE_MS && !isInUse()) location.reload()
  }
  const touch = () => {
    look()
    touched = Date.now()
  }
  for (const event of ['focus', 'pointermove', 'pointerdown', 'keydown']) addEventListener(event, touch, { capture: true, passive: true })
  setInterval(look, LOOK_MS)
}
