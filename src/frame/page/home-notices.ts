// The maker's active notices run across Home.
import { the } from '../../toolkit/page/dom.ts'
import { richText } from '../../toolkit/page/rich-text.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { ReleaseNote } from '../operations.ts'

const PIXELS_A_SECOND = 60
const SHORTEST_CYCLE = 10

export async function showNotices(notes: ReleaseNote[]) {
  const texts = await Promise.all(notes.filter(({ active }) => Number(active) === 1).map(note => richText(note.release_mas)))
  if (texts.length === 0) return
  // Twice in a row, so that the strip runs round without a seam.
  const strip = the('#notiTickerContent')
  strip.innerHTML = html`${[...texts, ...texts].map(text => html`<span class="notice">${text}</span>`)}`.text
  the('#notiTickerWrap').hidden = false
  strip.style.animationDuration = `${Math.max(strip.scrollWidth / 2 / PIXELS_A_SECOND, SHORTEST_CYCLE)}s`
}
