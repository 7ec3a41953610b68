// Keeps the system's keyboard away on touch screens until it is wanted. The system shows it whenever a text box gets the focus after a touch, and it covers
// half the bill. Here it opens only for the box that the finger tapped: not for one that a screen puts the cursor into, nor for one that slid under the finger
// while the page was drawn again. Such a box works as ever, for the scanner and the PC's own keyboard. The focus event is early enough to tell the browser so:
// it asks for the keyboard once the event's handlers are done.

/** A tap on a box within so many milliseconds after one on something else was meant for something else. */
const rapid = 500
const memory = '__nivraLastPointer'

type By = 'touch' | 'mouse' | 'key' | ''
let by: By = ''
let aimedAt: Element | null = null
let lastTap = { at: 0, box: null as HTMLElement | null }
/** The box that the user has tapped, and that may have the keyboard. */
let chosen: Element | null = null

const notTyped = new Set(['button', 'checkbox', 'radio', 'range', 'color', 'file', 'submit', 'reset', 'image', 'hidden'])
function isTextBox(element: Element | null): element is HTMLElement {
  if (element instanceof HTMLInputElement) return !notTyped.has(element.type) && !element.readOnly && !element.disabled
  if (element instanceof HTMLTextAreaElement) return !element.readOnly && !element.disabled
  return element instanceof HTMLElement && element.isContentEditable
}

/** The text box that a press on an element is meant for. */
function boxAt(target: Element) {
  let box = target
  while (box.parentElement && isTextBox(box.parentElement)) box = box.parentElement // all of an editable text
  if (isTextBox(box)) return box
  const labelled = target.closest('label')?.control ?? null
  return isTextBox(labelled) ? labelled : null
}

const boxes = 'input, textarea, [contenteditable]:not([contenteditable=false])'
/** True when a press on an element was meant for the box, also when it hit the small frame around it. */
const aims = (target: Element | null, box: HTMLElement) =>
  target !== null &&
  (boxAt(target) === box || ((target === box.parentElement || target === box.parentElement?.parentElement) && target.querySelectorAll(boxes).length === 1))

/** The own attributes of boxes whose keyboard is kept away. */
const held = new Map<Element, [name: string, own: string | null][]>()
function hold(box: HTMLElement) {
  if (held.has(box)) return
  // `decimalBoxes` tells by the box's own mode whether it takes a number.
  const silent = { inputmode: 'none', virtualkeyboardpolicy: 'manual', 'data-own-inputmode': box.getAttribute('inputmode') ?? '' }
  held.set(
    box,
    Object.keys(silent).map(name => [name, box.getAttribute(name)]),
  )
  for (const [name, value] of Object.entries(silent)) box.setAttribute(name, value)
}
function release(box: Element) {
  const mode = box.getAttribute('data-own-inputmode') // an amount box may have got its own meanwhile
  for (const [name, own] of held.get(box) ?? []) own === null ? box.removeAttribute(name) : box.setAttribute(name, own)
  if (mode) box.setAttribute('inputmode', mode)
  held.delete(box)
  box.classList.remove('caretless')
}

function came(how: By) {
  if (how === by) return
  by = how
  try {
    sessionStorage.setItem(memory, how)
  } catch {} // full: only the next page doesn't know
}

function pressed({ target, pointerType }: PointerEvent) {
  if (!(target instanceof Element)) return
  const focused = isTextBox(document.activeElement) ? document.activeElement : null
  const box = boxAt(target) ?? (focused && aims(target, focused) ? focused : null)
  if (pointerType !== 'touch' && pointerType !== 'pen') {
    came('mouse')
    aimedAt = target
    lastTap = { at: 0, box: null }
    if (box) release(box)
    return
  }
  came('touch')
  const now = performance.now()
  const stray = box !== null && lastTap.at > 0 && now - lastTap.at < rapid && lastTap.box === null
  lastTap = { at: now, box }
  aimedAt = stray ? null : target
  if (box && !stray) {
    chosen = box
    release(box)
  }
  if (focused && focused !== box && focused !== chosen) hold(focused) // a tap elsewhere would bring the keyboard back
}

function focused({ target }: FocusEvent) {
  if (!(target instanceof Element) || !isTextBox(target)) return
  const meant = aims(aimedAt, target)
  if (by === 'touch' && target !== chosen) meant ? (chosen = target) : hold(target)
  // No cursor blinks where the screen put it, until the user clicks there or types.
  if (by !== 'key' && target !== chosen && !meant) target.classList.add('caretless')
}

function left({ target }: FocusEvent) {
  if (!(target instanceof Element)) return
  if (target === chosen) chosen = null
  release(target)
}

function typed({ isTrusted }: KeyboardEvent) {
  if (!isTrusted) return
  came('key')
  aimedAt = null
  lastTap = { at: 0, box: null }
  document.activeElement?.classList.remove('caretless')
}

/** Lets a touch open the system's keyboard only for the box that was tapped. */
export function installTouchKeyboard() {
  try {
    by = (sessionStorage.getItem(memory) ?? '') as By // a tapped link opens a page that focuses its first box
  } catch {} // the browser may keep nothing
  addEventListener('pointerdown', pressed, true)
  addEventListener('keydown', typed, true)
  addEventListener('focus', focused, true)
  addEventListener('blur', left, true)
}
