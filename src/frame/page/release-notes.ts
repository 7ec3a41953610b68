// Shows What's New: the maker's releases and notices, some with a page of their own.
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { keepText } from '../../toolkit/page/known.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { richText } from '../../toolkit/page/rich-text.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { ReleaseNote } from '../operations.ts'
import { detailsPage, LAST_SEEN } from '../rules/release-notes.ts'
import { setBadge } from './title-bar.ts'
import { toolPopup } from './tool-popup.ts'

const popup = toolPopup({
  id: 'releaseNotesModal',
  name: 'release',
  title: html`<i class="bi bi-bell"></i> What's New`,
  list: html`<div class="modal-body" id="releaseListView"></div>`,
  detail: html`<div id="releaseIframeView"></div>`,
})

/** The notes of the list; undefined until they have been read. */
let notes: ReleaseNote[] | undefined

async function card(note: ReleaseNote) {
  const isRelease = note.release_active === 1
  const opens = detailsPage(note) !== undefined
  return html`<article class="${isRelease && 'release'}${opens && ' opens'}" data-release="${note.id}"${opens && html` tabindex="0" role="button"`}>
<header><span class="badge-soft${!isRelease && ' warn'}">${isRelease ? 'New Release' : 'Notice'}</span>${note.active === 1 && html`<span class="badge-soft good">Active</span>`}</header>
<div>${await richText(note.release_mas)}</div>${opens && html`<footer>View Details <i class="bi bi-arrow-right"></i></footer>`}</article>`
}

const drawList = (content: unknown) => {
  the('#releaseListView').innerHTML = html`${content}`.text
}
const read = latest(
  async () => {
    const read = await must('getReleaseNotes', { refresh: true })
    return { read, cards: await Promise.all(read.map(card)) }
  },
  ({ read, cards }) => {
    notes = read
    if (!read[0]) return drawList(html`<p class="muted">No release notes available.</p>`)
    drawList(cards)
    setBadge('releaseBadge', 0)
    keepText(LAST_SEEN, String(read[0].id))
  },
)

/** Shows the list of notes in the pop-up, and reads it if the pop-up is open: what is read there counts as seen. Add-ons call it by this name. */
export function showReleaseList() {
  popup.showList()
  the('#releaseIframeView').replaceChildren() // stops a film that plays there
  if (notes || !isOpen(popup.popup.id)) return
  drawList(html`<p class="muted">Loading...</p>`)
  read().catch(error => {
    if (!(error instanceof Unanswered)) throw error
    drawList(html`<p class="bad">Failed to load release notes.</p>`)
  })
}

/** Shows a note's page in a frame, without access to Nivra's pages and host. */
function showDetails(note: ReleaseNote | undefined) {
  const page = note && detailsPage(note)
  if (!page) return
  popup.showDetail(html`<i class="bi bi-box-arrow-up-right"></i> Release Details`)
  const isOurs = URL.parse(page.address)?.origin === location.origin // it would reach the host
  the('#releaseIframeView').innerHTML =
    html`<iframe id="releaseIframe" title="Release Details" src="${page.address}" allow="fullscreen${page.isHere && '; loopback-network'}"
sandbox="allow-scripts${!isOurs && ' allow-same-origin'} allow-forms allow-modals allow-downloads allow-popups allow-popups-to-escape-sandbox"></iframe>`.text
}

/** Shows the page of a note in the pop-up, which must be open. `note`: the note or its id. Add-ons call it by this name. */
export const openReleaseDetail = (note: ReleaseNote | number | string) =>
  showDetails(typeof note === 'object' ? note : notes?.find(({ id }) => String(id) === String(note)))

function press({ target }: Event) {
  const id = (target as Element).closest<HTMLElement>('.opens')?.dataset.release
  if (id && !(target as Element).closest('a')) openReleaseDetail(id)
}
the('#releaseListView').addEventListener('click', press)
the('#releaseListView').addEventListener('keydown', event => event.key === 'Enter' && press(event))
the('#releaseBackBtn').addEventListener('click', showReleaseList)
popup.popup.addEventListener('hidden.bs.modal', () => the('#releaseIframeView').replaceChildren())

/** Opens the list of What's New, or the page of one `note`. Resolves when the pop-up has closed. */
export function openReleaseNotes(note?: ReleaseNote) {
  notes = undefined
  const closed = popup.open()
  if (note) showDetails(note)
  else showReleaseList()
  return closed
}
