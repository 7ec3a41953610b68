import type { Markup } from '../rules/html.ts'
import { atEnd } from './lifetime.ts'

/** The element that a screen's own markup is known to hold. */
export function the<E extends HTMLElement = HTMLElement>(selector: string, within: ParentNode = document): E {
  const found = within.querySelector<E>(selector)
  if (!found) throw new Error(`There is no ${selector} on this page`)
  return found
}

/** Puts a screen's markup on the page. */
export function show(markup: Markup) {
  the('#page').innerHTML = markup.text
}

/** Puts a pop-up or a dock beside the screen's own markup; it goes with what it was made for. */
export function addElement(markup: Markup) {
  document.body.insertAdjacentHTML('beforeend', markup.text)
  const element = document.body.lastElementChild as HTMLElement
  atEnd(() => element.remove())
  return element
}

/** The user's own change, by hand or from a list; not one that the page has made. */
export const isByUser = (event: Event) => event.isTrusted || '__userPick' in event

/** Writes into a box as a user does: the screen's own handlers run. */
export function write(box: HTMLInputElement | HTMLSelectElement, value: string, marks: object = {}) {
  box.value = value
  for (const type of ['input', 'change']) box.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), marks))
}
