// Finds, adds and fills elements of the page.
import type { Markup } from '../rules/html.ts'
import { atEnd } from './lifetime.ts'

/** Returns the first element that matches a selector; throws when there is none. */
export function the<E extends HTMLElement = HTMLElement>(selector: string, within: ParentNode = document): E {
  const found = within.querySelector<E>(selector)
  if (!found) throw new Error(`There is no ${selector} on this page`)
  return found
}

/** Gives elements the ids by which add-ons of other makers find them. `places`: the element's selector for each id. */
export function nameForAddOns(places: Record<string, string>, within?: ParentNode) {
  for (const [id, selector] of Object.entries(places)) the(selector, within).id = id
}

/** Shows this markup in place of the present screen. Title bar and menu stay. */
export function show(markup: Markup) {
  the('#page').innerHTML = markup.text
}

/**
 * Adds a pop-up or a dock at the end of the page, and returns its element. On pages that show one document after the other, the element is removed when the
 * present document ends (`lifetime.ts`).
 */
export function addElement(markup: Markup) {
  document.body.insertAdjacentHTML('beforeend', markup.text)
  const element = document.body.lastElementChild as HTMLElement
  atEnd(() => element.remove())
  return element
}

/** True for a change that the user has made, by typing or from a list, and false for one that the page has made. */
export const isByUser = (event: Event) => event.isTrusted || '__userPick' in event

/** Returns the words on a button. Its key is an element of its own, often without a blank before it: "Save" and "ALT+S". */
export const wordsOn = (button: Element) => [...button.childNodes].map(({ textContent }) => textContent).join(' ')

/**
 * Sets a box's value and fires its events, so that the screen's own handlers run. `marks`: properties for the events. With `{ __userPick: true }` the change
 * counts as the user's.
 */
export function enterValue(box: HTMLInputElement | HTMLSelectElement, value: string, marks: object = {}) {
  box.value = value
  for (const type of ['input', 'change']) box.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), marks))
}
