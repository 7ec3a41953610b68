// The rows of a list that are built, for all at once would keep the user waiting. Most lists have pages, of which one is built. A long list has none: it builds
// more rows as the user comes near its end.
import { readCreated } from './created-lines.ts'
import { the } from './dom.ts'
import { type KeptRow, keptRows } from './kept-rows.ts'

/** How many rows a long list builds at once, unless it asks for more. */
const rowsAtOnce = 50
/** With more rows than these, a list with pages prints only the page on show, and says which rows these are: all of them would keep the user waiting. */
const mostPrinted = 5000

/**
 * Makes the lists in an element build all their rows, for paper and files, and not only the page on show. A list with pages and more than 5000 rows stays as it
 * is.
 */
export function buildWhole(within: ParentNode) {
  for (const list of within.querySelectorAll('.list')) list.dispatchEvent(new Event('whole'))
}
addEventListener('beforeprint', () => buildWhole(document))

/** Tells the styles how high the head of the page is: where its boxes take two lines, a long list has less room. */
const headSize = new ResizeObserver(([head]) => {
  const { offsetHeight, parentElement } = head!.target as HTMLElement
  parentElement?.style.setProperty('--page-head', `${offsetHeight}px`)
})

/** Which part of a list is built. */
export interface BuiltPart {
  /** The places of these rows in the list: from `first` up to, but without, `end`. */
  first: number
  end: number
  /** The number of the page on show, from 0, and that of all pages. A long list is one page. */
  page: number
  pages: number
  isLong: boolean
}

interface ShownList {
  /** The number of all rows. */
  count: number
  /** The places of the rows with which the pages begin. */
  pageStarts: readonly number[]
  /** The list has no pages. */
  isLong: boolean
}

interface BuiltRowsOptions {
  /** The element that holds the list. While it is hidden, no rows are built. */
  into: HTMLElement
  /** Draws the list's rows from the place `from` up to, but without, `to`. For an empty list it draws the row that says so. */
  rowsAt: (from: number, to: number) => KeptRow[]
  /** Draws what the top of a page repeats, when the page begins at the place `from`. */
  repeated: (from: number) => KeptRow[]
  /** How many rows a long list builds first. With more than 50, also how many it adds each time. */
  atFirst?: number
  /** Called with the rows that are new or have changed. */
  built?: (rows: HTMLElement[]) => void
  /** Called when the list was drawn or its page turned, to draw the foot. */
  turned: (part: BuiltPart) => void
}

/**
 * Returns what builds the rows of a list as they are needed, turns its pages, and prints it whole. `show` draws the list again, `rowAt` finds or builds a row,
 * and `redraw` changes one.
 */
export function builtRows({ into, rowsAt, repeated, atFirst = rowsAtOnce, built, turned }: BuiltRowsOptions) {
  const table = the<HTMLTableElement>('.list', into)
  const scroll = the('.list-scroll', into)
  const body = table.tBodies[0]!
  const kept = keptRows(body)
  /** What `show` was last told of the list. */
  let shown: ShownList = { count: 0, pageStarts: [0], isLong: false }
  /** The built rows are those from the place `first` up to, but without, `end`. */
  let first = 0
  let end = 0
  /** True while the list is printed: then it has no pages. */
  let isPrinted = false
  /** True once the list was scrolled. To ask the browser for that would make it lay out the rows at once. */
  let isScrolled = false
  scroll.addEventListener('scroll', () => void (isScrolled = true), { passive: true })
  const isLong = () => isPrinted || shown.isLong
  const head = document.querySelector('.page-head')
  if (head) headSize.observe(head)

  /** The last row of a long list. It comes into view before the user gets there, and more rows are built above it. */
  const more = Object.assign(document.createElement('tr'), { className: 'more', innerHTML: '<td>Loading more…</td>' })
  const nearEnd = new IntersectionObserver(([more]) => more!.isIntersecting && build(Math.max(atFirst, rowsAtOnce)), { root: scroll, rootMargin: '400px' })
  function removeMore() {
    nearEnd.disconnect()
    more.remove()
  }

  /** Finishes a drawing: hands on the changed rows, and watches the end of a long list. */
  function drawn(changed: Element[]) {
    built?.(changed.filter((row): row is HTMLElement => (row as HTMLElement).dataset.place !== undefined))
    void tellCreated()
    if (!isLong() || end >= shown.count) return
    more.cells[0]!.colSpan = table.tHead!.rows[0]!.cells.length
    body.append(more)
    nearEnd.observe(more)
  }

  function draw(place: number, stays: boolean) {
    removeMore()
    if (into.hidden) return void kept.show([])
    const { count } = shown
    const starts = isLong() ? [0] : shown.pageStarts
    const page = starts.findLastIndex(start => start <= place)
    const many = Math.max(atFirst, stays ? end - first : 0)
    first = starts[page]!
    end = isLong() ? Math.min(many, count) : (starts[page + 1] ?? count)
    the('.list-sheet', into).classList.toggle('grows', isLong())
    const marked = body.querySelector<HTMLElement>('tr.current')
    const changed = kept.show([...repeated(first), ...rowsAt(first, end)])
    if (stays && marked?.isConnected === false) {
      const at = Math.min(Number(marked.dataset.place), end - 1) // its record was deleted: the keys go on from the next one
      body.querySelector(`[data-place="${at}"]`)?.classList.add('current')
    }
    if (!stays) {
      marked?.classList.remove('current')
      if (isScrolled) scroll.scrollTop = 0
      isScrolled = false
    }
    drawn(changed)
    turned({ first, end, page, pages: starts.length, isLong: isLong() })
  }

  /** Adds so many more rows below the others. */
  function build(many: number) {
    const from = end
    end = Math.min(from + many, shown.count)
    removeMore()
    drawn(kept.add(rowsAt(from, end)))
  }

  /** Draws the row of a record again, with what is known about it now. */
  function redraw(row: HTMLElement) {
    const place = Number(row.dataset.place)
    if (place < shown.count && kept.redraw(row, rowsAt(place, place + 1)[0]![1])) built?.([row])
  }

  /** Reads when the records of the built rows were made, and shows it. */
  async function tellCreated() {
    const waiting = [...body.querySelectorAll('.created:not([data-says])')].map(line => line.closest('tr')!)
    if (waiting.length === 0) return
    await readCreated(waiting.map(({ dataset }) => dataset.rk!))
    for (const row of waiting) if (row.isConnected) redraw(row)
  }

  table.addEventListener('whole', () => {
    const { count, pageStarts } = shown
    if (into.hidden) return
    if (!isLong() && pageStarts.length > 1 && count <= mostPrinted) printWhole()
    if (isLong() && end < count) build(count)
  })
  /** Shows the whole list until it is printed, and then the same page again. */
  function printWhole() {
    const place = first
    const turn = (printed: boolean) => {
      isPrinted = printed
      draw(place, true)
    }
    addEventListener('afterprint', () => turn(false), { once: true })
    turn(true)
  }

  table.tFoot!.addEventListener('click', event => {
    const wanted = (event.target as HTMLElement).closest<HTMLElement>('[data-page]')?.dataset.page
    if (wanted === undefined) return
    draw(shown.pageStarts[Number(wanted)]!, false)
    into.scrollIntoView({ block: 'nearest' })
  })

  return {
    /** The place of the first built row. */
    first: () => first,
    /**
     * Draws the list again: the page with the row at `place`. When the list `stays`, it keeps its scroll position, its marked row and the number of built rows.
     */
    show(list: ShownList, place: number, stays: boolean) {
      shown = list
      draw(place, stays)
    },
    /** The row at this place of the list. If it isn't there yet, the page is turned, or more rows are built. */
    rowAt(place: number) {
      if (place < 0 || place >= shown.count) return
      if (isLong() && place >= end) build(place + rowsAtOnce - end)
      else if (place < first || place >= end) draw(place, false)
      return the(`[data-place="${place}"]`, body)
    },
    redraw,
  }
}
