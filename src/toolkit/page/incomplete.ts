// Says beside a box what is missing or wrong in a form, in the page's own words: the browser's bubble speaks of "this field", and is gone before it is read.
import { choice } from '../rules/fields.ts'
import { focusQuietly, shownFor } from './controls.ts'

type Box = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

const nameOf = (box: Box) =>
  (box.labels?.[0]?.textContent || box.ariaLabel || (box as HTMLInputElement).placeholder || 'This').replace(/:?\s*\*|:\s*$/g, '').trim()
const wordsFor = (box: Box) =>
  shownFor(box).validationMessage === choice.message
    ? choice.message
    : box.validity.valueMissing
      ? `${nameOf(box)} ${box.form?.dataset.missing ?? (box.closest('[data-enter-nav]') ? 'is required' : 'is missing')}`
      : `${nameOf(box)}: ${box.validationMessage}`

/** Returns the message about the first missing or wrong box of a form; undefined when the form is complete, or has `novalidate`. */
export function lackOf(form: HTMLFormElement) {
  const box = form.noValidate ? undefined : [...form.elements].find((element): element is Box => !(element as Box).validity.valid)
  return box && wordsFor(box)
}

/**
 * Removes the message of `showFault` beside a box, if there is one. `shown`: the visible box. For a select that is searched by typing, that is its search box.
 */
export function removeFault(shown: HTMLElement) {
  if (!shown.classList.contains('pg-invalid')) return
  shown.classList.remove('pg-invalid')
  shown.nextElementSibling!.remove()
}

/**
 * Shows `words` beside a box until its value changes. Without `words`, says what is missing or wrong there. The cursor goes to the box, unless `movesCursor` is
 * false.
 */
export function showFault(box: Box, words = wordsFor(box), movesCursor = true) {
  const shown = shownFor(box)
  if (shown.classList.contains('pg-invalid')) shown.nextElementSibling!.textContent = words
  else {
    shown.classList.add('pg-invalid')
    const message = Object.assign(document.createElement('div'), { className: 'pg-msg', textContent: words })
    shown.after(message)
    if (/flex|grid/.test(getComputedStyle(shown.parentElement!).display)) {
      // Otherwise the message would be where the row or the grid of boxes begins.
      message.style.left = `${shown.offsetLeft}px`
      message.style.top = `${shown.offsetTop + shown.offsetHeight}px`
    }
    const clear = () => removeFault(shown)
    for (const one of new Set([box, shown])) for (const event of ['input', 'change']) one.addEventListener(event, clear, { once: true })
    box.form?.addEventListener('reset', clear, { once: true })
  }
  if (!movesCursor) return
  focusQuietly(shown)
  for (const part of [shown.nextElementSibling!, shown]) part.scrollIntoView({ block: 'nearest' })
}

/** Shows the page's own messages about missing or wrong boxes, instead of the browser's bubbles. */
export function installIncomplete() {
  let isTold = false // a form tells of all its boxes at once: the first is named
  function tell(box: Box) {
    isTold = false
    const { rangeOverflow, rangeUnderflow } = box.validity
    if (box.type === 'date' && (rangeOverflow || rangeUnderflow)) box.blur() // puts it right, and says so
    if (!box.validity.valid) showFault(box)
    else if (!('untilToday' in box.dataset)) box.form!.requestSubmit()
  }
  document.addEventListener(
    'invalid',
    event => {
      event.preventDefault()
      if (!isTold) setTimeout(tell, 0, event.target) // a form in steps has opened the right one by then
      isTold = true
    },
    true,
  )
}
