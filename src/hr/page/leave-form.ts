// The form that asks for leave, for the user or for another employee.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { popupForm } from '../../toolkit/page/record-popup.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { LeaveAsked, LeaveBalance } from '../operations.ts'
import { boot, can, employeeOptions } from './harlo.ts'
import { refreshBadges } from './notices.ts'
import './leave.css'

/** Returns the markup that says how many days are left of each type of leave. */
export const balanceStrip = (balances: readonly LeaveBalance[]) =>
  html`${balances.map(
    ({ lt_code, lt_name, color, available }) =>
      html`<span class="balance" style="--tint: ${color}" title="${lt_name}">${lt_code}: <b>${available ?? 'unpaid'}</b></span>`,
  )}`

/**
 * Opens the form in which the user asks for leave. With `onBehalf` the leave is for another employee, who is chosen in the form. Resolves to true when the
 * request was sent.
 */
export async function leaveForm({ onBehalf = false } = {}) {
  const now = today(new Date())
  let days = 0
  const sent = await popupForm<LeaveAsked>({
    title: onBehalf ? 'Apply leave for an employee' : 'Apply for leave',
    icon: 'bi-airplane',
    fields: [
      ...(onBehalf
        ? [
            {
              name: 'emp_id',
              label: 'Employee',
              kind: 'choice',
              start: 0,
              required: true,
              wide: 12,
              options: [{ value: '', text: 'Select employee' }, ...employeeOptions()],
            } as const,
          ]
        : []),
      {
        name: 'lt_id',
        label: 'Leave type',
        kind: 'choice',
        start: 0,
        required: true,
        wide: 6,
        options: [{ value: '', text: 'Select' }, ...boot.leave_types.map(({ id, lt_name }) => ({ value: id, text: lt_name }))],
      },
      {
        name: 'half_day',
        label: 'Duration',
        kind: 'choice',
        wide: 6,
        options: ['Full day(s)', 'Half day — first half', 'Half day — second half'].map((text, value) => ({ value: String(value), text })),
      },
      { name: 'from_date', label: 'From', kind: 'date', required: true, wide: 6 },
      { name: 'to_date', label: 'To', kind: 'date', required: true, wide: 6 },
      { name: 'reason', label: 'Reason', kind: 'lines', wide: 12 },
      ...(onBehalf && can('hr') ? [{ name: 'approve_now', label: 'Approve immediately', kind: 'switch', start: 1, wide: 12 } as const] : []),
    ],
    values: { from_date: now, to_date: now },
    about: html`<p class="balances"></p>`,
    agree: 'Submit',
    checks: [
      ({ from_date, to_date }) =>
        to_date < from_date ? { title: 'Apply for leave', text: 'To date must be on or after From date', field: 'to_date' } : undefined,
    ],
    placed(form, popup) {
      const [from, to] = [form.box('from_date'), form.box('to_date') as HTMLInputElement]
      to.dataset.follows = ''
      const follow = () => {
        to.readOnly = form.box('half_day').value !== '0'
        if (to.readOnly) to.value = from.value
      }
      from.addEventListener('change', follow)
      form.box('half_day').addEventListener('change', follow)

      const strip = the('.balances', popup)
      const showBalances = latest(
        async (emp_id: number) =>
          emp_id === 0
            ? []
            : must('harloLeaveBalance', { emp_id }).catch((error: unknown): LeaveBalance[] => {
                if (!(error instanceof Unanswered)) throw error
                return []
              }),
        balances => void (strip.innerHTML = balanceStrip(balances).text),
      )
      if (onBehalf) form.box('emp_id').addEventListener('change', () => void showBalances(form.collect().emp_id!))
      else void showBalances(boot.me?.emp_id ?? 0)
    },
    async save(asked) {
      const answer = await ask('harloLeaveApply', asked)
      days = answer.days
      return answer
    },
  })
  if (!sent) return false
  ui.toast(`Leave request submitted (${counted(days, 'day')})`)
  void refreshBadges()
  return true
}
