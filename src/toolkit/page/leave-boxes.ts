// Moves the cursor out of the boxes above a list, to where the keys walk its rows: with Enter when they are filled in, from a date with ↓, and with Esc at
// any time.
import { leaveBox } from './controls.ts'
import { addKeys } from './keys.ts'
import { topModal } from './modals.ts'

/**
 * Sets the keys that take the cursor out of the boxes above a list: Enter and Esc, and ↓ in a date. `boxes`: the selector of these boxes. `toRows`: called
 * after Enter and ↓, to go into the list. Returns a function that removes the keys.
 */
export function leaveBoxes(boxes: string, toRows: () => unknown = () => {}) {
  const isIn = (other = '') => document.activeElement?.matches(`:is(${boxes})${other}`) ?? false
  const leave = () => leaveBox(document.activeElement)
  const enter = () => {
    leave() // which may change the list
    void toRows()
  }
  return addKeys([
    { key: 'Enter', when: () => isIn(':not(.list-search)'), act: enter },
    { key: 'ArrowDown', when: () => isIn('[type=date]'), act: enter }, // the browser would change the date
    { key: 'Escape', when: () => isIn() && !topModal(), act: leave },
  ])
}
