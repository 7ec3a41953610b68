// Keeps a tapped box in sight on touch screens, where the system's keyboard covers the lower part of the window: the counter moves up, and a pop-up gets room
// below its boxes.
import { the } from '../../toolkit/page/dom.ts'
import { mode } from './mode.ts'

/** The keyboard opens for a box that was tapped within so many milliseconds. */
const TAP_MS = 900
/** The time that the keyboard takes to open. */
const RISE_MS = 250
/** The page waits so long before it moves down, for the next box may need the keyboard, too. */
const LEAVE_MS = 120
const GAP = 12
/** The keyboard's part of the window, if the system doesn't report its size. */
const USUAL_SHARE = 0.42

interface VirtualKeyboard extends EventTarget {
  overlaysContent: boolean
  boundingRect: DOMRect
}

const typed = 'textarea, input:not([type=button], [type=checkbox], [type=radio], [type=color], [type=range], [type=file], [type=submit], [type=date])'

/** Returns the nearest element around the box that can be scrolled up and down. */
function scrollerOf(box: Element) {
  let around = box.parentElement
  while (around && !(around.scrollHeight > around.clientHeight && /auto|scroll/.test(getComputedStyle(around).overflowY))) around = around.parentElement
  return around
}

/** From now on, moves the page or the pop-up whenever the system's keyboard would cover a tapped box. */
export function installLift() {
  const { virtualKeyboard } = navigator as Navigator & { virtualKeyboard?: VirtualKeyboard }
  /** The pop-ups that have got more room, with their padding of before. */
  const roomy = new Map<HTMLElement, string>()
  let lift = 0
  let tappedAt = Number.NEGATIVE_INFINITY
  let reported = 0
  let pending: ReturnType<typeof setTimeout> | undefined

  function box() {
    const element = document.activeElement as HTMLInputElement | null
    return mode.isOn && element?.matches(typed) && !element.readOnly && !element.disabled && element.inputMode !== 'none' ? element : undefined
  }
  function raise(by: number) {
    lift = Math.max(0, Math.round(by))
    the('#page').style.translate = lift > 0 ? `0 ${-lift}px` : ''
  }
  function drop() {
    raise(0)
    for (const [popup, before] of roomy) popup.style.paddingBottom = before
    roomy.clear()
  }
  function apply() {
    const target = box()
    if (!target) return drop()
    const height = reported || Math.round(innerHeight * USUAL_SHARE)
    const seen = innerHeight - height - GAP
    const popup = target.closest<HTMLElement>('.modal, .swal2-container')
    const { bottom } = target.getBoundingClientRect()
    if (!popup && target.closest('#page') && !target.closest('#posFloor')) {
      for (const [other, before] of roomy) other.style.paddingBottom = before
      roomy.clear()
      return raise(bottom + lift - seen)
    }
    raise(0)
    if (popup) {
      if (!roomy.has(popup)) roomy.set(popup, popup.style.paddingBottom)
      popup.style.paddingBottom = `${height}px`
    }
    const scroller = popup ?? scrollerOf(target)
    if (!scroller) return
    // The buttons of a high pop-up stay in sight above the keyboard: the box must be above them.
    const buttons = popup?.querySelector<HTMLElement>('.modal-footer, .form-foot')?.offsetHeight ?? 0
    const covered = target.getBoundingClientRect().bottom + buttons - seen
    if (covered > 0) scroller.scrollTop += Math.ceil(covered)
  }
  const soon = (work: () => void, after: number) => {
    clearTimeout(pending)
    pending = setTimeout(work, after)
  }

  function tapped({ pointerType }: PointerEvent) {
    if (pointerType === 'mouse') return
    tappedAt = performance.now()
    // Else the browser moves the page, too, and doesn't report the keyboard's size.
    if (virtualKeyboard) virtualKeyboard.overlaysContent = mode.isOn
  }
  addEventListener('pointerdown', tapped, true)
  document.addEventListener('focusin', () => {
    clearTimeout(pending)
    if (box() && performance.now() - tappedAt < TAP_MS) soon(apply, RISE_MS)
    else if (lift > 0 || roomy.size > 0) drop()
  })
  document.addEventListener('focusout', () => (lift > 0 || roomy.size > 0) && soon(() => box() || drop(), LEAVE_MS))
  addEventListener('resize', () => (lift > 0 || roomy.size > 0) && apply())
  virtualKeyboard?.addEventListener('geometrychange', () => {
    const before = reported
    reported = Math.round(virtualKeyboard.boundingRect.height)
    if (reported > 0) apply()
    else if (before > 0) drop()
  })
}
