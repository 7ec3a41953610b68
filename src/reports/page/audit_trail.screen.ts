// The audit trail: every save, edit and deletion, with user and time. From each entry the versions of its record open.
import { sendModel } from '../../print/page/export-model.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { leaveBox } from '../../toolkit/page/controls.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { leaveBoxes } from '../../toolkit/page/leave-boxes.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { once } from '../../toolkit/page/once.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { type Choice, choiceFilter, dayFilter } from '../../toolkit/page/report-filters.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { dashedDay, today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type Entry, Line } from '../../toolkit/rules/list-lines.ts'
import { screenAt } from '../../toolkit/rules/screens.ts'
import type { AuditEntry, AuditFor, AuditTrail } from '../operations.ts'
import { actions, auditModel, badgeLook, dayLabel, factsOf, isWayBack, partsOfChange, shortTime, summaryOf } from '../rules/audit.ts'
import { editLog, editLogMarkup } from './edit-log.ts'
import { watermark } from './watermark.ts'
import '../../toolkit/page/report-page.css'
import './audit-trail.css'

const now = today(new Date())
const all = (text: string): Choice => ['', text]
const boxes = {
  fromDate: dayFilter({ id: 'fromDate', label: 'From', begins: now }),
  toDate: dayFilter({ id: 'toDate', label: 'To', begins: now }),
  module: choiceFilter({ id: 'moduleFilter', label: 'Module', says: 'Module', choices: [all('All modules')] }),
  action: choiceFilter({ id: 'actionFilter', label: 'Action', says: 'Action', choices: [all('All actions'), ...actions.map((act): Choice => [act, act])] }),
  userId: choiceFilter({ id: 'userFilter', label: 'User', says: 'User', choices: [all('All users')] }),
}

show(html`<section id="trailView"><div class="page-head"><h1>Audit Trail</h1><span class="muted">Every save, edit and delete, with who did it and when.</span>
    <div class="head-tools"><button type="button" class="btn btn-quiet" id="excelBtn" title="Export Excel (Alt+E)">Excel <span class="key">ALT+E</span></button>
      <button type="button" class="btn btn-quiet" id="shareBtn" title="Share Excel">Share</button></div></div>
  <div class="filters">${Object.values(boxes).map(({ markup }) => markup)}
    <label class="audit-search">Search <input type="search" class="form-control list-search" id="auditSearch" placeholder="Invoice no, product, change…" autocomplete="off"></label>
    <label class="form-check" title="Accounts & stock postings behind each save"><input type="checkbox" class="form-check-input" id="includeSteps"> System steps</label>
    <button type="button" class="btn btn-quiet" id="searchBtn" title="Search (Alt+G)" aria-label="Search"><i class="bi bi-search"></i></button></div>
  <p class="muted" id="auditSummary"></p>
  <div class="report-list" id="auditList"></div>
  <p class="load-more"><button type="button" class="btn btn-quiet" id="moreBtn" hidden>Load more</button></p></section>${editLogMarkup}`)

Object.assign(document.body.dataset, { moves: 'Move Between Entries', opens: 'Open Edit Log' }) // what the shortcut panel says of the arrow keys and of Enter
const search = the<HTMLInputElement>('#auditSearch')
const more = the<HTMLButtonElement>('#moreBtn')
const inTrail = () => !the('#trailView').hidden

// ---- the entries

const badge = (act: string) => html`<span class="badge-soft ${badgeLook(act)}" title="${act}">${act}</span>`
/** A text that also shows under the mouse. */
const tipped = (text: string) => html`<span title="${text}">${text}</span>`
const who = ({ user, src }: AuditEntry) => [user || 'Unknown user', src].filter(Boolean).join(' · ')
const list = listTable<AuditEntry>({
  into: the('#auditList'),
  number: false,
  columns: [
    { name: 'time', head: 'Time', value: ({ time }) => shortTime(time) },
    { name: 'act', head: 'Action', show: ({ act }) => badge(act) },
    { name: 'mod', head: 'Module', show: ({ mod }) => tipped(mod) },
    {
      name: 'msg',
      head: 'What',
      rest: true,
      show: ({ msg, rk, v, chg }) =>
        html`${msg}${rk && html` <span class="version" title="Open Edit Log (Enter)"><i class="bi bi-clock-history"></i> v${v}</span>`}${chg.length > 0 && html`<span class="second">${chg.map(change => html`<span class="change">${change}</span>`)}</span>`}`,
    },
    { name: 'user', head: 'Who', wide: true, show: entry => tipped(who(entry)) },
  ],
  record: ({ id }) => `audit:${id}`,
  look: ({ lvl }) => lvl === 'step' && 'step',
  grows: true,
  empty: 'No activity recorded for these filters.',
  notRead: '', // the server's own words say it
})
const cursor = listCursor(list, { active: inTrail, open: { label: 'Open Edit Log', act: open } })

let entries: AuditEntry[] = []
/** The search behind the list on show: further pages and the workbook use it, whatever the boxes say by now. */
let asked: AuditFor | undefined
let total = 0

function draw() {
  const rows: Entry<AuditEntry>[] = []
  const day = today(new Date()) // the page may be open since yesterday
  for (const entry of entries) {
    const before = rows.at(-1) as AuditEntry | undefined
    if (entry.date !== before?.date) {
      const count = entries.filter(({ date }) => date === entry.date).length
      rows.push(new Line<AuditEntry>('head', dayLabel(entry.date, day), () => ({ user: `${count} ${count === 1 ? 'entry' : 'entries'}` })))
    }
    rows.push(entry)
  }
  list.show(rows)
  more.hidden = entries.length >= total
}
/** Offers the choices that the server names. It may name one twice: the first counts. */
function offer(box: typeof boxes.module, id: string, named: Choice[]) {
  const choices = named.filter(([value], at) => named.findIndex(([other]) => other === value) === at)
  const chosen = box.value()
  const text = the<HTMLSelectElement>(id).selectedOptions[0]?.text ?? chosen
  box.offer(choices.some(([value]) => value === chosen) || !chosen ? choices : [...choices, [chosen, text]]) // it stays, whatever there is now
}

function arrived(answer: AuditTrail | Unanswered, wanted: AuditFor) {
  if (answer instanceof Unanswered) {
    if (wanted.page === 1) entries = [] // later pages leave what is loaded for the workbook
    the('#auditSummary').textContent = ''
    more.hidden = true
    list.show([]) // what stood there was for other filters, or isn't all
    return list.showUnread(answer.message || 'Unable to load audit trail')
  }
  asked = wanted
  entries = wanted.page === 1 ? answer.rows : [...entries, ...answer.rows]
  total = answer.total
  the('#auditSummary').textContent = summaryOf(answer)
  offer(
    boxes.module,
    '#moduleFilter',
    answer.modules.map((name): Choice => [name, name]),
  )
  offer(
    boxes.userId,
    '#userFilter',
    answer.users.map(({ id, name }): Choice => [String(id), name]),
  )
  draw()
}
const read = latest(
  async (wanted: AuditFor) => ({
    wanted,
    answer: await must('getAuditTrail', wanted).catch((error: unknown) => {
      if (error instanceof Unanswered) return error
      throw error
    }),
  }),
  ({ answer, wanted }) => arrived(answer, wanted),
)
async function run() {
  const [fromDate, toDate] = [boxes.fromDate.value(), boxes.toDate.value()]
  if (fromDate && toDate && fromDate > toDate) return ui.alert('Check dates', 'From Date cannot be after To Date.')
  entries = []
  more.hidden = true
  list.show([], { anew: true, empty: 'Loading…' })
  running = read({
    fromDate,
    toDate,
    module: boxes.module.value(),
    action: boxes.action.value(),
    userId: boxes.userId.value(),
    search: search.value.trim(),
    includeSteps: the<HTMLInputElement>('#includeSteps').checked,
    page: 1,
    pageSize: 100,
  })
  await running
}
/** Reads the next page. `upTo` leaves out what was done since the first one, which would push old entries onto the next page. */
const loadMore = once(async () => asked && read({ ...asked, page: asked.page + 1, upTo: asked.upTo ?? entries[0]?.id }))

for (const box of [boxes.module, boxes.action, boxes.userId]) box.placed(run)
the('#includeSteps').addEventListener('change', run)
the('#searchBtn').addEventListener('click', run)
more.addEventListener('click', loadMore)

let running: Promise<unknown> | undefined
leaveBoxes('.filters :is(input, select)', async () => {
  const isNew = boxes.fromDate.value() !== asked?.fromDate || boxes.toDate.value() !== asked.toDate // a new date isn't searched before Enter
  await (isNew ? run() : running)
  if (document.activeElement === document.body) cursor.markRow()
})

// ---- one entry

function open(entry: AuditEntry) {
  if (entry.rk) return log.open(entry.rk, entry.v ?? undefined)
  const facts: [string, unknown][] = [
    ['When', `${dashedDay(entry.date)} ${shortTime(entry.time)}`],
    ['User', entry.user || 'Unknown user'],
    ['Source', entry.src],
    ['Module', entry.mod],
    ['Action', entry.act && badge(entry.act)],
    ...factsOf(entry),
  ]
  const changes = entry.chg.map(change => {
    const parts = partsOfChange(change)
    return html`<tr>${parts ? parts.map(part => html`<td>${part}</td>`) : html`<td colspan="3">${change}</td>`}</tr>`
  })
  return ui.alert(
    entry.msg || 'Entry',
    html`<dl class="facts">${facts.filter(([, value]) => value).map(([label, value]) => html`<dt>${label}</dt><dd>${value as string}</dd>`)}</dl>${
      changes.length > 0 && html`<table class="list"><thead><tr><th>Field</th><th>Before</th><th>After</th></tr></thead><tbody>${changes}</tbody></table>`
    }`,
    'info',
  )
}
list.body.addEventListener('click', ({ target }) => {
  const entry = list.rowOf((target as Element).closest<HTMLElement>('tr[data-place]'))
  if (entry) void open(entry)
})

/** Leaves the search box for the list, so that the next Enter opens the marked entry. */
function toFound() {
  if (entries.length === 0 || document.activeElement !== search) return
  leaveBox(search)
  cursor.markRow()
}

async function toExcel(way: 'xlsx' | 'share') {
  if (entries.length === 0 || !asked) return ui.alert('Nothing to export', 'Search first, then export.', 'info')
  await sendModel(auditModel(entries, asked.fromDate, asked.toDate, watermark()), way)
}
the('#excelBtn').addEventListener('click', () => void toExcel('xlsx'))
the('#shareBtn').addEventListener('click', () => void toExcel('share'))
addKeys([
  { key: 'Alt+G', label: 'Run Search', says: 'Run the report', when: inTrail, act: () => void run() },
  { key: 'Alt+F', label: 'Search Box', when: inTrail, act: '#auditSearch' },
  { key: 'Alt+E', label: 'Export Excel', when: inTrail, act: () => void toExcel('xlsx') },
  { key: 'Enter', when: () => document.activeElement === search, act: () => void run().then(toFound) },
])

// ---- from a record, and back to it

const address = new URLSearchParams(location.search)
const back = address.get('back') ?? ''
const cameFrom = back.split('?')[0]!
/** These addresses lead on to the pages for sales and purchases. */
const oldAddresses = ['hardwarebill', 'hardwarebillincludegst', 'purchaseorder_others', 'purchaseordergstinclude_others']
const hasWayBack = isWayBack(back) && (screenAt(cameFrom) !== undefined || oldAddresses.includes(cameFrom))
const log = editLog(to => {
  if (to === 'screen' && hasWayBack) return location.assign(`/${back}`)
  const marked = entries.length > 0 && !document.querySelector('#auditList tr.current')
  if (marked) cursor.markRow()
})
publish({ AuditEditLog: { open: log.open, isOpen: log.isOpen } })
const rk = address.get('rk')
if (rk) void log.open(rk, Number(address.get('v')) || 0, false)
await run()
