// Templates 2, 3 and 4: a single copy in a coloured frame. They are offered no more; companies that chose them keep them.
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { InvoiceData, PrintedLine, PrintMeta, Template } from './document.ts'
import { lineTable, type PrintedColumn } from './line-table.ts'
import { britishDay, compositionDeclarationHtml, picture, printedPage, served } from './pieces.ts'
import { isCompositionSaleDoc, orgAddress, printOrgGstin, showsGst } from './print-meta.ts'
import { addedUp } from './taxes.ts'
import { wordsOf } from './words.ts'

/**
 * A missing amount or NaN prints as ₹0.00. There are no commas between thousands: 1234.5 becomes
 * ₹1234.50.
 */
const rupees = (amount: number) => `₹${(amount || 0).toFixed(2)}`
/**
 * Gives false, and so no row, when all parts are empty. A label counts as a part: where a row must
 * vanish with its value, the caller tests the value first, as in `gstin && ...`, or passes it
 * bare.
 */
const row = (...parts: unknown[]) => parts.some(Boolean) && html`<div>${parts}</div>`

/** Returns the size of letters: `first`, and a smaller one from each of the `steps` on, as there are more lines. */
const size = (lines: number, first: number, ...steps: [more: number, size: number][]) => steps.findLast(([more]) => lines > more)?.[1] ?? first

/**
 * Goes in front of each template's own rules, so that these win where both set the same thing,
 * such as the colour of the text. The table's row of sums is hidden because totals() prints the
 * amounts in a table of its own. That table's last row is bold, whatever it holds.
 */
const shared = html`
body { display: flex; flex-direction: column; font-family: Arial, sans-serif; line-height: 1.2; color: #222 }
.between { display: flex; justify-content: space-between; gap: 24px }
.right { text-align: right }
.party > :first-child { font-weight: 700 }
.lines .sums { display: none }
.lines .end > td { padding: 0 !important; border: 0 !important }
.totals { margin: 10px 0 10px auto }
.totals :is(th, td) { padding: 3px 8px; font-weight: 400 }
.totals tr:last-child > * { font-weight: 700 }
.words { font-style: italic }
.firm b { text-transform: uppercase }
.firm img, .sign img { display: block }
.bank { margin-top: 8px }
.sign { text-align: right }
.sign img { margin-left: auto }
`

/** Returns the company's name, address, GSTIN and phone. */
const firm = ({ org }: PrintMeta) => {
  // An empty GSTIN or phone leaves out its whole row, label included. The address and e-mail have
  // no label, so the test in row() is enough for them.
  const gstin = printOrgGstin(org)
  return html`<div><b>${org.org_name}</b>${row(orgAddress(org))}${row(gstin && `GST: ${gstin}`)}${row(org.org_phone && `Phone: ${org.org_phone}`)}${row(org.org_email)}</div>`
}

/** Returns the company's bank account; nothing when it has none. */
function bank({ bank: account, org }: PrintMeta) {
  // The account number decides: without it nothing is printed, even if the name of a bank is
  // known. An account without a name of its own is shown under the company's.
  const { org_account_name, org_bank_name, org_acc_no, org_bank_ifsc } = account ?? {} // some servers send null
  return (
    org_acc_no &&
    html`<div class="bank"><b>Bank Details:</b>${row(org_account_name || org.org_name)}${row(org_bank_name)}${row(`A/c No: ${org_acc_no}`)}${row(org_bank_ifsc && `IFSC: ${org_bank_ifsc}`)}</div>`
  )
}

/**
 * The caption is left to the caller, as the templates word it differently.
 */
const signed = ({ org }: PrintMeta, says: string) =>
  html`<div class="sign closing">For ${org.org_name}${picture(org.org_signature, 'signature')}<div>${says}</div></div>`

/**
 * Both options are on unless a caller turns them off: template 4 leaves out the state, and the
 * second box of template 3 leaves out the state and the GSTIN. Fields without a value leave no
 * empty row.
 */
const billed = ({ customer }: InvoiceData, { withState = true, withTax = true } = {}) =>
  html`${row(customer.cus_name)}${row(customer.cus_addr)}${row(withTax && customer.gst_num && `GST: ${customer.gst_num}`)}${row(withState && customer.state_name)}`

function totals(data: InvoiceData, meta: PrintMeta, last: string, withDiscount = true) {
  const { discount, subtotal, roundedGrandTotal, cgst, sgst } = data.totals
  // Amounts of tax stored in the bill are enough. With CGST 9 and SGST 9 the sum is 18, so the tax
  // rows stay even if showsGst now says no.
  const isTaxed = showsGst(data, meta) || cgst + sgst > 0 // the company may have given up its GSTIN since
  const { taxes, tax, roundOff } = addedUp(data, meta, true, isTaxed)
  // A condition that fails leaves false in the list, which is skipped when the rows are drawn. The
  // rounding has no condition and is printed even as ₹0.00. The final amount must stay last, since
  // the styles pick it out by its place.
  const rows: (readonly [label: string, amount: number] | false)[] = [
    withDiscount && discount > 0 && ['Discount', discount],
    ['Subtotal', subtotal],
    ...taxes,
    isTaxed && ['Total Tax', tax],
    ['Round Off', roundOff],
    [last, roundedGrandTotal],
  ]
  return html`<table class="totals">${rows.map(row => row && html`<tr><th>${row[0]}</th><td class="amount">${rupees(row[1])}</td></tr>`)}</table>`
}

/**
 * The description names no width, unlike the columns around it. The sum of the amounts is left
 * empty, as the shared styles hide that row anyway. Template 3 passes false for `hasHsn` to drop
 * the HSN column.
 */
const columns = (heads: Record<'number' | 'price', string>, hasHsn = true): PrintedColumn[] => [
  { head: heads.number, width: 6, cell: (_, index) => index + 1 },
  { head: 'Description', cell: line => line.prod_name },
  { head: 'HSN', width: 13, when: hasHsn, cell: line => line.hsn_code },
  { head: 'Qty', width: 10, cell: line => line.qty },
  { head: heads.price, width: 16, cell: (line: PrintedLine) => rupees(line.prod_price) },
  { head: 'Amount', width: 18, align: 'amount', cell: line => rupees(line.amount), sum: '' },
]

/**
 * Returns the title and labels. Other documents are printed in the same frame under their own names, and so are the bills of a composition dealer, as the law
 * demands.
 */
const called = (data: InvoiceData, meta: PrintMeta) =>
  data.docType ? wordsOf(data, meta) : { title: isCompositionSaleDoc(meta.org, data) ? 'BILL OF SUPPLY' : 'INVOICE', number: 'Invoice No', party: '' }
/**
 * The name of the document comes from called(), so the page's title and the words on the sheet
 * agree. The order of the two styles matters: the template's own must follow the shared one to
 * override it.
 */
const page = (data: InvoiceData, meta: PrintMeta, style: Markup, body: Markup) =>
  printedPage(`${called(data, meta).title} ${data.invoiceNo}`, html`${shared}${style}`, body)

export const invoiceTemplate2: Template = (data, meta) => {
  // Stops before anything is drawn, because the date is handed to britishDay further down.
  if (!data.invoiceDate) throw new Refusal('An invoice needs a date')
  const lines = data.items.length
  // A step counts only above its number: 8 lines still get 14px, 9 get 12px and 16 get 10px. The
  // last step that fits wins, so steps must be given in rising order.
  const base = size(lines, 14, [8, 12], [15, 10])
  const { title, number, party } = called(data, meta)
  // The other sizes follow from `base`: with 9 lines it is 12, the header gets 11px, the grand
  // total 14px, and the cells a padding of 4px. The page has 267mm between its margins, so a
  // minimum of 266mm stays on one sheet, and the automatic margin of `.bottom` pushes the
  // signature to the foot of a short bill.
  const style = html`
@page { size: A4; margin: 15mm }
body { min-height: 266mm; font-size: ${base}px }
header, .thanks { background: #1f6f8b; color: #fff; padding: 12px 16px; font-size: ${base - 1}px }
header img { height: 60px }
.heading { margin: 14px 0 }
h1 { margin: 14px 0 0; font-size: ${base + 3}px; text-align: center }
.lines > * > tr > * { padding: ${size(lines, 6, [8, 4], [15, 2])}px 6px; border-bottom: 1px solid #ddd }
.lines > thead th { background: #eee }
.totals { width: 45% }
.totals tr:last-child { background: #dcecf2; font-size: ${base + 2}px }
.foot, .sign { font-size: ${base - 1}px }
.bottom { margin-top: auto; padding-top: 12px; break-inside: avoid }
.sign img { height: 60px }
.thanks { margin-top: 10px; text-align: center }
`
  // Passed to lineTable as its end, so the totals and bank details come straight after the lines,
  // while the signature stands outside the table.
  const end = html`${totals(data, meta, 'Grand Total')}<div class="foot"><div class="words">${data.totals.amountInWords}</div>${bank(meta)}${compositionDeclarationHtml(meta, data)}</div>`
  // Only the sale of a composition dealer gets its title as a heading; otherwise the title goes
  // just into that of the page. An ordinary bill has an empty `party`, which is why 'Bill To'
  // steps in.
  const body = html`<header class="between firm"><div>${picture(meta.org.org_logo, 'logo')}</div><div class="right">${firm(meta)}</div></header>
${isCompositionSaleDoc(meta.org, data) && html`<h1>${title}</h1>`}<div class="between heading"><div>${row(html`<b>${number}:</b> `, data.invoiceNo)}${served(data, meta)}${row(html`<b>Date:</b> `, britishDay(data.invoiceDate))}</div>
<div class="party right"><div>${party || 'Bill To'}:</div>${billed(data)}</div></div>
${lineTable(columns({ number: '#', price: 'Rate' }), { lines: data.items, label: '', end })}
<div class="bottom">${signed(meta, 'Authorized Signatory')}<div class="thanks">Thank you for your business!</div></div>`
  return page(data, meta, style, body)
}

export const invoiceTemplate3: Template = (data, meta) => {
  const { title, number, party } = called(data, meta)
  // The letters keep their size here, and only the padding of the cells shrinks: 7px up to 8
  // lines, 4px up to 12, then 2px. The block with the title may not shrink, and its widely spaced
  // word is not broken in the middle.
  const style = html`
@page { size: A4; margin: 18mm }
body { font-size: 13px; color: #333 }
header { background: #243b5a; color: #fff; padding: 14px 16px }
header img { height: 55px; margin-bottom: 6px }
header h1 { margin: 0 0 6px; font-size: 30px; letter-spacing: 4px; overflow-wrap: normal }
header > :last-child { flex: 0 0 auto; max-width: 55% }
.boxes { margin: 14px 0 }
.boxes > * { flex: 1; padding: 8px 10px; border: 1px solid #ccd }
.lines > * > tr > * { padding: ${size(data.items.length, 7, [8, 4], [12, 2])}px 6px; border-bottom: 1px solid #ddd }
.lines > thead th { background: #243b5a; color: #fff }
.totals { width: 40% }
.totals tr:last-child { background: #dfe8f5; font-size: 18px }
.bank, .sign, .thanks { font-size: 12px }
.sign { margin-top: 14px }
.sign img { height: 60px }
.thanks { margin-top: 14px; padding: 8px; background: #eee; text-align: center }
`
  // The discount row is turned off for this layout. Signature and thanks belong to the end of the
  // table, so they follow the totals instead of standing at the foot of the sheet as in template
  // 2.
  const end = html`${totals(data, meta, 'Amount Due', false)}${compositionDeclarationHtml(meta, data)}
<div class="between"><div>${bank(meta)}</div>${signed(meta, 'Authorized Signature')}</div><div class="thanks">Thank you for choosing our services</div>`
  // The date is printed as it is stored, without britishDay. The HSN column is switched off by the
  // false given to columns().
  const body = html`<header class="between firm"><div>${picture(meta.org.org_logo, 'logo')}${firm(meta)}</div>
<div class="right"><h1>${title}</h1>${row(`${number}: ${data.invoiceNo}`)}${served(data, meta)}${row(`Date: ${data.invoiceDate}`)}</div></header>
<div class="between boxes"><div class="party"><div>${party || 'Billed To'}:</div>${billed(data)}</div>
<div class="party"><div>Ship To:</div>${billed(data, { withState: false, withTax: false })}</div></div>
${lineTable(columns({ number: 'No.', price: 'Unit Price' }, false), { lines: data.items, label: '', end })}`
  return page(data, meta, style, body)
}

export const invoiceTemplate4: Template = (data, meta) => {
  const lines = data.items.length
  // Long bills are shrunk in three ways: these letters, the padding of the cells and, from 21
  // lines on, the zoom of the whole body. With 21 lines the letters are 10px, the padding is 4px
  // and the zoom 0.92.
  const base = size(lines, 13, [8, 12], [14, 11], [20, 10])
  const { title, number, party } = called(data, meta)
  // The ground reaches to the edge of the paper, also on a second sheet.
  const style = html`
@page { size: A4; margin: 5mm; background: #e9e5e3 }
html { background: #e9e5e3 }
body { min-height: 285mm; padding: 12mm 12mm 2mm; font-size: ${base}px; zoom: ${size(lines, 1, [20, 0.92], [28, 0.85])} }
header img { height: 60px }
header h1 { margin: 0; font-size: 46px; font-weight: 400; letter-spacing: 8px; color: #777 }
.heading { margin: 16px 0 }
.lines > * > tr > * { padding: ${size(lines, 10, [8, 8], [14, 6], [20, 4])}px 6px; border-bottom: 1px solid #d8d2cf }
.lines > thead th { background: #d8d2cf }
.totals { width: 40% }
.totals tr:last-child { background: #d8d2cf; font-size: ${base + 2}px }
.words { margin-top: 10px; text-align: center }
.sign { margin-top: 12px }
.sign img { height: 55px }
`
  // The whole foot, signature included, goes into the table's end. Here the amount in words comes
  // after the bank account, not before it.
  const end = html`${totals(data, meta, 'Grand Total')}${bank(meta)}${compositionDeclarationHtml(meta, data)}<div class="words">${data.totals.amountInWords}</div>${signed(meta, 'Authorized Signatory')}`
  // This layout has no block from firm(), so the company's GSTIN needs a row of its own, which is
  // printed only for the sale of a composition dealer.
  const body = html`<header class="between"><h1>${title}</h1>${picture(meta.org.org_logo, 'logo')}</header>
<div class="between heading"><div class="party"><div>${party || 'Bill To'}:</div>${billed(data, { withState: false })}</div>
<div class="right">${row(`Date: ${data.invoiceDate}`)}${row(`${number}: ${data.invoiceNo}`)}${served(data, meta)}${isCompositionSaleDoc(meta.org, data) && row(`GSTIN: ${printOrgGstin(meta.org)}`)}</div></div>
${lineTable(columns({ number: '#', price: 'Rate' }), { lines: data.items, label: '', end })}`
  return page(data, meta, style, body)
}
