// Products below their Low Stock Limit: a card with the first five, a list of all, and from both the way to a purchase order.

import { mayOpen } from '../../frame/page/menu.ts'
import { railFolds, railIsFolded } from '../../frame/page/rail.ts'
import { the } from '../../toolkit/page/dom.ts'
import { go, isBuilt } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { listPopup } from '../../toolkit/page/list-popup.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { closeModal } from '../../toolkit/page/open-modal.ts'
import { inStrip } from '../../toolkit/page/strip.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundQuantity } from '../../toolkit/rules/inr.ts'
import type { LowProduct } from '../operations.ts'
import './low-stock.css'

const ASIDE = 'lowStock.aside'
const PREFILL = 'po.lowStockPrefill'

const isOut = ({ available }: LowProduct) => available <= 0
const missing = ({ limit, available }: LowProduct) => Math.max(roundQuantity(limit - available), 0)
const withUnit = (qty: number, uom: string) => `${roundQuantity(qty)}${uom && ` ${uom}`}`
const filled = ({ available, limit }: LowProduct) => (limit > 0 ? Math.round(Math.min(Math.max(available / limit, 0), 1) * 100) : 0)
const ids = (low: readonly LowProduct[]) => low.map(({ prod_id }) => prod_id)

const mayOrder = () => isBuilt('po_order') && mayOpen('po_order')
/** Opens the purchase order page with these products and the quantities that they lack. */
function order(chosen: readonly LowProduct[]) {
  if (chosen.length === 0) return
  const wanted = chosen.map(product => ({ prod_id: product.prod_id, prod_name: product.prod_name, need: missing(product) }))
  try {
    sessionStorage.setItem(PREFILL, JSON.stringify(wanted))
  } catch (error) {
    console.error(error) // without room for them, the order begins empty
  }
  go('po_order', { from: 'lowstock' })
}

const shown = () => document.querySelector<HTMLElement>('#lowStockCard')
const putAway = (card = shown()) => card && inStrip(card, false)
/** Puts the card over the keys of the shortcut rail or, where the rail is folded, into the strip at the foot: it takes no room from the page. */
function place(card = shown()) {
  if (!card) return
  inStrip(card, railIsFolded())
  if (!railIsFolded()) document.body.append(card)
}
railFolds.on(() => place())

/** Esc puts the card away once no pop-up lies over it. The cursor stays where it is. */
addKeys([{ key: 'Escape', when: () => shown() !== null && !topModal(), act: () => the('#lowStockLater').click() }])

/** Shows the card about products that run low, unless the user has put it away for just these products. */
export function remindOfLowStock(low: readonly LowProduct[]) {
  const aside = new Set<number>(JSON.parse(sessionStorage.getItem(ASIDE) ?? '[]'))
  if (low.length === 0 || (low.length === aside.size && ids(low).every(id => aside.has(id)))) putAway()
  else showLowStockCard(low)
}

/** Shows the card about products that run low: the first five, and buttons that list them all, order them, or put the card away. Closes an open list. */
export function showLowStockCard(low: readonly LowProduct[]) {
  putAway()
  const list = document.querySelector<HTMLElement>('#lowStockModal')
  if (list) closeModal(list)
  const more = low.length - 5
  const card = Object.assign(document.createElement('section'), { id: 'lowStockCard', className: 'sheet', role: 'status' })
  card.innerHTML = html`
    <div class="head"><i class="bi bi-exclamation-diamond"></i><h2>Low Stock Alert</h2><button type="button" class="btn-close" title="Remind me later" aria-label="Remind me later"></button></div>
    <p>${low.length} product${low.length > 1 ? 's are' : ' is'} running low — please purchase soon.</p>
    <ul>${low.slice(0, 5).map(
      product => html`<li><span title="${product.prod_name}">${product.prod_name}</span>
        <small class="${isOut(product) && 'bad'}">${isOut(product) && 'Out of stock · '}${withUnit(product.available, '')} / ${withUnit(product.limit, product.uom)}</small>
        <meter max="100" value="${filled(product)}"></meter></li>`,
    )}</ul>
    ${more > 0 && html`<p class="more">+ ${more} more product${more > 1 && 's'}</p>`}
    <div class="foot"><button type="button" class="btn btn-quiet" id="lowStockLater">Remind me later</button><button type="button" class="btn btn-quiet" id="lowStockAll">View all (${low.length})</button>
    ${mayOrder() && html`<button type="button" class="btn btn-primary" id="lowStockOrder" title="Raise a Purchase Order for these products">🛒 Purchase</button>`}</div>`.text
  place(card)
  const putAside = () => {
    sessionStorage.setItem(ASIDE, JSON.stringify(ids(low)))
    putAway()
  }
  the('.btn-close', card).addEventListener('click', putAside)
  the('#lowStockLater', card).addEventListener('click', putAside)
  the('#lowStockAll', card).addEventListener('click', () => void openList(low))
  card.querySelector('#lowStockOrder')?.addEventListener('click', () => order(low))
}

async function openList(low: readonly LowProduct[]) {
  const chosen = new Set(low)
  const box = (says: string) => html`<input type="checkbox" class="form-check-input" title="${says}" aria-label="${says}" data-no-unsaved>`
  const qty = (name: string, head: string, of: (product: LowProduct) => number) => ({
    name,
    head,
    kind: 'count' as const,
    value: of,
    show: (product: LowProduct) => withUnit(of(product), product.uom),
  })
  await listPopup<LowProduct>({
    id: 'lowStockModal',
    title: 'Low Stock Products',
    about: html`<p>Available stock is below the Low Stock Limit — please purchase these items.</p>`,
    list: {
      number: false,
      columns: [
        { name: 'chosen', head: '', headId: 'lowStockHead', value: () => '', show: ({ prod_name }) => box(prod_name) },
        { name: 'place', head: '#', value: product => low.indexOf(product) + 1 },
        { name: 'prod_name', head: 'Product', wide: true },
        qty('available', 'Available', ({ available }) => available),
        qty('limit', 'Limit', ({ limit }) => limit),
        qty('need', 'To reach limit', missing),
        {
          name: 'status',
          head: 'Status',
          value: product => (isOut(product) ? 'Out of stock' : 'Low'),
          show: product => (isOut(product) ? html`<b class="bad">Out of stock</b>` : 'Low'),
        },
      ],
      record: ({ prod_id }) => `product:${prod_id}`,
      empty: '',
      grows: true,
      built: rows => rows.forEach(tick),
    },
    entries: low,
    buttons: [
      { id: 'lowStockClose', label: 'Close', act: () => true },
      ...(mayOrder() ? [{ id: 'lowStockRaise', label: '🛒 Raise Purchase Order', main: true as const, act: () => order([...chosen]) }] : []),
    ],
    opened() {
      const modal = the('#lowStockModal')
      the('#lowStockHead').innerHTML = box('Select all').text
      the('.modal-footer', modal).insertAdjacentHTML('afterbegin', '<span class="me-auto" id="lowStockChosen"></span>')
      modal.addEventListener('change', ({ target }) => {
        const { checked } = target as HTMLInputElement
        const row = (target as HTMLInputElement).closest<HTMLElement>('tbody tr')
        for (const product of row ? [productOf(row)] : low) checked ? chosen.add(product) : chosen.delete(product)
        modal.querySelectorAll<HTMLElement>('tbody tr[data-rk]').forEach(tick) // a long list ends in a row that stands for those still to be built
        count()
      })
      count()
    },
  })

  function productOf(row: HTMLElement) {
    return low.find(({ prod_id }) => row.dataset.rk === `product:${prod_id}`)!
  }
  function tick(row: HTMLElement) {
    the<HTMLInputElement>('input', row).checked = chosen.has(productOf(row))
  }
  function count() {
    const all = the<HTMLInputElement>('#lowStockHead input')
    all.checked = chosen.size === low.length
    all.indeterminate = chosen.size > 0 && !all.checked
    the('#lowStockChosen').textContent = `${chosen.size} selected`
    const raise = document.querySelector<HTMLButtonElement>('#lowStockRaise')
    if (raise) raise.disabled = chosen.size === 0
  }
}
