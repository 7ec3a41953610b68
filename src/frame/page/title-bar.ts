// Runs the title bar: the company's name, and the tools that every screen has.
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
  /** The id of the icon's badge, which `setBadge` writes. */
  badge?: string
  /** The selector of the button to the right of the new one. Without it the icon is the first of all. */
  before?: string
  /**
   * `showIcon` decides later whether the icon is shown. Until then its place is kept if it was shown last time, so that the others don't move under the user's
   * hand.
   */
  later?: boolean
}

const placeOf = ({ id }: HTMLElement) => `icon.${id}`
/**
 * Shows or hides an icon that `addTitleIcon` added with `later: true`. Call it on every page: until then, the icon's place stays empty if it was shown last
 * time.
 */
export function showIcon(button: HTMLElement, isShown: boolean) {
  button.hidden = !isShown
  button.classList.remove('awaited')
  known.keep(placeOf(button), isShown ? 'shown' : 'none')
}

/** Writes the badge with this id: a count ("99+" when it is above `most`), or a dot for true. Hides the badge for 0 or false. */
export function setBadge(id: string, count: number | boolean, most = 99) {
  const badge = the(`#${id}`)
  badge.hidden = !count
  badge.textContent = typeof count === 'boolean' ? '' : count > most ? `${most}+` : String(count)
}

/** Fulfilled when the cursor is in the screen, or after two seconds. */
export const usable = new Promise(done => {
  addEventListener('focusin', done, { once: true })
  setTimeout(done, 2000)
})

/**
 * Sends a request as `ask` does, but only when the screen can be used and the browser is idle. Use it for badges, which nobody waits for. `name` must be a
 * `cached` operation, because every page sends it again.
 */
export async function askLater<K extends keyof Operations & string>(name: K, ...args: Asked<Operations[K]>) {
  await usable
  await new Promise(done => requestIdleCallback(done, { timeout: 2000 }))
  return ask(name, ...args)
}

/**
 * Adds a button for a tool to the title bar, and returns the button. It is the first one on the left, or left of the button that `before` selects. With `later`
 * it is hidden until you call `showIcon`.
 */
export function addTitleIcon({ id, icon, title, press, key, badge, before, later = false }: TitleIcon): HTMLButtonElement {
  the(before ?? '.custom-titlebar .action-buttons').insertAdjacentHTML(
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

/**
 * Returns a function that shows a short text in the title bar. Call it with `{ tone: 'good', text: 'Connected' }`, or with null to hide the text. A page
 * without title bar has the text in the corner. `press`: what a click does. `leadsTo`: what the tooltip says about the click.
 */
export function addTitlePill(id: string, leadsTo: string, press: () => void) {
  const pill = Object.assign(document.createElement('button'), { id, type: 'button', className: 'title-pill', hidden: true, tabIndex: -1 })
  ;(document.querySelector('.action-buttons') ?? document.body).prepend(pill)
  pill.addEventListener('mousedown', event => event.preventDefault()) // the cursor stays in its box
  pill.addEventListener('click', press)
  return (now?: { tone: 'good' | 'warn' | 'bad'; text: string } | null) => {
    pill.hidden = !now
    pill.dataset.tone = now?.tone ?? ''
    pill.textContent = now?.text ?? ''
    pill.title = now ? `${now.text} — ${leadsTo}` : ''
  }
}

/** Logs the user out after a question. The host opens the login page. */
export const logout = once(async () => {
  if (!(await ui.ask({ title: 'Logout?', text: 'Are you sure you want to logout?', yes: 'Yes, Logout', no: 'Cancel' }))) return
  const { message } = await ask('logout')
  if (!message) return // the login page is opening, or the user chose to stay
  await ui.alert('Logged out on this PC', `The server has not confirmed it: ${message}`)
  location.replace('/login')
})

/** Opens the login if nobody is logged in: a page may be opened after the logout. */
const askWhoIsHere = async () => (await ask('getLocalUser')) ?? location.replace('/login')

/** Asks for the password of Nivra's own team until it is right, and then opens Settings. If the user cancels, Settings stays closed. */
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

/** Writes the company's name and its financial year into the title bar. */
export async function showCompany() {
  const [name, year] = await Promise.all([ask('getOrgName'), ask('getActiveFy')])
  the('#navbarTitle').textContent = name
  the('#activeYear').textContent = year?.fy ?? ''
}

/** Makes the buttons of the title bar work, and shows the company's name and year. A window without a login is sent to the login. */
export function installTitleBar() {
  the('.action-buttons').addEventListener('mousedown', event => event.preventDefault()) // the cursor stays in its box, also for the time after the tool closes
  the('#logoutBtn').addEventListener('click', logout)
  if (isBuilt('settings')) {
    the('#settingsTitlebarBtn').addEventListener('click', goToSettings)
    addKeys([{ key: 'Alt+Shift+S', says: 'Settings', layer: 'frame', act: () => void goToSettings() }])
  }
  publish({ logout, goToSettings })
  void askWhoIsHere()
  readAfterScreen(showCompany)
  whenAnotherDay(({ year }, before) => before?.year && year !== before.year && void showCompany())
}
