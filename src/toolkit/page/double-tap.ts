// Stops presses that would hit something else than they were meant for, and the second click of a double click where it would undo the first one
// or remove one more line.
//
//   viewChanged()                  // call it when a view takes the place of another one: the second of two quick taps then counts for nothing
//   ignoreSecondClick()            // the same, but only for the second click of a double click
//   ignoreSecondPress(event)       // the same for what acts as soon as the mouse button goes down, such as a list of choices
//   opensUnasked(dock, showDock)   // shows what opens by itself: a press that was on its way still goes to what was there before
import { consume } from './keys.ts'

const TWICE_MS = 500
const SAME_PX = 24

type Place = Record<'x' | 'y', number>
/** True for two presses at the same place, such as those of a double click. */
const isSamePlace = (one: Place, other: Place) => Math.hypot(one.x - other.x, one.y - other.y) < SAME_PX

let turnedAt = Number.NEGATIVE_INFINITY
/** Call it when one view has taken the place of another: if a click led there, a second quick click at the same place is ignored. */
export const viewChanged = () => void (turnedAt = performance.now())

let replacedAt = Number.NEGATIVE_INFINITY
/**
 * Call it when something else may be under the mouse now, such as a pop-up or the next step of a form. If a double click led there, its second click is
 * ignored. Unlike after `viewChanged`, two separate clicks count.
 */
export const ignoreSecondClick = () => void (replacedAt = performance.now())

/** Call it when a `first` press has put something else under the mouse before the click has ended. If it is a double click, its second press hits nothing. */
export function ignoreSecondPress(first: MouseEvent) {
  const only = { capture: true, once: true }
  const ignore = (event: MouseEvent) => {
    if (event.detail < 2 || !isSamePlace(event, first)) return
    consume(event)
    if (event.type === 'mousedown') addEventListener('click', ignore, only)
  }
  addEventListener('mousedown', ignore, only)
}

let hand = { x: 0, y: 0 }
document.addEventListener('pointermove', ({ clientX: x, clientY: y }) => void (hand = { x, y }), { capture: true, passive: true })
/** The element that opened last, where the mouse was then, and the button that it was on. */
let newcomer: { what: Element; at: number; x: number; y: number; button?: HTMLElement | null } | undefined
/**
 * Runs `show`, which opens the element `what` although the user hasn't asked for it. A click that was meant for a button at that place still presses the
 * button, and nothing in `what`.
 */
export function opensUnasked(what: Element, show: () => void) {
  const button = document.elementFromPoint(hand.x, hand.y)?.closest<HTMLElement>('button, [role=button]')
  show()
  newcomer = { what, at: performance.now(), ...hand, button }
}

/** Sends a press that hits a newly opened element to the button that it was meant for, or nowhere. */
function redirect(event: MouseEvent) {
  if (!newcomer || event.timeStamp - newcomer.at > TWICE_MS) return
  const { what, button } = newcomer
  const isThere = isSamePlace(event, newcomer)
  newcomer = undefined
  const target = event.target as Node
  if (!what.contains(target)) return
  consume(event)
  if (isThere) button?.click()
}

/** What was under the finger when it touched the screen; undefined after a press of the mouse. */
let touched: Element | undefined
document.addEventListener('pointerdown', ({ target, pointerType }) => void (touched = pointerType === 'touch' ? (target as Element) : undefined), {
  capture: true,
  passive: true,
})
/** True for a tap on a button that the user didn't see: some, such as × beside a line, show only once the mouse or a finger is in their row. */
function isUnseen({ target }: MouseEvent) {
  const button = (target as Element).closest('button')
  return touched?.isConnected === true && button !== null && !button.contains(touched)
}

let last = { x: 0, y: 0, at: Number.NEGATIVE_INFINITY }
/** True for the second of two quick taps when the first one has put something else there. */
const isStray = (event: MouseEvent) =>
  event.timeStamp - last.at < TWICE_MS && isSamePlace(event, last) && (event.detail > 1 ? Math.max(turnedAt, replacedAt) : turnedAt) > last.at

/** What a switch, a tick, a chip or a fold shows: whether it is on. */
function stateOf(target: Element) {
  const control = target.closest('label')?.control ?? target.closest<HTMLElement>('input, summary, [aria-pressed], [aria-expanded]')
  if (!control) return ''
  const { checked, value } = control as HTMLInputElement
  return String([checked, value, control.ariaPressed, control.ariaExpanded, control.matches('summary') && control.parentElement!.hasAttribute('open')])
}
/** Buttons that remove a line: the next line moves under the mouse. */
const removers = '.remove, button:is([title^=Remove], [aria-label^=Remove], [title^=Delete])'
/** The state of the control under the mouse before the first click there. */
let stateBefore = ''
/** True when the last click had no effect, because the user didn't see the button. */
let wasUnseen = false
/** True from the second press of a double click on, if it would undo the first one, or remove one more line. */
let isTooMuch = false
document.addEventListener(
  'mousedown',
  event => {
    const state = stateOf(event.target as Element)
    isTooMuch = event.detail > 1 && !wasUnseen && (state !== stateBefore || (event.target as Element).closest(removers) !== null)
    if (event.detail < 2) stateBefore = state
    // The cursor stays where the new view, or the first click, has put it.
    if (isStray(event) || (isTooMuch && !(event.target instanceof HTMLInputElement))) event.preventDefault()
  },
  true,
)
document.addEventListener(
  'click',
  event => {
    const { clientX: x, clientY: y, timeStamp: at, detail } = event
    if (detail === 0) return // a key, or a script
    const isSecond = isStray(event)
    last = { x, y, at }
    wasUnseen = isUnseen(event)
    if (isSecond || (isTooMuch && detail > 1) || wasUnseen) consume(event)
    else redirect(event)
  },
  true,
)
