// Shows the day at a glance: who is present, which requests wait, and what is coming up.
import { listPopup } from '../../toolkit/page/list-popup.ts'
import { weekday, weekdays } from '../../toolkit/rules/calendar.ts'
import { circle } from '../../toolkit/rules/columns.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { wholeRupees } from '../../toolkit/rules/inr.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import { celebrations, type Dashboard, needsAttention } from '../rules/dashboard.ts'
import { holidayType } from '../rules/entities.ts'
import { inBrief, requests, type WaitingLeave } from '../rules/requests.ts'
import { dayText, monthLabel } from '../rules/words.ts'
import { addressOf, barChart, card, columnChart, figureList, figureTable, type Way } from './cards.ts'
import { readFirst } from './first-read.ts'
import { can } from './harlo.ts'
import { bindClock, myDayCard } from './my-day.ts'
import { decide } from './requests.ts'
import { type At, hrScreen } from './screen.ts'

const figure = (caption: string, value: number, way: Way, { look, more }: { look?: 'bad' | 'warn' | undefined; more?: string | false } = {}) => {
  const address = addressOf(way)
  const inside = html`${caption}<b class="${value > 0 && look}">${value}${more && html`<small class="warn">${more}</small>`}</b>`
  return address ? html`<a href="${address}" data-kbd-autofocus>${inside}</a>` : html`<div>${inside}</div>`
}

const figures = ({ kpi }: Dashboard) =>
  html`<section class="sheet figures">${[
    figure('Total employees', kpi.total, { to: 'hr_employees' }),
    figure('Present today', kpi.present, { to: 'hr_attendance' }),
    figure('On leave', kpi.on_leave, { to: 'hr_leave' }),
    figure('Absent', kpi.absent, { to: 'hr_attendance' }, { look: 'bad', more: kpi.not_marked > 0 && `+${kpi.not_marked} not in` }),
    figure('Late today', kpi.late, { to: 'hr_attendance' }),
    figure('Pending approvals', kpi.pending_approvals, { to: 'hr_approvals' }, { look: 'warn' }),
  ]}</section>`

const trendTitle = 'Attendance — last 7 days'
const trend = (days: Dashboard['trend']) =>
  html`<section class="sheet"><div class="card-head"><h2>${trendTitle}<small class="muted">% of working employees present</small></h2><button type="button" class="card-link" id="trendTable">Table</button></div>${columnChart(
    days.map(({ date, label, present, working, pct }) => ({
      label,
      value: pct,
      text: `${pct}%`,
      tip: `${dayText(date)}: ${present} of ${working} present (${pct}%)`,
    })),
    100,
  )}</section>`
const showTrend = (days: Dashboard['trend']) =>
  listPopup<Dashboard['trend'][number]>({
    id: 'trendDays',
    title: trendTitle,
    list: {
      record: ({ date }) => `day:${date}`,
      number: false,
      columns: [
        { name: 'date', head: 'Date', kind: 'date', rest: true, show: ({ date }) => dayText(date) },
        { name: 'present', head: 'Present', kind: 'count' },
        { name: 'working', head: 'Working', kind: 'count' },
        { name: 'pct', head: '%', kind: 'count', words: ({ pct }) => `${pct}%` },
      ],
      empty: 'No days yet',
    },
    entries: days,
  })

/** Shown to a company without employees: a button that adds the first one. */
const first = html`<section class="sheet my-day"><div><strong>Nobody works here yet, as far as Harlo knows.</strong></div>
  <a class="btn btn-primary" href="/hr_employees?add=1">Add your first employee</a></section>`
/** Returns the card of waiting leave requests. They are decided right there. */
const waiting = ({ approvals: { leaves, corrections, claims, advances } }: Dashboard) => {
  const also = [
    [corrections, 'attendance correction'],
    [claims, 'expense claim'],
    [advances, 'advance request'],
  ] as const
  const row = (leave: WaitingLeave) =>
    html`<tr data-leave="${leave.id}"><td><div class="party-name">${circle(leave.emp_name)}<span>${leave.emp_name}</span><span class="second">${inBrief(leave)}</span></div></td>
      <td class="row-actions"><button type="button" class="answer yes" title="Approve"><i class="bi bi-check-lg"></i></button> <button type="button" class="answer no" title="Reject"><i class="bi bi-x-lg"></i></button></td></tr>`
  const body = html`${leaves.length > 0 ? html`<table class="list tall" id="waiting"><tbody>${leaves.map(row)}</tbody></table>` : html`<p class="none">No leave waiting for you ✨</p>`}${
    corrections + claims + advances > 0 && html`<p class="also">Also waiting: ${also.map(([count, what]) => counted(count, what)).join(' · ')}</p>`
  }`
  return card({ title: 'Pending leave approvals', link: { text: 'View all', to: 'hr_approvals' }, body })
}

const hiring = ({ recruit, kpi }: Dashboard) =>
  recruit &&
  card({
    title: 'Hiring',
    link: { text: 'Open', to: 'hr_recruitment' },
    body: figureList([
      ['Open jobs', recruit.open_jobs],
      ['Positions', recruit.openings],
      ['In pipeline', recruit.pipeline],
      ['Joined this month', kpi.joiners_month],
      ['Serving notice', kpi.on_notice],
    ]),
  })

/** Returns the card with the wages of this month and the last. */
const payroll = ({ payroll: wages, advances_outstanding }: Dashboard) => {
  const block = (title: string, { ym, gross, net, balance }: NonNullable<typeof wages>['current']) =>
    html`<h3>${title} · ${monthLabel(ym)}</h3>${figureList([
      ['Gross', wholeRupees(gross)],
      ['Net', wholeRupees(net)],
      ['Salary payable', html`<span class="${balance > 0 ? 'bad' : 'good'}">${wholeRupees(balance)}</span>`],
    ])}`
  return (
    wages &&
    card({
      title: 'Payroll',
      about: 'NIVRA',
      link: { text: 'Open', to: 'hr_payroll' },
      look: 'wages',
      body: html`${block('This month', wages.current)}${block('Last month', wages.previous)}${figureList([['Employee advances outstanding', wholeRupees(advances_outstanding)]])}`,
    })
  )
}

/** The steps of an employment, each with its page. */
const steps: [step: string, what: string, to: ScreenName][] = [
  ['Hire', 'Recruitment & Onboarding', 'hr_recruitment'],
  ['Manage', 'Employees & Documents', 'hr_employees'],
  ['Track', 'Attendance & Leave', 'hr_attendance'],
  ['Pay', 'Payroll & Compliance', 'hr_payroll'],
  ['Evaluate', 'Performance & Appraisal', 'hr_performance'],
  ['Grow', 'Training & Increments', 'hr_training'],
  ['Offboard', 'Resignation & Settlement', 'hr_exit'],
]
const lifecycle = () =>
  card({
    title: 'Employee lifecycle',
    about: 'Hire → Offboard, all in Harlo',
    body: html`<ol class="steps">${steps.map(([step, what, to]) => {
      const address = addressOf({ to })
      return address && html`<li><a href="${address}"><b>${step}</b><small class="muted">${what}</small></a></li>`
    })}</ol>`,
  })

async function draw({ into, isOver }: At) {
  const day = (await readFirst('harloDashboard'))!
  if (isOver()) return
  const holidays = day.holidays.map(({ hol_name, hol_type, hol_date }) => ({
    name: hol_name,
    second: holidayType(hol_type).label,
    figure: dayText(hol_date),
    under: weekdays[weekday(hol_date)],
  }))
  into.innerHTML =
    html`${day.kpi.total === 0 && can('hr') && first}${day.my && myDayCard(day.my)}${figures(day)}${can('hr') && lifecycle()}<section class="cards">
    <div>${day.trend.length > 0 && trend(day.trend)}
      ${card({ title: 'Celebrations', about: 'next 30 days', body: figureTable(celebrations(day), 'No birthdays or anniversaries coming up') })}</div>
    <div>${card({ title: 'Employees by department', body: barChart(day.departments.slice(0, 8)) })}
      ${card({ title: 'Upcoming holidays', link: { text: 'All', to: 'hr_leave', query: { tab: 'holidays' } }, body: figureTable(holidays, 'No holidays added yet') })}${can('hr') && hiring(day)}</div>
    <div>${can('mgr') && waiting(day)}${can('hr') && payroll(day)}
      ${card({ title: 'Needs attention', look: 'wraps', body: figureTable(needsAttention(day), 'All clear 👍') })}</div>
  </section>`.text
  bindClock(into, screen.reload)
  into.querySelector('#waiting')?.addEventListener('click', async ({ target }) => {
    const button = (target as Element).closest('.answer')
    const id = Number(button?.closest<HTMLElement>('[data-leave]')?.dataset.leave)
    if (id && (await decide('leave', { id }, button!.matches('.yes'), { ...requests.leave, reject: '' }))) await screen.reload()
  })
  into.querySelector('#trendTable')?.addEventListener('click', () => void showTrend(day.trend))
}

const screen = hrScreen({ tabs: { home: { label: 'Dashboard', draw } } })
