// A partner's bill as a paper: in the panel on Home, and over the entry that it becomes.
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { avatar } from '../rules/feed.ts'
import { cardTotals, discountShown, type SharedBillLine } from '../rules/shared-bill.ts'
import './community.css'

interface Card {
  name: string
  gstin: string
  /** Beside the name: the bill's status, or what it is. */
  label: Markup | string
  heads: readonly (readonly [head: string, text: string])[]
  lines: readonly SharedBillLine[]
  /** Adds a column of discounts, if a line has one. */
  showsDiscounts?: boolean
  /** The bill's own total. Without it the card adds up the lines with their GST. */
  total?: number
  terms: readonly string[]
}

/**
 * Returns a shared bill as it looks on paper: company, lines, sums and terms. `heads` are pairs of a heading and its text. Without a `total` the card shows the
 * sum of the lines with GST.
 */
export function billCard({ name, gstin, label, heads, lines, showsDiscounts, total, terms }: Card) {
  const { subtotal, tax, half } = cardTotals(lines)
  const discounted = showsDiscounts && lines.some(({ discount_percent = 0, discount_amount = 0 }) => discount_percent > 0 || discount_amount > 0)
  const width = discounted ? 5 : 4
  const sum = (text: string, figure: number) => html`<tr><td colspan="${width}">${text}</td><td class="amount">${money(figure)}</td></tr>`
  return html`<article class="bill-card">
    <header>${avatar(name)}<div class="who"><b title="${name}">${name || 'A partner'}</b><small>${gstin}</small></div>${label}</header>
    <dl>${heads.map(([head, text]) => html`<div><dt>${head}</dt><dd title="${text}">${text}</dd></div>`)}</dl>
    <table><thead><tr><th>#</th><th class="item">Item Name</th><th class="amount">Qty</th><th class="amount">Rate (₹)</th>${
      discounted && html`<th class="amount">Disc</th>`
    }<th class="amount">Amount (₹)</th></tr></thead>
    <tbody>${
      lines.length === 0
        ? html`<tr><td colspan="${width + 1}" class="muted">No items</td></tr>`
        : lines.map(
            (line, place) =>
              html`<tr><td>${place + 1}</td><td class="item">${line.name || '-'}</td><td class="amount" data-no-comma>${line.qty}</td><td class="amount">${money(line.rate)}</td>${
                discounted && html`<td class="amount">${discountShown(line)}</td>`
              }<td class="amount">${money(line.amount)}</td></tr>`,
          )
    }</tbody>
    <tfoot>${sum('Sub Total', subtotal)}${tax > 0 && html`${sum(`CGST (${half})`, tax / 2)}${sum(`SGST (${half})`, tax / 2)}`}
      <tr class="whole"><td colspan="${width + 1}">Grand Total <span class="amount">₹${money(total ?? subtotal + tax)}</span></td></tr></tfoot></table>
    <footer><div><b>Terms &amp; Conditions</b>${terms.map(term => html`<p>${term}</p>`)}</div><div><b>Thank You!</b><p>For your business</p></div></footer>
  </article>`
}
