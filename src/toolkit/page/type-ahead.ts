// Keeps what is typed while the page is at work: it is meant for what comes of that, and not for what is still on the screen. The keys wait, and are then
// pressed again in their order and at their times, which tell a scanner from a person. All code that holds keys shares one queue, for a key that is pressed
// again may itself begin what the next ones are meant for.
import { focusQuietly, typedInto, usable } from './controls.ts'
import { keyName } from './key-name.ts'
import { addKeys, toFocus } from './keys.ts'
import { atEnd } from './lifetime.ts'
import { topModal } from './modals.ts'

/** After so many milliseconds without a key the user has stopped typing. */
const rest = 400
/** Two presses of one key within so many milliseconds are one: the key has bounced. */
const bounce = 30
/** Nobody reads a question within so many milliseconds. */
const unread = 300
/** For so many milliseconds after a save, a combination such as Alt+S is still meant for what it has saved. */
const again = 1000

/**
 * Ends the waiting, and presses the kept keys where the cursor is by then, or in the boxes that the user has clicked meanwhile. `false` drops them, because
 * nothing has come of the work.
 */
export type TypeOn = (isWanted?: boolean) => void

interface Holder {
  /** True for the keys that wait; all others have their usual effect. */
  waits: (event: KeyboardEvent) => boolean
  /** True when the kept keys will be needed in any case, even if a message has to be read before. */
  outlastsMessages: () => boolean
}
const holders = new Set<Holder>()
const waiting: KeyboardEvent[] = []
/** The box that the user has clicked while keys wait, until he types there. */
let clicked: HTMLElement | undefined
/** The boxes that were clicked so, by the first key that was typed there. */
const places = new WeakMap<KeyboardEvent, HTMLElement>()
/** The last key that had an effect. */
let last = { name: '', at: 0 }
/** When that key has ended a step: pressed again before this time, it has no effect. */
let endedAt = 0
/** When the last key was pressed, if it has written into a box. */
let wroteAt = Number.NEGATIVE_INFINITY
/** When a message has interrupted the typing, or the last key after that came. */
let cutAt = Number.NEGATIVE_INFINITY
/** When a message came that the user hasn't read yet, or the last key after that. */
let unreadAt = Number.NEGATIVE_INFINITY

const textBox = 'input:not([type=checkbox], [type=radio]), textarea, [contenteditable]'

/** Keys that never wait: those held down with others, and the window's own. */
const leftAlone = ['Control', 'Alt', 'Shift', 'Meta', 'AltGraph', 'F5', 'F11']

/** True when a key has an effect. Keys that lead on may have bounced; digits count, for a code can have the same one twice. */
function counts(event: KeyboardEvent) {
  const name = keyName(event)
  const bouncesUntil = event.repeat || name === 'Space' ? 0 : last.at + bounce // a key that is held down doesn't bounce, and a code can have two blanks
  if (name === last.name && /Enter|Space|\+/.test(name) && event.timeStamp < Math.max(bouncesUntil, endedAt)) return false
  if (/^(Enter|Escape)$/.test(name) && last.name.includes('+') && event.timeStamp < endedAt) return true // only impatient: Alt+S after it is still a repeat
  last = { name, at: event.timeStamp }
  endedAt = 0
  wroteAt = isCharacter(event) && !isAsking() && document.activeElement?.matches(textBox) ? event.timeStamp : Number.NEGATIVE_INFINITY
  return true
}

function hear(event: KeyboardEvent) {
  if (!event.isTrusted || leftAlone.includes(event.key)) return false
  if (event.timeStamp - cutAt < rest) return cut([event])
  if (event.timeStamp - unreadAt < rest) return leadNowhere(event)
  const isHeld = holders.size > 0 ? [...holders].some(({ waits }) => waits(event)) : waiting.length > 0
  if (!isHeld) return counts(event) ? false : undefined
  if (clicked && clicked === document.activeElement) places.set(event, clicked)
  clicked = undefined
  waiting.push(event)
}
addKeys([{ key: '*', layer: 'held', act: hear }])
addEventListener(
  'pointerdown',
  ({ target }) => {
    clicked = holders.size > 0 && typedInto(target as HTMLElement) ? (target as HTMLElement) : undefined
    last.name = ''
    cutAt = unreadAt = wroteAt = Number.NEGATIVE_INFINITY
  },
  true,
)

/** True while `holdKeys` makes keys wait. */
export const areKeysHeld = () => holders.size > 0

/** True while a message waits for an answer. Messages that only say what goes on don't count. */
export const isAsking = () => document.querySelector('.swal2-container > :not([data-loading])') !== null

/**
 * Makes the user's keys wait. Returns a function that ends the waiting and types the keys where the cursor is by then. Call it with `false` to drop them. A
 * message that opens also drops them, unless `outlastsMessages` returns true. `waits`: returns true for keys that wait. `ignoresRepeat`: drops Enter or a
 * combination such as Alt+S when the user presses it again while keys wait.
 */
export function holdKeys({
  waits = () => !isAsking(),
  outlastsMessages = () => false,
  ignoresRepeat = false,
}: Partial<Holder> & { ignoresRepeat?: boolean } = {}): TypeOn {
  const holder = { waits, outlastsMessages }
  if (holders.size === 0) clicked = undefined
  holders.add(holder)
  return (isWanted = true) => {
    if (!holders.delete(holder)) return
    if (ignoresRepeat) endedAt = performance.now()
    if (isWanted) void pressOn()
    else forgetKeys()
  }
}

/**
 * Returns the result of `work`. What the user types meanwhile waits, and is typed afterwards where the cursor is by then. If `work` fails, those keys are
 * dropped. With `ignoresRepeat`, a combination such as Alt+S that began `work` does nothing for another second, unless the user does something else first.
 */
export async function keysWaitFor<T>(work: T | Promise<T>, how?: Parameters<typeof holdKeys>[0]) {
  const typeOn = holdKeys(how)
  let isDone = false
  try {
    const result = await work
    isDone = true
    return result
  } finally {
    typeOn(isDone)
    if (isDone && how?.ignoresRepeat && last.name.includes('+')) endedAt += again
  }
}

/**
 * Returns the result of `work`, during which the page takes no keys. What the user types meanwhile is dropped together with what follows without a pause: half
 * of an amount would be another amount. If `keysWaitFor` is waiting too, nothing is dropped.
 */
export async function withoutKeys<T>(work: Promise<T>) {
  const typeOn = holdKeys()
  try {
    return await work
  } finally {
    typeOn(holders.size > 1)
  }
}

// ---- pressing them again

/** Waits until the page has handled a key, and what it has put off for a moment. */
const aMoment = () => new Promise(done => setTimeout(done))

/** Characters within so many milliseconds may come from a scanner. */
const pace = 80
/**
 * True for a moment after each key: a scanner may be in the middle of a code, which a change of the page would cut in two. Twice the usual time, because a busy
 * page gets its keys late.
 */
export const mayBeScanning = () => performance.now() - last.at < 2 * pace
const isCharacter = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) => key.length === 1 && !ctrlKey && !altKey && !metaKey

let isPressing = false
async function pressOn() {
  if (isPressing) return
  isPressing = true
  await aMoment()
  const cursor = document.activeElement as HTMLElement
  const goTo = (box: HTMLElement | undefined) => box && box !== document.activeElement && usable(box) && focusQuietly(box)
  let text = ''
  while (waiting.length > 0 && holders.size === 0) {
    const event = waiting.shift()!
    goTo(places.get(event))
    if (!counts(event)) continue
    text += press(event)
    if (isCharacter(event) && waiting[0] && isCharacter(waiting[0]) && waiting[0].timeStamp - event.timeStamp < pace) continue
    if (text) document.execCommand('insertText', false, text) // at once: lists that follow each letter would keep a code waiting
    text = ''
    if (!isCharacter(event)) await aMoment()
  }
  if (clicked) goTo(cursor)
  isPressing = false
}

/** What the browser does with a key that nobody handles: a key that code presses has no such effect. */
const usual: Record<string, (here: HTMLElement, event: KeyboardEvent) => unknown> = {
  Backspace: () => document.execCommand('delete'),
  Delete: () => document.execCommand('forwardDelete'),
  Enter: here => here.matches('button, a') && here.click(),
  Tab(here, { shiftKey }) {
    const stops = [...(topModal() ?? document).querySelectorAll<HTMLElement>('a[href], button, input, select, textarea, [tabindex]')].filter(
      stop => stop === here || (stop.tabIndex >= 0 && usable(stop)),
    )
    const next = stops.at((stops.indexOf(here) + (shiftKey ? -1 : 1)) % stops.length)
    next?.focus()
    if (next instanceof HTMLInputElement) next.select()
  },
}

/** Presses a key again, and returns the character that it writes, if any. */
function press(event: KeyboardEvent) {
  const { key, ctrlKey, altKey, metaKey, timeStamp } = event
  const again = Object.defineProperty(new KeyboardEvent('keydown', event), 'timeStamp', { value: timeStamp })
  const here = (document.activeElement ?? document.body) as HTMLElement
  if (!here.dispatchEvent(again) || ctrlKey || altKey || metaKey) return ''
  if (key.length === 1 && !(key === ' ' && here.matches('button, [type=checkbox], [type=radio]'))) return key
  if (key === ' ') here.click()
  else usual[key]?.(here, event)
  return ''
}

// ---- keys that go nowhere

const listeners = new Set<(typed: readonly KeyboardEvent[]) => void>()
let lost: KeyboardEvent[] = []
let telling: ReturnType<typeof setTimeout> | undefined

/** Calls `tell` with the keys that were dropped because a message opened while the user was typing. `tell` is called when he has stopped typing. */
export function whenKeysLost(tell: (typed: readonly KeyboardEvent[]) => void) {
  listeners.add(tell)
  atEnd(() => listeners.delete(tell))
}

function cut(typed: readonly KeyboardEvent[]) {
  cutAt = performance.now()
  if ([...holders].some(({ outlastsMessages }) => outlastsMessages())) return void waiting.push(...typed)
  lost.push(...typed)
  clearTimeout(telling)
  telling = setTimeout(() => {
    const all = lost
    lost = []
    for (const tell of listeners) tell(all)
  }, rest)
}

/** Drops the kept keys, because something has come between: neither they nor what follows without a pause is an answer to that. */
function forgetKeys() {
  if (waiting.length > 0) cut(waiting.splice(0))
}

/** Call it before a message that may come while the user types without looking: no key answers the message before there was a pause. Scanners still work. */
export const awaitRest = () => void (unreadAt = performance.now())

/** Call it before a question that must be read. If Enter or the space bar led there, the same key doesn't answer it at once. Other keys, such as Y, do. */
export const ignoreSecondPress = () => void (/^(Enter|Space)$/.test(last.name) && (endedAt = performance.now() + unread))

/** Does what `awaitRest` does if the user is writing into a box now: else the next "y", "n" or blank of his text would answer a message that comes by itself. */
export const awaitRestOfText = () => void (performance.now() - wroteAt < rest && awaitRest())

function leadNowhere(event: KeyboardEvent) {
  unreadAt = event.timeStamp
  if (!isCharacter(event)) return
  event.preventDefault()
  return toFocus
}

/** Ignores all keys until the user has paused, or has gone to a control. Keys with Alt or Ctrl still work. */
export function dropTypedAhead() {
  let last = performance.now()
  const remove = addKeys([
    {
      key: '*',
      layer: 'popup',
      act({ timeStamp, altKey, ctrlKey, metaKey }: KeyboardEvent) {
        if (altKey || ctrlKey || metaKey) return false
        if (timeStamp - last > rest || document.activeElement !== document.body) {
          remove()
          return false
        }
        last = timeStamp
      },
    },
  ])
}
