// The customers in the form of a beat: on the left all customers, to be searched and added, on the right those of the beat in the order of the visits.
import { phoneOf, supplier } from '../../masters/rules/party.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { grouped } from '../../toolkit/rules/inr.ts'
import { nameSearch } from '../../toolkit/rules/names.ts'
import type { BeatCustomer, SavedBeat } from '../operations.ts'
import { moved, withAdded } from '../rules/beat-form.ts'
import { iconButton, rowPlace } from './tab-parts.ts'

const mostShown = 300
const rowsAtOnce = 20
/** Adding more customers than this at once needs a yes. */
const manyAtOnce = 30
type Listed = Pick<BeatCustomer, 'id' | 'cus_name' | 'cus_city' | 'cus_phone'> & Partial<BeatCustomer>

export const customersMarkup = html`<section class="beat-shops"><h3>Customers in this beat</h3>
      <div><p><b>All customers</b><input type="search" class="form-control" id="shopSearch" placeholder="Search name / city / phone — Enter adds" aria-label="Search name / city / phone" autocomplete="off"><button type="button" class="btn btn-row" id="addAllBtn">Add all</button></p>
        <ul id="shops" tabindex="-1"></ul></div>
      <div><p><b>Visit order</b> <span class="badge-soft" id="chosenCount"></span><span class="muted">↑ ↓ to reorder</span></p><ol id="chosen" tabindex="-1"></ol></div></section>`

const about = (customer: Listed) => [customer.cus_city, phoneOf(customer), customer.cus_cat === supplier && 'supplier'].filter(Boolean).join(' · ')

/**
 * Shows customers in `list`, one of them marked. Returns `show`, which shows others; it marks the first when `isAnew`, else the one in the same place. `step`
 * moves the mark down (1) or up (-1), `current` returns the marked row.
 */
function offeredList(list: HTMLElement) {
  let marked = 0
  /** The customers, and how many of them have a row. More rows are built as the user comes near the last one. */
  let found: readonly BeatCustomer[] = []
  let built = 0
  const end = Object.assign(document.createElement('li'), { className: 'nothing' })
  const nearEnd = new IntersectionObserver(([last]) => last!.isIntersecting && built < Math.min(found.length, mostShown) && build(), {
    root: list,
    rootMargin: '200px',
  })
  function build() {
    const from = built
    built = Math.min(found.length, mostShown, built + rowsAtOnce)
    const rows = html`${found
      .slice(from, built)
      .map(
        (customer, place) =>
          html`<li data-id="${customer.id}" class="${from + place === marked && 'current'}"><span>${customer.cus_name} <small>${about(customer)}</small></span><button type="button" class="icon-row" tabindex="-1" data-add title="Add" aria-label="Add ${customer.cus_name}"><i class="bi bi-plus-lg"></i></button></li>`,
      )}`
    end.remove()
    list.insertAdjacentHTML('beforeend', rows.text)
    const more = found.length - mostShown
    const isWhole = built >= Math.min(found.length, mostShown)
    end.textContent =
      found.length === 0 ? 'No customer found.' : !isWhole ? 'Loading more…' : more > 0 ? `${grouped(more)} more — type to narrow the list.` : ''
    if (end.textContent) list.append(end)
    nearEnd.disconnect()
    if (!isWhole) nearEnd.observe(end)
  }
  function mark(place: number) {
    if (place >= built && built < Math.min(found.length, mostShown)) build()
    const rows = [...list.querySelectorAll('[data-id]')]
    marked = Math.max(0, Math.min(place, rows.length - 1))
    for (const [at, row] of rows.entries()) row.classList.toggle('current', at === marked)
    rows[marked]?.scrollIntoView({ block: 'nearest' })
  }
  return {
    show(customers: readonly BeatCustomer[], isAnew: boolean) {
      found = customers
      marked = isAnew ? 0 : Math.max(0, Math.min(marked, found.length - 1, mostShown - 1))
      built = 0
      list.innerHTML = ''
      build()
      while (built <= marked && built < found.length) build()
    },
    step: (by: 1 | -1) => mark(marked + by),
    current: () => list.querySelector<HTMLElement>('.current'),
  }
}

/**
 * Lets the user choose a beat's customers and their order. `form` must contain `customersMarkup`. `all`: the customers to choose from. Call `show` with the
 * saved customers of a beat.
 */
export function beatCustomers(form: HTMLElement, all: readonly BeatCustomer[], changed: () => void) {
  const box = (id: string) => the(`#${id}`, form)
  const search = the<HTMLInputElement>('#shopSearch', form)
  const known = new Map<number, Listed>(all.map(customer => [customer.id, customer]))
  const find = nameSearch(
    all,
    ({ cus_name }) => cus_name,
    ({ cus_name, cus_city, cus_phone, cus_addr }) => [cus_name, cus_city, cus_phone, cus_addr].join(' '),
  )
  const offered = offeredList(box('shops'))
  let customers: number[] = []
  /** Those of the beat when the form was opened. */
  let opened: number[] = []

  function available() {
    const taken = new Set(customers)
    const typed = search.value.trim()
    const hits = typed ? new Set(find(typed)) : undefined
    return all.filter(customer => !taken.has(customer.id) && (hits?.has(customer) ?? true))
  }
  const drawShops = (isAnew = false) => offered.show(available(), isAnew)
  function drawChosen() {
    box('chosenCount').textContent = grouped(customers.length)
    box('chosen').innerHTML = html`${customers.map((id, place) => {
      const { cus_name, cus_city } = known.get(id) ?? { cus_name: `Customer ${id}`, cus_city: '' }
      return html`<li data-place="${place}"><b>${place + 1}</b><span>${cus_name} <small>${cus_city}</small></span>${iconButton('up', 'Move up', 'bi-arrow-up', place === 0)}${iconButton('down', 'Move down', 'bi-arrow-down', place === customers.length - 1)}${iconButton('remove', 'Remove', 'bi-x-lg')}</li>`
    })}${customers.length === 0 && html`<li class="nothing">Add customers from the left — the order here is the visit order.</li>`}`.text
  }
  function choose(now: number[]) {
    customers = now
    changed()
    drawShops()
    drawChosen()
  }
  function add(row: HTMLElement | null) {
    if (!row) return
    choose([...customers, Number(row.dataset.id)])
    search.select() // the next name takes the place of this one
    box('chosen').lastElementChild?.scrollIntoView({ block: 'nearest' })
  }
  search.addEventListener('input', () => drawShops(true))
  box('shops').addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-add]')) add((target as Element).closest<HTMLElement>('[data-id]'))
  })
  box('chosen').addEventListener('click', ({ target }) => {
    const act = (target as Element).closest<HTMLElement>('button')?.dataset
    const place = rowPlace(target)
    if (!act) return
    const button = (place: number, which: string) => box('chosen').querySelector<HTMLButtonElement>(`[data-place="${place}"] ${which}`)
    if ('remove' in act) {
      choose(customers.toSpliced(place, 1))
      return (button(place, '[data-remove]') ?? button(place - 1, '[data-remove]') ?? search).focus()
    }
    const by = 'up' in act ? -1 : 1
    choose(moved(customers, place, by))
    const same = button(place + by, `[data-${by < 0 ? 'up' : 'down'}]:enabled`)
    ;(same ?? button(place + by, 'button:enabled'))?.focus() // at either end of the list that arrow is off
  })
  box('addAllBtn').addEventListener('click', async () => {
    const ids = available().map(({ id }) => id)
    if (ids.length > manyAtOnce && !(await ui.ask({ title: `Add all ${grouped(ids.length)} customers?`, yes: 'Add all', no: 'Cancel' }))) return
    choose([...customers, ...ids])
  })

  const inSearch = () => !topModal() && document.activeElement === search
  addKeys([
    { key: 'Enter', when: inSearch, act: () => add(offered.current()) },
    { key: 'ArrowDown', when: inSearch, act: () => offered.step(1) },
    { key: 'ArrowUp', when: inSearch, act: () => offered.step(-1) },
  ])

  return {
    show(saved: SavedBeat['customers']) {
      for (const { cus_id, ...customer } of saved) if (!known.has(cus_id)) known.set(cus_id, { id: cus_id, ...customer })
      customers = opened = saved.map(({ cus_id }) => cus_id)
      search.value = ''
      drawShops(true)
      drawChosen()
    },
    /** Returns the chosen customers in their order. `now`: those that the beat has on the server, where a salesman may have added some meanwhile. */
    customerIds: (now: SavedBeat['customers']) =>
      withAdded(
        customers,
        opened,
        now.map(({ cus_id }) => cus_id),
      ),
  }
}
