// The form of a beat: its name, its schedule, and its customers in the order of the visits.
import { phoneOf } from '../../masters/rules/party.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { along, focusFlow } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { saveFirst } from '../../toolkit/page/unsaved.ts'
import { weekdays } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { grouped } from '../../toolkit/rules/inr.ts'
import { nameSearch } from '../../toolkit/rules/names.ts'
import type { BeatCustomer, ScheduleToSave } from '../operations.ts'
import { editedSchedule, faultOf, isUnassigned, moved, newSchedule, weekly, withDay, withFrequency } from '../rules/beat-form.ts'
import { frequencies, monthly } from '../rules/runs.ts'
import type { Office } from './office.ts'

const mostShown = 300
const rowsAtOnce = 20
/** Adding more customers than this at once needs a yes. */
const manyAtOnce = 30
const supplier = 1
type Listed = Pick<BeatCustomer, 'id' | 'cus_name' | 'cus_city' | 'cus_phone'> & Partial<BeatCustomer>

const options = (choices: [value: number | string, text: string][], chosen?: number) =>
  html`${choices.map(([value, text]) => html`<option value="${value}"${Number(value) === chosen && html` selected`}>${text}</option>`)}`
const icon = (act: string, title: string, look: string, off = false) =>
  html`<button type="button" class="icon-row" data-${act} title="${title}" aria-label="${title}" ${off && html`disabled`}><i class="bi ${look}"></i></button>`

/**
 * Draws the form of a beat into `form`, hidden at first. Returns `open`, which shows it for the beat with an id, or without one for a new beat. `opened` is
 * called when the form appears, `closed` when it is hidden again: with true when the beat was saved, or may have been.
 */
export function beatEditor(form: HTMLFormElement, { meta }: Office, { opened, closed }: { opened: () => void; closed: (saved: boolean) => unknown }) {
  const { today, salesmen } = meta
  const ways = Object.entries(frequencies)
  const people = salesmen.map(({ id, name }): [number, string] => [id, name])
  form.dataset.ownSave = ''
  form.innerHTML = html`<div class="inner"><h2 id="beatTitle"></h2>
    <div class="beat-fields"><div class="grow"><label for="beatName">Beat Name *</label><input class="form-control" id="beatName" maxlength="150"></div>
      <div class="grow"><label for="beatArea">Area</label><input class="form-control" id="beatArea" maxlength="150"></div>
      <div><label for="beatOwner">Salesman</label><select class="form-select" id="beatOwner" data-no-search="true">${options([[0, '— Not assigned —'], ...people])}</select></div>
      <div><label for="beatFrequency">Frequency</label><select class="form-select" id="beatFrequency" data-no-search="true">${options(ways)}</select></div>
      <div class="grow"><label for="beatRemarks">Remarks</label><input class="form-control" id="beatRemarks" maxlength="500"></div>
      <label class="form-check form-switch" for="beatActive"><input type="checkbox" class="form-check-input" role="switch" id="beatActive"> Active</label></div>
    <section><h3>Schedule — when this beat is visited</h3><table class="list schedule"><thead><tr><th>Frequency</th><th>Days / Day of month</th><th>Salesman</th><th>From</th><th>To (optional)</th><th>Active</th><th><span class="visually-hidden">Remove</span></th></tr></thead><tbody></tbody></table>
      <p class="muted"><button type="button" class="btn btn-row" id="addScheduleBtn">Add schedule line</button> Fortnightly = every 2nd week counted from the From date · Monthly on day 31 = last day of shorter months.</p></section>
    <section class="beat-shops"><h3>Customers in this beat</h3>
      <div><p><b>All customers</b><input type="search" class="form-control" id="shopSearch" placeholder="Search name / city / phone — Enter adds" aria-label="Search name / city / phone" autocomplete="off"><button type="button" class="btn btn-row" id="addAllBtn">Add all</button></p>
        <ul id="shops" tabindex="-1"></ul></div>
      <div><p><b>Visit order</b> <span class="badge-soft" id="chosenCount"></span><span class="muted">↑ ↓ to reorder</span></p><ol id="chosen" tabindex="-1"></ol></div></section></div>
    <div class="form-foot"><button type="button" class="btn btn-quiet" id="cancelBeatBtn">Cancel</button><button class="btn btn-primary" id="saveBeatBtn">Save Beat<span class="key">ALT+S</span></button></div>`.text

  const box = <E extends HTMLElement = HTMLInputElement>(id: string) => the<E>(`#${id}`, form)
  const search = box('shopSearch')
  const known = new Map<number, Listed>(meta.customers.map(customer => [customer.id, customer]))
  const find = nameSearch(
    meta.customers,
    ({ cus_name }) => cus_name,
    ({ cus_name, cus_city, cus_phone, cus_addr }) => [cus_name, cus_city, cus_phone, cus_addr].join(' '),
  )
  let id = 0
  let customers: number[] = []
  let schedules: ScheduleToSave[] = []
  /** The place of the customer whom Enter in the search box adds. */
  let marked = 0
  let isChanged = false
  /** True after a save was sent: without an answer it may have been done, so the list must be read again. */
  let isTried = false
  saveFirst(() => isChanged && 'ask')
  const changed = () => void (isChanged = true)

  // ---- the schedule

  const body = the('.schedule tbody', form)
  const days = ({ freq_type, week_days, month_day }: ScheduleToSave): Markup =>
    freq_type === monthly
      ? html`Day <input type="number" class="form-control" min="1" max="31" data-field="month_day" aria-label="Day of month" value="${month_day || ''}"> of every month`
      : html`<span class="week-days">${[1, 2, 3, 4, 5, 6, 0].map(
          day => html`<label><input type="checkbox" data-day="${day}"${week_days.includes(day) && html` checked`}><span>${weekdays[day]}</span></label>`,
        )}</span>`
  function drawSchedules() {
    body.innerHTML = html`${schedules.map(
      (
        line,
        place,
      ) => html`<tr data-place="${place}"><td><select class="form-select" data-no-search="true" data-field="freq_type" aria-label="Frequency">${options(ways, line.freq_type)}</select></td>
        <td>${days(line)}</td><td><select class="form-select" data-no-search="true" data-field="salesman_id" aria-label="Salesman">${options([[0, "Beat's salesman"], ...people], line.salesman_id)}</select></td>
        <td><input type="date" class="form-control" data-field="start_date" aria-label="From" value="${line.start_date}"></td><td><input type="date" class="form-control" data-field="end_date" aria-label="To" value="${line.end_date}"></td>
        <td><input type="checkbox" class="form-check-input" data-field="active_stat" aria-label="Active"${line.active_stat !== 0 && html` checked`}></td><td>${icon('remove', 'Remove line', 'bi-x-lg')}</td></tr>`,
    )}${schedules.length === 0 && html`<tr class="nothing"><td colspan="7">No schedule — this beat can still be run as an extra beat from Today's Beat.</td></tr>`}`.text
  }
  const placeOf = (element: EventTarget | null) => Number((element as Element).closest<HTMLElement>('[data-place]')?.dataset.place ?? -1)
  function change(target: HTMLInputElement) {
    const place = placeOf(target)
    const line = schedules[place]
    const { field, day } = target.dataset
    if (!line || !(field || day)) return
    changed()
    const whole = Math.trunc(Number(target.value)) || 0
    if (day) schedules[place] = withDay(line, Number(day), target.checked)
    else if (field === 'freq_type') schedules[place] = withFrequency(line, whole)
    else if (field === 'active_stat') schedules[place] = { ...line, active_stat: Number(target.checked) }
    else if (field === 'start_date' || field === 'end_date') schedules[place] = { ...line, [field]: target.value || (field === 'end_date' ? null : '') }
    else schedules[place] = { ...line, [field!]: whole }
    if (field !== 'freq_type') return
    drawSchedules()
    the(`[data-place="${place}"] [data-field=freq_type]`, body).focus()
  }
  body.addEventListener('change', ({ target }) => change(target as HTMLInputElement))
  body.addEventListener('click', ({ target }) => {
    if (!(target as Element).closest('[data-remove]')) return
    schedules = schedules.toSpliced(placeOf(target), 1)
    changed()
    drawSchedules()
  })
  box('addScheduleBtn').addEventListener('click', () => {
    schedules = [...schedules, newSchedule(today, Number(box('beatFrequency').value))]
    changed()
    drawSchedules()
    the('tr:last-child select', body).focus()
  })

  // ---- the customers

  function available() {
    const taken = new Set(customers)
    const typed = search.value.trim()
    const hits = typed ? new Set(find(typed)) : undefined
    return meta.customers.filter(customer => !taken.has(customer.id) && (hits?.has(customer) ?? true))
  }
  const about = (customer: Listed) => [customer.cus_city, phoneOf(customer), customer.cus_cat === supplier && 'supplier'].filter(Boolean).join(' · ')
  /** The customers that the search leaves, and how many of them have a row. More rows are built as the user comes near the last one. */
  let found: readonly BeatCustomer[] = []
  let built = 0
  const end = Object.assign(document.createElement('li'), { className: 'nothing' })
  const nearEnd = new IntersectionObserver(([last]) => last!.isIntersecting && built < Math.min(found.length, mostShown) && build(), {
    root: box('shops'),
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
    box('shops').insertAdjacentHTML('beforeend', rows.text)
    const more = found.length - mostShown
    const isWhole = built >= Math.min(found.length, mostShown)
    end.textContent =
      found.length === 0 ? 'No customer found.' : !isWhole ? 'Loading more…' : more > 0 ? `${grouped(more)} more — type to narrow the list.` : ''
    if (end.textContent) box('shops').append(end)
    nearEnd.disconnect()
    if (!isWhole) nearEnd.observe(end)
  }
  function drawShops() {
    found = available()
    marked = Math.max(0, Math.min(marked, found.length - 1, mostShown - 1))
    built = 0
    box('shops').innerHTML = ''
    build()
    while (built <= marked && built < found.length) build()
  }
  function drawChosen() {
    box('chosenCount').textContent = grouped(customers.length)
    box('chosen').innerHTML = html`${customers.map((id, place) => {
      const { cus_name, cus_city } = known.get(id) ?? { cus_name: `Customer ${id}`, cus_city: '' }
      return html`<li data-place="${place}"><b>${place + 1}</b><span>${cus_name} <small>${cus_city}</small></span>${icon('up', 'Move up', 'bi-arrow-up', place === 0)}${icon('down', 'Move down', 'bi-arrow-down', place === customers.length - 1)}${icon('remove', 'Remove', 'bi-x-lg')}</li>`
    })}${customers.length === 0 && html`<li class="nothing">Add customers from the left — the order here is the visit order.</li>`}`.text
  }
  function choose(now: number[]) {
    customers = now
    changed()
    drawShops()
    drawChosen()
  }
  function mark(place: number) {
    if (place >= built && built < Math.min(found.length, mostShown)) build()
    const rows = [...box('shops').querySelectorAll('[data-id]')]
    marked = Math.max(0, Math.min(place, rows.length - 1))
    for (const [at, row] of rows.entries()) row.classList.toggle('current', at === marked)
    rows[marked]?.scrollIntoView({ block: 'nearest' })
  }
  function add(row: HTMLElement | null | undefined) {
    if (!row) return
    choose([...customers, Number(row.dataset.id)])
    search.select() // the next name takes the place of this one
    box('chosen').lastElementChild?.scrollIntoView({ block: 'nearest' })
  }
  search.addEventListener('input', () => {
    marked = 0
    drawShops()
  })
  box('shops').addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-add]')) add((target as Element).closest<HTMLElement>('[data-id]'))
  })
  box('chosen').addEventListener('click', ({ target }) => {
    const act = (target as Element).closest<HTMLElement>('button')?.dataset
    const place = placeOf(target)
    if (!act) return
    if ('remove' in act) return choose(customers.toSpliced(place, 1))
    const by = 'up' in act ? -1 : 1
    choose(moved(customers, place, by))
    const next = box('chosen').querySelector<HTMLButtonElement>(`[data-place="${place + by}"] [data-${by < 0 ? 'up' : 'down'}]`)
    next?.focus()
  })
  box('addAllBtn').addEventListener('click', async () => {
    const all = available().map(({ id }) => id)
    if (all.length > manyAtOnce && !(await ui.ask({ title: `Add all ${grouped(all.length)} customers?`, yes: 'Add all', no: 'Cancel' }))) return
    choose([...customers, ...all])
  })

  // ---- opening, saving, closing

  function close(saved: boolean) {
    isChanged = false
    form.reset() // what was typed is gone with it
    form.hidden = true
    void closed(saved || isTried)
  }
  const save = once(async () => {
    const beat = {
      id,
      beat_name: box('beatName').value.trim(),
      area: box('beatArea').value,
      remarks: box('beatRemarks').value,
      customers,
      schedules,
      salesman_id: Number(box('beatOwner').value),
      frequency: Number(box('beatFrequency').value),
      active_stat: Number(box('beatActive').checked),
    }
    const fault = faultOf(beat)
    if (fault) {
      if (fault.isName) box('beatName').focus()
      return ui.alert(fault.title, fault.text)
    }
    const text = 'The beat will show as Unassigned in the schedule. Save anyway?'
    if (isUnassigned(beat) && !(await ui.ask({ title: 'No salesman assigned', text, yes: 'Save', no: 'Cancel' }))) return
    isTried = true
    const answer = await ui.busy('Saving beat...', () => ask('beatSave', beat))
    if (!answer.success) return ui.alert('Not done', answer.message, 'error')
    ui.toast('Beat saved')
    close(true)
  })
  form.addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  box('cancelBeatBtn').addEventListener('click', () => close(false))

  // Enter leads along the boxes to the customers, and saves nothing that is half typed.
  const boxes = ':is(input:not([type=checkbox]), select)'
  focusFlow('#beatEditor', [
    { at: `.beat-fields ${boxes}`, Enter: along(`.beat-fields ${boxes}, #shopSearch`) },
    { at: `.schedule ${boxes}`, Enter: along(`.schedule ${boxes}, #shopSearch`) },
    { at: '[type=checkbox]', Enter: from => from },
  ])
  const inSearch = () => !topModal() && document.activeElement === search
  addKeys([
    { key: 'Enter', when: inSearch, act: () => add(box('shops').querySelector<HTMLElement>('.current')) },
    { key: 'ArrowDown', when: inSearch, act: () => mark(marked + 1) },
    { key: 'ArrowUp', when: inSearch, act: () => mark(marked - 1) },
  ])

  return {
    async open(beatId = 0) {
      if (meta.customers.length === 0) await ui.alert('No customers yet', 'Add customers in Customer / Supplier master first.', 'info')
      const saved = beatId ? await ui.busy('Loading beat...', () => ask('beatGet', { id: beatId })) : undefined
      if (saved === null) return ui.alert('Not done', 'The beat could not be read', 'error')
      id = beatId
      for (const { cus_id, ...customer } of saved?.customers ?? []) if (!known.has(cus_id)) known.set(cus_id, { id: cus_id, ...customer })
      customers = saved?.customers.map(({ cus_id }) => cus_id) ?? []
      schedules = saved?.schedules.map(line => editedSchedule(line, today)) ?? [newSchedule(today)]
      const only = salesmen.length === 1 ? salesmen[0]!.id : 0
      const { beat_name = '', area = '', remarks = '', salesman_id = only, frequency = weekly, active_stat = 1 } = saved?.beat ?? {}
      box('beatTitle').textContent = saved ? `Edit Beat — ${beat_name}` : 'New Beat'
      box('beatName').value = beat_name
      box('beatArea').value = area
      box('beatRemarks').value = remarks
      box('beatOwner').value = String(salesman_id || 0)
      box('beatFrequency').value = String(frequency || weekly)
      box('beatActive').checked = Boolean(active_stat)
      search.value = ''
      marked = 0
      isChanged = isTried = false
      drawSchedules()
      drawShops()
      drawChosen()
      opened()
      form.hidden = false
      box('beatName').focus()
    },
  }
}
