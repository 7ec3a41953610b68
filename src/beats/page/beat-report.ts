// The tab with reports on the visits of a period: sums in a table, or every visit as a card with its photos.
import { printPage } from '../../print/page/print-page.ts'
import { reportPageMarkup } from '../../print/rules/report-document.ts'
import type { TableRow } from '../../print/rules/table-row.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { once } from '../../toolkit/page/once.ts'
import { choiceFilter, partyFilter } from '../../toolkit/page/report-filters.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { dashedDay } from '../../toolkit/rules/calendar.ts'
import { cellAmount, cellText, cellValue, isFigure } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { recordsOf } from '../../toolkit/rules/list-lines.ts'
import { nameSearch } from '../../toolkit/rules/names.ts'
import type { BeatCustomer, BeatSheet, ReportFilter, ReportKind, VisitCard } from '../operations.ts'
import { withLabels } from '../rules/customer-labels.ts'
import { type ReportColumn, type ReportTable, reportTables } from '../rules/report-tables.ts'
import { placeChip } from '../rules/visit-cards.ts'
import { notDone } from './not-done.ts'
import type { Office } from './office.ts'
import { salesmanBox } from './office.ts'
import { exportButton, periodBoxes, saveSheet, showButton, totalRow } from './tab-parts.ts'
import { visitCards } from './visit-cards.ts'

const choices: [ReportKind, string][] = [
  ...(['beatSales', 'salesman', 'visits', 'missed'] as const).map((kind): [ReportKind, string] => [kind, reportTables[kind].title]),
  ['visitSummary', 'Visit Summary (with photos)'],
]
const ofCustomer: ReportKind[] = ['visits', 'visitSummary']
const tableOf = (kind: ReportKind) => reportTables[kind] as unknown as ReportTable<object>

/** A report as it was read, with what it was asked for. */
interface Report {
  kind: ReportKind
  rows: object[]
  asked: ReportFilter
  /** The name of the customer to whom the report is limited; '' for all customers. */
  whose: string
}
/** Returns the report's columns, without those that only some servers fill. */
const columnsOf = ({ kind, rows }: Report) =>
  tableOf(kind).columns.filter(({ name, mayLack }) => !mayLack || rows.some(row => (row as Record<string, unknown>)[name] !== undefined))
const headlineOf = ({ kind, asked, whose }: Report) =>
  [tableOf(kind).title, `${dashedDay(asked.from)} to ${dashedDay(asked.to)}`, whose].filter(Boolean).join(' · ')

const totalMissed = (rows: readonly object[]) => `Total missed: ${rows.length}`

/** Returns the sums of counts and amounts. Minutes and percentages aren't summed. */
const sumsOf = (columns: readonly ReportColumn<object>[], rows: readonly object[]) =>
  Object.fromEntries(
    columns.flatMap(column =>
      isFigure(column) && !column.unsummed ? [[column.name, roundMoney(rows.reduce<number>((sum, row) => sum + cellAmount(column, row), 0))]] : [],
    ),
  )

/** Returns the foot of the list, with the sums of the rows that it shows. */
function footOf(report: Report, rows: readonly object[]) {
  const columns = columnsOf(report)
  if (report.kind === 'missed') return html`<tr><td colspan="${columns.length + 1}">${totalMissed(rows)}</td></tr>`
  return totalRow([{ name: '#', head: '#' }, ...columns], sumsOf(columns, rows))
}

/** Returns the report as a page to print. */
function pageOf(report: Report) {
  const columns = columnsOf(report)
  const figure = ({ kind }: ReportColumn<object>, text: number) => ({ text, format: kind as 'count' | 'amount' })
  const rows: TableRow[] = report.rows.map((row, place) => ({
    cells: [String(place + 1), ...columns.map(column => (isFigure(column) ? figure(column, cellAmount(column, row)) : cellText(column, row)))],
  }))
  const sums = sumsOf(columns, report.rows)
  const total = ['Total', ...columns.map(column => (column.name in sums ? figure(column, sums[column.name]!) : ''))]
  if (rows.length > 0) rows.push({ kind: 'total', cells: report.kind === 'missed' ? [{ text: totalMissed(rows), span: columns.length + 1 }] : total })
  const heads = [{ head: '#' }, ...columns.map(column => ({ head: column.head, align: isFigure(column) ? ('right' as const) : undefined }))]
  return reportPageMarkup({ title: headlineOf(report), below: [tableOf(report.kind).note], columns: heads, rows }, true)
}

/** Returns the report as a workbook. */
function sheetOf(report: Report): BeatSheet {
  const { kind, rows, asked } = report
  const { title } = tableOf(kind)
  const columns = columnsOf(report)
  const isNumber = ({ kind, percent }: ReportColumn<object>) => kind === 'amount' || percent
  return {
    name: title,
    file: `${title.replace(/\s+/g, '_')}_${asked.from}_to_${asked.to}.xlsx`,
    heads: columns.map(({ head }) => head),
    rows: rows.map(row =>
      columns.map(column => {
        const value = cellValue(column, row)
        return isNumber(column) ? (value == null || value === '' ? null : Number(value)) : (value ?? null)
      }),
    ),
  }
}

/**
 * Returns the box for the customer to whom a report is limited. Its `id` returns 0 for all customers, and undefined when the typed text names nobody or
 * several. `text` returns what is typed.
 */
function customerFilter(customers: readonly BeatCustomer[]) {
  const labelled = withLabels(customers).sort((one, other) => one.cus_name.localeCompare(other.cus_name))
  const find = nameSearch(
    labelled,
    ({ cus_name }) => cus_name,
    ({ label }) => label,
  )
  const box = partyFilter({
    id: 'repCustomer',
    hint: 'All customers',
    says: 'Customer',
    narrows: true,
    find: async typed => find(typed),
    name: ({ label }) => label,
  })
  const text = () => the<HTMLInputElement>('#repCustomer').value.trim()
  return {
    ...box,
    text,
    id(): number | undefined {
      const typed = text().toLowerCase()
      if (!typed) return 0
      const chosen = box.value()
      if (chosen) return chosen
      const exact = labelled.find(({ label }) => label.toLowerCase() === typed)
      const named = labelled.filter(({ cus_name }) => cus_name.trim().toLowerCase() === typed)
      return exact?.id ?? (named.length === 1 ? named[0]!.id : undefined)
    },
  }
}

/**
 * Fills the tab with the choice of reports. A report is read when the user presses "Show". Returns `shown`, which does nothing: the page calls it for every
 * tab.
 */
export function beatReport(into: HTMLElement, office: Office) {
  const { me, customers } = office.meta
  const period = periodBoxes('rep', office)
  const salesman = salesmanBox(office, 'repSalesman')
  const kindBox = choiceFilter({ id: 'repKind', says: 'Report', choices: me.sales ? choices.slice(0, -1) : choices })
  const beatBox = choiceFilter({ id: 'repBeat', says: 'Beat', choices: [['', 'All beats']] })
  const customerBox = customerFilter(customers)

  into.innerHTML =
    html`<div class="filters">${kindBox.markup}${period.from.markup}${period.to.markup}${salesman.markup}${beatBox.markup}${!me.sales && customerBox.markup}</div>
    <p class="tab-note" id="repTitle"><b></b> <span class="muted">Choose a report and its days, then press Show.</span></p>
    <section class="report-list" id="repList" hidden></section><section class="visit-cards" id="repCards" tabindex="-1" hidden></section>`.text
  const [listed, cards] = [the('#repList', into), the('#repCards', into)]
  /** The report on show. */
  let shown: Report | undefined

  const list = listTable<object>({
    into: listed,
    title: 'Beat Report',
    ownCreated: true,
    grows: true,
    columns: [],
    record: row => `row:${shown!.rows.indexOf(row)}`,
    empty: 'No data for this period.',
    foot(found) {
      const rows = recordsOf(found)
      return shown && rows.length > 0 ? footOf(shown, rows) : html``
    },
  })
  listCursor(list, { active: () => listed.checkVisibility() })
  const summary = visitCards(cards)

  const run = once(async () => {
    const kind = kindBox.value() as ReportKind
    const asksWhose = !me.sales && ofCustomer.includes(kind)
    const cus_id = asksWhose ? customerBox.id() : 0
    const pick = 'Pick the customer from the list (type a few letters of the name or phone).'
    if (cus_id === undefined) return tellFault({ title: 'Customer not found', text: pick, at: '#repCustomer' })
    const asked = { kind, from: period.from.value(), to: period.to.value(), salesman_id: salesman.value(), beat_id: Number(beatBox.value()), cus_id }
    const rows = await ui
      .busy('Preparing report...', () => must('beatReport', asked))
      .catch(async error => {
        if (!(error instanceof Unanswered)) throw error
        await notDone(error.message)
      })
    if (!rows) return clear()
    shown = { kind, rows, asked, whose: cus_id ? customerBox.text() : '' }
    draw(shown)
  })

  /** Takes the report away that is on show. An empty list would say that there was nothing in the period. */
  function clear() {
    list.show([])
    shown = undefined
    if (cards.contains(document.activeElement)) the('#repKind', into).focus() // not even the arrow keys would do anything
    listed.hidden = cards.hidden = true
    the('#repTitle b', into).textContent = ''
    the('#repTitle span', into).textContent = 'The report could not be read. Press Show to try again.'
  }
  function draw(report: Report) {
    const { kind, rows } = report
    const isSummary = kind === 'visitSummary'
    the('#repTitle b', into).textContent = headlineOf(report)
    the('#repTitle span', into).textContent = tableOf(kind).note
    listed.hidden = isSummary
    listed.classList.toggle('many-columns', kind === 'visits')
    cards.hidden = !isSummary
    summary.show(isSummary ? (rows as VisitCard[]) : [])
    if (isSummary) return cards.focus() // ↓ and PgDn scroll them
    list.show([])
    list.setColumns(columnsOf(report).map(column => (column.place ? { ...column, show: row => placeChip(column.place!(row)) } : column)))
    list.show(rows, { anew: true })
  }

  const unrun = () => ui.alert('Run the report first', '', 'info')
  const print = once(async () => {
    if (!shown) return unrun()
    if (shown.kind === 'visitSummary') return summary.print(headlineOf(shown))
    await printPage(pageOf(shown))
  })
  const exportIt = () => (shown ? saveSheet(sheetOf(shown)) : unrun())

  showButton(into, run)
  exportButton(into, 'print', print)
  exportButton(into, 'excel', exportIt)
  /** Shows the box for a customer only with reports that can be limited to one. */
  const fit = () => {
    if (!me.sales) the('#repCustomer', into).hidden = !ofCustomer.includes(kindBox.value() as ReportKind)
  }
  for (const box of [kindBox, beatBox, ...('placed' in salesman ? [salesman] : [])]) box.placed(fit)
  if (!me.sales) customerBox.placed!(() => {})
  fit()
  into.addEventListener('click', ({ target }) => {
    const { lat, lng } = (target as Element).closest<HTMLElement>('[data-lat]')?.dataset ?? {}
    if (lat && lng) void ask('beatOpenPin', { lat: Number(lat), lng: Number(lng) })
  })

  const offerBeats = () => beatBox.offer(office.beats.map(({ id, beat_name }) => [String(id), beat_name]))
  office.whenRead.push(offerBeats)
  offerBeats()
  return { shown: () => {} }
}
