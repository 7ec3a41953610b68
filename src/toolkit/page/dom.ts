// Finds, adds and fills elements of the page.
import type { Markup } from '../rules/html.ts'
import { atEnd } from './lifetime.ts'

/** Returns the first element that matches a selector; throws when there is none. For elements that the screen's own markup surely has. */
export function the<E extends HTMLElement = HTMLElement>(selector: string, within: ParentNode = document): E {
  const found = within.querySelector<E>(selector)
  if (!found) throw new Error(`There is no ${selector} on this page`)
  return found
}

/** Shows a screen's markup on the page, in place of the former one. Title bar and menu stay. */
export function show(markup: Markup) {
  the('#page').innerHTML = markup.text
}

/**
 * Adds a pop-up or a dock at the end of the page, and returns its element. The element is removed when the lifetime ends in which it was added (`lifetime.ts`).
 */
export function addElement(markup: Markup) {
  document.body.insertAdjacentHTML('beforeend', markup.text)
  const element = document.body.lastElementChild as HTMLElement
  atEnd(() => element.remove())
  return element
}

/** True for a change that the user has made, by typing or from a list, and false for one that the page has made. */
export const isByUser = (event: Event) => event.isTrusted || '__userPick' in event

/**
 * Sets a box's value as if the user had typed it: the screen's own handlers run. `marks` are properties for the events; `{ __userPick: true }` makes the change
 * count as the user's.
 */
export function enterValue(box: HTMLInputElement | HTMLSelectElement, value: string, marks: object = {}) {
  box.value = value
  for (const type of ['input', 'change']) box.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), marks))
}
