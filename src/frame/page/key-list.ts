// Shows the key list (Alt+K): every key that works on the screen, from the table of keys.
import { keyName, shownKey } from '../../toolkit/page/key-name.ts'
import { addKeys, type KeyRow, type Layer, labelledKeys, toFocus, usableTarget } from '../../toolkit/page/keys.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'

const line = (keys: string, says: string, works = true) => html`<tr class="${!works && 'off'}"><td>${keys}</td><td>${says}</td></tr>`
const parting = html`<tr class="parting"><td>—</td><td>—</td></tr>`

const moving = [
  line('Tab  /  Shift + Tab', 'Move to the next / previous field'),
  line('Enter', 'Activate the focused button · pick the highlighted list item'),
  line('Esc', 'Close an open dropdown / dialog · cancel'),
  line('↑ / ↓', 'Move through an open dropdown list (only)'),
]

const lineOf = (row: KeyRow) =>
  line((!row.says && row.face) || shownKey(row.key).replaceAll('+', ' + '), row.says ?? row.label!, usableTarget(row) !== undefined)

const digit = ({ key }: KeyRow) => (/\+\d$/.test(key) ? Number(key.at(-1)) : 10)
const isTool = ({ key }: KeyRow) => key.startsWith('Alt+Shift+')

/** The keys of the list filter, which stand on top on every screen. */
const filterKeys = ['Ctrl+F', 'Alt+F12', 'Ctrl+Alt+F', 'Ctrl+Shift+F']
const filterPlace = ({ key }: KeyRow) => filterKeys.indexOf(key)

/**
 * Returns the sections of the list. A key is listed with what it does first, and grey if that has no effect at this moment. Then it is listed again with what
 * it does instead.
 */
function sections() {
  const filter = labelledKeys('filter').toSorted((a, b) => filterPlace(a) - filterPlace(b))
  /** The keys that are listed already, and whether they work. */
  const seen = new Map<string, boolean>()
  function isNew(row: KeyRow) {
    const [works, before] = [usableTarget(row) !== undefined, seen.get(row.key)]
    if (before || (before === false && !works)) return false
    seen.set(row.key, works)
    return true
  }
  const listed = (...layers: Layer[]) => layers.flatMap(labelledKeys).filter(isNew)
  // Payment boxes use Ctrl+F too: such a key is in both sections, and grey where it has no effect.
  const groups = [filter, listed('popup', 'payment'), listed('screen'), listed('frame', 'standard')]
  const parts = [...groups.map(rows => rows.filter(row => !isTool(row))), groups.flat().filter(isTool)]
  const lines = parts.map(rows => rows.toSorted((a, b) => digit(a) - digit(b)).map(lineOf))
  return [moving, ...lines].filter(part => part.length > 0)
}

let layer: HTMLElement | undefined
let cameFrom: Element | null = null
const isShown = () => layer?.style.display === 'flex'

function show(parts: readonly (readonly Markup[])[], icon?: Markup) {
  if (!layer) {
    layer = document.body.appendChild(document.createElement('div'))
    layer.id = 'kbnav-overlay'
    layer.addEventListener('mousedown', event => {
      if (event.target !== layer) return
      event.preventDefault() // the cursor stays where it is put back
      hideKeyList()
    })
    layer.addEventListener('focusin', event => event.stopPropagation()) // an open pop-up would take the cursor back into its box, and with it what is typed
  }
  if (!isShown()) cameFrom = document.activeElement
  layer.innerHTML = html`<section tabindex="-1" role="dialog" aria-label="Keyboard shortcuts">
    <header><h2>${icon}Keyboard shortcuts</h2><span>Alt + K to close</span></header>
    <table>${parts.map((part, at) => [at > 0 && parting, part])}</table></section>`.text
  layer.style.display = 'flex'
  layer.querySelector('section')!.focus() // so that the arrow keys scroll it
}

/** Shows the list of all keys that work on the screen. If it is open, it is drawn again. */
export const showKeyList = () => show(sections())
/** Shows only these keys, in this order. */
export const showKeys = (rows: readonly KeyRow[]) => show([rows.map(lineOf)], html`<i class="bi bi-keyboard"></i> `)

function hideKeyList() {
  layer!.style.display = 'none'
  if (cameFrom instanceof HTMLElement) cameFrom.focus({ preventScroll: true })
}

/** Shows the list of all keys that work on the screen, or hides it. */
export const toggleKeyList = () => (isShown() ? hideKeyList() : showKeyList())

let closing: Event | undefined
/** True for a key that has just closed the list. Actions that change what the list covered leave it out. */
export const hasClosedKeyList = (event: Event) => event === closing

/** Handles keys while the list is open: Alt and a key closes the list and does what it says, a key without Alt scrolls the list. */
function whileShown(event: KeyboardEvent) {
  if (event.key === 'Escape') return hideKeyList()
  if (event.key === 'Tab') return // it would lead to what the list covers
  if (!event.altKey) {
    event.stopPropagation() // a list of the screen would use it for its rows
    return toFocus
  }
  if (event.key !== 'Alt' && keyName(event) !== 'Alt+K') {
    closing = event
    hideKeyList()
  }
  return false
}
/** Makes keys work while the list of keys is open: Esc closes it, Alt and a letter closes it and does what the list says. */
export const installKeyList = () => void addKeys([{ key: '*', layer: 'popup', when: isShown, act: whileShown }])
