// The second step of a booking: room service, chosen from tiles.
import { allItems, categoriesOf, categoryOf, categoryStrip, showCategories, showTiles } from '../../masters/page/product-tiles.ts'
import { comeFrom } from '../../toolkit/page/come-from.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { keptRows } from '../../toolkit/page/kept-rows.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { trimmedRupees } from '../../toolkit/rules/inr.ts'
import { nameSearch } from '../../toolkit/rules/names.ts'
import type { HotelProduct } from '../operations.ts'
import { chargesOf, type Ordered, withItem } from '../rules/draft.ts'
import { countMoney } from './count-money.ts'
import type { Desk } from './desk.ts'
import type { Stepped } from './guest-step.ts'

export const serviceMarkup = html`<div class="service"><div class="service-find"><input type="search" class="form-control" id="itemSearch" placeholder="Search items" aria-label="Search items" autocomplete="off">${categoryStrip}<div class="dishes"></div></div>
  <div class="sheet service-lines"><div class="service-scroll"><ul id="orderedItems"></ul></div><div class="stay-total"><span>Items Total</span><b id="itemsSum"></b></div></div></div>`

/**
 * Connects the tiles and lines of room service to the booking in the wizard. When the step opens, call `fill` and then `draw`. Call `draw` again whenever the
 * booking has changed.
 */
export function serviceStep(wizard: Stepped, desk: Desk) {
  const pane = the('.service')
  const search = the<HTMLInputElement>('#itemSearch')
  const rows = keptRows(the('#orderedItems'))
  /** What is ordered of a product. Tiles are still drawn after the wizard has closed. */
  const line = (id: number) => (wizard.isOpen ? wizard.now.items : []).find(({ prod_id }) => prod_id === id)
  const customerType = () => wizard.now.cus?.cus_pr_type

  /** The products on the tiles: all but rooms, and those that bill facilities. */
  let products: HotelProduct[] = []
  let find = nameSearch(products, ({ prod_name }) => prod_name)
  let prices = new Map<number, number>()

  const strip = showCategories(the('.categories', pane), () => offer(true))
  const tiles = showTiles<HotelProduct>(the('.dishes', pane), {
    icon: 'bi-basket',
    says: 'Add',
    steps: true,
    price: ({ id }) => line(id)?.rate ?? prices.get(id) ?? 0,
    pick: ({ id }) => put(id, (line(id)?.qty ?? 0) + 1),
    act: (_less, { id }) => put(id, (line(id)?.qty ?? 0) - 1),
    nothing: () => html`<b>No items</b><br>Products you sell appear here (category tabs follow the product's Category).`,
  })
  const found = () => {
    const named = search.value.trim() ? find(search.value) : products
    return strip.chosen === allItems ? named : named.filter(product => categoryOf(product) === strip.chosen)
  }
  const offer = (anew = false) => tiles.show(found(), { anew })

  /** Sets the ordered quantity of a product. `typing`: the user is still in its box. */
  function put(id: number, qty: number, typing = false) {
    const product = products.find(product => product.id === id)
    const before = line(id)
    const name = before?.name ?? product?.prod_name ?? ''
    const { draft, kept } = withItem(wizard.now, { id, name, price: prices.get(id) ?? 0 }, qty)
    if (kept) ui.toast(kept, 'error')
    wizard.change(draft)
    if (!typing) pulse(id, !before)
    comeFrom(the('#itemsSum'), { scale: 1.15 })
  }
  function pulse(id: number, isNew: boolean) {
    const row = the('#orderedItems').querySelector(`[data-item="${id}"]`)
    row?.getAnimations().forEach(running => void running.cancel())
    row?.animate([{ background: 'var(--accent-soft)' }, { background: 'transparent' }], 500)
    if (row && isNew) comeFrom(row, { translate: '12px' })
    row?.scrollIntoView({ block: 'nearest' })
  }

  const basket = html`<i class="bi bi-basket"></i>`
  /** Returns the small picture of a product; a basket when it has none. */
  function pictureOf(id: number) {
    const { picture, prod_img } = products.find(product => product.id === id) ?? {}
    const address = picture || prod_img
    return html`<span class="item-picture">${address ? html`<img src="${address}" alt="">` : basket}</span>`
  }
  const row = ({ prod_id, name, rate, qty, kot_qty }: Ordered) =>
    html`<li data-item="${prod_id}">${pictureOf(prod_id)}<span class="item-name" title="${name}">${name}<small>${trimmedRupees(rate)}${
      kot_qty > 0 && html` <span class="badge-soft warn" title="Already sent to kitchen">KOT ${kot_qty}</span>`
    }</small></span><button type="button" tabindex="-1" data-by="-1" aria-label="One less">−</button><input inputmode="decimal" value="${qty}" aria-label="Quantity of ${name}"><button type="button" tabindex="-1" data-by="1" aria-label="One more">+</button>
      <b>${trimmedRupees(rate * qty)}</b><button type="button" tabindex="-1" class="icon-row remove" data-by="0" title="Remove" aria-label="Remove"><i class="bi bi-x-lg"></i></button></li>`
  const lines = the('#orderedItems')
  const itemOf = (target: EventTarget | null) => Number((target as Element).closest<HTMLElement>('[data-item]')?.dataset.item)
  lines.addEventListener('click', ({ target }) => {
    const by = (target as Element).closest<HTMLElement>('[data-by]')?.dataset.by
    if (by !== undefined) put(itemOf(target), by === '0' ? 0 : line(itemOf(target))!.qty + Number(by))
  })
  lines.addEventListener('error', ({ target }) => void ((target as Element).outerHTML = basket.text), true) // the picture can't be read
  // While the user types, an empty box doesn't remove the line.
  lines.addEventListener('input', ({ target }) => {
    const typed = Number((target as HTMLInputElement).value)
    if (typed > 0) put(itemOf(target), typed, true)
  })
  lines.addEventListener('change', ({ target }) => {
    const box = target as HTMLInputElement
    const id = itemOf(box)
    put(id, Number(box.value))
    if (line(id)) box.value = String(line(id)!.qty)
  })

  search.addEventListener('input', () => offer(true))
  addKeys([
    {
      key: 'Enter',
      when: () => document.activeElement === search,
      act() {
        const [first] = found()
        if (first) put(first.id, (line(first.id)?.qty ?? 0) + 1)
        search.select()
      },
    },
    { key: 'Enter', when: () => lines.contains(document.activeElement) && document.activeElement!.matches('input'), act: () => search.focus() },
  ])

  return {
    /** The picked category. */
    get category() {
      return strip.chosen
    },
    /** Picks a category; without one all items, so that the category of the booking before is forgotten. */
    pickCategory: strip.pick,
    /** Shows the products at the prices of this guest. */
    fill() {
      const { products: all, facilities } = desk.hotel
      const billing = new Set(facilities.map(({ prod_id }) => prod_id))
      const offered = all.filter(({ id, is_room }) => !is_room && !billing.has(id))
      if (offered.length !== products.length || offered.some((product, at) => product !== products[at])) {
        products = offered
        find = nameSearch(products, ({ prod_name }) => prod_name)
      }
      prices = new Map(products.map(({ id }) => [id, desk.price(id, customerType())]))
      search.value = ''
      strip.show(categoriesOf(products))
      offer(true)
    },
    /** Shows what is ordered. */
    draw() {
      const { items } = wizard.now
      tiles.mark(new Map(items.map(({ prod_id, qty }) => [prod_id, qty])))
      rows.show(items.length > 0 ? items.map(item => [String(item.prod_id), row(item)]) : [['none', html`<li class="muted">No items added</li>`]])
      countMoney(the('#itemsSum'), chargesOf(wizard.now, desk.hotel.facilities).items)
    },
    focus: () => focusQuietly(search),
  }
}
