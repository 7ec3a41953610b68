// Opens the login over the page after the login has ended, for example because the user logged in on another PC. Then the user continues where they were.
import { ask } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys, toFocus } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { followNotice } from '../../toolkit/page/notices.ts'
import { forgetReturn } from '../../toolkit/page/return-trip.ts'
import { closeAlert, isBusy, typingEnded, ui } from '../../toolkit/page/ui.ts'
import { forgetUnsaved, isUnsaved } from '../../toolkit/page/unsaved.ts'
import type { OpenClient } from '../../toolkit/rules/consoles.ts'
import { html } from '../../toolkit/rules/html.ts'
import { pills } from './client-pill.ts'
import { readAgain } from './network.ts'
import { logout } from './title-bar.ts'
import './login-again.css'

/** Opens the login over everything else. Returns the function that closes it. */
function cover() {
  const dialog = document.createElement('dialog')
  dialog.className = 'login-again'
  dialog.innerHTML = html`<p>This login has ended: you may have logged in on another PC. What you entered here stays.
<small class="muted">Two PCs at once need a user each: Masters, Organisation, Users &amp; Roles.</small></p>
<iframe title="Login" src="/login"></iframe>
<p class="muted">Someone else? <button type="button" class="btn btn-row">Log out</button></p>`.text
  const frame = the<HTMLIFrameElement>('iframe', dialog)
  const before = document.activeElement
  const open = () => {
    dialog.showModal()
    frame.contentDocument?.querySelector<HTMLElement>('.step.active input')?.focus() // the dialog is opened again
  }
  dialog.addEventListener('cancel', event => event.preventDefault())
  frame.addEventListener('load', () => frame.contentWindow!.focus())
  the('button', dialog).addEventListener('click', async () => {
    dialog.close() // the question is shown on the page, below the dialog
    await logout()
    if (dialog.isConnected) open()
  })
  const freeKeys = addKeys([
    { key: '*', layer: 'popup', when: () => dialog.open, act: ({ key }: KeyboardEvent) => (key === 'Escape' ? undefined : toFocus), keeps: /./ },
  ])
  document.body.append(dialog)
  if (before instanceof HTMLElement) before.blur() // or the browser would put the cursor back, and open the list of its box
  open()
  return () => {
    freeKeys()
    dialog.remove()
    if (before instanceof HTMLElement) focusQuietly(before)
  }
}

/**
 * Offers the way back to the console, once. The client's own user has logged in, which ends the console's login: only the console can open the client again.
 */
async function toConsole({ org_name, secure_code, mode }: OpenClient) {
  if (sessionStorage[TOLD]) return
  sessionStorage[TOLD] = '1'
  await typingEnded()
  const name = org_name || secure_code
  const text = `Somebody has logged in to ${name} with the login that you work with. Open it again from the console to go on. What you entered here stays until you leave.`
  if (await ui.ask({ title: 'This client’s login has ended', text, yes: pills[mode].back, no: 'Stay here', icon: 'warning' })) await ask('supportBackToConsole')
}
const TOLD = 'clientLoginEnded'

/**
 * Opens the login over the page when the login has ended. The same user then continues on this page, another user gets Home. In a client that a console has
 * opened, the user is offered the way back to the console instead.
 */
export function installLoginAgain() {
  let ended: { words: string; who: number | undefined; uncover: () => void } | undefined
  let isEnded = false
  let client: OpenClient | null | undefined

  async function open(words: string) {
    if (client) return toConsole(client)
    isEnded = true
    const who = (await ask('getLocalUser'))?.user_id
    await typingEnded() // or the text being typed would go into the password
    if (isEnded && !ended) ended = { words, who, uncover: cover() }
  }

  async function goOn() {
    isEnded = false
    const now = await ask('getLocalUser')
    if (!ended || !now) return // after a logout another page opens anyway
    const { words, who, uncover } = ended
    ended = undefined
    if (now.user_id !== who) {
      forgetUnsaved()
      sessionStorage.clear()
      forgetReturn()
      return location.replace('/home')
    }
    if (!isUnsaved() && !isBusy() && !topModal()) return location.reload() // the page has read nothing since the login ended
    uncover()
    closeAlert(words)
    readAgain()
  }

  followNotice('client', now => (client = now))
  followNotice('loginEnded', words => void (words ? open(words) : goOn()))
}
