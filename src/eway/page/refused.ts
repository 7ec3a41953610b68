// Shows why a portal refuses: its reason, its notes with their codes, and what the user can correct.
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { explained } from '../../toolkit/rules/operations.ts'
import { type Hint, refusalParts } from '../rules/refusal.ts'
import './eway.css'

const hintLine = ({ heading, body, products, icon }: Hint) =>
  html`<li><i class="bi ${icon}"></i><div><b>${heading}</b>${
    products
      ? html`<table><thead><tr><th>Product</th><th>HSN</th></tr></thead><tbody>${products.map(({ name, hsn }) => html`<tr><td>${name}</td><td><code>${hsn}</code></td></tr>`)}</tbody></table>`
      : html`<small>${body}</small>`
  }</div></li>`

/** Shows why a tax portal has refused, and what the user can correct. Without a `title` the message says that the e-way bill was not made. */
export function showEwayError(message?: string, { title }: { title?: string } = {}) {
  const { leads, issues, hints } = refusalParts(message)
  return ui.alert(
    title || 'E-Way Bill Not Generated',
    html`<div class="refused"><p><i class="bi bi-exclamation-octagon"></i><span>${leads.map((lead, place) => html`${place > 0 && html`<br>`}${explained(lead)}`)}</span></p>
${issues.length > 0 && html`<h3>Issues reported by NIC</h3><ul>${issues.map(({ code, text }) => html`<li><code>${code}</code><div>${text}</div></li>`)}</ul>`}
${hints.length > 0 && html`<h3>How to fix</h3><ul>${hints.map(hintLine)}</ul>`}</div>`,
    'error',
  )
}
