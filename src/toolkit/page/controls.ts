// Finds a control as the user would, and uses it in his place.
import { topModal } from './modals.ts'
import { publish } from './publish.ts'

/** What a key acts on: an action, a control, or the selectors of one. Of several selectors the first counts that finds a usable control. */
export type Target = (() => unknown) | HTMLElement | string | string[]

/** True when the element takes room on the page: it and all around it are displayed, and it isn't fixed to the window. */
export const rendered = (element: HTMLElement) => element === document.body || element.offsetParent !== null

/** True when a pop-up covers the element: what the mouse can't reach, no key reaches either. */
function isCovered(element: HTMLElement) {
  const modal = topModal()
  return modal !== undefined && !modal.contains(element) && element.closest('#page') !== null
}

/** True when the user could press or fill the control now. */
export const usable = (element: HTMLElement) =>
  rendered(element) && !(element as HTMLInputElement).disabled && !isCovered(element) && !element.closest('[inert]')

/** The box that the user sees for a control: a select that is searched by typing is hidden, and its box follows it. */
export const shownFor = <Control extends HTMLElement>(control: Control) => (control.dataset.ssEnhanced ? (control.nextElementSibling as Control) : control)

/** Returns the elements that a selector finds; none for a selector that the browser can't read, as an add-on may have one. */
function elementsAt(place: string) {
  try {
    return [...document.querySelectorAll<HTMLElement>(place)]
  } catch {
    return []
  }
}

/**
 * Returns the first control that the user could use now; undefined when there is none. `places`: selectors, tried in this order. For a select that is searched
 * by typing, returns its search box.
 */
export function firstUsable(places: string | string[]) {
  for (const place of [places].flat()) {
    const control = elementsAt(place).map(shownFor).find(usable)
    if (control) return control
  }
}

let quiet = false
/** True while `focusQuietly` moves the cursor into a box: lists that open when a user comes there stay closed. */
export const comesQuietly = () => quiet

/** Moves the cursor into a control without opening its list of suggestions. */
export function focusQuietly(control: HTMLElement) {
  quiet = true
  publish({ __kbnavProgrammaticFocus: true })
  control.focus({ preventScroll: true })
  quiet = false
  setTimeout(() => publish({ __kbnavProgrammaticFocus: false }), 200)
}

/**
 * Makes the box with the cursor report its change now. The cursor stays there. Call this when a key saves: otherwise the page hears of the typed text only when
 * the user leaves the box.
 */
export function takeTyped() {
  const box = document.activeElement
  if (!(box instanceof HTMLInputElement)) return
  box.blur()
  focusQuietly(box)
}

/** Disables a button or a switch until the `answer` is there, and returns the answer. The cursor, which a disabled button loses, is then back. */
export function disabledUntil<Answer>(button: HTMLButtonElement | HTMLInputElement, answer: Promise<Answer>) {
  const cursor = document.activeElement === button && placeToReturn()
  button.disabled = true
  return answer.finally(() => {
    button.disabled = false
    if (cursor instanceof HTMLElement && document.activeElement === document.body) focusQuietly(cursor)
  })
}

/** Takes the cursor out of a box. In a pop-up, the pop-up itself gets the focus, so that Esc still closes it. */
export function leaveBox(box: Element | null) {
  const modal = box?.closest<HTMLElement>('.modal')
  modal ? modal.focus({ preventScroll: true }) : (box as HTMLElement | null)?.blur()
}

const pressed = ['button', 'submit', 'reset', 'checkbox', 'radio', 'file', 'image', 'color', 'range']
/** True for a box that is typed into or chosen from; false for buttons and ticks. */
export const typedInto = (element: HTMLElement) =>
  element instanceof HTMLInputElement ? !pressed.includes(element.type) : element instanceof HTMLTextAreaElement || element instanceof HTMLSelectElement

/** The button that a key has pressed, and where the cursor was before. */
let pressedLast: { button: HTMLElement; from: Element | null } | undefined
const forgetPressed = () => void (pressedLast = undefined)

/** Returns where the cursor belongs after a pop-up or message that opens now: where it is, or where it was before a key pressed the button that has it. */
export function placeToReturn() {
  const here = document.activeElement
  const from = pressedLast && [pressedLast.button, document.body].includes(here as HTMLElement) ? pressedLast.from : here
  return from === document.body || (from instanceof HTMLElement && usable(from)) ? from : here
}

/** Uses a control as a user does: goes into a box, opens the calendar of a date, presses anything else. */
export function useControl(control: HTMLElement) {
  if (!typedInto(control)) {
    const from = document.activeElement
    control.focus({ preventScroll: true })
    if (from !== control) pressedLast = { button: control, from }
    // Until the user goes elsewhere. A button that is disabled while it works loses the cursor to the page, but he hasn't left it.
    for (const goes of ['focusin', 'mousedown']) document.addEventListener(goes, forgetPressed, { once: true })
    control.click()
    return
  }
  control.focus()
  if (control instanceof HTMLSelectElement) return
  if (control instanceof HTMLInputElement && control.type === 'date') control.showPicker()
  else (control as HTMLInputElement | HTMLTextAreaElement).select()
}

/** Returns the first control that these selectors find and the user could use now; undefined without one. An element or an action is returned as it is. */
export const targetNow = (target: Target) => (typeof target === 'string' || Array.isArray(target) ? firstUsable(target) : target)
