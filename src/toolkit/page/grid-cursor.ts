// Moves the cursor over the boxes and buttons in the rows of a list. The screen says which key moves it which way.
import type { ListTable } from './list-table.ts'

export type GridCursor = ReturnType<typeof gridCursor<never>>

/**
 * Returns functions that move the cursor over the boxes and buttons in a list's rows. Each returns false when nothing lies in that direction. `stops`: the
 * selector of these boxes and buttons.
 */
export function gridCursor<Row>(list: Pick<ListTable<Row>, 'body' | 'beside'>, stops: string) {
  const stopsIn = (row: Element) => [...row.querySelectorAll<HTMLElement>(stops)]
  const rowOf = (element: Element | null) => element?.closest<HTMLElement>('tr[data-rk]') ?? undefined
  function go(stop: HTMLElement | undefined) {
    stop?.focus()
    return stop !== undefined
  }
  /** To a row `by` rows further down, or up; past rows without stops. */
  function reach(from: HTMLElement, by: number, choose: (all: HTMLElement[]) => HTMLElement | undefined) {
    for (let row = list.beside(from, by); row; row = list.beside(row, Math.sign(by))) {
      const all = stopsIn(row)
      if (all.length > 0) return go(choose(all))
    }
    return false
  }
  const now = () => {
    const stop = document.activeElement as HTMLElement
    const row = rowOf(stop)!
    const all = stopsIn(row)
    return { stop, row, all, place: all.indexOf(stop) }
  }

  const cursor = {
    /** True while the cursor is on one of the stops. */
    isHere: () => list.body.contains(document.activeElement) && document.activeElement!.matches(stops),
    /** To the next stop of the row, or the one before. With `wraps` it goes on from the row's end into the next row. */
    moveInRow(by: 1 | -1, wraps = false) {
      const { row, all, place } = now()
      return go(all[place + by]) || (wraps && reach(row, by, next => next.at(by > 0 ? 0 : -1)))
    },
    /** To the same box `by` rows further down, or up; with too large a number to the last row. */
    moveRows(by: number) {
      const { stop, row, place } = now()
      const { box } = stop.dataset
      return reach(row, by, all => (box && all.find(({ dataset }) => dataset.box === box)) || all[Math.min(place, all.length - 1)])
    },
    /** To the first or last stop of the row. */
    toRowEnd: (isLast: boolean) => go(now().all.at(isLast ? -1 : 0)),
    /** To the first or last stop of the list, from wherever the cursor is. */
    toListEnd(isLast: boolean) {
      const first = list.body.querySelector<HTMLElement>('tr[data-rk]')
      if (!first) return false
      const row = list.beside(first, isLast ? Number.POSITIVE_INFINITY : Number.NEGATIVE_INFINITY) ?? first
      const stop = stopsIn(row).at(isLast ? -1 : 0)
      return stop ? go(stop) : reach(row, isLast ? -1 : 1, all => all.at(isLast ? -1 : 0))
    },
  }
  return cursor
}
