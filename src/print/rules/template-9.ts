// Template 9: the counter bill under a red banner, which says what the customer still owes.
import { amountToWords } from '../../toolkit/rules/amount-words.ts'
import { createdClock, formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { asMarkup, html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { lineRate, withoutGst } from '../../trade/rules/trade-math.ts'
import type { InvoiceData, PrintedLine, PrintMeta, Template } from './document.ts'
import { lineTable, type PrintedColumn } from './line-table.ts'
import { banner, bannerStyle, blank, compositionDeclarationHtml, picture, printedPage } from './pieces.ts'
import { billedBy, billGstInclusive, billQtyText, resolveWalkinAwareCustomerFields, showsGst, sumOf, totalQty } from './print-meta.ts'
import { compactTerms } from './rich-text.ts'
import { settlementOf } from './settlement.ts'
import { wordsOf } from './words.ts'

/**
 * The font is forced on every element, so the banner's own styles can't bring in another. A
 * composition declaration may stand between the two pairs of halves, which is why the line above
 * the second pair has a selector for each case. The summary's last row drops its border because
 * the box draws one there.
 */
const style = html`
@page { size: A4; margin: 6mm }
* { font-family: "Times New Roman", Times, serif !important }
body { font-size: 11.5px; color: #000 }
.nivra-line { color: #000 !important }
${bannerStyle}
.party { width: 100%; border-inline: 1px solid #000 }
.party td { padding: 3px 6px; vertical-align: top }
.party tr + tr td { border-top: 1px solid #000 }
.party td:first-child { width: 60% }
.lines { font-size: 11px }
.lines > * > tr > * { padding: 3px 4px; border: 1px solid #000; vertical-align: top }
.lines > thead > tr > th { background: #f2f2f2; text-align: center }
.lines .sums td { font-weight: 700 }
.lines .sums td:first-child { text-align: right }
.foot-box { margin: 0 -.5px; border: 1px solid #000; border-top: 0 } /* its frame goes on in a line with that of the table */
.halves { display: flex }
.halves + .halves, .composition-declaration + .halves { border-top: 1px solid #000 }
.halves > :first-child { width: 60%; padding: 4px 6px; border-right: 1px solid #000 }
.halves > :last-child { width: 40% }
.summary { width: 100% }
.summary :is(th, td) { padding: 2px 6px; border-bottom: 1px solid #000 }
.summary th { font-weight: 600 }
.summary tr:last-child > * { border-bottom: 0 }
.composition-declaration { margin: 0; padding-left: 6px; border-bottom: 0 }
.foot { line-height: 1.25 }
.sign { display: flex; flex-direction: column; justify-content: space-between; align-items: center; min-height: 62px; padding: 4px 6px; text-align: center }
.sign img { height: 30px }
`

/**
 * Price type 0, and a type not listed here, falls back to 'Retail Price'.
 */
const priceHeads: Record<number, string> = { 1: 'Distributor Price', 2: 'Wholesale Price' }

/** An estimate shows no GST, and its retailers see the MRP less the discount. */
function columnsOf(data: InvoiceData, meta: PrintMeta, { isTaxed, billTotal }: { isTaxed: boolean; billTotal: number }): PrintedColumn[] {
  const { items, customer } = data
  const isEstimate = meta.est_stat === 1
  // The bill's own price type comes before the customer's. Because `??` passes over only null and
  // undefined, a 0 on the bill stands: with 0 there and 2 at the customer, this is a retail bill.
  // If none is set, it is 0 as well.
  const priceType = (data.cus_pr_type ?? customer?.cus_pr_type ?? customer?.pr_type) || 0
  const isRetailer = priceType === 0
  // Used for the cells and their sum alike, so both are blank together on an estimate for a buyer
  // who isn't a retailer. An amount of 0 or less is blank too.
  const discount = (amount: number) => ((!isEstimate || isRetailer) && amount > 0 ? money(amount) : '')
  // At 18 % a price of 118 that includes GST gives 100; a price without GST is taken as it is.
  const price = (line: PrintedLine) => (billGstInclusive(data, meta) ? withoutGst(line.prod_price, lineRate(line)) : line.prod_price)
  // A product without an MRP shows its price before tax instead.
  const mrp = (line: PrintedLine) => money(line.mrp > 0 ? line.mrp : price(line))
  // Missing parts count as 0, so one gap doesn't turn the sum into NaN: 100 + 9 + 9 is 118.
  const withTax = ({ amount, cgstAmount, sgstAmount }: PrintedLine) => (amount || 0) + (cgstAmount || 0) + (sgstAmount || 0)
  // The type is borrowed from sumOf, so a field it can't add up is refused when compiling.
  const sum = (field: Parameters<typeof sumOf>[1]) => money(sumOf(items, field))
  return [
    { head: 'S.No', width: 4, align: 'middle', cell: (_, index) => index + 1 },
    {
      head: 'Particulars',
      width: isTaxed ? 14 : undefined,
      cell: line => `${line.prod_name}${line.barcode ? ` (${line.barcode})` : ''}`,
      hasSerials: true,
    },
    { head: 'HSN', width: 7, align: 'middle', when: isTaxed, cell: line => line.hsn_code },
    { head: 'Qty', width: 6, align: 'middle', cell: billQtyText, sum: totalQty(items) },
    { head: 'MRP', width: 9, align: 'amount', when: !isEstimate, cell: mrp },
    {
      head: priceHeads[priceType] ?? 'Retail Price',
      width: 8,
      align: 'amount',
      // Works back from the amount of the line, not from its stored price: 180 for 2 pieces shows
      // 90. A quantity of 0 shows the amount itself, which avoids a division by zero. Retailers
      // see the MRP on an estimate, with the discount in the next column.
      cell: line => (isEstimate && isRetailer ? mrp(line) : money(line.qty > 0 ? line.amount / line.qty : line.amount)),
    },
    { head: 'DiscAmt', width: isTaxed ? 7 : 10, align: 'amount', cell: line => discount(line.productDiscount), sum: discount(sumOf(items, 'productDiscount')) },
    { head: 'Taxable', width: 9, align: 'amount', when: isTaxed, cell: line => money(line.amount), sum: sum('amount') },
    { head: 'GST%', width: 6, align: 'middle', when: isTaxed, cell: line => line.tax_label || (lineRate(line) > 0 && `${lineRate(line)}%`) },
    { head: 'CGST Amt', width: 9, align: 'amount', when: isTaxed, cell: line => money(line.cgstAmount), sum: sum('cgstAmount') },
    { head: 'SGST Amt', width: 9, align: 'amount', when: isTaxed, cell: line => money(line.sgstAmount), sum: sum('sgstAmount') },
    {
      head: 'Incl. Amt',
      width: 10,
      align: 'amount',
      when: isTaxed,
      // This column and the plain amount after it have opposite conditions, so a bill has exactly
      // one of them. The sum adds the unformatted figures and formats them once.
      cell: line => money(withTax(line)),
      sum: money(items.reduce((all, line) => all + withTax(line), 0)),
    },
    { head: 'Amount', width: 12, align: 'amount', when: !isTaxed, cell: line => money(line.amount), sum: money(billTotal) },
  ]
}

function party(data: InvoiceData, meta: PrintMeta) {
  const { name, phone, addr } = resolveWalkinAwareCustomerFields(data)
  // Stays empty if GST isn't shown or the customer has no number.
  const gstin = showsGst(data, meta) && data.customer?.gst_num
  const words = wordsOf(data, meta)
  // The last row is kept with blanks when there is no GSTIN, so the box always has four rows. The
  // time is that of creation if known, otherwise that of printing.
  const rows = [
    [`Name : ${name}`, `${words.number}: ${data.invoiceNo ?? ''}`],
    [`Phone : ${phone}`, `${words.date}: ${formatDisplayDate(data.invoiceDate)}`],
    [`Address : ${addr}`, `Bill Time: ${createdClock(meta.created_time || meta.printed_at || '')}`],
    [gstin ? `GSTIN: ${gstin}` : blank, blank],
  ]
  return html`<table class="party">${rows.map(([left, right]) => html`<tr><td>${left}</td><td>${right}</td></tr>`)}</table>`
}

function summary(data: InvoiceData, meta: PrintMeta, isTaxed: boolean) {
  // The balances come from settlementOf, which the template also asks for the bill's total, so
  // table, words and summary rest on the same figure.
  const { billTotal, oldBalance, salesReturn, received, setoff, allowed, netBalance } = settlementOf(data, meta)
  const gst = sumOf(data.items, 'cgstAmount') + sumOf(data.items, 'sgstAmount')
  // Empties the amount but keeps the row, so the customer always finds the same lines. An amount
  // below 0 is still printed.
  const ifAny = (amount: number) => (amount === 0 ? '' : money(amount))
  // The taxable amount is what is left of the total: 1180 with GST of 180 gives 1000, so the first
  // two rows always add up to the third. The third entry removes a row entirely, as for a set-off
  // of 0.
  const rows: [label: string, amount: string, when?: boolean][] = [
    ['Taxable Amt', money(billTotal - gst), isTaxed],
    [data.customer?.tax_type === 0 ? 'GST' : 'IGST', money(gst), isTaxed],
    ['Bill Total', money(billTotal)],
    ['Old Balance', ifAny(oldBalance)],
    ['Sales Return', ifAny(salesReturn)],
    ['Rcv Amt', ifAny(received)],
    ['Set-off (Purchase)', money(setoff), setoff > 0],
    ['Discount Allowed', money(allowed), allowed > 0],
    ['Net Balance', money(netBalance)],
  ]
  // A row without a condition is shown, because the default fills in only for undefined.
  return html`<table class="summary">${rows.map(
    ([label, amount, when = true]) => when && html`<tr><th>${label}</th><td class="amount">${amount}</td></tr>`,
  )}</table>`
}

/**
 * The terms keep their formatting, as asMarkup passes them on as markup. Without terms the label
 * still stands there. The note appears only if the totals carry one.
 */
function footer({ terms_rtf, totals }: InvoiceData, meta: PrintMeta) {
  const { org_name, org_signature } = meta.org
  return html`<div class="halves foot"><div>SalesMan: ${billedBy(meta)}<div class="rich">Terms &amp; Condition: ${asMarkup(compactTerms(terms_rtf || ''))}</div>
${totals?.spec_note && html`<div class="note"><b>Note:</b> ${totals.spec_note}</div>`}</div>
<div class="sign"><span>For ${org_name}</span>${picture(org_signature, 'signature')}<span>Authorised Signature</span></div></div>`
}

export const buildInvoiceHtml9: Template = (given, meta) => {
  // A bill without items gets an empty list in a copy, so the sums below can run over it; the
  // object that was passed in isn't changed.
  const data = { ...given, items: given.items ?? [] }
  const { title } = wordsOf(data, meta)
  // Settled once and handed to both the columns and the summary, so they can't differ. An estimate
  // is never taxed here, whatever showsGst says.
  const isTaxed = showsGst(data, meta) && meta.est_stat !== 1
  // Needed before the columns are made, because an untaxed table puts this total under its
  // amounts.
  const { billTotal } = settlementOf(data, meta)
  const columns = columnsOf(data, meta, { isTaxed, billTotal })
  // Becomes the end of the table, so the box with words, summary and signature closes directly
  // onto the lines.
  const end = html`<div class="foot-box"><div class="halves"><div>In word rupees.<br><b>${amountToWords(billTotal)}</b></div>${summary(data, meta, isTaxed)}</div>
${compositionDeclarationHtml(meta, data)}${footer(data, meta)}</div>`
  return printedPage(
    `${title} ${data.invoiceNo}`,
    style,
    html`${banner(meta, title)}${party(data, meta)}${lineTable(columns, { lines: data.items, label: 'Total', end })}`,
  )
}
