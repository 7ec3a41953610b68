// The pop-up that shows stock and prices of products.
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { soldBy } from '../../trade/rules/line.ts'
import { count, productText } from '../rules/product-text.ts'
import { dialog } from './dialog.ts'

const MOST = 100
const PAUSE_MS = 220

/** Returns the function that opens the pop-up in which users look up stock and prices of products. */
export function stockDialog(): () => Promise<unknown> {
  const { modal, open } = dialog({
    id: 'checkStock',
    size: 'modal-lg',
    body: html`<input class="form-control" type="search" id="stockSearch" aria-label="Product" placeholder="Type product name / brand / HSN">
      <div class="dialog-lines"><table class="list"><thead><tr><th>Product</th><th>UOM</th><th class="amount">Rate</th><th class="amount">MRP</th><th class="amount">Stock</th></tr></thead><tbody></tbody></table></div>`,
  })
  const box = the<HTMLInputElement>('#stockSearch', modal)
  const show = (rows: Markup) => void (the('tbody', modal).innerHTML = rows.text)
  const say = (text: string) => show(html`<tr class="nothing"><td colspan="5">${text}</td></tr>`)
  say('Type to search…')
  const search = latest(
    async (q: string) => (q ? must('beatProducts', { q, limit: MOST }) : undefined),
    found =>
      !found || found.length === 0
        ? say(found ? 'No product found' : 'Type to search…')
        : show(
            html`${found.map(
              product => html`<tr><td>${productText(product)}</td><td>${soldBy(product).uom}</td><td class="amount">${money(product.rate ?? 0)}</td>
              <td class="amount">${product.mrp ? money(product.mrp) : '—'}</td><td class="amount"><b class="${!(Number(product.stock) > 0) && 'bad'}">${count(product.stock ?? 0)}</b></td></tr>`,
            )}`,
          ),
  )
  const look = (typed: string) =>
    search(typed).catch(error => {
      if (!(error instanceof Unanswered)) throw error
      say(error.reason)
    })
  let waiting: ReturnType<typeof setTimeout> | undefined
  box.addEventListener('input', () => {
    clearTimeout(waiting)
    waiting = setTimeout(look, PAUSE_MS, box.value.trim())
  })
  return () => {
    const typed = box.value.trim()
    say('Type to search…') // goods may have been sold since the last search
    if (typed) void look(typed)
    return open('Check Stock')
  }
}
