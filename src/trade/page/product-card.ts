// Shows what is known of a line's product and batch, from the line itself: on a card under the line, until a click or a scroll.
import { putBeside } from '../../toolkit/page/beside.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { BillingItem } from '../rules/line.ts'
import { productDetails } from '../rules/product-details.ts'

let card: HTMLElement | undefined
let opened = new AbortController()

export function hideProductCard() {
  opened.abort()
  card?.remove()
  card = undefined
}

/** Shows a card with details of the line's product below `row`. A click or a scroll closes the card. `colour`: of the title. */
export function showProductCard(line: Partial<BillingItem> | undefined, row: Element | null, colour?: string | null) {
  if (!line || !row) return
  hideProductCard()
  card = document.createElement('div')
  card.className = 'product-card'
  card.popover = 'manual'
  card.dataset.noComma = '' // prices are shown as ₹1250.00
  const details = productDetails(line)
  card.innerHTML = html`<h3 title="${line.prod_name}" style="color: ${colour || '#198754'}">${line.prod_name}</h3>
    <dl>${details.map(([label, value]) => html`<div><dt>${label}</dt><dd title="${value}">${value}</dd></div>`)}</dl>${details.length === 0 && 'No extra details'}`.text
  document.body.append(card)
  card.showPopover()
  card.style.width = `${Math.min((row as HTMLElement).offsetWidth, innerWidth - 24)}px`
  putBeside(card, row, { gap: 0, edge: 12 })
  opened = new AbortController()
  const options = { signal: opened.signal, capture: true }
  const outside = ({ target }: Event) => !(target instanceof Node && card?.contains(target)) // a scroll may be told on the window
  document.addEventListener('click', event => outside(event) && !(event.target as Element).closest('.prod-info-icon') && hideProductCard(), options)
  addEventListener('scroll', event => outside(event) && hideProductCard(), options)
  addEventListener('resize', hideProductCard, options)
}

publish({ showProdHoverTooltip: showProductCard, hideProdHoverTooltip: hideProductCard })
