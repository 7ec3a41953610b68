// A list of all ledgers: by category, each with its heading, or one after the other.
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { type ListTableOptions, listTable } from '../../toolkit/page/list-table.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type Entry, Line, recordsOf } from '../../toolkit/rules/list-lines.ts'
import type { Period, StatementRow } from '../operations.ts'
import { byCategory, type Category, categoryOf, hasLedger } from '../rules/ledger-kinds.ts'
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
  let rows: readonly StatementRow[] = []
  let grouped = false
  const list = listTable<StatementRow>({
    ...options,
    into,
    about: period && (() => briefPeriod(period())),
    search,
    record: row => `ledger:${places.get(row)}`,
    hides: row => folded.has(categoryOf(row)),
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
  const entries = (): readonly Entry<StatementRow>[] => (grouped ? byCategory(rows).flatMap(category => [head(category), ...category.rows]) : rows)

  list.body.addEventListener('click', event => {
    const pressed = (event.target as Element).closest<HTMLElement>('[data-fold], [data-category]')
    const key = Number(pressed?.dataset.fold ?? pressed?.dataset.category)
    if (pressed?.dataset.fold) {
      folded.delete(key) || folded.add(key)
      return list.show(entries())
    }
    // The search narrows the category that opens, too.
    const category = pressed && byCategory(recordsOf(list.found())).find(category => category.key === key)
    if (category) return void openCategory(category)
    const row = list.rowOf(event.target as Element)
    if (row) void open(row)
  })

  // What the user searches for may be in a folded category.
  search?.addEventListener('input', () => {
    if (folded.size === 0) return
    folded.clear()
    list.show(entries())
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
      folded.clear()
      places.clear()
      for (const row of all) places.set(row, places.size)
      list.show(entries(), { anew: true })
      cursor.markRow()
    },
  }
}
