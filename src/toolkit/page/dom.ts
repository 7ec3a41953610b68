import type { Markup } from '../rules/html.ts'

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
