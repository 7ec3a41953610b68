// The window in which lessons play. The video has a frame of its own there, which the host watches over.
import { ask } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { keepLeastSize } from '../../toolkit/page/least-size.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Playing, Video } from '../operations.ts'
import { kindOf, playAddress, watchAddress } from '../rules/video-link.ts'
import { dropMissingPictures, picture } from './drawer.ts'
import './player.css'

show(html`<header><div class="about"><span id="moduleChip">Tutorials</span><h1 id="vTitle"></h1><p id="vDesc" hidden></p></div>
<span id="vCount" role="status"></span><button type="button" class="btn btn-bar" id="prevBtn" title="Previous (Alt+←)" disabled>‹ Previous</button>
<button type="button" class="btn btn-bar" id="nextBtn" title="Next (Alt+→)" disabled>Next ›</button>
<button type="button" class="btn btn-bar" id="openExt">↗ <span id="openExtLabel">Open in browser</span></button>
<button type="button" class="btn btn-bar" id="closeBtn" title="Close (Esc)">✕ Close</button></header>
<div id="stage"></div><aside><h2 id="listHead">In this module</h2><ul id="list"></ul></aside>`)
keepLeastSize(900, 560)
document.title = 'NIVRA Tutorials'

let playing: Playing | undefined
const list = the('#list')
dropMissingPictures(list)

const entry = (video: Video, place: number, index: number) => {
  const { glyph } = kindOf(video)
  return html`<li><button type="button" data-place="${place}" title="${video.title}" aria-current="${place === index}"><b>${place + 1}</b><span class="picture">${picture(video, glyph)}</span><span>${video.title}</span></button></li>`
}

const current = () => playing && (playing.list[playing.index] ?? playing.list[0])

function play(video: Video) {
  const frame = document.createElement('iframe')
  frame.title = video.title
  frame.setAttribute('sandbox', 'allow-scripts allow-same-origin allow-forms allow-popups allow-presentation')
  frame.allow = 'autoplay; fullscreen; encrypted-media; picture-in-picture'
  frame.referrerPolicy = 'strict-origin-when-cross-origin' // video sites play for nobody unknown
  frame.src = playAddress(video) ?? ''
  the('#stage').replaceChildren(frame)
}

function draw(now: Playing | null) {
  if (!now?.list?.length) return
  playing = now
  const { module, index, list: videos } = now
  const video = current()!
  document.title = `${video.title} · NIVRA Tutorials`
  the('#moduleChip').textContent = module || 'Tutorials'
  the('#vTitle').textContent = video.title
  the('#vDesc').textContent = the('#vDesc').title = video.description
  the('#vDesc').hidden = !video.description
  the('#vCount').textContent = `Video ${index + 1} of ${videos.length}`
  the<HTMLButtonElement>('#prevBtn').disabled = index === 0
  the<HTMLButtonElement>('#nextBtn').disabled = index === videos.length - 1
  the('#openExtLabel').textContent = kindOf(video).opens
  the('#listHead').textContent = `In this module · ${videos.length}`
  const hadFocus = list.contains(document.activeElement)
  list.innerHTML = html`${videos.map((video, place) => entry(video, place, index))}`.text
  const marked = the('[aria-current=true]', list)
  marked.scrollIntoView({ block: 'nearest' })
  if (hadFocus) marked.focus({ preventScroll: true })
  play(video)
}

async function choose(place: number) {
  if (playing?.list[place] && place !== playing.index) draw(await ask('tutorialPlayerSelect', place))
}
const move = (by: number) => void (playing && choose(playing.index + by))

list.addEventListener('click', ({ target }) => {
  const pressed = (target as Element).closest<HTMLElement>('[data-place]')
  if (pressed) void choose(Number(pressed.dataset.place))
})
the('#prevBtn').addEventListener('click', () => move(-1))
the('#nextBtn').addEventListener('click', () => move(1))
the('#openExt').addEventListener('click', () => {
  const video = current()
  if (video) void ask('tutorialOpenExternal', watchAddress(video))
})
const close = () => window.close()
the('#closeBtn').addEventListener('click', close)
addKeys([
  { key: 'Escape', says: 'Close', act: close },
  { key: 'Alt+ArrowRight', says: 'Next video', act: () => move(1) },
  { key: 'Alt+ArrowLeft', says: 'Previous video', act: () => move(-1) },
])

addEventListener('nivra:tutorialPlayerState', ({ detail }: CustomEventInit<Playing>) => draw(detail ?? null))
draw(await ask('tutorialPlayerInit'))
