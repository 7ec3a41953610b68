// The schedule in the form of a beat: a line for each frequency with which it is visited.
import { the } from '../../toolkit/page/dom.ts'
import { weekdays } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { SavedBeat, ScheduleToSave } from '../operations.ts'
import { editedSchedule, newSchedule, withDay, withFrequency } from '../rules/beat-form.ts'
import { frequencies, monthly } from '../rules/runs.ts'
import { type Office, salesmenFor } from './office.ts'
import { iconButton, options, rowPlace } from './tab-parts.ts'

export const scheduleMarkup = html`<section><h3>Schedule — when this beat is visited</h3><table class="list schedule"><thead><tr><th>Frequency</th><th>Days / Day of month</th><th>Salesman</th><th>From</th><th>To (optional)</th><th>Active</th><th><span class="visually-hidden">Remove</span></th></tr></thead><tbody></tbody></table>
      <p class="muted"><button type="button" class="btn btn-row" id="addScheduleBtn">Add schedule line</button> Fortnightly = every 2nd week counted from the From date · Monthly on day 31 = last day of shorter months.</p></section>`

const days = ({ freq_type, week_days, month_day }: ScheduleToSave): Markup =>
  freq_type === monthly
    ? html`Day <input type="number" class="form-control" min="1" max="31" data-field="month_day" aria-label="Day of month" value="${month_day || ''}"> of every month`
    : html`<span class="week-days">${[1, 2, 3, 4, 5, 6, 0].map(
        day => html`<label><input type="checkbox" data-day="${day}"${week_days.includes(day) && html` checked`}><span>${weekdays[day]}</span></label>`,
      )}</span>`
const lineOf = (line: ScheduleToSave, place: number, office: Office) =>
  html`<tr data-place="${place}"><td><select class="form-select" data-no-search="true" data-field="freq_type" aria-label="Frequency">${options(Object.entries(frequencies), line.freq_type)}</select></td>
        <td>${days(line)}</td><td><select class="form-select" data-no-search="true" data-field="salesman_id" aria-label="Salesman">${options([[0, "Beat's salesman"], ...salesmenFor(office, line.salesman_id)], line.salesman_id)}</select></td>
        <td><input type="date" class="form-control" data-field="start_date" aria-label="From" value="${line.start_date}"></td><td><input type="date" class="form-control" data-field="end_date" aria-label="To" value="${line.end_date}"></td>
        <td><input type="checkbox" class="form-check-input" data-field="active_stat" aria-label="Active"${line.active_stat !== 0 && html` checked`}></td><td>${iconButton('remove', 'Remove line', 'bi-x-lg')}</td></tr>`

interface Around {
  /** Returns the frequency with which a new line begins. */
  newFrequency: () => number
  /** Is called when the user has changed a line. */
  changed: () => void
}
/**
 * Lets the user change a beat's schedule. `form` must contain `scheduleMarkup`. Call `show` with the saved lines of a beat, or without any for a new beat.
 * `lines()` returns the schedule as it is in the boxes.
 */
export function beatSchedule(form: HTMLElement, office: Office, { newFrequency, changed }: Around) {
  const { today } = office.meta
  const body = the('.schedule tbody', form)
  let lines: ScheduleToSave[] = []

  function draw() {
    body.innerHTML =
      html`${lines.map((line, place) => lineOf(line, place, office))}${lines.length === 0 && html`<tr class="nothing"><td colspan="7">No schedule — this beat can still be run as an extra beat from Today's Beat.</td></tr>`}`.text
  }
  function change(target: HTMLInputElement) {
    const place = rowPlace(target)
    const line = lines[place]
    const { field, day } = target.dataset
    if (!line || !(field || day)) return
    changed()
    const whole = Math.trunc(Number(target.value)) || 0
    if (day) lines[place] = withDay(line, Number(day), target.checked)
    else if (field === 'freq_type') lines[place] = withFrequency(line, whole)
    else if (field === 'active_stat') lines[place] = { ...line, active_stat: Number(target.checked) }
    else if (field === 'start_date' || field === 'end_date') lines[place] = { ...line, [field]: target.value || (field === 'end_date' ? null : '') }
    else lines[place] = { ...line, [field!]: whole }
    if (field !== 'freq_type') return
    draw()
    the(`[data-place="${place}"] [data-field=freq_type]`, body).focus()
  }
  body.addEventListener('change', ({ target }) => change(target as HTMLInputElement))
  body.addEventListener('click', ({ target }) => {
    if (!(target as Element).closest('[data-remove]')) return
    const place = rowPlace(target)
    lines = lines.toSpliced(place, 1)
    changed()
    draw()
    const next = body.querySelector<HTMLElement>(`[data-place="${Math.min(place, lines.length - 1)}"] [data-remove]`)
    ;(next ?? the('#addScheduleBtn', form)).focus()
  })
  the('#addScheduleBtn', form).addEventListener('click', () => {
    lines = [...lines, newSchedule(today, newFrequency())]
    changed()
    draw()
    the('tr:last-child select', body).focus()
  })

  return {
    /** Fills the table with the saved lines, or with a new one. */
    show(saved?: SavedBeat['schedules']) {
      lines = saved?.map(line => editedSchedule(line, today)) ?? [newSchedule(today)]
      draw()
    },
    lines: () => lines,
  }
}
