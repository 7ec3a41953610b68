// Draws a bill as its customer gets it: alone on a sheet, or beside the shop's own copy.
import { createdText, formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, plainNumber, rupees } from '../../toolkit/rules/inr.ts'
import type { InvoiceData, PrintMeta } from './document.ts'
import { lineTable, type PrintedColumn } from './line-table.ts'
import { bankDetails, closing, compositionDeclarationHtml, delivery, eInvoice, letterhead, party, remarks, served, totalRows } from './pieces.ts'
import { billedBy, billQtyText, billsFees, billUomText, shownFields, showsGst, totalQty } from './print-meta.ts'
import { feeWordsOf, wordsOf } from './words.ts'

// The system's fonts: a PDF keeps the shapes of a variable font like Nivra's own as drawings, which print slowly and coarsely.
export const copyStyle = html`
body { font: 10px/1.3 "Segoe UI", "Helvetica Neue", Arial, sans-serif; font-variant-numeric: tabular-nums; color: #0f2027 }
:is(b, h1, th, .party, .name, .sums td, .grand td, .rich strong, .composition-declaration) { font-weight: 600 }
:is(body, .copy):has(.blank-filler-row) { display: flex; flex-direction: column }
header { display: flex; align-items: center; gap: 10px }
header .logo { max-width: 90px; max-height: 52px; object-fit: contain }
header b { display: block; font-size: 16px; line-height: 1.2 }
h1 { margin: 3px 0; padding: 1px 0; border: solid #0f2027; border-width: 1px 0; font-size: 11.5px; letter-spacing: .8px; text-align: center }
.pair { display: flex; justify-content: space-between; gap: 12px; margin-bottom: 3px }
.pair > :first-child { flex: 1 }
.pair > :last-child { flex: 0 1 38% }
.party { font-size: 12px }
.e-invoice { margin-bottom: 4px }
.lines { flex: 1 }
.lines tr:not(.blank-filler-row) { height: 1px }
.lines .last:has(.blank-filler-row) { height: 100% }
.lines > * > tr > * { padding: 1px 4px; border: solid #c3ccca; border-width: 0 1px; vertical-align: baseline }
.lines > thead > tr > th { padding-block: 2px; border-block: 1px solid #8b9996; background: #eef2f1 }
.lines .name { font-size: 12px }
.lines > tbody > tr:is(:not([class]), .long) > td { line-height: 15px } /* on paper, cells aren't aligned by their first lines */
.lines .blank-filler-row td { padding: 0; line-height: 4px }
.lines .sums td { border-block: 1px solid #8b9996 }
.lines :is(.sums, .sum, .grand) td:first-child { text-align: right }
.lines :is(.sum, .grand) td { padding-block: 0 }
.lines :is(.sum, .grand) td:first-child { border-right: 0 }
.lines :is(.sum, .grand) td:last-child { border-left: 0 }
.lines .grand td { border-block: 1px solid #8b9996; background: #eef2f1; font-size: 13px }
.ending { padding-top: 4px }
.block { margin-bottom: 3px }
.closing { display: flex; align-items: flex-end; justify-content: space-between; gap: 12px }
.split { width: 30%; font-size: 9px }
.split :is(th, td) { padding: 1px 4px; border: 1px solid #c3ccca }
.split th { text-align: left }
.split thead th { background: #eef2f1; text-align: center }
.pay { display: flex; align-items: center; margin-left: auto }
.pay img { width: 18mm; height: 18mm }
.sign { margin-left: auto; text-align: right }
.sign img { display: block; max-width: 40mm; max-height: 14mm; margin: 0 0 2px auto }
.created { margin-top: 2px; font-size: 8px; text-align: center; color: #666 }
`

function columnsOf(data: InvoiceData, meta: PrintMeta): PrintedColumn[] {
  const { items, totals } = data
  const { hasMrp, hasRate, hasFree, hasDisc } = shownFields(data, meta)
  return [
    { head: 'Sl', width: 5, align: 'middle', cell: (_, index) => index + 1 },
    { head: 'Description', cell: line => html`<div class="name">${line.prod_name}</div>`, hasSerials: true },
    { head: 'HSN', width: 8, align: 'middle', when: showsGst(data, meta), cell: line => line.hsn_code },
    { head: 'UOM', width: 8, align: 'middle', cell: billUomText },
    { head: 'Qty', width: 6, align: 'middle', cell: billQtyText, sum: totalQty(items) },
    { head: 'Free', width: 7, align: 'middle', when: hasFree, cell: line => plainNumber(line.free_qty || 0) },
    { head: 'MRP', width: 10, align: 'amount', when: hasMrp, cell: line => money(line.mrp) },
    { head: 'Rate', width: 10, align: 'amount', when: hasRate, cell: line => money(line.prod_price) },
    { head: 'Disc', width: 9, align: 'amount', when: hasDisc, cell: line => money(line.productDiscount) },
    { head: 'Amount', width: 11, align: 'amount', cell: line => money(line.amount), sum: rupees(totals.subtotal) },
  ]
}

function ending(data: InvoiceData, meta: PrintMeta) {
  const created = createdText(meta.created_time ?? '')
  return html`<div class="block"><b>${data.totals.amountInWords}</b></div>
${bankDetails(meta)}${compositionDeclarationHtml(meta, data)}${remarks(data)}${closing(data, meta)}
${created && html`<div class="created">Invoice Created: ${created}</div>`}`
}

/**
 * Returns the bill's `title`, and `copy`, which returns the bill as markup. `copy('ORIGINAL')` writes this word beside the heading. A short bill gets empty
 * lines until it has `rows` lines.
 */
export function copyOf(data: InvoiceData, meta: PrintMeta, rows: number) {
  const words = (billsFees(meta.org) ? feeWordsOf : wordsOf)(data, meta)
  const head = letterhead(meta)
  const table = { lines: data.items, label: 'Subtotal', rows, amounts: totalRows(data, meta), end: ending(data, meta) }
  const rest = html`<div class="pair"><div><div><b>${words.number}:</b> ${data.invoiceNo}</div>${served(data, meta)}${data.against?.map(({ number, date }) => html`<div><b>Against:</b> ${number}${date && ` dated ${formatDisplayDate(date)}`}</div>`)}<div><b>Billed By:</b> ${billedBy(meta)}</div></div>
<div class="amount"><b>Date:</b> ${formatDisplayDate(data.invoiceDate)}</div></div>
<div class="pair">${party(data, meta, words, true)}${delivery(data, meta)}</div>
${eInvoice(data)}${lineTable(columnsOf(data, meta), table)}`
  const copy = (whose = '') => html`<section class="copy">${head}<h1>${words.title}${whose && ` (${whose})`}</h1>${rest}</section>`
  return { title: `${words.title} ${data.invoiceNo}`, copy }
}
