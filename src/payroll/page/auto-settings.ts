// Opens the settings of the automatic fill: when wages are filled in for everybody, and for employees with a schedule of their own.
import { ask } from '../../toolkit/page/ask.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { along, focusFlow } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { addDays, slashedDay, today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { AutoState } from '../operations.ts'
import { previewOf, withOwnSchedule } from '../rules/auto-fill.ts'
import { type Frequency, fillDays, scheduleInWords } from '../rules/schedule.ts'
import { frequencyNames, monthOptions, scheduleTable, scheduleTableMarkup, weekOptions } from './own-schedules.ts'
import './auto-settings.css'

const markup = html`<div class="modal" id="payrollSettingsModal" tabindex="-1" aria-labelledby="autoTitle"><div class="modal-dialog modal-lg modal-dialog-scrollable"><div class="modal-content">
    <div class="modal-header"><h2 class="modal-title" id="autoTitle">Auto Fill</h2><button type="button" class="btn-close" data-bs-dismiss="modal" aria-label="Close" tabindex="-1"></button></div>
    <div class="modal-body auto-settings">
      <div class="form-check form-switch"><input class="form-check-input" type="checkbox" role="switch" id="paEnabled"><label for="paEnabled">Save payroll by itself</label></div>
      <div class="auto-main"><div class="tabs" role="radiogroup" aria-label="How often">${Object.entries(frequencyNames).map(
        ([value, text]) => html`<label class="tab"><input type="radio" class="visually-hidden" name="paFrequency" value="${value}">${text}</label>`,
      )}</div>
        <label data-for="weekly">On <select class="form-select" id="paWeekDay" data-no-search="true">${weekOptions(1)}</select></label>
        <label data-for="monthly">On the <select class="form-select" id="paMonthDay" data-no-search="true">${monthOptions(1)}</select></label>
        <label>From <input type="date" class="form-control" id="paStart"></label></div>
      <p id="paPreview" aria-live="polite"></p>
      ${scheduleTableMarkup}
      <div id="paLog" hidden><h3>Recent fills</h3><table class="list"><thead><tr><th>Payroll date</th><th>From</th><th class="amount">Employees</th><th class="amount">Net</th></tr></thead><tbody></tbody></table></div></div>
    <div class="modal-footer"><button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Cancel</button><button type="button" class="btn btn-primary" id="paSave" data-kbd="save">Save<span class="key">ALT+S</span></button></div>
  </div></div></div>`

/** Returns the rows of the recent fills. */
const logRows = (log: AutoState['log']) =>
  html`${log.map(
    ({ payroll_date, src_date, emp_count, net_total }) =>
      html`<tr><td>${slashedDay(payroll_date)}</td><td>${src_date ? slashedDay(src_date) : 'Attendance'}</td><td class="amount">${emp_count || 0}</td><td class="amount">${money(net_total)}</td></tr>`,
  )}`

/**
 * Makes the pop-up with the settings of the automatic fill, and returns the function that opens it. `read` reads the settings. `saved` is called after a save;
 * `fills` is true when wages are filled in for at least one employee.
 */
export function autoSettings({ read, saved }: { read: () => Promise<AutoState | null>; saved: (fills: boolean) => unknown }) {
  const modal = addElement(markup)
  const box = <E extends HTMLElement = HTMLInputElement>(id: string) => the<E>(`#${id}`, modal)
  const own = scheduleTable(modal)
  let state: AutoState | null = null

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

  const save = once(async () => {
    const settings = main()
    const missing = (text: string, at: string) => tellFault({ title: 'Start date needed', text, at })
    if (settings.enabled && !settings.start_date) return missing('Choose the date auto fill should start from.', '#paStart')
    const schedules = own.schedules()
    const isKnown = state !== null && (Boolean(state.employees) || schedules.length > 0)
    const undated = isKnown && own.nameWithoutStart()
    if (undated) return missing(`Choose the start date for ${undated} in Employee-wise schedule.`, '#paEmployees [data-own=start_date][value=""]')
    const { success, message } = await ui.busy('Saving settings...', () =>
      ask('payrollAutoSettingsSave', { ...settings, ...(isKnown && { employees: schedules }) }),
    )
    if (!success) return ui.alert('Not saved', message || 'Could not save the auto fill settings.', 'error')
    closeModal(modal)
    const mine = isKnown ? withOwnSchedule(schedules).length : 0
    const fills = settings.enabled || mine > 0
    const told = [
      settings.enabled ? `Auto fill is on (${scheduleInWords(settings)}).` : 'Auto fill is off.',
      mine > 0 && `${mine} employee(s) on their own schedule.`,
      fills && 'Filling missed dates in the background…',
    ]
    ui.toast('Settings saved', 'success', told.filter(Boolean).join(' '), 2500)
    saved(fills)
  })

  box('paSave').addEventListener('click', save)
  for (const event of ['input', 'change']) modal.addEventListener(event, ({ target }) => void ((target as Element).closest('[data-employee]') || preview()))
  addKeys([{ key: 'Alt+S', label: 'Save', when: () => isOpen(modal.id), act: () => void save() }])
  focusFlow('#payrollSettingsModal', [
    { at: '#paSearch', Enter: '#paEnabled' },
    { at: 'input, select', Enter: along(':is(input, select, #paSave):not([type=search], [type=radio]:not(:checked), .off *)') },
  ])

  return async () => {
    ;[state] = await ui.busy('Please wait...', () => Promise.all([read().then(found => found ?? read()), own.readStaff()]))
    const { enabled, frequency, start_date, ...days } = state?.settings ?? { enabled: false, frequency: 'monthly', start_date: '' }
    const { week_day, month_day } = fillDays(days)
    box('paEnabled').checked = Boolean(enabled)
    the<HTMLInputElement>(`[name=paFrequency][value=${frequency in frequencyNames ? frequency : 'monthly'}]`, modal).checked = true
    box('paWeekDay').value = String(week_day)
    box('paMonthDay').value = String(month_day)
    box('paStart').value = start_date || addDays(now(), 1)
    own.show(state && (state.employees ?? []))
    const log = state?.log ?? []
    box('paLog').hidden = log.length === 0
    the('tbody', box('paLog')).innerHTML = logRows(log.slice(0, 15)).text
    preview()
    const closed = openModal(modal)
    box('paEnabled').focus()
    await closed
  }
}
