// A report's own document, beside the file that every list makes: for spreadsheet programs (.xls, .csv) and for paper. One record says what it holds:
//
//   const document: ReportDocument = {
//     title: 'Invoice Report',
//     below: ['01 Dec 2026 to 22 Dec 2026'],
//     columns: [{ head: 'Customer Name' }, { head: 'Amount', align: 'right' }],
//     rows: [{ cells: ['Anand Stores', 6950] }, { kind: 'total', cells: [{ text: 'Grand Total' }, 6950] }],
//   }
import { html, type Markup } from '../../toolkit/rules/html.ts'

export interface ReportDocument {
  title: string
  /** Lines below the title. */
  below?: string[]
  columns: { head: string; align?: 'left' | 'right' | 'center' }[]
  rows: DocumentRow[]
}

export interface DocumentRow {
  kind?: 'group' | 'total'
  cells: (DocumentCell | string | number)[]
}

/** A text stays a text, whatever it looks like; a number has as many decimals as its column shows. */
export interface DocumentCell {
  text: string | number
  span?: number
  align?: 'left' | 'right' | 'center'
  /** Below zero, or wrong. */
  bad?: boolean
}

const cellOf = (cell: DocumentRow['cells'][number]): DocumentCell => (typeof cell === 'object' ? cell : { text: cell })

const style = html`
body { font: 12px Arial, Helvetica, sans-serif; color: #000 }
h1 { margin: 0 0 4px; font-size: 18px; text-align: center }
.below { margin-bottom: 10px; text-align: center }
table { width: 100%; border-collapse: collapse }
th, td { padding: 6px; border: 1px solid #999 }
th { background: #f2f2f2 }
tr { break-inside: avoid }
.group td { background: #eee; font-weight: 700 }
.total td { font-weight: 700 }
.bad { color: #dc2626; font-weight: 700 }
`

/** As a page to print, and as the .xls that spreadsheet programs open. */
export function reportPageMarkup({ title, below = [], columns, rows }: ReportDocument): Markup {
  const row = ({ kind, cells }: DocumentRow) => {
    let at = 0
    return html`<tr class="${kind}">${cells.map(cell => {
      const { text, span = 1, align = columns[at]?.align ?? 'left', bad } = cellOf(cell)
      at += span
      const format = typeof text === 'string' ? '\\@' : '0\\.00' // "=1+1" is no formula, and 0012 not 12
      return html`<td class="${bad && 'bad'}" colspan="${span}" style="text-align: ${align}; mso-number-format: '${format}'">${
        typeof text === 'number' ? text.toFixed(2) : text
      }</td>`
    })}</tr>`
  }
  return html`<!doctype html><html lang="en" xmlns:o="urn:schemas-microsoft-com:office:office" xmlns:x="urn:schemas-microsoft-com:office:excel"><head><meta charset="utf-8"><title>${title}</title><style>${style}</style></head><body>
<h1>${title}</h1>${below.map(line => html`<div class="below">${line}</div>`)}
<table><thead><tr>${columns.map(({ head }) => html`<th>${head}</th>`)}</tr></thead><tbody>${rows.map(row)}</tbody></table></body></html>`
}

/** Comma-separated, each line ended by a line feed. What a spreadsheet program would take for a formula or cut the zeros of stays a text. */
export function reportCsv(lines: (string | number)[][]) {
  const field = (value: string | number) => {
    const text = typeof value === 'string' && /^[=+@-]|^0\d/.test(value) ? `="${value.replaceAll('"', '""')}"` : String(value)
    return /[",\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
  }
  return lines.map(line => `${line.map(field).join(',')}\n`).join('')
}
