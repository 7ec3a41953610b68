// Tells the user, once for each page, that something failed which nobody expected. Otherwise the page would wait for ever, or stay blank.
import { Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import './faults.css'

/** Adds a note to the end of the page, below earlier ones, with a button that calls `go`. The cursor stays where it is. */
export function showNote(text: string, buttonLabel: string, go: () => void) {
  document.body.insertAdjacentHTML(
    'beforeend',
    html`<p class="fault" role="alert">${text} <button type="button" class="btn btn-row">${buttonLabel}</button></p>`.text,
  )
  the('.fault:last-child button').addEventListener('click', go)
}

function say() {
  if (document.querySelector('.swal2-container')) return // another message is open already
  showNote('Something on this page went wrong.', 'Try again', () => location.reload())
}

/**
 * Tells the user about errors that no code handles. A request without an answer shows its message each time. Of all other errors, only the first on a page is
 * shown.
 */
export function installFaults() {
  let isSaid = false
  const hear = (error: unknown) => {
    if (error instanceof Unanswered) return error.isTold || ui.toast(error.message || 'The server refused this request', 'error', '', 6000)
    if (isSaid || !error) return
    isSaid = true
    setTimeout(say, 300) // not while the page is only being left
  }
  addEventListener('error', ({ error }) => hear(error))
  addEventListener('unhandledrejection', ({ reason }) => hear(reason))
}
