// Runs the menu of every page: the row of groups under the title bar, and the side menu (Alt+M).
import type { MenuAccessRow } from '../../core/operations.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { rendered } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys, type KeyRow, toFocus } from '../../toolkit/page/keys.ts'
import { orgTypes, type ScreenName, screens } from '../../toolkit/rules/screens.ts'
import { menuAccess } from '../rules/menu-access.ts'
import { showNote } from './faults.ts'
import { myPages } from './my-pages.ts'
import { readAfterScreen } from './network.ts'

const SCROLL = 220
const entries = () => document.querySelectorAll<HTMLAnchorElement>('[data-menu-stid]')

function applyRights(rows: MenuAccessRow[]) {
  for (const entry of entries()) {
    const access = menuAccess(Number(entry.dataset.menuStid), rows)
    entry.classList.toggle('menu-locked', access === 'locked')
    entry.classList.toggle('menu-role-hidden', access === 'hidden')
  }
  addKeys([]) // lists of keys are drawn again, with the keys that these rights open
}

/** Shows the pages for some businesses only once the organisation is known to be one of them. */
async function applyBusinessType() {
  const special = [...entries()].filter(entry => entry.classList.contains('menu-other-business'))
  if (special.length === 0) return
  const { org_type } = await ask('getOrganisation')
  for (const entry of special) {
    const fits = screens[entry.pathname.slice(1) as ScreenName].only!.some(type => orgTypes[type] === org_type)
    entry.classList.toggle('menu-other-business', !fits)
  }
}

/** Returns the menu's entry for a page; null when the user may not open it. */
const openEntry = (name: ScreenName) => the('#sidebarMenu').querySelector<HTMLElement>(`[data-menu][href="/${name}"]:not(.menu-locked, .menu-role-hidden)`)
/** True when the menu has an entry for the page, and the user may open it. */
export const mayOpen = (name: ScreenName) => openEntry(name) !== null
/** Opens a page as a click on its menu entry does. Does nothing when the user may not open it. */
export const followMenu = (name: ScreenName) => openEntry(name)?.click()

/**
 * Warns the user on a page that isn't in their menu. They may have come by a short cut, or lost the right. The server refuses the page's requests, so it would
 * look as if there were no data.
 */
async function sayIfClosed() {
  const screen = document.body.dataset.screen as ScreenName
  if (screen === 'home' || mayOpen(screen) || (await myPages([screen])).has(screen) || document.querySelector('.fault')) return
  showNote('This page isn’t in your menu: it may look empty, and can’t save.', 'Home', () => go('home'))
}

/** Moves the cursor up or down through the visible entries of a menu, and round its ends. */
function step(menu: HTMLElement, by: 1 | -1) {
  const shown = [...menu.querySelectorAll<HTMLElement>('a, button')].filter(entry => entry.checkVisibility())
  const at = shown.indexOf(document.activeElement as HTMLElement)
  shown.at(at < 0 && by < 0 ? -1 : (at + by) % shown.length)?.focus()
}

/**
 * While the cursor is in an open menu, keys without Ctrl or Alt are for its entries: a list behind would use Enter for its own row. Add this row before the
 * menu's other keys.
 */
const ownKeys = (menu: HTMLElement, isOpen: () => boolean): KeyRow => ({
  key: '*',
  layer: 'popup',
  when: () => isOpen() && menu.contains(document.activeElement),
  act(event: KeyboardEvent) {
    if (event.ctrlKey || event.altKey || event.metaKey || /^F\d/.test(event.key)) return false
    event.stopPropagation() // lists listen on the document
    return toFocus
  },
})

function installGroups() {
  const bar = the('#quickNavBar')
  const openList = () => bar.querySelector<HTMLElement>('.dropdown-menu.show')
  const close = () => {
    const list = openList()
    if (!list) return
    list.classList.remove('show')
    list.previousElementSibling!.setAttribute('aria-expanded', 'false')
  }

  const toggle = (button: HTMLElement) => {
    const list = button.nextElementSibling as HTMLElement
    const wasOpen = list.classList.contains('show')
    close()
    if (wasOpen) return
    // The list is placed in the window, so that the row's sideways scrolling doesn't cut it off.
    list.classList.add('show')
    button.setAttribute('aria-expanded', 'true')
    const { left, right, bottom } = button.getBoundingClientRect()
    list.style.top = `${bottom + 4}px`
    list.style.left = `${left + list.offsetWidth > innerWidth ? Math.max(4, right - list.offsetWidth) : left}px`
  }

  document.addEventListener('click', event => {
    const button = (event.target as Element).closest<HTMLElement>('.quick-nav-link')
    button ? toggle(button) : close()
  })
  const when = () => openList() !== null
  const leave = () => {
    const button = openList()!.previousElementSibling as HTMLElement
    close()
    button.focus()
  }
  addKeys([
    ownKeys(bar, when),
    { key: 'ArrowDown', layer: 'popup', when, act: () => step(openList()!, 1) },
    { key: 'ArrowUp', layer: 'popup', when, act: () => step(openList()!, -1) },
    { key: 'Escape', layer: 'popup', when, act: leave },
  ])
}

function installScrolling() {
  const bar = the('#quickNavBar')
  const scroll = (by: number) => bar.scrollBy({ left: by, behavior: 'smooth' })
  the('#quickNavScrollLeft').addEventListener('click', () => scroll(-SCROLL))
  the('#quickNavScrollRight').addEventListener('click', () => scroll(SCROLL))
  addKeys(
    // A form in steps uses Alt with an arrow for its steps.
    ['Alt+', 'Alt+Shift+', 'Ctrl+Alt+', 'Ctrl+Alt+Shift+'].flatMap(held => [
      { key: `${held}ArrowLeft`, layer: 'standard', act: () => scroll(-SCROLL) },
      { key: `${held}ArrowRight`, layer: 'standard', act: () => scroll(SCROLL) },
    ]),
  )
  new ResizeObserver(() => bar.parentElement!.classList.toggle('scrolls', bar.scrollWidth > bar.clientWidth)).observe(bar)
}

let toggleByKey: (() => void) | undefined
/** Returns the function that opens or closes the side menu. Undefined without a menu, as on a PC that only serves as a counter. */
export const menuToggle = () => (toggleByKey && rendered(the('#menuBtn')) ? toggleByKey : undefined)

function installSideMenu() {
  const menu = the('#sidebarMenu')
  const button = the('#menuBtn')
  the('#year').textContent = String(new Date().getFullYear())
  const isOpen = () => !menu.inert
  let cameFrom: HTMLElement | null = null

  const show = (open: boolean) => {
    const isElsewhere = document.activeElement !== document.body && !menu.contains(document.activeElement)
    menu.inert = !open
    button.setAttribute('aria-expanded', String(open))
    if (open) return menu.querySelector<HTMLElement>('a, button')!.focus()
    if (!isElsewhere) cameFrom?.focus() // when the user has clicked into another box, the cursor stays there
    cameFrom = null
  }
  const openGroup = (toggle: Element | null, open: boolean) => {
    if (!toggle?.matches('.sidebar-toggle')) return false
    toggle.setAttribute('aria-expanded', String(open))
    ;(toggle.nextElementSibling as HTMLElement).hidden = !open
  }

  document.addEventListener('click', event => {
    const target = event.target as Element
    if (button.contains(target)) return show(!isOpen())
    if (!menu.contains(target)) return isOpen() && show(false)
    const toggle = target.closest('.sidebar-toggle')
    if (toggle) openGroup(toggle, toggle.getAttribute('aria-expanded') !== 'true')
  })
  toggleByKey = () => {
    if (!isOpen()) cameFrom = document.activeElement as HTMLElement
    show(!isOpen())
  }
  addKeys([
    ownKeys(menu, isOpen),
    { key: 'ArrowDown', layer: 'popup', when: isOpen, act: () => step(menu, 1) },
    { key: 'ArrowUp', layer: 'popup', when: isOpen, act: () => step(menu, -1) },
    { key: 'ArrowRight', layer: 'popup', when: isOpen, act: () => openGroup(document.activeElement, true) },
    { key: 'ArrowLeft', layer: 'popup', when: isOpen, act: () => openGroup(document.activeElement, false) },
    { key: 'Escape', layer: 'popup', when: isOpen, act: () => show(false) },
  ])
}

/** Stops a click on a blocked entry. Keys click too. */
function refuseBlocked(event: Event) {
  if (!(event.target as Element).closest('.menu-locked, .menu-role-hidden')) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** Makes the menu work, and hides or locks its entries by the user's rights and the kind of business. */
export function installMenu() {
  window.addEventListener('click', refuseBlocked, true)
  installGroups()
  installScrolling()
  installSideMenu()
  readAfterScreen(async () => {
    const rows = await must('getMenuAccess').catch(() => undefined)
    if (!rows) return // the menu stays as it was drawn
    applyRights(rows)
    await sayIfClosed()
  })
  readAfterScreen(applyBusinessType)
}
