// The page that the support team, auditors and owners share: they sign in, and open each of their companies with a click.

import { ask } from '../../toolkit/page/ask.ts'
import { disabledUntil } from '../../toolkit/page/controls.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { forgetCompany } from '../../toolkit/page/known.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { createdText, dateTimeText } from '../../toolkit/rules/calendar.ts'
import type { ConsoleKind } from '../../toolkit/rules/consoles.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { type ApiReply, explained } from '../../toolkit/rules/operations.ts'
import type { Opened, Reply } from '../operations.ts'
import { labelOf } from '../rules/activity.ts'
import { type Client, nameOf } from '../rules/clients.ts'
import { closeBoxes, openBox, tell } from './box.ts'
import { clientTiles, type TileParts } from './client-tiles.ts'
import type { Profile } from './profiles.ts'
import { signIn, signInMarkup } from './sign-in.ts'
import { enterLeadsOn } from './steps.ts'
import './consoles.css'

const lists = { support: 'supportListTenants', auditor: 'auditorListClients', owner: 'ownerListClients' } as const
const openings = { support: 'supportOpenTenant', auditor: 'auditorOpenClient', owner: 'ownerOpenClient' } as const

interface Own extends TileParts {
  /** False for a company that can't be opened now: a press on its tile does nothing. */
  canOpen?: (client: Client) => boolean
  /** Buttons beside the number of companies. */
  tools?: Markup
  /** Returns what stands behind the number of companies. */
  afterCount?: (clients: readonly Client[]) => string
  /** Runs after the list was read anew and its tiles are drawn. */
  listed?: (clients: readonly Client[]) => void
}

export type Console = ReturnType<typeof openConsole>

const listMarkup = ({ heading, finding }: Profile, tools: Markup | undefined) => html`<section class="console" id="console" hidden>
<header><p class="login-brand"><i></i></p><h1>${heading}</h1><span id="whoAmI"></span>
<input type="search" class="form-control" id="search" placeholder="Search name, city or code  ( / )" aria-label="Search name, city or code" autocomplete="off" spellcheck="false">
<button type="button" class="btn btn-bar" id="refreshBtn">⟳ Refresh</button><button type="button" class="btn btn-bar" id="activityBtn">My activity</button>
<button type="button" class="btn btn-bar" id="logoutBtn">Logout</button></header>
<div class="console-line"><span class="muted" id="count" role="status"></span>${tools}</div>
<p class="console-note" id="finding" hidden><span class="spinner-border spinner-border-sm"></span> ${finding}</p>
<div class="console-note" id="note" hidden></div><ul id="grid"></ul></section>`

/** Returns why a reply brings no list, in words for the user; undefined when it brings one. `otherwise`: the words to use when the server gives no reason. */
function whyNoList({ status, message, data }: Reply<unknown[]>, otherwise: string) {
  if (status !== 200) return explained(message || otherwise)
  return Array.isArray(data) ? undefined : otherwise
}

/** Shows in a box what has happened with the user's login. `isEnded`: as `openConsole` returns it. */
async function showActivity(mode: ConsoleKind, isEnded: (reply: ApiReply) => boolean) {
  const { box } = openBox({
    title: 'My recent activity',
    says: "Last 30 events. Anything you don't recognise → change your password.",
    body: html`<p class="said">Loading…</p>`,
    foot: html`<button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Close</button>`,
  })
  const reply = await ask(`${mode}MyActivity`)
  if (isEnded(reply)) return
  const fault = whyNoList(reply, 'Could not load')
  if (fault) return tell(the('.said', box), fault)
  the('.modal-body', box).innerHTML = html`<table class="list"><thead><tr><th>When</th><th>What</th><th>IP address</th></tr></thead><tbody>${(
    reply.data ?? []
  ).map(
    ({ created_at, action, secure_code, detail, ip }) =>
      html`<tr><td>${createdText(created_at)}</td><td>${labelOf(action)} ${secure_code}${detail && html`<span class="second">${detail}</span>`}</td><td>${ip}</td></tr>`,
  )}</tbody></table>`.text
}

/** Why a company can't be opened, in words for the user. */
const whyClosed = ({ message }: Opened) => explained(message || 'Could not open client')

/** Says in a box why a company can't be opened. Returns a promise that resolves when the box has gone. */
function sayRefused(client: Client, answer: Opened) {
  const { box, closed } = openBox({
    title: `${answer.locked ? '🔒 ' : ''}${nameOf(client)}`,
    says: `Secure code ${client.secure_code}`,
    body: html`<p class="said" role="alert"></p>`,
    foot: html`<button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Cancel</button>`,
  })
  tell(the('.said', box), whyClosed(answer))
  return closed
}

/**
 * Draws the page of a console. Call `open` to show the companies, or the sign-in. Pass each reply of the server to `isEnded`. If the session has ended,
 * `isEnded` shows the sign-in and returns true. `enter` opens a company.
 */
export function openConsole(profile: Profile, { canOpen = () => true, tools, afterCount, listed, ...parts }: Own = {}) {
  const { mode, many, none, noMatch } = profile
  const askClients = (refresh: boolean) => ask(lists[mode], { refresh })
  const [session, early] = [ask(`${mode}GetSession`), askClients(false)]
  forgetCompany()
  document.title = profile.title
  show(html`${signInMarkup(profile)}${listMarkup(profile, tools)}`)

  const grid = the('#grid')
  const companies = clientTiles(grid, parts)
  const { clients, tiles, clientAt } = companies
  const search = the<HTMLInputElement>('#search')
  const note = the('#note')
  /** False until the list is there. A search waits for it, and so does an Enter in the search (`isPressed`). */
  let isRead = false
  let isPressed = false

  function say(text: string | Markup) {
    note.hidden = text === ''
    note.innerHTML = html`${text}`.text
  }
  function filter() {
    isPressed = false
    if (!isRead) return
    const shown = companies.find(search.value.trim().toLowerCase())
    const isEmpty = clients().length === 0 && none !== undefined
    the('#count').textContent = isEmpty ? '' : `${shown} of ${clients().length} ${many}${afterCount?.(clients()) ?? ''}`
    say(isEmpty ? html`<b>${none.title}</b><p>${none.hint}</p>` : shown === 0 ? `${noMatch} "${search.value.trim()}"` : '')
  }
  function draw(now: readonly Client[]) {
    companies.draw(now)
    filter()
  }

  const toSignIn = signIn(profile, () => void open())
  /** True when this reply says that the session has ended. Then the sign-in shows. */
  function isEnded({ status, message = '' }: Pick<ApiReply, 'status' | 'message'>) {
    if (status !== 401) return false
    closeBoxes()
    the('#console').hidden = true
    toSignIn('paneLogin', message)
    return true
  }

  /** The first list, asked for before the page is drawn. Without a session the host answers at once. */
  let begun: ReturnType<typeof askClients> | undefined = early
  const read = latest(
    (refresh: boolean) => {
      const answer = begun ?? askClients(refresh)
      begun = undefined
      return answer
    },
    reply => {
      the('#finding').hidden = true
      if (isEnded(reply)) return
      const fault = whyNoList(reply, 'Could not load clients')
      if (fault) return say(fault)
      isRead = true
      const wasPressed = isPressed
      draw(reply.data ?? [])
      listed?.(clients())
      if (wasPressed) openFound()
    },
  )
  /** Shows the list of companies. Without `refresh` it may be up to 10 minutes old. */
  async function load(refresh: boolean) {
    the('#finding').hidden = false
    say('')
    companies.draw([])
    isRead = false
    the('#count').textContent = ''
    await read(refresh)
  }

  async function open(now = ask(`${mode}GetSession`)) {
    const { loggedIn, name, email_id, expiresAt } = await now
    if (!loggedIn) {
      begun = undefined
      return void toSignIn('paneLogin')
    }
    the('#signIn').hidden = true
    the('#console').hidden = false
    the('#whoAmI').textContent = `${name} · ${email_id} · session ends ${dateTimeText(new Date(expiresAt))}`
    search.focus()
    await load(false)
  }

  /** Opens a company, or tells the user why it can't be opened: in the line `said` while it is on the page, otherwise in a box. */
  const enter = once(async (client: Client, opening: () => Promise<Opened> = () => ask(openings[mode], client.secure_code), said?: HTMLElement) => {
    if (!canOpen(client)) return
    const marked = [tiles()[clients().indexOf(client)], document.body]
    // Most companies open sooner, and drawing the page once more would only delay them.
    const waits = setTimeout(() => {
      for (const element of marked) element?.classList.add('opening')
    }, 100)
    const answer = await opening().catch((): Opened => ({ success: false }))
    if (answer.success) {
      forgetCompany()
      location.replace('/home')
      return new Promise<void>(() => {}) // never ends, so that nothing here can be pressed again
    }
    clearTimeout(waits)
    for (const element of marked) element?.classList.remove('opening')
    if (answer.locked && !client.locked) {
      client.locked = true
      draw(clients())
      if (document.activeElement === document.body) tiles()[clients().indexOf(client)]?.querySelector('button')?.focus() // it was on the tile
    }
    const refused = said?.isConnected ? Promise.resolve(tell(said, whyClosed(answer))) : sayRefused(client, answer)
    void refused.then(async () => (await ask(`${mode}GetSession`)).loggedIn || isEnded({ status: 401, message: answer.message }))
  })

  grid.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest('button')
    const client = clientAt(target as Element)
    if (client && (!pressed || pressed.matches('.client-open'))) void enter(client)
  })

  search.addEventListener('input', filter)
  /** Runs `work` when the button is pressed. Until it has ended, the button is disabled. */
  const onPress = (id: string, work: () => Promise<unknown>) => {
    const button = the<HTMLButtonElement>(id)
    button.addEventListener('click', () => void disabledUntil(button, work()))
  }
  onPress('#refreshBtn', () => load(true))
  onPress('#logoutBtn', () => ask(`${mode}Logout`))
  the('#activityBtn').addEventListener('click', () => void showActivity(mode, isEnded))

  const isShown = () => !the('#console').hidden && !topModal()
  function openFound() {
    const found = companies.shownButtons()
    if (found.length === 1) void enter(clientAt(found[0]!)!)
    else found[0]?.focus()
  }
  const isOnTile = () => document.activeElement?.matches('.client-open') ?? false
  enterLeadsOn()
  addKeys([
    { key: '/', when: () => isShown() && !document.activeElement?.matches('input, select, textarea'), act: '#search' },
    {
      key: 'Enter',
      when: () => isShown() && document.activeElement === search,
      act: () => (isRead ? openFound() : void (isPressed = true)),
    },
    { key: 'ArrowDown', when: () => isShown() && document.activeElement === search, act: () => companies.shownButtons()[0]?.focus() },
    ...(['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown'] as const).map(key => ({
      key,
      when: () => isShown() && isOnTile(),
      act: () => companies.move(key),
    })),
  ])

  return {
    /** Shows the list of companies, or the sign-in when nobody is signed in. */
    open: () => open(session),
    load,
    enter,
    isEnded,
    isShown,
    clientAt,
    tiles,
    clients,
  }
}
