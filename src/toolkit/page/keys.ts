// The one key router of a page. A screen says what its keys do in a table:
//
//   addKeys([
//     { key: 'Alt+S', label: 'Generate', act: generate },
//     { key: 'Alt+C', label: 'Customer', act: '#customerSearch' },          // the cursor goes there; a button is pressed
//     { key: 'Alt+L', label: 'Bills', group: 'Go to', act: '[href="#list"]' },
//     { key: 'Escape', layer: 'popup', when: () => isOpen, act: close },     // without a label nobody lists it
//   ])
//
// The key list (Alt+K) and the shortcut rail show the same rows. `frame/page/standard-keys.ts` has Alt+S, N, L, F … for every screen; a screen adds a row
// only where it has a better word or another action. Title bar tools add their Alt+Shift keys in the layer `frame`.
import { leaveBox, type Target, targetNow, useControl } from './controls.ts'
import { eventOf, keyName } from './key-name.ts'
import { atEnd } from './lifetime.ts'
import { topModal } from './modals.ts'

/** Rows are tried layer by layer in this order; the first row that uses the key ends it. */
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
  /** "Alt+S", "Ctrl+Shift+F", "Escape", "ArrowDown"; "*" stands for every key. */
  key: string
  /**
   * What the key does. An action that returns false leaves the key to the next row, and so does a control that isn't there; `toFocus` leaves it to the box
   * with the cursor.
   */
  act: Target | ((event: KeyboardEvent) => unknown) | { seek: () => Target | undefined }
  layer?: Layer
  /** The row counts only while this is true. */
  when?: () => boolean
  /** The key acts once while it is held down. Without this only actions do, such as Alt+S. */
  once?: true
  /** The keys that reach no later row while this one counts. */
  keeps?: RegExp
  /** The word on the shortcut rail, and in the key list. */
  label?: string
  /** How the key is written where the label speaks for several keys: "↑ / ↓". With `says`, the key list has a row for each of them. */
  face?: string
  /** The shortcut rail names the key also while it has no effect. */
  listed?: true
  /** The text in the key list, where it has more to tell or the rail no room. */
  says?: string
  /** The text under the mouse on the rail, where it differs from the label. */
  about?: string
  /** The heading on the rail under which the row is shown. An empty one puts the row at the top, without a heading. */
  group?: string
  /** The icon before its word on the rail. */
  icon?: string
  /** The document that the key makes, such as "the invoice": code that presses it in the user's place asks him before. */
  makes?: string | (() => string | undefined)
}

const rows = Object.fromEntries(layers.map(layer => [layer, []])) as unknown as Record<Layer, KeyRow[]>
const told = new Set<() => void>()
/** Tells those who show the keys that others have an effect now. */
export function keysChanged() {
  for (const tell of told) tell()
}

/** Adds keys to the page, and returns a function that removes them again. Of several rows with the same key and layer, the last one added is tried first. */
export function addKeys(added: KeyRow[]) {
  for (const row of added) {
    const layer = row.layer ?? 'screen'
    rows[layer] = [row, ...rows[layer]]
  }
  keysChanged()
  const remove = () => {
    for (const layer of layers) rows[layer] = rows[layer].filter(row => !added.includes(row))
    keysChanged()
  }
  atEnd(remove)
  return remove
}

/** Calls `tell` whenever keys are added or removed, and after each message. */
export const whenKeysChange = (tell: () => void) => void told.add(tell)

/** The control or action that the key has now; undefined when there is none. Behind a pop-up an action counts only if its row has a `when`. */
function actsOn({ layer = 'screen', when, act }: KeyRow) {
  if (when ? !when() : layer === 'screen' && typeof act === 'function' && topModal()) return
  const target = typeof act === 'object' && 'seek' in act ? act.seek() : act
  return target && targetNow(target as Target)
}

/** True when a pop-up or message keeps the key from this row now. */
function isKept(row: KeyRow) {
  for (const before of layers.flatMap(layer => rows[layer])) {
    if (before === row) return false
    if (before.keeps?.test(row.key) && before.when!()) return true
  }
}

/** Returns the control or action that a key would use now; undefined when the key would do nothing. */
export function usableTarget(row: KeyRow) {
  if (isKept(row)) return
  const target = actsOn(row)
  return (target as HTMLButtonElement | undefined)?.disabled ? undefined : target
}

/**
 * Returns the rows of a layer for the list of keys, in the order in which they were added. Rows without a `label` or `says` are left out. Of several with the
 * same key, only the one that works now is returned, always at the place of the last one added.
 */
export function labelledKeys(layer: Layer) {
  const shown = new Map<string, KeyRow>()
  for (const row of rows[layer]) if ((row.label ?? row.says) && (!shown.has(row.key) || !actsOn(shown.get(row.key)!))) shown.set(row.key, row)
  return [...shown.values()].reverse()
}

/** Ends an event: neither the browser nor a later handler gets it. */
export function consume(event: Event) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** What an action returns to leave the key to the box with the cursor: no later row gets it. */
export const toFocus = Symbol('to focus')

function answerOf(row: KeyRow, event: KeyboardEvent) {
  const target = actsOn(row)
  if (!target) return false
  if (row.once && event.repeat) return
  try {
    return target instanceof HTMLElement ? useControl(target) : (target as (event: KeyboardEvent) => unknown)(event)
  } catch (error) {
    console.error(row.key, error) // half done: the next row must not do it again
  }
}

/** True while Enter is held down. It would go through the whole page, and save a bill that nobody has looked at; only in texts it makes new lines. */
const isHeldEnter = ({ key, repeat, target }: KeyboardEvent) =>
  repeat && key === 'Enter' && !(target instanceof HTMLTextAreaElement || (target as HTMLElement).isContentEditable)

/**
 * True while the keys of an action are held down. They would go back through several pages, switch between two views over and over, or save the empty form after
 * a saved one. Alt+A adds one more each time.
 */
const isHeldAction = (event: KeyboardEvent) => event.repeat && /^(Alt\+([B-Z\d]|Shift\+[A-Z\d])|Ctrl\+S|F\d+)$/.test(keyName(event))

/** Takes the cursor out of a box that was just hidden: the browser does so only when it draws again, and the next key isn't meant for that box. */
function leaveHidden() {
  if (document.activeElement?.checkVisibility() === false) leaveBox(document.activeElement)
}

function route(event: KeyboardEvent) {
  if (!event.key || event.isComposing) return // filled in by the browser; a letter still being composed
  if (isHeldEnter(event) || isHeldAction(event)) return consume(event)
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

/** Returns the document that a key such as "Alt+S" would make now, in words: "the invoice". Undefined when the key makes none. */
export function documentOfKey(name: string): string | undefined {
  const makes = layers.flatMap(layer => rows[layer]).find(row => row.key === name && row.makes && usableTarget(row))?.makes // others only look at the key
  return typeof makes === 'function' ? makes() : makes
}

/** Presses a key in the user's place, such as "Alt+S". False when nothing has used it. */
export function pressKey(name: string) {
  return !(document.activeElement ?? document.body).dispatchEvent(new KeyboardEvent('keydown', eventOf(name)))
}

/** Lets the title bar's tools of this window use a key that a page framed in it had no use for. True when one has used it. */
export const pressOfWindow = (event: KeyboardEvent) => rows.frame.some(row => row.key === keyName(event) && answerOf(row, event) !== false)

/** True when the key fills a payment box that is in use. */
export const fillsPayment = (event: KeyboardEvent) =>
  Boolean(event.key) && /^Ctrl\+[DFJ]$/.test(keyName(event)) && rows.payment.some(row => row.key === keyName(event) && actsOn(row))

/** Makes the page answer its keys: before this call the rows of `addKeys` do nothing. */
export const installKeys = () => window.addEventListener('keydown', route, true)
