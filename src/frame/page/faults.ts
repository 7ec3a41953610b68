// An answer that nobody expected, or a fault of ours, ends what a page was doing. The page says so once: it would wait for ever, or stay blank.
import { Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import './faults.css'

/** The cursor stays where it is: what was typed may still be saved. */
export function note(text: string, way: string, go: () => void) {
  document.body.insertAdjacentHTML('beforeend', html`<p class="fault" role="alert">${text} <button type="button" class="btn btn-row">${way}</button></p>`.text)
  the('.fault:last-child button').addEventListener('click', go)
}

function say() {
  if (document.querySelector('.swal2-container')) return // the page asks already whether to try again
  note('Something on this page went wrong.', 'Try again', () => location.reload())
}

export function installFaults() {
  let isSaid = false
  const hear = (error: unknown) => {
    if (isSaid || !error || error instanceof Unanswered) return // whoever asked has told of an answer that didn't come
    isSaid = true
    setTimeout(say, 300) // not when it is only being left
  }
  addEventListener('error', ({ error }) => hear(error))
  addEventListener('unhandledrejection', ({ reason }) => hear(reason))
}
