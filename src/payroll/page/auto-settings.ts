// Opens the settings of the automatic fill: when wages are filled in for everybody, and for employees with a schedule of their own.
import type { Employee } from '../../masters/operations.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { along, focusFlow } from '../../toolkit/page/focus-flow.ts'
import { keptRows } from '../../toolkit/page/kept-rows.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { addDays, slashedDay, today, weekdayNames } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { AutoState, OwnSchedule } from '../operations.ts'
import { ownOnes, previewOf } from '../rules/auto-fill.ts'
import { type Frequency, inWords, monthDays, nextDue, type Schedule } from '../rules/schedule.ts'
import './auto-settings.css'

const frequencies: Record<Frequency, string> = { daily: 'Daily', weekly: 'Weekly', monthly: 'Monthly' }
const modes = { '': 'Main setting', off: 'Not auto-filled', ...frequencies }
const option = (value: string | number, text: string, chosen: boolean) => html`<option value="${value}"${chosen && html` selected`}>${text}</option>`
const weekOptions = (chosen: number) => html`${weekdayNames.map((day, place) => option(place, day, place === chosen))}`
const monthOptions = (chosen: number) => html`${monthDays.map(({ value, text }) => option(value, text, value === chosen))}`
const usual: Schedule = { frequency: 'monthly', week_day: 1, month_day: 1 }

/**
 * Makes the pop-up with the settings of the automatic fill, and returns the function that opens it. `read` reads the settings. `saved` is called after a save,
 * with true when wages are filled in for at least one employee.
 */
export function autoSettings({ read, saved }: { read: () => Promise<AutoState | null>; saved: (fills: boolean) => unknown }) {
  const modal =
    addElement(html`<div class="modal" id="payrollSettingsModal" tabindex="-1" aria-labelledby="autoTitle"><div class="modal-dialog modal-lg modal-dialog-scrollable"><div class="modal-content">
    <div class="modal-header"><h2 class="modal-title" id="autoTitle">Auto Fill</h2><button type="button" class="btn-close" data-bs-dismiss="modal" aria-label="Close" tabindex="-1"></button></div>
    <div class="modal-body auto-settings">
      <div class="form-check form-switch"><input class="form-check-input" type="checkbox" role="switch" id="paEnabled"><label for="paEnabled">Save payroll by itself</label></div>
      <div class="auto-main"><div class="tabs" role="radiogroup" aria-label="How often">${Object.entries(frequencies).map(
        ([value, text]) => html`<label class="tab"><input type="radio" class="visually-hidden" name="paFrequency" value="${value}">${text}</label>`,
      )}</div>
        <label data-for="weekly">On <select class="form-select" id="paWeekDay" data-no-search="true">${weekOptions(1)}</select></label>
        <label data-for="monthly">On the <select class="form-select" id="paMonthDay" data-no-search="true">${monthOptions(1)}</select></label>
        <label>From <input type="date" class="form-control" id="paStart"></label></div>
      <p id="paPreview" aria-live="polite"></p>
      <h3>Employee-wise schedule</h3><input type="search" class="form-control list-search" id="paSearch" placeholder="Employee" aria-label="Employee" autocomplete="off">
      <table class="list"><thead><tr><th>Employee</th><th>Fills</th><th>On</th><th>From</th><th>Next</th></tr></thead><tbody id="paEmployees"></tbody></table><p class="muted" id="paRest"></p>
      <div id="paLog" hidden><h3>Recent fills</h3><table class="list"><thead><tr><th>Payroll date</th><th>From</th><th class="amount">Employees</th><th class="amount">Net</th></tr></thead><tbody></tbody></table></div></div>
    <div class="modal-footer"><button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Cancel</button><button type="button" class="btn btn-primary" id="paSave" data-kbd="save">Save<span class="key">ALT+S</span></button></div>
  </div></div></div>`)
  const box = <E extends HTMLElement = HTMLInputElement>(id: string) => the<E>(`#${id}`, modal)
  const rows = keptRows(box('paEmployees'))
  let state: AutoState | null = null
  let employees: Employee[] = []
  /** Why the employees couldn't be read. */
  let unread = ''
  let own = new Map<number, OwnSchedule>()

  const now = () => today(new Date())
  const frequency = () => modal.querySelector<HTMLInputElement>('[name=paFrequency]:checked')?.value as Frequency
  const main = () => ({
    enabled: box('paEnabled').checked,
    frequency: frequency(),
    week_day: Number(box('paWeekDay').value),
    month_day: Number(box('paMonthDay').value),
    start_date: box('paStart').value,
  })

  function preview() {
    const settings = main()
    the('.auto-main', modal).classList.toggle('off', !settings.enabled)
    for (const label of modal.querySelectorAll<HTMLElement>('[data-for]')) label.hidden = label.dataset.for !== settings.frequency
    for (const tab of modal.querySelectorAll('.auto-main .tab')) tab.classList.toggle('active', tab.querySelector('input')!.checked)
    const { lines, isWrong } = previewOf(settings, state, now())
    box('paPreview').innerHTML =
      html`${lines.map((line, place) => html`${place > 0 && html`<br>`}<span class="${place === 0 && isWrong && 'bad'}">${line}</span>`)}`.text
  }

  const next = ({ mode, week_day, month_day, start_date }: OwnSchedule) =>
    mode === 'off' || !start_date ? '—' : slashedDay(nextDue({ frequency: mode, week_day, month_day }, start_date > now() ? start_date : addDays(now(), 1)))

  function rowOf({ id, emp_name }: Employee): Markup {
    const schedule = own.get(id)
    const mode = schedule?.mode ?? ''
    const isOwn = schedule !== undefined && mode !== 'off'
    const day =
      mode === 'weekly'
        ? html`<select class="form-select" data-own="week_day" aria-label="Day of ${emp_name}" data-no-search="true">${weekOptions(schedule!.week_day)}</select>`
        : mode === 'monthly'
          ? html`<select class="form-select" data-own="month_day" aria-label="Day of ${emp_name}" data-no-search="true">${monthOptions(schedule!.month_day)}</select>`
          : mode === 'daily'
            ? 'Every day'
            : '—'
    return html`<tr data-employee="${id}"><td>${emp_name}</td>
      <td><select class="form-select" data-own="mode" aria-label="How ${emp_name} is filled" data-no-search="true">${Object.entries(modes).map(([value, text]) => option(value, text, value === mode))}</select></td>
      <td>${day}</td><td>${isOwn ? html`<input type="date" class="form-control" data-own="start_date" aria-label="Start for ${emp_name}" value="${schedule.start_date}">` : '—'}</td>
      <td class="next">${isOwn ? next(schedule) : '—'}</td></tr>`
  }
  function drawEmployees() {
    const typed = box('paSearch').value.trim().toLowerCase()
    const found = employees.filter(({ emp_name }) => emp_name.toLowerCase().includes(typed))
    const none = html`<tr class="nothing"><td colspan="5">${unread || (employees.length === 0 ? 'No employees yet — add them in Employee Master first.' : 'No matching employees')}</td></tr>`
    rows.show(found.length > 0 ? found.map(employee => [String(employee.id), rowOf(employee)]) : [['none', none]])
    const all = [...own.values()]
    const mine = ownOnes(all).length
    box('paRest').textContent =
      all.length > 0
        ? `${mine} employee(s) on their own schedule · ${all.length - mine} not auto-filled · the rest follow the main setting.`
        : 'All employees follow the main setting above.'
  }

  function change(id: number, part: string, value: string) {
    const before = own.get(id) ?? { emp_id: id, mode: 'off' as const, week_day: 1, month_day: 1, start_date: null }
    if (part === 'mode' && value === '') own.delete(id)
    else if (part === 'mode')
      own.set(id, { ...before, mode: value as OwnSchedule['mode'], start_date: before.start_date || (value === 'off' ? null : addDays(now(), 1)) })
    else own.set(id, { ...before, [part]: part === 'start_date' ? value : Number(value) })
    drawEmployees()
  }

  const save = once(async () => {
    const settings = main()
    const missing = (text: string) => ui.alert('Start date needed', text)
    if (settings.enabled && !settings.start_date) return missing('Choose the date auto fill should start from.')
    const schedules = [...own.values()]
    const isKnown = state !== null && (Boolean(state.employees) || schedules.length > 0)
    const undated = isKnown && ownOnes(schedules).find(({ start_date }) => !start_date)
    if (undated) {
      const name = employees.find(({ id }) => id === undated.emp_id)?.emp_name ?? 'the employee'
      return missing(`Choose the start date for ${name} in Employee-wise schedule.`)
    }
    if (!state) return ui.alert('Not saved', 'The stored settings could not be read. Open Auto Fill once more.', 'error')
    const { success, message } = await ui.busy('Saving settings...', () =>
      ask('payrollAutoSettingsSave', { ...settings, ...(isKnown && { employees: schedules }) }),
    )
    if (!success) return ui.alert('Not saved', message || 'Could not save the auto fill settings.', 'error')
    closeModal(modal)
    const mine = isKnown ? ownOnes(schedules).length : 0
    const fills = settings.enabled || mine > 0
    const told = [
      settings.enabled ? `Auto fill is on (${inWords(settings)}).` : 'Auto fill is off.',
      mine > 0 && `${mine} employee(s) on their own schedule.`,
      fills && 'Filling missed dates in the background…',
    ]
    ui.toast('Settings saved', 'success', told.filter(Boolean).join(' '), 2500)
    saved(fills)
  })

  box('paSave').addEventListener('click', save)
  box('paSearch').addEventListener('input', drawEmployees)
  for (const event of ['input', 'change'])
    modal.addEventListener(event, ({ target }) => {
      const control = target as HTMLInputElement
      const row = control.closest<HTMLElement>('[data-employee]')
      if (!row) return preview()
      if (event === 'change') change(Number(row.dataset.employee), control.dataset.own!, control.value)
    })
  addKeys([{ key: 'Alt+S', label: 'Save', when: () => isOpen(modal.id), act: () => void save() }])
  focusFlow('#payrollSettingsModal', [{ at: 'input, select', Enter: along('input:not([type=search]), select, #paSave') }])

  return async () => {
    unread = ''
    const staff = () =>
      must('getEmployees_master').catch(error => {
        if (!(error instanceof Unanswered)) throw error
        unread = error.message
        return []
      })
    ;[state, employees] = await ui.busy('Please wait...', () => Promise.all([read().then(found => found ?? read()), staff()]))
    const { enabled, frequency, week_day, month_day, start_date } = state?.settings ?? { ...usual, enabled: false, start_date: '' }
    box('paEnabled').checked = Boolean(enabled)
    the<HTMLInputElement>(`[name=paFrequency][value=${frequency in frequencies ? frequency : 'monthly'}]`, modal).checked = true
    box('paWeekDay').value = String(week_day ?? 1)
    box('paMonthDay').value = String(month_day || 1)
    box('paStart').value = start_date || addDays(now(), 1)
    box('paSearch').value = ''
    own = new Map(
      (state?.employees ?? []).map(({ emp_id, mode, week_day, month_day, start_date }) => [
        emp_id,
        { emp_id, mode, week_day, month_day: month_day || 1, start_date: start_date || null },
      ]),
    )
    const log = state?.log ?? []
    box('paLog').hidden = log.length === 0
    the('tbody', box('paLog')).innerHTML = html`${log
      .slice(0, 15)
      .map(
        ({ payroll_date, src_date, emp_count, net_total }) =>
          html`<tr><td>${slashedDay(payroll_date)}</td><td>${src_date ? slashedDay(src_date) : 'Attendance'}</td><td class="amount">${emp_count || 0}</td><td class="amount">${money(net_total)}</td></tr>`,
      )}`.text
    preview()
    drawEmployees()
    const closed = openModal(modal)
    box('paEnabled').focus()
    await closed
  }
}
