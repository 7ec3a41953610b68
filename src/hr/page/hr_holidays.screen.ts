// Shows the company's holidays as a year, a month or a list. HR adds and changes them by clicking on a day.
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { pickOne } from '../../toolkit/page/pick-one.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { addMonths, type Day, monthNames, monthWeeks, today, weekday, weekdays } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { weekOff } from '../rules/boot.ts'
import { type Holiday, holidayType, holidayTypes } from '../rules/entities.ts'
import {
  addedText,
  collision,
  holidayFigures,
  movedTo,
  type NewHoliday,
  nationalHolidays,
  ofBranch,
  type Prepared,
  whenIs,
  whyNotAdded,
} from '../rules/holidays.ts'
import { pill } from '../rules/tones.ts'
import { dayText } from '../rules/words.ts'
import './cards.css'
import { editEntity } from './entity-list.ts'
import { boot, can, refuse } from './harlo.ts'
import { openingList } from './rows.ts'
import { type At, hrScreen } from './screen.ts'
import './holidays.css'

const now = () => today(new Date())
const free = weekOff({ week_off: null }, boot.settings)
const branchName = ({ branch_id }: Pick<Holiday, 'branch_id'>) =>
  branch_id ? (boot.branches.find(({ id }) => id === branch_id)?.branch_name ?? '') : 'All branches'
const longDay = (day: Day) => new Date(`${day}T00:00Z`).toLocaleDateString('en-IN', { weekday: 'long', timeZone: 'UTC' })

interface Shown {
  year: number
  month: number
  branch: number
  /** All holidays of the year, of every branch. */
  all: readonly Holiday[]
  holidays: readonly Holiday[]
}
const on = ({ holidays }: Shown, day: Day) => holidays.filter(({ hol_date }) => hol_date === day)
const inMonth = ({ holidays, year }: Shown, month: number) => holidays.filter(({ hol_date }) => hol_date.startsWith(monthText(year, month)))
const monthText = (year: number, month: number) => `${year}-${String(month).padStart(2, '0')}`
const tint = ({ hol_type }: Holiday) => html` style="--tint: ${holidayType(hol_type).color}"`

// ---- one holiday

async function edit(shown: Shown, holiday: Partial<Holiday>) {
  let movedYear = ''
  const done = await editEntity('holiday', holiday, {
    checks: [
      entry => {
        const other = collision(shown.all, { ...entry, id: holiday.id })
        movedYear = entry.hol_date.startsWith(String(shown.year)) ? '' : entry.hol_date.slice(0, 4)
        return other && refuse(`${dayText(entry.hol_date)} is already a holiday (${other.hol_name})`)
      },
    ],
  })
  if (!done) return
  if (movedYear && done === 'saved') ui.toast(`Saved in ${movedYear} — change the year above to see it`, 'info')
  await screen.reload()
}
const fresh = ({ branch }: Shown, hol_date: Day): Partial<Holiday> => ({ hol_date, hol_type: 'festival', branch_id: branch })

/** Opens the holiday of a day, or a new one. If the day has several, the user chooses. */
async function openDay(shown: Shown, day: Day) {
  const there = on(shown, day)
  if (there.length < 2) return edit(shown, there[0] ?? fresh(shown, day))
  const picked = await pickOne({
    title: `Holidays on ${dayText(day)}`,
    ways: [...there.map(one => ({ value: String(one.id), title: one.hol_name, hint: branchName(one) })), { value: '0', title: 'Add another' }],
    no: 'Close',
  })
  if (picked) await edit(shown, there.find(({ id }) => String(id) === picked) ?? { ...fresh(shown, day), branch_id: 0 })
}

// ---- several at once

/** Lets the user correct and tick prepared holidays, and saves the ticked ones. */
async function addMany(shown: Shown, title: string, note: string, holidays: readonly NewHoliday[]) {
  const rows: Prepared[] = holidays.map(holiday => ({ ...holiday, isTicked: !collision(shown.all, holiday) }))
  const popup = Object.assign(document.createElement('div'), { className: 'modal', tabIndex: -1, ariaLabel: title })
  popup.innerHTML = html`<div class="modal-dialog modal-lg modal-dialog-scrollable"><form class="modal-content" autocomplete="off">
    <div class="modal-header"><h2 class="modal-title">${title}</h2><button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
    <div class="modal-body"><p class="muted">${note}</p><table class="list prepared"><thead><tr><th><input type="checkbox" class="form-check-input" id="allHolidays" aria-label="All" checked></th><th>Date</th><th>Holiday</th><th>Type</th><th></th></tr></thead>
      <tbody>${rows.map((row, place) => {
        const other = collision(shown.all, row)
        return html`<tr data-place="${place}"><td><input type="checkbox" class="form-check-input" data-field="isTicked" aria-label="Add ${row.hol_name}"${row.isTicked && html` checked`}></td>
          <td><input type="date" class="form-control" data-field="hol_date" aria-label="Date" value="${row.hol_date}"></td><td><input class="form-control" data-field="hol_name" aria-label="Holiday" maxlength="80" value="${row.hol_name}"></td>
          <td><span class="badge-soft tinted" style="--tint: ${holidayType(row.hol_type).color}">${holidayType(row.hol_type).label}</span></td><td class="muted">${other && `already set: ${other.hol_name}`}</td></tr>`
      })}</tbody></table></div>
    <div class="modal-footer"><button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Cancel</button><button class="btn btn-primary" data-hint="CTRL+↵">Add selected</button></div></form></div>`.text
  document.body.append(popup)
  const form = the<HTMLFormElement>('form', popup)
  form.addEventListener('input', ({ target }) => {
    const box = target as HTMLInputElement
    const row = rows[Number(box.closest<HTMLElement>('[data-place]')?.dataset.place ?? -1)]
    if (row) Object.assign(row, { [box.dataset.field!]: box.type === 'checkbox' ? box.checked : box.value })
    else
      for (const tick of popup.querySelectorAll<HTMLInputElement>('tbody [type=checkbox]')) {
        tick.checked = box.checked
        rows[Number(tick.closest<HTMLElement>('[data-place]')!.dataset.place)]!.isTicked = box.checked
      }
  })

  let isDone = false
  const add = once(async () => {
    const fault = whyNotAdded(rows)
    if (fault) return ui.toast(fault, 'error')
    const known: NewHoliday[] = [...shown.all]
    let [added, skipped] = [0, 0]
    await ui.busy('Saving…', async () => {
      for (const { isTicked, ...row } of rows) {
        if (!isTicked) continue
        const holiday = { ...row, hol_name: row.hol_name.trim(), hol_type: row.hol_type || 'festival', branch_id: row.branch_id || 0 }
        if (collision(known, holiday)) {
          skipped++
          continue
        }
        const { success, message } = await ask('harloSave', { entity: 'holiday', row: { ...holiday, id: 0 } })
        if (!success) {
          ui.toast(`${holiday.hol_name} is not saved`, 'error', message)
          continue
        }
        known.push(holiday)
        added++
      }
    })
    isDone = true
    closeModal(popup)
    ui.toast(addedText(added, skipped))
  })
  form.addEventListener('submit', event => {
    event.preventDefault()
    void add()
  })
  const free = addKeys([{ key: 'Ctrl+Enter', when: () => topModal() === popup, act: () => form.requestSubmit() }])
  await openModal(popup)
  free()
  popup.remove()
  if (isDone) await screen.reload()
}

async function copyYear(shown: Shown) {
  const from = shown.year - 1
  const before = await ui.busy('Please wait…', () => must('harloHolidays', { year: from }))
  if (before.length === 0) return ui.toast(`No holidays found in ${from}`, 'info')
  await addMany(
    shown,
    `Copy ${from} holidays to ${shown.year}`,
    'Festival dates change every year — correct the dates before adding.',
    movedTo(shown.year, before),
  )
}

// ---- the calendar

const legend = () =>
  html`<div class="legend">${Object.values(holidayTypes).map(({ label, color }) => html`<span><i class="swatch" style="--tint: ${color}"></i> ${label}</span>`)}
    <span><i class="swatch week-off"></i> Week off${free.length > 0 && ` (${free.map(day => weekdays[day]).join(', ')})`}</span><span><i class="swatch is-today"></i> Today</span>
    ${can('hr') && html`<span class="muted">Click a date to set / edit a holiday</span>`}</div>`

/** Returns a holiday's type, and its branch if it has one: "Festival · Udupi". */
const about = (holiday: Holiday) => [holidayType(holiday.hol_type).label, holiday.branch_id ? branchName(holiday) : ''].filter(Boolean).join(' · ')
/** Returns the tip of a day in the small months. */
const tip = (day: Day, holidays: readonly Holiday[]) => html`${dayText(day)}${holidays.map(one => html`<br><b>${one.hol_name}</b> · ${about(one)}`)}`.text

/** Returns a month as a grid of its days. `cell` returns what is shown for a day. */
function grid(shown: Shown, month: number, cell: (day: Day, holidays: readonly Holiday[]) => Markup, short: boolean) {
  const ym = monthText(shown.year, month)
  return html`<div class="holiday-grid ${short ? 'small' : 'big'}">${weekdays.map((name, day) => html`<b class="${free.includes(day) && 'week-off'}">${short ? name[0] : name}</b>`)}${monthWeeks(
    `${ym}-01`,
  )
    .flat()
    .map(day => {
      if (!day.startsWith(ym)) return html`<i></i>`
      const holidays = on(shown, day)
      const looks = [free.includes(weekday(day)) && 'week-off', day === now() && 'is-today', holidays.length > 0 && 'holiday']
      const marks = html`class="${looks.filter(Boolean).join(' ')}" data-day="${day}"${holidays[0] && tint(holidays[0])}${short && holidays.length > 0 && html` data-tip="${tip(day, holidays)}"`}`
      return can('hr') ? html`<button type="button" ${marks}>${cell(day, holidays)}</button>` : html`<span ${marks}>${cell(day, holidays)}</span>`
    })}</div>`
}

const yearView = (shown: Shown) =>
  html`<section class="sheet year-view">${legend()}<div class="year">${monthNames.map((name, place) => {
    const holidays = inMonth(shown, place + 1)
    return html`<article><h2><a href="?view=month" data-month="${place + 1}">${name}</a>${holidays.length > 0 && pill(String(holidays.length), 'violet')}</h2>
      ${grid(shown, place + 1, day => html`${Number(day.slice(8))}`, true)}
      <ul>${holidays.map(one => html`<li data-day="${one.hol_date}"${tint(one)}><i class="swatch"></i> <b>${Number(one.hol_date.slice(8))}</b> ${one.hol_name}</li>`)}</ul></article>`
  })}</div></section>`

function monthView(shown: Shown) {
  const { year, month } = shown
  const name = monthNames[month - 1]!
  const cell = (day: Day, holidays: readonly Holiday[]) =>
    html`<span><span class="number">${Number(day.slice(8))}</span>${holidays.length === 0 && free.includes(weekday(day)) && html` <small class="muted">Week off</small>`}</span>${holidays.map(
      one => html`<span class="chip"${tint(one)} title="${about(one)}">${one.hol_name}</span>`,
    )}${can('hr') && holidays.length === 0 && html`<small class="hint">Set holiday</small>`}`
  const holidays = inMonth(shown, month)
  return html`<div class="month-view"><section class="sheet"><div class="card-head"><h2>${name} ${year}</h2></div>${legend()}${grid(shown, month, cell, false)}</section>
    <section class="sheet"><div class="card-head"><h2>This month</h2></div>${
      holidays.length === 0
        ? html`<p class="none">No holidays in ${name}</p>`
        : html`<ul class="lines-of">${holidays.map(
            one =>
              html`<li data-day="${one.hol_date}"${tint(one)}><i class="swatch"></i><span><b>${one.hol_name}</b><small class="muted">${dayText(one.hol_date)} · ${longDay(one.hol_date)}</small></span><span>${holidayType(one.hol_type).label}</span></li>`,
          )}</ul>`
    }</section></div>`
}

/** Draws the list. Year and month draw it hidden, for its export. */
const listOf = (into: HTMLElement, tools: HTMLElement, shown: Shown) => {
  const list = openingList<Holiday>({
    into,
    tools,
    title: `Holiday calendar ${shown.year}`,
    record: ({ id }) => `holiday:${id}`,
    number: false,
    grows: true,
    ownCreated: true,
    columns: [
      { name: 'hol_date', head: 'Date', kind: 'date', show: ({ hol_date }) => html`<b>${dayText(hol_date)}</b>`, words: ({ hol_date }) => dayText(hol_date) },
      {
        name: 'day',
        head: 'Day',
        wide: true,
        value: ({ hol_date }) => longDay(hol_date),
        show: ({ hol_date }) =>
          html`<span class="text-nowrap">${longDay(hol_date)}${free.includes(weekday(hol_date)) && html` ${pill('falls on week off', 'off')}`}</span>`,
      },
      { name: 'hol_name', head: 'Holiday', rest: true },
      {
        name: 'hol_type',
        head: 'Type',
        value: ({ hol_type }) => holidayType(hol_type).label,
        show: one => html`<span class="badge-soft tinted"${tint(one)}>${holidayType(one.hol_type).label}</span>`,
      },
      { name: 'branch_id', head: 'Applies to', value: branchName },
      {
        name: 'when',
        head: '',
        value: () => '', // and no words: this column isn't in files, where it would be wrong from the next day on
        show: ({ hol_date }) => (hol_date === now() ? pill('Today', 'good') : html`<span class="muted">${whenIs(hol_date, now())}</span>`),
      },
    ],
    empty: `No holidays set for ${shown.year}${can('hr') ? ' — click Add holiday or Add national holidays' : ''}`,
    opens: 'Edit',
    open: can('hr') ? one => edit(shown, one) : undefined,
  })
  list.show(shown.holidays)
  return list
}

const draw = (name: 'year' | 'month' | 'list') => async (at: At) => {
  const { into, tools, view, isOver } = at
  const thisYear = Number(now().slice(0, 4))
  const year = /^\d{4}$/.test(view.year ?? '') ? Number(view.year) : thisYear
  const month = Number(view.m) >= 1 && Number(view.m) <= 12 ? Number(view.m) : year === thisYear ? Number(now().slice(5, 7)) : 1
  const branch = Number(view.branch) || 0
  const years = [...new Set([-1, 0, 1, 2].map(by => thisYear + by).concat(year))].sort((a, b) => a - b)
  const chosen = (is: boolean) => is && html` selected`
  tools.innerHTML = html`<button type="button" class="icon-btn" title="Previous" data-by="-1"><i class="bi bi-chevron-left"></i></button>
    <select class="form-select" aria-label="Year" data-turns="year" data-no-search="true">${years.map(one => html`<option${chosen(one === year)}>${one}</option>`)}</select>
    ${name === 'month' && html`<select class="form-select" aria-label="Month" data-turns="m" data-no-search="true">${monthNames.map((text, place) => html`<option value="${place + 1}"${chosen(place + 1 === month)}>${text}</option>`)}</select>`}
    <button type="button" class="icon-btn" title="Next" data-by="1"><i class="bi bi-chevron-right"></i></button>
    ${boot.branches.length > 0 && html`<select class="form-select" aria-label="Branch" data-turns="branch" data-no-search="true"><option value="">All branches</option>${boot.branches.map(({ id, branch_name }) => html`<option value="${id}"${chosen(id === branch)}>${branch_name}</option>`)}</select>`}
    <span class="files head-tools"></span>`.text
  for (const box of tools.querySelectorAll<HTMLSelectElement>('[data-turns]'))
    box.addEventListener('change', () => void screen.turn({ m: String(month), [box.dataset.turns!]: box.value }))
  let next = `${monthText(year, month)}-01` as Day // two quick presses go on twice
  for (const button of tools.querySelectorAll<HTMLElement>('[data-by]'))
    button.addEventListener('click', () => {
      const by = Number(button.dataset.by)
      next = addMonths(next, name === 'month' ? by : by * 12)
      void screen.turn({ year: next.slice(0, 4), m: String(Number(next.slice(5, 7))) })
    })

  const all = await must('harloHolidays', { year })
  if (isOver()) return
  const shown: Shown = { year, month, branch, all, holidays: ofBranch(all, branch) }
  into.innerHTML =
    html`${can('hr') && html`<div class="hr-filters many"><button type="button" class="btn btn-quiet" id="copyYear">Copy from ${year - 1}</button><button type="button" class="btn btn-quiet" id="addNational">Add national holidays</button><button type="button" class="btn btn-primary" id="addHoliday" data-kbd="new">Add holiday</button></div>`}<section class="sheet figures" style="--of: 4">${holidayFigures(shown.holidays, year, now()).map(([figure, caption]) => html`<div>${caption}<b>${figure}</b></div>`)}</section>
    <div id="holidays"${name !== 'list' && html` hidden`}></div>${name === 'year' ? yearView(shown) : name === 'month' && monthView(shown)}`.text
  listOf(the('#holidays', into), the('.files', tools), shown)

  into.addEventListener('click', event => {
    const target = event.target as Element
    const to = target.closest<HTMLElement>('[data-month]')?.dataset.month
    if (to) {
      event.preventDefault()
      return void screen.turn({ view: 'month', m: to })
    }
    const day = target.closest<HTMLElement>('[data-day]')?.dataset.day
    if (day && can('hr')) void openDay(shown, day)
  })
  into.querySelector('#copyYear')?.addEventListener('click', () => void copyYear(shown))
  into
    .querySelector('#addNational')
    ?.addEventListener(
      'click',
      () => void addMany(shown, `National holidays ${year}`, 'Fixed-date national holidays. Untick any your company does not give.', nationalHolidays(year)),
    )
  into.querySelector('#addHoliday')?.addEventListener('click', () => {
    const first = name === 'month' ? `${monthText(year, month)}-01` : year === thisYear ? now() : `${year}-01-01`
    void edit(shown, fresh(shown, first))
  })
}

const screen = hrScreen({
  field: 'view',
  keeps: ['year', 'm', 'branch'],
  tabs: { year: { label: 'Year', draw: draw('year') }, month: { label: 'Month', draw: draw('month') }, list: { label: 'List', draw: draw('list') } },
})
