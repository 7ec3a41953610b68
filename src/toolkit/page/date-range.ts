// Keeps a From date from being after its To date. The two boxes are found by their ids and names: `txFrom` and `txTo`, `from_date` and `to_date`. A To box
// with `data-follows` moves along when From passes it, and its form refuses an earlier date.
import { type Day, isDay, nearest, slashedDay } from '../rules/calendar.ts'
import { isDateBox, setLimit } from './date-picker.ts'
import { enterValue } from './dom.ts'
import { addKeys } from './keys.ts'
import { ui } from './ui.ts'

interface Pair {
  from: HTMLInputElement
  to: HTMLInputElement
}

// ---- finding the other box

const ends = ['from to', 'From To', 'FROM TO', 'start end', 'Start End', 'START END'].map(words => words.split(' ') as [string, string])

/** Copies of the text, one for each place where it has `word`, with `other` there instead. */
const exchanged = (text: string, word: string, other: string) =>
  text.split(word).flatMap((_, index, parts) => (index === 0 ? [] : [parts.slice(0, index).join(word) + other + parts.slice(index).join(word)]))

function find(box: HTMLInputElement): Pair | null {
  for (const attribute of ['id', 'name', 'data-f']) {
    const own = box.getAttribute(attribute)
    if (!own) continue
    const around = (attribute !== 'id' && box.closest('tr, form, fieldset, .modal, .swal2-popup')) || document
    const partner = (names: string[]) => {
      for (const name of names) {
        const found = around.querySelector(`${attribute === 'id' ? '' : 'input[type=date]'}[${attribute}="${CSS.escape(name)}"]`)
        if (isDateBox(found) && found !== box) return found
      }
    }
    for (const [first, second] of ends) {
      const to = partner(exchanged(own, first, second))
      if (to) return { from: box, to }
      const from = partner(exchanged(own, second, first))
      if (from) return { from, to: box }
    }
  }
  return null
}

const pairs = new WeakMap<HTMLInputElement, Pair | null>()

function pairOf(box: unknown) {
  if (!isDateBox(box)) return null
  let pair = pairs.get(box)
  if (pair === undefined || (pair && !(pair.from.isConnected && pair.to.isConnected))) {
    pair = find(box)
    pairs.set(box, pair)
    if (pair) pairs.set(pair.from, pair).set(pair.to, pair)
  }
  return pair
}

// ---- keeping the range

/** The `max` of From boxes and the `min` of To boxes that the page itself has set. */
const ownLimits = new WeakMap<HTMLInputElement, string>()

function limit(box: HTMLInputElement, end: 'min' | 'max', other: string) {
  if (!ownLimits.has(box)) ownLimits.set(box, box[end])
  const own = ownLimits.get(box)!
  const day = !isDay(other) ? own : !isDay(own) ? other : end === 'max' ? nearest(other, '', own) : nearest(other, own, '')
  setLimit(box, end, day)
}

const follows = ({ to }: Pair) => 'follows' in to.dataset
const limitFrom = (pair: Pair) => limit(pair.from, 'max', follows(pair) ? '' : pair.to.value)
const limitTo = (pair: Pair) => limit(pair.to, 'min', follows(pair) ? '' : pair.from.value)
function limitBoth(pair: Pair) {
  limitFrom(pair)
  limitTo(pair)
}

/** The value of each box when the cursor came into it. */
const before = new WeakMap<HTMLInputElement, Day>()

/** Puts the dates of a pair right after a change of `box`. Returns true when the user's date was refused, with a note. */
function keepOrder(box: HTMLInputElement, pair: Pair) {
  const { from, to } = pair
  let refused = false
  if (from.value !== '' && to.value !== '' && from.value > to.value) {
    if (follows(pair)) {
      if (box === from) enterValue(to, from.value)
      return false
    }
    const [other, words] = box === from ? [to.value, 'From date cannot be after To date'] : [from.value, 'To date cannot be before From date']
    const old = before.get(box) ?? ''
    const holds = old !== '' && (box === from ? old <= other : old >= other)
    enterValue(box, holds ? old : other)
    ui.toast(`${words} (${slashedDay(other)})`, 'error', '', 3000)
    refused = true
  }
  limitBoth(pair)
  return refused
}

const forPairs =
  <Result>(act: (box: HTMLInputElement, pair: Pair) => Result) =>
  (event: Event) => {
    const pair = pairOf(event.target)
    return pair && act(event.target as HTMLInputElement, pair)
  }

/**
 * Prevents a From date after its To date, in pairs of boxes such as `from_date` and `to_date`. The box that the user leaves gets its former date again, with a
 * note. A To box with `data-follows` gets the From date instead, and keeps an earlier date, which its form must refuse. Every screen runs this already.
 */
export function installDateRange() {
  const leave = forPairs(keepOrder)
  const enter = forPairs((box, pair) => {
    before.set(box, box.value)
    limitBoth(pair)
  })
  document.addEventListener('focusin', enter, true)
  document.addEventListener('focusout', leave, true)
  document.addEventListener('daypicked', leave, true)
  // Only the other box is limited: a new limit would empty a date that is half typed.
  const limitOther = forPairs((box, pair) => (box === pair.from ? limitTo : limitFrom)(pair))
  for (const type of ['input', 'change']) document.addEventListener(type, limitOther, true)
  // Enter often starts the report: the range is put right before anyone sees the key. Right behind more characters than a date has, it ends a scanned code,
  // which leaves the box again.
  let typedAt = 0
  /** How many characters have come without a pause. */
  let atOnce = 0
  const note = ({ key, timeStamp }: KeyboardEvent) => {
    if (key?.length !== 1) return
    atOnce = timeStamp - typedAt > 20 ? 1 : atOnce + 1
    typedAt = timeStamp
  }
  document.addEventListener('keydown', note, true)
  document.addEventListener('focusin', () => void (atOnce = 0), true) // a macro types both dates at once
  // When a date was refused, Ctrl+Enter does nothing else: it would save the form with the former date before the user has read the note.
  const onEnter = (event: KeyboardEvent) => (event.timeStamp - typedAt > 20 || atOnce <= '31/12/2026'.length) && leave(event) === true && event.ctrlKey
  addKeys(['Enter', 'Ctrl+Enter', 'Alt+G'].map(key => ({ key, layer: 'first' as const, act: onEnter })))
}
