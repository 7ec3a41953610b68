// Draws what the layouts share: the page itself, and the parts that more than one of them prints.
import { formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { asMarkup, html, type Markup } from '../../toolkit/rules/html.ts'
import { rupees } from '../../toolkit/rules/inr.ts'
import type { InvoiceData, PrintMeta } from './document.ts'
import type { LineTable } from './line-table.ts'
import {
  billsFees,
  dineText,
  isCompositionSaleDoc,
  isOrgPrintHidden,
  orgAddress,
  printOrgGstin,
  resolveWalkinAwareCustomerFields,
  showsGst,
} from './print-meta.ts'
import { returnTypes } from './return-note.ts'
import { trimmedTerms } from './rich-text.ts'
import { dineLook } from './stamp.ts'
import { addedUp } from './taxes.ts'
import type { Words } from './words.ts'

const style = html`
@page { @bottom-right { content: var(--sheet); font: 8px Arial, sans-serif } }
@page :first { @bottom-right { content: var(--first-sheet) } }
* { box-sizing: border-box }
body { margin: 0 1px; overflow-wrap: anywhere; -webkit-print-color-adjust: exact }
table { border-collapse: collapse }
th { text-align: left }
tr:not(.end, .long), tbody + .last { break-inside: avoid }
.closing, .closing ~ * { break-before: avoid; break-inside: avoid }
.begun > td { padding-bottom: 0 !important; border-bottom: 0 !important }
.rest > td { padding-top: 0 !important; border-top: 0 !important }
.lines { width: 100% }
.amount { text-align: right; white-space: nowrap }
.middle { text-align: center }
.lines :is(th, .middle) { overflow-wrap: normal }
.lines .blank-filler-row td { border-top: none; border-bottom: none }
.lines > * > .end > td { padding: 0; border: 0 }
.serial { font-size: 10px; font-weight: 400; line-height: 1.3; color: #555 }
.serial :is(ul, ol) { margin: 1px 0 0 14px; padding: 0 }
.serial li { margin: 0; padding: 0 }
.rich { contain: inline-size paint }
.rich img { max-width: 100% }
.rich :is(p, div, ul, ol) { margin: 0 }
.rich :is(ul, ol) { padding-left: 18px }
.note { white-space: pre-line }
.served { ${dineLook} }
.composition-declaration { margin: 4px 0; padding: 4px 6px; border-top: 2px solid #000; border-bottom: 1px solid #000; font-size: 12px; font-weight: 700; line-height: 1.4; text-align: left; color: #000 }
`

/** Returns the rule that numbers the sheets: "INVOICE 12 | Page 2 of 3". A single sheet gets no number, for the count 1 is written as no text. */
function sheets(title: string) {
  const text = (words: string) => asMarkup(JSON.stringify(`${title} | ${words}`).replaceAll('<', '\\3c '))
  return html`
:root { --sheet: ${text('Page ')} counter(page) " of " counter(pages); --first-sheet: counter(pages, first) counter(pages, several) }
@counter-style first { system: fixed; symbols: ""; fallback: first-of }
@counter-style first-of { system: cyclic; symbols: ${text('Page 1 of ')} }
@counter-style several { system: fixed; symbols: ""; fallback: decimal }
`
}

/** Returns a whole page. `own` is the layout's style with its page rule, which decides paper and direction. */
export const printedPage = (title: string, own: Markup, body: Markup) =>
  html`<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${title}</title><style>${style}${sheets(title)}${own}</style></head><body>${body}</body></html>`

export const COMPOSITION_DECLARATION_TEXT = 'Composition taxable person, not eligible to collect tax on supplies'

/** Returns the declaration that the law asks of a business under the composition scheme; false for all others. */
export const compositionDeclarationHtml = ({ org }: PrintMeta, data: InvoiceData) =>
  isCompositionSaleDoc(org, data) && html`<div class="composition-declaration">Declaration:- "${COMPOSITION_DECLARATION_TEXT}"</div>`

/** True for a picture that a server sends as bare base64, without saying what it is. */
export const isBare = (source: string) => /^[\w+/]{40,}=*$/.test(source)
/** Returns an image with the class `kind`; nothing when there is no `source`. */
export const picture = (source: string | undefined, kind: string) =>
  source && html`<img class="${kind}" src="${isBare(source) ? `data:image;base64,${source}` : source}" alt="">`

/** Fills an empty cell, so that it keeps its height. */
export const blank = asMarkup('&nbsp;')

/** Returns a day as “05 Sept 2026”: of all months, only September has four letters. */
export const britishDay = (day: string) => formatDisplayDate(day).replace(' Sep ', ' Sept ')

export const bannerStyle = html`
.banner { border: 1px solid #000; border-bottom-width: 2px; background: #c0202f; color: #fff; text-align: center }
.banner .top { display: flex; justify-content: space-between; align-items: baseline; padding: 4px 6px; font-size: 11px }
.banner .top > * { flex: 1; text-align: left }
.banner .top > :last-child { text-align: right }
h1 { margin: 0; font-size: 14.5px; text-align: center !important; text-decoration: underline; letter-spacing: .5px }
.name { padding-bottom: 5px; font-size: 13.5px; font-weight: 700; letter-spacing: 1px }
.logo { display: block; max-width: 95%; max-height: 60px; margin: 0 auto 2px }
`

/** Returns the head of a page, white on red, with the company and the document's title. */
export function banner({ org }: PrintMeta, title: string): Markup {
  const isHidden = isOrgPrintHidden(org)
  return html`<header class="banner"><div class="top"><span>${!isHidden && `GSTIN: ${printOrgGstin(org)}`}</span><h1>${title}</h1>
<span>${!isHidden && `Ph.No. ${org.org_phone ?? ''}`}</span></div>
<div class="name">${picture(org.org_logo, 'logo') || org.org_name || blank}${org.org_city && html`<div>${org.org_city.toUpperCase()}</div>`}</div></header>`
}

/** Returns the company's logo, name and address. Undefined when the company's paper has them printed already. */
export function letterhead({ org }: PrintMeta): Markup | undefined {
  if (isOrgPrintHidden(org)) return
  const gstin = printOrgGstin(org)
  const contact = [org.org_phone && `Tel: ${org.org_phone}`, org.org_email && `Email: ${org.org_email}`]
  const numbers = [gstin && `GST: ${gstin}`, org.org_pan && `PAN: ${org.org_pan}`]
  const lines = [orgAddress(org), ...[contact, numbers].map(parts => parts.filter(Boolean).join(' | '))]
  return html`<header>${picture(org.org_logo, 'logo')}<div><b>${org.org_name}</b>${lines.filter(Boolean).map(line => html`<div>${line}</div>`)}</div></header>`
}

/**
 * Returns the customer's or supplier's name, address and state; on a school's bill also the student's class. `isForm`: labels without a value are printed, too.
 */
export function party(data: InvoiceData, meta: PrintMeta, words: Words, isForm = false): Markup {
  const { name, phone, addr } = resolveWalkinAwareCustomerFields(data)
  const { roll_no, father_name, class_name, gst_num, state_name, state_code } = data.customer
  return html`<div><div><b>${words.party}:</b> <span class="party">${name}</span></div>
${billsFees(meta.org) && [roll_no && html`<div>Roll No: ${roll_no}</div>`, father_name && html`<div>Father: ${father_name}</div>`, class_name && html`<div>Class: ${class_name}</div>`]}
${(isForm || phone) && html`<div>Phone: ${phone}</div>`}<div>${addr}</div><div>${showsGst(data, meta) && (isForm || gst_num) && html`GST: ${gst_num} &nbsp; `}${(isForm || state_name) && html`State: ${state_name}`}${!returnTypes.has(data.docType) && (isForm || state_code) && html` (${state_code})`}</div></div>`
}

/** Returns where the goods go, and the vehicle and driver that bring them. */
export const delivery = ({ docType, shippingAddress, shippingPin, vehicle_no, driver_name, salesType }: InvoiceData, { org }: PrintMeta) => html`<div>
${shippingAddress && html`<div class="block"><b>Ship To:</b><div>${shippingAddress}</div><div>PIN: ${shippingPin}</div></div>`}
${!returnTypes.has(docType) && !(billsFees(org) && Number(salesType) === 0) && html`<div><b>Vehicle:</b> ${vehicle_no}</div><div><b>Driver:</b> ${driver_name}</div>`}</div>`

/** Writes the day of a portal's time, which some servers keep in the portal's own form: "05/01/2027 10:30:00 AM" → "05 Jan 2027". */
const portalDay = (time: string) => formatDisplayDate(time.replace(/^(\d\d)\/(\d\d)\/(\d{4}).*/, '$3-$2-$1'))

/** Returns the numbers of the e-invoice and the e-way bill; undefined without an IRN. Without an acknowledgement its line is empty. */
export function eInvoice({ irn, ackNo, ackDate, ewbNo, ewbDate }: InvoiceData): Markup | undefined {
  if (!irn?.trim()) return
  const numbered = (label: string, number = '', date = '') =>
    (number || date) && html`<div>${number && html`<b>${label}:</b> ${number}`}${date && html`${number && ' | '}<b>Date:</b> ${portalDay(date)}`}</div>`
  return html`<div class="e-invoice"><div><b>IRN:</b> ${irn}</div>${numbered('Ack No', ackNo, ackDate) || html`<br>`}${numbered('EWB No', ewbNo, ewbDate)}</div>`
}

/** Returns the company's bank account, for customers to pay into; nothing when the account has no number. */
export function bankDetails({ bank }: PrintMeta) {
  const { org_account_name, org_bank_name, org_bank_branch_name, org_acc_no, org_bank_ifsc } = bank ?? {}
  const where = [org_bank_name, org_bank_branch_name].filter(Boolean).join(', ')
  const parts = [where, org_acc_no && `A/c No: ${org_acc_no}`, org_bank_ifsc && `IFSC: ${org_bank_ifsc}`, org_account_name]
  return org_acc_no && html`<div class="block"><b>Bank Details:</b><div>${parts.filter(Boolean).join(' | ')}</div></div>`
}

/** Returns a line with the restaurant's table and waiter, for the place below the bill's number; nothing for a bill without them. */
export function served(data: InvoiceData, meta: PrintMeta) {
  const line = dineText(data, meta)
  return line && html`<div class="served" data-nivra-dine>${line}</div>`
}

/**
 * Returns a table of how the document was paid: in cash, by bank, on credit and so on. Undefined for challans and proformas, which nobody pays, and for a return
 * that hasn't been refunded.
 */
export function paymentBreakup({ docType }: InvoiceData, { payment }: PrintMeta): Markup | undefined {
  if (docType === 'DC' || docType === 'PROFORMA' || (!payment && returnTypes.has(docType))) return
  const rows: [label: string, amount?: number, isRare?: boolean][] = [
    ['Cash', payment?.in_cash],
    ['Bank', payment?.in_bank],
    ['Credit', payment?.in_credit],
    ['Set-off (Purchase)', payment?.setoff_amount, true],
    ['Discount Allowed', payment?.discount_amount, true],
  ]
  const shown = rows.filter(([, amount = 0, isRare]) => !isRare || amount > 0)
  return html`<table class="split"><thead><tr><th colspan="2">Payment Breakup</th></tr></thead>
<tbody>${shown.map(([label, amount]) => html`<tr><th>${label}</th><td class="amount">${rupees(amount)}</td></tr>`)}</tbody></table>`
}

/** Returns the rows below a bill's subtotal, each with its label and amount: taxes, discount, total, round-off and grand total. */
export function totalRows(data: InvoiceData, meta: PrintMeta): LineTable['amounts'] {
  const { discount, discountReason, roundedGrandTotal } = data.totals
  const { taxes, total, roundOff } = addedUp(data, meta)
  return [
    ...taxes.map(([label, amount]) => ({ label, amount: rupees(amount) })),
    discount > 0 && { label: ['Discount', discountReason].filter(Boolean).join(' - '), amount: rupees(discount) },
    { label: 'Total', amount: rupees(total) },
    { label: 'Round Off', amount: rupees(roundOff) },
    { label: 'Grand Total', amount: rupees(roundedGrandTotal), isLast: true },
  ]
}

/** Returns the company's terms, and the note of this bill. */
export const remarks = ({ terms_rtf, totals }: InvoiceData) => {
  const terms = trimmedTerms(terms_rtf || '')
  return html`${terms && html`<div class="block"><b>Terms &amp; Conditions:</b><div class="rich">${asMarkup(terms)}</div></div>`}
${totals.spec_note && html`<div class="block"><b>Note:</b><div class="note">${totals.spec_note}</div></div>`}`
}

/** Returns the end of the page: how the bill was paid, the code to pay it, and the signature. */
export const closing = (data: InvoiceData, meta: PrintMeta) => html`<div class="closing">${paymentBreakup(data, meta)}
${meta.upi_qr && html`<div class="pay"><b>Scan &amp; Pay</b>${picture(meta.upi_qr, 'qr')}</div>`}
<div class="sign">${picture(meta.org.org_signature, 'signature')}Authorized Signatory</div></div>`
