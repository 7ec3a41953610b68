// Shows a page of Nivra's inside another one. It has all that belongs to a page: its question about unsaved entries, its list filter, its keys. What belongs
// to a window stays with the page around it, which also asks the inner one before it is left.
import { html, type Markup } from '../rules/html.ts'
import { type ScreenName, screens } from '../rules/screens.ts'
import { the } from './dom.ts'
import { pressOfWindow } from './keys.ts'
import { publish } from './publish.ts'
import './framed-page.css'

interface Framed {
  page: ScreenName
  query?: Record<string, string | number>
  /** The page's name here, where it isn't the usual one. */
  title?: string
  note?: Markup
}

/**
 * Shows another screen of Nivra's inside the element `into`. `query`: the fields of its address. `note`: a text above that screen. When a link there leads to a
 * different screen, the first screen is loaded again.
 */
export function framedPage(into: HTMLElement, { page, query = {}, title = screens[page].title, note }: Framed) {
  const fields = new URLSearchParams(Object.entries(query).map(([field, value]) => [field, String(value)])).toString()
  const start = `/${page}${fields && `?${fields}`}`
  into.innerHTML = html`<section class="framed-page"><header><span class="badge-soft"><i class="bi bi-link-45deg"></i> NIVRA</span>
    <span class="muted">${note ?? html`This is NIVRA's own <b>${title}</b> screen — entries save to the same NIVRA books &amp; ledgers.`}</span>
    <button type="button" class="btn btn-quiet">Reload</button></header>
    <div><iframe title="${title}" src="${start}" data-framed="${start}"></iframe><p class="opening"><span class="spinner-border spinner-border-sm"></span> Opening NIVRA ${title}…</p></div></section>`.text
  const frame = the<HTMLIFrameElement>('iframe', into)
  publish({ framedKey: pressOfWindow })
  const restart = () => frame.contentWindow!.location.replace(start)
  frame.addEventListener('load', () => {
    const shown = frame.contentWindow?.location.pathname.slice(1)
    if (shown && shown !== page) return restart()
    into.querySelector('.opening')?.remove()
    frame.contentWindow?.focus()
  })
  the('button', into).addEventListener('click', restart)
}
