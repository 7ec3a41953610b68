// The table of a document's lines, from a list of its columns: what each is headed, what decides whether it is there, and what stands under it.
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { PrintedLine } from './document.ts'

export interface PrintedColumn {
  head: string
  /** In percent of the table; what is left goes to the columns without one. */
  width?: number
  align?: 'start' | 'middle' | 'amount'
  /** Always there unless this says no. */
  when?: boolean
  cell: (line: PrintedLine, index: number) => unknown
  /** In the row under the lines, whose label fills the columns before the first of these. */
  sum?: string
}

const aligned = ({ align }: PrintedColumn) => align && html` class="${align}"`
const cell = (column: PrintedColumn, content: unknown) => html`<td${aligned(column)}>${content}</td>`

/** Keeps a short bill in shape: the lines of the columns go on to where the sums are. */
export const borderlessFillerRows = (rows: number, columns: number) =>
  Array.from(
    { length: Math.max(rows, 0) },
    () => html`<tr class="blank-filler-row"><td>&nbsp;</td>${Array.from({ length: columns - 1 }, () => html`<td></td>`)}</tr>`,
  )

/** For a document that needs more than one sheet: it has its shape from its lines. */
export const withoutFillerRows = (document: string) => document.replace(/<tr class="blank-filler-row">.*?<\/tr>/g, '')

/** So many lines go along with the sums to another sheet, which would look like a bill for nothing without them. One full of serial numbers stays. */
const carried = 3
const isTall = ({ serial_num }: PrintedLine) => serial_num.length > 200

export interface LineTable {
  lines: PrintedLine[]
  /** Of the row under the lines. */
  label: string
  /** So many rows at the least. */
  rows?: number
  /** What follows in the last column, each with its label across the others. */
  amounts?: (Amount | false)[]
  /** The end of the document, across the whole table: it shares a sheet with the sums, so nobody signs an empty one. */
  end: Markup
}
export interface Amount {
  label: string
  amount: string
  isLast?: boolean
}

export function lineTable(all: PrintedColumn[], { lines, label, rows = 0, amounts = [], end }: LineTable): Markup {
  const columns = all.filter(({ when = true }) => when)
  const labelled = columns.findIndex(({ sum }) => sum !== undefined)
  const rowOf = (line: PrintedLine, index: number) => html`<tr>${columns.map(column => cell(column, column.cell(line, index)))}</tr>\n`
  const fillers = borderlessFillerRows(rows - lines.length, columns.length)
  const drawn = lines.map(rowOf)
  const last = drawn.splice(lines.findLastIndex((line, index) => index < lines.length - carried || isTall(line)) + 1)
  return html`<table class="lines">
<colgroup>${columns.map(({ width }) => html`<col${width && html` style="width:${width}%"`}>`)}</colgroup>
<thead><tr>${columns.map(column => html`<th${aligned(column)}>${column.head}</th>`)}</tr></thead>
<tbody>${drawn}</tbody>
<tbody class="last">${last}${fillers}<tr class="sums"><td colspan="${labelled}">${label}</td>${columns.slice(labelled).map(column => cell(column, column.sum))}</tr>
${amounts.map(
  row =>
    row && html`<tr class="${row.isLast ? 'grand' : 'sum'}"><td colspan="${columns.length - 1}">${row.label}</td><td class="amount">${row.amount}</td></tr>\n`,
)}<tr class="end"><td colspan="${columns.length}">${end}</td></tr></tbody></table>`
}
