// Shows the maker's active notices as a strip of moving text on Home.
import { the } from '../../toolkit/page/dom.ts'
import { richText } from '../../toolkit/page/rich-text.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { ReleaseNote } from '../operations.ts'
import { detailsPage } from '../rules/release-notes.ts'
import { openTool } from './tools.ts'

const PIXELS_A_SECOND = 60
const SHORTEST_CYCLE = 10

/** Shows the active notes as a strip of moving text on Home. Without active notes the strip stays hidden. A click on a note with details opens them. */
export async function showNotices(notes: ReleaseNote[]) {
  const active = notes.filter(({ active }) => active === 1)
  if (active.length === 0) return
  const oneLine = ({ release_mas }: ReleaseNote) => richText(release_mas.replace(/<br\b[^>]*>/gi, ' '))
  const texts = await Promise.all(
    active.map(async note => html`<span class="notice${detailsPage(note) && ' opens'}" data-release="${note.id}">${await oneLine(note)}</span>`),
  )
  // The texts are there twice, so that the strip runs round without a seam.
  const strip = the('#notiTickerContent')
  strip.innerHTML = html`${texts}${texts}`.text
  strip.addEventListener('click', ({ target }) => {
    const id = (target as Element).closest<HTMLElement>('.opens')?.dataset.release
    const note = active.find(note => String(note.id) === id)
    if (note) void openTool(async () => (await import('./release-notes.ts')).openReleaseNotes(note))
  })
  const ticker = the('#notiTickerWrap')
  ticker.hidden = false
  const fit = () => {
    const width = strip.scrollWidth / 2
    ticker.style.maxWidth = `${width}px` // beside short texts, the next round would appear all of a sudden
    strip.style.animationDuration = `${Math.max(width / PIXELS_A_SECOND, SHORTEST_CYCLE)}s`
  }
  new ResizeObserver(fit).observe(strip) // pictures in the notes arrive later
}
