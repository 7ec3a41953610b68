// Template 6: half a sheet of paper with what must be on a bill, and nothing more.
import { formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { InvoiceData, PrintMeta, Template } from './document.ts'
import { lineTable, type PrintedColumn } from './line-table.ts'
import { compositionDeclarationHtml, picture, printedPage, served } from './pieces.ts'
import {
  billedBy,
  billQtyText,
  billsFees,
  billUomText,
  isCompositionOrg,
  isCompositionSaleDoc,
  isOrgPrintHidden,
  printOrgGstin,
  resolveWalkinAwareCustomerFields,
  shownFields,
  showsGst,
  totalQty,
} from './print-meta.ts'
import { addedUp } from './taxes.ts'
import { feeWordsOf, wordsOf } from './words.ts'

/**
 * A5 leaves 200mm between the margins, so 199mm fills one sheet. The stretching depends on filler
 * rows: only with them do body and box become flex columns in which the table grows. Rows with
 * content ask for a height of 1px and so stay as low as their text, which leaves the spare height
 * to the fillers. Without fillers the bill simply takes the height it needs.
 */
const style = html`
@page { size: A5; margin: 5mm }
body { font: 13px/1.3 Arial, Helvetica, sans-serif; color: #000 }
:is(body, .box):has(.blank-filler-row) { display: flex; flex-direction: column }
body:has(.blank-filler-row) { min-height: 199mm }
.box { flex: 1; border: 1px solid #000 }
.lines { flex: 1 }
.lines tr:not(.blank-filler-row) { height: 1px }
.lines .last:has(.blank-filler-row) { height: 100% }
header { display: flex; align-items: center; padding: 4px 6px; border-bottom: 1px solid #000 }
header > div { flex: 1; text-align: center }
.logo { width: 45px }
h1 { margin: 0; padding: 2px; font-size: 13px; text-align: center }
.pair { display: flex; justify-content: space-between; gap: 10px; padding: 3px 6px }
.pair + .pair { padding-bottom: 5px; font-size: 12px }
.pair > * { flex: 1; min-width: 0 }
.pair > :last-child { text-align: right }
.lines > * > tr > * { padding: 2px 4px; border: 1px solid #000; text-align: center }
.lines > * > tr > :first-child { border-left: 0 }
.lines > * > tr > :last-child { border-right: 0 }
.lines > * > tr > td.amount { text-align: right }
.lines th { font-size: 12px }
.lines > * > tr > td:not(.start, .end > *) { overflow-wrap: normal }
.lines td.start { text-align: left }
.name { font-size: 12px; font-weight: 600 }
.lines .blank-filler-row td { padding: 0; line-height: 2px }
.lines .sums td { font-weight: 700 }
.lines :is(.sum, .grand) td { padding-block: 0; border-block: 0; text-align: right }
.lines :is(.sum, .grand) td:first-child { font-weight: 700 }
.lines .sums + .sum td { padding-top: 2px }
.lines .grand td { font-weight: 700; border-bottom: 1px solid #000 }
.pay { padding: 4px; border-top: 1px dashed #000; font-size: 11px; font-weight: 700 }
.pay img { display: block; width: 110px; height: 110px; margin: 0 auto }
`

/** Without commas, as this layout always had them. */
const amount = (value: number | undefined) => (value || 0).toFixed(2)
/**
 * A missing value prints as ₹0.00, as amount() turns it into 0.
 */
const rupees = (value: number | undefined) => `₹${amount(value)}`

/**
 * Quantity and amount are the only columns with a figure in the subtotal row; rate and discount
 * give an empty one. The discount column appears only when shownFields asks for it.
 */
function columnsOf(data: InvoiceData, meta: PrintMeta): PrintedColumn[] {
  return [
    { head: 'Sl', width: 6, cell: (_, index) => index + 1 },
    { head: 'Description', align: 'start', cell: line => html`<div class="name">${line.prod_name}</div>`, hasSerials: true },
    { head: 'UOM', width: 10, cell: billUomText },
    { head: 'Qty', width: 8, cell: billQtyText, sum: totalQty(data.items) },
    { head: 'Rate', width: 14, cell: line => amount(line.prod_price), sum: '' },
    { head: 'Discount', width: 13, when: shownFields(data, meta).hasDisc, cell: line => amount(line.productDiscount), sum: '' },
    { head: 'Amount', width: 18, align: 'amount', cell: line => amount(line.amount), sum: rupees(data.totals.subtotal) },
  ]
}

function letterhead({ org }: PrintMeta) {
  // The empty header still draws its padding and the line beneath it, so the frame looks the same
  // without the company's details.
  if (isOrgPrintHidden(org)) return html`<header></header>`
  // The GSTIN is printed here only for a composition dealer.
  return html`<header>${picture(org.org_logo, 'logo')}<div><b>${org.org_name}</b><br>${org.org_addr}<br>Tel: ${org.org_phone}
${isCompositionOrg(org) && html`<br>GSTIN: ${printOrgGstin(org)}`}</div></header>`
}

/** Returns the amounts below the lines. Also between states this layout shows CGST and SGST, not IGST, and it lists taxes of 0 %. */
function amountsOf(data: InvoiceData, meta: PrintMeta) {
  const { discount, discountReason, roundedGrandTotal } = data.totals
  // Sets the tax type to 0, the value for a sale within the state, in a copy made just for this
  // sum. The bill itself is left alone, so the rest of the page still sees the customer's real
  // type.
  const { taxes, total, roundOff } = addedUp({ ...data, customer: { ...data.customer, tax_type: 0 } }, meta, true)
  // The order here is the order on paper. A discount with the reason "Festival" is labelled
  // "Discount - Festival", and one without a reason just "Discount". Discount and rounding vanish
  // at 0. The grand total is the bill's stored figure, not one added up here.
  return [
    ...taxes.map(([label, tax]) => ({ label, amount: rupees(tax) })),
    discount > 0 && { label: ['Discount', discountReason].filter(Boolean).join(' - '), amount: rupees(discount) },
    { label: 'Total', amount: rupees(total) },
    roundOff !== 0 && { label: 'Round Off', amount: rupees(roundOff) },
    { label: 'Grand Total', amount: rupees(roundedGrandTotal), isLast: true },
  ]
}

export const invoiceTemplate6: Template = (data, meta) => {
  const { org } = meta
  // Picks one of two functions with the same parameters and calls it at once, so the rest of the
  // template needn't know which words it got.
  const words = (billsFees(org) ? feeWordsOf : wordsOf)(data, meta)
  const { name, addr } = resolveWalkinAwareCustomerFields(data)
  const { shippingAddress, shippingPin, vehicle_no, driver_name } = data
  // The type may be the number 0 or the text "0". Null also counts as 0, but undefined becomes NaN
  // and doesn't. Such a bill leaves out vehicle and driver.
  const isFee = billsFees(org) && Number(data.salesType) === 0
  // The code to pay with is drawn only if there is one. The amount under it is the same stored
  // figure as the grand total.
  const end = html`${compositionDeclarationHtml(meta, data)}${
    meta.upi_qr && html`<div class="pay">Scan &amp; Pay${picture(meta.upi_qr, 'qr')}${rupees(data.totals.roundedGrandTotal)}</div>`
  }`
  // If served() gives nothing, a line break takes its place, so that "Billed By" still starts on a
  // new line. The PIN is printed only together with a shipping address.
  return printedPage(
    `${words.title} ${data.invoiceNo}`,
    style,
    html`<div class="box">${letterhead(meta)}${isCompositionSaleDoc(org, data) && html`<h1>BILL OF SUPPLY</h1>`}
<div class="pair"><div><b>${words.number}:</b> ${data.invoiceNo}${served(data, meta) || html`<br>`}<b>Billed By:</b> ${billedBy(meta)}</div><div><b>Date:</b> ${formatDisplayDate(data.invoiceDate)}</div></div>
<div class="pair"><div><b>${words.party}:</b><br>${name}<br>${addr}${showsGst(data, meta) && html`<br>GST: ${data.customer.gst_num}`}<br>State: ${data.customer.state_name}</div>
<div>${shippingAddress && html`<b>Ship To:</b><br>${shippingAddress}<br>PIN: ${shippingPin}`}<br>
${!isFee && html`<b>Vehicle:</b> ${vehicle_no}<br><b>Driver:</b> ${driver_name}`}</div></div>
${lineTable(columnsOf(data, meta), { lines: data.items, label: 'Subtotal', rows: 16, amounts: amountsOf(data, meta), end })}</div>`,
  )
}
