// Beat Management: which shops are visited, when and by whom; how far the salesmen have got; the money and return requests that they brought back; and reports.
import { ask, must } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { go, isBuilt } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { needed } from '../../toolkit/page/needed.ts'
import { today as dayOf } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { beatList } from './beat-list.ts'
import { beatReport } from './beat-report.ts'
import { collections } from './collections.ts'
import { openOffice } from './office.ts'
import { returnRequests } from './return-requests.ts'
import { runStatus } from './run-status.ts'
import { weekPlan } from './week-plan.ts'
import './beats.css'

const panes = {
  list: ['Beats', beatList],
  schedule: ['Schedule', weekPlan],
  status: ['Field Status', runStatus],
  coll: ['Collections', collections],
  ret: ['Return Requests', returnRequests],
  rep: ['Reports', beatReport],
} as const
type Pane = keyof typeof panes
const names = Object.keys(panes) as Pane[]

document.body.dataset.notesMs = '1800'
show(html`<p class="muted" role="status">Loading...</p>`)
const meta = (await needed(must('beatMeta').finally(() => show(html``))))!
const { me, salesmen, today } = meta
me.poster ??= !me.sales // who may not after all is refused
show(html`<div class="page-head"><h1>Beat Management</h1><div class="tabs" role="tablist">${names.map(
  name =>
    html`<button type="button" class="tab" role="tab" id="${name}Tab" aria-controls="${name}Pane">${panes[name][0]}<span class="badge-soft warn" hidden></span></button>`,
)}</div>
    <div class="head-tools">${isBuilt('beat_today') && html`<button type="button" class="btn btn-quiet" id="todayBtn">Today's Beat<span class="key">ALT+T</span></button>`}${
      me.manager && html`<button type="button" class="btn btn-primary" id="newBtn">New Beat<span class="key">ALT+N</span></button>`
    }</div></div>
  ${
    me.manager &&
    salesmen.every(({ has_left }) => has_left) &&
    html`<p class="no-salesman"><i class="bi bi-exclamation-triangle"></i> No Sales Person user yet. Create one in <a href="/organisation">Organisation Master → Users &amp; Roles</a> with user type Sales Person, then assign beats to them here.</p>`
  }
  ${names.map(name => html`<section class="tab-pane" id="${name}Pane" role="tabpanel" aria-labelledby="${name}Tab" hidden></section>`)}`)

/** Shows on their tabs how many collections and return requests wait for a decision, for users who may decide them. All days count. */
function count() {
  if (!me.poster) return
  const all = { from: '2000-01-01', to: today, salesman_id: 0 }
  const asked = {
    coll: must('beatCollectionList', { ...all, post_stat: 0 }).then(rows => rows.map(({ coll_date: day, salesman_name }) => ({ day, salesman_name }))),
    ret: must('beatReturnList', { ...all, ret_stat: 0 }).then(rows => rows.map(({ req_date: day, salesman_name }) => ({ day, salesman_name }))),
  }
  for (const name of ['coll', 'ret'] as const)
    void asked[name].then(
      waiting => {
        Object.assign(the(`#${name}Tab .badge-soft`), { textContent: String(waiting.length), hidden: waiting.length === 0 })
        office.waiting[name] = waiting
        for (const tell of office.whenCounted) tell()
      },
      () => void (the(`#${name}Tab .badge-soft`).hidden = true), // the last number may be wrong by now
    )
  void ask('beatCollectionList', { ...all, post_stat: 2 }).then(begun => {
    office.inPosting = begun.length
    for (const tell of office.whenCounted) tell()
  })
}
const office = openOffice(meta, count)

const named = new URLSearchParams(location.search)
let open: Pane | undefined
const opened = new Map<Pane, { shown: () => unknown }>()
function turnTo(name: Pane) {
  open = name
  history.replaceState(history.state, '', `?tab=${name}`) // F5 and the way back from a beat's day lead to this tab
  for (const other of names) {
    const tab = the(`#${other}Tab`)
    tab.classList.toggle('active', other === name)
    tab.ariaSelected = String(other === name)
    the(`#${other}Pane`).hidden = other !== name
  }
  const pane = opened.get(name) ?? panes[name][1](the(`#${name}Pane`), office)
  opened.set(name, pane)
  for (const button of document.querySelectorAll<HTMLElement>('[data-of]')) button.hidden = button.dataset.of !== `${name}Pane`
  pane.shown()
}
for (const name of names)
  the(`#${name}Tab`).addEventListener('click', ({ detail }) => {
    if (detail > 0) the(`#${name}Tab`).blur() // pressed by the mouse: the keys are the list's
    turnTo(name)
  })

/** After midnight the first press on a page that was left open opens it anew: its "today", and every To, would be yesterday. */
const openedOn = dayOf(new Date())
the('#page').addEventListener(
  'click',
  event => {
    if (dayOf(new Date()) === openedOn || document.querySelector('#beatEditor:not([hidden])')) return
    event.stopPropagation()
    location.reload()
  },
  { capture: true },
)

addKeys([
  { key: 'Alt+G', label: 'Show', when: () => !topModal(), act: '[data-kbd=go]' },
  { key: 'Alt+L', label: 'Beat list', group: 'Go to', when: () => !topModal(), act: () => turnTo('list') },
  { key: 'Alt+J', label: 'Next tab', group: 'Go to', when: () => !topModal(), act: () => turnTo(names[(names.indexOf(open!) + 1) % names.length]!) },
])
if (me.manager) {
  const create = () => {
    turnTo('list')
    if (the('#beatEditor').hidden) office.edit!() // a beat that was begun before another tab was opened is shown again
  }
  the('#newBtn').addEventListener('click', create)
  addKeys([{ key: 'Alt+N', label: 'New Beat', group: 'Go to', when: () => !topModal() && !the('#beatEditor').checkVisibility(), act: create }])
}
if (isBuilt('beat_today')) {
  the('#todayBtn').addEventListener('click', () => go('beat_today'))
  addKeys([{ key: 'Alt+T', label: "Today's Beat", group: 'Go to', when: () => !topModal(), act: '#todayBtn' }])
}

turnTo('list')
count()
const tab = named.get('tab') as Pane
if (names.includes(tab)) turnTo(tab)
if (me.manager && named.has('edit')) office.edit!(Number(named.get('edit')))
