// Shows the company's settings for HR, the role of each user type, and which login belongs to which employee.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { once } from '../../toolkit/page/once.ts'
import { recordForm } from '../../toolkit/page/record-form.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { grouped } from '../../toolkit/rules/inr.ts'
import { withOthersChanges } from '../../toolkit/rules/others-changes.ts'
import type { Login, UserType } from '../operations.ts'
import { roles } from '../rules/roles.ts'
import { exitTasks, listIn, NO_LIMIT, type OnboardTask, onboardTasks, onboardText, settingFields, slabs, type TaxSlab } from '../rules/settings.ts'
import { boot, can, employee, employeeOptions, refreshBoot } from './harlo.ts'
import { type At, hrScreen } from './screen.ts'
import './settings.css'

interface More {
  /** The boxes with a single value, which are filled in here. */
  boxes?: ReturnType<typeof plain>
  /** The message after the save. */
  said?: string
  note?: string
}

/** Draws a form with its button. `read` returns the settings to save. What another PC has changed meanwhile stays, in settings that the user left as they were. */
function card({ into }: At, title: string, body: Markup, read: () => Record<string, string>, { boxes, said = 'Settings saved', note }: More = {}) {
  into.innerHTML =
    html`<form class="sheet setting" autocomplete="off" novalidate><div class="card-head"><h2>${title}</h2><button class="btn btn-primary" id="saveSettings" data-hint="ALT+S">Save</button></div>
    <div class="inner">${body}${note && html`<p class="muted">${note}</p>`}</div></form>`.text
  const form = the<HTMLFormElement>('form', into)
  boxes?.put(boot.settings as Record<string, string>)
  const [opened, begun] = [boot.settings, read()]
  /** The settings that another PC has changed. The others are saved as the boxes show them, also where a setting was empty and its box shows the usual value. */
  const changed = () => Object.fromEntries(Object.entries(boot.settings).filter(([name, value]) => value !== opened[name as keyof typeof opened]))
  const save = once(async () => {
    const typed = read()
    const settings = () => withOthersChanges(typed, begun, changed())
    const answer = await ui.busy('Saving…', async () => (await refreshBoot()) && ask('harloSettingsSave', { settings: settings() }))
    if (!answer) return // the user was told why
    const { success, message } = answer
    if (!success) return ui.alert('Not saved', message || 'Something went wrong', 'error')
    await refreshBoot()
    await screen.reload()
    ui.toast(said)
  })
  form.addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  addKeys([{ key: 'Alt+S', label: 'Save', act: () => form.requestSubmit() }])
  return form
}

type Fields = (typeof settingFields)[keyof typeof settingFields]
const plain = (fields: Fields) => recordForm<Record<string, string | number>>(fields as never, { prefix: 'set-' })
/** Returns the settings in the boxes as texts. An emptied box is saved with its usual value, so it shows that value again. */
function textsOf(form: ReturnType<typeof plain>) {
  const settings = form.collect()
  form.put(settings)
  return Object.fromEntries(Object.entries(settings).map(([name, value]) => [name, String(value)]))
}

function drawTime(at: At) {
  const form = plain(settingFields.time)
  const note = 'Every so many late marks in a month cost half a payable day; 0 costs nothing. A new exit begins with this notice period.'
  card(at, 'Attendance & leave', form.markup, () => textsOf(form), { boxes: form, note })
}

const slabRow = ({ from, to, amt }: TaxSlab) =>
  html`<tr>${Object.entries({ from, to, amt }).map(
    ([name, value]) =>
      html`<td><input class="form-control amount" type="number" step="any" min="0" name="${name}" value="${value}" aria-label="${name === 'amt' ? 'Tax' : name}"></td>`,
  )}<td><button type="button" class="btn btn-row btn-danger-quiet" title="Remove this slab"><i class="bi bi-x-lg"></i></button></td></tr>`

function drawStatutory(at: At) {
  const form = plain(settingFields.stat)
  const table = html`<h3 class="section">Professional Tax</h3><table class="slabs"><thead><tr><th>Monthly gross from (₹)</th><th>to (₹)</th><th>Tax a month (₹)</th><th></th></tr></thead>
    <tbody>${listIn<TaxSlab>(boot.settings.pt_slabs).map(slabRow)}</tbody></table><button type="button" class="btn btn-quiet" id="addSlab">Add slab</button>`
  const typed = () =>
    [...the<HTMLTableSectionElement>('.slabs tbody', at.into).rows].map(row => {
      const [from, to, amt] = [...row.querySelectorAll('input')].map(({ value }) => value)
      return { from: from!, to: to!, amt: amt! }
    })
  card(at, 'Statutory', html`${form.markup}${table}`, () => ({ ...textsOf(form), pt_slabs: JSON.stringify(slabs(typed())) }), {
    boxes: form,
    note: `A slab to ${grouped(NO_LIMIT)} has no upper limit.`,
  })
  const body = the<HTMLTableSectionElement>('.slabs tbody', at.into)
  the('#addSlab', at.into).addEventListener('click', () => {
    body.insertAdjacentHTML('beforeend', slabRow({ from: 0, to: NO_LIMIT, amt: 0 }).text)
    const first = body.rows[body.rows.length - 1]!.querySelector('input')!
    first.focus()
    first.select()
  })
  body.addEventListener('click', ({ target }) => (target as Element).closest('button')?.closest('tr')?.remove())
}

function drawLists(at: At) {
  const { onboard_checklist, exit_checklist } = boot.settings
  const box = (id: string, label: string, hint: string, text: string) =>
    html`<div><label for="${id}">${label}</label><textarea class="form-control" id="${id}" rows="14">${text}</textarea><small class="muted">${hint}</small></div>`
  const text = (id: string) => the<HTMLTextAreaElement>(id, at.into).value
  card(
    at,
    'Checklists',
    html`<div class="columns-2">${box('onboardList', 'Onboarding', 'One task a line. A category may follow: Laptop | IT', onboardText(listIn<OnboardTask>(onboard_checklist)))}${box(
      'exitList',
      'Exit clearance',
      'One task a line.',
      listIn<string>(exit_checklist).join('\n'),
    )}</div>`,
    () => ({ onboard_checklist: JSON.stringify(onboardTasks(text('#onboardList'))), exit_checklist: JSON.stringify(exitTasks(text('#exitList'))) }),
    { said: 'Checklists saved' },
  )
}

/** Saves a change at once, and draws the tab again. After a refusal, too, it then shows what the server has. */
async function change(send: () => Promise<{ success: boolean; message?: string }>, said: string) {
  const { success, message } = await ui.busy('Saving…', send)
  await refreshBoot() // also after a refusal: of two requests, the first may have been accepted
  await screen.reload()
  if (success) ui.toast(said)
  else await ui.alert('Not saved', message || 'Something went wrong', 'error')
  return success
}

const choice = (label: string, chosen: string, options: readonly (readonly [value: string | number, text: string])[], locked = false) =>
  html`<select class="form-select" aria-label="${label}"${locked && html` disabled`}>${options.map(([value, text]) => html`<option value="${value}"${String(value) === chosen && html` selected`}>${text}</option>`)}</select>`

/** Keeps the cursor out of the boxes when the tab opens: a key typed too early must not change somebody's role. */
const withoutCursor = () => void (document.body.dataset.kbdNofocus = '')

async function drawRoles({ into, tools }: At) {
  withoutCursor()
  const types = await must('harloRoles')
  const named = Object.entries(roles)
  into.innerHTML = '<section></section>'
  if (can('admin') && !types.some(({ harlo_role }) => harlo_role === 'employee')) {
    tools.innerHTML = '<button type="button" class="btn btn-primary">Set up Harlo roles</button>'
    the('button', tools).addEventListener('click', () => void change(() => ask('harloRoleSetup'), 'Harlo roles are set up'))
  }
  const list = listTable<UserType>({
    into: the('section', into),
    title: 'User types',
    ownCreated: true,
    record: ({ id }) => `type:${id}`,
    number: false,
    columns: [
      { name: 'user_type_name', head: 'User type', rest: true },
      {
        name: 'harlo_role',
        head: 'Role in HR',
        show: ({ id, user_type_name, harlo_role }) =>
          choice(`Role of ${user_type_name}`, harlo_role, [['', '— None, unless linked —'], ...named], !can('admin') || id === 1),
        words: ({ harlo_role }) => (harlo_role ? roles[harlo_role] : ''),
      },
    ],
    empty: 'No user types',
  })
  list.show(types)
  list.body.addEventListener('change', ({ target }) => {
    const type = list.rowOf(target as Element)
    if (type) void change(() => ask('harloRoleSave', { type_id: type.id, role: (target as HTMLSelectElement).value as UserType['harlo_role'] }), 'Role saved')
  })
}

/** Returns the company's logins. A cloud without a list of them for HR has the one of Users & Roles. */
async function allLogins(): Promise<Login[]> {
  try {
    return await must('harloLogins')
  } catch (error) {
    const { data } = error instanceof Unanswered && error.isUnknown ? await must('orgUsersList') : {}
    if (!data) throw error
    return data.users.map(({ id, username, f_name, l_name, user_type }) => ({
      id,
      username,
      name: [f_name, l_name].filter(Boolean).join(' '),
      user_type,
      user_type_name: data.types.find(type => type.id === user_type)?.user_type_name ?? '',
      emp_id: boot.employees.find(({ user_id }) => user_id === id)?.emp_id ?? 0,
    }))
  }
}

async function drawLogins({ into }: At) {
  withoutCursor()
  const logins = await allLogins()
  into.innerHTML = '<section></section>'
  const nameOf = (id: number) => employee(id)?.emp_name ?? 'this employee'
  const isBound = ({ can_move }: Login) => can_move === 0
  const bound = logins.flatMap(login => (isBound(login) ? [login.emp_id] : []))
  const list = listTable<Login>({
    into: the('section', into),
    title: 'Logins',
    ownCreated: true,
    record: ({ id }) => `login:${id}`,
    number: false,
    grows: true,
    columns: [
      { name: 'username', head: 'Login', second: ({ name }) => name },
      { name: 'user_type_name', head: 'User type', rest: true },
      {
        name: 'emp_id',
        head: 'Employee',
        show: login => {
          const { username, emp_id, can_unlink } = login
          const others = employeeOptions(emp_id).filter(({ value }) => value === emp_id || !bound.includes(value))
          const none = [0, '— No employee —'] as const
          const options = [...(can_unlink === 0 ? [] : [none]), ...others.map(({ value, text }) => [value, text] as const)]
          return choice(`Employee of ${username}`, String(emp_id), options, isBound(login))
        },
        words: ({ emp_id }) => (emp_id ? nameOf(emp_id) : ''),
      },
    ],
    empty: 'No logins',
  })
  list.show(logins)

  const link = (emp_id: number, link_user_id: number) => ask('harloLinkLogin', { emp_id, link_user_id })
  async function follow(login: Login, chosen: number) {
    const { id, username, emp_id, can_unlink } = login
    if (!chosen) {
      if (!emp_id) return true
      const text = `Unlink login "${username}" from ${nameOf(emp_id)}?`
      return (await ui.ask({ title: 'Please confirm', text, yes: 'Yes', no: 'No' })) && change(() => link(emp_id, 0), 'Login unlinked')
    }
    const { user_id = 0, login_user } = employee(chosen) ?? {} // not every login is in the list
    if (user_id && user_id !== id) {
      const text = `${nameOf(chosen)} is already linked to login "${login_user || `#${user_id}`}". Move ${nameOf(chosen)} to "${username}"?`
      if (!(await ui.ask({ title: 'Please confirm', text, yes: 'Yes', no: 'No' }))) return false
    }
    return change(async () => {
      const freed = emp_id && can_unlink !== 0 ? await link(emp_id, 0) : { success: true } // a login belongs to one employee at most
      return freed.success ? link(chosen, id) : freed
    }, 'Login linked')
  }
  list.body.addEventListener('change', async ({ target }) => {
    const box = target as HTMLSelectElement
    const login = list.rowOf(box)
    if (login && !(await follow(login, Number(box.value)))) box.value = String(login.emp_id)
  })
}

const screen = hrScreen({
  tabs: {
    time: { label: 'Attendance & leave', icon: 'bi-clock', draw: drawTime },
    stat: { label: 'Statutory', icon: 'bi-bank', draw: drawStatutory },
    lists: { label: 'Checklists', icon: 'bi-list-check', draw: drawLists },
    roles: { label: 'Roles', icon: 'bi-shield-check', draw: drawRoles },
    logins: { label: 'Employee logins', icon: 'bi-person-badge', draw: drawLogins },
  },
})
