// Every list: 20 rows a page, search, and the buttons of a row. Rows live here, the page holds only those on show.
import { type Column, cellValue, rowText } from '../rules/columns.ts'
import { html } from '../rules/html.ts'
import { the } from './dom.ts'

const rowsAPage = 20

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
  empty: string
}

export type ListTable<Row> = ReturnType<typeof listTable<Row>>

export function listTable<Row>({ into, bodyId, columns: given, record, actions = [], search, empty }: ListTableOptions<Row>) {
  let columns = given
  let rows: Row[] = []
  let texts: string[] | undefined
  let found: Row[] = []
  let page = 0
  let everyRow = false

  into.innerHTML =
    html`<div class="sheet list-sheet" data-own-save><div class="list-scroll"><table class="list"><thead></thead><tbody id="${bodyId}"></tbody></table></div>
    <div class="list-foot"><span class="muted"></span><span class="pager"></span></div></div>`.text
  const head = the('thead', into)
  const body = the('tbody', into)
  const foot = the('.list-foot .muted', into)
  const pager = the('.pager', into)

  const side = (column: Column<Row>) => (column.kind === 'amount' || column.kind === 'count') && 'amount'

  function drawHead() {
    head.innerHTML = html`<tr><th class="amount">#</th>${columns.map(
      column => html`<th data-column="${column.name}" data-kind="${column.kind ?? 'text'}" class="${side(column)}" id="${column.headId}">${column.head}</th>`,
    )}${actions.length > 0 && html`<th></th>`}</tr>`.text
  }

  const cell = (column: Column<Row>, row: Row) => {
    const second = column.second?.(row)
    return html`<td class="${side(column)}">${column.show ? column.show(row) : cellValue(column, row)}${second && html`<span class="second">${second}</span>`}</td>`
  }

  function draw() {
    const pages = everyRow ? 1 : Math.max(1, Math.ceil(found.length / rowsAPage))
    page = Math.min(page, pages - 1)
    const first = page * rowsAPage
    const shown = everyRow ? found : found.slice(first, first + rowsAPage)
    body.innerHTML =
      shown.length === 0
        ? html`<tr class="nothing"><td colspan="99">${rows.length === 0 ? empty : 'Nothing found'}</td></tr>`.text
        : html`${shown.map((row, index) => {
            const rk = record(row)
            return html`<tr data-rk="${rk}" data-id="${rk.slice(rk.indexOf(':') + 1)}"><td class="amount muted">${first + index + 1}</td>${columns.map(column => cell(column, row))}${
              actions.length > 0 &&
              html`<td class="row-actions">${actions
                .filter(({ when }) => when?.(row) ?? true)
                .map(
                  ({ name, label, look }) =>
                    html`<button type="button" tabindex="-1" class="btn btn-row ${look === 'danger' && 'btn-danger-quiet'}" data-action="${name}">${label}</button>`,
                )}</td>`
            }</tr>`
          })}`.text
    foot.textContent = found.length > 0 ? `${first + 1}–${first + shown.length} of ${found.length}` : ''
    pager.innerHTML = pages > 1 ? pageButtons(page, pages).text : ''
  }

  function find() {
    const query = search?.value.trim().toLowerCase() ?? ''
    texts ??= query ? rows.map(row => rowText(columns, row)) : undefined
    found = query ? rows.filter((_row, index) => texts![index]!.includes(query)) : rows
    draw()
  }

  search?.addEventListener('input', () => {
    page = 0
    find()
  })
  pager.addEventListener('click', event => {
    const wanted = (event.target as HTMLElement).closest<HTMLElement>('[data-page]')?.dataset.page
    if (wanted === undefined) return
    page = Number(wanted)
    draw()
    into.scrollIntoView({ block: 'nearest' })
  })
  const rowOf = (element: Element | null) => {
    const rk = element?.closest<HTMLElement>('tr[data-rk]')?.dataset.rk
    return rk === undefined ? undefined : rows.find(row => record(row) === rk)
  }
  body.addEventListener('click', event => {
    const button = (event.target as Element).closest<HTMLElement>('[data-action]')
    const row = rowOf(button)
    if (row) void actions.find(({ name }) => name === button!.dataset.action)?.act(row)
  })

  drawHead()
  return {
    body,
    /** The record behind an element of the list. */
    rowOf,
    /** Every row, whatever the search; `found` are those that it leaves. */
    rows: () => rows,
    found: () => found,
    show(changed: Row[]) {
      rows = changed
      texts = undefined
      find()
    },
    setColumns(changed: Column<Row>[]) {
      columns = changed
      texts = undefined
      drawHead()
      draw()
    },
    columns: () => columns,
    /** Filters, sorts and exports need every row on the page for a while. */
    showAll(on: boolean) {
      everyRow = on
      draw()
    },
    turnPage(by: number) {
      page = Math.max(0, page + by)
      draw()
    },
    /** Turns to the page that holds the record, and answers its row on the page. */
    reveal(rk: string) {
      const index = found.findIndex(row => record(row) === rk)
      if (index < 0) return
      if (!everyRow && Math.floor(index / rowsAPage) !== page) {
        page = Math.floor(index / rowsAPage)
        draw()
      }
      return body.querySelector<HTMLElement>(`tr[data-rk="${CSS.escape(rk)}"]`) ?? undefined
    },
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
