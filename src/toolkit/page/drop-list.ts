// The list that opens below a text box, or above it where there is more room. A press in it never takes the cursor out of the box, so a slow one still counts.
import { html, type Markup } from '../rules/html.ts'
import { ignoreSecondPress } from './double-tap.ts'

const usualHeight = 30
/** The height of rows with a second line. */
export const tallHeight = 42
/** How many rows the list shows at its greatest height (`suggest.css`). */
const inView = 10
/** The height of the list's border, above and below. */
const border = 8
const greatest = inView * usualHeight + border
/** The distance from the list to its box. The edges of the window are at least twice as far away. */
const gap = 4
/** How many more rows are drawn above and below those in view. */
const spare = 3

/**
 * Returns the markup of a long list, with only those rows drawn that are in view. `scrolled`: how many pixels the list is scrolled by; undefined draws all
 * rows. Rows must be `rowHeight` pixels high.
 */
export function rowsInView<Row>(rows: readonly Row[], scrolled: number | undefined, draw: (row: Row, place: number) => Markup, rowHeight = usualHeight) {
  if (scrolled === undefined) return html`<div>${rows.map(draw)}</div>`
  const from = Math.max(0, Math.floor(scrolled / rowHeight) - spare)
  const drawn = rows.slice(from, from + inView + 2 * spare)
  return html`<div style="padding: ${from * rowHeight}px 0 ${(rows.length - from - drawn.length) * rowHeight}px">${drawn.map((row, i) => draw(row, from + i))}</div>`
}

interface DropListOptions {
  /** The list's element id while it is open. */
  id?: string
  /** Draws what the list holds, when it is `scrolled` by so many pixels. */
  content: (scrolled: number) => Markup
  /** Called with the `data-index` of a `.suggest-row` that is pressed. */
  pressed: (index: number) => unknown
  /** Called when the box is scrolled away from the list, or the user scrolls something else: the list must close. Without it the list follows its box. */
  scrolledAway?: () => unknown
  rowHeight?: number
}

/**
 * Returns functions for the list below a text box. `show` opens the list at its top, `draw` draws it again without scrolling, `scrollTo` brings a row into
 * view.
 */
export function dropList(box: HTMLInputElement, { id, content, pressed, scrolledAway, rowHeight = usualHeight }: DropListOptions) {
  let list: HTMLElement | undefined
  let opened = new AbortController()

  function open() {
    const made = document.createElement('div')
    made.className = 'for' in box.dataset ? 'suggest ss-suggestions list-group' : 'suggest show' // add-ons know the choices of a select by these names
    if (id) made.id = id
    made.role = 'listbox'
    made.ariaLabel = box.ariaLabel || box.labels?.[0]?.textContent || box.placeholder
    made.popover = 'manual' // above every dialog
    made.addEventListener('scroll', () => {
      made.style.minWidth = `${made.offsetWidth}px` // no narrower while it scrolls
      draw()
    })
    made.addEventListener('mousedown', event => {
      event.preventDefault()
      if (event.button !== 0) return
      press(event)
      ignoreSecondPress(event)
    })
    made.addEventListener('click', event => event.detail === 0 && press(event)) // by code or a screen reader
    box.scrollIntoView({ block: 'nearest', behavior: 'instant' })
    made.style.minWidth = `${box.offsetWidth}px`
    made.style.top = '100%' // outside the window until it has its place: else it would lie over other boxes
    document.body.append(made)
    made.showPopover()
    opened = new AbortController()
    const { signal } = opened
    let isTurned = false // by the user's wheel: what the page scrolls beside the box closes nothing
    addEventListener('wheel', ({ target }) => void (isTurned = !made.contains(target as Node)), { signal, capture: true, passive: true })
    const scrolled = ({ target }: Event) =>
      target !== box && !made.contains(target as Node) && (isTurned || (target as Node).contains(box)) && (scrolledAway ?? place)()
    addEventListener('resize', place, { signal })
    const placed = new ResizeObserver(place) // once a frame, when it is laid out anyway
    placed.observe(made)
    const fitted = new ResizeObserver(() => void (made.style.minWidth = `${box.offsetWidth}px`))
    fitted.observe(box)
    signal.addEventListener('abort', () => {
      placed.disconnect()
      fitted.disconnect()
    })
    requestAnimationFrame(() => addEventListener('scroll', scrolled, { signal, capture: true })) // bringing the box into view closes nothing
    return made
  }

  function press({ target }: Event) {
    const line = (target as Element).closest<HTMLElement>('.suggest-row')
    if (line) pressed(Number(line.dataset.index))
  }

  /** Places the list, and makes it lower where neither side of the box has room for all of it. */
  function place() {
    const { left, top, bottom } = box.getBoundingClientRect()
    const { scrollHeight, offsetWidth, style } = list!
    const [over, under] = [top - 2 * gap, innerHeight - bottom - 2 * gap]
    const wanted = Math.min(scrollHeight + border, greatest)
    const above = wanted > under && over > under
    const room = Math.min(above ? over : under, greatest)
    style.maxHeight = `${room}px`
    style.left = `${Math.max(2 * gap, Math.min(left, innerWidth - offsetWidth - 2 * gap))}px`
    style.top = `${above ? top - Math.min(wanted, room) - gap : bottom + gap}px`
  }

  function draw() {
    if (list) list.innerHTML = content(list.scrollTop).text
  }

  return {
    isOpen: () => list !== undefined,
    show() {
      list ??= open()
      list.scrollTop = 0
      draw()
    },
    draw,
    /** Scrolls until the row at this place is in view. `hasHead`: a line above the rows covers the first of them. */
    scrollTo(place: number, hasHead: boolean) {
      if (!list) return
      const top = place * rowHeight
      const room = list.clientHeight - (hasHead ? usualHeight : 0)
      list.scrollTop = Math.min(top, Math.max(list.scrollTop, top + rowHeight - room))
      draw()
    },
    close() {
      opened.abort()
      list?.remove()
      list = undefined
    },
  }
}
