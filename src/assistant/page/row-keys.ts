import { gridCursor } from '../../toolkit/page/grid-cursor.ts'
import { addKeys } from '../../toolkit/page/keys.ts'

/** Makes ↑ and ↓ move through the visible rows of a pop-up's table. `stops` selects the boxes to stop at. Returns the function that removes the keys. */
export function rowKeys(body: HTMLElement, stops: string) {
  const beside = (row: Element, by: number) => {
    const rows = [...body.querySelectorAll<HTMLElement>('tr[data-rk]:not([hidden])')]
    return rows[rows.indexOf(row as HTMLElement) + by]
  }
  const cursor = gridCursor({ body, beside }, stops)
  const ways = { ArrowDown: 1, ArrowUp: -1 }
  return addKeys(Object.entries(ways).map(([key, by]) => ({ key, layer: 'popup' as const, when: cursor.isHere, act: () => void cursor.moveRows(by) })))
}
