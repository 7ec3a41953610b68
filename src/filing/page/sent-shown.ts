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

/** The headings for a step that the portal has taken, is working on, or has refused. */
interface SentHeads {
  taken: string
  waits: string
  /** Where the portal lists what it refused, the heading counts these entries instead. */
  refused: string
}

/**
 * Returns what the page shows of a step that was sent to the GST portal. `heads`: the headings. `taken` and `refused`: the sentences below the headings.
 * `refused` gets the portal's hint, which may be empty. `next` and `mend`: what the user does after a success, and after a refusal.
 */
export function sentShown(sent: Sent, heads: SentHeads, texts: { taken: string; refused: (hint: string) => string; next: string; mend: string }): Shown {
  const { status } = sent
  if (isTaken(sent))
    return { head: heads.taken, look: 'good', says: sent.ref ? texts.taken : sent.message || texts.taken, sent, next: texts.next, ahead: 'next' }
  if (isRefused(sent)) {
    const { size } = new Set(errorRows(sent.errors).map((row, place) => (row.item ? `${row.section} ${row.item}` : place))) // an invoice may have several errors
    const head = size === 0 ? heads.refused : size === 1 ? '1 entry was refused' : `${size} entries were refused`
    // The log doesn't have the portal's report: whoever opens the page again has to ask for it.
    const says = `${texts.refused(status!.hint ?? '')}${sent.waits ? '' : ' Click Check status to see them.'}`
    return { head, look: 'bad', says, more: errorTable(sent.errors), sent, next: texts.mend, ahead: 'back', back: 'Prepare again' }
  }
  return { head: heads.waits, look: 'warn', says: sent.waits ?? byStatus, sent, next: 'wait until it is processed.', ahead: 'none' }
}
