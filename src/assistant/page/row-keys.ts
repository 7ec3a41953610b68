import { gridCursor } from '../../toolkit/page/grid-cursor.ts'
import { addKeys } from '../../toolkit/page/keys.ts'

/** ↑ and ↓ lead through the rows of a pop-up's table that are on show. What it answers takes the keys out again. */
export function rowKeys(body: HTMLElement, stops: string) {
  const beside = (row: Element, by: number) => {
    const rows = [...body.querySelectorAll<HTMLElement>('tr[data-rk]:not([hidden])')]
    return rows[rows.indexOf(row as HTMLElement) + by]
  }
  const cursor = gridCursor({ body, beside }, stops)
  const ways = { ArrowDown: 1, ArrowUp: -1 }
  return addKeys(Object.entries(ways).map(([key, by]) => ({ key, layer: 'popup' as const, when: cursor.isHere, act: () => void cursor.rows(by) })))
}
