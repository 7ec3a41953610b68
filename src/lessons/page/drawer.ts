// The drawer that slides in over any screen and lists lessons: those of this screen, or all. Nothing that is typed there reaches the page below.
import icons from 'bootstrap-icons/font/bootstrap-icons.json'
import { ask } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { keyName } from '../../toolkit/page/key-name.ts'
import { addKeys, toFocus } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Lesson, Module } from '../operations.ts'
import type { Catalogue } from '../rules/catalogue.ts'
import { kindOf, kinds, pictureAddress, watchAddress } from '../rules/video-link.ts'
import './drawer.css'

export type Drawer = ReturnType<typeof openDrawer>

/** Returns a module's icon. If the icon's name is unknown, returns a student's cap. */
export function moduleIcon({ icon }: Pick<Module, 'icon'>): Markup {
  const code = (icons as Record<string, number>)[icon?.replace(/^bi-/, '') ?? ''] ?? icons.mortarboard
  return html`<i class="bi named-icon" data-icon="${String.fromCodePoint(code)}"></i>`
}

/** Returns a lesson's picture as HTML. `other`: the picture's address when the video site gives none. `glyph`: the sign that shows without any picture. */
export const picture = (lesson: Pick<Lesson, 'provider' | 'video_id'>, glyph: string, other?: string) => {
  const address = pictureAddress(lesson) ?? other
  return address ? html`<img src="${address}" alt="" loading="lazy">` : html`<span>${glyph}</span>`
}
/** Removes each picture in this element that can't be loaded, also those that are added later, so that the plain ground shows. */
export const dropMissingPictures = (within: HTMLElement) =>
  within.addEventListener('error', ({ target }) => target instanceof HTMLImageElement && target.remove(), true)

/**
 * Opens the drawer of lessons. `wantsOwn`: true to show only the lessons of this screen, if there are any. `closed` resolves when the drawer has closed. Call
 * `draw` when lessons have changed.
 */
export function openDrawer(first: Catalogue, wantsOwn: boolean) {
  let catalogue = first
  const onlyOwn = wantsOwn && catalogue.ownLessons.length > 0
  let tab: 'page' | 'all' = catalogue.ownLessons.length > 0 ? 'page' : 'all'
  let chosen = ''
  let wanted = ''

  document.querySelector('#tutBack')?.remove() // the last one may still be sliding out
  document.body.insertAdjacentHTML(
    'beforeend',
    html`<div class="modal" id="tutBack" tabindex="-1" aria-labelledby="tutTitle"><div class="modal-dialog" id="tutDrawer"><div class="modal-content">
<div class="head"><i class="bi bi-mortarboard"></i><div><h2 id="tutTitle">Tutorials</h2><span role="status"></span></div><button type="button" class="btn-close" title="Close (Esc)" aria-label="Close" data-bs-dismiss="modal"></button></div>
<input type="search" class="form-control" id="tutQ" placeholder="${onlyOwn ? "Search this module's tutorials…" : 'Search all tutorials…'}" aria-label="Search tutorials" autocomplete="off" spellcheck="false" data-kbnav-skip>
<nav class="tabs"${onlyOwn && html` hidden`}><button type="button" class="tab" data-tab="page">This page <b></b></button><button type="button" class="tab" data-tab="all">All modules <b></b></button></nav>
<div class="lessons" tabindex="-1"></div>
<div class="foot"><span>Videos by the NIVRA team</span><span><kbd>Alt</kbd> + <kbd>Shift</kbd> + <kbd>T</kbd> open · <kbd>Esc</kbd> close</span></div></div></div></div>`
      .text,
  )
  const layer = document.body.lastElementChild as HTMLElement
  const search = the<HTMLInputElement>('#tutQ', layer)
  const body = the('.lessons', layer)
  dropMissingPictures(body)
  // Add-ons that listen on the whole page don't hear what is typed here.
  for (const type of ['keydown', 'keypress', 'keyup'] as const) layer.addEventListener(type, event => void (event.key === 'Escape' || event.stopPropagation()))

  const card = (lesson: Lesson, place: number, withModule = false) => {
    const kind = kindOf(lesson)
    const glyph = kind === kinds.ytlist || kind === kinds.link ? kind.glyph : ''
    return html`<li class="lesson"><button type="button" data-id="${lesson.id}" title="${lesson.title}"><span class="picture">${picture(lesson, glyph)}<i class="bi bi-play-fill"></i><b>${place + 1}</b></span>
<span class="words"><strong>${lesson.title}</strong>${lesson.description && html`<small>${lesson.description}</small>`}
<span><em>${kind.name}</em>${withModule && html`<em>${catalogue.nameOf(lesson.module_key)}</em>`}</span></span></button>
<button type="button" class="outside" data-open="${lesson.id}" title="Open in browser">↗ Open</button></li>`
  }
  const cards = (lessons: readonly Lesson[], withModule = false) => html`<ul>${lessons.map((lesson, place) => card(lesson, place, withModule))}</ul>`
  const heading = (module: Module) => html`<h3>${moduleIcon(module)} ${module.name}<i></i><b>${catalogue.lessonsOf(module.key).length}</b></h3>`
  const empty = (glyph: string, text: string, more?: Markup) => html`<div class="empty"><span>${glyph}</span><p>${text}</p>${more}</div>`

  function view(): [says: string, shown: Markup] {
    const { modules, lessons, ownModules, lessonsOf, nameOf } = catalogue
    const filled = (list: readonly Module[]) => list.filter(({ key }) => lessonsOf(key).length > 0)
    if (wanted) {
      const hits = catalogue.find(wanted, onlyOwn)
      return [`${counted(hits.length, 'result')} for “${wanted}”`, hits.length > 0 ? cards(hits, true) : empty('🔍', 'No tutorials match your search.')]
    }
    if (tab === 'page') {
      const own = filled(ownModules)
      const says = ownModules.map(({ name }) => name).join(' · ') || 'This page'
      if (own.length > 0) return [says, html`${own.map(module => html`${own.length > 1 && heading(module)}${cards(lessonsOf(module.key))}`)}`]
      const more = html`<p>The NIVRA team is adding more videos regularly.</p><button type="button" class="btn btn-quiet" data-browse>Browse all modules</button>`
      return [says, empty('🎬', 'No tutorials for this page yet.', more)]
    }
    if (chosen) {
      const module = modules.find(({ key }) => key === chosen)
      return [
        nameOf(chosen),
        html`<button type="button" class="back" data-browse>‹ All modules</button>${module && heading(module)}${cards(lessonsOf(chosen))}`,
      ]
    }
    const list = filled(modules)
    const rows = list.map(
      (module, place) => html`${module.group !== list[place - 1]?.group && html`<h4>${module.group}<i></i></h4>`}
<button type="button" class="module" data-module="${module.key}">${moduleIcon(module)}<span>${module.name}</span><b>${lessonsOf(module.key).length}</b> ›</button>`,
    )
    return [`${counted(lessons.length, 'video')} across all modules`, list.length > 0 ? html`${rows}` : empty('🎬', 'No tutorials yet.')]
  }

  const entries = () => [...body.querySelectorAll<HTMLElement>('[data-id], [data-module]')]
  const toFirst = () => focusQuietly(entries()[0] ?? search)
  let drawn = ''
  function draw() {
    for (const button of layer.querySelectorAll<HTMLElement>('[data-tab]')) {
      const isPage = button.dataset.tab === 'page'
      the('b', button).textContent = String(isPage ? catalogue.ownLessons.length : catalogue.lessons.length)
      const isCurrent = !wanted && button.dataset.tab === tab
      button.classList.toggle('active', isCurrent)
      button.ariaCurrent = String(isCurrent)
    }
    const [says, { text }] = view()
    the('[role=status]', layer).textContent = says
    if (text === drawn) return
    const buttons = () => [...body.querySelectorAll('button')]
    const place = buttons().indexOf(document.activeElement as HTMLButtonElement)
    body.innerHTML = drawn = text
    if (place >= 0) focusQuietly(buttons()[place] ?? search)
  }

  function browse(key: string) {
    tab = 'all'
    chosen = key
    draw()
    body.scrollTop = 0
    toFirst()
  }
  search.addEventListener('input', () => {
    wanted = search.value.trim()
    draw()
    body.scrollTop = 0
  })
  const lessonOf = (id: string) => catalogue.lessons.find(lesson => lesson.id === Number(id))
  layer.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest<HTMLElement>('button')?.dataset
    if (!pressed) return
    const lesson = lessonOf(pressed.id ?? pressed.open ?? '')
    if (lesson && pressed.open) void ask('tutorialOpenExternal', watchAddress(lesson))
    else if (lesson) {
      const list = catalogue.lessonsOf(lesson.module_key)
      void ask('tutorialPlay', { module: catalogue.nameOf(lesson.module_key), list, index: list.indexOf(lesson) })
    } else if (pressed.module) browse(pressed.module)
    else if ('browse' in pressed) browse('')
    else if (pressed.tab) {
      search.value = wanted = ''
      tab = pressed.tab as typeof tab
      chosen = ''
      draw()
    }
  })

  function move(by: number) {
    const all = entries()
    const place = all.indexOf(document.activeElement as HTMLElement)
    const next = place < 0 && by < 0 ? undefined : all[place + by]
    if (next) next.focus()
    else if (by < 0) search.focus()
  }
  const acts: Record<string, () => void> = { Escape: () => closeModal(layer), ArrowDown: () => move(1), ArrowUp: () => move(-1) }
  const press = (event: KeyboardEvent) => {
    const act = acts[keyName(event)]
    return act ? act() : toFocus
  }
  // Alt+Shift+T also closes the drawer: the key that opened it was added earlier, and is asked after this one. Tab stays within each pop-up.
  const passes = /^(Alt\+Shift\+T|(Shift\+)?Tab)$/
  const withoutKeys = addKeys([
    { key: '*', layer: 'popup', when: () => topModal() === layer, keeps: /./, act: event => (passes.test(keyName(event)) ? false : press(event)) },
  ])

  draw()
  document.body.classList.add('tut-drawer-open')
  const ended = new AbortController()
  // The tools of the title bar open in place of the drawer. Its own icon closes it.
  const toTool = ({ target }: Event) => (target as Element).closest('#customTitlebar button:not(#tutorialTitlebarBtn)') && closeModal(layer)
  addEventListener('pointerdown', toTool, { signal: ended.signal })
  // So does what an add-on opens: it would lie below the drawer.
  addEventListener('show.bs.modal', ({ target }) => target !== layer && closeModal(layer), { signal: ended.signal })
  const closed = openModal(layer).then(() => {
    ended.abort()
    withoutKeys()
    layer.inert = true
    layer.classList.add('leaving')
    layer.style.display = 'block'
    setTimeout(() => layer.remove(), 220)
    document.body.classList.remove('tut-drawer-open')
  })
  toFirst()

  return {
    /** Resolves when the drawer has closed. */
    closed,
    close: () => closeModal(layer),
    /** Shows lessons that the team has changed meanwhile. The user's search and tab stay. */
    draw(now: Catalogue) {
      catalogue = now
      draw()
    },
  }
}
