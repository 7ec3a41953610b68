// A list of all ledgers: by category, each with its heading, or one after the other.
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { type ListTableOptions, listTable } from '../../toolkit/page/list-table.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type Entry, Line, recordsOf } from '../../toolkit/rules/list-lines.ts'
import type { Period, StatementRow } from '../operations.ts'
import { byCategory, type Category, hasLedger } from '../rules/ledger-kinds.ts'
import { briefPeriod } from '../rules/sheets.ts'
import './ledgers.css'

interface LedgerListOptions extends Pick<ListTableOptions<StatementRow>, 'into' | 'title' | 'tools' | 'columns' | 'search' | 'foot' | 'name' | 'words'> {
  /** Returns the period of the ledgers on show, for files. */
  period?: () => Period
  /** Called when the user presses a ledger. */
  open: (row: StatementRow) => unknown
  /** Called when the user presses the heading of a category. */
  openCategory: (category: Category) => unknown
}

/** Puts a list of ledgers into the element `into`. Call `show` to fill it. */
export function ledgerList({ into, open: openLedger, openCategory, search, period, ...options }: LedgerListOptions) {
  const open = (row: StatementRow) => (hasLedger(row) ? openLedger(row) : undefined)
  const places = new Map<StatementRow, number>()
  const folded = new Set<number>()
  /** The numbers that ledgers keep while a category is folded. */
  const numbers = new Map<StatementRow, number>()
  let rows: readonly StatementRow[] = []
  let grouped = false
  const list = listTable<StatementRow>({
    ...options,
    into,
    about: period && (() => briefPeriod(period())),
    search,
    record: row => `ledger:${places.get(row)}`,
    number: row => numbers.get(row),
    regrouped(found) {
      const left = new Set(found)
      return folded.size > 0 ? entries(rows.filter(row => left.has(row))) : undefined
    },
    grows: true,
    empty: 'No ledgers in this period',
    look: row => hasLedger(row) && 'opens',
    built: () => rows.length > 0 && !list.body.querySelector('.current') && cursor.markRow(), // a search may have taken the marked row away
  })
  const cursor = listCursor(list, {
    active: () => !into.closest('[hidden]'),
    isRing: search !== undefined,
    search,
    open: { label: 'Open ledger', act: open },
  })

  const head = ({ key, title }: Category) =>
    new Line<StatementRow>(
      'head',
      html`<button type="button" class="fold" tabindex="-1" data-fold="${key}" aria-expanded="${String(!folded.has(key))}" aria-label="Fold"><i class="bi bi-chevron-down"></i></button><button
        type="button" class="category" tabindex="-1" data-category="${key}">${title}</button>`,
    )
  /** Returns ledgers as the list's entries. `isOpen`: also those of folded categories. */
  const entries = (of = rows, isOpen = false): readonly Entry<StatementRow>[] =>
    grouped ? byCategory(of).flatMap(category => [head(category), ...(!isOpen && folded.has(category.key) ? [] : category.rows)]) : of

  list.body.addEventListener('click', event => {
    const pressed = (event.target as Element).closest<HTMLElement>('[data-fold], [data-category]')
    const key = Number(pressed?.dataset.fold ?? pressed?.dataset.category)
    if (pressed?.dataset.fold) {
      if (folded.size === 0) for (const [place, row] of recordsOf(list.found()).entries()) numbers.set(row, place + 1)
      folded.delete(key) || folded.add(key)
      return list.show(entries(rows, list.searched() !== '')) // a search goes through all ledgers, and folds what it has found
    }
    // The search narrows the category that opens, too.
    const shown = new Set(list.found())
    const category = pressed && byCategory(rows.filter(row => shown.has(row) || (folded.has(key) && numbers.has(row)))).find(category => category.key === key)
    if (category) return void openCategory(category)
    const row = list.rowOf(event.target as Element)
    if (row) void open(row)
  })

  function unfold() {
    folded.clear()
    numbers.clear()
  }
  // What the user searches for may be in a folded category.
  search?.addEventListener('input', () => {
    const hadFolded = folded.size > 0
    unfold()
    if (hadFolded) list.show(entries())
  })

  return {
    list,
    cursor,
    /** Says "Loading…" until the rows of another period are there. */
    wait() {
      rows = []
      list.show([], { anew: true, empty: 'Loading…' })
    },
    /** Shows these ledgers. `byGroups`: by category, each with its heading. */
    show(all: readonly StatementRow[], byGroups: boolean) {
      rows = all
      grouped = byGroups
      unfold()
      places.clear()
      for (const row of all) places.set(row, places.size)
      list.show(entries(), { anew: true })
      cursor.markRow()
    },
  }
}
