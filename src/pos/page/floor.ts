// The floor: the tables by area, with their guests and what these need. It covers the bill, and stays from one bill to the next.
import type { Seat } from '../../billing/rules/sales-invoice.ts'
import { worksInPopups } from '../../frame/page/standard-keys.ts'
import { the } from '../../toolkit/page/dom.ts'
import { viewChanged } from '../../toolkit/page/double-tap.ts'
import type { KeptRow } from '../../toolkit/page/kept-rows.ts'
import { keyName } from '../../toolkit/page/key-name.ts'
import { addKeys, consume } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { isAsking } from '../../toolkit/page/type-ahead.ts'
import { focusAfterMessage, ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { arrangedAreas, cardsOf, fitsFilter, floorRows, floorSummary, type OwnParty, type Pill, rupee, takeaway } from '../rules/floor.ts'
import { byArea } from '../rules/tables.ts'
import { dining } from './dining.ts'
import { areaDrawer, areaHead, type CardArea, cardKeys, tableCard } from './table-cards.ts'
import './floor.css'

const REFRESH_MS = 15_000
const HOLD_MS = 550
/** The bill that opens the floor is created after the tables are known: the page waits so many milliseconds more for it. */
const SOON_MS = 300
/** After a long press no tap counts for so many milliseconds, for the finger is still to be lifted. */
const QUIET_MS = 800
const SLIP_PX = 12
const ORDER = 'nivra_pos_floor_order'

/** What the floor asks of the bill on the screen, and tells it. */
export interface FloorDoes {
  own(): OwnParty | undefined
  /** The table from which an order is being moved; undefined when none is. */
  source(): Seat | undefined
  pickTable(id: number, asks?: boolean): unknown
  pickParty(id: number, party: number): unknown
  takeaway(): unknown
  /** Takes a typed or scanned text that is the name of no table. */
  scanned(code: string): unknown
  /** Leads back to billing without touch. */
  leave(): unknown
  closed(): unknown
}
let does: FloorDoes

const markup = html`<section class="floor" id="posFloor" aria-label="Tables" data-no-unsaved>
  <div class="page-head"><h1></h1><span class="muted" id="floorState"></span><div class="tabs" id="floorPills"></div>
    <div class="head-boxes"><input type="search" class="form-control" id="floorSearch" placeholder="Search table / area" aria-label="Search table / area" autocomplete="off"
      ><button type="button" class="btn btn-quiet" data-does="arrange" title="Arrange which floor shows first (saved on this PC)">Arrange</button
      ><button type="button" class="btn btn-quiet" data-does="refresh" title="Refresh" aria-label="Refresh"><i class="bi bi-arrow-clockwise"></i><span> Refresh</span></button
      ><button type="button" class="btn btn-quiet" data-does="standard" title="Back to Standard billing (ALT+L)">Standard</button
      ><button type="button" class="btn btn-quiet" data-does="close" title="Close (Esc)" aria-label="Close"><i class="bi bi-x-lg"></i></button></div></div>
  <div class="areas" tabindex="-1"></div></section>`

function stored(): string[] {
  try {
    const found = JSON.parse(localStorage.getItem(ORDER) ?? '[]')
    return Array.isArray(found) ? found : []
  } catch {
    return []
  }
}

let element: HTMLElement | undefined
let drawAreas: ReturnType<typeof areaDrawer>
let isOpen = false
let pill: Pill = 'all'
let scrolled = 0
/** Closes what covers the tables, such as the choice of a waiter. Undefined when nothing does. */
let over: (() => void) | undefined

const box = () => the<HTMLInputElement>('#floorSearch', element)
const cards = () => [...element!.querySelectorAll<HTMLElement>('.areas:not([hidden]) :is(.table-card, .takeaway), .waiter-card')]
/** True when the floor is open and no message covers it. */
const isFree = () => isOpen && !topModal() && !isAsking()

const start = html`<button type="button" class="takeaway"><i class="bi bi-bag"></i><b>Takeaway / Parcel Order</b><span class="muted">Direct counter sale without assigning a table</span><b class="act">Start</b></button>`

function sections(): CardArea[] {
  const rows = floorRows(dining.now, does.own())
  const shown = rows.filter(row => fitsFilter(row, pill, box().value))
  const away: CardArea = { key: takeaway, head: start }
  if (shown.length === 0) return [away, { key: '', head: html`<p class="muted none">No table matches.</p>` }]
  const all = byArea(rows.map(row => ({ ...row, area: row.table.area })))
  return arrangedAreas(
    all.map(({ area }) => area),
    stored(),
  ).flatMap((key): CardArea[] => {
    if (key === takeaway) return [away]
    const { tables } = all.find(({ area }) => area === key)!
    const passing = tables.filter(({ table }) => shown.some(row => row.table === table))
    if (passing.length === 0) return []
    const free = tables.filter(({ isTaken }) => !isTaken).length
    const head = areaHead(key, tables[0]!.table.price_amt, price => `${price} on every item on this floor`, `${free} free · ${tables.length} total`)
    const drawn = passing.flatMap(row => cardsOf(dining.now, row).map((card): KeptRow => [`${card.table.id}/${card.party ?? ''}`, tableCard(card)]))
    return [{ key, head, cards: drawn }]
  })
}

const drawnHead = new WeakMap<Element, string>()
function put(place: Element, { text }: Markup) {
  if (drawnHead.get(place) === text) return
  drawnHead.set(place, text)
  place.innerHTML = text
}

function draw() {
  if (!isOpen) return
  const here = document.activeElement as HTMLElement
  const { pill: onPill, table } = element!.contains(here) ? here.dataset : {}
  const { all, free, taken, amount } = floorSummary(floorRows(dining.now, does.own()))
  const source = does.source()
  the('h1', element).textContent = source ? `Shift ${source.tableName} to…` : 'Select a table'
  element!.classList.toggle('shifting', source !== undefined)
  const state = dining.isLive
    ? html`Live · <b>${taken}/${all}</b> occupied · <b>${rupee(amount)}</b>`
    : html`<span class="badge-soft warn">Server not reachable — orders may be missing</span>`
  put(the('#floorState', element), state)
  const pills: [Pill, string][] = [
    ['all', `All ${all}`],
    ['free', `${free} Free`],
    ['taken', `${taken} Occupied`],
  ]
  const tab = ([name, text]: (typeof pills)[number]) =>
    html`<button type="button" class="tab${name === pill && ' active'}" data-pill="${name}" aria-pressed="${String(name === pill)}">${text}</button>`
  put(the('#floorPills', element), html`${pills.map(tab)}`)
  drawAreas(sections())
  // What was drawn anew gets the cursor back: a pill, or a table, which has new cards when its parties have changed.
  const back = onPill ? `[data-pill="${onPill}"]` : table && `.areas [data-table="${table}"]`
  if (back && document.activeElement === document.body) element!.querySelector<HTMLElement>(back)?.focus()
}
dining.whenTold(draw)

async function arrange() {
  let names = arrangedAreas(
    byArea(dining.now.tables).map(({ area }) => area),
    stored(),
  )
  const nameOf = (key: string) => (key === takeaway ? 'Takeaway / Parcel Order' : key)
  const step = (place: number, by: -1 | 1, says: string, icon: string, isEnd: boolean) =>
    html`<button type="button" class="icon-row given" data-stays data-place="${place}" data-by="${by}" title="${says}" aria-label="${`${says}: ${nameOf(names[place]!)}`}"${isEnd && html` disabled`}><i class="bi ${icon}"></i></button>`
  const list = () =>
    html`${names.map((key, place) => html`<li><span>${nameOf(key)}</span>${step(place, -1, 'Move up', 'bi-arrow-up', place === 0)}${step(place, 1, 'Move down', 'bi-arrow-down', place === names.length - 1)}</li>`)}`
  const answer = await ui.form<'save' | 'reset'>({
    title: 'Arrange Floors',
    content: html`Set which one shows first on this screen. Saved on this PC only.<ol class="arrange-floors">${list()}</ol><button type="button" class="btn btn-quiet" value="reset">Reset</button>`,
    opened(popup) {
      const rows = the('.arrange-floors', popup)
      rows.addEventListener('click', ({ target }) => {
        const { place, by } = (target as Element).closest<HTMLElement>('[data-by]')?.dataset ?? {}
        if (!by) return
        const [from, to] = [Number(place), Number(place) + Number(by)]
        names = names.with(from, names[to]!).with(to, names[from]!)
        rows.innerHTML = list().text
        const buttons = [...rows.children[to]!.querySelectorAll('button')]
        ;(buttons.find(button => button.dataset.by === by && !button.disabled) ?? buttons.find(button => !button.disabled))?.focus()
      })
    },
    read: (_popup, pressed) => (pressed?.value === 'reset' ? 'reset' : 'save'),
    yes: 'Save',
    no: 'Cancel',
  })
  if (!answer) return
  try {
    if (answer === 'save') localStorage.setItem(ORDER, JSON.stringify(names))
    else localStorage.removeItem(ORDER)
  } catch (error) {
    console.error(error)
  }
  draw()
}

const actions: Record<string, () => unknown> = {
  arrange,
  refresh: dining.load,
  standard: () => does.leave(),
  close: () => floor.close(),
}

function build() {
  const template = document.createElement('template')
  template.innerHTML = markup.text
  const made = template.content.firstElementChild as HTMLElement
  element = made
  const grid = the('.areas', made)
  drawAreas = areaDrawer(grid)
  grid.addEventListener('scroll', () => void (scrolled = grid.scrollTop))

  /** When the mouse or a finger last came down, and when a long press last opened something. */
  let [downAt, openedAt] = [0, Number.NEGATIVE_INFINITY]
  const isQuiet = () => performance.now() < openedAt + QUIET_MS
  document.addEventListener('pointerdown', () => void (downAt = performance.now()), true)
  // Lifting the finger after a long press must press nothing in what has opened below it.
  document.addEventListener('click', event => event.detail > 0 && downAt < openedAt && consume(event), true)
  let holding: { timer: ReturnType<typeof setTimeout>; x: number; y: number } | undefined
  const letGo = () => void clearTimeout(holding?.timer)
  const cardAt = (target: EventTarget | null) => (target as Element).closest<HTMLElement>('.table-card')
  /** The id of the card's table, if a long press can choose its party. */
  const heldAt = (target: EventTarget | null) => {
    const card = dining.now.multi_party && !does.source() ? cardAt(target) : null
    return card?.dataset.party === '' ? Number(card.dataset.table) : undefined
  }
  function ask(table: number) {
    letGo()
    if (isQuiet()) return
    openedAt = performance.now()
    void does.pickTable(table, true)
  }
  grid.addEventListener('pointerdown', ({ target, button, isPrimary, clientX: x, clientY: y }) => {
    const table = button === 0 && isPrimary ? heldAt(target) : undefined
    if (table) holding = { timer: setTimeout(ask, HOLD_MS, table), x, y }
  })
  grid.addEventListener('pointermove', ({ clientX, clientY }) => holding && Math.hypot(clientX - holding.x, clientY - holding.y) > SLIP_PX && letGo())
  for (const end of ['pointerup', 'pointercancel', 'pointerleave']) grid.addEventListener(end, letGo)
  grid.addEventListener('contextmenu', event => {
    const table = heldAt(event.target)
    if (!table) return
    event.preventDefault()
    ask(table)
  })
  grid.addEventListener('keydown', event => {
    const table = (event.shiftKey && event.key === 'Enter') || event.key === 'ContextMenu' ? heldAt(event.target) : undefined
    if (!table) return
    event.preventDefault()
    void does.pickTable(table, true)
  })
  grid.addEventListener('click', ({ target }) => {
    if (isQuiet()) return
    if ((target as Element).closest('.takeaway')) return void does.takeaway()
    const { table, party } = cardAt(target)?.dataset ?? {}
    if (table) void (party ? does.pickParty(Number(table), Number(party)) : does.pickTable(Number(table)))
  })

  the('.page-head', made).addEventListener('click', ({ target }) => {
    const { pill: chosen, does: act } = (target as Element).closest<HTMLElement>('[data-pill], [data-does]')?.dataset ?? {}
    if (act) void actions[act]!()
    if (!chosen) return
    pill = chosen as Pill
    draw()
  })
  the('#floorSearch', made).addEventListener('input', draw)
  return made
}

/** Reads the floor again and again while it is visible, each time after the last answer. */
let timer: ReturnType<typeof setTimeout> | undefined
async function look() {
  clearTimeout(timer)
  if (!isOpen) return
  if (!document.hidden && !element!.classList.contains('working')) await dining.load()
  clearTimeout(timer)
  timer = setTimeout(look, REFRESH_MS)
}

document.addEventListener('visibilitychange', () => void look())

/**
 * The keys of the bill below, which don't act here: the function keys, and all with Alt except those for the side menu, Home, the list of keys and billing
 * without touch.
 */
const ofBill = /^(F([346789]|1[02])|Alt\+[^HKLM])$/

addKeys([
  {
    key: '*',
    layer: 'frame',
    when: isFree,
    act(event: KeyboardEvent) {
      const name = keyName(event)
      if (!ofBill.test(name) || worksInPopups(name)) return false // keys of add-ons work here, too
      if (name === 'F3') over?.()
    },
    keeps: ofBill,
  },
  { key: 'Escape', label: 'Back', says: 'Back to the bill', when: isFree, act: () => (over ? over() : floor.close()) },
  { key: 'F2', label: 'Search', says: 'Search tables', when: isFree, act: () => (over ? the<HTMLInputElement>('#waiterSearch') : box()).select() },
  // Enter in the search opens the table of this name, or the only one that fits. Else it leads to the first: "T2" also finds T21.
  {
    key: 'Enter',
    layer: 'popup',
    when: () => isFree() && document.activeElement?.matches('#floorSearch, #waiterSearch') === true,
    act() {
      const typed = (document.activeElement as HTMLInputElement).value.trim().toLowerCase()
      const found = cards().filter(card => !card.matches('.takeaway'))
      const named = found.filter(card => the('b', card).textContent!.toLowerCase() === typed)
      const [first, ...others] = named.length > 0 ? named : found
      if (first && others.length === 0) first.click()
      else if (first) first.focus()
      else if (!over && typed) void does.scanned(box().value.trim())
    },
  },
  ...cardKeys(cards, isFree),
])

export const floor = {
  get isOpen() {
    return isOpen
  },
  /** Connects the floor to the bill that is on the page now. */
  follow(now: FloorDoes) {
    does = now
    draw()
    if (isOpen && !over && !topModal()) focusAfterMessage(box())
  },
  /** Hides the bill because the floor will open in a moment. What is typed meanwhile isn't lost. */
  expect() {
    if (isOpen || dining.isAvailable || !dining.isExpected) return
    document.body.classList.add('floor-soon')
    void dining.first().finally(() => setTimeout(() => document.body.classList.remove('floor-soon'), SOON_MS))
  },
  /** Puts the open floor over the page of the next bill. */
  attach() {
    if (!isOpen) return
    element!.inert = false
    the('#page').append(element!)
    the('.areas', element).scrollTop = scrolled
  },
  /** Opens the floor, or ends the search if it is open. `typed`: the text that was typed before it was there. */
  open(typed = '') {
    element ??= build()
    pill = 'all'
    box().value = typed
    if (!isOpen) {
      isOpen = true
      document.body.classList.add('floor-on')
      document.body.classList.remove('floor-soon')
      viewChanged()
      floor.attach()
    }
    over?.()
    draw()
    if (!topModal()) focusAfterMessage(box())
    void look()
  },
  close() {
    if (!isOpen) return
    isOpen = false
    over?.()
    clearTimeout(timer)
    document.body.classList.remove('floor-on')
    viewChanged()
    element!.remove()
    does.closed()
  },
  /** Runs `work`; the cards take no tap meanwhile. */
  async during<T>(work: () => Promise<T>) {
    element?.classList.add('working')
    try {
      return await work()
    } finally {
      element?.classList.remove('working')
    }
  },
  draw,
  /** Removes the panel that covers the tables, if there is one. */
  uncover: () => over?.(),
  /** Covers the tables with a panel, and opens the floor if it is closed. Returns what removes the panel; `end` runs then. */
  cover(panel: HTMLElement, end: () => void) {
    if (!isOpen) floor.open()
    const [head, grid] = [the('.page-head', element), the('.areas', element)]
    head.hidden = grid.hidden = true
    element!.append(panel)
    viewChanged()
    over = () => {
      over = undefined
      head.hidden = grid.hidden = false
      panel.remove()
      viewChanged()
      grid.scrollTop = scrolled
      if (isOpen) box().select() // the user goes back to the tables, and may type the name of another one
      end()
    }
    return () => over?.()
  },
}
