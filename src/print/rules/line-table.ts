// The table of a document's lines, from a list of its columns: what each is headed, what decides whether it is there, and what stands under it.
import { asMarkup, html, type Markup } from '../../toolkit/rules/html.ts'
import { serialNumHtml } from '../../trade/rules/serial-text.ts'
import type { PrintedLine } from './document.ts'
import { parted, textLines } from './sheets.ts'
import { stampPlace } from './stamp.ts'

export interface PrintedColumn {
  head: string
  /** In percent of the table; what is left goes to the columns without one. */
  width?: number
  align?: 'start' | 'middle' | 'amount'
  /** Always there unless this says no. */
  when?: boolean
  cell: (line: PrintedLine, index: number) => unknown
  /** The line's serial numbers stand below. */
  hasSerials?: true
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

/** So much goes along with the sums to another sheet, which would look like a bill for nothing without it. A line with more texts goes on over the page. */
const carried = { lines: 3, texts: 10 }
/** So does an end that would leave them no room. */
const longEnd = 20

/** Several numbers without blanks go on in the next line as whole ones. */
const serialNumbers = ({ serial_num }: PrintedLine) => asMarkup(serialNumHtml(serial_num).text.replaceAll(',', ',<wbr>'))

export interface LineTable {
  lines: PrintedLine[]
  /** Of the row under the lines. */
  label: string
  /** So many rows at the least. */
  rows?: number
  /** What follows in the last column, each with its label across the others. */
  amounts?: (Amount | false)[]
  /** Of the document: unless it is long it shares a sheet with the sums, so nobody signs an empty one. */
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
  const below = (column: PrintedColumn, serials: Markup) => column.hasSerials && serials.text && html`<div class="serial">${serials}</div>`
  const rowOf = (line: PrintedLine, index: number, serials: Markup, look = '') =>
    html`<tr${look && html` class="${look}"`}>${columns.map(column => cell(column, html`${column.cell(line, index)}${below(column, serials)}`))}</tr>\n`
  const fillers = borderlessFillerRows(rows - lines.length, columns.length)

  const drawn: Markup[] = []
  /** What goes along with the sums. */
  const last: Markup[] = []
  let room = carried.texts
  for (const [index, line] of [...lines.entries()].toReversed()) {
    const serials = serialNumbers(line)
    const texts = 1 + textLines(serials, 30)
    const isLong = texts > carried.texts
    room -= texts
    if (drawn.length === 0 && room >= 0 && last.length < carried.lines) last.unshift(rowOf(line, index, serials))
    else if (isLong && index === lines.length - 1) {
      const [most, rest] = parted(serials, 6)
      drawn.unshift(rowOf(line, index, most, 'long begun'))
      last.unshift(html`<tr class="rest">${columns.map(column => cell(column, below(column, rest)))}</tr>\n`)
    } else drawn.unshift(rowOf(line, index, serials, isLong ? 'long' : ''))
  }
  const ending = html`<div class="ending">${end}${stampPlace}</div>`
  const isLong = textLines(end, 90) > longEnd
  return html`<table class="lines">
<colgroup>${columns.map(({ width }) => html`<col${width && html` style="width:${width}%"`}>`)}</colgroup>
<thead><tr>${columns.map(column => html`<th${aligned(column)}>${column.head}</th>`)}</tr></thead>
${drawn.length > 0 && html`<tbody>${drawn}</tbody>`}
<tbody class="last">${last}${fillers}<tr class="sums"><td colspan="${labelled}">${label}</td>${columns.slice(labelled).map(column => cell(column, column.sum))}</tr>
${amounts.map(
  row =>
    row && html`<tr class="${row.isLast ? 'grand' : 'sum'}"><td colspan="${columns.length - 1}">${row.label}</td><td class="amount">${row.amount}</td></tr>\n`,
)}${!isLong && html`<tr class="end"><td colspan="${columns.length}">${ending}</td></tr>`}</tbody></table>${isLong && ending}`
}
