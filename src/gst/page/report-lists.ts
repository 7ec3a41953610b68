// The lists of the accountant's report: live ones that follow the boxes, and one for each sheet that was loaded.
import { the } from '../../toolkit/page/dom.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { dashedDay, formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { grouped, money } from '../../toolkit/rules/inr.ts'
import { type Entry, Line, recordsOf } from '../../toolkit/rules/list-lines.ts'
import { screens } from '../../toolkit/rules/screens.ts'
import {
  columnSum,
  type DocIssuedSeries,
  type GstInputRow,
  type GstLineRow,
  type HsnReportRow,
  type HsnTotals,
  hsnBlocks,
  issuedRows,
  type Mode,
  type Modes,
  type ReportColumn,
  type ReportTable,
  reportTables,
  seriesTotal,
} from '../rules/excel-report.ts'

export type Ask = <M extends Mode>(mode: M) => Promise<Modes[M]>

/** A list on the page that reads its own rows. */
export interface ReportList {
  into: HTMLElement
  /** Reads and draws the rows. Ends when they are drawn, or the list says that they couldn't be read. */
  fill(ask: Ask): Promise<unknown>
  draw(): void
  /** Moves the cursor to the first row. */
  start(): void
}

interface Made<Row> {
  columns: Column<Row>[]
  read: (ask: Ask) => Promise<readonly Entry<Row>[]>
  number?: false
  empty?: string
  foot?: (rows: readonly Row[]) => Markup
}

function made<Row extends object>({ columns, read, number, empty = 'No data', foot }: Made<Row>): ReportList {
  const into = Object.assign(document.createElement('section'), { className: 'report-list', hidden: true })
  /** The place of each row in its answer. Rows of an answer that comes too late are among them, too. */
  const places = new WeakMap<object, number>()
  const list = listTable<Row>({
    into,
    title: screens.excel_report.title,
    ownCreated: true,
    columns,
    number,
    record: row => `row:${places.get(row)}`,
    empty,
    grows: 25, // what a window shows; the others follow
    ...(foot && { foot: found => foot(recordsOf(found)) }),
  })
  const cursor = listCursor(list, { active: () => !into.hidden, leave: () => the('#toDate').focus() })
  return {
    into,
    start: cursor.markRow,
    fill: ask =>
      list.read(
        read(ask).then(entries => {
          for (const [place, entry] of entries.entries()) places.set(entry, place)
          return entries
        }),
        { anew: true, orNone: true },
      ),
    draw: list.draw,
  }
}

// ---- lists with the columns of `reportTables`

const columnOf = <Row>({ tag, head, value, kind }: ReportColumn<Row>, dated: (day: string) => string = formatDisplayDate): Column<Row> => ({
  name: tag,
  head,
  kind: tag === 'Qty' ? 'count' : (kind ?? 'text'),
  value,
  show: row => (kind === 'amount' ? money(Number(value(row))) : kind === 'date' ? dated(String(value(row))) : String(value(row))),
  rest: tag === 'PartyName' || tag === 'Name' || undefined,
  wide: tag === 'ProductName' || undefined,
})

/** Shows a column's figures without further decimals: a rate of 18, a quantity of 6. */
const plain = <Row>(column: Column<Row>): Column<Row> => ({ ...column, show: row => String(column.value!(row)) })

/** The line of sums, each under its column. `says` fills the cells before the first sum. */
function totals<Row>({ columns, numbered }: ReportTable<Row>, rows: readonly Row[], says: string) {
  const first = columns.findIndex(({ sum }) => sum)
  return html`<tr><td colspan="${first + Number(numbered ?? 0)}" class="amount">${says}</td>${columns
    .slice(first)
    .map(
      column =>
        html`<td class="amount">${column.sum && (column.tag === 'Qty' ? grouped(Math.round(columnSum(column, rows))) : money(columnSum(column, rows)))}</td>`,
    )}</tr>`
}

const table = <M extends keyof typeof reportTables>(
  mode: M,
  says?: string,
  dated: (day: string) => string = formatDisplayDate,
  empty?: string,
  below: (rows: readonly object[]) => Markup | false = () => false,
) => {
  const report = reportTables[mode] as ReportTable<object>
  return made<object>({
    columns: report.columns.map(column => (says === undefined && column.tag === 'Rate' ? plain(columnOf(column)) : columnOf(column, dated))),
    number: report.numbered ? undefined : false,
    read: ask => ask(mode) as Promise<object[]>,
    empty: empty ?? (report.numbered ? undefined : ''),
    // An accountant must see that there was no input tax, and no return: these sheets have their sums also when they are empty.
    foot: says === undefined ? undefined : rows => html`${(rows.length > 0 || !report.numbered) && totals(report, rows, says)}${below(rows)}`,
  })
}

/** A line with the other income among the rows. The sheet's total includes this income, though its tax is owed and no credit. */
function incomeIn(rows: readonly object[]) {
  const income = (rows as readonly GstInputRow[]).filter(({ type }) => type === 'Other Income')
  const says = 'Of this other income, which is no input tax'
  return income.length > 0 && totals(reportTables.gstInput as ReportTable<object>, income, says)
}

// ---- invoices with their totals

interface InvoiceLine extends GstLineRow {
  /** The invoice's number in the list, on its first line. */
  serial?: number
}
const igstOrNothing = ({ igst }: InvoiceLine) => (igst ? money(igst) : '')

function byInvoice(lines: readonly GstLineRow[]): Entry<InvoiceLine>[] {
  const entries: Entry<InvoiceLine>[] = []
  const total = (says: string, rows: readonly GstLineRow[]) => {
    const sum = money(rows.reduce((all, { invoice_value }) => all + invoice_value, 0))
    entries.push(new Line('sum', html`<span class="to-sum">${says}</span>`, () => ({ InvoiceValue: sum })))
  }
  for (const [number, own] of [...groupsOf(lines, ({ inv_num }) => inv_num).values()].entries()) {
    for (const [place, line] of own.entries()) entries.push(place === 0 ? { ...line, serial: number + 1 } : line)
    total('Total', own)
  }
  if (lines.length > 0) total('Grand Total', lines)
  return entries
}

// ---- HSN codes, and numbers of documents

const figure = <Row>(name: keyof Row & string, head: string, show: (value: number) => string = money): Column<Row> => ({
  name,
  head,
  kind: show === money ? 'amount' : 'count',
  show: row => show(Number(row[name])),
})
const hsnColumns: Column<HsnReportRow>[] = [
  { name: 'hsn_code', head: 'HSN', rest: true },
  { name: 'type', head: 'Type' },
  { name: 'uom', head: 'UQC' },
  { ...figure('qty', 'Qty'), kind: 'count' },
  figure('av', 'Taxable'),
  figure('rate', 'Rate', String),
  figure('cgst', 'CGST'),
  figure('sgst', 'SGST'),
  figure('igst', 'IGST'),
]
const hsnSums = (totals: HsnTotals, show: (sum: number) => string = money) => Object.fromEntries(Object.entries(totals).map(([name, sum]) => [name, show(sum)]))

const seriesColumns: Column<DocIssuedSeries>[] = [
  { name: 'sl_no_from', head: 'SL No From', rest: true },
  { name: 'sl_no_to', head: 'SL No To' },
  figure('total_number', 'Total Number', String),
  figure('cancelled', 'Cancelled', String),
  { ...figure<DocIssuedSeries>('net_issued', 'Net Issued'), show: row => html`<b>${row.net_issued}</b>` },
]
function seriesEntries(series: readonly DocIssuedSeries[]): Entry<DocIssuedSeries>[] {
  const sums = Object.fromEntries(Object.entries(seriesTotal(series)).map(([name, sum]) => [name, String(sum)]))
  return [...series, ...(series.length > 1 ? [new Line<DocIssuedSeries>('sum', 'Total', () => sums)] : [])]
}
const head = <Row>(text: string, depth = 0) => new Line<Row>('head', text, undefined, depth)
/** An empty row between two parts of a sheet. */
const gap = new Line('sum', '')
/** The columns' names once more, above a second list in the same table. At depth 2 a line isn't indented: each name stands above its column. */
const seriesHeads = new Line<DocIssuedSeries>('head', 'SL No From', () => Object.fromEntries(seriesColumns.slice(1).map(({ name, head }) => [name, head])), 2)

// ---- all lists of the page

/** The lists that are read again whenever a box changes. */
export const liveLists = {
  lines: {
    tab: 'Invoices',
    followsParty: true,
    make: () => {
      /** Shows a column on the first line of each invoice. Under a filter all lines have it, for the first may be gone. */
      const first = (column: Column<InvoiceLine>): Column<InvoiceLine> => ({
        ...column,
        show: row => (row.serial === undefined ? html`<span class="again">${column.show!(row)}</span>` : column.show!(row)),
      })
      const [gstin, party, number, day, hsn, , ...figures] = reportTables.get.columns.map(column => columnOf<InvoiceLine>(column))
      return made<InvoiceLine>({
        columns: [
          { name: 'serial', head: '#', show: ({ serial }) => String(serial ?? '') },
          ...[gstin!, party!, number!, day!].map(first),
          hsn!,
          ...figures.map(column => (column.name === 'Qty' ? plain(column) : column.name === 'IGST' ? { ...column, show: igstOrNothing } : column)),
        ],
        number: false,
        read: async ask => byInvoice(await ask('get')),
        empty: 'No data to display',
      })
    },
  },
  sales: { tab: 'Sales', followsParty: true, make: () => table('sheet2', undefined, formatDisplayDate, 'No data to display') },
  docs: {
    tab: 'Documents',
    followsParty: false,
    make: () => made<DocIssuedSeries>({ columns: seriesColumns, number: false, read: async ask => seriesEntries(issuedRows(await ask('sheet3'))) }),
  },
  hsn: {
    tab: 'HSN',
    followsParty: false,
    make: () =>
      made<HsnReportRow>({
        columns: hsnColumns,
        number: false,
        async read(ask) {
          const { rows, totals } = await ask('hsnSummary')
          const shown = rows.map((row, place) => (row.hsn_code === rows[place - 1]?.hsn_code ? { ...row, hsn_code: '' } : row))
          return [...shown, new Line<HsnReportRow>('sum', 'Grand Total', () => hsnSums(totals, grouped))]
        },
      }),
  },
} satisfies Record<string, { tab: string; followsParty: boolean; make: () => ReportList }>

/** The sheets of the workbook. They are read when the user presses Load. */
export const sheetLists = {
  gstr1: { tab: 'GSTR-1 lines', make: () => table('get', 'Grand Total') },
  summary: { tab: 'Sales summary', make: () => table('sheet2', 'Grand Total') },
  issued: {
    tab: 'Documents issued',
    make: () =>
      made<DocIssuedSeries>({
        columns: seriesColumns,
        number: false,
        async read(ask) {
          const issued = await ask('sheet3')
          return [head('Documents Issued'), ...seriesEntries(issuedRows(issued)), gap, head('Sales Return'), seriesHeads, issued.salesReturn]
        },
      }),
  },
  codes: {
    tab: 'HSN summary',
    make: () =>
      made<HsnReportRow>({
        columns: hsnColumns,
        number: false,
        async read(ask) {
          const [sales, returns] = await Promise.all([ask('hsnSummary'), ask('salesReturnHsn')])
          return hsnBlocks(sales.rows, returns.rows).flatMap(({ tag, title, sections }) => [
            head<HsnReportRow>(title),
            ...sections.flatMap(({ title, rows, totals }) => [
              head<HsnReportRow>(title, 1),
              ...rows,
              new Line<HsnReportRow>('sum', `${title} Total`, () => hsnSums(totals), 1),
              ...(tag === 'Overall' ? [] : [gap]),
            ]),
          ])
        },
      }),
  },
  input: { tab: 'GST input', make: () => table('gstInput', 'Total', dashedDay, undefined, incomeIn) },
  returned: { tab: 'Sales returns', make: () => table('salesReturn', 'Total', dashedDay) },
} satisfies Record<string, { tab: string; make: () => ReportList }>
