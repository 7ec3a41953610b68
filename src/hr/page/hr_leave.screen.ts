// Shows requests for leave, the user's own leave, and a calendar of who is away.
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { type Day, monthEnd, monthWeeks, today, weekdays } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { monthAsked } from '../rules/days.ts'
import { entities, type Holiday } from '../rules/entities.ts'
import { isAway, type LeaveRequest, mayCancel } from '../rules/requests.ts'
import { dayText, monthLabel, timeOfDay } from '../rules/words.ts'
import { boot, can } from './harlo.ts'
import { balanceStrip, leaveForm } from './leave-form.ts'
import { refreshBadges } from './notices.ts'
import { columnsOf, decisions, personColumn, statusColumn } from './requests.ts'
import { openingList } from './rows.ts'
import { type At, hrScreen } from './screen.ts'
import { whenSet } from './when-set.ts'
import './leave.css'

const now = () => today(new Date())
/** Lists start with the first day of last year. */
const since = () => `${Number(now().slice(0, 4)) - 1}-01-01`

/** Draws the buttons that ask for leave. `done` is called after a request was sent. */
function offers(tools: HTMLElement, done: () => unknown) {
  tools.innerHTML =
    html`<span class="files head-tools"></span>${can('mgr') && html`<button type="button" class="btn btn-quiet" data-for="other">Apply for an employee</button>`}${
      can('self') && html`<button type="button" class="btn btn-primary" data-for="me" data-kbd="new">Apply for leave</button>`
    }`.text
  for (const button of tools.querySelectorAll<HTMLElement>('[data-for]'))
    button.addEventListener('click', async () => void ((await leaveForm({ onBehalf: button.dataset.for === 'other' })) && (await done())))
}

const columns: Column<LeaveRequest>[] = [
  ...columnsOf('leave'),
  {
    name: 'created_at',
    head: 'Applied',
    kind: 'date',
    show: ({ created_at }) => html`<small>${dayText(created_at)}</small>`,
    second: ({ created_at }) => timeOfDay(created_at),
    spare: true,
  },
  statusColumn(),
]

const listed = (isOwn: boolean) => async (at: At) => {
  const { into, tools, isOver } = at
  offers(tools, () => screen.reload())
  into.innerHTML = html`${isOwn && html`<p class="balances"></p>`}<div id="requests" class="fills asked"></div>`.text
  async function showBalances() {
    const balances = await must('harloLeaveBalance', { emp_id: boot.me!.emp_id })
    if (!isOver()) the('.balances', into).innerHTML = balanceStrip(balances).text
  }
  const read = (): Promise<unknown> => Promise.all([list.read(must('harloLeaveList', { from: since(), ...(isOwn && { mine: 1 }) })), isOwn && showBalances()])
  const list = openingList<LeaveRequest>({
    into: the('#requests', into),
    tools: the('.files', tools),
    title: isOwn ? 'My leave' : 'Leave requests',
    record: ({ id }) => `leave:${id}`,
    number: false,
    grows: true,
    ownCreated: true,
    columns: isOwn ? columns : [personColumn, ...columns],
    actions: [
      ...decisions('leave', read), // also in the user's own list: who has nobody above decides their own leave
      {
        name: 'cancel',
        label: 'Cancel',
        says: 'Cancel leave',
        look: 'danger',
        when: leave => (isOwn || can('hr')) && mayCancel(leave, can('hr'), now()),
        async act({ id, emp_name, from_date }) {
          const about = `${emp_name}, ${dayText(from_date)}`
          if (!(await ui.ask({ title: 'Please confirm', about, text: 'Cancel this leave?', yes: 'Cancel leave', no: 'No', loses: true }))) return
          const { success, message } = await ui.busy('Please wait…', () => ask('harloLeaveCancel', { id }))
          if (success) ui.toast('Leave cancelled')
          else await ui.alert('Not cancelled', message || 'Something went wrong', 'error')
          void refreshBadges()
          await read() // without an answer it may be cancelled all the same
        },
      },
    ],
    empty: 'No leave requests',
  })
  await read()
}

// ---- the calendar

const SHOWN = 4

async function drawCalendar({ into, tools, view, isOver }: At) {
  const ym = monthAsked(view.ym, now())
  const first = `${ym}-01`
  tools.innerHTML = html`<input type="month" class="form-control" aria-label="Month" value="${ym}" required>`.text
  whenSet(the<HTMLInputElement>('input', tools), ym => screen.turn({ ym }))
  const [leaves, holidays] = await Promise.all([
    must('harloLeaveList', { from: first, to: monthEnd(first) }),
    must('harloHolidays', { year: Number(ym.slice(0, 4)) }),
  ])
  if (isOver()) return
  const cell = (day: Day) => {
    const away = leaves.filter(leave => isAway(leave, day))
    const holiday = holidays.find(({ hol_date }) => hol_date === day)
    return html`<div class="${[holiday && 'holiday', day === now() && 'is-today'].filter(Boolean).join(' ')}"><b>${Number(day.slice(8))}</b>${
      holiday && html`<span class="badge-soft violet">${holiday.hol_name}</span>`
    }${away
      .slice(0, SHOWN)
      .map(
        ({ emp_name, lt_name, color }) => html`<span class="away" style="--tint: ${color}" title="${emp_name} — ${lt_name}">${emp_name}</span>`,
      )}${away.length > SHOWN && html`<small class="muted">+${away.length - SHOWN} more</small>`}</div>`
  }
  into.innerHTML =
    html`<section class="sheet"><div class="card-head"><h2>${monthLabel(ym)}</h2></div><div class="leave-days">${weekdays.map(name => html`<b class="head">${name}</b>`)}${monthWeeks(
      first,
    )
      .flat()
      .map(day => (day.startsWith(ym) ? cell(day) : html`<i></i>`))}</div></section>`.text
}

function drawHolidays({ into, tools }: At) {
  tools.innerHTML = html`<span class="files head-tools"></span>`.text
  const year = Number(now().slice(0, 4))
  const list = openingList<Holiday>({
    into,
    tools: the('.files', tools),
    title: 'Holidays',
    record: ({ id }) => `holiday:${id}`,
    number: false,
    ownCreated: true,
    columns: entities.holiday.columns(boot),
    empty: 'No holidays added yet',
  })
  // Next year's holidays are added, because in December they are the next ones.
  return list.read(Promise.all([year, year + 1].map(year => must('harloHolidays', { year }))).then(years => years.flat()))
}

const screen = hrScreen({
  tabs: {
    all: { label: 'Requests', icon: 'bi-inbox', when: () => can('view'), draw: listed(false) },
    mine: { label: 'My leave', icon: 'bi-person', when: () => can('self'), draw: listed(true) },
    calendar: { label: 'Calendar', icon: 'bi-calendar3', draw: drawCalendar },
    holidays: { label: 'Holidays', icon: 'bi-calendar-heart', draw: drawHolidays },
  },
})
