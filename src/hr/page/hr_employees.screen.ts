// Shows the employees as a list or as cards. Each opens the employee's profile.
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { framedPage } from '../../toolkit/page/framed-page.ts'

import { circle } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type HrEmployee, isWorking, statOf } from '../rules/boot.ts'
import { pill } from '../rules/tones.ts'
import { dayText } from '../rules/words.ts'
import { editEmployee } from './employee-form.ts'
import { boot, can, departmentChoices } from './harlo.ts'
import { offerChecklist } from './hire.ts'
import { openEmployee, whenStaffChanges } from './profile.ts'
import { openingList } from './rows.ts'
import { type At, hrScreen } from './screen.ts'
import './employees.css'

const shown: Record<string, (employee: HrEmployee) => boolean> = { active: isWorking, exited: ({ emp_stat }) => [0, 3].includes(emp_stat), all: () => true }
const stat = ({ emp_stat }: HrEmployee) => pill(...statOf(emp_stat))

/** Moves the cursor to an employee's row; does nothing while the cards are shown. */
let goTo: ((emp_id: number) => void) | undefined

function listOf(at: At) {
  const list = openingList<HrEmployee>({
    into: the('#staff', at.into),
    tools: the('.files', at.tools),
    title: 'Employees',
    search: the<HTMLInputElement>('#staffFilter', at.into),
    record: ({ emp_id }) => `employee:${emp_id}`,
    number: false,
    grows: true,
    ownCreated: true,
    columns: [
      { name: 'emp_name', head: 'Employee', party: true, rest: true, second: ({ emp_code }) => emp_code || 'No code' },
      { name: 'desig_name', head: 'Designation', value: ({ desig_name }) => desig_name || '—' },
      { name: 'dept_name', head: 'Department', value: ({ dept_name }) => dept_name || '—' },
      { name: 'reports_to_name', head: 'Reports to', value: ({ reports_to_name }) => reports_to_name || '—', spare: true },
      { name: 'phone', head: 'Phone' },
      { name: 'doj', head: 'Joined', kind: 'date', show: ({ doj }) => dayText(doj) || '—' },
      { name: 'shift_name', head: 'Shift', value: ({ shift_name }) => shift_name || 'Default', spare: true },
      {
        name: 'login_user',
        head: 'ESS login',
        show: ({ login_user }) => (login_user ? pill(login_user, 'good') : '—'),
        words: ({ login_user }) => login_user || '—',
        spare: true,
      },
      { name: 'emp_stat', head: 'Status', value: ({ emp_stat }) => statOf(emp_stat)[0], show: stat },
    ],
    empty: 'No employees yet — add your first employee',
    open: ({ emp_id }) => openEmployee(emp_id),
  })
  goTo = emp_id => list.goOn(`employee:${emp_id}`)
  return list.show
}

/** Returns the texts below the name on an employee's card. */
const below = ({ emp_code, desig_name, dept_name, phone, reports_to_name }: HrEmployee) => ({
  code: emp_code || '—',
  job: `${desig_name || 'No designation'} · ${dept_name || 'No department'}`,
  reach: [phone || '—', reports_to_name].filter(Boolean).join(' · '),
})
const card = (employee: HrEmployee) => {
  const { code, job, reach } = below(employee)
  return html`<button type="button" class="sheet person" id="employee${employee.emp_id}" data-employee="${employee.emp_id}">${circle(employee.emp_name)}<b>${employee.emp_name}</b><span class="muted">${code}</span>${stat(employee)}
    <span>${job}</span><span class="muted">${reach}</span></button>`
}
/** Returns what can be read on an employee's card, for the filter. */
const text = (employee: HrEmployee) => [employee.emp_name, statOf(employee.emp_stat)[0], ...Object.values(below(employee))].join(' ').toLowerCase()

function cardsOf({ into }: At, search: HTMLInputElement) {
  const place = the('#staff', into)
  let employees: readonly HrEmployee[] = []
  const draw = () => {
    const typed = search.value.trim().toLowerCase()
    const found = employees.filter(employee => text(employee).includes(typed))
    place.innerHTML = (
      found.length > 0 ? html`<div class="people">${found.map(card)}</div>` : html`<p class="void"><i class="bi bi-people"></i>No employees</p>`
    ).text
  }
  search.addEventListener('input', draw)
  place.addEventListener('click', ({ target }) => {
    const id = (target as Element).closest<HTMLElement>('[data-employee]')?.dataset.employee
    if (id) void openEmployee(Number(id))
  })
  return (now: readonly HrEmployee[]) => {
    employees = now
    draw()
  }
}

async function add() {
  const id = await editEmployee()
  if (!id) return
  filter = the<HTMLInputElement>('#staffFilter').value = '' // it would hide the new employee, and so would a department
  await screen.turn({ dept: undefined })
  goTo?.(id)
  await offerChecklist(id)
}

/** The text in the filter. It stays when the page is drawn again. */
let filter = ''

async function draw(at: At) {
  const { into, tools, view, isOver } = at
  const cards = view.view === 'cards'
  tools.innerHTML =
    html`<span class="files head-tools">${cards && html`<button type="button" class="btn btn-quiet" id="export" title="From the list">Export</button>`}</span>${can('hr') && html`<button type="button" class="btn btn-quiet" id="import" title="NIVRA Masters → Employee (bulk Excel import)">NIVRA import</button><button type="button" class="btn btn-primary" id="addEmployee" data-kbd="new">Add employee</button>`}`.text
  into.innerHTML =
    html`<div class="hr-filters"><select class="form-select" id="dept" aria-label="Department" data-no-search="true" data-no-unsaved>${departmentChoices(history.state?.dept ?? view.dept)}</select>
    <input type="search" class="form-control list-search" id="staffFilter" placeholder="Filter list…" aria-label="Filter list" autocomplete="off" data-kbd-autofocus>
    <span class="switch"><button type="button" class="icon-btn ${!cards && 'active'}" title="List" data-view=""><i class="bi bi-list-ul"></i></button><button type="button" class="icon-btn ${cards && 'active'}" title="Cards" data-view="cards"><i class="bi bi-grid"></i></button></span></div>
    <div id="staff" class="${!cards && 'fills'}"></div>`.text
  const search = the<HTMLInputElement>('#staffFilter', into)
  search.value = filter
  search.addEventListener('input', () => void (filter = search.value))
  const dept = the<HTMLSelectElement>('#dept', into)
  for (const button of into.querySelectorAll<HTMLElement>('[data-view]'))
    button.addEventListener('click', () => void screen.turn({ view: button.dataset.view, dept: undefined }))
  tools.querySelector('#addEmployee')?.addEventListener('click', add)
  tools.querySelector('#export')?.addEventListener('click', () => void screen.turn({ view: undefined, dept: undefined }))
  tools.querySelector('#import')?.addEventListener('click', () => {
    tools.replaceChildren()
    framedPage(into, {
      page: 'employeeMas',
      note: html`NIVRA's own <b>Employee Master</b> (Excel template import, bulk add). Employees added here appear in Harlo — then complete their HR profile from <b>Employees</b>.`,
    })
  })

  goTo = undefined
  const show = cards ? cardsOf(at, search) : listOf(at)
  const draw = () => {
    const ofTab = boot.employees.filter(shown[view.st ?? 'active'] ?? shown.all!)
    show(ofTab.filter(({ dept_id }) => dept.value === '' || String(dept_id) === dept.value))
    showCounts()
  }
  dept.addEventListener('change', () => {
    history.replaceState({ dept: dept.value }, '') // the department stays when the page is drawn again, such as after a change of an employee
    draw()
  })
  draw() // shows the known list at once, and the new one when it has arrived
  const fresh = await must('harloEmployees')
  if (JSON.stringify(fresh) !== JSON.stringify(boot.employees)) await ask('hrAnew') // or the next page would offer the old list
  boot.employees = fresh
  if (!isOver()) draw()
}

const tab = (label: string) => ({ label: html`${label} <span class="muted count-of"></span>`, draw })
const screen = hrScreen({ field: 'st', tabIfUnknown: 'all', keeps: ['view'], tabs: { active: tab('Active'), exited: tab('Exited'), all: tab('All') } })
function showCounts() {
  for (const [name, holds] of Object.entries(shown)) the(`[data-tab=${name}] .count-of`).textContent = String(boot.employees.filter(holds).length)
}
whenStaffChanges(() => screen.reload())
if (new URLSearchParams(location.search).has('add') && can('hr')) {
  history.replaceState(null, '', location.pathname)
  void add()
}
