// Pages on which the support team keeps what every company sees. They open from its console, need its login, and Esc leads back there.
import { ask } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { explained } from '../../toolkit/rules/operations.ts'
import '../../core/page/login.css'
import './consoles.css'

interface TeamPage {
  heading: string
  /** Shown after the user's name. */
  about: string
  tools: Markup
  body: Markup
}

/** Returns a button for the bar at the top of a page. `key`: the shortcut that is written on it. */
export const barButton = (id: string, text: string, key = '') =>
  html`<button type="button" class="btn btn-bar" id="${id}">${text}${key && html` <span class="key">${key}</span>`}</button>`

/** Draws a page of the support team, with a way back to its console. Without a login it leads to the sign-in. */
export function teamPage({ heading, about, tools, body }: TeamPage) {
  show(html`<section class="console team-page"><header><p class="login-brand"><i></i></p><h1>${heading}</h1><span id="whoAmI"></span>${tools}
${barButton('backBtn', 'Team Console', 'ESC')}</header>${body}</section>`)
  const back = () => go('support')
  the('#backBtn').addEventListener('click', back)
  addKeys([{ key: 'Escape', says: 'Team Console', act: back }])
  void ask('eventsInfo').then(({ loggedIn, name }) => {
    if (loggedIn) the('#whoAmI').textContent = name ? `${name} · ${about}` : about
    else location.replace('/support')
  })
}

/**
 * Returns why a request failed, in words for the team. Returns "" when it succeeded. `otherwise`: the words to use when the server gives none. When the session
 * has ended, a toast says so, too.
 */
export function refusal({ success, status, message }: { success?: boolean; status?: unknown; message?: string }, otherwise: string) {
  if (success) return ''
  if (status === 401) ui.toast('Session expired — please login again', 'error')
  return explained(message || otherwise)
}
