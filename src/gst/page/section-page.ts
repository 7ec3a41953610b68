// The page of a section of the GST return: the rows that the server declares for a period, their sums, and copies on paper and for spreadsheet programs.
import { printPage } from '../../print/page/print-page.ts'
import { download } from '../../print/page/report-files.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { nameForAddOns, the } from '../../toolkit/page/dom.ts'
import { isBuilt } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { dayFilter, type ReportFilter } from '../../toolkit/page/report-filters.ts'
import { reportPage } from '../../toolkit/page/report-page.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { dashedDay, formatDisplayDate, today } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Period } from '../operations.ts'
import { type Answered, sectionPage, sectionSheet } from '../rules/section-copies.ts'
import {
  cellText,
  countedText,
  isFigure,
  rowCount,
  type Section,
  type SectionColumn,
  type SectionRow,
  sectionOf,
  sections,
  sectionTotals,
  spannedCells,
  sumText,
} from '../rules/sections.ts'
import './gst.css'

/** Columns in which most rows say the same. Where there are many columns, these make room for the amounts in a narrow window. */
const alike = ['reverseCharge', 'applicablePercent', 'invoiceType', 'noteType', 'noteSupplyType', 'ecommerceGstin']
const isSpare = ({ columns }: Section, { name }: SectionColumn) => columns.length > 12 && alike.includes(name)

/** Columns whose texts are never cut off: a long one takes a second line. */
const whole = ['pos', 'invoiceType', 'noteSupplyType']

const columnOf = (section: Section, column: SectionColumn): Column<SectionRow> => ({
  name: column.name,
  head: column.short ?? column.head,
  about: column.short && column.head,
  kind: column.kind === 'amount' ? 'amount' : isFigure(column) ? 'count' : 'text',
  show: row => {
    const text = cellText(column, row, false)
    return whole.includes(column.name) ? html`<span class="whole">${text}</span>` : text
  },
  words: row => cellText(column, row, false),
  rest: column.name === 'description' || column.name === 'receiverName' || undefined,
  wide: column.name === 'natureOfDocument' || undefined,
  ...(isSpare(section, column) && { spare: true as const }),
  ...(column.sum && {
    sum: true as const,
    sumOf: (rows: readonly SectionRow[]) => sectionTotals(section, rows).sums[column.name]!,
    total: (sum: number) => sumText(sum, column.kind === 'count'),
  }),
})

/** The head of the list: company, section and period. */
const headOf = ({ title }: Section, { org, fromDate, toDate }: Answered): Markup =>
  html`<h2>${org.org_name}</h2>${org.org_addr && html`<div>${org.org_addr}</div>`}${org.org_gst && html`<div>GSTIN - ${org.org_gst}</div>`}
    <div>${title}<span class="period">From: <b>${dashedDay(fromDate)}</b> To: <b>${dashedDay(toDate)}</b></span></div>`

function footOf(section: Section, rows: readonly SectionRow[]) {
  if (rows.length === 0) return html``
  const { sums, count } = sectionTotals(section, rows)
  /** A cell across columns without sums. A narrow window hides the spare ones: there another cell stands, across fewer. */
  const across = (columns: SectionColumn[], text: string) => {
    const spares = columns.filter(column => isSpare(section, column)).length
    const rest = columns.length - spares
    return html`<td colspan="${columns.length}" class="total ${spares > 0 && 'spare'}">${text}</td>${
      spares > 0 && rest > 0 && html`<td colspan="${rest}" class="total narrow">${text}</td>`
    }`
  }
  let place = 0
  const cells = spannedCells(section.columns, name => name in sums).map(({ name, span }) => {
    const columns = section.columns.slice(place, place + span)
    const text = place === 0 ? countedText('Total', count, section.counted?.word) : ''
    place += span
    return name ? html`<td class="amount">${sumText(sums[name]!, columns[0]!.kind === 'count')}</td>` : across(columns, text)
  })
  return html`<tr>${cells}</tr>`
}

/** Stands for the answer that the server refused or didn't send: the head must not name the company and period of an older one. */
const none: Answered = { org: { org_name: '', org_addr: '', org_gst: '' }, fromDate: '', toDate: '', rows: [] }

/** Draws the whole page for one section of GSTR-1, and reads its rows. `screen`: the name of the section's page. */
export async function openSection(screen: Section['screen']) {
  const section = sectionOf(screen)
  const now = today(new Date())
  /** Takes from a box that a change reads the list at once: the page waits for Search. */
  const waits = ({ markup, value }: ReportFilter<string>): ReportFilter<string> => ({ markup, value })
  /** The answer on show, of which copies are made. */
  let answer: Answered | undefined
  let reading = 0
  let places = new Map<SectionRow, number>()

  const page = reportPage<SectionRow, Period>({
    filters: {
      fromDate: waits(dayFilter({ id: 'fromDate', label: 'From', begins: now })),
      toDate: waits(dayFilter({ id: 'toDate', label: 'to', begins: now })),
    },
    async read(asked) {
      const turn = ++reading
      const read = must(section.operation, asked).catch((error: unknown) => {
        const isAnswered = error instanceof Unanswered
        if (turn === reading) {
          if (isAnswered) answer = undefined // else nothing has come at all, and copies are still made of the last answer
          showAround(isAnswered ? none : undefined)
        }
        throw isAnswered ? error : new Unanswered() // the list says so, instead of going on with its old rows
      }) as Promise<Answered>
      const fresh = await read
      if (turn === reading) {
        answer = fresh
        places = new Map(fresh.rows.map((row, place) => [row, place]))
      }
      return fresh.rows
    },
    about: () => [answer?.fromDate, answer?.toDate].filter(Boolean).map(formatDisplayDate).join(' to '), // the dates in the boxes may not be searched yet
    list: {
      bodyId: 'reportBody',
      columns: section.columns.map(column => columnOf(section, column)),
      record: row => `section:${places.get(row)}`,
      number: false,
      ownCreated: true,
      grows: 25, // what a window shows; the others follow
      empty: 'No data found',
      notRead: 'Failed to load report',
      foot: () => footOf(section, answer?.rows ?? []),
    },
    shown: () => showAround(answer),
  })

  function showAround(shown: Answered | undefined) {
    the('#recordCount').textContent = rowCount(section, shown?.rows.length ?? 0)
    if (shown) the('#reportHeader').innerHTML = headOf(section, shown).text
    const above = shown?.rows.length ? sectionTotals(section, shown.rows).above : []
    the('#summaryStrip').innerHTML =
      html`${above.map(({ label, value, isCount }) => html`<div><span>${label}</span><b>${sumText(value, isCount)}</b></div>`)}`.text
  }

  const siblings = sections.filter(({ screen }) => isBuilt(screen))
  the('.page-head h1').insertAdjacentHTML(
    'afterend',
    html`<div class="tabs">${siblings.map(({ screen: other, tab }) => html`<a class="tab ${other === screen && 'active'}" href="/${other}">${tab}</a>`)}</div>`
      .text,
  )
  the('.head-tools').insertAdjacentHTML(
    'afterbegin',
    html`<button type="button" class="btn btn-quiet" id="btnExcel">Excel <span class="key">ALT+E</span></button>
      <button type="button" class="btn btn-quiet" id="btnPdf">PDF <span class="key">ALT+D</span></button>`.text,
  )
  the('.filters').insertAdjacentHTML(
    'beforeend',
    html`<button type="button" class="btn btn-quiet" id="btnSearch">Search <span class="key">ALT+G</span></button><span class="muted" id="recordCount"></span>`
      .text,
  )
  the('.filters').insertAdjacentHTML('afterend', '<header id="reportHeader"></header><div id="summaryStrip"></div>')
  nameForAddOns({ reportFooter: '.report-list tfoot' })

  /** Returns the work of a button that copies the answer on show. While another search is under way, the button waits for it. */
  const copied = (make: (answer: Answered) => unknown) => async () => {
    if (answer) await page.list.ready()
    if (answer?.rows.length) return make(answer)
    await ui.alert('No data to export. Please search first.')
  }
  const excel = copied(shown => {
    const { fromDate, toDate } = shown
    download(sectionSheet(section, shown, new Date()).text, `${section.file}_${fromDate}_to_${toDate}.xls`, 'application/vnd.ms-excel')
  })
  const pdf = copied(shown => printPage(sectionPage(section, shown, new Date())))
  const search = () => page.loadAnew()
  for (const [id, act] of Object.entries({ btnSearch: search, btnExcel: excel, btnPdf: pdf })) the(`#${id}`).addEventListener('click', () => void act())
  addKeys([
    { key: 'Alt+G', label: 'Search', act: '#btnSearch' },
    { key: 'Alt+E', label: 'Export Excel', act: '#btnExcel' },
    { key: 'Alt+D', label: 'Export PDF', act: '#btnPdf' },
    ...['Enter', 'ArrowDown'].map(key => ({
      key,
      when: () => document.activeElement?.matches('.filters [type=date]') ?? false,
      act() {
        void search()
        return false // the key also moves on to the rows
      },
    })),
  ])
  await page.load()
}
