// Makes the copies of a section: a sheet for spreadsheet programs, laid out like the GST portal's own tool, and a page for paper.

import { formats, sheetFormat, sheetNamed } from '../../print/rules/report-document.ts'
import { dashedDay, dateTimeText } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { SectionReply } from '../operations.ts'
import { cellText, countedText, isFigure, type Section, type SectionColumn, type SectionRow, sectionTotals, spannedCells, sumText } from './sections.ts'

/** A section's rows with the company and the period. */
export type Answered = SectionReply<SectionRow>

const alignOf = (column: SectionColumn) => (isFigure(column) ? 'right' : column.kind === 'mark' ? 'center' : 'left')
const bar = '\u00a0\u00a0|\u00a0\u00a0'
const period = ({ fromDate, toDate }: Answered) => html`From: <b>${dashedDay(fromDate)}</b>\u00a0\u00a0To: <b>${dashedDay(toDate)}</b>`
const about = ({ org: { org_addr, org_gst } }: Answered) =>
  (org_addr || org_gst) && html`${org_addr && html`${org_addr}<br>`}${org_gst && `GSTIN - ${org_gst}`}`

/** The last line of a table: `says` up to the first column with a sum, then each sum under its column. */
function lastLine({ columns }: Section, sums: Record<string, number>, says: string, cell: (text: string, span: number) => Markup) {
  const [, ...others] = spannedCells(columns, name => name in sums)
  const first = columns.findIndex(({ name }) => name in sums)
  const isCount = (name: string) => columns.find(column => column.name === name)!.kind === 'count'
  return html`${cell(says, first)}${others.map(({ name, span }) => cell(name ? sumText(sums[name]!, isCount(name)) : '', span))}`
}

// ---- for spreadsheet programs

/** Codes stay as they are: without this format, 04059020 would lose its first digit. Amounts have no format, and show the commas that are written here. */
const asText = sheetFormat(formats.text)

const sheetStyle = html`
table { border-collapse: collapse; table-layout: fixed; font: 12px Arial }
td { vertical-align: middle }
.title td { background: #2563eb; color: #fff; font-size: 20px; font-weight: bold; text-align: center; letter-spacing: 1px }
.about td { background: #eff6ff; color: #1e3a8a; font-size: 12px; text-align: center }
.bar td { background: #eff6ff; color: #1e3a8a; font-size: 13px; font-weight: bold; text-align: center }
.labels td { background: #2563eb; color: #fff; font-weight: bold; text-align: center }
.sums td { font-weight: bold }
.heads td { background: #f8cba0; color: #5a3a1a; font-size: 12px; white-space: nowrap }
.row td { border: 0.5pt solid #d1d5db; white-space: nowrap }
.row td.wraps { white-space: normal }
.last td { background: #dbeafe; font-size: 13px; font-weight: bold; text-align: right; border-top: 1.5pt solid #1e3a8a }
.made td { color: #6b7280; font-size: 11px; text-align: right }
`

/**
 * Returns a section of GSTR-1 as an HTML page that spreadsheet programs open. `answer`: the rows, company and period. `now`: the time that is printed on the
 * copy.
 */
export function sectionSheet(section: Section, answer: Answered, now: Date): Markup {
  const { columns, sums: sumsAbove, sumsHidden, headsAligned, counted, sheet, width } = section
  const { sums, count, above } = sectionTotals(section, answer.rows)
  const wide = (look: string, text: unknown) => html`<tr class="${look}"><td colspan="${columns.length}">${text}</td></tr>`
  const own = ['totalQty', ...sumsAbove.map(({ over }) => over)] // the quantities, which aren't summed, have an empty cell of their own
  const over = spannedCells(columns, name => own.includes(name)).map(run => ({
    ...run,
    sum: above.find(({ over }) => over === run.name),
  }))
  const hidden = sumsHidden && html` style="display: none"`
  return html`<!doctype html><html xmlns:o="urn:schemas-microsoft-com:office:office" xmlns:x="urn:schemas-microsoft-com:office:excel" xmlns="http://www.w3.org/TR/REC-html40"><head><meta charset="utf-8">${sheetNamed(sheet)}
<style>${sheetStyle}</style></head><body><table width="${width}" style="width: ${width}px"><colgroup>${columns.map(({ widths: [own] }) => html`<col width="${own}" style="width: ${own}px">`)}</colgroup>
${wide('title', answer.org.org_name || 'GSTR1 REPORT')}${about(answer) && wide('about', about(answer))}${wide('bar', html`${section.bar}${bar}${period(answer)}`)}${wide('', '')}
${
  above.length > 0 &&
  html`<tr class="labels"${hidden}>${over.map(({ span, sum }) => html`<td colspan="${span}">${sum?.label}</td>`)}</tr>
<tr class="sums"${hidden}>${over.map(({ span, sum }) => html`<td colspan="${span}" style="text-align: ${sum?.isTally ? 'center' : 'right'}">${sum && sumText(sum.value, sum.isCount)}</td>`)}</tr>${wide('', '')}`
}
<tr class="heads">${columns.map(column => html`<td style="text-align: ${headsAligned && isFigure(column) ? 'right' : 'left'}">${column.head}</td>`)}</tr>
${answer.rows.map(
  row =>
    html`<tr class="row">${columns.map(column => {
      const isText = !isFigure(column)
      return html`<td class="${column.wraps && 'wraps'}"${isText && asText.marks} style="text-align: ${alignOf(column)}${isText && html`; ${asText.style}`}">${cellText(column, row)}</td>`
    })}</tr>\n`,
)}
<tr class="last">${lastLine(section, sums, countedText('GRAND TOTAL', count, counted?.word), (text, span) => html`<td colspan="${span}">${text}</td>`)}</tr>
${wide('made', `Generated On: ${dateTimeText(now)}`)}</table></body></html>`
}

// ---- on paper

const pageStyle = html`
* { -webkit-print-color-adjust: exact; print-color-adjust: exact }
body { margin: 0; color: #111827; font: 11px Arial, Helvetica, sans-serif }
h1 { margin: 0 0 6px; padding: 8px; border-radius: 8px; background: #2563eb; color: #fff; font-size: 18px; text-align: center }
.about { margin-bottom: 6px; text-align: center }
.bar { margin-bottom: 8px; padding: 6px; border-radius: 6px; background: #eff6ff; color: #1e3a8a; font-size: 12px; text-align: center }
.sums { display: flex; gap: 6px; margin-bottom: 8px }
.sums.few { max-width: 420px }
.sums div { flex: 1; padding: 5px 6px; border: 1px solid #dbeafe; border-radius: 6px }
.sums small { display: block; color: #6b7280; font-size: 8px; text-transform: uppercase }
table { width: 100%; border-collapse: collapse }
thead { display: table-header-group }
tfoot { display: table-row-group }
tr { break-inside: avoid }
th, td { padding: 3px 4px; border: 1px solid #d1d5db }
th { background: #f8cba0; color: #5a3a1a }
tfoot td { background: #e2e8f0; font-weight: 700; text-align: right }
.made { margin-top: 6px; color: #6b7280; text-align: right }
`

/** Returns a section of GSTR-1 as an HTML page to print. `answer`: the rows, company and period. `now`: the time that is printed on the page. */
export function sectionPage(section: Section, answer: Answered, now: Date): Markup {
  const { columns, counted, textSize, screen } = section
  const { sums, count, above } = sectionTotals(section, answer.rows)
  const side = (column: SectionColumn) => html` style="text-align: ${alignOf(column)}"`
  return html`<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${section.onPaper}</title><style>@page { size: A4 ${columns.length > 7 && 'landscape'}; margin: 10mm }${pageStyle}
table { font-size: ${textSize}px }</style></head><body>
<h1>${answer.org.org_name || 'GSTR1 REPORT'}</h1>${about(answer) && html`<div class="about">${about(answer)}</div>`}<div class="bar">${section.bar}${bar}${period(answer)}</div>
${
  above.length > 0 &&
  html`<div class="sums ${screen === 'gstr1_docs' && 'few'}">${above.map(({ label, value, isCount }) => html`<div><small>${label}</small><b>${sumText(value, isCount)}</b></div>`)}</div>`
}
<table><thead><tr>${columns.map(column => html`<th${side(column)}>${column.onPaper ?? column.head}</th>`)}</tr></thead>
<tbody>${answer.rows.map(row => html`<tr>${columns.map(column => html`<td${side(column)}>${cellText(column, row)}</td>`)}</tr>`)}</tbody>
<tfoot><tr>${lastLine(section, sums, countedText('GRAND TOTAL', count, counted && (counted.onPaper ?? counted.word)), (text, span) => html`<td colspan="${span}">${text}</td>`)}</tr></tfoot></table>
<div class="made">Generated On: ${dateTimeText(now)}</div></body></html>`
}
