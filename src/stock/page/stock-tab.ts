// A tab of the stock page: a day, a list of all products with boxes to type into, and a save that names every row that was refused.
import { rightDay } from '../../toolkit/page/another-day.ts'
import { Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { type ListBox, listBoxes } from '../../toolkit/page/list-boxes.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { parseCurrency } from '../../toolkit/rules/read-amount.ts'
import '../../toolkit/page/report-page.css'

export interface StockTab<Row, Name extends string> {
  /** The ids of the tab's elements. */
  ids: { date: string; search: string; grid: string }
  columns: Column<Row>[]
  boxes: Record<Name, ListBox<Row> & { head: string }>
  record: (row: Row) => string
  name: (row: Row) => string
  /** True while a search finds names only by their text, and not by their initials. */
  searchesText?: () => boolean
  read: (day: string) => Promise<readonly Row[]>
  /** Returns the saved quantity of a row that is being corrected; undefined for a new row. */
  corrects: (row: Row) => number | undefined
  /** Classes for a row. */
  look?: (row: Row) => string | false
  /** The name of the tab where an entry makes up for a saved quantity, which can't be set to 0. */
  tabToCorrect: string
}

/** Returns the markup of a tab: the box for its day, its search, and the place of its list. All are hidden at first. */
export const stockPane = ({ ids, dateLabel }: Pick<StockTab<never, never>, 'ids'> & { dateLabel: string }) =>
  html`<div class="filters" hidden><label for="${ids.date}">${dateLabel}</label><input type="date" class="form-control" id="${ids.date}" value="${rightDay()}" data-until-today>
      <input type="search" class="form-control list-search" id="${ids.search}" placeholder="Search this list" autocomplete="off"></div>
    <section class="report-list" id="${ids.grid}" hidden></section>`

/**
 * Fills a tab of `stockPane` with a list of products and boxes to type into. Returns functions for the tab. `load` reads the list of the chosen day: call it at
 * the start, and again from `whenDayChanged`. `filledRows` returns what there is to save, `saveRows` saves it. `More`: the names of the boxes besides the quantity.
 */
export function stockTab<Row, More extends string = never>(options: StockTab<Row, 'qty' | More>) {
  type Name = 'qty' | More
  const { ids, record, name } = options
  const date = the<HTMLInputElement>(`#${ids.date}`)
  const columns = Object.entries(options.boxes) as [Name, StockTab<Row, Name>['boxes'][Name]][]
  const search = the<HTMLInputElement>(`#${ids.search}`)
  const boxes = listBoxes<Row, Name>({ record, columns: options.boxes, last: '#saveBtn', search })
  const list = listTable<Row>({
    into: the(`#${ids.grid}`),
    number: false,
    columns: [...options.columns, ...columns.map(([box, { head }]) => ({ name: box, head, ...boxes.column(box) }))],
    record,
    about: () => date.value,
    search,
    name: row => (options.searchesText?.() ? '' : name(row)),
    words: row => name(row).toLowerCase(),
    look: options.look,
    empty: 'No products yet',
    grows: 150,
  })
  boxes.attachTo(list)

  focusFlow('.filters', [{ at: `#${ids.date}`, Enter: () => search }])

  const isFilled = ([, { qty }]: [Row, Record<Name, string>]) => parseCurrency(qty, true) > 0
  /** A sentence that names the rows whose saved quantity was set to 0: nothing is sent for them, so that they keep it. */
  function unchanged() {
    const rows = boxes.typed().filter(row => !isFilled(row) && options.corrects(row[0]) !== undefined)
    return (
      rows.length > 0 &&
      html`<br>${rows.map(([row]) => html`<br><b>${name(row)}</b>: still ${options.corrects(row)}`)}<br><small>An entry under ${options.tabToCorrect} evens it out.</small>`
    )
  }

  /** Reads the list of the chosen day. */
  function load() {
    list.draw() // boxes that were emptied don't wait for the answer
    return list.read(options.read(date.value))
  }

  return {
    list,
    boxes,
    load,
    day: () => date.value,
    /**
     * Returns the rows with a quantity, in the order of the list: those that were typed, and the saved ones that are being corrected. If there are none, a
     * message asks for a quantity, and the answer is undefined.
     */
    async filledRows(missing: string) {
      const entered = list.rows().filter(row => boxes.isTyped(row) || options.corrects(row) !== undefined)
      const filled = entered.map((row): [Row, Record<Name, string>] => [row, boxes.textsOf(row)]).filter(isFilled)
      if (filled.length > 0) return filled
      await tellFault({ title: 'Enter Quantity', text: html`${missing}${unchanged()}`, at: `#${ids.grid} [data-box=qty]` })
    },
    /** Calls back when another day was chosen. */
    whenDayChanged(changed: () => unknown) {
      // A day in the future is put right when the box is left: on its way to 30/12/2026, a typed date is 30/01/2027 for a moment.
      date.addEventListener('change', () => date.value && date.value <= rightDay() && changed())
    },
    /**
     * Saves row by row. Rows that were refused are named and keep their texts, and false comes back. The others are done, and a second press leaves them alone.
     */
    async saveRows(rows: Row[], write: (row: Row) => Promise<unknown>, saved: string) {
      const refused: Markup[] = []
      await ui.busy('Please wait...', async () => {
        for (const row of rows) {
          try {
            await write(row)
            boxes.clear(row)
          } catch (error) {
            if (!(error instanceof Unanswered)) throw error
            refused.push(html`<b>${name(row)}</b>: ${error.message}<br>`)
          }
        }
      })
      if (refused.length > 0) {
        await ui.alert('Not all of it is saved', html`${refused}`, 'error')
        return false
      }
      const still = unchanged()
      if (still) await ui.alert('Saved', html`${saved}${still}`, 'success')
      else ui.toast('Saved', 'success', saved, 1500)
      boxes.clear()
      return true
    },
  }
}
