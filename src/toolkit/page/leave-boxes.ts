// Moves the cursor out of the boxes above a list, to where the keys walk its rows: with Enter when they are filled in, with ↓ from a date or an empty search
// for a party, and with Esc at any time.
import { leaveBox, usable } from './controls.ts'
import { addKeys } from './keys.ts'
import { topModal } from './modals.ts'

/**
 * Sets the keys that take the cursor out of the boxes above a list: Enter and Esc, and ↓ in a date, or in a party's box that has nothing to offer. From a From
 * date, Enter leads to the To date first. In a date with `data-steps`, ↓ changes the date, as ↑ does. `boxes`: the selector of these boxes. `toRows`: called
 * after Enter and ↓, to go into the list. Returns a function that removes the keys.
 */
export function leaveBoxes(boxes: string, toRows: () => unknown = () => {}) {
  const isIn = (other = '') => document.activeElement?.matches(`:is(${boxes})${other}`) ?? false
  const leave = () => leaveBox(document.activeElement)
  const enter = () => {
    leave() // which may change the list
    void toRows()
  }
  /** Goes to the next date. False when there is none. */
  function toNextDate() {
    const dates = [...document.querySelectorAll<HTMLElement>(`:is(${boxes})[type=date]`)].filter(usable)
    const next = dates[dates.indexOf(document.activeElement as HTMLElement) + 1]
    next?.focus()
    return next !== undefined
  }
  return addKeys([
    { key: 'Enter', when: () => isIn(':not(.list-search)'), act: enter },
    { key: 'Enter', when: () => isIn('[type=date]'), act: toNextDate },
    { key: 'ArrowDown', when: () => isIn(':is([type=date]:not([data-steps]), .party)'), act: enter }, // the browser would change the date
    { key: 'Escape', when: () => isIn() && !topModal(), act: leave },
  ])
}
