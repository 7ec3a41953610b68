// A small button that users may drag where it is in nobody's way. It stays there on every screen of this PC.
import { corner } from '../../frame/page/corner.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type Corner, hasRoomLeft, placeWithin } from '../rules/catalogue.ts'
import './round-button.css'

const KEPT = 'nivra.tutorials.fabPos'
const DRAG = 5
const first: Corner = { r: 20, b: corner.lessons }

function stored(): Corner {
  try {
    const { r, b } = JSON.parse(localStorage.getItem(KEPT) ?? '') as Corner
    if (Number.isFinite(r) && Number.isFinite(b)) return { r, b }
  } catch {} // it stands where it stood at first
  return first
}
function store(at: Corner) {
  try {
    localStorage.setItem(KEPT, JSON.stringify(at))
  } catch {} // the disk is full: it stands there until the next screen
}

/**
 * Makes the round button for lessons, which is hidden at first. `show('2 videos')` shows the button with these words beside it, and `show(false)` removes it.
 * `press` is called when the button is clicked, but not after it was dragged.
 */
export function roundButton(press: () => void) {
  let button: HTMLButtonElement | undefined
  let at = stored()

  const place = (corner = at) => {
    if (!button) return corner
    const now = placeWithin(corner, innerWidth, innerHeight)
    button.style.cssText = `--right:${now.r}px;--bottom:${now.b}px`
    button.classList.toggle('speaks-right', !hasRoomLeft(now, innerWidth))
    const isFirst = at.r === first.r && at.b === first.b
    document.body.classList.toggle('lessons-in-corner', isFirst)
    return now
  }

  function drag(down: PointerEvent) {
    if (down.button !== 0) return
    const from = place()
    const ended = new AbortController()
    const how = { signal: ended.signal, capture: true }
    let moved: Corner | undefined
    addEventListener(
      'pointermove',
      ({ clientX, clientY }) => {
        const [x, y] = [clientX - down.clientX, clientY - down.clientY]
        if (!moved && Math.abs(x) + Math.abs(y) < DRAG) return
        button!.classList.add('dragged')
        moved = place({ r: from.r - x, b: from.b - y })
      },
      how,
    )
    const end = () => {
      ended.abort()
      button!.classList.remove('dragged')
      if (!moved) return
      at = moved
      store(at)
      place()
      const swallow = (event: Event) => event.stopImmediatePropagation()
      addEventListener('click', swallow, true)
      setTimeout(() => removeEventListener('click', swallow, true))
    }
    addEventListener('pointerup', end, how)
    addEventListener('pointercancel', end, how)
  }

  function make() {
    const page = the('#page')
    page.insertAdjacentHTML(
      'afterend',
      html`<button type="button" class="corner-button" id="tutFab" tabindex="-1" aria-label="Tutorials"><i class="bi bi-mortarboard"></i><span></span></button>`
        .text,
    )
    const made = page.nextElementSibling as HTMLButtonElement
    made.addEventListener('mousedown', event => event.preventDefault()) // the cursor stays in its box
    made.addEventListener('pointerdown', drag)
    made.addEventListener('click', press)
    return made
  }
  addEventListener('resize', () => place())

  return {
    /** Shows the button with these words beside it. False removes it. */
    show(says: string | false) {
      if (says === false) {
        button?.remove()
        button = undefined
        document.body.classList.remove('lessons-in-corner')
        return
      }
      button ??= make()
      button.querySelector('span')!.textContent = says
      place()
    },
  }
}
