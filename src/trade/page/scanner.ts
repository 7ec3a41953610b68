// Takes what a barcode scanner types. It types into whatever has the cursor, and ends with Enter, with another key or with nothing.
import { enterValue } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { untilEnd } from '../../toolkit/page/lifetime.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { decimalBoxes } from '../../toolkit/rules/field-names.ts'
import { type Burst, isOver, isScan, noBurst, quietAfter, withCharacter } from '../rules/scan.ts'

/** Boxes for words, such as the buyer's name or a note. What is scanned there is for the bill if goods have that code. */
const takesWords = `input:not([type], ${decimalBoxes}, .modal *)`
/** Where scanned codes are taken, beside the search box. In a quantity, a price or a date a code would become one, and on a button its Enter would press it. */
const takesCodes = `${decimalBoxes}, [type=date], :not(input:not([type=checkbox]), textarea, [contenteditable]), ${takesWords}`
/** Boxes for words and amounts, where a quick hand types as much as a short code has. */
const isTypedInto = 'input:not([type=checkbox], [type=date], [type=search])'
/** True when a burst in one of these places came from a scanner. No amount is as long as a code; a date is, but nobody types one at a scanner's pace. */
const isScanBeside = (box: Element | null, burst: Burst, at: number, pace?: number) =>
  isScan(burst, at, box?.matches('[type=date]') ? 9 : 8, pace) || (!box?.matches(isTypedInto) && isScan(burst, at, 4, 40))

/** The keys by which a person edits. Others without a character, such as End or Caps Lock, may be what a scanner ends its codes with. */
const edits = new Set(['Backspace', 'Delete', 'ArrowLeft', 'ArrowRight', 'Tab'])

/** How long after a code an Enter is still the scanner's: after its code was taken; and after an Enter, when a line feed may follow that reads as another. */
const enterFollows = 500
const feedFollows = 100

/** Logs how fast a scanner types, for whoever sets up one that isn't understood. `inBox`: the whole text of the search box. */
function tell(burst: Burst, at: number, byEnter: boolean, inBox: string) {
  const [chars, elapsed] = [burst.text.length, at - burst.startedAt]
  console.log(
    `[barcode-scan] trigger=${byEnter ? 'enter' : 'quiet-period'} chars=${chars} elapsedMs=${Math.round(elapsed)} avgMsPerChar=${(elapsed / chars).toFixed(1)} looksLikeScan=${isScan(burst, at)} value="${inBox}"`,
  )
}

/** A box for names, which are typed as fast; the cursor may stand there when goods are scanned. */
interface NameBox {
  box: Element
  /** False for a name that was typed as fast as a code. */
  isCode: (text: string) => boolean
  scanned: (code: string) => void
  /** Removes a code that was typed here. `held`: what was in the box before. */
  untype: (held: string) => void
}

/** Tells a code from what a quick hand has typed. Without it everything that fast is a code. */
interface Goods {
  /** Returns the name of the goods with this code. */
  name: (code: string) => string | undefined
  /** True when it is a name. `typed`: the part of the box's `text` that came as fast as a code. */
  isName: (typed: string, text: string) => boolean
}

/**
 * Calls `scanned` with each code that a barcode scanner types, wherever the cursor is. The code is removed from the box where it was typed. `search`: the box
 * for goods. `names`: a box for names, with its own `scanned`. `pace`: a scanner needs less than this many milliseconds for each character; without it, less than
 * 80. `byEnter`: for pages where no amounts are typed. Only an Enter ends a code there, so what a quick hand types stays a search. While a pop-up is open, the
 * user is told that nothing was scanned.
 */
export function whenScanned(
  search: HTMLInputElement | (() => HTMLInputElement),
  scanned: (code: string) => void,
  { names, goods, pace, byEnter }: { names?: NameBox; goods?: Goods; pace?: number; byEnter?: true } = {},
) {
  const searchBox = typeof search === 'function' ? search : () => search
  let burst = noBurst
  let target: Element | null = null
  /** What was in the box before the burst. */
  let held = ''
  let quiet: ReturnType<typeof setTimeout> | undefined
  /** The last burst that was taken for typed, since nothing followed. A busy page may only hear of the rest later. */
  let cut = noBurst
  /** Until this time an Enter is the scanner's. */
  let isScannersUntil = 0

  function ended(at: number, follows: number) {
    clearTimeout(quiet)
    const search = searchBox()
    const isName = target === names?.box
    // A busy PC lets a code stop in its midst. Among names a phone number may stand before it. What was selected is gone: the code has replaced it.
    const isReplaced = (target as HTMLInputElement | null)?.value === burst.text
    const isCut = /^\d+$/.test(held) && !isReplaced && (target === search || (isName && goods?.name(held + burst.text) !== undefined))
    const text = isCut ? held + burst.text : burst.text
    if (target === search) tell(burst, at, follows === feedFollows, search.value)
    const isOther = () => {
      if (isName) return !names!.isCode(text)
      if (target !== search && target?.matches(takesWords)) return !goods?.name(text)
      return !goods?.name(text) && (target === search ? goods?.isName(text, search.value.trim()) : !byEnter && text.includes('.')) // an amount
    }
    const isCode = (target === search ? isScan(burst, at, 4, pace) : isScanBeside(target, burst, at, pace)) && !isOther()
    burst = noBurst
    if (!isCode) return false
    isScannersUntil = at + follows
    if (target === search) search.value = ''
    else if (isName) names!.untype(isCut ? '' : held)
    // In a select, the digits of a code may have chosen another option.
    else if ((target instanceof HTMLInputElement && target.type !== 'checkbox') || (target instanceof HTMLSelectElement && target.value !== held))
      enterValue(target, held)
    if (topModal()) void ui.toast('Not scanned', 'warning', `Finish what is open first: ${goods?.name(text) ?? text}`, 8000)
    else (isName ? names! : { scanned }).scanned(text.trim())
    return true
  }

  /** Ends a burst that nothing followed. True when it was a code. */
  function fellQuiet() {
    if (!byEnter) return ended(burst.lastAt + quietAfter, enterFollows)
    burst = noBurst
    return false
  }

  /** True when the time `at` is too late for more of the burst. Where an Enter ends a code, it may pause as long as it stays fast as a whole. */
  const isPast = (burst: Burst, at: number) => isOver(burst, at) && !(byEnter && isScan(burst, at, 4, pace))

  function resume(at: number) {
    if (burst === noBurst && !isPast(cut, at)) burst = cut
    cut = noBurst
  }

  // The times of the events count: a busy page hears of them late.
  function heard(event: KeyboardEvent) {
    const { key, repeat, timeStamp } = event
    const at = event.target as Element
    if (event.ctrlKey || event.altKey || event.metaKey || (key.length > 1 && !edits.has(key))) return
    if (key === 'Tab' && at === searchBox()) return // many scanners end their codes with it
    clearTimeout(quiet)
    resume(timeStamp)
    if (isPast(burst, timeStamp)) fellQuiet()
    isScannersUntil = 0
    if (key.length > 1 || repeat || !(at === searchBox() || at === names?.box || at.matches(takesCodes))) return void (burst = noBurst) // a person is editing
    if (burst === noBurst || target !== at) {
      burst = noBurst
      target = at
      held = at instanceof HTMLInputElement || at instanceof HTMLSelectElement ? at.value : ''
    }
    burst = withCharacter(burst, key, timeStamp)
    const now = burst
    quiet = setTimeout(() => void (cut = fellQuiet() ? noBurst : now), quietAfter)
  }
  document.addEventListener('keydown', heard, { capture: true, signal: untilEnd() })
  addKeys([
    {
      key: '*',
      layer: 'first',
      act({ timeStamp, altKey, ctrlKey }: KeyboardEvent) {
        if ((altKey || ctrlKey) && isOver(burst, timeStamp)) fellQuiet() // a busy page hasn't noticed yet
        return false
      },
    },
    {
      key: 'Enter',
      layer: 'popup',
      act({ timeStamp }: KeyboardEvent) {
        resume(timeStamp)
        return burst === noBurst ? timeStamp < isScannersUntil : ended(timeStamp, feedFollows)
      },
    },
  ])
}
