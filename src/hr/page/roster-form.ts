// The form that sets shifts for a period: one shift for all days, or several in turn.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { popupForm } from '../../toolkit/page/record-popup.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { OFF } from '../rules/days.ts'
import { employeePicker, pickedIn } from './employee-picker.ts'
import { boot, refuse } from './harlo.ts'

interface Roster {
  from: Day
  to: Day
  rotate_every_days: string
  weekdays: string
  clear: number
}

/**
 * Opens the form that sets the shifts of several employees. `from` and `to`: the days that the form starts with. Resolves to true when the roster was changed.
 */
export async function rosterForm(from: Day, to: Day) {
  let picked: () => number[] = () => []
  /** The ticked shifts, in the order in which they were ticked. */
  let rotation: string[] = []
  let told = ''
  const sent = await popupForm<Roster>({
    title: 'Assign / rotate shifts',
    icon: 'bi-arrow-repeat',
    size: 'xl',
    about: html`${employeePicker()}<fieldset class="rotation"><legend>Shift rotation (in order — one shift = fixed shift)</legend>${[
      ...boot.shifts.map(({ id, shift_name }) => [String(id), shift_name]),
      [OFF, 'OFF day'],
    ].map(
      ([value, text]) => html`<label><input type="checkbox" class="form-check-input" value="${value}"> ${text} <small class="count" hidden></small></label>`,
    )}<span class="muted">Tick order = rotation order.</span></fieldset>`,
    fields: [
      { name: 'from', label: 'From', kind: 'date', required: true, wide: 4 },
      { name: 'to', label: 'To', kind: 'date', required: true, wide: 4 },
      { name: 'rotate_every_days', label: 'Rotate every (days)', kind: 'amount', start: '7', wide: 4 },
      { name: 'weekdays', label: 'Only on these weekdays (none = every day)', kind: 'weekdays', wide: 12 },
      { name: 'clear', label: 'Clear roster for these dates (back to regular shift)', kind: 'switch', wide: 12 },
    ],
    values: { from, to },
    checks: [
      () => picked().length === 0 && refuse('Select employees'),
      ({ clear }) => !clear && rotation.length === 0 && refuse('Tick at least one shift'),
      ({ from, to }) => (to < from ? { title: 'Roster', text: 'To date must be on or after From date', field: 'to' } : undefined),
    ],
    placed(form, popup) {
      form.box('to').dataset.follows = ''
      picked = pickedIn(popup)
      const ticks = the('.rotation', popup)
      form.box('weekdays').closest('.col-12')!.before(ticks)
      ticks.addEventListener('change', ({ target }) => {
        const { value, checked } = target as HTMLInputElement
        rotation = [...rotation.filter(one => one !== value), ...(checked ? [value] : [])]
        for (const box of ticks.querySelectorAll('input')) {
          const place = the('.count', box.closest('label')!)
          place.hidden = !box.checked
          place.textContent = String(rotation.indexOf(box.value) + 1)
        }
      })
    },
    touched: () => picked().length > 0 || rotation.length > 0,
    agree: 'Save roster',
    async save({ weekdays, clear, ...dates }) {
      const days = weekdays.split(',').flatMap(day => (day === '' ? [] : Number(day)))
      const answer = await ask('harloRosterSave', { ...dates, emp_ids: picked(), rotation, weekdays: days, clear })
      told = clear ? 'Roster cleared' : `${answer.saved} roster day(s) saved`
      return answer
    },
  })
  if (sent) ui.toast(told)
  return sent !== undefined
}
