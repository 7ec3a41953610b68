// The markup of a list: its head, its rows and its foot. It follows from the columns and from what is listed; `built-rows.ts` says which rows are on the page.
import { type Column, cellAmount, circle, isFigure, namePlace, shownCell } from '../rules/columns.ts'
import { html, type Markup } from '../rules/html.ts'
import { grouped, rupees } from '../rules/inr.ts'
import { headsAbove, isLine, type Line, recordsOfLine, type Sort } from '../rules/list-lines.ts'
import type { ListView } from '../rules/list-view.ts'
import type { BuiltPart } from './built-rows.ts'
import { createdLine, createdLines, createdTexts } from './created-lines.ts'
import type { KeptRow } from './kept-rows.ts'
import type { ListTableOptions } from './list-table.ts'
import { saysOf } from './row-menu.ts'

/** A blank at which no line ends: in a narrow column, "by Asha" goes below the time at which Asha created the record. */
const noBreak = '\u00a0'

/** What the list filter adds to the rows. */
export interface FilterMarks<Row> {
  /** The names of the columns in which a record matched. */
  hits?: (row: Row) => readonly string[]
  /** The details of a record that are shown below its row, a line each. */
  notes?: (row: Row) => readonly (readonly [label: string, text: string])[]
}

/** Returns functions that draw a list with these columns. Call it again when the columns change. */
export function listMarkup<Row>(columns: readonly Column<Row>[], options: ListTableOptions<Row>) {
  const { title, ownCreated, record, number, whyOff, says, sumsName, alwaysPager, grows, writesAmount = rupees } = options
  const shown = columns.filter(({ fileOnly }) => !fileOnly)
  const totalOf = (column: Column<Row>, sum: number) => column.total?.(sum) ?? (column.kind === 'amount' ? writesAmount(sum) : grouped(sum))
  const classes = new Map(shown.map(column => [column, classesOf(column)]))
  /** The column below which the rows say when their record was made. */
  const created = title && !ownCreated ? (columns.find(({ kind }) => kind === 'date') ?? columns.find(({ fileOnly, kind }) => !fileOnly && !kind)) : undefined
  /** The column that says who made a record. Below a party's name there is more room for that than below a day. */
  const makers = created?.kind === 'date' ? shown.find(({ party }) => party) : undefined
  /** How many columns there are before those of the list: the one for "#". */
  const before = number === false ? 0 : 1
  const hasActions = (options.actions ?? []).length > 0
  /**
   * Returns a cell across the first `count` columns of the list. Columns that a narrow window leaves out have a cell of their own, which is left out with them:
   * so the next cells stay under their headings.
   */
  function across(count: number, content: string | Markup) {
    const narrow = shown.slice(0, count).map(narrowClasses).filter(Boolean)
    return html`<td colspan="${before + count - narrow.length}">${content}</td>${narrow.map(classes => html`<td class="${classes}"></td>`)}`
  }

  function cell(column: Column<Row>, row: Row, hits: readonly string[]) {
    const amount = column.kind === 'amount' && !column.show && cellAmount(column, row)
    const text = amount === false ? shownCell(column, row) : writesAmount(amount)
    const maker = column === makers && createdTexts(record(row))?.[1]
    const second = (column.second || maker) && [column.second?.(row), maker && `Created by: ${maker}`].filter(Boolean).join(' · ')
    const hangs = column.kind === 'date' && !column.wide && 'hangs'
    const made = column === created && (makers ? createdTexts(record(row))?.[0] : createdLine(record(row))?.replace(/ (?!by )/g, noBreak)) // undefined: it is still to be read
    const isMade = made !== false && made !== ''
    const under =
      (second || isMade) &&
      html`${second && html`<span class="second ${hangs}">${second}</span>`}${isMade && html`<span class="second created ${hangs}"${made && html` data-says="${made}"`}></span>`}`
    let look = classes.get(column)!
    if (under && hangs) look += ' hung'
    if (amount !== false) look += amount === 0 ? ' rupees zero' : ' rupees'
    if (column.sum === 'main') look += ' main'
    if (hits.includes(column.name)) look += ' tf-hit'
    /** When the record was created, and by whom, for add-ons of other makers: they read this text from an attribute of the cell. */
    const wholeLine = column === created && createdLines(record(row))
    return html`<td class="${look}"${wholeLine && html` data-lt-created="${wholeLine}"`}>${
      column.party ? html`<div class="party-name">${circle(String(text))}<span>${text}</span>${under}</div>` : html`${text}${under}`
    }</td>`
  }

  /** The row of a record, and those of its details. `count`: its number in the list. */
  function recordRows(row: Row, place: number, count: number, { hits, notes }: FilterMarks<Row>): KeptRow[] {
    const rk = record(row)
    const matched = hits?.(row) ?? []
    const below = notes?.(row) ?? []
    const looks = [whyOff?.(row) && 'off', below.length > 0 && 'noted', options.look?.(row)]
    const id = rk.slice(rk.indexOf(':') + 1)
    const names = options.ofSeveral ? html`data-deep-ids` : html`data-id` // add-ons of other makers find the row's records by these names
    return [
      [
        rk,
        html`<tr data-rk="${rk}" ${names}="${id}" ${options.attributes?.(row)} data-place="${place}" class="${looks.filter(Boolean).join(' ')}"${says && html` title="${says}"`}>${
          number !== false && html`<td class="amount muted">${number?.(row) ?? count}</td>`
        }${shown.map(column => cell(column, row, matched))}${hasActions && actionsCell(row, options)}</tr>`,
      ],
      ...below.map(([label, text]): KeptRow => [`note of ${rk}`, noteRow(label, text)]),
    ]
  }

  /** A detail of a record as a row, below the column with the name. */
  function noteRow(label: string, text: string) {
    const named = namePlace(shown)
    return html`<tr class="tf-note-row">${named + before > 0 && html`<td colspan="${named + before}" class="tf-note-pad"></td>`}<td colspan="99" class="tf-note-cell ${shown[named]?.party && 'party'}"><span class="tf-note-lbl">${label}:</span> ${text}</td></tr>`
  }

  /** A heading or sum between the records. Its text reaches up to the first column that has a value. */
  function lineRow(line: Line<Row>, place: number, { found, isOpen }: ListView<Row>): KeptRow {
    const { key } = line
    const records = recordsOfLine(found, found.indexOf(line))
    const [text, cells] = [line.text(records), line.cells(records)]
    const filled = shown.findIndex(({ name }) => name in cells)
    const from = filled < 0 ? shown.length : filled
    const figure = (column: Column<Row>) => {
      const value = cells[column.name]
      return typeof value === 'number' ? totalOf(column, value) : value
    }
    const folding = key !== undefined && html` data-fold="${key}" data-place="${place}" aria-expanded="${isOpen(key) ? 'true' : 'false'}"`
    const markup = html`<tr class="line ${line.kind === 'head' ? 'head' : 'sum'} depth-${line.depth}"${folding}>${across(from, text)}${shown
      .slice(from)
      .map(column => html`<td class="${classes.get(column)}">${figure(column)}</td>`)}${hasActions && groupCell(key, options)}</tr>`
    return [`${line.kind} ${key ?? text}`, markup]
  }

  return {
    created,
    /** True when the rows have a second line. */
    isTall: created?.kind === 'date' || shown.some(({ second }) => second),
    /** The heads of the columns. `sorts`: a click on them sorts the list, which is sorted by `sort` now. */
    head: (sorts: boolean, sort: Sort | undefined) =>
      html`<tr>${before > 0 && html`<th class="amount">#</th>`}${shown.map(
        column =>
          html`<th data-column="${column.name}" data-kind="${column.kind ?? 'text'}" class="${classes.get(column)} ${sorts && column.head && 'ts-th'}" id="${column.headId}"${headTips(column, sorts, sort)}>${column.head || html`<span class="visually-hidden">${column.name}</span>`}${column.note && html` <span class="note">— ${column.note}</span>`}${sorts && column.head && html`<i class="ts-ico" aria-hidden="true"></i>`}</th>`,
      )}${hasActions && (options.menu ? html`<th><span class="visually-hidden">Actions</span></th>` : html`<th class="amount">${options.actionsHead ?? 'Action'}</th>`)}</tr>`,
    /** The visible rows from the place `from` up to, but without, `to`. */
    rows: (view: ListView<Row>, from: number, to: number, marks: FilterMarks<Row>) =>
      view.visible.slice(from, to).flatMap((entry, index) => {
        const place = from + index
        return isLine(entry) ? [lineRow(entry, place, view)] : recordRows(entry, place, view.numberAt(place), marks)
      }),
    /** The heads of the groups that have begun before the place `from` and go on there. */
    headsAbove: (view: ListView<Row>, from: number) => headsAbove(view.visible, from).map(line => lineRow(line, from, view)),
    /** A text across all columns, in place of the rows. */
    nothing: (text: string | Markup): KeptRow => [
      'nothing',
      html`<tr class="nothing"><td colspan="${before + shown.length + Number(hasActions)}">${text}</td></tr>`,
    ],
    /** The pager, and the sums of all pages under their columns. `below`: a line below the sums. */
    foot({ count, sums, visible, numberAt, folds }: ListView<Row>, { first, end, page, pages, isLong }: BuiltPart, below: Markup | undefined) {
      /** A report with pages that is shown whole, because it is sorted or filtered: it is one page. */
      const isWhole = isLong && alwaysPager && !grows && !folds
      const summed = shown.findIndex(({ sum }) => sum)
      const from = summed < 0 ? shown.length : summed
      const { counts } = options
      const [one, many] = counts ?? ['entry', 'entries']
      const all = grouped(count)
      const entries = `${all} ${count === 1 ? one : many}`
      const ends = isWhole ? [1, count] : count > 0 ? [numberAt(first) + Number(isLine(visible[first]!)), numberAt(end - 1)] : []
      const [top, bottom] = ends.map(place => grouped(place))
      const showing =
        count > 0 &&
        ((isLong && !isWhole) || (counts && pages === 1)
          ? summed >= 0 && (counts ? `Showing ${entries}` : entries)
          : (pages > 1 || summed >= 0) && (counts ? `Showing ${top}–${bottom} of ${all}` : `Showing ${top} to ${bottom} of ${all} entries`))
      const own =
        (showing || summed >= 0) &&
        html`<tr class="${below && 'sums-above'}">${across(from, html`<div class="foot-pager"${options.pagerId && html` id="${options.pagerId}"`}><span class="muted">${showing}</span>${(pages > 1 || (alwaysPager && !counts && (!isLong || isWhole) && count > 0)) && pageButtons(page, pages, counts !== undefined)}${sumsName && html`<b>${sumsName}</b>`}</div>`)}${shown
          .slice(from)
          .map(column =>
            column.sum
              ? html`<td ${column.sumId && html`id="${column.sumId}" `}class="amount ${column.kind === 'amount' && !column.total && 'rupees'} ${column.sum} ${narrowClasses(column)}">${totalOf(column, sums[column.name]!)}</td>`
              : html`<td class="${narrowClasses(column)}"></td>`,
          )}${hasActions && html`<td></td>`}</tr>`
      return html`${own}${below && html`<tr class="below-sums"><td colspan="${shown.length + before + 1}" class="amount">${below}</td></tr>`}`
    },
  }
}

/** The classes by which a column is left out where there is no room or no tax. */
const narrowClasses = <Row>({ spare, tax }: Column<Row>) => [spare && 'spare', tax && 'tax'].filter(Boolean).join(' ')
/** The classes for every cell of a column. */
const classesOf = <Row>(column: Column<Row>) =>
  [isFigure(column) ? 'amount' : column.wide && 'wide', column.rest && 'rest', narrowClasses(column)].filter(Boolean).join(' ')

/** The attributes of a column's head: its text under the mouse, and how it sorts. */
function headTips<Row>({ name, head, note, about = note }: Column<Row>, sorts: boolean, sort: Sort | undefined) {
  if (!head || !sorts) return html` title="${about}"`
  const way = sort?.column !== name ? undefined : sort.down ? 'desc' : 'asc'
  const tips = { asc: 'Sorted ascending — click for descending', desc: 'Sorted descending — click to clear sort' }
  return html`${way && html` data-ts-dir="${way}"`} title="${[about, way ? tips[way] : 'Click to sort ascending'].filter(Boolean).join('\n')}"`
}

/** The last cell of a record's row: its buttons, its menu, or why it doesn't count. */
function actionsCell<Row>(row: Row, { whyOff, menu, actions = [], belowActions }: ListTableOptions<Row>) {
  const why = whyOff?.(row)
  if (why) return html`<td class="row-actions"><span class="badge-soft off">${why}</span></td>`
  if (menu)
    return html`<td class="row-actions"><button type="button" tabindex="-1" class="row-more" title="Actions"><i class="bi bi-three-dots-vertical"></i></button></td>`
  return html`<td class="row-actions">${actions
    .filter(({ when }) => when?.(row) ?? true)
    .map(action => {
      const { name, label, icon, look, bare, locked } = action
      const why = locked?.(row)
      return html`<button type="button" tabindex="-1" class="btn btn-row ${look && `btn-${look}-quiet`}" data-action="${name}" title="${why || saysOf(action, row) || label}"${why && html` disabled`}>${icon && html`<i class="bi ${icon}"></i> `}${!bare && label}</button>`
    })}${belowActions?.(row)}</td>`
}

/** The last cell of a heading or sum: the buttons of a group that folds. */
function groupCell<Row>(key: string | undefined, { groupActions = [] }: ListTableOptions<Row>) {
  if (key === undefined) return html`<td></td>`
  return html`<td class="row-actions">${groupActions
    .filter(({ when }) => when?.(key) ?? true)
    .map(
      ({ name, label }) => html`<button type="button" tabindex="-1" class="btn btn-row" data-action="${name}">${label}</button>`,
    )}<i class="bi bi-chevron-down fold"></i></td>`
}

/** The buttons of the pager: five pages around the present one, or all. `isNarrow`: fewer at both ends, up to two on each side of the present page. */
function pageButtons(page: number, pages: number, isNarrow: boolean): Markup {
  const from = Math.max(0, isNarrow ? page - 2 : Math.min(page - 2, pages - 5))
  const end = Math.min(pages, isNarrow ? page + 3 : from + 5)
  const [earlier, next] = isNarrow ? '‹›' : '«»'
  const button = (to: number, label: string | number, name: string) =>
    html`<button type="button" class="btn btn-row ${to === page && 'current'}" data-page="${to}" aria-label="${name}"${(to < 0 || to >= pages) && html` disabled`}>${label}</button>`
  return html`<span class="pager">${button(page - 1, earlier!, 'Earlier page')}${Array.from({ length: end - from }, (_, index) =>
    button(from + index, from + index + 1, `Page ${from + index + 1}`),
  )}${button(page + 1, next!, 'Next page')}</span>`
}
