// Shows the organisation chart, and the lists of departments, designations, types and branches.

import { circle } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { type HrEmployee, isWorking } from '../rules/boot.ts'
import { type EntityName, entities } from '../rules/entities.ts'
import { type Node, tree } from '../rules/tree.ts'
import { entityList } from './entity-list.ts'
import { boot, can, refreshBoot } from './harlo.ts'
import { openEmployee } from './profile.ts'
import { type At, hrScreen } from './screen.ts'
import './org.css'

const about = ({ desig_name, dept_name }: HrEmployee) => `${desig_name || '—'} · ${dept_name || '—'}`
const node = ({ employee, reports }: Node): Markup =>
  html`<li><button type="button" data-employee="${employee.emp_id}" data-kbd-autofocus${!can('view') && html` disabled`}>${circle(employee.emp_name)}<b>${employee.emp_name}</b><span class="muted">${about(employee)}</span>${
    reports.length > 0 && html`<span class="badge-soft">${reports.length}</span>`
  }</button>${reports.length > 0 && html`<ul>${reports.map(node)}</ul>`}</li>`

async function drawTree({ into, isOver }: At) {
  into.addEventListener('click', ({ target }) => {
    const id = (target as Element).closest<HTMLElement>('[data-employee]')?.dataset.employee
    if (id) void openEmployee(Number(id))
  })
  let shown = ''
  const show = () => {
    const roots = tree(boot.employees.filter(isWorking))
    const now = html`<section class="sheet org"><div class="card-head"><h2>Who reports to whom</h2>
      <span class="muted">Employee → Team Lead → Manager → Head. Set "Reports to" on each employee; department heads see their whole department.</span></div>
      ${roots.length > 0 ? html`<ul class="tree">${roots.map(node)}</ul>` : html`<p class="void"><i class="bi bi-people"></i>No employees yet</p>`}</section>`
      .text
    if (now !== shown) into.innerHTML = now // to draw the same tree again would swallow a click that has just begun
    shown = now
  }
  show() // what is known at once, and then what other PCs have changed
  await refreshBoot()
  if (!isOver()) show()
}

const master = (name: EntityName, label: string) => ({
  label,
  icon: entities[name].icon,
  async draw({ into, tools, isOver }: At) {
    const list = entityList(name, { into, tools, title: label })
    await refreshBoot()
    if (!isOver()) await list.show()
  },
})

hrScreen({
  tabs: {
    tree: { label: 'Reporting hierarchy', icon: 'bi-diagram-3', draw: drawTree },
    dept: master('department', 'Departments'),
    desig: master('designation', 'Designations'),
    etype: master('emp_type', 'Employee Types'),
    branch: master('branch', 'Branches'),
  },
})
