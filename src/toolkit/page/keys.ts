// The one key router of a page. A screen says what its keys do in a table:
//
//   addKeys([
//     { key: 'Alt+S', label: 'Generate', act: generate },
//     { key: 'Alt+C', label: 'Customer', act: '#customerSearch' },          // the cursor goes there; a button is pressed
//     { key: 'Alt+L', label: 'Bills', group: 'Go to', act: '[href="#list"]' },
//     { key: 'Escape', layer: 'popup', when: () => isOpen, act: close },     // without a label nobody lists it
//   ])
//
// The same rows make the key list (Alt+K) and the shortcut rail. The keyboard standard (frame/page/standard-keys.ts) has Alt+S, N, L, F …
// for every screen; a screen adds a row only where it has a better word or another action. Title bar tools add their Alt+Shift keys in
// the layer `frame`. The answer of `addKeys` takes the rows out again.
import { found, leaveBox, type Target, use } from './controls.ts'
import { keyName } from './key-name.ts'
import { atEnd } from './lifetime.ts'
import { topModal } from './modals.ts'

/** Asked in this order; the first row that takes the key ends it. */
export const layers = [
  'held', // what is typed while the page is at work waits (type-ahead.ts)
  'first', // looks at what was typed before a key acts on it
  'popup', // what lies open over the page: a calendar, the side menu, a filter's box
  'payment', // a payment box in use
  'filter', // the list filter
  'dialog', // message boxes
  'frame', // the title bar's tools
  'screen', // the screen's own keys
  'standard', // what every screen answers
  'last', // what to do with a key that nobody took
] as const
export type Layer = (typeof layers)[number]

export interface KeyRow {
  /** "Alt+S", "Ctrl+Shift+F", "Escape", "ArrowDown"; "*" sees every key. */
  key: string
  /** An action that answers false leaves the key to the next row, and so does a control that isn't there; `toFocus` ends the asking. */
  act: Target | ((event: KeyboardEvent) => unknown) | { seek: () => Target | undefined }
  layer?: Layer
  when?: () => boolean
  /** Of a row that sees every key: those that reach no later row while it applies. */
  keeps?: RegExp
  /** The word on the shortcut rail, and in the key list. */
  label?: string
  /** What the key list says, where it has more to tell or the rail no room. */
  says?: string
  /** Told under the mouse on the rail, where that is something else. */
  about?: string
  /** The heading on the rail that the row stands under. */
  group?: string
  /** The document that it makes, "the invoice": who presses it in the user's place asks before. */
  makes?: string | (() => string | undefined)
}

const rows = Object.fromEntries(layers.map(layer => [layer, []])) as unknown as Record<Layer, KeyRow[]>
const told = new Set<() => void>()

/** Adds rows to the table; the answer takes them out again. Of rows for one key the latest is asked first. */
export function addKeys(added: KeyRow[]) {
  for (const row of added) {
    const layer = row.layer ?? 'screen'
    rows[layer] = [row, ...rows[layer]]
  }
  for (const tell of told) tell()
  const remove = () => {
    for (const layer of layers) rows[layer] = rows[layer].filter(row => !added.includes(row))
    for (const tell of told) tell()
  }
  atEnd(remove)
  return remove
}

/** Tells whoever shows the table that it has changed. */
export const whenKeysChange = (tell: () => void) => void told.add(tell)

/** What the key acts on now: a control or an action; nothing when there is none. Behind a pop-up only such actions go on as say when they apply. */
function actsOn({ layer = 'screen', when, act }: KeyRow) {
  if (when ? !when() : layer === 'screen' && typeof act === 'function' && topModal()) return
  const target = typeof act === 'object' && 'seek' in act ? act.seek() : act
  return target && found(target as Target)
}

/** Whether a pop-up or message keeps the key from the row now. */
function isKept(row: KeyRow) {
  for (const before of layers.flatMap(layer => rows[layer])) {
    if (before === row) return false
    if (before.keeps?.test(row.key) && before.when!()) return true
  }
}

/** What the key can be offered for: a disabled control takes it too, and does nothing. */
export function offers(row: KeyRow) {
  if (isKept(row)) return
  const target = actsOn(row)
  return (target as HTMLButtonElement | undefined)?.disabled ? undefined : target
}

/** The labelled rows of a layer as they were added, for each key the one that works now. */
export function labelledKeys(layer: Layer) {
  const labelled = rows[layer].filter(row => row.label ?? row.says)
  const shown = new Map<string, KeyRow>()
  for (const row of labelled) if (!shown.has(row.key) || !actsOn(shown.get(row.key)!)) shown.set(row.key, row)
  return labelled.filter(row => shown.get(row.key) === row).reverse()
}

/** Nobody else sees the key: neither the browser nor a later handler. */
export function consume(event: Event) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** The answer of a row that keeps a key for the element that has the focus: no row behind it acts. */
export const toFocus = Symbol('to focus')

function answerOf(row: KeyRow, event: KeyboardEvent) {
  const target = actsOn(row)
  if (!target) return false
  try {
    return target instanceof HTMLElement ? use(target) : (target as (event: KeyboardEvent) => unknown)(event)
  } catch (error) {
    console.error(row.key, error) // half done: the next row must not do it again
  }
}

/** A finger that rests on Enter would go through the whole page, and save a bill that nobody has looked at. Only lines of text are made that way. */
const isHeldEnter = ({ key, repeat, target }: KeyboardEvent) =>
  repeat && key === 'Enter' && !(target instanceof HTMLTextAreaElement || (target as HTMLElement).isContentEditable)

/** A box that was just hidden holds the cursor until the browser draws again: a key that follows at once isn't meant for it. */
function leaveHidden() {
  if (document.activeElement?.checkVisibility() === false) leaveBox(document.activeElement)
}

function route(event: KeyboardEvent) {
  if (!event.key || event.isComposing) return // filled in by the browser; a letter still being composed
  if (isHeldEnter(event)) return consume(event)
  leaveHidden()
  const name = keyName(event)
  let kept = false
  for (const layer of layers) {
    if (kept && layer !== 'last') continue
    for (const row of rows[layer]) {
      if (row.key !== name && row.key !== '*') continue
      const answer = answerOf(row, event)
      if ((kept = answer === toFocus)) break
      if (answer !== false) return consume(event)
    }
  }
}

/** What the key would make now. */
export function madeBy(name: string): string | undefined {
  const makes = layers.flatMap(layer => rows[layer]).find(row => row.key === name && offers(row))?.makes
  return typeof makes === 'function' ? makes() : makes
}

/** Presses a key of the table: a click on its row of the rail. Answers whether anybody took it. */
export function pressKey(name: string) {
  const [key = '', ...held] = name.split('+').reverse()
  const init = { key, ctrlKey: held.includes('Ctrl'), altKey: held.includes('Alt'), shiftKey: held.includes('Shift') }
  return !(document.activeElement ?? document.body).dispatchEvent(new KeyboardEvent('keydown', { ...init, bubbles: true, cancelable: true }))
}

/** For a key that a framed page had no use for: what belongs to the window around it answers. */
export const pressOfWindow = (event: KeyboardEvent) => rows.frame.some(row => row.key === keyName(event) && answerOf(row, event) !== false)

export const installKeys = () => window.addEventListener('keydown', route, true)
