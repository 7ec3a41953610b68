// Dates follow the day by themselves; whatever else a page has read for yesterday is read anew once it has been left alone.
import { whenAnotherDay } from '../../toolkit/page/another-day.ts'
import { isInUse } from '../../toolkit/page/in-use.ts'
import { screenAt } from '../../toolkit/rules/screens.ts'

const LEFT_ALONE_MS = 10 * 60_000
const LOOK_MS = 60_000

export function installNewDay() {
  if (screenAt(document.body.dataset.screen!)?.kind !== 'entry') return // a report says of which days it is
  let isOver = false
  whenAnotherDay(({ day }, before) => {
    if (before && before.day !== day) isOver = true
  })
  let touched = Date.now()
  const look = () => {
    if (isOver && Date.now() - touched > LEFT_ALONE_MS && !isInUse()) location.reload()
  }
  const touch = () => void (touched = Date.now()) // the first key of the morning is meant for the page that stands there
  for (const event of ['focus', 'pointermove', 'pointerdown', 'keydown']) addEventListener(event, touch, { capture: true, passive: true })
  setInterval(look, LOOK_MS)
}
