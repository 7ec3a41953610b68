// Moves the cursor out of the boxes above a list, to where the keys walk its rows: with Enter when they are filled in, from a date with ↓, and with Esc at
// any time.
import { leaveBox } from './controls.ts'
import { addKeys } from './keys.ts'
import { topModal } from './modals.ts'

/**
 * Lets Enter and Esc, and ↓ in a date, take the cursor out of the boxes above a list. `boxes`: their selector. `toRows` runs after Enter and ↓. Returns the
 * function that removes these keys.
 */
export function leaveBoxes(boxes: string, toRows: () => unknown = () => {}) {
  const isIn = (other = '') => document.activeElement?.matches(boxes + other) ?? false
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
