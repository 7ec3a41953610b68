// The sales at each GST rate, a card for each. The product under the mouse is marked on every card that has it.
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { leaveBoxes } from '../../toolkit/page/leave-boxes.ts'
import { dayFilter } from '../../toolkit/page/report-filters.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { screens } from '../../toolkit/rules/screens.ts'
import type { RateSalesRow } from '../operations.ts'
import { namesAtSeveralRates, rateCards, totalOf } from '../rules/rate-sales.ts'
import '../../toolkit/page/report-page.css'
import './sales-report.css'

const now = today(new Date())
const boxes = { fromDate: dayFilter({ id: 'fromDate', label: 'From', begins: now }), toDate: dayFilter({ id: 'toDate', label: 'to', begins: now }) }

show(html`<div class="page-head"><h1>${screens.sales_report.title}</h1><span class="figure" id="grandTotal" data-no-comma></span><span class="muted">in all</span></div>
  <div class="filters">${Object.values(boxes).map(({ markup }) => markup)}</div><div id="rateCards" data-no-comma></div>`)

function draw(rows: readonly RateSalesRow[]) {
  const linked = namesAtSeveralRates(rows)
  the('#grandTotal').textContent = `₹ ${totalOf(rows).toFixed(2)}`
  the('#rateCards').innerHTML =
    rows.length === 0
      ? html`<p class="nothing muted">No sales found</p>`.text
      : html`${rateCards(rows).map(
          ({ title, rows: own, total }) =>
            html`<section class="sheet"><h2>${title}</h2><ul>${own.map(
              ({ prod_name, total_qty, total_amount }) =>
                html`<li${linked.has(prod_name) && html` data-linked="${prod_name}"`}><span>${prod_name}</span><span><i class="bi bi-box-seam"></i> ${total_qty}</span><b>₹ ${(total_amount || 0).toFixed(2)}</b></li>`,
            )}</ul><footer><span>Total</span><b>₹ ${total.toFixed(2)}</b></footer></section>`,
        )}`.text
}

/** Reads the sales. When they can't be read, the page says so instead of showing none. */
const read = latest(
  () =>
    must('getSalesReport', { fromDate: boxes.fromDate.value(), toDate: boxes.toDate.value() }).catch((error: unknown) => {
      if (error instanceof Unanswered) return error
      throw error
    }),
  answer => {
    if (!(answer instanceof Unanswered)) return draw(answer)
    the('#grandTotal').textContent = ''
    the('#rateCards').innerHTML = html`<p class="nothing bad">The sales could not be read. ${answer.message}</p>`.text
  },
  () => {
    the('#grandTotal').textContent = ''
    the('#rateCards').innerHTML = '<p class="nothing muted">Loading…</p>'
  },
)
for (const box of Object.values(boxes)) box.placed!(() => void read())
leaveBoxes('.filters input')

const cards = the('#rateCards')
function light({ target }: Event) {
  const name = (target as Element).closest<HTMLElement>('[data-linked]')?.dataset.linked
  for (const item of cards.querySelectorAll<HTMLElement>('[data-linked]')) item.classList.toggle('lit', item.dataset.linked === name)
}
cards.addEventListener('mouseover', light)
cards.addEventListener('mouseleave', light)
await read()
