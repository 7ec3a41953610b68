// Draws a report's own document for spreadsheet programs (.xls, .csv) and for paper. Every list also makes a file by itself. One record describes the document:
//
//   const document: ReportDocument = {
//     title: 'Invoice Report',
//     below: ['01 Dec 2026 to 22 Dec 2026'],
//     columns: [{ head: 'Customer Name' }, { head: 'Amount', align: 'right' }],
//     rows: [{ cells: ['Anand Stores', 6950] }, { kind: 'total', cells: [{ text: 'Grand Total' }, 6950] }],
//   }
import { daysFrom, sheetStart } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { grouped, money } from '../../toolkit/rules/inr.ts'
import { type Align, cellOf, type TableRow } from './table-row.ts'

/** One of several tables on a page, with its heading. */
export interface ReportPart extends Pick<ReportDocument, 'columns' | 'rows'> {
  heading: string
  notes?: string[]
}

export interface ReportDocument {
  title: string
  /** The company above the title. With it, all of this is repeated on every page, with the columns' headings. */
  company?: { name: string; address?: string }
  /** Lines below the title. */
  below?: string[]
  /** The name of the sheet in a spreadsheet program, and of the PDF. Without it, the sheet is called as its file, and the PDF as the title. */
  sheet?: string
  /** Its first and last day as they are shown, in a line of their own below the title. */
  days?: { from: string; to: string }
  /** The columns' headings are white on a dark row. */
  darkHead?: true
  columns: {
    head: string
    align?: Align
    /** In points. On paper the columns share the page's width in this proportion. */
    width?: number
  }[]
  rows: TableRow[]
}
/** A report that only pages draw: the lines below its title may have bold words. */
export interface DrawnReport extends Omit<ReportDocument, 'below'> {
  below?: (string | Markup)[]
}

const style = html`
body { font: 12px Arial, Helvetica, sans-serif; color: #000; print-color-adjust: exact }
h1 { margin: 0 0 4px; padding: 6px; background: #dcebe7; font-size: 18px; text-align: center }
.below { margin-bottom: 10px; text-align: center }
table { width: 100%; border-collapse: collapse }
th, td { padding: 6px; border: 1px solid #999 }
th { background: #f2f2f2 }
th.on-top { border: 0; background: none; font-weight: 400 }
th.band { border: 1px solid #999; background: #dcebe7; font-size: 18px; font-weight: 700 }
tr { break-inside: avoid }
.group td { background: #eee; font-weight: 700 }
:is(.subtotal, .total, .balance) td { font-weight: 700 }
.italic td { font-style: italic }
.normal.italic td { color: #8a4b08 }
.banded td { background: #f3f4f6; print-color-adjust: exact }
.grand td { border-top: 1.5pt solid #000; border-bottom: 2.25pt double #000; font-weight: 700 }
.bad { color: #dc2626; font-weight: 700 }
.good { color: #15803d; font-weight: 700 }
.short { white-space: nowrap }
h2 { margin: 18px 0 6px; font-size: 14px }
.note { margin: 4px 0; color: #555; font-size: 11px }
`
/** The style of a report with the company on top, as a page of a book: thin black lines, and the head on every sheet. */
const bookStyle = html`
@page { size: A4; margin: 10mm }
table { table-layout: fixed }
th, td { padding: 2pt 6px; border: 1px solid #000; font: 11px Arial; vertical-align: middle }
th { font-weight: 700 }
th.company { font-size: 14px; font-weight: 700 }
th.title { border-bottom: 1px solid #000; font-weight: 700 }
`
/** The same for a workbook. There each cell has its whole style, for some spreadsheet programs read no style sheet. */
const bookCell = 'font-family: Arial; font-size: 11pt; vertical-align: middle; white-space: nowrap; border: 0.5pt solid #000'
const bookRows: Partial<Record<NonNullable<TableRow['kind']>, string>> = {
  group: '; background: #eee; font-weight: 700',
  total: '; font-weight: 700',
  grand: '; font-weight: 700; border-top: 1.5pt solid #000; border-bottom: 2.25pt double #000',
}
const bookHeads = {
  company: `${bookCell}; text-align: center; border: 0; font-size: 14pt; font-weight: 700`,
  address: `${bookCell}; text-align: center; border: 0; font-weight: 400`,
  title: `${bookCell}; text-align: center; border: 0; border-bottom: 0.5pt solid #000; font-weight: 700`,
  column: `${bookCell}; text-align: center; background: #f2f2f2; font-weight: 700`,
}

const striped = html`:where(tbody tr:nth-child(even) td) { background: #f6f9f8 }
`
const dark = html`th:not(.on-top) { background: #1f3b36; color: #fff }
`
/** With more columns than this the page is landscape, in small letters. */
const upright = 12
/** A landscape page has room for so many columns: a month, by days. For more, the page grows; a printer shrinks it to its paper. */
const mostAcross = 35
const wideStyle = (columns: number) => {
  const grown = Math.max(columns / mostAcross, 1)
  return html`
@page { size: ${grown > 1 ? `${Math.round(297 * grown)}mm ${Math.round(210 * grown)}mm` : 'A4 landscape'}; margin: 8mm }
@media print { body { font-size: ${Math.min(11, Math.floor((260 * grown) / columns))}px } th, td { padding: 2px } }
`
}

/**
 * Returns a number format for a cell of an .xls file, which is an HTML table. `marks`: the attributes of the cell's tag. `style`: its CSS. With `value`, the
 * attributes also hold the exact number.
 */
export const sheetFormat = (format: string, value?: number) => ({
  marks: html`${value !== undefined && html` sdval="${value}"`} sdnum="1033;0;${format}"`,
  style: html`mso-number-format: '${format.replace(/\W/g, '\\$&')}'`,
})
/** Texts up to this length don't wrap: days, numbers of bills and quantities. Names do. */
const short = 16

/** The number format of each kind of figure. */
export const formats = {
  text: '@',
  plain: '0.00',
  bare: '0.00',
  count: 'General',
  amount: '#,##0.00',
  rupees: String.raw`[>=10000000]"₹ "##\,##\,##\,##0.00;[>=100000]"₹ "##\,##\,##0.00;"₹ "#,##0.00`,
  signed: '+#,##0.00;-#,##0.00;0.00',
  lakhs: String.raw`[>=10000000]##\,##\,##\,##0.00;[>=100000]##\,##\,##0.00;#,##0.00`,
  day: 'dd mmm yyyy',
}

/** True for figures that a file has with the commas of the screen. Spreadsheet programs read the number beside the text. */
const isIndian = (format: keyof typeof formats) => format === 'lakhs' || format === 'rupees' || format === 'signed'

/** Returns the number format of a figure. A format with a part for each sign has none for lakhs: a signed figure gets the commas of its own size. */
function formatOf(figure: number, format: keyof typeof formats) {
  const size = Math.abs(figure)
  const commas = size >= 1_00_00_000 ? String.raw`##\,##\,##\,##0` : size >= 1_00_000 ? String.raw`##\,##\,##0` : undefined
  return format === 'signed' && commas ? formats.signed.replaceAll('#,##0', commas) : formats[format]
}

/** Returns a figure as a cell shows it. A spreadsheet program groups the digits of most figures itself; `onPaper` they are grouped here. */
function figureText(figure: number, format: keyof typeof formats, onPaper: boolean) {
  if (format === 'count') return onPaper ? grouped(figure) : figure
  if (format === 'bare' || (!onPaper && !isIndian(format))) return figure.toFixed(2)
  return `${format === 'rupees' ? '₹ ' : format === 'signed' && figure > 0 ? '+' : ''}${money(figure)}`
}

const rowsOf = ({ columns, rows }: Pick<ReportDocument, 'columns' | 'rows'>, company?: ReportDocument['company'], onPaper = false) => {
  const row = ({ kind, depth = 0, banded, italic, cells }: TableRow) => {
    let at = 0
    return html`<tr class="${kind}${banded && ' banded'}${italic && ' italic'}">${cells.map((cell, place) => {
      const { text = '', second, span = 1, align = columns[at]?.align ?? 'left', format = 'plain', day, bad, good } = cellOf(cell)
      at += span
      const isText = typeof text === 'string' // "=1+1" is no formula, and 0012 not 12
      const left = company && onPaper ? `${6 + 14 * depth}px` : `${4 + 12 * depth}pt`
      const indent = place === 0 && depth > 0 && html`; padding-left: ${left}; mso-char-indent-count: ${depth}`
      const book = company && !onPaper && html`${bookCell}${kind && bookRows[kind]}; `
      const taken = day ? sheetFormat(formats.day, daysFrom(sheetStart, day)) : isText ? sheetFormat(formats.text) : sheetFormat(formatOf(text, format), text)
      const look = [bad && 'bad', good && 'good', !company && String(text).length <= short && 'short']
      return html`<td class="${look.filter(Boolean).join(' ')}" colspan="${span}"${taken.marks}${!isText && isIndian(format) && html` x:num="${text}"`} style="${book}text-align: ${align}; ${taken.style}${indent}">${
        isText ? text : figureText(text, format, onPaper)
      }${second && html`<br style="mso-data-placement: same-cell">${second}`}</td>`
    })}</tr>`
  }
  return rows.map(row)
}

/** Gives the sheet of an .xls file its name, and shows its grid lines. Only spreadsheet programs read these comments. */
export const sheetNamed = (name: string) => html`<!--[if gte mso 9]><xml><x:ExcelWorkbook><x:ExcelWorksheets><x:ExcelWorksheet><x:Name>${name}</x:Name>
<x:WorksheetOptions><x:DisplayGridlines/></x:WorksheetOptions></x:ExcelWorksheet></x:ExcelWorksheets></x:ExcelWorkbook></xml><![endif]-->`

const wholePage = (title: string, look: Markup | false | undefined, content: Markup, sheet?: string) =>
  html`<!doctype html><html lang="en" xmlns:o="urn:schemas-microsoft-com:office:office" xmlns:x="urn:schemas-microsoft-com:office:excel"><head><meta charset="utf-8">${sheet && sheetNamed(sheet)}<title>${sheet ?? title}</title><style>${style}${look}</style></head><body>
${content}</body></html>`

const headingOf = (title: string, below: (string | Markup)[]) => html`<h1>${title}</h1>${below.map(line => html`<div class="below">${line}</div>`)}`

/**
 * Returns a page with several tables, each with a heading above it and notes below it. `below`: the lines under the page's title. `onPaper`: the page is
 * printed, not saved as an .xls.
 */
export const partsPageMarkup = ({ title, below = [], parts }: Pick<ReportDocument, 'title' | 'below'> & { parts: ReportPart[] }, onPaper = false): Markup =>
  wholePage(
    title,
    html`${dark}.total td { background: #f3f6f5 }`,
    html`${headingOf(title, below)}${parts.map(
      ({ heading, notes = [], ...table }) =>
        html`<h2>${heading}</h2>${table.rows.length > 0 && html`<table><thead><tr>${table.columns.map(({ head }) => html`<th>${head}</th>`)}</tr></thead><tbody>${rowsOf(table, undefined, onPaper)}</tbody></table>`}${notes.map(
          note => html`<p class="note">${note}</p>`,
        )}`,
    )}`,
  )

/** Returns the report as a page: to be saved as the .xls that spreadsheet programs open or, with `onPaper`, to be printed. */
export function reportPageMarkup({ title, company, days, darkHead, below: lines = [], sheet, columns, rows }: DrawnReport, onPaper = false): Markup {
  const below = [...(days ? [html`<b>From:</b> ${days.from} &nbsp;<b>To:</b> ${days.to}`] : []), ...lines]
  const book = (head: keyof typeof bookHeads) => company && !onPaper && html` style="${bookHeads[head]}"`
  const onTop = (text: string | Markup | undefined, look: string, own?: Markup | false) =>
    text && html`<tr><th class="on-top ${look}" colspan="${columns.length}"${own}>${text}</th></tr>`
  const heading = company
    ? html`${onTop(company.name, 'company', book('company'))}${onTop(company.address, '', book('address'))}${onTop(title, 'title', book('title'))}`
    : !onPaper && html`${onTop(title, 'band')}${below.map(line => onTop(line, ''))}` // in a spreadsheet only rows are as wide as the table
  const whole = columns.reduce((sum, { width = 0 }) => sum + width, 0)
  const widths =
    whole > 0 &&
    html`<colgroup>${columns.map(({ width = 0 }) => html`<col width="${Math.round((width * 4) / 3)}" style="width: ${onPaper ? `${((100 * width) / whole).toFixed(2)}%` : `${width}pt`}">`)}</colgroup>`
  const heads = html`<thead>${heading}<tr>${columns.map(({ head }) => html`<th${book('column')}>${head}</th>`)}</tr></thead>`
  return wholePage(
    title,
    company
      ? onPaper && bookStyle
      : html`${rows[0]?.banded === undefined && striped}${darkHead && dark}${columns.length > upright && wideStyle(columns.length)}`,
    html`${!heading && headingOf(title, below)}
<table>${widths}${heads}<tbody>${rowsOf({ columns, rows }, company, onPaper)}</tbody></table>`,
    sheet,
  )
}

/** Keeps a text from being changed by a spreadsheet program, as a formula would: "=1+1" → ="=1+1". */
const asText = (value: string, changes: RegExp) => (changes.test(value) ? `="${value.replaceAll('"', '""')}"` : value)
const inQuotes = (text: string) => `"${text.replaceAll('"', '""')}"`

/** A text that is in quotes in the file, whether it needs them or not. */
export interface Quoted {
  quoted: string
}

/** Matches texts that Excel would change: formulas, "0012" and numbers of 16 digits. A quantity below 0 is none of them, also with its unit: "-3 Pkt". */
const changesInExcel = /^[=+@]|^-(?!\d+(\.\d+)?( [\w ().]+)?$).|^0\d+$|^\d{16,}$/

/** Returns the lines as a CSV file for Excel. Texts that Excel would change are marked as texts. */
export function reportCsv(lines: (string | number | Quoted)[][]) {
  const field = (value: string | number | Quoted) => {
    const plain = typeof value === 'object' ? value.quoted : value
    const text = typeof plain === 'string' ? asText(plain, changesInExcel) : String(plain)
    return plain !== value || /[",\r\n]/.test(text) ? inQuotes(text) : text
  }
  return `\ufeff${lines.map(line => `${line.map(field).join(',')}\n`).join('')}`
}

/** Returns the text in quotes, kept from being read as a formula. */
export const quotedText = (text: string) => inQuotes(asText(text, /^[=+@-]/))

/** Returns comma-separated lines for other programs than Excel: every text is in quotes. */
export const quotedCsv = (lines: readonly (string | number)[][]) =>
  `\ufeff${lines.map(line => line.map(value => (typeof value === 'string' ? quotedText(value) : value)).join(',')).join('\r\n')}`
