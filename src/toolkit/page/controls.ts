// Finding a control as the user would, and using it for them.
import { topModal } from './modals.ts'
import { publish } from './publish.ts'

/** What a key acts on: an action, a control, or where to look for one; of several places the first that has a control to use. */
export type Target = (() => unknown) | HTMLElement | string | string[]

/** Laid out on the page: it and all around it are displayed, and it isn't fixed to the window. */
export const rendered = (element: HTMLElement) => element === document.body || element.offsetParent !== null

/** What the mouse can't reach behind a modal, no key reaches either. */
function isCovered(element: HTMLElement) {
  const modal = topModal()
  return modal !== undefined && !modal.contains(element) && element.closest('#page') !== null
}

export const usable = (element: HTMLElement) =>
  rendered(element) && !(element as HTMLInputElement).disabled && !isCovered(element) && !element.closest('[inert]')

/** A select that is searched by typing is hidden; its box stands after it. */
const shownFor = (control: HTMLElement) => (control.dataset.ssEnhanced ? (control.nextElementSibling as HTMLElement) : control)

export function firstUsable(places: string | string[]) {
  for (const place of [places].flat()) {
    const control = [...document.querySelectorAll<HTMLElement>(place)].map(shownFor).find(usable)
    if (control) return control
  }
}

let quiet = false
/** The cursor is being put somewhere for the user. */
export const comesQuietly = () => quiet

/** Puts the cursor somewhere for the user. Lists that open when it comes stay closed. */
export function focusQuietly(control: HTMLElement) {
  quiet = true
  publish({ __kbnavProgrammaticFocus: true })
  control.focus({ preventScroll: true })
  quiet = false
  setTimeout(() => publish({ __kbnavProgrammaticFocus: false }), 200)
}

/** What is being typed takes effect now. Of a box that keeps the cursor, as it does when a key saves, the browser would tell only later. */
export function takeTyped() {
  const box = document.activeElement
  if (!(box instanceof HTMLInputElement)) return
  box.blur()
  focusQuietly(box)
}

/** Takes the cursor out of a box. In a pop-up it stays there, for Esc closes one only from inside it. */
export function leaveBox(box: Element | null) {
  const modal = box?.closest<HTMLElement>('.modal')
  modal ? modal.focus({ preventScroll: true }) : (box as HTMLElement | null)?.blur()
}

const pressed = ['button', 'submit', 'reset', 'checkbox', 'radio', 'file', 'image', 'color', 'range']
const typedInto = (element: HTMLElement) =>
  element instanceof HTMLInputElement ? !pressed.includes(element.type) : element instanceof HTMLTextAreaElement || element instanceof HTMLSelectElement

/** A box takes the cursor, a date opens its calendar, anything else is pressed. */
export function use(control: HTMLElement) {
  if (!typedInto(control)) {
    control.focus({ preventScroll: true })
    control.click()
    return
  }
  control.focus()
  if (control instanceof HTMLSelectElement) return
  if (control instanceof HTMLInputElement && control.type === 'date') control.showPicker()
  else (control as HTMLInputElement | HTMLTextAreaElement).select()
}

/** What a target comes to now; nothing when the screen lacks it. */
export const found = (target: Target) => (typeof target === 'string' || Array.isArray(target) ? firstUsable(target) : target)
