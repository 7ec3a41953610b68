// Draws a screen of HR: tabs on the first line, and the boxes of the open tab beside them. Tab, month and filter are in the page's address, so that F5 and Back
// find them. A change of them draws the tab again, without loading the page.
//
//   hrScreen({
//     tabs: {
//       tree: { label: 'Reporting hierarchy', draw: ({ into }) => … },
//       dept: { label: 'Departments', draw: ({ into, tools }) => entityList('department', { into, tools }) },
//     },
//   })
import { Unanswered } from '../../toolkit/page/ask.ts'
import { focusQuietly, leaveBox } from '../../toolkit/page/controls.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { lifetime } from '../../toolkit/page/lifetime.ts'
import { keepFilters } from '../../toolkit/page/list-filter.ts'
import { afterFailedForm } from '../../toolkit/page/record-popup.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { isUnsaved, mayGo } from '../../toolkit/page/unsaved.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { readAhead } from './first-read.ts'
import { refreshBoot } from './harlo.ts'

/** The fields of the page's address: "tab", "ym", "dept". */
export type View = Record<string, string | undefined>

export interface At {
  into: HTMLElement
  /** The place for the tab's boxes and buttons, at the end of the first line. */
  tools: HTMLElement
  view: View
  /** True when another tab is shown, or this one has been drawn again. */
  isOver: () => boolean
}
interface Tab {
  label: string | Markup
  /** The sign before the label: "bi-kanban". */
  icon?: string
  /** The tab is shown only when this returns true. */
  when?: () => boolean
  /** Draws the tab. Keys and listeners that it adds before its first `await` are removed when the tab is left. */
  draw: (at: At) => unknown
}

/** Returns the name of a control, by which it is found after it has been drawn again. The search box of a list of choices has the list's name. */
const nameOf = (control: Element) => control.getAttribute('data-for') || control.id || control.getAttribute('aria-label') || control.getAttribute('title')

const viewNow = (): View => Object.fromEntries(new URLSearchParams(location.search))
const addressOf = (view: View) => {
  const fields = Object.entries(view).flatMap(([name, value]) => (value ? [[name, value]] : []))
  return `${location.pathname}${fields.length > 0 ? `?${new URLSearchParams(fields)}` : ''}`
}

export interface HrScreen {
  /** Draws the open tab again, for example after a save. */
  reload: () => Promise<void>
  /** Changes some fields of the address, keeps the others, and draws the tab. */
  turn: (changes: View) => Promise<void>
  /** Like `turn`, for a view that has little in common with the old one: the old content goes at once, not when the new one is complete. */
  open: (changes: View) => Promise<void>
}

interface Screen {
  tabs: Record<string, Tab>
  /** The field of the address that names the tab. */
  field?: string
  /** The tab that is drawn when the address names one that doesn't exist; the first one by default. */
  tabIfUnknown?: string
  /** Fields of the address that stay when the user opens another tab. */
  keeps?: string[]
}

/**
 * Draws a screen of HR with the tabs that the user may see. The page's address says which tab is open. `reload` draws that tab again. `turn({ ym: '2026-11' })`
 * first changes this field of the address.
 */
export function hrScreen({ tabs, field = 'tab', tabIfUnknown, keeps = [] }: Screen): HrScreen {
  const there = Object.entries(tabs).filter(([, { when }]) => when?.() ?? true)
  const marked = () => there.find(([name]) => name === viewNow()[field])?.[0] ?? (viewNow()[field] && tabIfUnknown ? undefined : there[0]![0])
  show(
    html`<div class="page-head">${
      there.length > 1 &&
      html`<div class="tabs" role="tablist">${there.map(
        ([name, { label, icon }]) =>
          html`<a class="tab" role="tab" href="?${field}=${name}" data-tab="${name}">${icon && html`<i class="bi ${icon}"></i> `}${label}</a>`,
      )}</div>`
    }<div class="head-tools hr-tools" data-no-unsaved></div></div><div class="hr-body"></div>`,
  )
  const links = [...document.querySelectorAll<HTMLAnchorElement>('[data-tab]')]
  let end = () => {}
  let drawn = 0
  /** The elements on show, and those that are being drawn to replace them. */
  let places = [the('.hr-tools'), the('.hr-body')]
  let coming: HTMLElement[] = []

  function swap() {
    const at = document.activeElement
    const isHere = at !== null && places.some(place => place.contains(at))
    for (const [which, fresh] of coming.entries()) {
      fresh.style.display = '' // before the old one goes: a page that is empty for a moment scrolls to its top
      places[which]!.hidden = true // otherwise the browser would lay it out again when it loses the cursor
      places[which]!.remove()
    }
    places = coming
    coming = []
    if (!isHere) return
    const had = nameOf(at)
    // Rows may have buttons of the same name, so only the first line is searched. After a date the keys walk the list. A card that is gone leads to the first.
    const tools = [...places[0]!.querySelectorAll<HTMLElement>('button, select')]
    const same = had && (document.getElementById(had) ?? tools.find(control => nameOf(control) === had))
    const isCard = at.matches('a, button, [data-kbd-autofocus]') && !at.closest('[data-rk]')
    const again = same || (isCard && document.querySelector<HTMLElement>('#page [data-kbd-autofocus]'))
    if (again) focusQuietly(again)
  }

  /** Draws the open tab. With `stays` the old content is shown until the new one is complete. */
  async function draw(stays = false) {
    end()
    const turn = ++drawn
    const name = marked()
    for (const link of links) {
      link.classList.toggle('active', link.dataset.tab === name)
      link.setAttribute('aria-selected', String(link.dataset.tab === name))
    }
    for (const unfinished of coming) unfinished.remove()
    coming = places.map(place => {
      const fresh = place.cloneNode(false) as HTMLElement // a drawing that is still under way for the last view goes on in an element that nobody sees
      fresh.classList.remove('waits')
      if (stays) fresh.style.display = 'none' // a list in an element with `hidden` has no rows
      place.before(fresh)
      return fresh
    })
    const [tools, into] = coming as [HTMLElement, HTMLElement]
    if (stays) places[1]!.classList.add('waits')
    else swap()
    let drawing: unknown
    end = lifetime(() => {
      drawing = tabs[name ?? tabIfUnknown!]!.draw({ into, tools, view: viewNow(), isOver: () => turn !== drawn })
    })
    try {
      await drawing
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      if (turn !== drawn) return
      if (!error.isUnknown && !error.isTold) ui.toast(error.message || 'Something went wrong', 'error') // as lists do
      into.innerHTML = html`<section class="void"><i class="bi bi-exclamation-triangle"></i><p>${error.message || 'Could not load this screen'}</p>
        ${!error.isUnknown && html`<p><button type="button" class="btn btn-primary">Try again</button></p>`}</section>`.text
      into.querySelector('button')?.addEventListener('click', () => void draw())
    }
    if (turn !== drawn) return
    if (stays) swap()
    places[1]!.querySelector('.picks [aria-current=true]')?.scrollIntoView({ block: 'nearest' }) // the chosen one may stand far down in a new list
  }

  // A list that can't be read has this button.
  document.addEventListener('click', ({ target }) => void ((target as Element).closest('[data-again]') && draw()))

  let shown = addressOf(viewNow())
  async function to(view: View, stays = false) {
    if (!(await mayGo())) return
    shown = addressOf(view)
    history.pushState(null, '', shown)
    await readAhead() // the request leaves before the page is busy drawing
    await (stays ? reload() : draw())
  }
  addEventListener('popstate', async () => {
    if (await mayGo()) {
      shown = addressOf(viewNow())
      await readAhead()
      return draw()
    }
    history.pushState(null, '', shown)
  })
  for (const [place, link] of links.entries()) {
    link.addEventListener('click', event => {
      event.preventDefault()
      if (event.detail > 0) leaveBox(link) // the keys continue in the tab's content
      const along = keeps.map(name => [name, viewNow()[name]])
      void to({ [field]: link.dataset.tab!, ...Object.fromEntries(along) })
    })
    link.addEventListener('keydown', event => {
      if (event.key === 'ArrowDown') return leaveBox(link)
      const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
      if (!by) return
      const next = links.at((place + by) % links.length)!
      next.click()
      next.focus()
      event.preventDefault()
      event.stopPropagation()
    })
  }
  afterFailedForm(async () => {
    await refreshBoot()
    if (!isUnsaved()) await reload()
  })
  /** Draws the open tab again. What its list is searched for and filtered by stays, and so does the marked row. */
  async function reload() {
    const searches = () => places.flatMap(place => [...place.querySelectorAll<HTMLInputElement>('[type=search]')])
    const before = searches()
    const rows = () => [...places[1]!.querySelectorAll<HTMLElement>('tr[data-rk]')]
    const at = rows().findIndex(row => row.matches('.current'))
    const marked = rows()[at]?.dataset.rk
    const filterAgain = keepFilters()
    await draw(true)
    filterAgain()
    for (const [place, box] of searches().entries()) {
      const typed = before[place]?.value // also what was typed during the drawing
      if (!typed) continue
      box.value = typed
      box.dispatchEvent(new Event('input', { bubbles: true }))
    }
    const row = marked && (rows().find(({ dataset }) => dataset.rk === marked) ?? rows()[at] ?? rows().at(-1)) // the next one after a deletion
    if (!row) return
    row.classList.add('current')
    row.scrollIntoView({ block: 'nearest' })
  }
  void draw()
  return { reload, turn: changes => to({ ...viewNow(), ...changes }, true), open: changes => to({ ...viewNow(), ...changes }) }
}
