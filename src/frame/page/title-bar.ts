// The title bar: whose books these are, and the tools that every screen has.
import type { Operations } from '../../operations.ts'
import { whenAnotherDay } from '../../toolkit/page/another-day.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { go, isBuilt } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { known } from '../../toolkit/page/known.ts'
import { once } from '../../toolkit/page/once.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Asked } from '../../toolkit/rules/operations.ts'
import { readAfterScreen } from './network.ts'

export interface TitleIcon {
  id: string
  /** A Bootstrap icon: "bi-calculator". */
  icon: string
  title: string
  press: () => void
  /** "Alt+Shift+A" */
  key?: string
  /** The id of the mark on it, which `setBadge` writes. */
  badge?: string
  /** The button that it stands left of; all of them when left out. */
  before?: string
  /** Whether it is shown is known later, and told by `showIcon`. Where it stood last time its place is kept until then: the others don't move under the hand. */
  later?: boolean
}

const placeOf = ({ id }: HTMLElement) => `icon.${id}`
export function showIcon(button: HTMLElement, isShown: boolean) {
  button.hidden = !isShown
  button.classList.remove('awaited')
  known.keep(placeOf(button), isShown ? 'shown' : 'none')
}

/** The mark on a title bar's button: a count, a dot, or nothing. */
export function setBadge(id: string, count: number | boolean, most = 99) {
  const badge = the(`#${id}`)
  badge.hidden = !count
  badge.textContent = typeof count === 'boolean' ? '' : count > most ? `${most}+` : String(count)
}

/** The cursor stands in the screen, or it has no place for one. */
const usable = new Promise(done => {
  addEventListener('focusin', done, { once: true })
  setTimeout(done, 2000)
})

/** What a badge shows is asked for when the screen can be used, for nobody waits for it. Its operation is `cached`: other pages ask soon again. */
export async function askLater<K extends keyof Operations & string>(name: K, ...args: Asked<Operations[K]>) {
  await usable
  await new Promise(done => requestIdleCallback(done, { timeout: 2000 }))
  return ask(name, ...args)
}

/** A tool of a later subsystem, left of those that stand already. The answer is its button. */
export function addTitleIcon({ id, icon, title, press, key, badge, before, later = false }: TitleIcon): HTMLButtonElement {
  the(before ?? '.action-buttons').insertAdjacentHTML(
    before ? 'beforebegin' : 'afterbegin',
    html`<button class="icon-btn" id="${id}" title="${title}${key && ` (${key})`}"><i class="bi ${icon}"></i>${badge && html`<span class="icon-badge" id="${badge}" hidden></span>`}</button>`
      .text,
  )
  const button = the<HTMLButtonElement>(`#${id}`)
  if (later) known.read(placeOf(button)) === 'shown' ? button.classList.add('awaited') : (button.hidden = true)
  button.addEventListener('click', press)
  if (key) addKeys([{ key, says: title, layer: 'frame', when: () => !button.hidden && !button.classList.contains('awaited'), act: () => press() }])
  return button
}

/** A word of a later subsystem in the title bar, left of its tools; in the corner where a page has none. A press leads to what it speaks of. */
export function addTitlePill(id: string, leadsTo: string, press: () => void) {
  const pill = Object.assign(document.createElement('button'), { id, type: 'button', className: 'title-pill', hidden: true, tabIndex: -1 })
  ;(document.querySelector('.action-buttons') ?? document.body).prepend(pill)
  pill.addEventListener('mousedown', event => event.preventDefault()) // the cursor stays in its box
  pill.addEventListener('click', press)
  return (now?: { tone: string; text: string } | null) => {
    pill.hidden = !now
    pill.dataset.tone = now?.tone ?? ''
    pill.textContent = now?.text ?? ''
    pill.title = `${now?.text} — ${leadsTo}`
  }
}

export const logout = once(async () => {
  if (!(await ui.ask({ title: 'Logout?', text: 'Are you sure you want to logout?', yes: 'Yes, Logout', no: 'Cancel' }))) return
  const { message } = await ask('logout')
  if (!message) return // the login page is here, or the user chose to stay
  await ui.alert('Logged out on this PC', `The server has not confirmed it: ${message}`)
  location.replace('/login')
})

/** A page that is opened after that has nobody to show anything to. */
const askWhoIsHere = async () => (await ask('getLocalUser')) ?? location.replace('/login')

/** Settings are for Nivra's own team; the host knows the password, and says only whether it was this one. */
export async function goToSettings() {
  for (;;) {
    const password = await ui.secret({
      title: 'Settings Access',
      text: 'This area is restricted to the Nivra team.',
      yes: 'Unlock',
      missing: 'Password is required',
    })
    if (!password) return
    if (await ask('checkSettingsPassword', password)) break
    await ui.alert('Incorrect Password', 'Please try again.', 'error')
  }
  const { openSettingsPanel } = window as { openSettingsPanel?: () => void }
  openSettingsPanel ? openSettingsPanel() : go('settings')
}

/** Whose books, and of which year. */
export async function showCompany() {
  const [name, year] = await Promise.all([ask('getOrgName'), ask('getActiveFy')])
  the('#navbarTitle').textContent = name
  the('#activeYear').textContent = year?.fy ?? ''
}

export function installTitleBar() {
  the('.action-buttons').addEventListener('mousedown', event => event.preventDefault()) // the cursor stays in its box, and is there when a tool closes
  the('#logoutBtn').addEventListener('click', logout)
  if (isBuilt('settings')) {
    the('#settingsTitlebarBtn').addEventListener('click', goToSettings)
    addKeys([{ key: 'Alt+Shift+S', says: 'Settings', layer: 'frame', act: '#settingsTitlebarBtn' }])
  }
  publish({ logout, goToSettings })
  void askWhoIsHere()
  readAfterScreen(showCompany)
  whenAnotherDay(({ year }, before) => before?.year && year !== before.year && void showCompany())
}
