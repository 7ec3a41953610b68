// The page for the restaurant's tables, by area, in the order in which the counter shows them.
import { ask, mustPatiently, unlessRefused } from '../../toolkit/page/ask.ts'
import { disabledUntil } from '../../toolkit/page/controls.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { needed } from '../../toolkit/page/needed.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import { areaOf, byArea, type DineInSettings, type DiningTable, extraOf, idsAfterMove, kinds, type Way, withAreaOrder } from '../rules/tables.ts'
import { areasPopup } from './dining-areas.ts'
import { readAreas, readTables, tableMaster } from './known-tables.ts'
import { areaDrawer, areaHead, cardKeys, tableCard } from './table-cards.ts'
import { tableForm } from './table-form.ts'
import { openTableQr, saveAllTableQrs } from './table-qr.ts'
import { runForm } from './table-run.ts'
import './table-master.css'

const switches = {
  dine_in_enabled: {
    id: 'tablesInPos',
    label: 'Show Tables in POS Billing',
    says: (on: boolean) => (on ? 'Tables will show in POS billing' : 'Tables will not show in POS billing'),
  },
  multi_party: {
    id: 'severalAtOnce',
    label: 'Allow multiple parties on one table',
    says: (on: boolean) => (on ? 'A table can now have several parties (T1-A, T1-B)' : 'One party per table'),
  },
} satisfies Record<keyof Omit<DineInSettings, 'role'>, object>
type Switch = keyof typeof switches
const names = Object.keys(switches) as Switch[]

/** True when there is a website where guests can order. */
const hasQr = !lacks('tableOrders')

show(html`<div class="page-head"><h1>Tables</h1><span class="muted" id="tableCounts"></span>
  <div class="head-boxes"><button type="button" class="btn btn-quiet" id="areasBtn">Areas / Floors<span class="key">ALT+O</span></button>
    ${hasQr && html`<button type="button" class="btn btn-quiet" id="allQrBtn" data-managers hidden>All Table QR<span class="key">ALT+Q</span></button>`}
    <button type="button" class="btn btn-quiet" id="runBtn" data-managers hidden>Bulk Create<span class="key">ALT+U</span></button>
    <button type="button" class="btn btn-primary" id="addTableBtn" data-kbd="new" data-managers hidden>Add Table<span class="key">ALT+N</span></button></div></div>
  <div class="table-line"><input type="search" class="form-control" id="tableSearch" placeholder="Search table / area" autocomplete="off">${names.map(
    name =>
      html`<div class="form-check form-switch" data-no-unsaved><input class="form-check-input" type="checkbox" role="switch" id="${switches[name].id}" disabled><label for="${switches[name].id}">${switches[name].label}</label></div>`,
  )}<div class="table-figures" id="tableFigures"></div></div>
  <div class="areas" id="tableAreas"></div>`)

const search = the<HTMLInputElement>('#tableSearch')
const drawAreas = areaDrawer(the('#tableAreas'))
const [openTable, openRun, openAreas] = [tableForm(), runForm(), areasPopup()]
const cards = () => [...the('#tableAreas').querySelectorAll<HTMLElement>('.table-card')]
const tableOf = (card: Element | null) => tableMaster.tables.find(({ id }) => id === Number((card as HTMLElement | null)?.dataset.table))
const canMove = () => tableMaster.isManager && search.value.trim() === ''

const tool = (does: string, icon: string, title: string, off = false) =>
  html`<button type="button" class="icon-row" tabindex="-1" data-does="${does}" title="${title}" ${off && html`disabled`}><i class="bi ${icon}"></i></button>`

const card = (table: DiningTable, place: number, { length }: readonly DiningTable[]) =>
  tableCard({
    table,
    classes: table.stat === 1 ? '' : 'off',
    state: html`${kinds[table.kind] ?? kinds.table}${table.stat !== 1 && html` <span class="badge-soft off">Inactive</span>`}`,
    dot: 'Active',
    buttons: html`<div class="table-tools">${
      canMove() &&
      html`${tool('earlier', 'bi-chevron-left', 'Move earlier', place === 0)}<span class="muted">#${table.sort_order}</span>${tool('later', 'bi-chevron-right', 'Move later', place === length - 1)}`
    }<span class="ms-auto"></span>${hasQr && tool('qr', 'bi-qr-code', 'QR code')}${tableMaster.isManager && tool('edit', 'bi-pencil', 'Edit')}</div>`,
  })

function draw() {
  const { tables, failed, isManager } = tableMaster
  const active = tables.filter(({ stat }) => stat === 1)
  const seats = active.reduce((sum, table) => sum + table.seats, 0)
  const areas = byArea(tables).length
  the('#tableCounts').textContent = failed ? '' : `${active.length} active · ${counted(seats, 'seat')} · ${counted(areas, 'area')}`
  const figures = { Active: active.length, Seats: seats, [areas === 1 ? 'Area' : 'Areas']: areas }
  the('#tableFigures').innerHTML = html`${!failed && Object.entries(figures).map(([name, count]) => html`<span><b>${count}</b>${name}</span>`)}`.text
  const text = search.value.trim().toLowerCase()
  const shown = tables.filter(({ table_name, area }) => [table_name, area].some(name => name.toLowerCase().includes(text)))
  const none = tables.length > 0 ? 'No table matches.' : isManager ? 'No tables yet — press Add Table or Bulk Create to set up your floor.' : 'No tables yet.'
  if (failed || shown.length === 0) return drawAreas([{ key: '', head: html`<p class="no-tables muted">${failed || none}</p>` }])
  drawAreas(
    byArea(shown).map(({ area, tables }) => {
      const guests = tables.reduce((sum, { seats }) => sum + seats, 0)
      const counts = `${counted(tables.length, 'table')} · ${counted(guests, 'seat')}`
      const head = areaHead(area, extraOf(areaOf(tableMaster.areas, area) ?? {}), price => `POS adds ${price} to every item on this floor`, counts)
      return { key: area, head, cards: tables.map((table, place) => [String(table.id), card(table, place, tables)]) }
    }),
  )
}
tableMaster.draw = () => {
  draw()
  for (const card of cards()) card.draggable = canMove()
}

/** Saves one order after the other, so that the last one counts. */
const sending = inTurn()

/** Moves a table, shows that at once, and takes it back when the server refuses. */
async function move(table: DiningTable | undefined, way: Way) {
  const ids = table && canMove() && idsAfterMove(tableMaster.tables, table, way)
  if (!ids) return
  tableMaster.tables = withAreaOrder(tableMaster.tables, ids)
  tableMaster.draw()
  cards()
    .find(card => tableOf(card)?.id === table.id)
    ?.focus()
  const { success, message } = await sending(() => ask('storeDiningTableOrder', { ids }))
  if (success) return
  await ui.alert('Could not save the order', message, 'error')
  await readTables()
}

the('#tableAreas').addEventListener('click', ({ target }) => {
  const table = tableOf((target as Element).closest('.table-card'))
  if (!table) return
  const does = (target as Element).closest<HTMLElement>('[data-does]')?.dataset.does
  if (does === 'earlier' || does === 'later') void move(table, does)
  else if (does === 'qr') void openTableQr(table, tableMaster.isManager)
  else void openTable(table)
})

let dragged: DiningTable | undefined
const marked = () => the('#tableAreas').querySelector<HTMLElement>('.before, .after')
const unmark = () => marked()?.classList.remove('before', 'after')
const areaOfCards = the('#tableAreas')
areaOfCards.addEventListener('dragstart', ({ target }) => void (dragged = tableOf(target as Element)))
// Beside the tables, too: there the mark goes.
document.addEventListener('dragover', event => {
  const card = (event.target as Element).closest<HTMLElement>('.table-card')
  const over = tableOf(card)
  unmark()
  if (!dragged || !card || over === dragged || over?.area !== dragged.area) return
  event.preventDefault() // it can be dropped here
  const { left, width } = card.getBoundingClientRect()
  card.classList.add(event.clientX > left + width / 2 ? 'after' : 'before')
})
areaOfCards.addEventListener('drop', event => {
  const card = marked()
  if (!card) return
  event.preventDefault()
  void move(dragged, { to: tableOf(card)!, after: card.classList.contains('after') })
})
areaOfCards.addEventListener('dragend', () => {
  unmark()
  dragged = undefined
})

search.addEventListener('input', () => tableMaster.draw())
the('#addTableBtn').addEventListener('click', () => void openTable())
the('#runBtn').addEventListener('click', () => void openRun())
if (hasQr) the('#allQrBtn').addEventListener('click', () => void saveAllTableQrs(tableMaster.tables))
the('#areasBtn').addEventListener('click', () => void openAreas())

const isHere = () => !topModal()
const onCard = () => isHere() && (document.activeElement?.matches('.table-card') ?? false)
const focused = () => tableOf(document.activeElement)
addKeys([
  { key: 'Alt+U', label: 'Bulk Create', when: () => isHere() && tableMaster.isManager, act: '#runBtn' },
  { key: 'Alt+Q', label: 'All Table QR', when: () => isHere() && hasQr && tableMaster.isManager, act: '#allQrBtn' },
  { key: 'Alt+O', label: 'Areas / Floors', when: isHere, act: '#areasBtn' },
  ...cardKeys(cards, isHere),
  { key: 'Enter', when: onCard, act: () => void openTable(focused()) },
  // On a card this key moves the table. Elsewhere it leads back to the last page.
  { key: 'Ctrl+ArrowLeft', layer: 'frame', when: onCard, act: () => void move(focused(), 'earlier') },
  { key: 'Ctrl+ArrowRight', when: onCard, act: () => void move(focused(), 'later') },
])

for (const name of names) {
  const box = the<HTMLInputElement>(`#${switches[name].id}`)
  box.addEventListener('change', async () => {
    const on = box.checked
    const { success, message } = await disabledUntil(box, keysWaitFor(ask('storeDineInSettings', { [name]: on })))
    if (success) return ui.toast(switches[name].says(on))
    box.checked = !on
    await ui.alert('Could not save', message, 'error')
  })
}

const read = Promise.all([unlessRefused(mustPatiently('readDineInSettings')), readAreas(), readTables()])
const [settings] = await needed(ui.busy('Please wait...', () => read))
tableMaster.isManager = settings?.role?.manager ?? false
for (const name of names)
  Object.assign(the(`#${switches[name].id}`), { checked: settings?.[name] ?? name === 'dine_in_enabled', disabled: !tableMaster.isManager })
for (const button of document.querySelectorAll<HTMLElement>('[data-managers], .new-one')) button.hidden = !tableMaster.isManager
tableMaster.draw()
