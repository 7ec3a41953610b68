// The day at a glance: who is here, what waits for an answer, what comes next.
import { must } from '../../toolkit/page/ask.ts'
import { listPopup } from '../../toolkit/page/list-popup.ts'
import { weekday } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { weekdays } from '../rules/boot.ts'
import { celebrations, type Dashboard, needsAttention } from '../rules/dashboard.ts'
import { holidayType } from '../rules/entities.ts'
import { dayText } from '../rules/words.ts'
import { addressOf, barChart, card, columnChart, rows, type Way } from './cards.ts'
import { can } from './harlo.ts'
import { type At, hrScreen } from './screen.ts'

const figure = (caption: string, value: number, way: Way, { look, more }: { look?: 'bad' | 'warn' | undefined; more?: string | false } = {}) => {
  const address = addressOf(way)
  const inside = html`${caption}<b class="${value > 0 && look}">${value}${more && html`<small class="warn">${more}</small>`}</b>`
  return address ? html`<a href="${address}">${inside}</a>` : html`<div>${inside}</div>`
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
  html`<section class="sheet"><div class="card-head"><h2 title="% of working employees present">${trendTitle}</h2><button type="button" class="btn btn-link" id="trendTable">Table</button></div>${columnChart(
    days.map(({ date, label, present, working, pct }) => ({
      label,
      value: pct,
      text: working ? `${pct}%` : '–',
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
        { name: 'pct', head: '%', kind: 'count', show: ({ pct }) => `${pct}%` },
      ],
      empty: 'No days yet',
    },
    entries: days,
  })

/** A company without employees is led to its first. */
const first = html`<section class="void"><i class="bi bi-people"></i><p>Nobody works here yet, as far as Harlo knows.</p>
  <p><a class="btn btn-primary" href="/hr_employees?add=1">Add your first employee</a></p></section>`

async function draw({ into, isOver }: At) {
  const day = (await must('harloDashboard'))!
  if (isOver()) return
  if (day.kpi.total === 0 && can('hr')) {
    into.innerHTML = first.text
    return
  }
  const holidays = day.holidays.map(({ hol_name, hol_type, hol_date }) => ({
    ...{ name: hol_name, second: holidayType(hol_type).label, figure: dayText(hol_date), under: weekdays[weekday(hol_date)] },
  }))
  into.innerHTML = html`${figures(day)}<section class="cards">
    <div>${card({ title: 'Employees by department', body: barChart(day.departments.slice(0, 8)) })}</div>
    <div>${card({ title: 'Needs attention', body: rows(needsAttention(day), 'All clear 👍') })}
      ${card({ title: 'Celebrations', about: 'next 30 days', body: rows(celebrations(day), 'No birthdays or anniversaries coming up') })}</div>
    <div>${day.trend.length > 0 && trend(day.trend)}
      ${card({ title: 'Upcoming holidays', link: { text: 'All', to: 'hr_holidays' }, body: rows(holidays, 'No holidays added yet') })}</div>
  </section>`.text
  into.querySelector('#trendTable')?.addEventListener('click', () => void showTrend(day.trend))
}

hrScreen({ tabs: { home: { label: 'Dashboard', draw } } })
