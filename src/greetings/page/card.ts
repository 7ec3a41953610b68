// New greetings show themselves once, in a card over Home's corner. It takes neither the cursor nor a key, unless the user has clicked into it.
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { opensUnasked } from '../../toolkit/page/double-tap.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { FrameOptions, Greeting } from '../operations.ts'
import { frameMarkup, greetingName } from '../rules/frame.ts'
import { cardWidth, shortDate } from '../rules/season.ts'
import { applySound, installFrames, knownShape, stopVideos, watchShape } from './frame-view.ts'
import { isSoundOn, keepSound } from './kept.ts'

interface Shown extends Pick<FrameOptions, 'org' | 'mediaBase'> {
  greetings: Greeting[]
  /** Opens the greeting with this id in full. */
  view: (id?: number) => void
  /**
   * Called once, however the card is closed, and before `view` when the user wants to see the
   * greeting.
   */
  closed: () => void
}

const GOES_MS = 260

/** Shows new greetings in a card over the page. Returns the function that closes the card. `view` gets a greeting's id, and must open this greeting in full. */
export function openCard({ greetings, org, mediaBase, view, closed }: Shown) {
  installFrames()
  const many = greetings.length > 1
  const card = addElement(html`<aside id="cePopup" tabindex="-1" aria-label="New greeting">
    <header><b>${many ? `${greetings.length} new greetings ready` : 'New greeting ready'}</b><button type="button" class="btn-close" title="Close" aria-label="Close"></button></header>
    <small class="muted"><span></span><span></span></small><div class="stage"></div>
    ${many && html`<nav><button type="button" data-way="-1" aria-label="Previous greeting"><i class="bi bi-chevron-left"></i></button><output></output><button type="button" data-way="1" aria-label="Next greeting"><i class="bi bi-chevron-right"></i></button></nav>`}
    <footer><button type="button" class="btn btn-quiet" data-later>Later</button><button type="button" class="btn btn-primary" data-view>View now</button></footer></aside>`)
  for (const button of card.querySelectorAll('button')) button.tabIndex = -1 // Tab goes on through Home
  const stage = the('.stage', card)
  let place = 0

  function draw() {
    const event = greetings[place]!
    // Has to come before the markup is replaced: once the focused button is gone the cursor is no
    // longer in the card, and `when` would turn its keys off.
    if (stage.contains(document.activeElement)) focusQuietly(card) // the sound button goes, and the keys work on
    stopVideos(stage)
    stage.innerHTML = frameMarkup({ event, org, media: event.media?.[0], mediaBase, preview: true }, knownShape).text
    // The shape and the sound belong to the new elements, so both are set again after each change
    // of the markup.
    watchShape(stage)
    applySound(stage, isSoundOn())
    the('small span', card).textContent = greetingName(event)
    the('small span + span', card).textContent = ` · ${shortDate(event.event_date ?? '')}`
    if (many) the('output', card).textContent = `${place + 1} of ${greetings.length}`
  }
  function move(by: number) {
    if (!many) return false
    // Adding the length keeps the remainder from being negative: from the first of three, (0 - 1 +
    // 3) % 3 = 2, the last.
    place = (place + by + greetings.length) % greetings.length
    draw()
  }

  function layOut() {
    // A missing property parses to NaN, and 60 is taken instead. The top is then 68, and the
    // greatest height 100vh - 76px, which leaves 8 pixels below the card; it doesn't go under
    // 200px.
    const top = (Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--qn-header-h')) || 60) + 8
    card.style.cssText = `top:${top}px;max-height:max(200px, 100vh - ${top + 8}px);--picture:${cardWidth(innerWidth, innerHeight, top)}px`
  }
  // Ends the listener for the window's size, and also marks the card as closed for `close` and for
  // the frames awaited below.
  const gone = new AbortController()
  addEventListener('resize', layOut, { signal: gone.signal })

  /** Where the cursor was before the user clicked into the card. */
  let before: HTMLElement | undefined
  card.addEventListener('focusin', ({ relatedTarget: left }) => {
    // Moves within the card don't count, so `before` stays the last place outside it.
    if (left instanceof HTMLElement && !card.contains(left)) before = left
  })
  function close() {
    // A second call, such as a click while the card is still on its way out, must not report
    // `closed` again.
    if (gone.signal.aborted) return
    gone.abort()
    // The cursor goes back only if it is still in the card; a user who has moved on in Home isn't
    // pulled away.
    if (before && card.contains(document.activeElement)) focusQuietly(before)
    withoutKeys()
    stopVideos(card)
    card.classList.remove('here')
    setTimeout(() => card.remove(), GOES_MS)
    closed()
  }
  function viewNow() {
    // Closing comes first, so that the cursor is back in its place before the greeting opens over
    // the page.
    close()
    view(greetings[place]!.id)
  }
  card.addEventListener('click', ({ target }) => {
    // `closest` finds the button when its icon was clicked. A click on the video switches the
    // sound as its button does; a button that has no part in sound, moving or viewing closes the
    // card.
    const pressed = (target as Element).closest<HTMLElement>('button, .fr-media video')
    if (!pressed) return
    if (pressed.matches('video, [data-fr-sound]')) {
      keepSound(!isSoundOn())
      applySound(stage, isSoundOn())
    } else if (pressed.dataset.way) move(Number(pressed.dataset.way))
    else if ('view' in pressed.dataset) viewNow()
    else close()
  })
  // The keys work only while the cursor is in the card, so that Home keeps its arrows and Escape.
  const when = () => card.contains(document.activeElement)
  const withoutKeys = addKeys([
    { key: 'Escape', layer: 'popup', when, act: close },
    { key: 'ArrowLeft', layer: 'popup', when, act: () => move(-1) },
    { key: 'ArrowRight', layer: 'popup', when, act: () => move(1) },
  ])

  layOut()
  draw()
  // Two frames let the browser draw the card once without `here`, so that the change of class can
  // be seen as a movement. The card may have been closed by then, and must not appear any more.
  requestAnimationFrame(() => requestAnimationFrame(() => !gone.signal.aborted && opensUnasked(card, () => card.classList.add('here'))))
  return close
}
