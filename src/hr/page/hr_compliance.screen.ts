// Shows what is due for a month's wages (PF, ESI, professional tax), which details of employees are missing, and the rates used.
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { framedPage } from '../../toolkit/page/framed-page.ts'
import { once } from '../../toolkit/page/once.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { grouped, rupees, wholeRupees } from '../../toolkit/rules/inr.ts'
import type { Compliance } from '../operations.ts'
import { monthAsked } from '../rules/days.ts'
import { NO_END } from '../rules/settings.ts'
import { pill } from '../rules/tones.ts'
import { dayText, monthLabel } from '../rules/words.ts'
import { card, figureList } from './cards.ts'
import { editEmployee } from './employee-form.ts'
import { employee } from './harlo.ts'
import { openEmployee } from './profile.ts'
import { personColumn } from './requests.ts'
import { openingList } from './rows.ts'
import { type At, hrScreen } from './screen.ts'
import { whenSet } from './when-set.ts'

const plain = (amount: number) => `₹${grouped(amount)}`
const people = (count: number) => counted(count, 'employee')

async function read({ tools, view }: At) {
  const ym = monthAsked(view.ym, today(new Date()))
  tools.innerHTML = html`<input type="month" class="form-control" id="month" aria-label="Month" value="${ym}" required>`.text
  whenSet(the<HTMLInputElement>('#month', tools), ym => screen.turn({ ym }))
  return { ym, found: (await must('harloCompliance', { ym }))! }
}

const figure = (caption: string, value: number, below: string) => html`<div>${caption}<b>${wholeRupees(value)}</b><small class="muted">${below}</small></div>`
const slab = ({ from, to, amt }: Compliance['settings']['pt_slabs'][number]) => `${plain(from)}–${to > NO_END ? 'above' : plain(to)}: ${plain(amt)}`

async function drawOverview(at: At) {
  const { found } = await read(at)
  const { into, isOver } = at
  if (isOver()) return
  const { totals, due, missing, below_min, settings } = found
  const isSet = settings.min_wage_monthly > 0
  into.innerHTML = html`<section class="sheet figures below" style="--of: 4">${[
    figure('Provident Fund', totals.pf, `${people(totals.pf_emps)} · due ${dayText(due.pf)}`),
    figure('ESI', totals.esi, `${people(totals.esi_emps)} · due ${dayText(due.esi)}`),
    figure('Professional Tax', totals.pt, `${people(totals.pt_emps)} · due ${dayText(due.pt)}`),
    figure('LWF', totals.lwf, 'employee share'),
  ]}</section><section class="cards even two"><div>${card({ title: 'Employees with missing statutory details', about: String(missing.length), body: html`<div id="missing"></div>` })}</div>
  <div>${card({
    title: 'Minimum wage check',
    about: isSet ? `${plain(settings.min_wage_monthly)} / month` : 'Not set',
    body: isSet ? html`<div id="below"></div>` : html`<p class="none">Set the minimum monthly wage in HRMS Settings → Statutory.</p>`,
  })}${card({
    title: 'Rates in use',
    link: { text: 'Change', to: 'hr_settings', query: { tab: 'stat' } },
    body: figureList([
      ['PF (employee)', `${settings.pf_rate}% of basic, wage ceiling ${plain(settings.pf_wage_ceiling)}`],
      ['ESI (employee)', `${settings.esi_rate}% when gross ≤ ${plain(settings.esi_gross_ceiling)}`],
      ['Professional Tax', settings.pt_slabs.map(slab).join(' · ')],
      ['TDS', pill('Coming soon', 'off')],
    ]),
  })}</div></section>`.text
  openingList<Compliance['missing'][number]>({
    into: the('#missing', into),
    title: 'Missing details',
    ownCreated: true,
    record: ({ emp_id }) => `employee:${emp_id}`,
    number: false,
    columns: [
      { ...personColumn, second: ({ emp_code }) => emp_code },
      {
        name: 'gaps',
        head: 'Missing',
        wide: true,
        value: ({ gaps }) => gaps.join(', '),
        show: ({ gaps }) => html`${gaps.map(gap => html`${pill(gap, 'warn')} `)}`,
      },
    ],
    opens: 'Edit',
    open: once(async ({ emp_id }) => {
      if (!(await editEmployee(emp_id))) return
      await screen.reload()
      await openEmployee(emp_id)
    }),
    empty: 'All complete ✔',
  }).show(missing)
  if (isSet)
    openingList<Compliance['below_min'][number]>({
      into: the('#below', into),
      title: 'Below minimum wage',
      ownCreated: true,
      record: ({ emp_name }) => `employee:${emp_name}`,
      number: false,
      columns: [
        { ...personColumn, rest: true },
        { name: 'gross', head: 'Gross', kind: 'amount' },
        {
          name: 'short',
          head: 'Short by',
          kind: 'amount',
          value: ({ gross, min_wage }) => min_wage - gross,
          show: ({ gross, min_wage }) => html`<span class="bad">${rupees(min_wage - gross)}</span>`,
        },
      ],
      empty: 'Everyone is paid at least the minimum ✔',
    }).show(below_min)
}

const form = (title: string, first: string, second: string | Markup) =>
  html`<section class="sheet form-card"><h2>${title}</h2><p>${first}</p><small class="muted">${second}</small></section>`

async function drawForms(at: At) {
  const { ym, found } = await read(at)
  const { into, isOver } = at
  if (isOver()) return
  const { totals, employer, due, below_min, settings, rows } = found
  const isSet = settings.min_wage_monthly > 0
  into.innerHTML = html`<section class="form-cards">${[
    form('Provident Fund (EPF)', `ECR return — employee share ${rupees(totals.pf)}, employer share ≈ ${rupees(employer.pf)}`, `Due ${dayText(due.pf)}`),
    form(
      'Employee State Insurance (ESI)',
      `Monthly contribution — employee ${rupees(totals.esi)}, employer (3.25%) ≈ ${rupees(employer.esi)}`,
      `Due ${dayText(due.esi)}`,
    ),
    form('Professional Tax (PT)', `${totals.pt_emps} employee(s) · ${rupees(totals.pt)}`, `Due ${dayText(due.pt)} (state rules vary)`),
    form('Labour Welfare Fund (LWF)', rupees(totals.lwf), 'As per state calendar'),
    form(
      'Minimum wages',
      below_min.length > 0 ? `${below_min.length} employee(s) below ${plain(settings.min_wage_monthly)}` : 'All employees at or above the set minimum',
      isSet ? 'Set in HRMS Settings' : 'Set the minimum in HRMS Settings',
    ),
    form('Tax Deducted at Source (TDS) · Form 16', "Will be added together with NIVRA's TDS setup", 'Coming soon'),
  ]}</section><section class="sheet"><div class="card-head"><h2>Contribution sheet — ${monthLabel(ym)}</h2><span class="files head-tools ms-auto"></span></div><div id="contributions"></div></section>`.text
  openingList<Compliance['rows'][number]>({
    into: the('#contributions', into),
    tools: the('.files', into),
    title: `Statutory ${ym}`,
    ownCreated: true,
    record: ({ emp_id }) => `employee:${emp_id}`,
    number: false,
    columns: [
      { ...personColumn, rest: true },
      { name: 'uan', head: 'UAN', value: ({ emp_id }) => employee(emp_id)?.uan_no || '' },
      { name: 'esi_no', head: 'ESI no.', value: ({ emp_id }) => employee(emp_id)?.esi_no || '' },
      { name: 'gross', head: 'Gross', kind: 'amount', sum: true },
      { name: 'pf', head: 'PF (employee)', kind: 'amount', sum: true },
      { name: 'esi', head: 'ESI (employee)', kind: 'amount', sum: true },
      { name: 'pt', head: 'PT', kind: 'amount', sum: true },
      { name: 'lwf', head: 'LWF', kind: 'amount', sum: true },
    ],
    empty: 'No payroll for this month in NIVRA',
  }).show(rows)
}

const screen = hrScreen({
  tabs: {
    dash: { label: 'Compliance overview', icon: 'bi-speedometer2', draw: drawOverview },
    nivra: {
      label: 'NIVRA Statutory',
      icon: 'bi-link-45deg',
      draw: ({ into }) =>
        framedPage(into, {
          page: 'statutory',
          title: 'Statutory',
          note: html`NIVRA's own <b>Statutory</b> screen — PF / ESI / LWF / PT payable and payments. Posts to NIVRA accounts as before.`,
        }),
    },
    forms: { label: 'Returns & forms', icon: 'bi-file-earmark-text', draw: drawForms },
  },
})
