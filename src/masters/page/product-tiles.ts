// Shows products as tiles to touch, with a strip of categories above them. The page decides what a tap does, and what else is on a tile.
import { the } from '../../toolkit/page/dom.ts'
import { type KeptRow, keptRows } from '../../toolkit/page/kept-rows.ts'
import { firstLetter } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { Product } from '../operations.ts'
import './product-tiles.css'

/** So many tiles are shown, and so many more after each press on "Show more". */
const STEP = 60
/** So many tiles are drawn at once, so that the first tap needn't wait. */
const FIRST = 20
/** So many follow when the browser is idle, until the window is full. The rest is drawn when the user scrolls. */
const FURTHER = 12

// ---- categories

/** The key of the category "All Items". */
export const allItems = '__all'

/** The markup for `showCategories`. */
export const categoryStrip = html`<div class="categories"><button type="button" class="edge" data-way="-1" aria-label="Earlier" tabindex="-1"><i class="bi bi-chevron-left"></i></button>
  <div></div><button type="button" class="edge" data-way="1" aria-label="Later" tabindex="-1"><i class="bi bi-chevron-right"></i></button></div>`

/** Returns a product's category; empty when it has none. */
export const categoryOf = ({ category }: Pick<Product, 'category'>) => (category ?? '').trim()
const byName = new Intl.Collator('en-IN').compare
/** Returns the categories of the products, each once, in alphabetical order. */
export const categoriesOf = (products: readonly Pick<Product, 'category'>[]) => [...new Set(products.map(categoryOf))].filter(Boolean).sort(byName)

/**
 * Lets the user pick a category in `strip`, which has the markup `categoryStrip`. Call `show` with the categories. `chosen` is the picked one, and `allItems`
 * at the start. `changed` runs after each pick, and when the picked category has disappeared.
 */
export function showCategories(strip: HTMLElement, changed: () => unknown) {
  const row = the('div', strip)
  let now = allItems
  let drawn = ''
  const choose = (category: string) => {
    now = category
    for (const tile of row.children) tile.setAttribute('aria-pressed', String((tile as HTMLElement).dataset.category === now))
    row.querySelector('[aria-pressed=true]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    changed()
  }
  const showEdges = () => {
    for (const edge of strip.querySelectorAll<HTMLElement>('.edge')) edge.hidden = row.scrollWidth <= row.clientWidth
  }
  new ResizeObserver(showEdges).observe(strip)
  row.addEventListener('click', ({ target }) => {
    const tile = (target as Element).closest<HTMLElement>('[data-category]')
    if (tile) choose(tile.dataset.category!)
  })
  row.addEventListener(
    'wheel',
    event => {
      if (Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return
      event.preventDefault()
      row.scrollLeft += event.deltaY
    },
    { passive: false },
  )
  strip.addEventListener('click', ({ target }) => {
    const way = Number((target as Element).closest<HTMLElement>('.edge')?.dataset.way)
    if (way) row.scrollBy({ left: way * row.clientWidth * 0.7, behavior: 'smooth' })
  })
  return {
    /** The key of the picked category. */
    get chosen() {
      return now
    },
    /** Picks a category; without one "All Items". */
    pick: (category = allItems) => now !== category && choose(category),
    /** Draws "All Items", the further choices in `own`, such as favourites, and the categories. */
    show(categories: readonly string[], own: Record<string, string> = {}) {
      // A Map keeps this order: an object would put a category like "18" first.
      const all = new Map([[allItems, 'All Items'], ...Object.entries(own), ...categories.map((name): [string, string] => [name, name])])
      const isGone = !all.has(now)
      if (isGone) now = allItems
      const markup = html`${[...all].map(([key, name]) => html`<button type="button" data-category="${key}" aria-pressed="${String(key === now)}">${name}</button>`)}`
      if (markup.text !== drawn) {
        row.innerHTML = drawn = markup.text
        requestAnimationFrame(showEdges) // after the layout, when the widths are known
      }
      if (isGone) changed()
    },
  }
}

// ---- tiles

/** Colours for the letters of products without a picture, dark enough on a light shade of the same colour. */
const tints = ['#8a6d1f', '#9a4a1f', '#a8325e', '#6f46a8', '#3e55b5', '#1f7a8a', '#3b7a33']
const tintOf = (name: string) => {
  let sum = 0
  for (const character of name) sum += character.codePointAt(0)!
  return tints[sum % tints.length]
}
const letter = ({ prod_name }: Product) => html`<span class="dish-picture" style="--tint: ${tintOf(prod_name)}">${firstLetter(prod_name)}</span>`
const picture = ({ picture, prod_img }: Product) =>
  html`<span class="dish-picture"><img src="${picture ?? prod_img}" alt="" loading="lazy" draggable="false"></span>`

const count = new Intl.NumberFormat('en-IN', { maximumFractionDigits: 3 })
/** Returns a price, without paise when it is in whole rupees. */
const rupees = (price: number) => (Number.isInteger(price) ? count.format(price) : money(price))

/** What the page decides about its tiles. */
interface Own<P extends Product> {
  /** The text in the corner of the picture, such as the code that users know the product by. */
  code?(product: P): string | undefined
  price(product: P): number
  /** Small buttons, shown on the tile that was touched last or is under the mouse. */
  tools?(product: P): Markup
  /** The icon of products without a picture; otherwise they have their first letter. */
  icon?: string
  /** What a tap says: "Add to bill". */
  says: string
  /** Runs when the user taps a tile. */
  pick(product: P): unknown
  /** Adds a small button to chosen products that calls `act` with "less". */
  steps?: true
  /** Runs when a small button is pressed. `does`: the button's `data-does`. */
  act?(does: string, product: P): unknown
  /** The text shown when there are no products. */
  nothing(): string | Markup
}

/** Shows products as tiles in a box. Call `show` with the products. */
export function showTiles<P extends Product>(box: HTMLElement, { code, price, tools, icon, says, pick, steps, act, nothing }: Own<P>) {
  const rows = keptRows(box)
  let products: readonly P[] = []
  let most = STEP
  let quantities: ReadonlyMap<number, number> = new Map()
  /** The products on the drawn tiles, by id. */
  let shown = new Map<number, P>()

  const noPicture = (product: P) => (icon ? html`<span class="dish-picture"><i class="bi ${icon}"></i></span>` : letter(product))
  const tile = (product: P) => {
    const qty = quantities.get(product.id) || undefined
    const known = code?.(product)
    return html`<div class="dish${qty && ' on-bill'}" data-id="${product.id}"><button type="button" class="dish-pick" title="${product.prod_name}">${
      product.picture || product.prod_img ? picture(product) : noPicture(product)
    }${known && html`<small>${known}</small>`}<span class="dish-name">${product.prod_name}</span><b>₹${rupees(price(product))}</b><span class="dish-add" title="${says}">${
      steps && !qty ? says : qty && !steps ? count.format(qty) : '+'
    }</span></button>${
      steps &&
      qty &&
      html`<span class="dish-steps"><button type="button" tabindex="-1" data-does="less" aria-label="One less">−</button><b>${count.format(qty)}</b></span>`
    }</div>`
  }
  const elementOf = (id: number) => box.querySelector<HTMLElement>(`[data-id="${id}"]`)
  const productOf = (element: Element) => shown.get(Number(element.closest<HTMLElement>('[data-id]')?.dataset.id))

  /** The id of the product whose tile has the small buttons. */
  let touched: number | undefined
  function equip(id = touched) {
    box.querySelector('.dish-tools')?.remove()
    touched = id
    const product = id !== undefined && shown.get(id)
    if (product && tools) elementOf(product.id)!.insertAdjacentHTML('beforeend', html`<span class="dish-tools">${tools(product)}</span>`.text)
  }
  function redraw(id: number) {
    const product = shown.get(id)
    if (!product) return
    const element = elementOf(id)!
    const isHere = element.contains(document.activeElement)
    rows.redraw(element, tile(product))
    if (id === touched) equip()
    if (isHere) the('.dish-pick', element).focus({ preventScroll: true }) // its button may be a new one
  }

  let rest = 0
  let drawn = 0
  const isWhole = () => drawn >= Math.min(most, products.length)
  const fillSight = () => void (box.scrollHeight <= box.clientHeight && draw(drawn + FURTHER))
  box.addEventListener('scroll', () => void (box.scrollTop > 0 && !isWhole() && draw()))
  new ResizeObserver(() => void (isWhole() || fillSight())).observe(box) // a larger window has more in sight
  function draw(count = most) {
    cancelIdleCallback(rest)
    drawn = Math.min(count, most)
    if (!isWhole()) rest = requestIdleCallback(fillSight)
    const now = products.slice(0, drawn)
    const more = isWhole() ? products.length - now.length : 0
    shown = new Map(now.map(product => [product.id, product]))
    rows.show([
      ...now.map((product): KeptRow => [String(product.id), tile(product)]),
      ...(more > 0 ? [['more', html`<button type="button" class="btn btn-quiet more-dishes">Show more (${more} more)</button>`] as const] : []),
      ...(now.length === 0 ? [['none', html`<p class="muted no-dishes">${nothing()}</p>`] as const] : []),
    ])
    if (!box.querySelector('.dish-tools')) equip() // the touched tile may have been drawn anew
  }

  // A tap must not take the cursor out of the box in which the user types.
  box.addEventListener('mousedown', event => event.preventDefault())
  box.addEventListener('click', ({ target }) => {
    const element = target as Element
    if (element.closest('.more-dishes')) {
      most += STEP
      return draw()
    }
    const product = productOf(element)
    if (!product) return
    if (product.id !== touched) equip(product.id)
    const does = element.closest<HTMLElement>('[data-does]')?.dataset.does
    if (does) act?.(does, product)
    else pick(product)
  })
  // Only for a mouse: under a finger the tile must not change before the tap ends.
  box.addEventListener('pointerover', ({ target, pointerType }) => {
    const product = pointerType === 'mouse' && productOf(target as Element)
    if (product && product.id !== touched) equip(product.id)
  })
  box.addEventListener(
    'error',
    ({ target }) => {
      const failed = (target as Element).closest('.dish-picture')
      const product = failed && productOf(failed)
      if (product) failed.outerHTML = noPicture(product).text
    },
    true,
  )

  return {
    /** Draws the products. `anew`: they answer a new search, so the list begins at its top; otherwise it stays scrolled, and equal tiles aren't drawn again. */
    show(found: readonly P[], { anew = false } = {}) {
      products = found
      if (anew) {
        most = STEP
        box.scrollTop = 0
      }
      draw(anew ? FIRST : Math.max(drawn, FIRST))
    },
    /** Shows the quantities on the bill, by product id. Only tiles whose quantity has changed are drawn again. */
    mark(now: ReadonlyMap<number, number>) {
      const before = quantities
      quantities = now
      for (const id of new Set([...before.keys(), ...now.keys()])) if (now.get(id) !== before.get(id)) redraw(id)
    },
    /** Draws the small buttons again, when `tools` would return others. */
    equip: () => equip(),
  }
}
