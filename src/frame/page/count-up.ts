// Animates figures: they count up to their new value from the one shown before.

const LASTS_MS = 900
/** The classes of a figure that hasn't arrived yet. Add-ons look for the last two. */
export const loadingLook = ['skeleton', 'skel-value', 'skel-small']
const shown = new WeakMap<HTMLElement, number>()

/** Shows `value`, rounded, in the element. The number that was shown before counts up to `value`. `text` must return what to show for a number. */
export function countUp(element: HTMLElement, value: unknown, text: (whole: number) => string) {
  const to = Math.round(Number(value) || 0) + 0
  const before = shown.get(element)
  const from = before ?? 0
  shown.set(element, to)
  element.classList.remove(...loadingLook)
  if (before === to) {
    element.textContent = text(to)
    return
  }
  const began = performance.now()
  const frame = (now: number) => {
    if (shown.get(element) !== to) return // a newer value is counting now
    const part = Math.min(Math.max(now - began, 0) / LASTS_MS, 1)
    element.textContent = text(part === 1 ? to : Math.floor(from + part * (to - from)))
    if (part < 1) requestAnimationFrame(frame)
  }
  requestAnimationFrame(frame)
}
