// Shows the planned shifts of all employees for two weeks, and the list of shifts.
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addDays, eachDay, isDay, today, weekday, weekdays } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { sundayFrom } from '../rules/attendance.ts'
import { type HrEmployee, isWorking, type Shift, weekOff } from '../rules/boot.ts'
import { planned, type RosterDay } from '../rules/days.ts'
import { entityList } from './entity-list.ts'
import { boot, can, refreshBoot } from './harlo.ts'
import { rosterForm } from './roster-form.ts'
import { openingList } from './rows.ts'
import { type At, hrScreen } from './screen.ts'
import { whenSet } from './when-set.ts'
import './shifts.css'

const DAYS = 14

const short = ({ shift_name }: Shift) => shift_name.slice(0, 3).toUpperCase()

async function drawRoster({ into, tools, view, isOver }: At) {
  const first = isDay(view.from) ? view.from : today(new Date())
  const days = eachDay(first, addDays(first, DAYS - 1))
  const last = days.at(-1)!
  tools.innerHTML = html`<button type="button" class="icon-btn" title="Previous" data-by="-7"><i class="bi bi-chevron-left"></i></button>
    <input type="date" class="form-control" aria-label="First day" value="${first}" required>
    <button type="button" class="icon-btn" title="Next" data-by="7"><i class="bi bi-chevron-right"></i></button><span class="files head-tools"></span>
    ${can('mgr') && html`<button type="button" class="btn btn-primary" id="assign" data-kbd="new">Assign / rotate shifts</button>`}`.text
  whenSet(the<HTMLInputElement>('[type=date]', tools), from => screen.turn({ from }))
  let from = first // two quick presses go two weeks on
  for (const button of tools.querySelectorAll<HTMLElement>('[data-by]'))
    button.addEventListener('click', () => {
      from = addDays(from, Number(button.dataset.by))
      void screen.turn({ from })
    })
  tools.querySelector('#assign')?.addEventListener('click', async () => void ((await rosterForm(first, last)) && (await screen.reload())))

  into.innerHTML =
    html`<div class="hr-filters"><input type="search" class="form-control list-search" placeholder="Filter…" aria-label="Filter" autocomplete="off" data-kbd-autofocus></div>
    <div id="planner" class="fills planner sunday-${sundayFrom(first, 2)}"></div>`.text

  const [roster] = await Promise.all([must('harloRosterGet', { from: first, to: last }), refreshBoot()])
  if (isOver()) return
  const { shifts, settings, employees } = boot
  const rosterOf = new Map<string, RosterDay>(roster.map(row => [`${row.emp_id} ${row.roster_date}`, row]))
  const plan = (person: HrEmployee, day: string) =>
    planned(day, { shift_id: person.shift_id, free: weekOff(person, settings) }, shifts, rosterOf.get(`${person.emp_id} ${day}`))
  const words = (person: HrEmployee, day: string) => {
    const { off, shift } = plan(person, day)
    return off ?? (shift ? short(shift) : '')
  }
  const cell = (person: HrEmployee, day: string) => {
    const { off, shift, byRoster } = plan(person, day)
    if (off) return html`<span class="day-mark WO" title="${off === 'OFF' ? 'Off (roster)' : 'Weekly off'}">${off}</span>`
    if (!shift) return ''
    return html`<span class="shift-mark ${byRoster && 'rostered'}" style="--tint: ${shift.color}" title="${shift.shift_name} (${byRoster ? 'roster' : 'regular'})">${short(shift)}</span>`
  }
  into.insertAdjacentHTML(
    'beforeend',
    html`<p class="muted">Outlined = set by roster; plain = employee's regular shift. ${shifts.map(
      (shift, place) => html`${place > 0 && ' · '}<b class="shift-name" style="--tint: ${shift.color}">${short(shift)}</b> ${shift.shift_name}`,
    )}</p>`.text,
  )
  openingList<HrEmployee>({
    into: the('#planner', into),
    tools: the('.files', tools),
    title: `Roster ${first}`,
    search: the<HTMLInputElement>('.list-search', into),
    record: ({ emp_id }) => `employee:${emp_id}`,
    number: false,
    grows: true,
    ownCreated: true,
    columns: [
      { name: 'emp_name', head: 'Employee', party: true, rest: true, second: ({ shift_name }) => shift_name || (shifts[0]?.shift_name ?? '') },
      ...days.map(
        (day): Column<HrEmployee> => ({
          name: day,
          head: `${day.slice(8)} ${weekdays[weekday(day)]}`,
          value: person => words(person, day),
          show: person => cell(person, day),
        }),
      ),
    ],
    empty: 'No active employees',
  }).show(employees.filter(isWorking))
}

async function drawShifts({ into, tools, isOver }: At) {
  await refreshBoot()
  if (isOver()) return
  into.innerHTML = '<div id="shifts"></div>'
  entityList('shift', {
    into: the('#shifts', into),
    tools,
    empty: 'No shifts',
    note: html`In nine hours with an hour's break a full day after 480 minutes leaves no room: whoever comes late has half a day. After 420 he has a late mark.`,
  })
  into.insertAdjacentHTML(
    'beforeend',
    '<p class="muted">The first shift is the default for employees with no shift set. Set an employee\'s regular shift in their profile; use the roster for rotations / changes on specific dates.</p>',
  )
}

const screen = hrScreen({
  tabs: {
    roster: { label: 'Roster planner', icon: 'bi-calendar-week', draw: drawRoster },
    shifts: { label: 'Shift master', icon: 'bi-clock', draw: drawShifts },
  },
})
