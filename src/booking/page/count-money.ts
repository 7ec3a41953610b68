// Shows an amount that runs from its old value to the new one.
import { compareMoney, trimmedRupees } from '../../toolkit/rules/inr.ts'

const LASTS_MS = 420
/** For each element the amount that it shows now, and the number of the run that leads to the next one. */
const shown = new WeakMap<HTMLElement, { amount: number; run: number }>()

/** Shows the amount `to` in the element, counting up or down from the amount that it shows. */
export function countMoney(element: HTMLElement, to: number) {
  const { amount: from, run: last } = shown.get(element) ?? { amount: 0, run: 0 }
  const run = last + 1
  const say = (amount: number) => {
    shown.set(element, { amount, run })
    element.textContent = trimmedRupees(amount)
  }
  const isThere = compareMoney(to, from) === 0
  say(isThere ? to : from)
  if (isThere) return
  const began = performance.now()
  const frame = (now: number) => {
    if (shown.get(element)!.run !== run) return // a newer amount counts now
    const part = Math.min(Math.max(now - began, 0) / LASTS_MS, 1)
    say(from + (to - from) * (1 - (1 - part) ** 3))
    if (part < 1) requestAnimationFrame(frame)
  }
  requestAnimationFrame(frame)
}
