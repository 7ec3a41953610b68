// Here the support team adds, edits and orders the lessons that every company sees, module by module.
import { barButton, refusal, teamPage } from '../../consoles/page/team-page.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { addElement, nameForAddOns, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { createdDay, formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import type { Lesson, Module } from '../operations.ts'
import { byModule } from '../rules/catalogue.ts'
import { type Filter, filters, modulesFor } from '../rules/team.ts'
import { kindOf } from '../rules/video-link.ts'
import { dropMissingPictures, moduleIcon, picture } from './drawer.ts'
import { editLesson } from './edit-lesson.ts'
import { manyLinks } from './many-links.ts'
import './master.css'

/**
 * Shows the modules on one side and the lessons of the chosen one on the other, both drawn from a
 * few shared variables that `load` fills from the server. Adding, editing and deleting end in
 * `load`, which draws everything anew. Only a move changes the lessons here first and reads them
 * again if the server refuses the order. Every redraw replaces the buttons, so clicks are handled
 * on the containers around them, and the drawing functions put the cursor back where it was.
 */
const addButtons = html`<button type="button" class="btn btn-primary" data-add>＋ Add Video <span class="key">ALT+N</span></button>
<button type="button" class="btn btn-quiet" data-many>⇪ Add Many Links <span class="key">ALT+M</span></button>`

document.body.dataset.notesMs = '2800'
teamPage({
  heading: 'Tutorial Master',
  about: 'video links shown to every client, module-wise',
  tools: barButton('refreshBtn', '⟳ Refresh'),
  body: html`<div class="lesson-master"><aside><input type="search" class="form-control" id="modSearch" placeholder="Search modules  ( / )" aria-label="Search modules" autocomplete="off" spellcheck="false">
<div class="tabs" role="group" aria-label="Modules">${Object.entries(filters).map(([key, name]) => html`<button type="button" class="tab" data-filter="${key}">${name}</button>`)}</div>
<p class="muted">Videos <b id="statVideos"></b> · Modules with videos <b id="statMods"></b></p><div id="modList"></div></aside>
<section><header><i id="curIcon"></i><div><h2 id="curName"></h2><span id="curGroup"></span></div>${addButtons}<button type="button" class="btn btn-quiet" id="previewAllBtn" disabled>▶ Preview all</button></header>
<p class="muted" id="curPages"></p><div id="vidList"></div></section></div>`,
})

let modules: readonly Module[] = []
let lessons: readonly Lesson[] = []
/**
 * Gives the lessons of a module by its key. It is made from `lessons`, so whoever replaces
 * `lessons` must make this anew too, as `load` and `move` do.
 */
let of = byModule([])
/**
 * The key of the module whose lessons are shown, empty until the first `load` picks one.
 */
let chosen = ''
let filter: Filter = 'all'
const search = the<HTMLInputElement>('#modSearch')
nameForAddOns({ addBtn: '[data-add]', addManyBtn: '[data-many]' })
addElement(html`<div class="toasts" id="toast"></div>`) // `ui.toast` shows its notes here, and add-ons look for this id
const [moduleList, list] = [the('#modList'), the('#vidList')]
dropMissingPictures(list)
const current = () => modules.find(({ key }) => key === chosen)

/** Moves the cursor to the chosen module, or to the search when the list leaves that module out. */
const toModule = () => (moduleList.querySelector<HTMLElement>('[aria-current=true]') ?? search).focus({ preventScroll: true })

function drawModules() {
  the('#statVideos').textContent = String(lessons.length)
  // Counts all modules, whatever the filter and the search leave out of the list: 12 with videos
  // among 30 show as 12/30.
  the('#statMods').textContent = `${modules.filter(({ key }) => of(key).length > 0).length}/${modules.length}`
  for (const button of document.querySelectorAll<HTMLElement>('[data-filter]')) {
    button.classList.toggle('active', button.dataset.filter === filter)
    button.ariaPressed = String(button.dataset.filter === filter)
  }
  const shown = modulesFor(modules, key => of(key).length > 0, filter, search.value)
  // Must be asked before the list is replaced: that removes the focused button, and the cursor
  // would be lost to the page.
  const hadFocus = moduleList.contains(document.activeElement)
  // A group's name is printed where it differs from that of the row above. Sales, Sales, Stock
  // gives two headings, and the first row gets one because there is nothing before it. Modules of
  // a group must therefore stand together.
  moduleList.innerHTML =
    shown.length === 0
      ? 'No module matches.'
      : html`${shown.map(
          (module, place) => html`${module.group !== shown[place - 1]?.group && html`<p>${module.group}</p>`}
<button type="button" data-key="${module.key}" class="${of(module.key).length > 0 && 'filled'}" aria-current="${module.key === chosen}">${moduleIcon(module)}<span>${module.name}</span><b>${of(module.key).length}</b></button>`,
        )}`.text
  moduleList.querySelector('[aria-current=true]')?.scrollIntoView({ block: 'nearest' })
  if (hadFocus) toModule()
}

const dayOf = (stored: string | undefined) => formatDisplayDate(createdDay(stored))
const audit = ({ created_by_name, created_at, updated_by_name, updated_at }: Lesson) =>
  `Added by ${created_by_name || '—'} · ${dayOf(created_at)}${updated_at ? ` · edited by ${updated_by_name || '—'} ${dayOf(updated_at)}` : ''}`
/**
 * Meant for `map`, which hands over the place and the whole array. From these come the number and
 * the disabled arrows: up on the first row, down on the last. The click handler finds the lesson
 * again by `data-id`.
 */
const row = (lesson: Lesson, place: number, { length }: readonly Lesson[]) => html`<li data-id="${lesson.id}">
<span class="order"><button type="button" data-move="-1" title="Move up" aria-label="Move up"${place === 0 && html` disabled`}>▲</button><b>${place + 1}</b><button type="button" data-move="1" title="Move down" aria-label="Move down"${place === length - 1 && html` disabled`}>▼</button></span>
<button type="button" class="preview" data-play title="Preview" aria-label="Preview"><span class="picture">${picture(lesson, kindOf(lesson).glyph, lesson.thumb ?? undefined)}<i class="bi bi-play-fill"></i></span></button>
<div><span class="badge-soft ${['youtube', 'ytlist'].includes(lesson.provider) && 'info'}">${kindOf(lesson).short}</span> <b>${lesson.title}</b>${lesson.description && html`<p>${lesson.description}</p>`}
<button type="button" class="link" data-open title="Open in browser">${lesson.video_url}</button><small>${audit(lesson)}</small></div>
<button type="button" class="btn btn-row" data-edit title="Edit">✎ Edit</button><button type="button" class="btn btn-row" data-delete title="Delete" aria-label="Delete">🗑</button></li>`

function drawLessons() {
  const module = current()
  if (!module) return
  const own = of(chosen)
  // The element itself is remembered, not just the fact: after the list is replaced it is out of
  // the page but still inside its old row, from which the lesson's id is read below.
  const before = list.contains(document.activeElement) && document.activeElement
  the('#curIcon').innerHTML = moduleIcon(module).text
  the('#curName').textContent = module.name
  the('#curGroup').textContent = `${module.group} · ${counted(own.length, 'video')}`
  the('#curPages').textContent = module.pages.length > 0 ? `Shown on: ${module.pages.join(', ')}` : 'Shown on Home and in “All modules” for every client'
  the<HTMLButtonElement>('#previewAllBtn').disabled = own.length === 0
  list.innerHTML = (
    own.length > 0
      ? html`<ul>${own.map(row)}</ul>`
      : html`<div class="nothing"><span>🎬</span><p>No tutorials for <b>${module.name}</b> yet.</p>
<p>Add YouTube links — for example one video per feature (Sales → E-Way Bill, E-Invoice …).</p>${addButtons}</div>`
  ).text
  if (!before) return
  // Finds nothing when the lesson is gone, or when the cursor was on a button outside any row,
  // such as those of an empty module. Then the cursor goes to the module instead.
  const same = list.querySelector<HTMLElement>(`[data-id="${before.closest('li')?.dataset.id}"] [data-edit]`)
  same ? same.focus() : toModule()
}
function draw() {
  drawModules()
  drawLessons()
}

/** Why the lessons couldn't be read, and '' when they were. */
let unread = ''
const load = latest(
  () => ask('tutorialList'),
  reply => {
    unread = refusal(reply, 'Could not load tutorials')
    // After a refusal the modules and lessons read earlier stay in memory, and the reason stands
    // in place of the module list.
    if (unread) return void (moduleList.textContent = unread)
    modules = reply.modules ?? []
    lessons = reply.data ?? []
    of = byModule(lessons)
    // The user's choice survives a reload as long as that module still exists.
    if (!current()) chosen = modules[0]?.key ?? ''
    draw()
  },
)

function choose(key = '') {
  // An unknown or missing key changes nothing.
  if (!modules.some(module => module.key === key)) return
  chosen = key
  draw()
}
const edit = (lesson?: Lesson) =>
  editLesson({
    lesson,
    modules,
    module: chosen,
    // The form may have put the lesson into another module than the one shown, so the page follows
    // it there.
    saved(module) {
      chosen = module
      void load()
    },
    left: load,
  })
async function addMany() {
  const module = current()
  if (!module) return
  // The lessons are looked up at each call, because `load` puts a new function into `of`. Passing
  // the list itself would leave the box comparing links with the old lessons.
  await manyLinks(module, () => of(module.key), load)
  if (document.activeElement === document.body) toModule() // the list was drawn anew below the box
}

/**
 * The player gets all lessons of the module and the place at which to begin, so “Preview all” is
 * the same call with 0.
 */
async function play(index: number) {
  const why = refusal(await ask('tutorialPlay', { module: current()?.name, list: of(chosen), index }), "This link can't be played")
  if (why) ui.toast(why, 'error')
}

/** Sends each new order after the one before: the server keeps what arrives last. */
const inOrder = inTurn()
/**
 * Swaps a lesson with its neighbour: `by` is -1 for up and 1 for down. With the ids 7, 8, 9,
 * moving 8 up gives 8, 7, 9, and these get the places 1, 2, 3. The page shows the new order before
 * the server has answered.
 */
async function move(lesson: Lesson, by: number) {
  const order = [...of(chosen)]
  const place = order.indexOf(lesson)
  const other = order[place + by]
  // There is no neighbour above the first or below the last lesson.
  if (!other) return
  order[place + by] = lesson
  order[place] = other
  const places = new Map(order.map((its, at) => [its.id, at + 1]))
  // The lessons of other modules keep their objects and their places.
  lessons = lessons.map(its => (places.has(its.id) ? { ...its, sort_order: places.get(its.id)! } : its))
  of = byModule(lessons)
  drawLessons()
  // Looked up after the redraw, which replaced the pressed button. The cursor goes to the same
  // arrow, so that the lesson can be moved on by pressing again, or to the opposite one once the
  // lesson has reached the end and the first is disabled.
  const buttons = [by, -by].map(way => the<HTMLButtonElement>(`[data-id="${lesson.id}"] [data-move="${way}"]`, list))
  buttons.find(button => !button.disabled)?.focus()
  // Read before the wait: the user may choose another module while this order stands in the queue.
  const module_key = chosen
  const why = refusal(await inOrder(() => ask('tutorialReorder', { module_key, ids: order.map(({ id }) => id) })), 'Could not save the order')
  if (!why) return
  ui.toast(why, 'error')
  // Brings back the order that the server has, since the page already shows the refused one.
  await load()
}

/** Deletes a lesson if the user agrees. Asks again after a refusal, until the lesson is gone or the user gives up. */
async function remove(lesson: Lesson) {
  const text = html`<b>${lesson.title}</b><br>It will disappear from every client's Tutorials list.`
  if (!(await ui.ask({ title: 'Delete this video?', text, yes: 'Delete', no: 'Cancel', loses: true, staysOpen: false }))) return
  const why = refusal(await ask('tutorialDelete', lesson.id), 'Could not delete')
  if (why) ui.toast(why, 'error')
  else ui.toast('Video deleted')
  await load() // also when the answer got lost: it may have gone
  // Compares ids, because `load` has replaced the lesson objects.
  if (why && lessons.some(({ id }) => id === lesson.id)) void remove(lesson)
}

list.addEventListener('click', ({ target }) => {
  const pressed = (target as Element).closest('button')?.dataset
  const id = Number((target as Element).closest<HTMLElement>('[data-id]')?.dataset.id)
  // The add buttons of an empty module lie in no row, so their id becomes NaN and no lesson is
  // found. The listener on the whole page area handles them.
  const lesson = of(chosen).find(lesson => lesson.id === id)
  if (!pressed || !lesson) return
  // `data-move` holds -1 or 1, both non-empty strings. The other marks have no value and would
  // count as false, so they are tested with `in`.
  if (pressed.move) void move(lesson, Number(pressed.move))
  else if ('play' in pressed) void play(of(chosen).indexOf(lesson))
  else if ('open' in pressed) void ask('tutorialOpenExternal', lesson.video_url)
  else if ('edit' in pressed) edit(lesson)
  else if ('delete' in pressed) void remove(lesson)
})
the('.lesson-master').addEventListener('click', ({ target }) => {
  const pressed = (target as Element).closest('button')?.dataset
  if (!pressed) return
  if ('add' in pressed) edit()
  else if ('many' in pressed) void addMany()
  else if (pressed.key) choose(pressed.key)
  else if (pressed.filter) {
    // The chosen module stays chosen, and its lessons stay in view, even if the filter takes it
    // out of the list.
    filter = pressed.filter as Filter
    drawModules()
  }
})
search.addEventListener('input', drawModules)
the('#previewAllBtn').addEventListener('click', () => void play(0))
the('#refreshBtn').addEventListener('click', async () => {
  await load()
  // A refusal ends up in `unread` and already shows in the module list.
  if (!unread) ui.toast('Reloaded', 'info')
})

const rows = () => [...moduleList.querySelectorAll<HTMLElement>('[data-key]')]
const atRow = () => !topModal() && moduleList.contains(document.activeElement)
const atSearch = () => document.activeElement === search
function step(by: number) {
  // From the search `indexOf` gives -1, so a step of 1 leads to row 0. Before the first row and
  // after the last there is nothing, and the cursor stays.
  const next = rows()[rows().indexOf(document.activeElement as HTMLElement) + by]
  if (!next) return
  // The focus must move before `choose`: its redraw sees the cursor inside the list and puts it on
  // the new button of the chosen module.
  next.focus()
  choose(next.dataset.key)
}
const toFirst = () => step(1) // from the search, which is no row
addKeys([
  { key: 'Alt+N', says: 'Add a video', act: () => edit() },
  { key: 'Alt+M', says: 'Add many links', act: () => void addMany() },
  { key: '/', when: () => !topModal() && !document.activeElement?.matches('input, select, textarea'), act: '#modSearch' },
  { key: 'ArrowDown', when: atRow, act: () => step(1) },
  { key: 'ArrowUp', when: atRow, act: () => step(-1) },
  { key: 'ArrowDown', when: atSearch, act: toFirst },
  { key: 'Enter', when: atSearch, act: toFirst },
])

// Comes last, when the handlers and keys above are in place.
await load()
