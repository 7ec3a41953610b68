// The tab with the dishes of the menu. A chosen dish opens in the form beside them.
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { type KeptRow, keptRows } from '../../toolkit/page/kept-rows.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { exactMoney } from '../../toolkit/rules/inr.ts'
import { explained } from '../../toolkit/rules/operations.ts'
import { type FoodType, foodTypes, type MenuProductRow } from '../rules/menu.ts'
import { dishForm, dishPane, dishPicture } from './dish-form.ts'

/**
 * The key of each filter is also the data-food value of its button. A food type with code 2 would
 * become "type2" and hold for rows whose type is 2. Object.entries() gives the codes as text,
 * hence Number(code).
 */
const filters: Record<string, { text: string; holds: (type: number) => boolean }> = {
  all: { text: 'All', holds: () => true },
  none: { text: 'Not set', holds: type => type === 0 },
  ...Object.fromEntries(Object.entries(foodTypes).map(([code, text]) => [`type${code}`, { text, holds: (type: number) => type === Number(code) }])),
}

export const productsPane = html`<div class="menu-list"><div class="menu-line"><input type="search" class="form-control" id="dishSearch" placeholder="Search product" autocomplete="off"><span class="muted" id="dishCount"></span></div>
    <div class="tabs" role="group" aria-label="Food type">${Object.entries(filters).map(([name, { text }]) => html`<button type="button" class="tab" data-food="${name}">${text}</button>`)}</div>
    <div class="sheet dish-rows" id="dishRows"></div></div>
  ${dishPane}`

/**
 * A dish without a food type counts as 0. The "Not set" filter looks for that value, and
 * foodMark() draws nothing for it.
 */
const typeOf = ({ food_type }: Pick<MenuProductRow, 'food_type'>) => food_type ?? 0
const foodMark = (type: number) => type > 0 && html`<i class="food food-${type}" title="${foodTypes[type as FoodType]}"></i>`

/** `isMarked`: the arrow keys have reached this dish, or it is open. */
const dishRow = (dish: MenuProductRow, isMarked: boolean) => {
  // A missing price becomes false and is filtered out below together with its dot. A price of 0 is
  // still shown.
  const price = dish.prod_price !== null && `₹${exactMoney(dish.prod_price)}`
  // The rows are left out of the Tab order, because the arrow keys reach them from the search box.
  return html`<button type="button" tabindex="-1" class="dish-row ${isMarked && 'current'}" data-dish="${dish.prod_id}">${dishPicture(dish.image_url)}
      <span>${foodMark(typeOf(dish))}<b>${dish.prod_name}</b><small class="muted">${[price, dish.brand_name].filter(Boolean).join(' · ')}</small></span>
      ${dish.is_available === 0 && html`<span class="badge-soft warn">Not available</span>`}${dish.has_details && html`<i class="bi bi-check2 good" title="Menu details filled"></i>`}</button>`
}
/** The rows of the dishes, with a heading before each category. */
function rowsOf(dishes: readonly MenuProductRow[], marked: number | undefined): KeptRow[] {
  // Counted before the rows are made, since a heading needs the total of its category before the
  // dishes that follow it.
  const many = new Map<string, number>()
  for (const { category } of dishes) many.set(category, (many.get(category) ?? 0) + 1)
  return dishes.flatMap((dish, place) => {
    const { category, prod_id } = dish
    const row: KeptRow = [String(prod_id), dishRow(dish, prod_id === marked)]
    // A heading is added wherever the category differs from the dish before, so the dishes must
    // arrive grouped by category. Categories A, A, B give heading A, two dishes, heading B, one
    // dish. The first dish has none before it, so it gets a heading even when its category is
    // empty.
    if (category === dishes[place - 1]?.category) return [row]
    return [[`group ${category}`, html`<h3>${category || 'No category'} <span class="muted">${many.get(category)}</span></h3>`], row]
  })
}

/** Connects the tab with the dishes and the form for their details. Returns the function that reads the dishes and shows them. */
export function menuProducts() {
  const search = the<HTMLInputElement>('#dishSearch')
  const rows = keptRows(the('#dishRows'))
  let listed: readonly MenuProductRow[] = []
  let failed = ''
  let filter = 'all'
  /** The id of the dish that the arrow keys have reached. */
  let marked: number | undefined
  /** `searched`: the text that the list was read for. `isAwaited`: Enter was pressed, and waits for a newer text. */
  let searched = ''
  let isAwaited = false

  // Puts the values that the form reports into the row in memory, without a new request. If the
  // dish no longer fits the chosen food type, it leaves the list with this draw.
  const form = dishForm((id, { food_type, is_available }) => {
    listed = listed.map(row => (row.prod_id === id ? { ...row, food_type, is_available, has_details: true } : row))
    draw()
  })
  const shown = () => listed.filter(row => filters[filter]!.holds(typeOf(row)))

  function draw() {
    const dishes = shown()
    the('#dishCount').textContent = failed ? '' : counted(dishes.length, 'product')
    for (const button of document.querySelectorAll<HTMLElement>('[data-food]')) {
      button.classList.toggle('active', button.dataset.food === filter)
      button.ariaPressed = String(button.dataset.food === filter)
    }
    if (failed || dishes.length === 0) return rows.show([['', html`<p class="muted nothing-here">${failed || 'No products found.'}</p>`]])
    rows.show(rowsOf(dishes, marked))
  }

  // The first function asks the server, the second puts the result on the page. The text travels
  // with the rows, because the user may have typed on in the meantime and "searched" must name the
  // text these rows belong to.
  const read = latest(
    async () => {
      const text = search.value.trim()
      try {
        return { text, rows: await must('listMenuProducts', { search: text }), why: '' }
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error
        // Unlike an empty result, a failure carries a reason, which draw() shows in place of "No
        // products found."
        return { text, rows: [], why: explained(error.message) || 'Could not load products' }
      }
    },
    ({ text, rows, why }) => {
      searched = text
      listed = rows
      failed = why
      // The mark returns to the dish that is open in the form if the new list has it. Otherwise
      // nothing is marked, and the next arrow key starts at the first dish.
      marked = rows.find(({ prod_id }) => prod_id === form.openId)?.prod_id
      draw()
      if (isAwaited) openMarked()
    },
  )

  async function open(id: number) {
    // When the form doesn't change to this dish, the mark stays where it was.
    if (!(await form.show(id))) return
    marked = id
    draw()
  }

  /** Marks the next or previous dish, at first the first one. It stops at both ends. */
  function step(by: number) {
    const dishes = shown()
    const at = dishes.findIndex(({ prod_id }) => prod_id === marked)
    // With nothing marked, "at" is -1, so both arrow keys lead to place 0. With 5 dishes, a step
    // down from place 4 gives min(5, 4) and stays. An empty list gives place -1, which holds no
    // dish, so the mark is cleared.
    marked = dishes[Math.min(Math.max(at + by, 0), dishes.length - 1)]?.prod_id
    draw()
    // Has to follow draw(), which gives the class "current" to the newly marked row.
    the('#dishRows').querySelector('.current')?.scrollIntoView({ block: 'nearest' })
  }

  function openMarked() {
    isAwaited = false
    // The marked dish may be hidden by the food type filter; then the first visible one opens.
    const dish = shown().find(({ prod_id }) => prod_id === marked) ?? shown()[0]
    if (dish) void open(dish.prod_id)
  }

  let typing: ReturnType<typeof setTimeout>
  search.addEventListener('input', () => {
    clearTimeout(typing)
    // Waits for a pause of 250 ms, so that fast typing or a scanner causes one request and not one
    // for each character.
    typing = setTimeout(() => void read(), 250)
  })
  the('#dishRows').addEventListener('click', ({ target }) => {
    const { dish } = (target as Element).closest<HTMLElement>('[data-dish]')?.dataset ?? {}
    if (dish) void open(Number(dish))
  })
  the('.menu-list .tabs').addEventListener('click', ({ target }) => {
    // A click between the buttons has no data-food and leaves the filter as it is.
    filter = (target as HTMLElement).dataset.food ?? filter
    draw()
  })
  const inSearch = () => document.activeElement === search
  addKeys([
    { key: 'ArrowDown', when: inSearch, act: () => step(1) },
    { key: 'ArrowUp', when: inSearch, act: () => step(-1) },
    {
      key: 'Enter',
      when: inSearch,
      act() {
        // When the list already belongs to the typed text, Enter opens a dish at once. Otherwise
        // it would open one from the older list, so it is remembered in isAwaited until read() has
        // drawn the new rows. The waiting timer is dropped, as the read starts right here.
        if (search.value.trim() === searched) return openMarked()
        isAwaited = true
        clearTimeout(typing)
        void read()
      },
    },
  ])
  return read
}
