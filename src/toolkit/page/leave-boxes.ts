// Out of the boxes above a list, to where the keys walk its rows: by Enter when they are filled in, by Esc at any time.
import { addKeys } from './keys.ts'

/** `toRows` follows Enter. A search box has its own way to what it finds. */
export function leaveBoxes(boxes: string, toRows: () => unknown = () => {}) {
  const isIn = (other = '') => document.activeElement?.matches(boxes + other) ?? false
  const leave = () => (document.activeElement as HTMLElement).blur()
  const enter = () => {
    leave() // which may change the list
    void toRows()
  }
  addKeys([
    { key: 'Enter', when: () => isIn(':not(.list-search)'), act: enter },
    { key: 'Escape', when: () => isIn(), act: leave },
  ])
}
