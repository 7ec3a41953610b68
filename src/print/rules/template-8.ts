// Templates 8 and 10: every figure of a GST invoice in a cell of its own. Template 10 is for services: it shows the tax of each line and the bank account to
// pay into.
import { amountToWords } from '../../toolkit/rules/amount-words.ts'
import { formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, plainNumber, rupees } from '../../toolkit/rules/inr.ts'
import { lineRate, withoutGst } from '../../trade/rules/trade-math.ts'
import type { InvoiceData, PrintedLine, PrintMeta, Template } from './document.ts'
import { lineTable, type PrintedColumn } from './line-table.ts'
import { bankDetails, closing, compositionDeclarationHtml, delivery, eInvoice, letterhead, party, printedPage, remarks, served, totalRows } from './pieces.ts'
import { billedBy, billGstInclusive, billQtyText, billUomText, shownFields, showsGst, totalQty } from './print-meta.ts'
import { wordsOf } from './words.ts'

/**
 * A4 leaves 281mm between the margins, and the minimum of 280mm keeps a short bill on one sheet.
 * It applies only when there are filler rows, which then take the spare height, since the other
 * rows ask for just 1px. Under `.taxed` the cells get smaller letters and less padding to make
 * room for six more columns; the rows of totals are set back to 11px afterwards.
 */
const style = html`
@page { size: A4; margin: 8mm }
body { font: 11px/1.35 "Segoe UI", "Helvetica Neue", Arial, sans-serif; font-variant-numeric: tabular-nums; color: #111 }
body:has(.blank-filler-row), body:has(.blank-filler-row) .frame { display: flex; flex-direction: column }
body:has(.blank-filler-row) { min-height: 280mm }
.frame { flex: 1; border: 1.5px solid #333 }
.top { display: flex; border-bottom: 1px solid #333 }
.top > * { padding: 8px }
.top > .facts { flex: 0 0 34%; margin-left: auto; border-left: 1px solid #333 }
header { flex: 1; display: flex; align-items: center; gap: 12px }
header .logo { max-width: 110px; max-height: 64px; object-fit: contain }
header b { display: block; font-size: 18px; line-height: 1.2 }
h1 { margin: 0 0 4px; font-size: 14px; letter-spacing: .6px }
.parties { display: grid; grid-template-columns: 1fr 1fr; border-bottom: 1px solid #333 }
.parties > * { padding: 6px 8px }
.parties > * + * { border-left: 1px solid #333 }
.party, .name { font-size: 12px; font-weight: 600 }
.e-invoice { padding: 4px 8px; border-bottom: 1px solid #333 }
.lines { flex: 1 }
.lines tr:not(.blank-filler-row) { height: 1px }
.lines .last:has(.blank-filler-row) { height: 100% }
.lines > * > tr > * { padding: 2px 5px; border: solid #999; border-width: 0 1px 1px 0; vertical-align: baseline }
.lines > * > tr > :last-child { border-right: 0 }
.lines > tbody > tr:is(:not([class]), .long) > td { line-height: 16px }
.lines > thead th { border-color: #333; background: #ececec; font-size: 10px }
.lines .blank-filler-row td { padding: 0; line-height: 9px }
.lines .sums td { border-top: 1px solid #333; font-weight: 600 }
.lines :is(.sums, .sum, .grand) td:first-child { text-align: right }
.lines .grand td { background: #ececec; font-size: 13px; font-weight: 700 }
.ending { padding: 6px 8px }
.taxed .lines > * > tr > * { padding-inline: 3px; font-size: 9.5px }
.taxed .lines > * > tr > .amount { letter-spacing: -.1px }
.taxed .lines > .last > :is(.sums, .sum, .grand) > td { font-size: 11px }
.block { margin-bottom: 5px }
.closing { display: flex; align-items: flex-end; justify-content: space-between; gap: 14px; margin-top: 6px }
.split { width: 32%; font-size: 10px }
.split :is(th, td) { padding: 1px 5px; border: 1px solid #999 }
.split thead th { background: #ececec; text-align: center }
.pay { display: flex; align-items: center }
.pay img { width: 24mm; height: 24mm }
.sign { margin-left: auto; text-align: right }
.sign img { display: block; max-width: 45mm; max-height: 16mm; margin: 0 0 2px auto }
.place { margin-top: 6px; text-align: center; font-weight: 600 }
`

/** Returns the price of a unit, with tax and without: on paper after the line's discount. A shared copy has always shown the price before it. */
function ratesOf(line: PrintedLine, data: InvoiceData, meta: PrintMeta) {
  // Take a price of 200, a discount of 10 % and GST of 18 %. On paper the price becomes 180. If
  // prices include GST, 180 is the rate with tax; if not, it is 180 × 1.18 = 212.40. The rate
  // without tax is worked out from that in both cases, so the two columns can't disagree. A shared
  // copy starts from 200 instead.
  const rate = lineRate(line)
  const price = meta.is_shared ? line.prod_price : line.prod_price * (1 - (line.discPercentage || 0) / 100)
  const withTax = billGstInclusive(data, meta) ? price : price * (1 + rate / 100)
  return { withTax, withoutTax: withoutGst(withTax, rate) }
}

/** Returns columns for the rate and amount of each tax; a tax that doesn't apply is 0. */
function taxColumns({ customer }: InvoiceData): PrintedColumn[] {
  // Only a tax type of exactly 0 is within the state. Another value, or no customer at all, moves
  // the tax to IGST.
  const isWithinState = customer?.tax_type === 0
  // This and `elsewhere` are opposites: for a given bill one passes its value on and the other
  // gives 0, so no tax is shown twice.
  const here = (value: number) => (isWithinState ? value : 0)
  const elsewhere = (value: number) => (isWithinState ? 0 : value)
  // Lines hold their tax as CGST and SGST even for a sale to another state, so IGST is the two
  // together. With 90 and 90, a sale within the state shows 90, 90 and 0, and one outside it 0, 0
  // and 180.
  const cells: [head: string, width: number, cell: (line: PrintedLine) => string][] = [
    ['CGST %', 4, line => plainNumber(here(line.cgst))],
    ['CGST', 7, line => money(here(line.cgstAmount))],
    ['SGST %', 4, line => plainNumber(here(line.sgst))],
    ['SGST', 7, line => money(here(line.sgstAmount))],
    ['IGST %', 4, line => plainNumber(elsewhere(lineRate(line)))],
    ['IGST', 7, line => money(elsewhere(line.cgstAmount + line.sgstAmount))],
  ]
  // Adds what the six columns share. Their sums stay empty, as the taxes are listed under the
  // table.
  return cells.map(([head, width, cell]) => ({ head, width, align: 'middle', cell, sum: '' }))
}

function columnsOf(data: InvoiceData, meta: PrintMeta, isForServices: boolean): PrintedColumn[] {
  const { items, totals } = data
  /** An estimate without GST. Lines that were added before the bill became an estimate still have theirs. */
  const isUntaxed = isForServices && meta.est_stat === 1 && items.every(line => lineRate(line) === 0)
  // Decides on the HSN column, the rate with tax, the tax columns and the narrow widths together.
  // One line with a rate above 0 is enough to keep an estimate for services taxed; an estimate
  // without lines counts as untaxed.
  const isTaxed = showsGst(data, meta) && !isUntaxed
  // These flags come from the whole bill, so a column is there for all lines or for none.
  const { hasMrp, hasRate, hasFree, hasDisc } = shownFields(data, meta)
  /** Columns are narrower beside those of the taxes. */
  const room = (usual: number, narrow: number) => (isForServices && isTaxed ? narrow : usual)
  // Made once and placed in one of two spots: before the quantity on paper, after the rate on a
  // shared copy. In the second spot it stands among columns that have a sum, so it gets an empty
  // one too.
  const unit: PrintedColumn = { head: 'Unit', width: room(6, 5), align: 'middle', cell: billUomText, ...(meta.is_shared && { sum: '' }) }
  return [
    { head: 'No', width: room(4, 3), align: 'middle', cell: (_, index) => index + 1 },
    { head: 'Description', cell: line => html`<div class="name">${line.prod_name}</div>`, hasSerials: true },
    { head: isForServices ? 'SAC/HSN' : 'HSN', width: 7, align: 'middle', when: isTaxed, cell: line => line.hsn_code },
    ...(meta.is_shared ? [] : [unit]),
    { head: 'Qty', width: room(5, 4), align: 'middle', cell: billQtyText, sum: totalQty(items) },
    { head: 'Free', width: 5, align: 'middle', when: hasFree, cell: line => plainNumber(line.free_qty || 0), sum: '' },
    { head: 'MRP', width: 8, align: 'amount', when: hasMrp, cell: line => money(line.mrp), sum: '' },
    {
      head: 'Rate incl. Tax',
      width: 9,
      align: 'amount',
      when: hasRate && isTaxed && !isForServices,
      // Left out for services, whose taxed bills have columns for the tax itself instead.
      cell: line => money(ratesOf(line, data, meta).withTax),
      sum: '',
    },
    { head: 'Rate', width: room(9, 8), align: 'amount', when: hasRate, cell: line => money(ratesOf(line, data, meta).withoutTax), sum: '' },
    ...(meta.is_shared ? [unit] : []),
    { head: 'Disc', width: room(8, 6), align: 'amount', when: hasDisc, cell: line => money(line.productDiscount), sum: '' },
    ...(isForServices && isTaxed ? taxColumns(data) : []),
    { head: 'Amount', width: room(11, 9), align: 'amount', cell: line => money(line.amount), sum: rupees(totals.subtotal) },
  ]
}

/**
 * Takes the kind of bill first and returns the template for it, so both templates share one
 * layout. The flag decides on the tax columns, bank details, place of jurisdiction and smaller
 * letters.
 */
const drawn =
  (isForServices: boolean): Template =>
  (data, meta) => {
    const words = wordsOf(data, meta)
    // The words spell out the rounded total. The order here is the order below the amounts, with
    // the place of jurisdiction last; that line needs a city.
    const end = html`<div class="block"><b>${amountToWords(data.totals.roundedGrandTotal)}</b></div>${isForServices && bankDetails(meta)}
${compositionDeclarationHtml(meta, data)}${remarks(data)}${closing(data, meta)}
${isForServices && meta.org.org_city && html`<div class="place">Subject to ${meta.org.org_city} jurisdiction</div>`}`
    const table = lineTable(columnsOf(data, meta, isForServices), { lines: data.items, label: 'Subtotal', rows: 14, amounts: totalRows(data, meta), end })
    // The class `taxed` goes with bills for services in general, even one whose tax columns are
    // left out. The space before the name is needed, as it is joined directly to `frame`.
    return printedPage(
      `${words.title} ${data.invoiceNo}`,
      style,
      html`<div class="frame${isForServices && ' taxed'}"><div class="top">${letterhead(meta)}<div class="facts"><h1>${words.title}</h1>
<div><b>${words.number}:</b> ${data.invoiceNo}</div>${served(data, meta)}<div><b>${words.date}:</b> ${formatDisplayDate(data.invoiceDate)}</div><div><b>Billed By:</b> ${billedBy(meta)}</div></div></div>
<div class="parties">${party(data, meta, words)}${delivery(data, meta)}</div>${eInvoice(data)}${table}</div>`,
    )
  }

/**
 * Passes `meta` on unchanged, so here a shared copy does differ from paper: its rates are before
 * the discount and its unit comes after the rate.
 */
export const invoiceTemplate8 = drawn(false)
/** A bill that is shared in this template has the same rates and columns as on paper. */
export const invoiceTemplate10: Template = (data, meta) => drawn(true)(data, { ...meta, is_shared: false })
