// Shows an amount that runs from its old value to the new one.
import { compareMoney, trimmedRupees } from '../../toolkit/rules/inr.ts'

const LASTS_MS = 420
const shown = new WeakMap<HTMLElement, number>()

/** Shows the amount `to` in the element, counting up or down from the amount that it showed before. */
export function countMoney(element: HTMLElement, to: number) {
  const from = shown.get(element) ?? 0
  shown.set(element, to)
  if (compareMoney(to, from) === 0) return void (element.textContent = trimmedRupees(to))
  const began = performance.now()
  const frame = (now: number) => {
    if (shown.get(element) !== to) return // a newer amount counts now
    const part = Math.min(Math.max(now - began, 0) / LASTS_MS, 1)
    element.textContent = trimmedRupees(from + (to - from) * (1 - (1 - part) ** 3))
    if (part < 1) requestAnimationFrame(frame)
  }
  requestAnimationFrame(frame)
}
