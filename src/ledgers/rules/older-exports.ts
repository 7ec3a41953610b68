// The older files of ledgers: HTML pages that spreadsheet programs open, and HTML pages for paper.

import { sheetFormat } from '../../print/rules/report-document.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'

const asText = sheetFormat('@')
/** A cell that spreadsheet programs take as text: "=1+1" is no formula. */
const cell = (text: string, style: Markup | '' = '') => html`<td${asText.marks} style="${asText.style}; ${style}">${text}</td>`

/** "Cash at Bank" → "Cash_at_Bank_1766000000000.xls" */
export const sectionFile = (title: string, now: number) => `${title.replace(/[^A-Za-z0-9]+/g, '_')}_${now}.xls`

export interface BookSide {
  lines: [date: string, particulars: string, amount: string][]
  total: string
}
/** `table` is the markup on the screen, also with the bill that is unfolded there. */
interface PaperSide extends BookSide {
  table: Markup
}
export interface OlderBook<Side = BookSide> {
  title: string
  from: Day
  to: Day
  /** The time of the export, as text. */
  at: string
  debit: Side
  credit: Side
}

const gap = html`&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;`

const paperStyle = html`
body { margin: 20px; background: #fff; color: #111827; font-family: Arial, sans-serif }
.band { padding: 14px; border-radius: 10px; background: linear-gradient(90deg, #1d4ed8, #2563eb); color: #fff; font-size: 20px; text-align: center }
.band b { display: block; font-size: 28px; letter-spacing: 1px }
.info { margin: 12px 0; padding: 10px; border: 1px solid #bfdbfe; background: #eff6ff; color: #1e3a8a; font-size: 14px; font-weight: 600; text-align: center }
.sides { display: grid; grid-template-columns: 1fr 1fr; gap: 14px }
.sides section { display: flex; flex-direction: column }
.sides h2 { margin: 0; padding: 8px; border-radius: 8px 8px 0 0; background: #2563eb; color: #fff; font-size: 16px }
.sides section + section h2 { text-align: right }
table { width: 100%; border-collapse: collapse }
th, td { padding: 5px; border: 1px solid #d1d5db; font-size: 12px }
th { background: #2563eb; color: #fff; font-size: 13px }
td.amount { text-align: right }
.second { display: block; color: #6b7280; font-size: 11px }
tbody tr:nth-child(even) td { background: #f8fafc }
.bill-behind .head { display: flex; justify-content: space-between }
.bill-behind .tax { display: block; text-align: right }
.total { margin-top: auto }
.total td { background: #dbeafe !important; color: #1e3a8a; font-weight: 700; text-align: right }
footer { margin-top: 10px; color: #6b7280; font-size: 11px; font-weight: 600; text-align: right }
`
/** Returns the ledger as an HTML page for printing: both sides beside each other, their totals on one line. */
export function bookPaper({ title, from, to, at, debit, credit }: OlderBook<PaperSide>) {
  const side = (name: string, { table, total }: PaperSide) =>
    html`<section><h2>${name}</h2>${table}<table class="total"><tr><td></td><td>TOTAL</td><td>${total}</td></tr></table></section>`
  return html`<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${title}</title><style>${paperStyle}</style></head><body>
<div class="band"><b>LEDGER REPORT</b>${title}</div><div class="info">From Date : <b>${from}</b>${gap}To Date : <b>${to}</b><br><br>Generated On : <b>${at}</b></div>
<div class="sides">${side('DEBIT SIDE', debit)}${side('CREDIT SIDE', credit)}</div><footer>Generated On : ${at}</footer></body></html>`
}

/** Returns the ledger as an HTML page that spreadsheet programs open. Both sides are beside each other, so entries of different days can be in one row. */
export function bookSheet({ title, from, to, at, debit, credit }: OlderBook) {
  const block = (style: Markup, text: Markup) => html`<table width="100%"><tr><td colspan="6" style="${style}">${text}</td></tr></table>`
  const blue = html`background: #2563eb; color: #fff; font-weight: 700`
  const edge = html`border: 1px solid #d1d5db`
  const rows = Array.from({ length: Math.max(debit.lines.length, credit.lines.length) }, (_, place) => {
    const look = html`${edge}; font-size: 12px; background: ${place % 2 === 0 ? '#f8fafc' : '#fff'}`
    const right = html`${look}; text-align: right; font-weight: 600`
    const half = ([date, particulars, amount] = ['', '', '']) => html`${cell(date, look)}${cell(particulars, look)}<td style="${right}">${amount}</td>`
    return html`<tr>${half(debit.lines[place])}${half(credit.lines[place])}</tr>`
  })
  const total = html`${edge}; font-size: 12px; background: #dbeafe; color: #1e3a8a; font-weight: 700; text-align: right`
  const totalOf = ({ total: sum }: BookSide) => html`<td colspan="2" style="${total}">TOTAL</td><td style="${total}">${sum}</td>`
  const heads = ['Date', 'Particulars', 'Amount (₹)']
  return html`<html xmlns:o="urn:schemas-microsoft-com:office:office" xmlns:x="urn:schemas-microsoft-com:office:excel" xmlns="http://www.w3.org/TR/REC-html40"><head><meta charset="utf-8"><title>${title}</title></head><body>
${block(html`${blue}; border: 1px solid #1d4ed8; font-size: 22px; letter-spacing: 1px; text-align: center`, html`LEDGER REPORT<br>${title}`)}
${block(
  html`border: 1px solid #bfdbfe; background: #eff6ff; color: #1e3a8a; font-size: 13px; font-weight: 700; text-align: center`,
  html`From Date : ${from}${gap}To Date : ${to}${gap}Generated On : ${at}`,
)}
<table width="100%"><tr><td colspan="3" style="${blue}; font-size: 15px">DEBIT SIDE</td><td colspan="3" style="${blue}; font-size: 15px; text-align: right">CREDIT SIDE</td></tr></table>
<table width="100%"><tr>${[...heads, ...heads].map(head => html`<th style="${edge}; ${blue}; font-size: 13px; text-align: center">${head}</th>`)}</tr>${rows}<tr>${totalOf(debit)}${totalOf(credit)}</tr></table>
${block(html`color: #4b5563; font-size: 11px; font-weight: 700; text-align: right`, html`Generated On : ${at}`)}</body></html>`
}
