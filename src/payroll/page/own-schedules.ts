// The schedules of employees whose wages are filled in on other days than everybody else's, or never.
import { employeeChoices } from '../../masters/rules/employee.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { keptRows } from '../../toolkit/page/kept-rows.ts'
import { addDays, slashedDay, today, weekdayNames } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { AutoState, OwnSchedule } from '../operations.ts'
import { withOwnSchedule } from '../rules/auto-fill.ts'
import { type Frequency, fillDays, monthDays, nextDue } from '../rules/schedule.ts'

export const frequencyNames: Record<Frequency, string> = { daily: 'Daily', weekly: 'Weekly', monthly: 'Monthly' }
const modes = { '': 'Main setting', off: 'Not auto-filled', ...frequencyNames }
const option = (value: string | number, text: string, chosen: boolean) => html`<option value="${value}"${chosen && html` selected`}>${text}</option>`
/** Returns the weekdays as choices of a select, from 0, Sunday. */
export const weekOptions = (chosen: number) => html`${weekdayNames.map((day, place) => option(place, day, place === chosen))}`
/** Returns the days of a month as choices of a select. */
export const monthOptions = (chosen: number) => html`${monthDays.map(({ value, text }) => option(value, text, value === chosen))}`

export const scheduleTableMarkup = html`<h3>Employee-wise schedule</h3><input type="search" class="form-control list-search" id="paSearch" placeholder="Employee" aria-label="Employee" autocomplete="off">
      <table class="list"><thead><tr><th>Employee</th><th>Fills</th><th>On</th><th>From</th><th>Next</th></tr></thead><tbody id="paEmployees"></tbody></table><p class="muted" id="paRest"></p>`

const now = () => today(new Date())
const next = ({ mode, week_day, month_day, start_date }: OwnSchedule) =>
  mode === 'off' || !start_date ? '—' : slashedDay(nextDue({ frequency: mode, week_day, month_day }, start_date > now() ? start_date : addDays(now(), 1)))

type Named = ReturnType<typeof employeeChoices>[number]

/** Returns an employee's row with the boxes of the schedule; without a `schedule` the employee follows the main setting. */
function rowOf({ id, name }: Named, schedule: OwnSchedule | undefined) {
  const mode = schedule?.mode ?? ''
  const isOwn = schedule !== undefined && mode !== 'off'
  const day =
    mode === 'weekly'
      ? html`<select class="form-select" data-own="week_day" aria-label="Day of ${name}" data-no-search="true">${weekOptions(schedule!.week_day)}</select>`
      : mode === 'monthly'
        ? html`<select class="form-select" data-own="month_day" aria-label="Day of ${name}" data-no-search="true">${monthOptions(schedule!.month_day)}</select>`
        : mode === 'daily'
          ? 'Every day'
          : '—'
  return html`<tr data-employee="${id}"><td>${name}</td>
      <td><select class="form-select" data-own="mode" aria-label="How ${name} is filled" data-no-search="true">${Object.entries(modes).map(([value, text]) => option(value, text, value === mode))}</select></td>
      <td>${day}</td><td>${isOwn ? html`<input type="date" class="form-control" data-own="start_date" aria-label="Start for ${name}" value="${schedule.start_date}">` : '—'}</td>
      <td class="next">${isOwn ? next(schedule) : '—'}</td></tr>`
}

/**
 * Makes the table in `modal` work, in which the user sets the employees' own schedules. `modal` must contain `scheduleTableMarkup`. Each time `modal` opens,
 * call `readStaff`, and then `show` with the saved schedules. `schedules` returns what the user has set.
 */
export function scheduleTable(modal: HTMLElement) {
  const [body, search] = [the('#paEmployees', modal), the<HTMLInputElement>('#paSearch', modal)]
  const rows = keptRows(body)
  let employees: Named[] = []
  /** Why the employees couldn't be read. */
  let unread = ''
  let own = new Map<number, OwnSchedule>()

  function draw() {
    const typed = search.value.trim().toLowerCase()
    const found = employees.filter(({ name }) => name.toLowerCase().includes(typed))
    const none = html`<tr class="nothing"><td colspan="5">${unread || (employees.length === 0 ? 'No employees yet — add them in Employee Master first.' : 'No matching employees')}</td></tr>`
    rows.show(found.length > 0 ? found.map(employee => [String(employee.id), rowOf(employee, own.get(employee.id))]) : [['none', none]])
    const all = [...own.values()]
    const mine = withOwnSchedule(all).length
    the('#paRest', modal).textContent =
      all.length > 0
        ? `${mine} employee(s) on their own schedule · ${all.length - mine} not auto-filled · the rest follow the main setting.`
        : unread
          ? ''
          : 'All employees follow the main setting above.'
  }
  function change(id: number, part: string, value: string) {
    const before = own.get(id) ?? { emp_id: id, mode: 'off' as const, week_day: 1, month_day: 1, start_date: null }
    if (part === 'mode' && value === '') own.delete(id)
    else if (part === 'mode')
      own.set(id, { ...before, mode: value as OwnSchedule['mode'], start_date: before.start_date || (value === 'off' ? null : addDays(now(), 1)) })
    else own.set(id, { ...before, [part]: part === 'start_date' ? value : Number(value) })
    draw()
  }

  search.addEventListener('input', draw)
  body.addEventListener('change', ({ target }) => {
    const control = target as HTMLInputElement
    change(Number(control.closest<HTMLElement>('[data-employee]')!.dataset.employee), control.dataset.own!, control.value)
  })
  return {
    /** Reads the employees. If that fails, the table says why. */
    async readStaff() {
      unread = ''
      employees = await must('getEmployees_master').then(employeeChoices, error => {
        if (!(error instanceof Unanswered)) throw error
        unread = error.reason
        return []
      })
    },
    /** `saved` is null when the settings couldn't be read. A save then leaves the schedules as they are, so the table offers none. */
    show(saved: AutoState['employees']) {
      search.value = ''
      if (!saved) [employees, unread] = [[], 'The stored settings couldn’t be read. Employee-wise schedules stay as they are.']
      own = new Map((saved ?? []).map(({ emp_id, mode, start_date, ...days }) => [emp_id, { emp_id, mode, ...fillDays(days), start_date: start_date || null }]))
      draw()
    },
    schedules: () => [...own.values()],
    /** Returns the name of an employee whose schedule lacks its first day; undefined when there is none. */
    nameWithoutStart() {
      const found = withOwnSchedule([...own.values()]).find(({ start_date }) => !start_date)
      return found && (employees.find(({ id }) => id === found.emp_id)?.name || 'the employee')
    },
  }
}
