// Draws the table of a document's lines from a list of columns: each has its heading, a condition, and the text under the lines.
import { asMarkup, html, type Markup } from '../../toolkit/rules/html.ts'
import { serialNumHtml } from '../../trade/rules/serial-text.ts'
import type { PrintedLine } from './document.ts'
import { parted, textLines } from './sheets.ts'
import { stampPlace } from './stamp.ts'

export interface PrintedColumn {
  head: string
  /** In percent of the table. Columns without a width share the rest. */
  width?: number
  align?: 'start' | 'middle' | 'amount'
  /** False leaves the column out. */
  when?: boolean
  cell: (line: PrintedLine, index: number) => unknown
  /** Prints the line's serial numbers below this cell. */
  hasSerials?: true
  /** The text in the row under the lines. That row's label fills the columns before the first with a sum. */
  sum?: string
}

const aligned = ({ align }: PrintedColumn) => align && html` class="${align}"`
const cell = (column: PrintedColumn, content: unknown) => html`<td${aligned(column)}>${content}</td>`

/** Returns `rows` empty table rows, which stretch a short bill over its sheet. Returns none for a number below 1. */
export const borderlessFillerRows = (rows: number, columns: number) =>
  Array.from(
    { length: Math.max(rows, 0) },
    () => html`<tr class="blank-filler-row"><td>&nbsp;</td>${Array.from({ length: columns - 1 }, () => html`<td></td>`)}</tr>`,
  )

/**
 * How many lines, and lines of text in them, go along with the sums to another sheet, which would look like a bill for nothing without them. A line with more
 * text is split between the sheets.
 */
const carried = { lines: 3, texts: 10 }
/** An end with more lines of text than this follows the table instead of sharing its last rows. */
const longEnd = 20

/** Lets a list of serial numbers without blanks wrap after each comma, so that each number stays whole. */
const serialNumbers = ({ serial_num }: PrintedLine) => asMarkup(serialNumHtml(serial_num).text.replaceAll(',', ',<wbr>'))

export interface LineTable {
  lines: PrintedLine[]
  /** The label of the row under the lines. */
  label: string
  /** The table has at least so many rows. */
  rows?: number
  /** The amounts below the sums, each with its label across the other columns. */
  amounts?: (Amount | false)[]
  /** The end of the document. Unless it is long it shares a sheet with the sums, so that nobody signs an empty one. */
  end: Markup
}
export interface Amount {
  label: string
  amount: string
  isLast?: boolean
}

/**
 * Returns a bill's table: its lines, a row of sums, the amounts below, and the end of the document. A short bill gets empty lines until it has `rows` lines.
 */
export function lineTable(all: PrintedColumn[], { lines, label, rows = 0, amounts = [], end }: LineTable): Markup {
  const columns = all.filter(({ when = true }) => when)
  const labelled = columns.findIndex(({ sum }) => sum !== undefined)
  const below = (column: PrintedColumn, serials: Markup) => column.hasSerials && serials.text && html`<div class="serial">${serials}</div>`
  const rowOf = (line: PrintedLine, index: number, serials: Markup, look = '') =>
    html`<tr${look && html` class="${look}"`}>${columns.map(column => cell(column, html`${column.cell(line, index)}${below(column, serials)}`))}</tr>\n`
  const fillers = borderlessFillerRows(rows - lines.length, columns.length)

  const drawn: Markup[] = []
  /** The rows that stay on one sheet with the sums. */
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
