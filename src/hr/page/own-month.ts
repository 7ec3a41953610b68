// Shows an employee's month: a calendar, its sums, and the clocked times.
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { monthWeeks, today, weekdays } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { codeLabels, codeMark, hoursColumn, inMinutes, minutesColumn, type PunchRow } from '../rules/attendance.ts'
import type { Code } from '../rules/days.ts'
import { dayText, hoursAndMinutes, monthLabel, timeOfDay } from '../rules/words.ts'
import { figureList, figuresOf } from './cards.ts'
import { correctionForm } from './correction-form.ts'
import { whenSet } from './when-set.ts'
import './attendance.css'

const now = () => today(new Date())

const calendar = (ym: string, codes: readonly Code[]) =>
  html`<div class="month-days">${weekdays.map(day => html`<b>${day}</b>`)}${monthWeeks(`${ym}-01`)
    .flat()
    .map(day => {
      const number = Number(day.slice(8))
      const code = codes[number - 1]
      if (!day.startsWith(ym)) return codes.length > 0 || day < ym ? html`<i></i>` : ''
      return code === undefined
        ? ''
        : html`<span class="${day > now() && 'later'}" title="${[number, code && codeLabels[code]].filter(Boolean).join(' — ')}">${number}${codeMark(code)}</span>`
    })}</div>`

/** The sums beside the calendar in the user's own month. Payable days follow. */
const ownSums = {
  P: 'Present',
  HD: 'Half days',
  LP: 'Leave (paid)',
  LU: 'Leave (unpaid)',
  A: 'Absent',
  WO: 'Week offs',
  H: 'Holidays',
  late: 'Late marks',
  ot_min: 'Overtime',
} as const
/** The sums above the calendar in an employee's profile. Payable days follow there, too. */
const profileSums = { P: 'Present', L: 'Leave', A: 'Absent', WO: 'Week off', late: 'Late marks' } as const

interface Options {
  ym: string
  /** The employee, if it isn't the user. Then no correction can be asked for. */
  emp_id?: number
  /** Called when another month is chosen. */
  monthChosen: (ym: string) => unknown
  /** Called after a request was sent. */
  changed?: () => unknown
}

/**
 * Reads an employee's month and shows it in `into`: a calendar, the month's sums, and the clocked times. Without `emp_id`, shows the user's own month. When the
 * user chooses another month, `monthChosen` must show that month.
 */
export async function ownMonth(into: HTMLElement, { ym, emp_id, monthChosen, changed }: Options) {
  const { summary = null, punches = [] } = (await must('harloMyAttendance', { ym, ...(emp_id && { emp_id }) })) ?? {}
  const names = Object.entries(emp_id ? profileSums : ownSums) as [keyof typeof ownSums | 'L', string][]
  const sums = names.map(([name, text]) => [text, name === 'ot_min' ? hoursAndMinutes(summary?.ot_min) : String(summary?.[name] ?? 0)] as const)
  const payable = summary?.payable_days ?? 0
  into.innerHTML =
    html`${emp_id && html`<section class="sheet figures">${figuresOf([...sums, ['Payable days', payable]])}</section>`}<div class="own-month"><section class="sheet"><div class="card-head"><h2>${monthLabel(ym)}</h2>
      <input type="month" class="form-control" aria-label="Month" value="${ym}" required data-no-unsaved>${
        !emp_id && html`<button type="button" class="btn btn-quiet" data-does="correct">Request correction</button>`
      }</div>${calendar(ym, summary?.codes ?? [])}</section>
    ${
      !emp_id &&
      html`<section class="sheet"><div class="card-head"><h2>Summary</h2></div>${figureList([...sums, ['Payable days', html`<b class="payable">${payable}</b>`]])}</section>`
    }</div>
    <section class="sheet"><div class="card-head"><h2>Punches</h2></div><div class="punches"></div></section>`.text
  whenSet(the<HTMLInputElement>('[type=month]', into), monthChosen)
  into.querySelector('[data-does=correct]')?.addEventListener('click', async () => void ((await correctionForm()) && (await changed?.())))
  listTable<PunchRow>({
    into: the('.punches', into),
    title: 'Punches',
    ownCreated: true,
    record: ({ att_date }) => `day:${att_date}`,
    number: false,
    grows: true,
    columns: [
      { name: 'att_date', head: 'Date', kind: 'date', show: ({ att_date }) => dayText(att_date) },
      { name: 'att_status', head: 'Status', show: ({ att_status }) => codeMark(att_status) },
      { name: 'clock_in', head: 'In', words: ({ clock_in }) => timeOfDay(clock_in) },
      { name: 'clock_out', head: 'Out', words: ({ clock_out }) => timeOfDay(clock_out) },
      hoursColumn('work_min', 'Worked'),
      minutesColumn('late_min', 'Late', inMinutes),
      hoursColumn('ot_min', 'OT'),
      emp_id ? { name: 'in_src', head: 'Source', rest: true } : { name: 'remarks', head: 'Remarks', rest: true },
    ],
    empty: 'No punches this month',
  }).show(punches)
}
