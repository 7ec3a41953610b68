// A long form in steps: one group of fields at a time, below a header that shows how far the user is. Saving checks all steps, and opens the one with the
// fault.
import { html, type Markup } from '../rules/html.ts'
import { shownFor, usable } from './controls.ts'
import { the } from './dom.ts'
import { ignoreSecondClick } from './double-tap.ts'
import { stopAtNoChoice } from './fields.ts'
import { focusFlow, formStops, goOn } from './focus-flow.ts'
import { addKeys } from './keys.ts'
import { untilEnd } from './lifetime.ts'
import './form-steps.css'

export interface FormStep {
  title: string
  /** What the user does in this step, in a sentence above its fields. */
  about?: string
  body: Markup
}

/** Returns the markup of a form in steps: the header, and a panel for each step. */
export const steppedMarkup = (steps: FormStep[]) => html`<ol class="q-stepper">${steps.map(
  ({ title }, index) => html`<li class="q-stepper-step"><button type="button" tabindex="-1"><b>${index + 1}</b> ${title}</button></li>`,
)}</ol>
  ${steps.map(({ about, body }) => html`<div class="q-step-panel boxes">${about && html`<p class="muted">${about}</p>`}${body}</div>`)}`

const backAndNext = html`<span class="q-step-nav"><button type="button" class="btn btn-quiet" data-step-back>Back</button>
  <button type="button" class="btn btn-primary" data-step-next>Next</button></span>`

/**
 * Returns functions for a form in steps that has its own Back and Next buttons. Call `show(0)` first to open the first step. On the way forward, `go` asks
 * `mayLeave` about each step. If that returns false, the step stays open. `go` also stops at a step where a typed text is no choice.
 */
export function stepPanels(form: HTMLElement, mayLeave: (step: number) => boolean | Promise<boolean> = () => true) {
  const panels = [...form.querySelectorAll<HTMLElement>('.q-step-panel')]
  const heads = [...form.querySelectorAll<HTMLElement>('.q-stepper-step')]
  const steps = {
    panels,
    heads,
    /** The open step; 0 is the first. */
    now: 0,
    /** Opens a step without asking `mayLeave`. */
    show(step: number) {
      steps.now = Math.max(0, Math.min(step, panels.length - 1))
      ignoreSecondClick() // the last step saves where the one before it had Next
      panels.forEach((panel, index) => void panel.classList.toggle('q-step-hide', index !== steps.now))
      heads.forEach((head, index) => {
        head.classList.toggle('active', index === steps.now)
        head.classList.toggle('done', index < steps.now)
      })
    },
    /** Goes to a step. False when a step before it keeps the user, and is shown instead. */
    async go(step: number) {
      for (let at = steps.now; at < step; at++) {
        if (!stopAtNoChoice(panels[at]!) && (await mayLeave(at))) continue
        steps.show(at)
        return false
      }
      steps.show(step)
      return true
    },
  }
  return steps
}

export type FormSteps = ReturnType<typeof formSteps>

/**
 * Adds Back, Next and their keys to a form in steps. `foot`: the element with the form's buttons. The button that saves is shown on the last step only.
 * `showFirst` opens the first step. `revealField` opens the step that holds a field.
 */
export function formSteps(form: HTMLFormElement, foot: HTMLElement) {
  const steps = stepPanels(form)
  const { panels, heads } = steps
  const save = the('[type=submit], button:not([type])', foot)
  save.dataset.stepFinalActions = ''
  save.insertAdjacentHTML('beforebegin', backAndNext.text)
  const back = the('[data-step-back]', foot)
  const next = the('[data-step-next]', foot)
  const last = panels.length - 1

  function show(step: number) {
    steps.show(step)
    back.classList.toggle('q-step-hide', steps.now === 0)
    next.classList.toggle('q-step-hide', steps.now === last)
    save.classList.toggle('q-step-hide', steps.now !== last)
  }

  /** The fields of the open step. */
  const stops = () => [...panels[steps.now]!.querySelectorAll<HTMLElement>(formStops)].filter(stop => stop.tabIndex >= 0 && usable(stop))
  function put(stop: HTMLElement | undefined) {
    if (!stop) return
    stop.focus({ preventScroll: true }) // a list opens, as when Enter leads there
    if (stop instanceof HTMLInputElement) stop.select()
  }
  function go(step: number) {
    show(step)
    put(stops()[0] ?? next)
  }

  let byPointer = false
  document.addEventListener('pointerdown', () => void (byPointer = true), { capture: true, signal: untilEnd() })
  addKeys([{ key: '*', layer: 'first', act: () => (byPointer = false) }])

  /** The next field of the step. After its last one the next step opens; on the last step it is the button that saves. */
  function onward(from: HTMLElement) {
    const later = stops().find(stop => from.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING)
    if (later) return later
    if (steps.now === last) return save
    if (byPointer) return next // who chose by a press is about to press Next: on a page that had turned by itself, he would pass over a step
    go(steps.now + 1)
  }
  /** The field before, if need be the last one of the step before. */
  function backward(from: HTMLElement) {
    const earlier = stops().findLast(stop => from.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_PRECEDING)
    if (earlier) return earlier
    show(steps.now - 1)
    return stops().at(-1)
  }
  // `form.id` would be the box of that name. In choices and dates the arrows have work of their own.
  focusFlow(`#${form.getAttribute('id')}`, [
    { at: 'input:not([type=radio], [type=date], [data-for])', Enter: onward, ArrowDown: onward, ArrowUp: backward },
    { at: 'input, select', Enter: onward },
    { at: 'button', ArrowDown: from => (from === save ? stops()[0] : onward(from)), ArrowUp: backward },
  ])
  const isFirst = () => steps.now > 0 && document.activeElement === stops()[0]
  addKeys([
    { key: 'Tab', layer: 'dialog', when: () => document.activeElement === next, act: () => go(steps.now + 1) }, // before Tab goes round in the pop-up
    { key: 'Shift+Tab', layer: 'dialog', when: isFirst, act: () => put(backward(stops()[0]!)) },
  ])

  back.addEventListener('click', () => go(steps.now - 1))
  next.addEventListener('click', () => go(steps.now + 1))
  heads.forEach((head, index) => void head.addEventListener('click', () => go(index)))
  // The browser can only point at a fault that is on the page.
  form.addEventListener(
    'invalid',
    ({ target }) => {
      const step = panels.findIndex(panel => panel.contains(target as Node))
      if (form.querySelector(':invalid') === target && step >= 0) show(step)
    },
    true,
  )

  show(0)
  return {
    showFirst: () => show(0),
    /** Opens the first step, and moves the cursor there. */
    goToFirst: () => go(0),
    /** Moves the cursor to the field after this one. After the button that saves comes the first field of the step. */
    goOn(from: HTMLElement) {
      byPointer = false // an add-on goes on by itself, whatever the user has pressed before
      if (!goOn(shownFor(from)) && from === save) put(stops()[0])
    },
    /** Moves the cursor to the field before this one. */
    goBack: (from: HTMLElement) => put(backward(shownFor(from))),
    /** Opens the step that holds a field. */
    revealField: (field: Element) => show(panels.findIndex(panel => panel.contains(field))),
  }
}
