// Whoever types on while the page is at work means what comes of that, and not what they still see. Their keys wait, and are then pressed again in their
// order and at their times, which tell a scanner from a person. All who hold keys share one queue: a key that is pressed again may itself begin what the
// next ones are meant for.
import { usable } from './controls.ts'
import { keyName } from './key-name.ts'
import { addKeys, toFocus } from './keys.ts'
import { atEnd } from './lifetime.ts'
import { topModal } from './modals.ts'

/** Milliseconds without a key after which the hands have come to rest. */
const rest = 400
/** No finger presses a key twice in so few milliseconds: it has bounced. */
const bounce = 30

/** Types on where the cursor is by now; `false` forgets what was typed, for nothing has come of the work. */
export type TypeOn = (isWanted?: boolean) => void

interface Holder {
  /** Others have their usual effect. */
  isFor: (event: KeyboardEvent) => boolean
  /** What they are meant for comes in any case, whatever message has to be read before. */
  isSure: () => boolean
}
const holders = new Set<Holder>()
const waiting: KeyboardEvent[] = []
/** The key that had its effect last. */
let last = { name: '', at: 0 }
/** It has ended a step: until then it means nothing more. */
let endedAt = 0
/** When a message has cut off what was being typed, or the last key after that came. */
let cutAt = Number.NEGATIVE_INFINITY
/** When a message came that hasn't been read yet, or the last key after that. */
let unreadAt = Number.NEGATIVE_INFINITY

/** Held down with others, or the window's own. */
const leftAlone = ['Control', 'Alt', 'Shift', 'Meta', 'AltGraph', 'F5', 'F11']

/** Whether a key means something. One that leads on may have bounced; a code can have the same digit twice. */
function counts(event: KeyboardEvent) {
  const name = keyName(event)
  if (name === last.name && /Enter|\+/.test(name) && event.timeStamp < Math.max(last.at + bounce, endedAt)) return false
  last = { name, at: event.timeStamp }
  endedAt = 0
  return true
}

function hear(event: KeyboardEvent) {
  if (!event.isTrusted || leftAlone.includes(event.key)) return false
  if (event.timeStamp - cutAt < rest) return cut([event])
  if (event.timeStamp - unreadAt < rest) return leadNowhere(event)
  const isHeld = holders.size > 0 ? [...holders].some(({ isFor }) => isFor(event)) : waiting.length > 0
  if (isHeld) return void waiting.push(event)
  return counts(event) ? false : undefined
}
addKeys([{ key: '*', layer: 'held', act: hear }])
addEventListener(
  'pointerdown',
  () => {
    last.name = ''
    cutAt = unreadAt = Number.NEGATIVE_INFINITY
  },
  true,
)

/** Somebody holds keys already: what is typed is meant for that. */
export const areKeysHeld = () => holders.size > 0

/** A message has an answer to wait for; one that only says what goes on has none. */
export const isAsking = () => document.querySelector('.swal2-container > :not([data-loading])') !== null

/**
 * What is typed from now on is meant for what comes of the work that begins; a message that asks meanwhile has its own keys.
 * `ends`: the key that has led here has done its work. Pressed again before any other one, it means nothing.
 */
export function holdKeys({ isFor = () => !isAsking(), isSure = () => false, ends = false }: Partial<Holder> & { ends?: boolean } = {}): TypeOn {
  const holder = { isFor, isSure }
  holders.add(holder)
  return (isWanted = true) => {
    if (!holders.delete(holder)) return
    if (ends) endedAt = performance.now()
    if (isWanted) void pressOn()
    else forgetKeys()
  }
}

/** What is typed meanwhile is meant for what comes of this work: the choices that follow from another one, or a pop-up. */
export async function keysWaitFor<T>(work: Promise<T>, how?: Parameters<typeof holdKeys>[0]) {
  const typeOn = holdKeys(how)
  let isDone = false
  try {
    const result = await work
    isDone = true
    return result
  } finally {
    typeOn(isDone)
  }
}

// ---- pressing them again

/** Lets the page do what follows from a key, and what it has put off for a moment. */
const aMoment = () => new Promise(done => setTimeout(done))

/** Characters that follow each other in fewer milliseconds may be those of a code. */
const pace = 80
/** A code is in its midst, perhaps, which a page that changes now would cut in two; a busy one hears of its keys late. */
export const isTyping = () => performance.now() - last.at < 2 * pace
const isCharacter = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) => key.length === 1 && !ctrlKey && !altKey && !metaKey

let isPressing = false
async function pressOn() {
  if (isPressing) return
  isPressing = true
  await aMoment()
  let text = ''
  while (waiting.length > 0 && holders.size === 0) {
    const event = waiting.shift()!
    if (!counts(event)) continue
    text += press(event)
    if (isCharacter(event) && waiting[0] && isCharacter(waiting[0]) && waiting[0].timeStamp - event.timeStamp < pace) continue
    if (text) document.execCommand('insertText', false, text) // at once: lists that follow each letter would keep a code waiting
    text = ''
    if (!isCharacter(event)) await aMoment()
  }
  isPressing = false
}

/** What the browser does for a key that nobody has taken. */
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

/** Answers what the key writes. */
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

/** Tells what was typed and has gone nowhere, once the hands rest. */
export function whenLost(tell: (typed: readonly KeyboardEvent[]) => void) {
  listeners.add(tell)
  atEnd(() => listeners.delete(tell))
}

function cut(typed: readonly KeyboardEvent[]) {
  cutAt = performance.now()
  if ([...holders].some(({ isSure }) => isSure())) return void waiting.push(...typed)
  lost.push(...typed)
  clearTimeout(telling)
  telling = setTimeout(() => {
    const all = lost
    lost = []
    for (const tell of listeners) tell(all)
  }, rest)
}

/** Something has come between: what was typed before is no answer to it, nor is what follows without a pause. */
function forgetKeys() {
  if (waiting.length > 0) cut(waiting.splice(0))
}

/** For a message that comes while the user types without a look: no key answers it until the hands have rested. A scanner is still heard. */
export const awaitRest = () => void (unreadAt = performance.now())

function leadNowhere(event: KeyboardEvent) {
  unreadAt = event.timeStamp
  if (!isCharacter(event)) return
  event.preventDefault()
  return toFocus
}

/** Keys go nowhere until the hands have rested, or the user has gone to a control. */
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
