// Every list of Nivra: with search, filter, sort and pages of 20 rows. `list-view.ts` works out which rows are visible; the page holds only these, and keeps
// them while the list is read again (`kept-rows.ts`).
//
//   const list = listTable({ into: the('#list'), columns, record: ({ id }) => `sales:${id}`, empty: 'No bills yet' })
//   list.show(bills)                                                          // records alone
//   list.show([new Line('head', 'Kaveri'), ...products, new Line('sum', 'Total', () => ({ qty: 931 }))])
//
// A list that `grows` has no pages: it fills the window, and builds more rows as the user comes near its end. So does every list under a filter or a sort.
import { type Column, cellAmount, circle, isFigure, type ListFile, shownCell } from '../rules/columns.ts'
import { html, type Markup } from '../rules/html.ts'
import { grouped, rupees } from '../rules/inr.ts'
import { type Entry, isLine, type Line, recordsBelow, type Sort } from '../rules/list-lines.ts'
import { listView } from '../rules/list-view.ts'
import { screenAt } from '../rules/screens.ts'
import { Unanswered } from './ask.ts'
import { createdLine, createdParts, readCreated } from './created-lines.ts'
import { the } from './dom.ts'
import { type KeptRow, keptRows } from './kept-rows.ts'
import { type RowAction, rowMenu, saysOf } from './row-menu.ts'
import { ui } from './ui.ts'
import './list-table.css'

const rowsAPage = 20
const rowsAtOnce = 50
/** Milliseconds without a key before a list is searched. */
const pause = 250

export interface ListTableOptions<Row> {
  into: HTMLElement
  /** The name of the list. Only lists with a name can be filtered and saved as files; those inside a form have none. */
  title?: string
  /** The element for the buttons that make files. */
  tools?: HTMLElement
  /** A line for its files, such as the period. */
  about?: () => string
  /** The content of its Excel file, where that differs from the list on the page. */
  file?: () => ListFile<Row>
  /** The content of its PDF, where that differs from the list on the page. */
  paper?: () => Markup
  /** The list has its own column for when records were made. */
  ownCreated?: true
  /** The id of the table's body, where others look for it. */
  bodyId?: string
  columns: Column<Row>[]
  /** Names a row's record, such as "party:12". */
  record: (row: Row) => string
  actions?: RowAction<Row>[]
  /** The buttons of a group that folds; they get its key. */
  groupActions?: RowAction<string>[]
  /** True when a group stays open while another one opens. */
  staysOpen?: () => boolean
  /** The actions are in a menu behind "⋮" instead of being buttons. */
  menu?: boolean
  /** The number under "#", where it isn't the row's place in the list; false: there is no such column. */
  number?: ((row: Row) => number) | false
  /** Why a record doesn't count, such as "Cancelled": it is listed, but not summed, and has no actions. False for all others. */
  off?: (row: Row) => string | false
  /** True for rows that only add something to another record: they aren't summed. */
  uncounted?: (row: Row) => boolean
  search?: HTMLInputElement
  /** The text that a search looks through, when that isn't what the columns show. */
  words?: (row: Row) => string
  /** The name that is also found by its initials; such rows come after those that contain the typed text. */
  name?: (row: Row) => string
  empty: string
  /** Shown when there are records, but the search finds none. */
  unfound?: string
  /** Shown while the list is read for the first time. */
  loading?: string
  /** Shown before the reason when the list can't be read. */
  notRead?: string
  /** The list has no pages and grows. A number says how many rows are built first, where rows take long to build. */
  grows?: boolean | number
  /** The text under the mouse about what a click on a row does. */
  says?: string
  /** Classes for a row. */
  look?: (row: Row) => string | false | undefined
  /** Called with the rows that are new or have changed, for what markup alone can't show. */
  built?: (rows: HTMLElement[]) => void
  /** Rows below the list, in place of pager and sums. They are about the whole list: while a filter is on, the usual sums are shown there. */
  foot?: (found: readonly Entry<Row>[]) => Markup
  /** A line below the sums; undefined when there is nothing to say. */
  belowSums?: (found: readonly Entry<Row>[]) => Markup | undefined
  /** Called with the sums by column whenever they are drawn. */
  summed?: (sums: Record<string, number>) => void
}

/** What a filter does to a list: which rows stay, and what is marked in them. */
export interface Narrowing<Row> {
  stays: (row: Row) => boolean
  /** The names of the columns in which a row matched. */
  hits?: (row: Row) => readonly string[]
}

export type ListTable<Row> = ReturnType<typeof listTable<Row>>

// biome-ignore lint/suspicious/noExplicitAny: what joins lists takes their records as they come
export type AnyList = ListTable<any>
const joining: ((list: AnyList) => void)[] = []
/** Calls `join` with each list that is made from now on and has a title. So the filter and the buttons for files are added to all lists. */
export const whenListed = (join: (list: AnyList) => void) => void joining.push(join)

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

/**
 * Makes an empty list in the element `into`, with search, sort and pages, and returns what controls it: `read` and `show` fill it, `rows` returns all records,
 * and `found` those that search and filter leave.
 */
export function listTable<Row>(options: ListTableOptions<Row>) {
  const {
    into,
    title = '',
    bodyId,
    record,
    actions = [],
    menu = false,
    number,
    off = () => false,
    search,
    look = () => false,
    says,
    empty,
    loading = 'Loading…',
    notRead = 'The list could not be read',
    grows = false,
    built,
    groupActions = [],
    staysOpen = () => false,
  } = options
  let columns = options.columns
  let entries: readonly Entry<Row>[] = []
  let isKnown = false
  let narrowing: Narrowing<Row> | undefined
  /** The details of a record that are shown below its row, a line each. */
  let notes: ((row: Row) => readonly (readonly [label: string, text: string])[]) | undefined
  let sort: Sort | undefined
  /** The keys of open groups. */
  let opened: ReadonlySet<string> = new Set()
  /** The text in the search box doesn't count until the user types there again. */
  let isUnsearched = false
  const typed = () => (isUnsearched ? '' : (search?.value.trim() ?? ''))
  const viewOf = listView({ ...options, off: row => off(row) || options.uncounted?.(row) })
  let view = viewOf({ entries, columns })
  /** Which of the visible rows are on the page: from `first` up to, but without, `end`. */
  let first = 0
  let end = 0
  /** True while the list is printed: then it has no pages. */
  let isPrinted = false
  /** The column below which the rows say when a record was made. By whom is shown there too, or below a party's name, where there is more room. */
  let created: Column<Row> | undefined
  let makers: Column<Row> | undefined
  /** The text for an empty list. */
  let nothing = empty
  /** The newest request for the records: only its answer counts. */
  let reading: Promise<unknown> | undefined
  const told: (() => unknown)[] = []

  into.innerHTML =
    html`<div class="sheet list-sheet" data-own-save><div class="list-scroll"><table class="list"><thead></thead><tbody id="${bodyId}"></tbody><tfoot></tfoot></table></div></div>`.text
  const sheet = the('.list-sheet', into)
  const head = the('thead', into)
  const body = the('tbody', into)
  const foot = the('tfoot', into)
  const table = the('.list', into)
  const scroll = the('.list-scroll', into)
  const rows = keptRows(body)
  /** True once the list was scrolled. To ask the browser for that would make it lay out the rows at once. */
  let isScrolled = false
  scroll.addEventListener('scroll', () => void (isScrolled = true), { passive: true })

  /** The column below which the rows say when a record was made. */
  const createdAt = () =>
    title && !options.ownCreated
      ? (columns.find(({ kind }) => kind === 'date') ?? columns.find(({ fileOnly, kind, show }) => !fileOnly && !kind && !show))
      : undefined
  const sorts = title !== '' && screenAt(document.body.dataset.screen!)?.sorts
  /** How many columns there are before those of the list: the one for "#". */
  const before = number === false ? 0 : 1
  let shownColumns: readonly Column<Row>[] = []
  /** The classes for every cell of a column. */
  let sides = new Map<Column<Row>, string>()
  /** The number of all columns. One too many in a `colspan` would take room of its own. */
  const across = () => before + shownColumns.length + Number(actions.length > 0)
  const rowsAtFirst = typeof grows === 'number' ? grows : rowsAtOnce
  const isLong = () => isPrinted || grows !== false || narrowing !== undefined || sort !== undefined || view.folds
  const leaves = ({ spare, tax }: Column<Row>) => [spare && 'spare', tax && 'tax'].filter(Boolean).join(' ')
  const side = (column: Column<Row>) => [isFigure(column) ? 'amount' : column.wide && 'wide', column.rest && 'rest', leaves(column)].filter(Boolean).join(' ')

  /** The attributes of a column's head: its text under the mouse, and how it sorts. */
  function sortMark({ name, head, note, about = note }: Column<Row>) {
    if (!head || !sorts) return html` title="${about}"`
    const way = sort?.column !== name ? undefined : sort.down ? 'desc' : 'asc'
    const tips = { asc: 'Sorted ascending — click for descending', desc: 'Sorted descending — click to clear sort' }
    return html` data-ts-dir="${way ?? 'none'}" title="${[about, way ? tips[way] : 'Click to sort ascending'].filter(Boolean).join('\n')}"`
  }

  function drawHead() {
    shownColumns = columns.filter(({ fileOnly }) => !fileOnly)
    sides = new Map(shownColumns.map(column => [column, side(column)]))
    table.classList.toggle('tall', createdAt()?.kind === 'date' || shownColumns.some(({ second }) => second))
    head.innerHTML = html`<tr>${before > 0 && html`<th class="amount">#</th>`}${shownColumns.map(
      column =>
        html`<th data-column="${column.name}" data-kind="${column.kind ?? 'text'}" class="${side(column)}" id="${column.headId}"${sortMark(column)}>${column.head || html`<span class="visually-hidden">${column.name}</span>`}${column.note && html` <span class="note">— ${column.note}</span>`}</th>`,
    )}${actions.length > 0 && html`<th><span class="visually-hidden">Actions</span></th>`}</tr>`.text
  }

  /** Warns about columns that no record has a field for, for `npm run screens`: such a column stays empty, and nobody would notice. */
  function checkFields() {
    const { records } = view
    for (const { name, value } of columns)
      if (!value && records.length > 0 && !records.some(row => name in (row as object))) console.warn(`No row has "${name}"`)
  }

  function cell(column: Column<Row>, row: Row, hits: readonly string[]) {
    const amount = column.kind === 'amount' && !column.show && cellAmount(column, row)
    const shown = amount === false ? shownCell(column, row) : rupees(amount)
    const maker = column === makers && createdParts(record(row))?.[1]
    const second = (column.second || maker) && [column.second?.(row), maker && `Created by: ${maker}`].filter(Boolean).join(' · ')
    const hangs = column.kind === 'date' && !column.wide && 'hangs'
    const made = column === created && (makers ? createdParts(record(row))?.[0] : createdLine(record(row))) // undefined: it is still to be read
    const isMade = made !== false && made !== ''
    const under =
      (second || isMade) &&
      html`${second && html`<span class="second ${hangs}">${second}</span>`}${isMade && html`<span class="second created ${hangs}">${made}</span>`}`
    let look = sides.get(column)!
    if (under && hangs) look += ' hung'
    if (amount !== false) look += amount === 0 ? ' rupees zero' : ' rupees'
    if (column.sum === 'main') look += ' main'
    if (hits.includes(column.name)) look += ' tf-hit'
    return html`<td class="${look}">${
      column.party ? html`<div class="party-name">${circle(String(shown))}<span>${shown}</span>${under}</div>` : html`${shown}${under}`
    }</td>`
  }

  function buttons(row: Row) {
    const why = off(row)
    if (why) return html`<td class="row-actions"><span class="badge-soft off">${why}</span></td>`
    if (menu)
      return html`<td class="row-actions"><button type="button" tabindex="-1" class="row-more" title="Actions"><i class="bi bi-three-dots-vertical"></i></button></td>`
    return html`<td class="row-actions">${actions
      .filter(({ when }) => when?.(row) ?? true)
      .map(action => {
        const { name, label, look } = action
        const title = saysOf(action, row)
        return html`<button type="button" tabindex="-1" class="btn btn-row ${look === 'danger' && 'btn-danger-quiet'}" data-action="${name}"${title && html` title="${title}"`}>${label}</button>`
      })}</td>`
  }

  function recordRow(row: Row, place: number): KeptRow[] {
    const rk = record(row)
    const hits = narrowing?.hits?.(row) ?? []
    const below = notes?.(row) ?? []
    const looks = [off(row) && 'off', below.length > 0 && 'noted', look(row)]
    return [
      [
        rk,
        html`<tr data-rk="${rk}" data-id="${rk.slice(rk.indexOf(':') + 1)}" data-place="${place}" class="${looks.filter(Boolean).join(' ')}"${says && html` title="${says}"`}>${
          number !== false && html`<td class="amount muted">${number ? number(row) : view.numberAt(place)}</td>`
        }${shownColumns.map(column => cell(column, row, hits))}${actions.length > 0 && buttons(row)}</tr>`,
      ],
      ...below.map(([label, text]): KeptRow => [`note of ${rk}`, noteRow(label, text)]),
    ]
  }

  /** A detail of a record as a row, below the column with the name. */
  function noteRow(label: string, text: string) {
    const shown = shownColumns
    const named = Math.max(
      0,
      shown.findIndex(({ party, rest, wide }) => party || rest || wide),
    )
    return html`<tr class="tf-note-row"><td colspan="${named + before}" class="tf-note-pad"></td><td colspan="99" class="tf-note-cell ${shown[named]?.party && 'party'}"><span class="tf-note-lbl">${label}:</span> ${text}</td></tr>`
  }

  /** A heading or sum between the records. Its text reaches up to the first column that has a value. */
  function lineRow(line: Line<Row>, place: number): KeptRow {
    const { key } = line
    const cells = line.cells(line.kind === 'head' ? recordsBelow(view.found, view.found.indexOf(line)) : [])
    const shown = shownColumns
    const filled = shown.findIndex(({ name }) => name in cells)
    const from = filled < 0 ? shown.length : filled
    const figure = (column: Column<Row>) => {
      const value = cells[column.name]
      return typeof value === 'number' ? (column.kind === 'amount' ? rupees(value) : grouped(value)) : value
    }
    const folding = key !== undefined && html` data-fold="${key}" data-place="${place}" aria-expanded="${view.isOpen(key) ? 'true' : 'false'}"`
    const markup = html`<tr class="line ${line.kind} depth-${line.depth}"${folding}><td colspan="${from + before}">${line.text}</td>${shown
      .slice(from)
      .map(
        column => html`<td class="${side(column)}">${figure(column)}</td>`,
      )}${actions.length > 0 && (key === undefined ? html`<td></td>` : html`<td class="row-actions">${groupButtons(key)}</td>`)}</tr>`
    return [`${line.kind} ${key ?? line.text}`, markup]
  }
  const groupButtons = (key: string) =>
    html`${groupActions
      .filter(({ when }) => when?.(key) ?? true)
      .map(
        ({ name, label }) => html`<button type="button" tabindex="-1" class="btn btn-row" data-action="${name}">${label}</button>`,
      )}<i class="bi bi-chevron-down fold"></i>`

  /** The rows at these places of `visible`. */
  const rowsAt = (from: number, to: number) =>
    view.visible.slice(from, to).flatMap((entry, index) => (isLine(entry) ? [lineRow(entry, from + index)] : recordRow(entry, from + index)))

  /** Draws the row around an element again, with what is known about its record now. */
  function refresh(element: Element) {
    const row = element.closest<HTMLElement>('tr[data-rk]')
    const record = rowOf(row)
    if (row && record !== undefined && rows.redraw(row, recordRow(record, Number(row.dataset.place))[0]![1])) built?.([row])
  }

  /** Reads when the records on the page were made, and shows it. */
  async function tellCreated() {
    const waiting = [...body.querySelectorAll('.created:empty')].map(line => line.closest('tr')!)
    if (waiting.length === 0) return
    await readCreated(waiting.map(({ dataset }) => dataset.rk!))
    for (const row of waiting) if (row.isConnected) refresh(row)
  }

  const nearEnd = new IntersectionObserver(([more]) => more!.isIntersecting && build(rowsAtOnce), { root: scroll, rootMargin: '400px' })
  const more = Object.assign(document.createElement('tr'), { className: 'more', innerHTML: '<td>Loading more…</td>' })
  table.addEventListener('whole', () => {
    if (into.hidden) return
    if (end - first < view.visible.length && view.visible.length <= mostPrinted && !isLong()) printWhole()
    if (end < view.visible.length) build(view.visible.length)
  })

  /** Finishes a drawing: hands on the changed rows, and watches the end of a list that grows. */
  function drawn(changed: Element[]) {
    built?.(changed.filter((row): row is HTMLElement => (row as HTMLElement).dataset.place !== undefined))
    void tellCreated()
    if (!isLong() || end >= view.visible.length) return
    more.cells[0]!.colSpan = across()
    body.append(more)
    nearEnd.observe(more)
  }

  /** Adds so many more rows to the page. */
  function build(many: number) {
    const from = end
    end = Math.min(from + many, view.visible.length)
    nearEnd.disconnect()
    more.remove()
    drawn(rows.add(rowsAt(from, end)))
  }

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

  const pageSize = () => (isLong() ? Math.max(1, view.visible.length) : rowsAPage)

  /**
   * Draws the page with the entry at this place. When the list `stays`, it keeps its number of rows, its place and the marked row; otherwise it begins at
   * the top. A list behind another tab is drawn when that opens.
   */
  function draw(place = first, stays = false) {
    for (const tell of told) tell()
    nearEnd.disconnect()
    more.remove()
    if (into.hidden) return void rows.show([])
    const pages = Math.max(1, Math.ceil(view.visible.length / pageSize()))
    const page = Math.max(0, Math.min(Math.floor(place / pageSize()), pages - 1))
    const many = Math.max(isLong() ? rowsAtFirst : rowsAPage, stays && isLong() ? end - first : 0)
    first = page * pageSize()
    end = Math.min(first + many, view.visible.length)
    created = createdAt()
    makers = created?.kind === 'date' ? shownColumns.find(({ party }) => party) : undefined
    sheet.classList.toggle('grows', isLong())
    const none = html`<tr class="nothing"><td colspan="${across()}">${entries.length === 0 ? nothing : (options.unfound ?? 'Nothing found')}</td></tr>`
    const changed = rows.show(view.found.length > 0 ? rowsAt(first, end) : [['nothing', none]])
    if (!stays) {
      body.querySelector('tr.current')?.classList.remove('current')
      if (isScrolled) scroll.scrollTop = 0
      isScrolled = false
    }
    drawn(changed)
    drawFoot(page, pages)
  }

  let footed = ''
  /** Writes the foot only if it differs: the browser would lay it out again, and a list is drawn at every change. */
  function putFoot({ text }: Markup) {
    if (text !== footed) foot.innerHTML = text
    footed = text
  }

  /** The pager, and the sums of all pages under their columns. */
  function drawFoot(page: number, pages: number) {
    const { count, sums, visible, numberAt } = view
    if (options.foot && !narrowing) return putFoot(options.foot(view.found))
    const across = shownColumns
    const summed = across.findIndex(({ sum }) => sum)
    const from = summed < 0 ? across.length : summed
    const entries = `${grouped(count)} ${count === 1 ? 'entry' : 'entries'}`
    const showing =
      count > 0 &&
      (isLong()
        ? summed >= 0 && entries
        : (pages > 1 || summed >= 0) && `Showing ${numberAt(first) + Number(isLine(visible[first]!))} to ${numberAt(end - 1)} of ${entries}`)
    const below = options.belowSums?.(view.found)
    const own =
      (showing || summed >= 0) &&
      html`<tr class="${below && 'sums-above'}"><td colspan="${from + before}"><div class="foot-pager"><span class="muted">${showing}</span>${pages > 1 && pageButtons(page, pages)}</div></td>${across
        .slice(from)
        .map(column =>
          column.sum
            ? html`<td class="amount ${column.kind === 'amount' && !column.total && 'rupees'} ${column.sum} ${leaves(column)}">${totalOf(column, sums[column.name]!)}</td>`
            : html`<td class="${leaves(column)}"></td>`,
        )}${actions.length > 0 && html`<td></td>`}</tr>`
    putFoot(html`${own}${below && html`<tr class="below-sums"><td colspan="${across.length + before + 1}" class="amount">${below}</td></tr>`}`)
    table.classList.toggle('footed', footed !== '')
    options.summed?.(sums)
  }
  const totalOf = (column: Column<Row>, sum: number) => column.total?.(sum) ?? (column.kind === 'amount' ? rupees(sum) : grouped(sum))

  /** Works out again which rows are visible. */
  function arrange() {
    view = viewOf({ entries, columns, query: typed(), stays: narrowing?.stays, sort, opened })
    table.role = view.folds ? 'treegrid' : null
  }
  /** Shows what search, filter and sort leave: from the top or, when the list `stays`, at the same place. */
  function find(stays = false) {
    arrange()
    draw(stays ? first : 0, stays)
  }

  /** Opens a closed group, or closes an open one. Returns the row of its head. */
  function fold(key: string) {
    const others = staysOpen() ? [...opened].filter(other => other !== key) : []
    opened = new Set(opened.has(key) ? others : [...others, key])
    find(true)
    return rowAt(view.visible.findIndex(entry => isLine(entry) && entry.key === key))
  }

  /** The row on the page for an entry at a place of `visible`. If it isn't there yet, the page is turned, or more rows are built. */
  function rowAt(place: number) {
    if (place < 0 || place >= view.visible.length) return
    if (isLong() && place >= end) build(place + rowsAtOnce - end)
    else if (place < first || place >= end) draw(place)
    return the(`[data-place="${place}"]`, body)
  }

  /** The row that is `by` records or groups further down, or up when `by` is below 0; at most the last one there is. */
  function beside(row: HTMLElement, by: number) {
    const step = Math.sign(by)
    let place = Number(row.dataset.place)
    let reached: number | undefined
    for (let left = Math.abs(by); left > 0; ) {
      place += step
      const entry = view.visible[place]
      if (!entry) break
      if (isLine(entry) && entry.key === undefined) continue
      reached = place
      left--
    }
    return reached === undefined ? undefined : rowAt(reached)
  }

  let waiting: ReturnType<typeof setTimeout> | undefined
  function stopWaiting() {
    clearTimeout(waiting)
    waiting = undefined
  }
  function findTyped() {
    stopWaiting()
    const { visible } = view
    arrange()
    if (view.visible !== visible) draw(0) // otherwise the same rows stand there already
  }
  search?.addEventListener('input', () => {
    isUnsearched = false
    stopWaiting()
    waiting = setTimeout(findTyped, pause)
  })
  foot.addEventListener('click', event => {
    const wanted = (event.target as HTMLElement).closest<HTMLElement>('[data-page]')?.dataset.page
    if (wanted === undefined) return
    draw(Number(wanted) * rowsAPage)
    into.scrollIntoView({ block: 'nearest' })
  })
  if (sorts)
    head.addEventListener('click', event => {
      const name = (event.target as Element).closest<HTMLElement>('[data-ts-dir]')?.dataset.column
      if (!name) return
      sort = sort?.column !== name ? { column: name, down: false } : sort.down ? undefined : { column: name, down: true }
      drawHead()
      find()
    })
  const rowOf = (element: Element | null): Row | undefined => {
    const row = element?.closest<HTMLElement>('tr[data-rk]')
    return row ? (view.visible[Number(row.dataset.place)] as Row) : undefined
  }
  body.addEventListener('click', event => {
    const button = (event.target as Element).closest<HTMLButtonElement>('[data-action], .row-more')
    const key = (event.target as Element).closest<HTMLElement>('[data-fold]')?.dataset.fold
    if (key !== undefined) return void (button ? groupActions.find(({ name }) => name === button.dataset.action)?.act(key) : fold(key))
    const row = rowOf(button)
    if (!button || !row) return
    if (button.matches('.row-more')) rowMenu(button, actions, row)
    else void actions.find(({ name }) => name === button.dataset.action)?.act(row)
  })

  // A text that is cut off is told in full under the mouse.
  body.addEventListener('mouseover', ({ target }) => {
    const cut = (target as Element).closest<HTMLElement>('td, .party-name > span')
    if (cut && cut.scrollWidth > cut.clientWidth) cut.title = cut.textContent!.trim()
  })

  drawHead()
  const list = {
    title,
    into,
    tools: options.tools,
    about: options.about,
    file: options.file,
    paper: options.paper,
    body,
    record,
    off,
    /** The record whose row holds this element. */
    rowOf,
    /** All records, whatever the search. */
    rows: () => view.records,
    /** The records that search, filter and sort leave, with the headings and sums between them. */
    found: () => view.found,
    /** The text that the list is searched for. */
    searched: typed,
    /** Ignores the text in the search box until the user types there again. */
    unsearch: () => void (isUnsearched = true),
    /** Searches now, without waiting until the user stops typing. */
    search() {
      stopWaiting()
      find()
    },
    /** Shows these records. Search, filter and sort stay, and so do the place and the marked row, unless the list is another one (`anew`). */
    show(changed: readonly Entry<Row>[], { anew = false, empty: says = empty }: { anew?: boolean; empty?: string } = {}) {
      entries = [...changed]
      isKnown = true
      nothing = says
      if (anew) opened = new Set()
      find(!anew)
      checkFields()
    },
    /** Says that the records could not be read. Those on the page stay, and an empty list says so instead of "none". */
    unread(why: string) {
      nothing = why ? `${notRead.replace(/\.$/, '')}. ${why}` : notRead
      draw()
    },
    /**
     * Shows the records once `asked` resolves, and returns true. If they can't be read, the user is told; with `orNone` the list is then emptied, because it
     * shows something else. False then, and when a newer reading has begun.
     */
    async read(asked: Promise<readonly Entry<Row>[]>, { anew, orNone = false }: { anew?: boolean; orNone?: boolean } = {}) {
      reading = asked
      if (entries.length === 0) {
        nothing = loading
        draw()
      }
      try {
        const read = await asked
        if (asked === reading) list.show(read, { anew })
        return asked === reading
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error
        if (asked !== reading) return false
        if (orNone) list.show([])
        list.unread(error.message)
        if (!error.isUnknown) ui.toast(notRead, 'error', error.message)
        return false
      }
    },
    /**
     * Resolves when the list shows what was last asked for and typed into its search, so that keys pressed early act on that. False when it could not be
     * read.
     */
    async ready() {
      let seen: typeof reading
      let isRead = true
      while (seen !== reading) {
        seen = reading
        isRead = await seen!.then(
          () => true,
          () => false,
        )
      }
      if (waiting) findTyped()
      return isRead
    },
    setColumns(changed: Column<Row>[]) {
      columns = changed
      drawHead()
      find(true)
      checkFields()
    },
    columns: () => columns,
    /** Applies a filter, or removes it. `again`: the same filter, now that more is known; the list keeps its place. */
    narrow(by: Narrowing<Row> | undefined, { again = false } = {}) {
      narrowing = by
      find(again)
    },
    notes: () => notes,
    /** Sets the details that are shown below each row, from the next drawing on. */
    annotate: (by: typeof notes) => void (notes = by),
    /** The column below which files say when a record was made. */
    createdAt,
    /** True once the list has shown its records, even if there are none. */
    isKnown: () => isKnown,
    /** How many records search and filter leave. */
    count: () => view.count,
    /** The sums of these records, by column. */
    sums: () => view.sums,
    /** Calls `tell` at each drawing. */
    whenDrawn: (tell: () => unknown) => void told.push(tell),
    beside,
    fold,
    /** Draws the rows again, for a list that was hidden, or whose records were changed in place. */
    draw: () => draw(first, true),
    /** The same for one row: the one around an element. */
    refresh,
    /** The same for the rows below the list, where it has its own (`foot`). */
    resum: () => void (options.foot && !narrowing && putFoot(options.foot(view.found))),
    /** True when search and filter leave this record. */
    holds: (rk: string) => view.found.some(entry => !isLine(entry) && record(entry) === rk),
    /** Turns to the page with this record, and returns its row. */
    reveal(rk: string) {
      const isIt = (entry: Entry<Row>) => !isLine(entry) && record(entry) === rk
      const head = view.found.slice(0, view.found.findIndex(isIt) + 1).findLast((entry): entry is Line<Row> => isLine(entry) && entry.key !== undefined)
      if (head && !view.isOpen(head.key!)) fold(head.key!)
      return rowAt(view.visible.findIndex(isIt))
    },
  }
  if (title) for (const join of joining) join(list)
  return list
}

/** The buttons of the pager: at most five pages, around the present one. */
function pageButtons(page: number, pages: number): Markup {
  const from = Math.max(0, Math.min(page - 2, pages - 5))
  const button = (to: number, label: string | number, name: string) =>
    html`<button type="button" class="btn btn-row ${to === page && 'current'}" data-page="${to}" aria-label="${name}"${(to < 0 || to >= pages) && html` disabled`}>${label}</button>`
  return html`<span class="pager">${button(page - 1, '«', 'Earlier page')}${Array.from({ length: Math.min(5, pages) }, (_, index) =>
    button(from + index, from + index + 1, `Page ${from + index + 1}`),
  )}${button(page + 1, '»', 'Next page')}</span>`
}
