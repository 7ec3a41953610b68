// Shows a saved order.
import { must } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { count } from '../rules/product-text.ts'
import { notDone } from './not-done.ts'

/** Shows the lines and the total of a saved order, or says why it can't be read. */
export async function viewOrder(so_mas_id: number) {
  // A failed request becomes a value here, so that one check handles both an error and an empty
  // answer. For an empty one `notDone` gets no message and shows its general text.
  const order = await ui.busy('Please wait...', () => must('beatOrderGet', { so_mas_id })).catch((error: Error) => error)
  if (!order || order instanceof Error) return notDone(order?.message)
  const { so, items } = order
  // Converts each amount before adding, so the texts "100", "9" and "9" give 118 and aren't
  // joined. Null, undefined or unreadable amounts count as 0.
  const sum = (...amounts: unknown[]) => amounts.reduce<number>((all, amount) => all + (Number(amount) || 0), 0)
  // The amount of a line is its price total plus both taxes, while the total in the foot is the
  // order's own `grand_tot_amt`, not a sum of the lines.
  await ui.form({
    title: so.so_num,
    content: html`<table class="list order-view"><thead><tr><th>Product</th><th class="amount">Qty</th><th class="amount">Rate</th><th class="amount">Amount</th></tr></thead>
      <tbody>${items.map(
        ({ prod_name, qty, free_qty, price, tot_price, tot_cgst, tot_sgst }) =>
          html`<tr><td>${prod_name}</td><td class="amount">${count(qty)}${free_qty > 0 && ` + ${count(free_qty)}`}</td><td class="amount">${money(price)}</td><td class="amount">${money(sum(tot_price, tot_cgst, tot_sgst))}</td></tr>`,
      )}</tbody><tfoot><tr><td colspan="3">Total</td><td class="amount">₹${money(so.grand_tot_amt)}</td></tr></tfoot></table>${so.spec_note && html`<p class="muted">${so.spec_note}</p>`}`,
    read: () => true,
  })
}
