// Writes each sheet of the accountant's report as an XML file.
import { dashedDay, dateTimeText } from '../../toolkit/rules/calendar.ts'
import { block, element, type Xml, xmlFile } from '../../toolkit/rules/xml.ts'
import type { Period } from '../operations.ts'
import {
  columnSum,
  type DocIssuedSeries,
  type HsnReportRow,
  type HsnTotals,
  hsnBlocks,
  type Mode,
  type Modes,
  type ReportTable,
  reportTables,
  seriesTotal,
} from './excel-report.ts'

/**
 * Gives two decimals without thousands separators: 1234.5 becomes "1234.50".
 */
const amount = (value: number) => value.toFixed(2)
/**
 * The key order of `values` becomes the order of the child elements, so callers set the layout by
 * the order in which they write their keys.
 */
const fields = (tag: string, values: Record<string, string | number>) =>
  element(
    tag,
    Object.entries(values).map(([name, value]) => element(name, value)),
  )

/**
 * Row cells and totals pass through objects keyed by `tag`, so tags must be unique within a table:
 * of two equal ones, only the last value would be kept.
 */
function tableBody<Row>({ columns, numbered }: ReportTable<Row>, rows: readonly Row[]) {
  // An amount that is null prints as "0.00", because Number(null) is 0.
  const text = (row: Row) =>
    columns.map(
      ({ tag, value, kind }) => [tag, kind === 'amount' ? amount(Number(value(row))) : kind === 'date' ? dashedDay(String(value(row))) : value(row)] as const,
    )
  // Numbers start at 1 and come first in the row. Without `numbered`, the spread adds nothing. The
  // grand total holds only columns that have a `sum`.
  return [
    block(
      'Rows',
      rows.map((row, place) => fields('Row', { ...(numbered && { SlNo: place + 1 }), ...Object.fromEntries(text(row)) })),
    ),
    fields('GrandTotal', Object.fromEntries(columns.flatMap(column => (column.sum ? [[column.tag, amount(columnSum(column, rows))]] : [])))),
  ]
}

const counts = ({ total_number, cancelled, net_issued }: Omit<DocIssuedSeries, 'sl_no_from' | 'sl_no_to'>) => ({
  TotalNumber: total_number,
  Cancelled: cancelled,
  NetIssued: net_issued,
})
const series = (own: DocIssuedSeries) => fields('Series', { SlNoFrom: own.sl_no_from, SlNoTo: own.sl_no_to, ...counts(own) })

/**
 * Comes in two halves so that `hsnRow` can put the rate between them; `hsnTotal` joins them
 * without a rate.
 */
const figures = ({ qty, av, cgst, sgst, igst }: HsnTotals) =>
  [
    { Qty: amount(qty), AV: amount(av) },
    { CGST: amount(cgst), SGST: amount(sgst), IGST: amount(igst) },
  ] as const
function hsnRow(row: HsnReportRow) {
  const [before, after] = figures(row)
  return fields('Row', { HSNCode: row.hsn_code, Type: row.type, UQC: row.uom, ...before, Rate: row.rate, ...after })
}
const hsnTotal = (totals: HsnTotals) => fields('Total', Object.assign({}, ...figures(totals)))

type Ask = <M extends Mode>(mode: M) => Promise<Modes[M]>

interface Sheet {
  title: string
  body: (ask: Ask) => Promise<Xml[]>
}
/**
 * The title is read at once, but rows are asked for only when `body` runs.
 */
const tableSheet = <M extends keyof typeof reportTables>(mode: M): Sheet => ({
  title: reportTables[mode].title,
  // The same `mode` picks both the table and its rows, which keeps them matched although the cast
  // hides the row type from the compiler.
  body: async ask => tableBody(reportTables[mode] as ReportTable<unknown>, await ask(mode)),
})

/** The sheets, by the names that the menu uses for them. */
export const xmlSheets = {
  gstr1: tableSheet('get'),
  sales: tableSheet('sheet2'),
  docs: {
    title: 'Documents Issued',
    async body(ask) {
      const { series: all, salesReturn } = await ask('sheet3')
      // The total covers the series in `all` only; the sales return series stands in its own block
      // and isn't counted in it.
      return [block('DocumentsIssued', [...all.map(series), fields('Total', counts(seriesTotal(all)))]), block('SalesReturn', [series(salesReturn)])]
    },
  },
  hsn: {
    title: 'HSN Summary',
    async body(ask) {
      // Both reads start together, and if either fails, the sheet fails.
      const [sales, returns] = await Promise.all([ask('hsnSummary'), ask('salesReturnHsn')])
      return hsnBlocks(sales.rows, returns.rows).map(({ tag, sections }) =>
        block(
          tag,
          sections.map(({ type, rows, totals }) => block('Section', [...rows.map(hsnRow), hsnTotal(totals)], { type })),
        ),
      )
    },
  },
  input: tableSheet('gstInput'),
  return: tableSheet('salesReturn'),
} satisfies Record<string, Sheet>
export type XmlSheet = keyof typeof xmlSheets

/**
 * Returns one sheet of the accountant's report as an XML file: its `name` and its `text`. `ask` reads the rows. `now`: the time that is printed in the file.
 */
export async function sheetXml(key: XmlSheet, { fromDate, toDate }: Period, ask: Ask, now: Date) {
  const { title, body }: Sheet = xmlSheets[key]
  // Each run of other characters in the title becomes one underscore: "HSN Summary" from
  // 2026-04-01 to 2026-04-30 gives "HSN_Summary_2026-04-01_to_2026-04-30.xml".
  return {
    name: `${title.replace(/[^A-Za-z0-9]+/g, '_')}_${fromDate}_to_${toDate}.xml`,
    text: xmlFile(
      block('GSTReport', await body(ask), { sheet: title, fromDate: dashedDay(fromDate), toDate: dashedDay(toDate), generatedOn: dateTimeText(now) }),
    ),
  }
}
