// Shows HR's notifications in a drawer, and how many are unread and how many requests wait on badges. Both are read every minute.
import { setBadge } from '../../frame/page/title-bar.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { go, isBuilt } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { popupForm } from '../../toolkit/page/record-popup.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Notification } from '../operations.ts'
import { iconOf, placeOf } from '../rules/notices.ts'
import { momentText } from '../rules/words.ts'
import { can } from './harlo.ts'

const EVERY_MS = 60_000
/** The first read waits, so that the page's own requests go first. */
const REST_MS = 600
/** The field of session storage with what was read last, so that the next page shows it at once. */
const LAST = 'hrNews'

interface News {
  /** How many requests wait for the user's decision. */
  waiting: number
  notices: readonly Notification[]
}
let news: News = { waiting: 0, notices: [] }
const isUnread = ({ is_read }: Notification) => is_read === 0

function show(now: News) {
  news = now
  setBadge('ntDot', now.notices.filter(isUnread).length)
  for (const badge of ['apDot', 'navApBdg']) if (document.getElementById(badge)) setBadge(badge, now.waiting)
}

/** Reads the notifications and how many requests wait, and shows their numbers on the badges. If that fails, the old figures stay. */
export async function refreshBadges() {
  try {
    const [waiting, notices] = await Promise.all([can('mgr') ? must('harloApprovals').then(now => now?.count ?? 0) : 0, must('harloNotifList')])
    show({ waiting, notices })
    sessionStorage.setItem(LAST, JSON.stringify(news))
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
  }
}

const line = ({ id, title, body, created_at, ntype, ...notice }: Notification) => {
  const [icon, tone] = iconOf(ntype)
  return html`<li><button type="button" class="${isUnread({ id, title, body, created_at, ntype, ...notice }) && 'unread'}" data-id="${id}"><i class="bi ${icon} ${tone}"></i><b>${title}</b>${
    body && html`<span>${body}</span>`
  }<small>${momentText(created_at)}</small></button></li>`
}

let drawer: HTMLElement | undefined
const close = () => {
  drawer?.remove()
  drawer = undefined
  the('#btnNotif').ariaExpanded = 'false'
}

async function read(which: { all: 1 } | { id: number }) {
  await ask('harloNotifRead', which)
  await refreshBadges()
}

function open() {
  if (drawer) return close()
  drawer = addElement(html`<aside class="drawer" aria-label="Notifications"><header><h2><i class="bi bi-bell"></i> Notifications</h2>
    ${can('hr') && html`<button type="button" class="btn btn-row" data-does="announce">Announce</button>`}<button type="button" class="btn btn-row" data-does="all">Mark all read</button>
    <button type="button" class="btn-close" title="Close (Esc)"></button></header>
    ${news.notices.length > 0 ? html`<ul>${news.notices.map(line)}</ul>` : html`<p class="void"><i class="bi bi-bell"></i>You're all caught up</p>`}</aside>`)
  the('#btnNotif').ariaExpanded = 'true'
  drawer.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button')
    if (!button) return
    close()
    if (button.dataset.does === 'announce') return void announce()
    if (button.dataset.does === 'all') return void read({ all: 1 })
    const notice = news.notices.find(({ id }) => String(id) === button.dataset.id)
    if (!notice) return
    const place = placeOf(notice.ref_type, can('mgr'))
    if (!place || !isBuilt(place)) return void read({ id: notice.id })
    addEventListener('pagehide', () => void ask('harloNotifRead', { id: notice.id }), { once: true }) // a slow server doesn't keep the user here
    go(place)
  })
  drawer.querySelector('button')!.focus()
}

const announce = async () => {
  const sent = await popupForm<{ title: string; body: string }>({
    title: 'Company announcement',
    icon: 'bi-megaphone',
    fields: [
      { name: 'title', label: 'Title', required: true, wide: 12, longest: 100 },
      { name: 'body', label: 'Message', kind: 'lines', wide: 12 },
    ],
    agree: 'Send to everyone',
    save: message => ask('harloAnnounce', message),
    saved: 'Announcement sent',
  })
  if (sent) await refreshBadges()
}

/** Makes the bell open the notifications, and keeps the badges up to date. */
export function installNotices() {
  const last = sessionStorage.getItem(LAST)
  if (last) show(JSON.parse(last))
  the('#btnNotif').addEventListener('click', open)
  addKeys([{ key: 'Escape', layer: 'popup', when: () => drawer !== undefined, act: close }])
  setTimeout(refreshBadges, REST_MS)
  setInterval(refreshBadges, EVERY_MS)
}
