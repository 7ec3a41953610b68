// Sums up a period on Home: the user picks the period in a filter, and a summary shows money in, money out and balances.
import type { Operations } from '../../operations.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { type Period, periods, today } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { AnswerOf, ArgsOf } from '../../toolkit/rules/operations.ts'
import type { PeriodBalances, View } from '../operations.ts'
import { balanceKeys, isBalance, periodText } from '../rules/period-sums.ts'
import type { Panel, Tile } from '../rules/tiles.ts'
import { type Shown, summary } from './home-summary.ts'
import { toolPopup } from './tool-popup.ts'
import './home-filter.css'

type Offered = NonNullable<Tile['sums']>
type Choice = Period | 'all' | 'custom'
const choices: Record<Choice, string> = {
  ...(Object.fromEntries(Object.entries(periods).map(([name, { label }]) => [name, label])) as Record<Period, string>),
  all: 'All dates',
  custom: 'Other dates',
}

/** What the user has chosen. It is kept until Home is left, also while the pop-up is closed. */
const state: { period: Choice; from: string; to: string; view: View; picked: string[] | undefined } = {
  period: 'month',
  from: '',
  to: '',
  view: 'day',
  picked: undefined,
}

let shown: Shown | undefined
let offered: () => Offered[] = () => []

const hint = (key: string, does: string) => html`<span><b>${key}</b> ${does}</span>`
const { popup, open, close, showList, showDetail } = toolPopup({
  id: 'homeFilterModal',
  name: 'homeFilter',
  title: html`Dashboard filter <small>Totals by date — the dashboard itself stays as it is</small>`,
  list: html`<div class="modal-body" id="homeFilter" data-no-unsaved></div>
<div class="modal-footer hints">${hint('Enter', 'Next')}${hint('Ctrl+Enter', 'Show')}<span id="hdfPick"><b>Alt+F12</b> Pick widgets</span>${hint('Esc', 'Close')}
<button type="button" class="btn btn-primary" id="hdfShow">Show</button></div>`,
  detail: html`<div class="modal-body" id="homeSummary"></div>
<div class="modal-footer hints">${hint('Alt+D', 'Day-wise')}${hint('Alt+M', 'Month-wise')}${hint('Ctrl+F', 'Change filter')}${hint('Esc', 'Close')}
<button type="button" class="btn btn-quiet" id="hdfChange">Change filter</button><button type="button" class="btn btn-quiet" id="hdfClose">Close</button></div>`,
  keys: {
    'Ctrl+F': () => drawAgain(false),
    'Alt+F12': () => drawAgain(true),
    'Alt+D': () => isSummary() && switchTo('day'),
    'Alt+M': () => isSummary() && switchTo('month'),
    'Ctrl+Enter': () => !isSummary() && show(),
    Enter: () => !isSummary() && goOn(),
    'Ctrl+P': () => {}, // the browser would print Home behind the pop-up
  },
})
popup.dataset.tfSkip = '' // add-ons that work on lists leave its table alone
const isSummary = () => the('#homeFilter').checkVisibility() === false

// ---- requests

const SHARED_MS = 30_000
const replies = new Map<string, Promise<{ success: boolean }>>()
type Report = 'getDashboardPeriodReport' | 'getDashboardPeriodBalances'

/** Asks once for the same arguments within half a minute: later calls share the answer, also one that is still awaited. Failures are asked again. */
function askOnce<K extends Report>(name: K, args: ArgsOf<Operations[K]>) {
  const key = JSON.stringify([name, args])
  let reply = replies.get(key)
  if (!reply) {
    const forget = () => replies.get(key) === reply && replies.delete(key)
    reply = (ask as (name: K, args: unknown) => Promise<{ success: boolean }>)(name, args)
    reply.then(({ success }) => (success ? setTimeout(forget, SHARED_MS) : forget()), forget)
    replies.set(key, reply)
  }
  return reply as Promise<AnswerOf<Operations[K]>>
}

// ---- the filter

const box = (id: string) => the<HTMLInputElement>(`#${id}`)
const period = () => the<HTMLSelectElement>('#hdfPeriod')
const chosen = () => ({ period: period().value as Choice, view: the<HTMLSelectElement>('#hdfView').value as View })
const ticks = () => [...the('#homeFilter').querySelectorAll<HTMLInputElement>('[type=checkbox]')]
const panels: Panel[] = ['Money in', 'Money out', 'Balances']

const widgetRow = (picked: string[]) => html`<div class="widgets"><label>Widgets</label><small>Space ticks / unticks ·
<button type="button" data-tick="1">All</button> <button type="button" data-tick="">None</button></small>
${panels.map(
  panel =>
    html`<div><b>${panel}</b>${offered()
      .filter(([, own]) => own === panel)
      .map(
        ([key, , label]) =>
          html`<label class="form-check"><input class="form-check-input" type="checkbox" value="${key}"${picked.includes(key) && html` checked`}> ${label}</label>`,
      )}</div>`,
)}</div>`

function drawFilter(withWidgets: boolean) {
  const options = (all: Record<string, string>, chosen: string) =>
    html`${Object.entries(all).map(([value, label]) => html`<option value="${value}"${value === chosen && html` selected`}>${label}</option>`)}`
  if (withWidgets) state.picked ??= offered().map(([key]) => key)
  the('#homeFilter').innerHTML =
    html`<label for="hdfPeriod">Period</label><select class="form-select" id="hdfPeriod" data-no-search="true">${options(choices, state.period)}</select>
<label for="hdfFrom">From – To</label><span><input type="date" class="form-control" id="hdfFrom" data-keep-zero data-no-comma> to <input type="date" class="form-control" id="hdfTo" aria-label="To" data-keep-zero data-no-comma></span>
<label for="hdfView">Show</label><select class="form-select" id="hdfView" data-no-search="true">${options({ day: 'Day-wise', month: 'Month-wise' }, state.view)}</select>
${withWidgets && widgetRow(state.picked!)}`.text
  the('#hdfPick').hidden = withWidgets
  showList()
  fillDates()
  fetchAhead(0)
  period().focus()
}

/** Draws the filter in its other form. The period that was chosen there already stays. */
function drawAgain(withWidgets: boolean) {
  if (!isSummary()) Object.assign(state, { ...chosen(), from: box('hdfFrom').value, to: box('hdfTo').value })
  drawFilter(withWidgets)
}

function fillDates() {
  const chosen = period().value as Choice
  const { from, to } = chosen === 'custom' ? state : chosen === 'all' ? { from: '', to: '' } : periods[chosen].days(today(new Date()))
  if (from || chosen !== 'custom') box('hdfFrom').value = from
  if (to || chosen !== 'custom') box('hdfTo').value = to
}

/** Returns the entered period; undefined while a date is missing. */
function entered() {
  if (period().value === 'all') return { from: '', to: '' }
  const [from, to] = [box('hdfFrom').value, box('hdfTo').value].sort() as [string, string]
  return from && to ? { from, to } : undefined
}

let ahead: number | undefined
/** Asks for the figures while the user is still choosing, so that the summary opens with them. */
function fetchAhead(wait: number) {
  clearTimeout(ahead)
  ahead = setTimeout(() => {
    const dates = popup.classList.contains('show') && !isSummary() && entered()
    if (!dates) return
    void askOnce('getDashboardPeriodReport', dates)
    const keys = ticks().length > 0 ? ticks().flatMap(({ checked, value }) => (checked ? value : [])) : offered().map(([key]) => key)
    if (keys.some(isBalance)) void askOnce('getDashboardPeriodBalances', { ...dates, view: chosen().view })
  }, wait)
}

/** Enter presses a button, moves to the next field, and shows the summary after the last. */
function goOn() {
  const focused = document.activeElement as HTMLElement
  if (focused instanceof HTMLButtonElement) return focused.click()
  const fields = [...the('#homeFilter').querySelectorAll<HTMLElement>('select, input')]
  const next = fields[fields.indexOf(focused) + 1]
  fields.includes(focused) && next ? next.focus() : show()
}

function show() {
  const dates = entered()
  if (!dates) {
    box(box('hdfFrom').value ? 'hdfTo' : 'hdfFrom').focus()
    return ui.toast('Enter both From and To dates', 'warning')
  }
  if (ticks().length > 0) {
    const picked = ticks().flatMap(({ checked, value }) => (checked ? value : []))
    if (picked.length === 0) {
      ticks()[0]!.focus()
      return ui.toast('Tick at least one widget', 'warning')
    }
    state.picked = picked
  }
  Object.assign(state, dates, chosen())
  the('#homeFilterBtn span').textContent = choices[state.period]
  void load()
}

// ---- the summary

async function load() {
  const { from, to, period, view, picked } = state
  const own: Shown = { tiles: offered().filter(([key]) => !picked || picked.includes(key)), view, balances: {} }
  shown = own
  showDetail(html`Dashboard summary <span class="badge-soft">${periodText(period === 'custom' ? '' : choices[period], from, to)}</span>`)
  draw()
  const balances = needBalances(own)
  const report = await askOnce('getDashboardPeriodReport', { from, to }).catch(() => undefined)
  if (report?.success && report.widgets && Object.values(report.widgets).every(rows => Array.isArray(rows ?? []))) own.flows = report.widgets
  else if (report)
    own.failed = `Could not load data${report.message ? ` — ${report.message}` : ''}. If the API server was just updated, restart it and try again.`
  else own.failed = 'Could not load data.'
  if (shown === own) draw()
  await balances
}

/** Reads the balances by day or month, once for each. After a failure they are read again when the user comes back to that view. */
async function needBalances(own: Shown) {
  const { view, balances } = own
  const known = balances[view]
  const needed = balanceKeys.filter(key => own.tiles.some(([shown]) => shown === key))
  if (needed.length === 0 || known === 'loading' || known?.success) return
  balances[view] = 'loading'
  const reply = await askOnce('getDashboardPeriodBalances', { from: state.from, to: state.to, view }).catch((): PeriodBalances => ({ success: false }))
  balances[view] =
    reply.success && needed.every(key => Array.isArray(reply[key]?.rows)) ? reply : { success: false, message: reply.message || 'Could not load' }
  if (shown === own) draw()
}

function switchTo(view: View) {
  if (!shown) return
  state.view = shown.view = view
  void needBalances(shown)
  draw()
}

/** How many rows are drawn at first, more than a screen shows. */
const AT_ONCE = 40

/** Adds rows to the table: `count` now, the others when the page is idle. Stops when the table has been drawn anew. */
function addRows(table: HTMLElement | null, rows: (() => Markup)[], count: number) {
  if (!table?.isConnected || rows.length === 0) return
  table.insertAdjacentHTML('beforeend', html`${rows.slice(0, count).map(row => row())}`.text)
  requestIdleCallback(() => addRows(table, rows.slice(count), AT_ONCE))
}

let willDraw = false
/** Draws the summary in the next frame, once for all answers that have arrived by then. */
function draw() {
  if (!willDraw) requestAnimationFrame(drawNow)
  willDraw = true
}

/** Draws the summary, and keeps the table's scrolling and the cursor's place. */
function drawNow() {
  willDraw = false
  const body = the('#homeSummary')
  const scrolled = body.querySelector('.sums')?.scrollTop ?? 0
  const onButton = document.activeElement?.matches('[data-view]')
  const { markup, rows } = summary(shown!)
  body.innerHTML = markup.text
  addRows(body.querySelector('tbody'), rows, scrolled > 0 ? rows.length : AT_ONCE)
  const table = body.querySelector<HTMLElement>('.sums')
  if (table) table.scrollTop = scrolled
  const active = body.querySelector<HTMLElement>('.current[data-view]')
  const isLost = [popup, document.body].includes(document.activeElement as HTMLElement)
  if (onButton && active) active.focus()
  else if (isLost) (body.querySelector<HTMLElement>('.sums[tabindex]') ?? active ?? popup).focus({ preventScroll: true })
}

popup.addEventListener('change', ({ target }) => {
  if (!(target instanceof HTMLSelectElement)) return
  if (target === period()) fillDates()
  fetchAhead(350)
})
popup.addEventListener('input', ({ target }) => {
  if (!(target as Element).matches('[type=date]')) return
  period().value = 'custom'
  fetchAhead(500)
})
popup.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest<HTMLElement>('button')
  if (button?.dataset.tick !== undefined) for (const tick of ticks()) tick.checked = button.dataset.tick !== ''
  if (button?.dataset.view) switchTo(button.dataset.view as View)
})
the('#hdfShow').addEventListener('click', () => void show())
for (const button of ['#hdfChange', '#homeFilterBackBtn']) the(button).addEventListener('click', () => drawFilter(state.picked !== undefined))
the('#hdfClose').addEventListener('click', close)

/**
 * Opens the pop-up in which the user picks a period and sees its sums, such as sales. Resolves when the pop-up has closed. `sums` must return all sums that the
 * user may see. With `withWidgets` the user ticks which of them to show.
 */
export function openHomeFilter(sums: () => Offered[], withWidgets: boolean) {
  offered = sums
  const closed = open()
  drawFilter(withWidgets)
  return closed
}
