// Shows the shortcut rail at the right edge: the keys that have an effect on the screen at this moment. A click on one presses the key.
import { hook } from '../../toolkit/page/hook.ts'
import { shownKey } from '../../toolkit/page/key-name.ts'
import { type KeyRow, labelledKeys, layers, pressKey, usableTarget, whenKeysChange } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { watch, watchAttribute } from '../../toolkit/page/watch.ts'
import { html } from '../../toolkit/rules/html.ts'

const row = ({ key, face = shownKey(key).toUpperCase(), label, icon, says, about = says, group }: KeyRow) =>
  html`<button type="button" class="sc-row" tabindex="-1" data-key="${key}"${group === 'List filter' && html` data-tf-sc`}${about && html` title="${about}"`}><span>${icon && html`<i class="bi ${icon}"></i> `}${label}</span><b>${face}</b></button>`

function moving() {
  const popup = topModal()
  return html`<h2>Moving</h2>${[
    ['Next / Prev Field', 'Tab / Shift+Tab'],
    [document.body.dataset.moves ?? 'Navigate List / Grid', '↑ ↓'],
    [document.body.dataset.opens ?? 'Select / Activate', 'Enter'],
    ...(!popup || popup.querySelector('[data-bs-dismiss]') ? [['Close', 'Esc']] : []), // some pop-ups can't be closed
  ].map(([label, key]) => html`<div class="sc-row moving"><span>${label}</span><b>${key}</b></div>`)}`
}

const headingOf = ({ group = 'This screen' }: KeyRow) => group
/** These headings come after the screen's own, in this order. */
const shared = ['Row', 'Go to', 'Everywhere', 'List filter']

/** Returns the rail's keys under their headings. Each key and each control is listed once, with what the key does first. */
function groups() {
  const seen = new Set<unknown>()
  const isNew = (what: unknown) => !seen.has(what) && seen.add(what)
  const shown = layers.flatMap(labelledKeys).filter(row => {
    const target = usableTarget(row) ?? (row.listed && row)
    return target && isNew(row.key) && row.label && isNew(target)
  })
  const place = (heading: string) => (heading ? shared.indexOf(heading) : -2)
  const headings = [...new Set(shown.map(headingOf))].sort((a, b) => place(a) - place(b))
  return headings.map(heading => html`${heading && html`<h2>${heading}</h2>`}${shown.filter(row => headingOf(row) === heading).map(row)}`)
}

/** Runs when the rail has been hidden or shown. */
export const railFolds = hook<void>()
/** True while the shortcut rail is hidden. */
export const railIsFolded = () => document.querySelector('.shortcut-panel.collapsed') !== null

let fold = (_hidden: boolean) => {}
/** Hides (true) or shows (false) the shortcut rail. Without an argument the window's width decides. */
export function foldRail(hidden?: boolean) {
  wanted = hidden
  fold(hidden ?? small.matches)
}
let wanted: boolean | undefined
/** A small window needs the rail's room for the screen. */
const small = matchMedia('(max-width: 1100px)')

/** Adds the shortcut rail at the right edge. It lists the keys that have an effect at this moment. A click on a key presses it. */
export function installRail() {
  const rail = document.createElement('aside')
  rail.id = 'shortcutPanel'
  rail.className = 'shortcut-panel'
  rail.tabIndex = -1 // browsers lead Tab to whatever scrolls
  rail.innerHTML = html`<header><span>Shortcuts</span><button type="button" id="shortcutToggle" tabindex="-1" title="Hide the shortcuts">❯</button></header>
    <div class="shortcut-panel-body"></div>`.text
  const [toggle, body] = [rail.querySelector('button')!, rail.querySelector('.shortcut-panel-body')!]
  document.body.append(rail)

  let drawn = ''
  let waiting = false
  const draw = () => {
    waiting = false
    if (railIsFolded()) return // finding what each key acts on makes the browser lay out the page again
    const { text } = html`${groups()}${moving()}`
    if (text === drawn) return
    const ofOthers = body.querySelectorAll('.sc-row:not([data-key], .moving)') // appended by add-ons
    body.innerHTML = drawn = text
    body.append(...ofOthers)
  }
  /** Draws the rail when the page is idle. Called after tabs, pop-ups and new controls, which change what keys do. */
  const drawSoon = () => {
    if (!waiting) requestIdleCallback(draw, { timeout: 200 })
    waiting = true
  }
  whenKeysChange(drawSoon)
  watch('button, input, select, textarea', drawSoon)
  for (const state of ['disabled', 'hidden']) watchAttribute(state, drawSoon)
  document.addEventListener('click', drawSoon)
  const popupAround = (element: EventTarget | null) => (element as Element | null)?.closest('.modal, .swal2-container')
  // A message such as "Please wait" takes the cursor. When it closes, the cursor may be in no box: then only `focusout` tells.
  for (const moves of ['focusin', 'focusout'] as const)
    document.addEventListener(moves, ({ target, relatedTarget }) => popupAround(target) !== popupAround(relatedTarget) && drawSoon())
  document.addEventListener('keyup', ({ key }) => /^(Alt|Escape|ArrowDown|ArrowUp)$/.test(key) && drawSoon()) // arrows mark a row, which has keys of its own

  rail.addEventListener('mousedown', event => event.preventDefault()) // the cursor stays in its box
  rail.addEventListener('click', event => {
    const key = (event.target as Element).closest<HTMLElement>('[data-key]')?.dataset.key
    if (key) pressKey(key)
  })
  fold = hidden => {
    rail.classList.toggle('collapsed', hidden)
    toggle.textContent = hidden ? '❮' : '❯'
    toggle.title = hidden ? 'Show the shortcuts' : 'Hide the shortcuts'
    if (!hidden) drawSoon()
    void railFolds.run()
  }
  toggle.addEventListener('click', () => fold(!railIsFolded()))
  small.addEventListener('change', () => fold(wanted ?? small.matches))
  fold(small.matches)
}
