// Shows new employees, and the tasks that are still to be done for each.
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { circle } from '../../toolkit/rules/columns.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type Joiner, type OnboardingTask, progress } from '../rules/hiring.ts'
import { dayText } from '../rules/words.ts'
import { addressOf } from './cards.ts'
import { editEntity, entityRows } from './entity-list.ts'
import { can, employee, employeeOptions } from './harlo.ts'
import { createLogin } from './login-form.ts'
import { openEmployee } from './profile.ts'
import { type At, hrScreen } from './screen.ts'
import './hiring.css'

const joiner = (one: Joiner, shown: number) => {
  const part = progress(one)
  return html`<li><a href="?emp=${one.emp_id}" data-emp="${one.emp_id}" aria-current="${one.emp_id === shown}">${circle(one.emp_name)}<span><b>${one.emp_name}</b><br>
    <span class="muted">Joined ${dayText(one.doj) || '—'}</span></span><span class="progress-line ${part === 100 && 'good'}"><i style="--part: ${part}"></i>${part}%</span></a></li>`
}

const task = ({ id, task_name, done, done_at, due_date }: OnboardingTask) => {
  const when = done ? `Done ${dayText(done_at)}` : due_date && `Due ${dayText(due_date)}`
  return html`<label><input type="checkbox" class="form-check-input" id="task${id}" data-task="${id}" data-no-unsaved${done === 1 && html` checked`}><span>${task_name}</span>${when && html`<small>${when}</small>`}</label>`
}

function checklist(emp_id: number, tasks: readonly OnboardingTask[]) {
  const name = employee(emp_id)?.emp_name ?? ''
  const letter = addressOf({ to: 'hr_documents', query: { tab: 'letters', emp: String(emp_id) } })
  const done = tasks.filter(({ done }) => done === 1).length
  return html`<div class="one-head">${circle(name)}<h2>${name}</h2><span class="muted">${done} of ${tasks.length} done</span>
      <span class="does"><button type="button" class="btn btn-quiet" id="addTask" data-does="add">Add task</button> <button type="button" class="btn btn-quiet" data-does="profile">Profile</button>
      <button type="button" class="btn btn-quiet" id="newLogin" data-does="login">ESS login</button>${letter && html`<a class="btn btn-quiet" href="${letter}">Appointment letter</a>`}</span></div>
    <div class="tasks scrolls">${
      tasks.length > 0
        ? [...groupsOf(tasks, ({ category }) => category || 'General')].map(([category, list]) => html`<h3>${category}</h3>${list.map(task)}`)
        : html`<p class="none">No tasks</p>`
    }</div>`
}

async function start(emp_id: number) {
  const { success, message, created } = await ui.busy('Please wait…', () => ask('harloOnboardInit', { emp_id }))
  if (!success) {
    await ui.alert('Not started', message || 'Something went wrong', 'error')
    return screen.reload() // the box is empty again, so the same employee can be chosen once more
  }
  ui.toast(created > 0 ? `Checklist created (${created} tasks)` : 'Checklist already exists')
  await screen.turn({ emp: String(emp_id) })
}

async function draw({ into, tools, view, isOver }: At) {
  tools.innerHTML =
    html`<select class="form-select" id="start" aria-label="Start onboarding" data-no-unsaved><option value="">Start onboarding for…</option>${employeeOptions().map(
      ({ value, text }) => html`<option value="${value}">${text}</option>`,
    )}</select>`.text
  const box = the<HTMLSelectElement>('#start', tools)
  box.addEventListener('change', () => box.value && void start(Number(box.value)))
  const joiners = await must('harloOnboardBoard')
  const shown = Number(view.emp) || joiners[0]?.emp_id || 0
  const tasks = shown ? await entityRows('onboard_task', { emp_id: shown }) : []
  if (isOver()) return
  into.innerHTML = html`<div class="fills side-by-side"><section class="sheet"><div class="card-head"><h2>New joiners</h2></div>${
    joiners.length > 0
      ? html`<ul class="picks">${joiners.map(one => joiner(one, shown))}</ul>`
      : html`<p class="none">No onboarding yet. Hire from Recruitment or start one above.</p>`
  }</section><section class="sheet" id="one">${
    shown ? checklist(shown, tasks) : html`<div class="void"><i class="bi bi-rocket-takeoff"></i><p>Select a new joiner</p></div>`
  }</section></div>`.text
  into.addEventListener('click', event => {
    const emp = (event.target as Element).closest<HTMLElement>('[data-emp]')?.dataset.emp
    if (!emp) return
    event.preventDefault()
    void screen.turn({ emp })
  })
  const one = the('#one', into)
  one.addEventListener('change', async ({ target }) => {
    const tick = target as HTMLInputElement
    const { success, message } = await ask('harloSave', { entity: 'onboard_task', row: { id: Number(tick.dataset.task), done: tick.checked ? 1 : 0 } })
    if (success) return screen.reload()
    await ui.alert('Not saved', message || 'Something went wrong', 'error')
  })
  const does: Record<string, () => unknown> = {
    add: async () => (await editEntity('onboard_task', { emp_id: shown })) && screen.reload(),
    profile: () => openEmployee(shown),
    login: async () => (can('hr') ? (await createLogin(shown)) && screen.reload() : ui.toast('Only Admin / HR can create logins', 'info')),
  }
  one.addEventListener('click', ({ target }) => void does[(target as Element).closest<HTMLElement>('[data-does]')?.dataset.does ?? '']?.())
}

const screen = hrScreen({ tabs: { all: { label: 'Onboarding', draw } } })
