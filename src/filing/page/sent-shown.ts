// What a step shows after it was sent: how far the portal has got, and what it refused.
import { html } from '../../toolkit/rules/html.ts'
import { errorRows, isRefused, isTaken, type Sent } from '../rules/progress.ts'
import type { Shown } from './profile.ts'

export const byStatus = 'Click Check status to see where it is.'

const errorTable = (errors: unknown) => {
  const rows = errorRows(errors)
  if (!errors) return false
  if (rows.length === 0) return html`<pre tabindex="0">${JSON.stringify(errors, null, 2)}</pre>`
  return html`<table class="list error-report"><thead><tr><th>Section</th><th>Invoice / note / party</th><th>Error</th><th>Code</th></tr></thead><tbody>${rows.map(
    ({ section, item, error, code }) =>
      html`<tr><td>${section}</td><td>${item.split(' ').map(word => html`<span>${word}</span> `)}</td><td>${error}</td><td class="muted">${code}</td></tr>`,
  )}</tbody></table>`
}

/**
 * Returns what the page shows of a step that was sent to the GST portal: taken, refused or still waiting. `what` has the headings; `each` is the beginning of
 * "invoice was refused" and "invoices were refused". `words` has the explanations, and what the user does next: `next` after success, `mend` after a refusal.
 */
export function sentShown(
  sent: Sent,
  what: { taken: string; waits: string; none: string; each?: [one: string, several: string] },
  words: { taken: string; refused: string; next: string; mend: string },
): Shown {
  const { status } = sent
  if (isTaken(sent))
    return { head: what.taken, look: 'good', says: sent.ref ? words.taken : sent.message || words.taken, sent, next: words.next, ahead: 'next' }
  if (isRefused(sent)) {
    const { length } = errorRows(sent.errors)
    const [one, several] = what.each ?? ['document was', 'documents were']
    const head = length > 0 ? `${length} ${length === 1 ? one : several} refused` : what.none
    const says = status!.hint || words.refused
    return { head, look: 'bad', says, more: errorTable(sent.errors), sent, next: words.mend, ahead: 'back', back: 'Prepare again' }
  }
  return { head: what.waits, look: 'warn', says: sent.waits ?? byStatus, sent, next: 'wait until it is processed.', ahead: 'none' }
}
