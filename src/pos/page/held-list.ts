// The held orders: the latest in a row below the tiles, where one tap opens an order, and all of them in a pop-up above the order.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { type KeptRow, keptRows } from '../../toolkit/page/kept-rows.ts'
import { atEnd } from '../../toolkit/page/lifetime.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { HeldOrders } from '../operations.ts'
import type { HeldOrder } from '../rules/held-order.ts'
import { aboutRow, type HeldRow, heldRows, shortAboutRow } from '../rules/held-rows.ts'
import { dining } from './dining.ts'
import { mode } from './mode.ts'

const AGAIN_MS = 30_000

/** The last answer about held orders. The next order begins with it. */
let known: HeldOrders = { here: [], shared: [], gone: [], online: true }
/** Counts the orders that were put aside or given up here: an answer that was asked for before doesn't know of them. */
let changes = 0
function know(now: HeldOrders) {
  known = now
  // Where another counter has changed an order, the server knows its table.
  const orders = now.here.flatMap(({ entry, refused }) => (refused && now.shared.some(({ hold_key }) => hold_key === entry.key) ? [] : entry))
  void dining.keep(orders, now.gone) // so that the floor shows their guests, too
}

const tag = (text: string, title = '') => html`<span class="badge-soft warn" title="${title}">${text}</span>`
const amount = ({ total }: HeldRow) => html`<span class="pos-held-amt">₹${money(total)}</span>`

const short = (row: HeldRow): KeptRow => [
  row.key,
  html`<button type="button" class="pos-held-row" data-held="${row.key}" tabindex="-1" title="${row.openedBy && `Opened by ${row.openedBy}`}"><b>${row.table || row.customer}</b>${amount(row)}<small>${shortAboutRow(row)}</small></button>`,
]
const whole = (row: HeldRow): KeptRow => [
  row.key,
  html`<div class="pos-held"><button type="button" class="pos-held-row" data-held="${row.key}"><span><b>${row.party}</b>${row.customer !== row.party && ` ${row.customer}`}
    ${row.isRefused ? tag('refused') : row.isHere && tag('not synced', 'Saved on this PC only — goes online on the next sync')}${row.openedBy && tag(`Opened by ${row.openedBy}`)}${row.table && html` <span class="badge-soft">${row.table}</span>`}</span
    >${amount(row)}<small>${aboutRow(row)}${row.why && html` · <span class="bad">${row.why}</span>`}</small></button
    ><button type="button" class="icon-row" data-discard="${row.key}" title="Discard"><i class="bi bi-trash"></i></button></div>`,
]

interface Does {
  /** The key of the held order that is on the bill. */
  openKey: () => string | undefined
  resume: (key: string) => unknown
  discard: (key: string) => unknown
}

export type HeldList = ReturnType<typeof showHeldList>

/**
 * Shows the held orders. Call `refresh` for the first reading; further ones follow every 30 seconds. A tap calls `resume` or `discard` with the
 * order's key.
 */
export function showHeldList({ openKey, resume, discard }: Does) {
  const popover = the('#posHeldPop')
  const button = the('#posHeldBtn')
  const [strip, all] = [keptRows(the('.held-strip')), keptRows(the('div', popover))]
  /** Returns all held orders but the one on the bill. */
  const rows = () => heldRows(known, openKey())
  /** The text for an empty list. Without the server, orders of other counters can't be read. */
  const emptyText = () => (known.online ? 'Nothing on hold' : 'Orders of other counters can’t be read now')

  /** Draws the list without reading it. */
  function draw() {
    const now = rows()
    const count = the('b', button)
    count.hidden = now.length === 0
    count.textContent = String(now.length)
    the('#posOffline').hidden = known.online
    strip.show(now.map(short))
    all.show(now.length > 0 ? now.map(whole) : [['', html`<p class="muted">${emptyText()}</p>`]])
  }

  let reading: Promise<void> | undefined
  /** Reads the list now, and draws it. */
  const refresh = () => (reading ??= read().finally(() => (reading = undefined)))
  async function read(): Promise<void> {
    const before = changes
    const now = await ask('getHeldOrders')
    if (changes !== before) return read()
    know(now.online ? now : { ...known, here: now.here, gone: now.gone, online: false })
    draw()
  }
  const timer = setInterval(() => mode.isOn && !document.hidden && void refresh(), AGAIN_MS)
  atEnd(() => clearInterval(timer))
  draw()

  const show = (isOpen: boolean) => {
    popover.hidden = !isOpen
    button.ariaExpanded = String(isOpen)
    if (isOpen) void refresh()
  }
  button.addEventListener('click', () => show(popover.hidden === true))
  for (const place of [the('.held-strip'), popover])
    place.addEventListener('click', ({ target }) => {
      const { held, discard: given } = (target as Element).closest<HTMLElement>('[data-held], [data-discard]')?.dataset ?? {}
      if (held) resume(held)
      if (given) discard(given)
    })

  const without = (key: string) => ({
    here: known.here.filter(({ entry }) => entry.key !== key),
    shared: known.shared.filter(({ hold_key }) => hold_key !== key),
  })
  return {
    refresh,
    draw,
    rows,
    emptyText,
    find: (key: string) => rows().find(row => row.key === key),
    closePopup: () => show(false),
    /** Adds an order that waits on this PC, before the server knows it. The next `draw` shows it. */
    add(entry: HeldOrder) {
      changes++
      const { here, shared } = without(entry.key)
      know({ ...known, here: [{ entry }, ...here], shared })
    },
    remove(key: string) {
      changes++
      know({ ...known, ...without(key) })
      draw()
      if (rows().length === 0) show(false)
    },
  }
}
