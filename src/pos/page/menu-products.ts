// The tab with the dishes of the menu, and the form for what guests read about the open dish.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { keptRows } from '../../toolkit/page/kept-rows.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { once } from '../../toolkit/page/once.ts'
import { type Field, recordForm } from '../../toolkit/page/record-form.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { explained } from '../../toolkit/rules/operations.ts'
import { type FoodType, foodTypes, inOrder, type MenuDetails, type MenuProduct, type MenuProductRow, slotFault } from '../rules/menu.ts'
import { menuTimes } from './menu-times.ts'

type Boxes = Omit<MenuDetails, 'time_slots'>

const longest = 500
const fields: Field<Boxes>[] = [
  { name: 'short_desc', label: 'Short Description', kind: 'lines', wide: 12, longest },
  {
    name: 'food_type',
    label: 'Food Type',
    kind: 'choice',
    start: null,
    wide: 6,
    options: [{ value: '', text: 'Not set' }, ...Object.entries(foodTypes).map(([code, text]) => ({ value: Number(code), text }))],
    canBeNone: true,
  },
  { name: 'is_available', label: 'Available', kind: 'switch', start: 1, wide: 6 },
  { name: 'about_item', label: 'About This Item', kind: 'lines', wide: 12 },
  { name: 'ingredients', label: 'Ingredients', kind: 'lines', wide: 6 },
  { name: 'allergen_info', label: 'Allergen Information', kind: 'lines', wide: 6 },
]
const form = recordForm(fields, { prefix: 'menu_' })

const filters: Record<string, { text: string; holds: (type: number) => boolean }> = {
  all: { text: 'All', holds: () => true },
  none: { text: 'Not set', holds: type => type === 0 },
  ...Object.fromEntries(Object.entries(foodTypes).map(([code, text]) => [`type${code}`, { text, holds: (type: number) => type === Number(code) }])),
}

export const productsPane = html`<div class="menu-list"><div class="menu-line"><input type="search" class="form-control" id="dishSearch" placeholder="Search product" autocomplete="off"><span class="muted"><b id="dishCount">0</b> products</span></div>
    <div class="tabs" role="group" aria-label="Food type">${Object.entries(filters).map(([name, { text }]) => html`<button type="button" class="tab" data-food="${name}">${text}</button>`)}</div>
    <div class="sheet dish-rows" id="dishRows"></div></div>
  <div class="menu-dish"><p class="muted nothing-here" id="noDish">Pick a product to enter what your guests read about it.</p>
    <form class="sheet" id="dishForm" autocomplete="off" novalidate hidden><div class="inner"><header id="dishHead"></header>
      ${form.line('short_desc')}<p class="said-below" id="dishLength"></p>${form.line('food_type', 'is_available')}
      <div id="dishTimes"><span class="label">Menu Times</span><div></div></div>${form.line('about_item')}${form.line('ingredients', 'allergen_info')}</div>
      <div class="form-foot"><span class="badge-soft good me-auto" id="dishSaved">Menu details saved</span><button class="btn btn-primary">Save<span class="key">ALT+S</span></button></div></form></div>`

const typeOf = ({ food_type }: Pick<MenuProductRow, 'food_type'>) => food_type ?? 0
const foodMark = (type: number) => type > 0 && html`<i class="food food-${type}" title="${foodTypes[type as FoodType]}"></i>`
const picture = (url: string) => (url ? html`<img src="${url}" alt="" loading="lazy">` : html`<span class="no-picture"></span>`)

/** Connects the tab with the dishes and the form for their details. Returns the function that reads the dishes and shows them. */
export function menuProducts() {
  const search = the<HTMLInputElement>('#dishSearch')
  const rows = keptRows(the('#dishRows'))
  const times = menuTimes(the('#dishTimes > div'))
  const element = the<HTMLFormElement>('#dishForm')
  let listed: readonly MenuProductRow[] = []
  let failed = ''
  let filter = 'all'
  /** The id of the dish that the arrow keys have reached. */
  let marked: number | undefined
  let open: MenuProduct | undefined
  /** `searched`: the text that the list was read for. `isAwaited`: Enter was pressed, and waits for a newer text. */
  let searched = ''
  let isAwaited = false
  /** The form's content when it was opened or last saved. */
  let kept = ''

  const shown = () => listed.filter(row => filters[filter]!.holds(typeOf(row)))
  const entered = () => ({ ...form.collect(), time_slots: times.read() })

  const row = (dish: MenuProductRow) => {
    const price = Number(dish.prod_price) > 0 && `₹${money(dish.prod_price)}`
    return html`<button type="button" tabindex="-1" class="dish-row ${dish.prod_id === marked && 'current'}" data-dish="${dish.prod_id}">${picture(dish.image_url)}
      <span>${foodMark(typeOf(dish))}<b>${dish.prod_name}</b><small class="muted">${[price, dish.brand_name].filter(Boolean).join(' · ')}</small></span>
      ${dish.is_available === 0 && html`<span class="badge-soft warn">Not available</span>`}${dish.has_details && html`<i class="bi bi-check2 good" title="Menu details filled"></i>`}</button>`
  }
  function draw() {
    const dishes = shown()
    the('#dishCount').textContent = String(dishes.length)
    for (const button of document.querySelectorAll<HTMLElement>('[data-food]')) {
      button.classList.toggle('active', button.dataset.food === filter)
      button.ariaPressed = String(button.dataset.food === filter)
    }
    if (failed || dishes.length === 0) return rows.show([['', html`<p class="muted nothing-here">${failed || 'No products found.'}</p>`]])
    const many = new Map<string, number>()
    for (const { category } of dishes) many.set(category, (many.get(category) ?? 0) + 1)
    rows.show(
      dishes.flatMap((dish, place) => {
        const head =
          dish.category !== dishes[place - 1]?.category &&
          ([`group ${dish.category}`, html`<h3>${dish.category || 'No category'} <span class="muted">${many.get(dish.category)}</span></h3>`] as const)
        return [...(head ? [head] : []), [String(dish.prod_id), row(dish)] as const]
      }),
    )
  }

  const read = latest(
    async () => {
      const text = search.value.trim()
      try {
        return { text, rows: await must('listMenuProducts', { search: text }), why: '' }
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error
        return { text, rows: [], why: explained(error.message) }
      }
    },
    ({ text, rows, why }) => {
      searched = text
      listed = rows
      failed = why
      marked = rows.some(({ prod_id }) => prod_id === open?.prod_id) ? open!.prod_id : undefined
      draw()
      if (isAwaited) openMarked()
    },
  )

  function follow() {
    the('#dishLength').textContent = `${form.box('short_desc').value.length}/${longest}`
    the('#dishTimes').hidden = !(form.box('is_available') as HTMLInputElement).checked
  }
  const show = once(async (prod_id: number) => {
    if (open && open.prod_id !== prod_id && JSON.stringify(entered()) !== kept) {
      const text = `The details of "${open.prod_name}" are not saved yet.`
      if (!(await ui.ask({ title: 'Discard changes?', text, yes: 'Yes, discard', no: 'No, stay', loses: true }))) return
    }
    try {
      const dish = await ui.busy('Loading…', () => must('readMenuProduct', { prod_id }))
      if (!dish) throw new Unanswered('This product no longer exists')
      open = dish
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      return ui.alert('Could not open product', error.message, 'error')
    }
    const { prod_name, category, brand_name, prod_price, image_url, details } = open
    marked = prod_id
    draw()
    the('#noDish').hidden = true
    element.hidden = false
    the('#dishHead').innerHTML =
      html`${picture(image_url)}<div><h2>${prod_name}</h2><span class="muted">${[category, brand_name].filter(Boolean).join(' · ') || 'No category'}</span></div>
      ${Number(prod_price) > 0 && html`<b class="ms-auto">₹${money(prod_price)}</b>`}`.text
    if (details) form.fill(details)
    else form.reset()
    times.put(details?.time_slots ?? [])
    the('#dishSaved').hidden = !details
    follow()
    kept = JSON.stringify(entered())
    form.focus()
  })

  const save = once(async () => {
    if (!open) return
    const { prod_id } = open
    const { time_slots, ...details } = entered()
    const fault = details.is_available && slotFault(time_slots)
    if (fault) return ui.alert('Check the menu time', fault)
    const answer = await ui.busy('Saving…', () => ask('saveMenuDetails', { prod_id, ...details, ...(details.is_available && { time_slots }) }))
    if (!answer.success) return ui.alert('Could not save', answer.message, 'error')
    if (details.is_available) times.put(inOrder(time_slots))
    kept = JSON.stringify(entered())
    the('#dishSaved').hidden = false
    listed = listed.map(row =>
      row.prod_id === prod_id ? { ...row, food_type: details.food_type, is_available: details.is_available, has_details: true } : row,
    )
    draw()
    ui.toast('Menu details saved', 'success', '', 1800)
  })

  /** Marks the next or previous dish, at first the first one. It stops at both ends. */
  function step(by: number) {
    const dishes = shown()
    const at = dishes.findIndex(({ prod_id }) => prod_id === marked)
    marked = dishes[Math.min(Math.max(at + by, 0), dishes.length - 1)]?.prod_id
    draw()
    the('#dishRows').querySelector('.current')?.scrollIntoView({ block: 'nearest' })
  }

  function openMarked() {
    isAwaited = false
    const dish = shown().find(({ prod_id }) => prod_id === marked) ?? shown()[0]
    if (dish) void show(dish.prod_id)
  }

  let typing: ReturnType<typeof setTimeout>
  search.addEventListener('input', () => {
    clearTimeout(typing)
    typing = setTimeout(() => void read(), 250)
  })
  the('#dishRows').addEventListener('click', ({ target }) => {
    const { dish } = (target as Element).closest<HTMLElement>('[data-dish]')?.dataset ?? {}
    if (dish) void show(Number(dish))
  })
  the('.menu-list .tabs').addEventListener('click', ({ target }) => {
    filter = (target as HTMLElement).dataset.food ?? filter
    draw()
  })
  for (const type of ['input', 'change']) element.addEventListener(type, follow)
  element.addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  const inSearch = () => document.activeElement === search
  addKeys([
    { key: 'ArrowDown', when: inSearch, act: () => step(1) },
    { key: 'ArrowUp', when: inSearch, act: () => step(-1) },
    {
      key: 'Enter',
      when: inSearch,
      act() {
        if (search.value.trim() === searched) return openMarked()
        isAwaited = true
        clearTimeout(typing)
        void read()
      },
    },
  ])
  return read
}
