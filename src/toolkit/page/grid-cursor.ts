// The ways of the cursor over boxes and buttons that stand in the rows of a list. A screen says by a table which key goes which way.
import type { ListTable } from './list-table.ts'

export type GridCursor = ReturnType<typeof gridCursor<never>>

/** `stops`: what the cursor can stand on. Each way answers whether there was one. Any table will do whose rows have `data-rk`. */
export function gridCursor<Row>(list: Pick<ListTable<Row>, 'body' | 'beside'>, stops: string) {
  const stopsIn = (row: Element) => [...row.querySelectorAll<HTMLElement>(stops)]
  const rowOf = (element: Element | null) => element?.closest<HTMLElement>('tr[data-rk]') ?? undefined
  function go(stop: HTMLElement | undefined) {
    stop?.focus()
    return stop !== undefined
  }
  /** To a row so many further down or up; past it, where that one has no stops. */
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
    isHere: () => list.body.contains(document.activeElement) && document.activeElement!.matches(stops),
    /** Along the row; where it `turns`, from the row's end into the next one. */
    along(by: 1 | -1, turns = false) {
      const { row, all, place } = now()
      return go(all[place + by]) || (turns && reach(row, by, next => next.at(by > 0 ? 0 : -1)))
    },
    /** To the same place of a row further down or up, or to its last one. */
    rows(by: number) {
      const { stop, row, place } = now()
      const { box } = stop.dataset
      return reach(row, by, all => (box && all.find(({ dataset }) => dataset.box === box)) || all[Math.min(place, all.length - 1)])
    },
    /** To the first or last one of the row. */
    rowEnd: (isLast: boolean) => go(now().all.at(isLast ? -1 : 0)),
    /** To the first or last one of the list, from wherever. */
    end(isLast: boolean) {
      const first = list.body.querySelector<HTMLElement>('tr[data-rk]')
      if (!first) return false
      const row = list.beside(first, isLast ? Number.POSITIVE_INFINITY : Number.NEGATIVE_INFINITY) ?? first
      const stop = stopsIn(row).at(isLast ? -1 : 0)
      return stop ? go(stop) : reach(row, isLast ? -1 : 1, all => all.at(isLast ? -1 : 0))
    },
  }
  return cursor
}
