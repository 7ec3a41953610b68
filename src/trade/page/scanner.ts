// A barcode scanner types into whatever has the cursor, and ends with Enter, with another key or with nothing.
import { write } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { untilEnd } from '../../toolkit/page/lifetime.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { type Burst, isOver, isScan, noBurst, quietAfter, withCharacter } from '../rules/scan.ts'

/** The buyer's name or phone, a note: what is scanned there is for the bill when goods have that code. */
const takesWords = 'input:not([type], [inputmode=decimal], .modal *)'
/** Beside the search box: a code scanned into a quantity, a price or a date would become one, and on a button its Enter would press it. */
const takesCodes = `[inputmode=decimal], [type=date], :not(input, textarea, select, [contenteditable]), ${takesWords}`
/** No amount is as long as a code. A date is, but nobody types one at a scanner's pace. */
const isScanBeside = (box: Element | null, burst: Burst, at: number) =>
  box?.matches('[type=date]') ? isScan(burst, at, 9) || isScan(burst, at, 4, 40) : isScan(burst, at, 8)

/** A scanner's Enter may come after its code was taken; behind one that ended the code a line feed may, which reads as another. */
const enterFollows = 500
const feedFollows = 100

/** For whoever sets up a scanner that isn't understood: how fast it types. */
function tell(burst: Burst, at: number, byEnter: boolean) {
  const [chars, elapsed] = [burst.text.length, at - burst.startedAt]
  console.log(
    `[barcode-scan] trigger=${byEnter ? 'enter' : 'quiet-period'} chars=${chars} elapsedMs=${Math.round(elapsed)} avgMsPerChar=${(elapsed / chars).toFixed(1)} looksLikeScan=${isScan(burst, at)} value="${burst.text}"`,
  )
}

/** A box for names, which are typed as fast; the cursor may stand there when goods are scanned. */
interface NameBox {
  box: Element
  isCode: (text: string) => boolean
  scanned: (code: string) => void
  untype: (held: string) => void
}

/** What tells a code from what a quick hand has typed: who doesn't know the goods takes it for one. */
interface Goods {
  /** What has this code. */
  name: (code: string) => string | undefined
  /** `typed` of the box's whole text came as fast as a code. */
  isName: (typed: string, text: string) => boolean
}

/** Tells of each scanned code. What it put into another box than the one for goods (`search`) is taken out again; what is none stays as it was typed. */
export function whenScanned(
  search: HTMLInputElement | (() => HTMLInputElement),
  scanned: (code: string) => void,
  { names, goods }: { names?: NameBox; goods?: Goods } = {},
) {
  const searchBox = typeof search === 'function' ? search : () => search
  let burst = noBurst
  let target: Element | null = null
  /** What the box held before. */
  let held = ''
  let quiet: ReturnType<typeof setTimeout> | undefined
  /** What was taken for typed, since nothing followed: a busy page may only not have heard of it yet. */
  let cut = noBurst
  /** Until then an Enter is the scanner's. */
  let isScannersUntil = 0

  function ended(at: number, follows: number) {
    clearTimeout(quiet)
    const search = searchBox()
    const isName = target === names?.box
    // A busy PC lets a code stop in its midst. Among names a phone number may stand before it.
    const isCut = /^\d+$/.test(held) && (target === search || (isName && goods?.name(held + burst.text) !== undefined))
    const text = isCut ? held + burst.text : burst.text
    if (target === search) tell(burst, at, follows === feedFollows)
    const isOther = () => {
      if (isName) return !names!.isCode(text)
      if (target !== search && target?.matches(takesWords)) return !goods?.name(text)
      return !goods?.name(text) && (target === search ? goods?.isName(text, search.value.trim()) : text.includes('.')) // an amount
    }
    const isCode = (target === search ? isScan(burst, at) : isScanBeside(target, burst, at)) && !isOther()
    burst = noBurst
    if (!isCode) return false
    isScannersUntil = at + follows
    if (target === search) search.value = ''
    else if (isName) names!.untype(isCut ? '' : held)
    else if (target instanceof HTMLInputElement) write(target, held)
    if (topModal()) void ui.toast('Not scanned', 'warning', `Finish what is open first: ${goods?.name(text) ?? text}`, 8000)
    else (isName ? names! : { scanned }).scanned(text.trim())
    return true
  }

  function resume(at: number) {
    if (burst === noBurst && !isOver(cut, at)) burst = cut
    cut = noBurst
  }

  // The times of the events count: a busy page hears of them late.
  function heard(event: KeyboardEvent) {
    const { key, repeat, timeStamp } = event
    const at = event.target as Element
    if (event.ctrlKey || event.altKey || event.metaKey || key === 'Shift' || key === 'Enter') return
    clearTimeout(quiet)
    resume(timeStamp)
    if (isOver(burst, timeStamp)) ended(burst.lastAt + quietAfter, enterFollows)
    isScannersUntil = 0
    if (key.length > 1 || repeat || !(at === searchBox() || at === names?.box || at.matches(takesCodes))) return void (burst = noBurst) // a person is editing
    if (burst === noBurst || target !== at) {
      burst = noBurst
      target = at
      held = at instanceof HTMLInputElement ? at.value : ''
    }
    burst = withCharacter(burst, key, timeStamp)
    const now = burst
    quiet = setTimeout(() => void (cut = ended(timeStamp + quietAfter, enterFollows) ? noBurst : now), quietAfter)
  }
  document.addEventListener('keydown', heard, { capture: true, signal: untilEnd() })
  addKeys([
    {
      key: '*',
      layer: 'first',
      act({ timeStamp, altKey, ctrlKey }: KeyboardEvent) {
        if ((altKey || ctrlKey) && isOver(burst, timeStamp)) ended(burst.lastAt + quietAfter, enterFollows) // a busy page hasn't noticed yet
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
