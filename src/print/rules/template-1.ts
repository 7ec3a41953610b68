// Template 1: the customer's copy and the shop's, side by side on one sheet that is cut in the middle.
import { createdText, formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { asMarkup, html, type Markup } from '../../toolkit/rules/html.ts'
import { money, plainNumber } from '../../toolkit/rules/inr.ts'
import type { InvoiceData, PrintMeta, Template } from './document.ts'
import { lineTable, type PrintedColumn } from './line-table.ts'
import { compositionDeclarationHtml, picture, printedPage, rupees, serialNumber } from './pieces.ts'
import {
  billedBy,
  billQtyText,
  billsFees,
  billUomText,
  isOrgPrintHidden,
  orgAddress,
  printOrgGstin,
  resolveWalkinAwareCustomerFields,
  shownFields,
  totalQty,
} from './print-meta.ts'
import { trimmedTerms } from './rich-text.ts'
import { taxBreakup } from './taxes.ts'
import { feeWordsOf, type Words, wordsOf } from './words.ts'

// The system's fonts: a PDF keeps the shapes of a variable font like Nivra's own as drawings, which print slowly and coarsely.
const style = html`
@page { size: A4 landscape; margin: 5mm; @bottom-left { content: var(--sheet); font: 8px Arial, sans-serif } }
@page :first { @bottom-left { content: none } }
body { font: 10px/1.3 "Segoe UI", "Helvetica Neue", Arial, sans-serif; font-variant-numeric: tabular-nums; color: #0f2027 }
:is(b, h1, th, .party, .name, .sums td, .grand td, .rich strong, .composition-declaration) { font-weight: 600 }
:is(body, .copy):has(.blank-filler-row) { display: flex; flex-direction: column }
body:has(.blank-filler-row) { min-height: 199mm }
.sheet { flex: 1; display: grid; grid-template-columns: 1fr 1fr }
.copy { min-width: 0; padding: 0 5mm 0 1px }
.copy + .copy { padding: 0 1px 0 calc(5mm - 1px); border-left: 1px dashed #9aa5a3 }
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
.lines :is(thead, .last, tr:not(.blank-filler-row)) { height: 1px }
.lines > * > tr > * { padding: 1px 4px; border: solid #c3ccca; border-width: 0 1px; vertical-align: baseline }
.lines > thead > tr > th { padding-block: 2px; border-block: 1px solid #8b9996; background: #eef2f1 }
.lines .name { font-size: 12px; line-height: 1.25 }
.lines .blank-filler-row td { padding: 0; line-height: 4px }
.lines .sums td { border-block: 1px solid #8b9996 }
.lines :is(.sums, .sum, .grand) td:first-child { text-align: right }
.lines :is(.sum, .grand) td { padding-block: 0 }
.lines :is(.sum, .grand) td:first-child { border-right: 0 }
.lines :is(.sum, .grand) td:last-child { border-left: 0 }
.lines .grand td { border-block: 1px solid #8b9996; background: #eef2f1; font-size: 13px }
.lines > * > .end > td { padding-top: 4px; border: 0 }
.block { margin-bottom: 3px }
.closing { display: flex; align-items: flex-end; justify-content: space-between; gap: 12px }
.split { width: 30%; font-size: 9px }
.split :is(th, td) { padding: 1px 4px; border: 1px solid #c3ccca }
.split th { text-align: left }
.split thead th { background: #eef2f1; text-align: center }
.pay { display: flex; align-items: center }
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
    { head: 'Description', cell: line => html`<div class="name">${line.prod_name}</div>${serialNumber(line.serial_num)}` },
    { head: 'HSN', width: 8, align: 'middle', when: hasGst(meta.org.org_gst), cell: line => line.hsn_code },
    { head: 'UOM', width: 8, align: 'middle', cell: billUomText },
    { head: 'Qty', width: 6, align: 'middle', cell: billQtyText, sum: totalQty(items) },
    { head: 'Free', width: 7, align: 'middle', when: hasFree, cell: line => plainNumber(line.free_qty || 0) },
    { head: 'MRP', width: 10, align: 'amount', when: hasMrp, cell: line => money(line.mrp) },
    { head: 'Rate', width: 10, align: 'amount', when: hasRate, cell: line => money(line.prod_price) },
    { head: 'Disc', width: 9, align: 'amount', when: hasDisc, cell: line => money(line.productDiscount) },
    { head: 'Amount', width: 11, align: 'amount', cell: line => money(line.amount), sum: rupees(totals.subtotal) },
  ]
}

function letterhead({ org }: PrintMeta) {
  if (isOrgPrintHidden(org)) return
  const gstin = printOrgGstin(org)
  const contact = [org.org_phone && `Tel: ${org.org_phone}`, org.org_email && `Email: ${org.org_email}`]
  const numbers = [gstin && `GST: ${gstin}`, org.org_pan && `PAN: ${org.org_pan}`]
  const lines = [orgAddress(org), ...[contact, numbers].map(parts => parts.filter(Boolean).join(' | '))]
  return html`<header>${picture(org.org_logo, 'logo')}<div><b>${org.org_name}</b>${lines.filter(Boolean).map(line => html`<div>${line}</div>`)}</div></header>`
}

function party(data: InvoiceData, { org }: PrintMeta, words: Words) {
  const { name, phone, addr } = resolveWalkinAwareCustomerFields(data)
  const { roll_no, father_name, class_name, gst_num, state_name, state_code } = data.customer
  return html`<div><div><b>${words.party}:</b> <span class="party">${name}</span></div>
${billsFees(org) && [roll_no && html`<div>Roll No: ${roll_no}</div>`, father_name && html`<div>Father: ${father_name}</div>`, class_name && html`<div>Class: ${class_name}</div>`]}
<div>Phone: ${phone}</div><div>${addr}</div><div>${hasGst(org.org_gst) && html`GST: ${gst_num} &nbsp; `}State: ${state_name} (${state_code})</div></div>`
}

const delivery = ({ shippingAddress, shippingPin, vehicle_no, driver_name, salesType }: InvoiceData, { org }: PrintMeta) => html`<div>
${shippingAddress && html`<div class="block"><b>Ship To:</b><div>${shippingAddress}</div><div>PIN: ${shippingPin}</div></div>`}
${!(billsFees(org) && Number(salesType) === 0) && html`<div><b>Vehicle:</b> ${vehicle_no}</div><div><b>Driver:</b> ${driver_name}</div>`}</div>`

function eInvoice({ irn, ackNo, ackDate, ewbNo, ewbDate }: InvoiceData) {
  if (!irn?.trim()) return
  const numbered = (label: string, number = '', date = '') =>
    (number || date) && html`<div>${number && html`<b>${label}:</b> ${number}`}${date && html`${number && ' | '}<b>Date:</b> ${formatDisplayDate(date)}`}</div>`
  return html`<div class="e-invoice"><div><b>IRN:</b> ${irn}</div>${numbered('Ack No', ackNo, ackDate)}${numbered('EWB No', ewbNo, ewbDate)}</div>`
}

function lines(data: InvoiceData, meta: PrintMeta) {
  const { discount, discountReason, grandTotal, roundingDifference, roundedGrandTotal } = data.totals
  const taxes = hasGst(meta.org.org_gst) ? taxBreakup(data) : []
  return lineTable(columnsOf(data, meta), {
    lines: data.items,
    label: 'Subtotal',
    rows: 10,
    amounts: [
      ...taxes.map(([label, amount]) => ({ label, amount: rupees(amount) })),
      discount > 0 && { label: ['Discount', discountReason].filter(Boolean).join(' - '), amount: rupees(discount) },
      { label: 'Total', amount: rupees(grandTotal) },
      { label: 'Round Off', amount: rupees(roundingDifference) },
      { label: 'Grand Total', amount: rupees(roundedGrandTotal), isLast: true },
    ],
    end: ending(data, meta),
  })
}

function bankDetails({ bank }: PrintMeta) {
  const { org_account_name, org_bank_name, org_bank_branch_name, org_acc_no, org_bank_ifsc } = bank ?? {}
  const where = [org_bank_name, org_bank_branch_name].filter(Boolean).join(', ')
  const parts = [where, org_acc_no && `A/c No: ${org_acc_no}`, org_bank_ifsc && `IFSC: ${org_bank_ifsc}`, org_account_name]
  return org_acc_no && html`<div class="block"><b>Bank Details:</b><div>${parts.filter(Boolean).join(' | ')}</div></div>`
}

/** Only what is sold is paid: challans and proformas come without a payment. */
function paymentBreakup({ payment }: PrintMeta) {
  if (!payment) return
  const rows: [label: string, amount?: number, isRare?: boolean][] = [
    ['Cash', payment.in_cash],
    ['Bank', payment.in_bank],
    ['Credit', payment.in_credit],
    ['Set-off (Purchase)', payment.setoff_amount, true],
    ['Discount Allowed', payment.discount_amount, true],
  ]
  const shown = rows.filter(([, amount = 0, isRare]) => !isRare || amount > 0)
  return html`<table class="split"><thead><tr><th colspan="2">Payment Breakup</th></tr></thead>
<tbody>${shown.map(([label, amount]) => html`<tr><th>${label}</th><td class="amount">${rupees(amount)}</td></tr>`)}</tbody></table>`
}

function ending(data: InvoiceData, meta: PrintMeta) {
  const terms = trimmedTerms(data.terms_rtf || '')
  const created = createdText(meta.created_time ?? '')
  return html`<div class="block"><b>${data.totals.amountInWords}</b></div>
${bankDetails(meta)}${compositionDeclarationHtml(meta, data)}
${terms && html`<div class="block"><b>Terms &amp; Conditions:</b><div class="rich">${asMarkup(terms)}</div></div>`}
${data.totals.spec_note && html`<div class="block"><b>Note:</b><div class="note">${data.totals.spec_note}</div></div>`}
<div class="closing">${paymentBreakup(meta)}${meta.upi_qr && html`<div class="pay"><b>Scan &amp; Pay</b>${picture(meta.upi_qr, 'qr')}</div>`}
<div class="sign">${picture(meta.org.org_signature, 'signature')}Authorized Signatory</div></div>
${created && html`<div class="created">Invoice Created: ${created}</div>`}`
}

export const invoiceTemplate1: Template = (data, meta) => {
  const words = (billsFees(meta.org) ? feeWordsOf : wordsOf)(data, meta)
  const head = letterhead(meta)
  const rest = html`<div class="pair"><div><div><b>${words.number}:</b> ${data.invoiceNo}</div><div><b>Billed By:</b> ${billedBy(meta)}</div></div>
<div class="amount"><b>Date:</b> ${formatDisplayDate(data.invoiceDate)}</div></div>
<div class="pair">${party(data, meta, words)}${delivery(data, meta)}</div>
${eInvoice(data)}${lines(data, meta)}`
  const buildCopy = (label: string): Markup => html`<section class="copy">${head}<h1>${words.title} (${label})</h1>${rest}</section>`
  return printedPage(`${words.title} ${data.invoiceNo}`, style, html`<div class="sheet">${buildCopy('ORIGINAL')}${buildCopy('DUPLICATE')}</div>`)
}
