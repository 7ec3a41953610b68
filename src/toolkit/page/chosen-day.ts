// Waits for a date to be typed to its end before it counts.
import { latest } from './latest.ts'
import { typingEnded } from './ui.ts'

/**
 * Calls `changed` when the user has chosen a date in `box`. While he types one, almost each key makes another valid date: `changed` then waits until he pauses
 * or leaves the box.
 */
export function whenDayChosen(box: HTMLInputElement, changed: () => unknown) {
  const isLeft = () => new Promise(done => box.addEventListener('focusout', done, { once: true }))
  const act = latest(
    () => Promise.race([typingEnded(), isLeft()]),
    () => void changed(),
  )
  box.addEventListener('change', () => void act())
}
