// Draws rows, cards or tables again without replacing them: only what differs from the last drawing is changed. So the cursor, a text that is being typed,
// and marks that a row got since stay as they are.
//
//   const board = keptRows(the('.rooms'))
//   board.show(rooms.map(room => [`room:${room.id}`, card(room)]))   // at each answer of the server
import type { Markup } from '../rules/html.ts'

/** A row: its key, such as its record's, and its markup, which is one element. Rows with the same key are told apart by their order. */
export type KeptRow = readonly [key: string, markup: Markup]

const elementsOf = (markup: string) => {
  const template = document.createElement('template')
  template.innerHTML = markup
  return [...template.content.children]
}

/** Attributes that only say how a box begins: users and scripts change the property. */
const states = ['value', 'checked', 'selected'] as const

/** Changes an element by what differs between its last drawing and this one. */
function change(element: Element, was: Element, is: Element) {
  for (const name of new Set([...was.getAttributeNames(), ...is.getAttributeNames()])) {
    const value = is.getAttribute(name)
    if (value === was.getAttribute(name)) continue
    if (name === 'class') {
      element.classList.remove(...was.classList)
      element.classList.add(...is.classList)
    } else value === null ? element.removeAttribute(name) : element.setAttribute(name, value)
    const state = states.find(state => state === name && state in element) as 'value' | undefined
    const [box, drawn] = [element, is] as HTMLInputElement[]
    if (state && box![state] !== drawn![state]) box![state] = drawn![state]
  }
  const [now, before, after] = [element, was, is].map(({ childNodes }) => [...childNodes]) as [ChildNode[], ChildNode[], ChildNode[]]
  if (before.length === after.length && after.every((node, at) => node.isEqualNode(before[at]!))) return
  const isAlike = (nodes: ChildNode[]) => nodes.length === after.length && nodes.every(({ nodeName }, at) => nodeName === after[at]!.nodeName)
  // Copies, because a select forgets its choice when the options come out of another one.
  if (!isAlike(before) || !isAlike(now)) return element.replaceChildren(...after.map(node => node.cloneNode(true)))
  for (const [at, node] of after.entries()) {
    if (node.isEqualNode(before[at]!)) continue
    if (node instanceof Element) change(now[at] as Element, before[at] as Element, node)
    else now[at]!.nodeValue = node.nodeValue
  }
}

/**
 * Returns what draws rows inside an element and changes only what differs, so that the cursor and typed texts stay: `show` replaces all rows, `add` puts more
 * below them, and `redraw` changes one.
 */
export function keptRows(into: Element) {
  const rows = new Map<string, Element>()
  const drawn = new WeakMap<Element, string>()
  const times = new Map<string, number>()
  const ownKey = (key: string) => {
    const time = times.get(key) ?? 0
    times.set(key, time + 1)
    return time === 0 ? key : `${key}\n${time}`
  }

  /** Changes a row to this markup; false when it was so already. */
  function redraw(element: Element, { text }: Markup) {
    const was = drawn.get(element)!
    if (was === text) return false
    change(element, elementsOf(was)[0]!, elementsOf(text)[0]!)
    drawn.set(element, text)
    return true
  }

  function draw(wanted: readonly KeptRow[]) {
    const named = wanted.map(([key, markup]) => [ownKey(key), markup] as const)
    const fresh = named.filter(([key]) => !rows.has(key))
    const made = elementsOf(fresh.map(([, { text }]) => text).join(''))
    const changed = new Set(made)
    for (const [at, [key, { text }]] of fresh.entries()) {
      rows.set(key, made[at]!)
      drawn.set(made[at]!, text)
    }
    const elements = new Set<Element>()
    for (const [key, markup] of named) {
      const element = rows.get(key)!
      if (redraw(element, markup)) changed.add(element)
      elements.add(element)
    }
    return { elements, changed: [...changed] }
  }

  return {
    /** Shows these rows, in this order, and removes all others. Returns the elements that are new or changed. */
    show(wanted: readonly KeptRow[]) {
      times.clear()
      const { elements, changed } = draw(wanted)
      for (const [key, element] of rows) {
        if (elements.has(element)) continue
        element.remove()
        rows.delete(key)
      }
      let next = into.firstElementChild
      for (const element of elements) {
        // A row that moves would lose the cursor: the cursor's row stays, and what stood before it goes behind it.
        const moves = (row: Element) =>
          !row.contains(document.activeElement) && (row.nextElementSibling === element || element.contains(document.activeElement))
        while (next && next !== element && moves(next)) {
          const { nextElementSibling } = next
          into.append(next)
          next = nextElementSibling
        }
        if (next === element) next = element.nextElementSibling
        else into.insertBefore(element, next)
      }
      return changed
    },
    /** Adds these rows below the others. Returns the elements that are new or changed. */
    add(wanted: readonly KeptRow[]) {
      const { elements, changed } = draw(wanted)
      into.append(...elements)
      return changed
    },
    redraw,
  }
}
