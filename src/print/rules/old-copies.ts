// Draws a challan or invoice in the earlier layout: two copies side by side on one sheet.
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { InvoiceData, Template } from './document.ts'
import { britishDay, picture, printedPage, served } from './pieces.ts'
import { orgAddress, printOrgGstin, resolveWalkinAwareCustomerFields, showsGst } from './print-meta.ts'
import { wordsOf } from './words.ts'

/**
 * The page helper puts these rules after the shared ones, so they win where both are equally
 * specific. The shared body style lets a word break anywhere; here that stays possible in the
 * second column, the description, while the figures beside it keep whole. `min-width: 0` lets a
 * copy shrink to its half of the sheet, however wide its table wants to be.
 */
const style = html`
@page { size: A4 landscape; margin: 6mm }
body { font: 10px/1.35 "Segoe UI", "Helvetica Neue", Arial, sans-serif; color: #000 }
.sheet { display: grid; grid-template-columns: 1fr 1fr; gap: 8mm }
.copy { min-width: 0 }
header { display: flex; gap: 10px; align-items: center }
.logo { max-width: 90px; max-height: 52px }
h1 { margin: 0; font-size: 16px }
h1, .firm { text-transform: uppercase }
h2 { margin: 4px 0; font-size: 12px }
.pair { display: flex; justify-content: space-between; gap: 12px }
table { width: 100%; margin-top: 5px }
:is(th, td) { padding: 2px 4px; border: 1px solid #777 }
.lines td:not(:nth-child(2)) { overflow-wrap: normal }
.sums { break-inside: avoid }
.sums th { text-align: center }
.sums .tax { font-weight: 400; text-align: right }
.foot { margin-top: 6px; align-items: flex-end; break-inside: avoid }
.foot > :first-child { width: 60% }
.signature { display: block; height: 30px; margin-left: auto }
`

/**
 * An undefined amount prints as "0.00", like a zero. There are no thousands separators: 1234.5
 * gives "1234.50".
 */
const fixed = (amount: number | undefined) => (amount || 0).toFixed(2)

/** Adds up the taxes that are saved in the lines. Returns a row for each tax and rate: ["CGST 9%", 45]. */
export function taxRows({ items, customer, docType }: Pick<InvoiceData, 'items' | 'customer' | 'docType'>) {
  // A Map keeps the order in which labels first come up, so the rows print in the order of the
  // lines.
  const rows = new Map<string, number>()
  // Rounding after each addition keeps binary fractions from piling up. Two lines at 9% with 22.5
  // each bring the row "CGST 9%" to 22.5 and then to 45.
  const add = (label: string, amount: number) => rows.set(label, roundMoney((rows.get(label) ?? 0) + amount))
  // A challan counts as within the state whatever the customer's tax type says.
  const isWithin = docType === 'DC' || customer.tax_type === 0
  for (const { cgst, sgst, cgstAmount = 0, sgstAmount = 0 } of items) {
    // Outside the state both halves merge into one row: 9% and 9% with 45 each give "IGST 18%"
    // with 90.
    if (isWithin) {
      // A line without tax amounts still makes its rows, with 0. The caller decides whether such
      // rows are printed.
      add(`CGST ${cgst}%`, cgstAmount)
      add(`SGST ${sgst}%`, sgstAmount)
    } else add(`IGST ${cgst + sgst}%`, cgstAmount + sgstAmount)
  }
  return [...rows]
}

/** Draws a challan or invoice in the earlier layout, with original and duplicate side by side. */
export const oldCopies: Template = (data, meta) => {
  const date = britishDay(data.invoiceDate)
  // Without a date the print stops here, before any markup is built.
  if (!date) throw new Refusal('A challan or invoice needs a date')
  const { org, bank } = meta
  const { totals, customer, docType } = data
  const { title, number } = wordsOf(data, meta)
  const { name, addr } = resolveWalkinAwareCustomerFields(data)
  // A pair without a value becomes an empty list, which flatMap drops, so neither its label nor a
  // stray " | " is left behind.
  const joined = (...parts: [label: string, value: string | undefined][]) => parts.flatMap(([label, value]) => (value ? `${label} ${value}` : [])).join(' | ')
  const sum = (label: string, amount: number, look?: string): Markup =>
    html`<tr><th class="${look}">${label}</th><td class="amount">₹${fixed(amount)}</td></tr>`
  const boldSum = (label: string, amount: number) => html`<tr><th>${label}</th><td class="amount"><b>₹${fixed(amount)}</b></td></tr>`

  /** A company without GSTIN charges no taxes. Where the total includes some even so, they are shown. */
  const taxes = taxRows(data).filter(([, amount]) => amount !== 0 || showsGst(data, meta))

  // Everything below the heading is built once and put into both copies, so their figures can't
  // differ. The discount row needs an empty `docType` and a discount above zero. Round-off keeps
  // its sign: -0.4 prints as "₹-0.40". The bank block depends on the account number alone.
  const rest = html`<div><b>${number}:</b> ${data.invoiceNo}</div>${served(data, meta)}<div><b>Date:</b> ${date}</div>
<div><b>Customer Details:</b><div>Name: ${name}</div><div>Address: ${addr}</div><div>GST: ${customer.gst_num}</div><div>State: ${customer.state_name}${customer.state_code && ` (${customer.state_code})`}</div></div>
<table class="lines"><thead><tr><th>Sl. No.</th><th>Description</th><th>HSN</th><th>UOM</th><th>Qty</th><th class="amount">Rate</th><th class="amount">Amount</th></tr></thead><tbody>${data.items.map(
    (line, place) =>
      html`<tr><td class="middle">${place + 1}</td><td>${line.prod_name}</td><td>${line.hsn_code}</td><td>${line.uom}</td><td>${line.qty}</td><td class="amount">${fixed(line.prod_price)}</td><td class="amount">${fixed(line.amount)}</td></tr>`,
  )}</tbody></table>
<table class="sums"><tbody>${!docType && totals.discount > 0 && sum('Discount', totals.discount)}${sum('Subtotal', totals.subtotal)}${taxes.map(
    ([label, amount]) => sum(label, amount, 'tax'),
  )}${boldSum('Total:', totals.grandTotal)}${boldSum('Round Off:', totals.roundingDifference)}${boldSum('Grand Total', totals.roundedGrandTotal)}</tbody></table>
<div class="pair foot"><div><i>${totals.amountInWords}</i>${
    bank?.org_acc_no &&
    html`<div><b>Bank Details:</b></div><div>${bank.org_account_name}</div><div>${bank.org_bank_name}, A/c No: ${bank.org_acc_no}</div><div>${joined(['Branch:', bank.org_bank_branch_name], ['IFSC:', bank.org_bank_ifsc])}</div>`
  }</div><div class="amount">For <span class="firm">${org.org_name}</span>${picture(org.org_signature, 'signature')}<div>Authorized Signatory</div></div></div>
<div>E. &amp; O.E</div>`

  // Only the word in brackets after the title changes from one copy to the other.
  const copy = (whose: string) => html`<section class="copy"><header>${picture(org.org_logo, 'logo')}<div><h1>${org.org_name}</h1><div>${orgAddress(org)}</div>
<div>${joined(['Tel:', org.org_phone], ['Email:', org.org_email])}</div><div>${joined(['GST No:', printOrgGstin(org)], ['PAN No:', org.org_pan])}</div>
<h2>${title} (${whose})</h2></div></header>${rest}</section>`
  // The title with the document's number also goes into the sheet numbers, should the copies need
  // more than one sheet.
  return printedPage(`${title} ${data.invoiceNo}`, style, html`<div class="sheet">${copy('ORIGINAL')}${copy('DUPLICATE')}</div>`)
}
