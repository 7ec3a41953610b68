// Makes the six sheets of the accountant's workbook. They have the same rows as the tabs, with numbers that a spreadsheet can add up.
import type { GstWorkbook, TaxedDocument } from '../../books/gst.ts'
import type { Organisation } from '../../organisation/operations.ts'
import { daysFrom, formatDisplayDate, months, sheetStart } from '../../toolkit/rules/calendar.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { Period } from '../operations.ts'
import {
  columnSum,
  type HsnReportRow,
  hsnBlocks,
  invoiceLines,
  issuedRows,
  ofParty,
  type ReportTable,
  reportOf,
  reportTables,
  seriesTotal,
} from './excel-report.ts'

export interface SheetLook {
  align?: 'left' | 'center' | 'right'
  format?: string
  fill?: string
  bold?: true
}
export interface SheetCell {
  value: string | number
  /** Absent: nothing is drawn here, not even borders. */
  look?: SheetLook
  span?: number
}
export interface ReportSheet {
  name: string
  widths: number[]
  /** The rows above the list: titles and headings. */
  heads: SheetCell[][]
  /** Each row is made when it is written: a month may have many thousands. */
  rows: Iterable<SheetCell[]>
}

const money = '#,##0.00'
/** Cells that look alike share one object. */
const looks = new Map<string, SheetLook>()
function look(align: SheetLook['align'], { format, fill, bold }: Omit<SheetLook, 'align'> = {}) {
  const key = `${align} ${format} ${fill} ${bold}`
  const known = looks.get(key)
  if (known) return known
  const made = { align, format, fill, bold }
  looks.set(key, made)
  return made
}
const head = (value: string, align: SheetLook['align'] = 'left'): SheetCell => ({ value, look: look(align, { bold: true, fill: 'F8CBA0' }) })
const words = (value: string, more: Omit<SheetLook, 'align'> = {}): SheetCell => ({ value, look: look('left', more) })
const amount = (value: number, more: Omit<SheetLook, 'align' | 'format'> = {}): SheetCell => ({
  value: roundMoney(value),
  look: look('right', { format: money, ...more }),
})
const bold = { bold: true } as const

/** "05-Apr-2026" */
const dated = (day: string) => `${day.slice(8, 10)}-${months[Number(day.slice(5, 7)) - 1]}-${day.slice(0, 4)}`
const date = (day: string, more: Omit<SheetLook, 'align' | 'format'> = {}): SheetCell => ({
  value: dated(day),
  look: look('center', { format: 'dd-mmm-yyyy', ...more }),
})

/** The grey of every second row. `row` is its number in the sheet, from 1. */
const striped = (row: number) => (row % 2 === 0 ? { fill: 'F2F2F2' } : {})

const lineHeads = ['Sl No', 'GSTIN', 'Party', 'Invoice No', 'Date', 'HSN', 'Product', 'Rate', 'Qty', 'AV', 'IGST', 'CGST', 'SGST', 'Invoice Value']

function* gstr1Rows(sales: readonly TaxedDocument[], above: number): Iterable<SheetCell[]> {
  const sums = { quantity: 0, AV: 0, igst: 0, cgst: 0, sgst: 0, final_total: 0 }
  let at = above
  for (const [place, sale] of sales.entries()) {
    const lines = invoiceLines([sale])
    for (const [number, line] of lines.entries()) {
      at++
      for (const name of Object.keys(sums) as (keyof typeof sums)[]) sums[name] += line[name]
      const isLast = number === lines.length - 1 // it marks the end of the invoice
      const own = isLast ? { fill: 'D9EAF7' } : striped(at)
      const total = isLast ? { ...own, ...bold } : own
      const text = (name: 'gst_num' | 'cus_name' | 'inv_num' | 'hsn_code' | 'prod_name') => words(line[name], own)
      yield [
        { value: number === 0 ? place + 1 : '', look: look('left', own) },
        text('gst_num'),
        text('cus_name'),
        text('inv_num'),
        date(line.inv_date, own),
        text('hsn_code'),
        text('prod_name'),
        amount(line.rate, own),
        amount(line.quantity, own),
        amount(line.AV, own),
        amount(line.igst, own),
        amount(line.cgst, total),
        amount(line.sgst, total),
        amount(line.final_total, total),
      ]
    }
  }
  const { quantity, AV, igst, cgst, sgst, final_total } = sums
  yield [{ ...words('Grand Total', bold), span: 8 }, ...[quantity, AV, igst, cgst, sgst, final_total].map(sum => amount(sum, bold))]
}

const plainHeads = lineHeads.filter(name => name !== 'Product')

/** Returns a cell with a day as a number, by which spreadsheet programs sort and filter. */
const countedDate = (day: string, more: Parameters<typeof date>[1]): SheetCell => ({ ...date(day, more), value: daysFrom(sheetStart, day.slice(0, 10)) })

const blank: SheetCell = { value: '' }
/** The rows of a list of invoices: party and number are on an invoice's first line, its total is on the last. */
function* plainRows(sales: readonly TaxedDocument[]): Iterable<SheetCell[]> {
  const sums = { quantity: 0, AV: 0, igst: 0, cgst: 0, sgst: 0, invoice_value: 0 }
  let at = 1
  for (const [place, sale] of sales.entries()) {
    const lines = invoiceLines([sale])
    for (const [number, line] of lines.entries()) {
      at++
      for (const name of Object.keys(sums) as (keyof typeof sums)[]) sums[name] += line[name]
      const isLast = number === lines.length - 1
      const own = isLast ? { fill: 'D9EAF7' } : striped(at)
      const total = isLast ? { ...own, ...bold } : own
      const once = (cell: SheetCell) => (number === 0 ? cell : { ...cell, value: '' })
      const value = lines.reduce((sum, { invoice_value }) => sum + invoice_value, 0)
      yield [
        once({ value: place + 1, look: look('left', own) }),
        once(words(line.gst_num, own)),
        once(words(line.cus_name, own)),
        once(words(line.inv_num, own)),
        number === 0 ? countedDate(line.inv_date, own) : blank,
        words(line.hsn_code, own),
        amount(line.rate, own),
        amount(line.quantity, own),
        amount(line.AV, own),
        line.igst ? amount(line.igst, own) : blank,
        amount(line.cgst, total),
        amount(line.sgst, total),
        isLast ? amount(value, total) : { ...amount(0, total), value: '' },
      ]
    }
  }
  yield [{ ...words('Grand Total', bold), span: 7 }, ...Object.values(sums).map(sum => amount(sum, bold))]
}

/** Returns a sheet with a row for each invoice line. Each invoice's total is on its last line. The sheet ends with a grand total. */
export const invoiceSheet = ({ sales }: GstWorkbook): ReportSheet => ({
  name: 'Invoices',
  widths: [7, 18, 30, 18, 13, 11, 9, 10, 14, 12, 12, 12, 15],
  heads: [plainHeads.map((name, place) => head(name, place > 5 ? 'right' : 'left'))],
  rows: plainRows(sales),
})

function* tableRows<Row>({ columns, numbered }: ReportTable<Row>, read: () => readonly Row[]): Iterable<SheetCell[]> {
  const rows = read()
  for (const [place, row] of rows.entries())
    yield [
      ...(numbered ? [{ value: place + 1, look: look('left') }] : []),
      ...columns.map(({ value, kind }) =>
        kind === 'amount' ? amount(Number(value(row))) : kind === 'date' ? date(String(value(row))) : words(String(value(row))),
      ),
    ]
  const first = columns.findIndex(({ sum }) => sum)
  const sums = columns.slice(first).map(column => (column.sum ? amount(columnSum(column, rows), bold) : words('', bold)))
  yield [{ ...words('Total', bold), span: first + Number(numbered ?? 0) }, ...sums]
}

function* hsnSheetRows(workbook: GstWorkbook): Iterable<SheetCell[]> {
  const centred = (value: string, more = {}): SheetCell => ({ value, look: look('center', more) })
  for (const { sections } of hsnBlocks(reportOf.hsnSummary(workbook).rows, reportOf.salesReturnHsn(workbook).rows))
    for (const { title, rows, totals } of sections) {
      yield [{ ...words(title, bold), span: 9 }]
      let before: HsnReportRow | undefined
      for (const row of rows) {
        yield [
          centred(row.hsn_code === before?.hsn_code ? '' : row.hsn_code),
          centred(row.type),
          centred(row.uom),
          ...[row.qty, row.av, row.rate, row.cgst, row.sgst, row.igst].map(value => amount(value)),
        ]
        before = row
      }
      const sums = [totals.qty, totals.av, null, totals.cgst, totals.sgst, totals.igst]
      yield [...[`${title} Total`, '', ''].map(value => centred(value, bold)), ...sums.map(sum => (sum === null ? words('', bold) : amount(sum, bold)))]
    }
}

/** The rows of credit notes, one for each code and rate. The last one takes what the note's total has beyond them. */
function* returnRows(returns: readonly TaxedDocument[], above: number): Iterable<SheetCell[]> {
  const sums = [0, 0, 0, 0, 0, 0]
  let at = above
  for (const [place, { gstin, name, against, number, day, value, lines }] of returns.entries()) {
    const merged = [...groupsOf(lines, ({ hsn, rate }) => `${hsn} ${rate}`).values()].map(own => {
      const sum = (figure: 'qty' | 'taxable' | 'igst' | 'cgst' | 'sgst') => own.reduce((all, line) => all + line[figure], 0)
      const figures = [sum('qty'), sum('taxable'), sum('igst'), sum('cgst'), sum('sgst')]
      return { hsn: own[0].hsn, rate: own[0].rate, figures, total: figures.slice(1).reduce((all, one) => all + one, 0) }
    })
    merged.at(-1)!.total += value - merged.reduce((all, { total }) => all + total, 0)
    for (const [row, { hsn, rate, figures, total }] of merged.entries()) {
      const own = striped(++at)
      for (const [column, one] of [...figures, total].entries()) sums[column]! += one
      yield [
        { value: row === 0 ? place + 1 : '', look: look('left', own) },
        words(gstin, own),
        words(name, own),
        words(against, own),
        words(number, own),
        date(day, own),
        words(hsn, own),
        ...[rate, ...figures, total].map(one => amount(one, own)),
      ]
    }
  }
  yield [{ ...words('Grand Total', bold), span: 8 }, ...sums.map(sum => amount(sum, bold))]
}

const countHeads = ['SL No From', 'SL No To', 'Total Number', 'Cancelled', 'Net Issued']
function* paperRows(workbook: GstWorkbook): Iterable<SheetCell[]> {
  const count = (value: number, more = {}): SheetCell => ({ value, look: look('right', more) })
  const issued = reportOf.sheet3(workbook)
  const series = issuedRows(issued)
  const row = ({ sl_no_from, sl_no_to, total_number, cancelled, net_issued }: (typeof series)[number]) => [
    words(sl_no_from),
    words(sl_no_to),
    count(total_number),
    count(cancelled),
    count(net_issued, bold),
  ]
  yield* series.map(row)
  const { total_number, cancelled, net_issued } = seriesTotal(series)
  if (series.length > 1) yield [{ ...words('Total', bold), span: 2 }, count(total_number, bold), count(cancelled, bold), count(net_issued, bold)]
  yield [{ ...words('Sales Return', bold), span: 5 }]
  yield countHeads.map(name => head(name))
  yield row(issued.salesReturn)
}

/**
 * Returns the six sheets of the accountant's workbook: GSTR-1 lines, sales, documents issued, HSN codes, input tax and sales returns. With a `customerId`, the
 * first two sheets have only this customer's invoices.
 */
export function excelSheets(workbook: GstWorkbook, { fromDate, toDate }: Period, org: Organisation, customerId?: number | null): ReportSheet[] {
  const period = `${formatDisplayDate(fromDate)} to ${formatDisplayDate(toDate)}`
  const sales = ofParty(workbook.sales, customerId)
  const sheet = (name: string, heads: SheetCell[], widths: number[], rows: (above: number) => Iterable<SheetCell[]>): ReportSheet => {
    const over = (value: string): SheetCell[] => [{ value, look: look('center', bold), span: widths.length }]
    const above = [over(org.org_name ?? ''), over(`${name}, ${period}`), heads]
    return { name, widths, heads: above, rows: rows(above.length) }
  }
  const table = <Row>(name: string, { columns, numbered }: ReportTable<Row>, rows: () => readonly Row[]) =>
    sheet(
      name,
      [...(numbered ? [head('Sl No')] : []), ...columns.map(column => head(column.head, column.kind === 'amount' ? 'right' : 'left'))],
      [...(numbered ? [7] : []), ...columns.map(({ tag, kind }) => (/Name/.test(tag) ? 30 : kind ? 14 : 18))],
      () => tableRows({ title: name, columns, numbered }, rows),
    )
  const lineWidths = [7, 18, 30, 18, 13, 11, 30, 9, 10, 14, 12, 12, 12, 15]
  const isFigure = (place: number) => (place > 6 ? 'right' : 'left')
  return [
    sheet(
      'GSTR1',
      lineHeads.map((name, place) => head(name, isFigure(place))),
      lineWidths,
      above => gstr1Rows(sales, above),
    ),
    table('Sales Report', reportTables.sheet2, () => reportOf.sheet2(workbook, customerId)),
    sheet(
      'Documents Issued',
      countHeads.map(name => head(name)),
      [22, 22, 14, 12, 12],
      () => paperRows(workbook),
    ),
    sheet(
      'HSN Summary',
      ['HSN', 'Type', 'UQC', 'Qty', 'AV', 'Rate', 'CGST', 'SGST', 'IGST'].map((name, place) => head(name, place > 2 ? 'right' : 'center')),
      [14, 8, 8, 12, 15, 9, 13, 13, 13],
      () => hsnSheetRows(workbook),
    ),
    table('GST Input', reportTables.gstInput, () => reportOf.gstInput(workbook)),
    sheet(
      'Sales Return',
      ['Sl No', 'GSTIN', 'Party', 'Invoice No', 'Note No', 'Date', 'HSN', 'Rate', 'Qty', 'AV', 'IGST', 'CGST', 'SGST', 'Value'].map((name, place) =>
        head(name, isFigure(place)),
      ),
      [7, 18, 30, 20, 18, 13, 11, 9, 10, 14, 12, 12, 12, 15],
      above => returnRows(workbook.returns, above),
    ),
  ]
}
