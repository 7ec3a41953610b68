// The documents of a GSTR-2B on the page: a tab for each section, one for the comparison with the purchases, and the activity log as the last.
import { download } from '../../print/page/report-files.ts'
import { quotedCsv } from '../../print/rules/report-document.ts'
import { the } from '../../toolkit/page/dom.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { type Column, cellAmount, isFigure } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { grouped, money } from '../../toolkit/rules/inr.ts'
import { recordsOf } from '../../toolkit/rules/list-lines.ts'
import type { Statement } from '../rules/gstr2b.ts'
import { fileLines, fileName, type ShownRow, type Tab, tabs, wordsOf } from '../rules/gstr2b-tabs.ts'
import { type Gstr2bMatchRow, type MatchState, matchStates } from '../rules/match-books.ts'

/** The elements that `openStatementDocuments` fills. */
export const documentsMarkup = html`<div class="filters" id="docFilters"><div class="tabs" role="group" aria-label="Documents" id="docTabs"></div><input type="search" class="form-control list-search" id="docSearch" placeholder="Search documents" aria-label="Search supplier, GSTIN or number" autocomplete="off"></div>
<div class="match-line" id="matchLine"><button type="button" class="btn btn-quiet" id="btnMatch"></button><div class="tabs" role="group" aria-label="Status" id="matchChips"></div></div>
<section class="sheet" id="matchIntro">Compares each <b>B2B invoice in GSTR-2B</b> with your <b>purchases and expenses in Nivra</b> (same data as Excel Report → GST Input), by supplier GSTIN + invoice number, then by supplier + amount.<ul>
    <li><b>Matched</b> — same invoice, same amounts (₹1 tolerance).</li><li><b>Amount differs</b> / <b>Invoice no. format differs</b> — check the entry.</li>
    <li><b>Same amount, no. differs</b> — same supplier, amounts and a close date, but Nivra holds no matching number (expenses and auto-numbered purchases). Confirm it's the same bill.</li>
    <li><b>Not in Nivra</b> — supplier reported it but it isn't entered in Nivra.</li><li><b>Not in GSTR-2B</b> — entered in Nivra this month but the supplier hasn't reported it yet (ITC at risk).</li></ul></section>
<section class="report-list" id="documents"></section>`

/**
 * The name goes into data-tab, from which the click handler reads the choice. An empty name is
 * valid and stands for "All" among the status buttons. An undefined count leaves the number out,
 * while a count of 0 is shown.
 */
const tabButton = (name: string, label: string, count: number | undefined, isOn: boolean) =>
  html`<button type="button" class="tab ${isOn && 'active'}" data-tab="${name}" aria-pressed="${String(isOn)}">${label}${count !== undefined && html` <b>${grouped(count)}</b>`}</button>`

/** The row with the sum of each column of amounts. */
function totalRow(all: readonly Column<ShownRow>[], rows: readonly ShownRow[]): Markup {
  // An empty list gets no total row rather than one with zeros.
  if (rows.length === 0) return html``
  // The label "Total" takes the place of the first column, so the sums begin at the second. The
  // fileOnly columns have to go before that, or the sums would stand under the wrong headings.
  const [, ...columns] = all.filter(({ fileOnly }) => !fileOnly)
  // A column without figures gives false instead of a sum, which keeps its cell in the row so that
  // the later sums stay in line.
  const sum = (column: Column<ShownRow>) => isFigure(column) && money(rows.reduce((sum, row) => sum + cellAmount(column, row), 0))
  return html`<tr><td>Total (${grouped(rows.length)})</td>${columns.map(column => html`<td class="amount ${column.spare && 'spare'}">${sum(column)}</td>`)}</tr>`
}

/**
 * Returns functions that show the documents of a GSTR-2B in tabs. `documentsMarkup` must be on the page already. Call `showStatement` before the other
 * functions.
 */
export function openStatementDocuments() {
  let statement: Statement | undefined
  // Undefined means not compared yet, and draw then shows the introduction. An empty array counts
  // as a finished comparison that has no rows.
  let match: readonly Gstr2bMatchRow[] | undefined
  /** The result to which the match is narrowed down. */
  let status: MatchState | undefined
  // The log has no entry in `tabs`, so code that looks up columns or rows has to treat 'log'
  // apart.
  let tab: Tab | 'log' = 'b2b'

  // The position of a row in the open tab, from which the list makes the row's key. The map is
  // keyed by the row object itself, so two documents with equal contents still get keys of their
  // own.
  let places = new Map<ShownRow, number>()
  const search = the<HTMLInputElement>('#docSearch')
  const list = listTable<ShownRow>({
    into: the('#documents'),
    title: 'GSTR-2B',
    number: false,
    grows: 25,
    ownCreated: true,
    search,
    words: wordsOf,
    columns: tabs.b2b.columns,
    record: row => `document:${places.get(row)}`,
    empty: 'No documents in this section.',
    unfound: 'Nothing matches your search.',
    // While the log is open the list has no columns of its own, so those of the B2B tab stand in
    // to keep the lookup valid.
    foot: found => totalRow(tabs[tab === 'log' ? 'b2b' : tab].columns, recordsOf(found)),
    footStays: true,
  })
  listCursor(list, { leave: () => search.focus(), search })

  // Apart from 'match', the name of a tab is also the name of a section in the statement. Without
  // a statement or a match the result is an empty list, so callers need no check.
  const rowsIn = (which: Tab): readonly ShownRow[] =>
    which === 'match' ? (match ?? []).filter(row => !status || status === row.status) : (statement?.[which] ?? [])

  function drawRows() {
    const rows = tab === 'log' ? [] : rowsIn(tab)
    // The old rows are taken out before the columns change, because rows of one section need not
    // have the fields that the columns of another read. Comparing the column arrays by identity
    // skips this when the same tab is drawn again.
    if (tab !== 'log' && list.columns() !== tabs[tab].columns) {
      list.show([])
      list.setColumns(tabs[tab].columns)
    }
    // This must come before list.show, since the list asks for the key of a row through `places`.
    places = new Map(rows.map((row, place) => [row, place]))
    list.show(rows, { anew: true })
  }

  function drawTabs(sections: Statement) {
    const counts = Object.entries(tabs).map(([name, { label }]) => {
      const count = name === 'match' ? match?.length : sections[name as keyof Statement].length
      return tabButton(name, label, count, name === tab)
    })
    the('#docTabs').innerHTML = html`${counts}${tabButton('log', 'Activity', undefined, tab === 'log')}`.text
    const again = the<HTMLButtonElement>('#btnMatch')
    if (!again.disabled) again.textContent = match ? 'Match again' : 'Match with purchases in Nivra' // else it says that it is matching
    again.className = `btn ${match ? 'btn-quiet' : 'btn-primary'}`
    // The `!` holds because `of` is called only inside the branch where a match exists. A status
    // that no row has gets no button.
    const of = (state: string) => match!.filter(row => row.status === state).length
    the('#matchChips').hidden = !match
    if (match)
      the('#matchChips').innerHTML = html`${tabButton('', 'All', match.length, !status)}${Object.entries(matchStates)
        .filter(([state]) => of(state) > 0)
        .map(([state, text]) => tabButton(state, text, of(state), status === state))}`.text
  }

  function draw() {
    const isMatch = tab === 'match' && statement !== undefined
    // The values are tested for truth only, so a statement or a match can stand for "shown".
    // Without a statement everything here is hidden except the log, whose element #gfLog is not in
    // `documentsMarkup` and must come from the page.
    const shown: Record<string, unknown> = {
      docFilters: statement,
      docSearch: statement && tab !== 'log',
      matchLine: isMatch,
      matchIntro: isMatch && !match,
      documents: statement && tab !== 'log' && (!isMatch || match),
      gfLog: !statement || tab === 'log',
    }
    for (const [id, isShown] of Object.entries(shown)) the(`#${id}`).hidden = !isShown
    if (statement) drawTabs(statement)
    drawRows()
  }

  const chosen = (place: string, choose: (name: string) => void) =>
    the(place).addEventListener('click', ({ target }) => {
      // A click may land on the count inside a button, so the search goes upwards from the target.
      // A click between the buttons finds none. The test is for undefined because the empty name
      // of "All" must pass.
      const name = (target as Element).closest<HTMLElement>('[data-tab]')?.dataset.tab
      if (name === undefined) return
      choose(name)
      draw()
      // Drawing replaces the buttons, and the one that was clicked is gone with its focus. The new
      // button of the same name takes the focus, so keyboard users keep their place.
      the(`${place} [data-tab="${name}"]`).focus()
    })
  chosen('#docTabs', name => void (tab = name as Tab | 'log'))
  chosen('#matchChips', name => void (status = (name || undefined) as MatchState | undefined))

  return {
    /** Shows these documents, not compared with the books yet. Without a statement only the log is on the page. */
    showStatement(next: Statement | undefined) {
      statement = next
      // A match and its status belong to the statement they were made from, so neither may outlive
      // it.
      match = status = undefined
      if (statement && tab === 'log') tab = 'b2b'
      draw()
    },
    draw,
    /** Shows how the documents agree with the books. `found`: the result for each invoice. */
    showMatch(found: readonly Gstr2bMatchRow[]) {
      // The open tab stays as it is; the rows appear once the match tab is open. Any earlier
      // status is dropped, so the new result starts with all of its rows.
      match = found
      status = undefined
      draw()
    },
    /** Saves the documents or the activities that are listed. The file is named after the tab, the GSTIN and the period (MMYYYY). */
    async saveCsv(gstin: string, period: string) {
      if (!statement) return
      // The log is exported by its own button, so the click is passed on to it.
      if (tab === 'log') return the('#btnLogCsv').click()
      await list.ready()
      // The file holds what the list has found, so a search or a chosen status narrows the export
      // too.
      const rows = recordsOf(list.found())
      if (rows.length === 0) return ui.alert('Nothing to export', 'This tab has no rows.', 'info')
      download(quotedCsv(fileLines(tab, rows)), fileName(tab, gstin, period), 'text/csv;charset=utf-8')
    },
  }
}
