// A bill with its lines and its total, and nothing more.

import { shownDay } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { Template } from './document.ts'

/**
 * Builds its whole page itself, with its own style, so changes to the shared page style don't
 * reach it. `.text` takes the finished string out of the markup, because the result carries plain
 * HTML beside its title. Nothing is added up here: the grand total is the rounded one from the
 * data. Taxes, discount and round-off get no row, so the line amounts needn't add up to it.
 */
export const plainInvoice: Template = ({ invoiceNo, invoiceDate, customer, items, totals }, { org }) => ({
  title: `Invoice ${invoiceNo}`,
  html: html`<!doctype html><html lang="en"><head><meta charset="utf-8"><title>Invoice ${invoiceNo}</title><style>
    @page { size: A4; margin: 12mm }
    body { font: 12px Arial, sans-serif; margin: 0 }
    table { width: 100%; border-collapse: collapse; margin: 12px 0 }
    th, td { border-bottom: 1px solid #ccc; padding: 4px; text-align: left }
    .amount { text-align: right }
  </style></head><body>
    <h1>${org.org_name}</h1><p>Invoice No: ${invoiceNo}<br>Date: ${shownDay(invoiceDate)}<br>${customer.cus_name}</p>
    <table><tr><th>Description</th><th class="amount">Qty</th><th class="amount">Rate</th><th class="amount">Amount</th></tr>
    ${items.map(line => html`<tr><td>${line.prod_name}</td><td class="amount">${line.qty}</td><td class="amount">${money(line.prod_price)}</td><td class="amount">${money(line.amount)}</td></tr>`)}
    <tr><th colspan="3">Grand Total</th><th class="amount">₹ ${money(totals.roundedGrandTotal)}</th></tr></table>
  </body></html>`.text,
})
