// Reloads a page with boxes for entries after midnight, once nobody has used it for ten minutes. Dates follow the day without that.
import { whenAnotherDay } from '../../toolkit/page/another-day.ts'
import { isInUse } from '../../toolkit/page/in-use.ts'
import { screenAt } from '../../toolkit/rules/screens.ts'

const LEFT_ALONE_MS = 10 * 60_000
const LOOK_MS = 60_000

/**
 * Reloads the page after midnight, when nobody has used it for ten minutes and nothing is unsaved. Pages without boxes for entries, such as reports, aren't
 * reloaded.
 */
export function installNewDay() {
  if (screenAt(document.body.dataset.screen!)?.kind !== 'entry') return // a report says which days it covers
  let isOver = false
  whenAnotherDay(({ day }, before) => {
    if (before && before.day !== day) isOver = true
  })
  let touched = Date.now()
  const look = () => {
    if (isOver && Date.now() - touched > LEFT_ALONE_MS && !isInUse()) location.reload()
  }
  const touch = () => void (touched = Date.now()) // the first key of the morning is meant for the page that is open
  for (const event of ['focus', 'pointermove', 'pointerdown', 'keydown']) addEventListener(event, touch, { capture: true, passive: true })
  setInterval(look, LOOK_MS)
}
