// Shows trainings: to HR all with their participants, to employees their own.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { popupForm } from '../../toolkit/page/record-popup.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { circle } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { attended, attendedPill, type Enrolment, type Training, trainingModes, trainingPill } from '../rules/growth.ts'
import { dayText } from '../rules/words.ts'
import { employeePicker, pickedIn } from './employee-picker.ts'
import { editEntity, entityRows } from './entity-list.ts'
import { can } from './harlo.ts'
import { openingList } from './rows.ts'
import { type At, hrScreen } from './screen.ts'
import './growth.css'
import './hiring.css'

const days = ({ start_date, end_date }: Partial<Training>) => [dayText(start_date) || '—', dayText(end_date)].filter(Boolean).join(' – ')
const modeOf = (mode: string) => trainingModes[mode] ?? mode

async function drawOwn({ into, isOver }: At) {
  const [mine, all] = await Promise.all([entityRows('training_emp'), entityRows('training')])
  if (isOver()) return
  into.innerHTML = html`<section class="sheet"><div class="card-head"><h2>My trainings</h2></div><div id="mine"></div></section>`.text
  const list = mine.map(({ id, training_id, attend_status, score }) => {
    const { title = '', trainer = '', mode = '', start_date = '', end_date = '' } = all.find(({ id }) => id === training_id) ?? {}
    return { id, title, trainer, mode: modeOf(mode), dates: start_date && days({ start_date, end_date }), attend_status, score }
  })
  openingList<(typeof list)[number]>({
    into: the('#mine', into),
    record: ({ id }) => `training_emp:${id}`,
    number: false,
    columns: [
      { name: 'title', head: 'Training', rest: true, show: ({ title }) => html`<b>${title}</b>`, second: ({ trainer }) => trainer },
      { name: 'dates', head: 'Dates', wide: true, show: ({ dates }) => html`<span class="text-nowrap">${dates}</span>` },
      { name: 'mode', head: 'Mode' },
      { name: 'attend_status', head: 'My status', show: ({ attend_status }) => attendedPill(attend_status) },
      { name: 'score', head: 'Score', value: ({ score }) => score || '—' },
    ],
    empty: 'You are not enrolled in any training',
  }).show(list)
}

async function enrol({ id, title }: Training, there: readonly Enrolment[]) {
  let picked: () => number[]
  const fresh = () => picked().filter(emp_id => !there.some(one => one.emp_id === emp_id))
  let sent = 0
  const done = await popupForm<{ title: string }>({
    title: `Enroll — ${title}`,
    icon: 'bi-person-plus',
    size: 'lg',
    fields: [{ name: 'title', label: '', kind: 'hidden' }],
    values: { title },
    about: employeePicker(there.map(({ emp_id }) => emp_id)),
    placed(_form, popup) {
      picked = pickedIn(popup)
    },
    touched: () => fresh().length > 0,
    agree: 'Enroll',
    checks: [
      () => {
        if (fresh().length > 0) return
        ui.toast('Select new employees to enroll', 'info')
        return true
      },
    ],
    save() {
      const emp_ids = fresh()
      sent = emp_ids.length
      return ask('harloTrainingEnroll', { training_id: id, emp_ids, title })
    },
  })
  if (!done) return false
  ui.toast(`${sent} enrolled`)
  return true
}

const row = ({ id, emp_name = '', attend_status, score, feedback }: Enrolment) =>
  html`<tr data-enrolment="${id}"><td><div class="party-name">${circle(emp_name)}<span>${emp_name}</span></div></td>
    <td><select class="form-select" name="attend_status" aria-label="Status of ${emp_name}" data-no-search="true" data-no-unsaved>${attended.map(
      one => html`<option${one === attend_status && html` selected`}>${one}</option>`,
    )}</select></td>
    <td><input type="number" step="any" class="form-control" name="score" aria-label="Score of ${emp_name}" value="${score}" data-no-unsaved></td>
    <td><input class="form-control" name="feedback" aria-label="Feedback on ${emp_name}" value="${feedback}" autocomplete="off" data-inr-skip data-no-unsaved></td></tr>`

/** The cursor begins on the open programme: in the first box, a key typed too early would change somebody's status. */
const programme = ({ id, title, start_date, mode, status }: Training, shown: boolean) =>
  html`<li><a href="?t=${id}" data-t="${id}" aria-current="${shown}"${shown && html` data-kbd-autofocus`}><i class="bi bi-mortarboard"></i><span><b>${title}</b><br><span class="muted">${[dayText(start_date), modeOf(mode)].filter(Boolean).join(' · ')}</span></span>${trainingPill(status)}</a></li>`

function one(training: Training, there: readonly Enrolment[]) {
  const { title, trainer, descr } = training
  return html`<div class="one-head"><h2>${title}</h2><span class="muted">${[trainer, days(training)].filter(Boolean).join(' · ')}</span>
      <span class="does"><button type="button" class="btn btn-quiet" data-does="edit">Edit</button> <button type="button" class="btn btn-quiet" data-does="enrol">Enroll</button></span></div>${
        descr && html`<p class="none">${descr}</p>`
      }<div class="scrolls">${
        there.length > 0
          ? html`<table class="list enrolled"><thead><tr><th>Employee</th><th>Status</th><th>Score</th><th>Feedback</th></tr></thead><tbody>${there.map(row)}</tbody></table>`
          : html`<p class="none">No one enrolled yet</p>`
      }</div>`
}

async function draw(at: At) {
  if (!can('hr')) return drawOwn(at)
  const { into, tools, view, isOver } = at
  tools.innerHTML = '<button type="button" class="btn btn-primary" data-kbd="new">New training</button>'
  the('button', tools).addEventListener(
    'click',
    async () => void ((await editEntity('training', {}, { startValues: { status: 'planned', start_date: today(new Date()) } })) && (await screen.reload())),
  )
  const all = await entityRows('training')
  const shown = view.t ? all.find(({ id }) => String(id) === view.t) : all[0]
  const there = shown ? await entityRows('training_emp', { training_id: shown.id }) : []
  if (isOver()) return
  into.innerHTML = html`<div class="fills side-by-side"><section class="sheet"><div class="card-head"><h2>Programmes</h2></div>${
    all.length > 0 ? html`<ul class="picks">${all.map(training => programme(training, training === shown))}</ul>` : html`<p class="none">No trainings yet</p>`
  }</section><section class="sheet" id="one">${
    shown ? one(shown, there) : html`<div class="void"><i class="bi bi-mortarboard"></i><p>Create a training programme</p></div>`
  }</section></div>`.text
  the('.side-by-side', into).addEventListener('click', async event => {
    const { t, does } = (event.target as Element).closest<HTMLElement>('[data-t], [data-does]')?.dataset ?? {}
    if (t) {
      event.preventDefault()
      await screen.turn({ t })
    } else if (does) {
      const done = await (does === 'edit' ? editEntity('training', shown) : enrol(shown!, there))
      if (done) await (done === 'deleted' ? screen.turn({ t: undefined }) : screen.reload())
    }
  })
  the('#one', into).addEventListener('change', async ({ target }) => {
    const box = target as HTMLInputElement
    const { success, message } = await keep(box)
    if (success) ui.toast('Saved')
    else await ui.alert('Not saved', message || 'Something went wrong', 'error') // what was entered stays in the box
  })
}

/** Saves a participant's status, score or feedback: what stands in its box. */
async function keep(box: HTMLInputElement) {
  const { name, value } = box
  const id = Number(box.closest<HTMLElement>('[data-enrolment]')!.dataset.enrolment)
  const answer = await ask('harloSave', { entity: 'training_emp', row: { id, [name]: value } })
  if (answer.success) box.defaultValue = value
  return answer
}

if (can('hr')) {
  addEventListener('pagehide', () => {
    const typed = document.activeElement as HTMLInputElement | null
    if (typed?.matches('.enrolled input') && typed.value !== typed.defaultValue) void keep(typed) // the box reports no change when a key leads away
  })
}
const screen = hrScreen({ tabs: { all: { label: 'Training', draw } } })
