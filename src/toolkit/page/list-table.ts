// Every list: 20 rows a page, search, and the buttons of a row. Rows live here, the page holds only those on show.
// A list that `grows` fills the window instead of having pages: more rows are built as the user comes near its end.
import { type Column, cellValue, rowText } from '../rules/columns.ts'
import { html } from '../rules/html.ts'
import { nameSearch } from '../rules/names.ts'
import { the } from './dom.ts'

const rowsAPage = 20
const rowsAtOnce = 100
/** Milliseconds without a key before a list is searched. */
const pause = 250

export interface RowAction<Row> {
  name: string
  label: string
  look?: 'quiet' | 'danger'
  when?: (row: Row) => boolean
  act: (row: Row) => unknown
}

export interface ListTableOptions<Row> {
  into: HTMLElement
  /** The id of the table's body, where others look for it. */
  bodyId?: string
  columns: Column<Row>[]
  /** Names a row's record, such as "party:12". */
  record: (row: Row) => string
  actions?: RowAction<Row>[]
  search?: HTMLInputElement
  /** What a search looks through, when that isn't what the columns show. */
  words?: (row: Row) => string
  /** The name that is also found by its initials, below what contains the typed text. */
  name?: (row: Row) => string
  empty: string
  grows?: boolean
  /** Gets the rows just built, for what markup alone can't show. */
  built?: (rows: HTMLElement[]) => void
}

export type ListTable<Row> = ReturnType<typeof listTable<Row>>

export function listTable<Row>(options: ListTableOptions<Row>) {
  const { into, bodyId, record, actions = [], search, words, name, empty, grows = false, built } = options
  let columns = options.columns
  let rows: readonly Row[] = []
  /** Looks for a text in the rows; made when something is first looked for. */
  let finder: ((typed: string) => readonly Row[]) | undefined
  let found: readonly Row[] = []
  /** Of `found`, the rows that stand on the page: from the first up to, not with, the end. */
  let first = 0
  let end = 0
  let everyRow = false
  /** Said when there is nothing to show. */
  let nothing = empty

  into.innerHTML =
    html`<div class="sheet list-sheet ${grows && 'grows'}" data-own-save><div class="list-scroll"><table class="list"><thead></thead><tbody id="${bodyId}"></tbody></table></div>
    <div class="list-foot"><span class="muted"></span><span class="pager"></span></div></div>`.text
  const head = the('thead', into)
  const body = the('tbody', into)
  const foot = the('.list-foot .muted', into)
  const pager = the('.pager', into)

  const side = ({ kind, wide }: Column<Row>) => (kind === 'amount' || kind === 'count' ? 'amount' : wide && 'wide')

  function drawHead() {
    head.innerHTML = html`<tr><th class="amount">#</th>${columns.map(
      column => html`<th data-column="${column.name}" data-kind="${column.kind ?? 'text'}" class="${side(column)}" id="${column.headId}">${column.head}</th>`,
    )}${actions.length > 0 && html`<th></th>`}</tr>`.text
  }

  const cell = (column: Column<Row>, row: Row) => {
    const second = column.second?.(row)
    return html`<td class="${side(column)}">${column.show ? column.show(row) : cellValue(column, row)}${second && html`<span class="second">${second}</span>`}</td>`
  }

  const buttons = (row: Row) =>
    html`<td class="row-actions">${actions
      .filter(({ when }) => when?.(row) ?? true)
      .map(
        ({ name, label, look }) =>
          html`<button type="button" tabindex="-1" class="btn btn-row ${look === 'danger' && 'btn-danger-quiet'}" data-action="${name}">${label}</button>`,
      )}</td>`

  const line = (row: Row, place: number) => {
    const rk = record(row)
    return html`<tr data-rk="${rk}" data-id="${rk.slice(rk.indexOf(':') + 1)}" data-place="${place}"><td class="amount muted">${place + 1}</td>${columns.map(
      column => cell(column, row),
    )}${actions.length > 0 && buttons(row)}</tr>`
  }

  const nearEnd = new IntersectionObserver(([more]) => more!.isIntersecting && build(rowsAtOnce), { root: the('.list-scroll', into), rootMargin: '400px' })

  /** Puts so many more rows below those on the page. */
  function build(count: number) {
    const from = end
    end = Math.min(from + count, found.length)
    nearEnd.disconnect()
    body.querySelector('.more')?.remove()
    body.insertAdjacentHTML('beforeend', html`${found.slice(from, end).map((row, index) => line(row, from + index))}`.text)
    built?.([...body.querySelectorAll<HTMLElement>('[data-place]')].slice(from - first))
    if (grows && end < found.length) {
      body.insertAdjacentHTML('beforeend', '<tr class="more"><td colspan="99">Loading more…</td></tr>')
      nearEnd.observe(body.lastElementChild!)
    }
    foot.textContent = end - first < found.length ? `${first + 1}–${end} of ${found.length}` : ''
  }

  const pageSize = () => (everyRow || grows ? Math.max(1, found.length) : rowsAPage)

  /** Draws the page on which this row of `found` stands. Behind another tab a list waits until it is opened. */
  function draw(place = first) {
    if (into.hidden) return void (body.innerHTML = '')
    const pages = Math.max(1, Math.ceil(found.length / pageSize()))
    const page = Math.max(0, Math.min(Math.floor(place / pageSize()), pages - 1))
    first = end = page * pageSize()
    body.innerHTML = found.length > 0 ? '' : html`<tr class="nothing"><td colspan="99">${rows.length === 0 ? nothing : 'Nothing found'}</td></tr>`.text
    build(everyRow ? found.length : grows ? rowsAtOnce : rowsAPage)
    pager.innerHTML = pages > 1 ? pageButtons(page, pages).text : ''
  }

  function find(place = 0) {
    const query = search?.value.trim() ?? ''
    if (query) finder ??= nameSearch(rows, name ?? (() => ''), words ?? (row => rowText(columns, row)))
    found = query ? finder!(query) : rows
    draw(place)
  }

  /** The page's row for a record at a place of `found`; turns the page, or builds on, when it isn't there yet. */
  function rowAt(place: number) {
    if (place < 0 || place >= found.length) return
    if (grows && place >= end) build(place + rowsAtOnce - end)
    else if (place < first || place >= end) draw(place)
    return the(`[data-place="${place}"]`, body)
  }

  let waiting: ReturnType<typeof setTimeout>
  search?.addEventListener('input', () => {
    clearTimeout(waiting)
    waiting = setTimeout(find, pause)
  })
  pager.addEventListener('click', event => {
    const wanted = (event.target as HTMLElement).closest<HTMLElement>('[data-page]')?.dataset.page
    if (wanted === undefined) return
    draw(Number(wanted) * rowsAPage)
    into.scrollIntoView({ block: 'nearest' })
  })
  const rowOf = (element: Element | null) => {
    const row = element?.closest<HTMLElement>('tr[data-place]')
    return row ? found[Number(row.dataset.place)] : undefined
  }
  body.addEventListener('click', event => {
    const button = (event.target as Element).closest<HTMLElement>('[data-action]')
    const row = rowOf(button)
    if (row) void actions.find(({ name }) => name === button!.dataset.action)?.act(row)
  })

  // A text that is cut off is told in full under the mouse.
  body.addEventListener('mouseover', ({ target }) => {
    const cell = (target as Element).closest('td')
    if (cell && cell.scrollWidth > cell.clientWidth) cell.title = cell.textContent!.trim()
  })

  drawHead()
  return {
    body,
    /** The record behind an element of the list. */
    rowOf,
    /** Every row, whatever the search; `found` are those that it leaves. */
    rows: () => rows,
    found: () => found,
    /** Searches now, without waiting for the typist. */
    search() {
      clearTimeout(waiting)
      find()
    },
    /** Shows the rows as they are now. Search, place and the marked row stay. */
    show(changed: readonly Row[]) {
      const before = end
      const marked = body.querySelector<HTMLElement>('tr.current')?.dataset.rk
      rows = changed
      nothing = empty
      finder = undefined
      find(first)
      if (grows && before > end) build(before - end)
      if (marked) body.querySelector(`tr[data-rk="${CSS.escape(marked)}"]`)?.classList.add('current')
    },
    /** The rows could not be read: what is there stays, and an empty list doesn't pass for "none". */
    unread(why: string) {
      nothing = `The list could not be read. ${why}`
      draw()
    },
    setColumns(changed: Column<Row>[]) {
      columns = changed
      finder = undefined
      drawHead()
      draw()
    },
    columns: () => columns,
    /** Filters, sorts and exports need every row on the page for a while. */
    showAll(on: boolean) {
      everyRow = on
      draw()
    },
    /** The row above (-1) or below (1), on another page if need be. */
    beside: (row: HTMLElement, by: 1 | -1) => rowAt(Number(row.dataset.place) + by),
    /** Draws the rows as they are, for a list that was hidden. */
    draw,
    holds: (rk: string) => found.some(row => record(row) === rk),
    /** Turns to the page that holds the record, and answers its row on the page. */
    reveal: (rk: string) => rowAt(found.findIndex(row => record(row) === rk)),
  }
}

/** The first and last page, and those around the present one. */
function pageButtons(page: number, pages: number) {
  const near = [...new Set([0, page - 1, page, page + 1, pages - 1])].filter(number => number >= 0 && number < pages)
  const button = (to: number, label: unknown, name: string, current = false) =>
    html`<button type="button" class="btn btn-row ${current && 'current'}" data-page="${to}" aria-label="${name}"${to < 0 || to >= pages ? html` disabled` : ''}>${label}</button>`
  return html`${button(page - 1, html`<i class="bi bi-chevron-left"></i>`, 'Earlier page')}${near.map((number, index) => [
    index > 0 && number - near[index - 1]! > 1 && html`<span class="muted">…</span>`,
    button(number, number + 1, `Page ${number + 1}`, number === page),
  ])}${button(page + 1, html`<i class="bi bi-chevron-right"></i>`, 'Next page')}`
}
