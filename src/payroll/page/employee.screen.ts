// Shows the employees of the staff app. Payroll has its own employees.
import { ask, must } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { AppEmployee } from '../operations.ts'
import './attendance.css'

show(html`<div class="page-head"><h1>Employees of the Staff App</h1><div class="head-tools"><button type="button" class="btn btn-quiet" id="importEmployees">Import Employees</button></div></div>
  ${['Staff', 'Workers'].map(
    title =>
      html`<div class="page-head"><h2 class="staff-head">${title}</h2><div class="head-tools"></div></div><section id="${title.toLowerCase()}"></section>`,
  )}`)

const listOf = (into: string, title: string, empty: string) =>
  listTable<AppEmployee>({
    into: the(into),
    title,
    tools: the(into).previousElementSibling!.lastElementChild as HTMLElement,
    record: ({ employeeId }) => `staff:${employeeId}`,
    columns: [
      { name: 'employeeId', head: 'Employee ID' },
      { name: 'employeeName', head: 'Name', rest: true },
      { name: 'phone', head: 'Phone' },
      { name: 'salary', head: 'Salary', kind: 'count', show: ({ salary }) => (salary ? String(salary) : '') },
      { name: 'address', head: 'Address', value: ({ address }) => address || '—' },
    ],
    empty,
  })
const [staff, workers] = [listOf('#staff', 'Staff', 'No Staff Records'), listOf('#workers', 'Workers', 'No Worker Records')]

async function load() {
  const all = must('getEmployees')
  const those = (areStaff: boolean) => all.then(rows => rows.filter(({ salaryType }) => (salaryType === 1) === areStaff))
  await Promise.all([staff.read(those(true)), workers.read(those(false))])
}
const bringIn = once(async () => {
  const { success, message } = await ui.busy('Please wait...', () => ask('importEmployeesFromFirebase'))
  if (!success) return ui.alert('Import Failed!', message || '', 'error')
  ui.toast('Imported Successfully!', 'success', message, 2000)
  await load()
})
the('#importEmployees').addEventListener('click', bringIn)
addKeys([{ key: 'Alt+I', label: 'Import', act: () => void bringIn() }])
await load()
