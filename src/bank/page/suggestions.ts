import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { Suggestion } from '../rules/matching.ts'
import { dmy } from '../rules/report-tables.ts'

export const scores = {
  3: { says: 'Ref + amount', look: 'good' },
  2: { says: 'Amount + date', look: 'info' },
  1: { says: 'Amount only', look: 'off' },
} as const

/** Shows the suggested matches with a box to tick beside each. Returns the ticked matches, or undefined when the user cancels. */
export const chooseSuggestions = (found: readonly Suggestion[]) =>
  ui.form<Suggestion[]>({
    title: `Suggested Matches (${found.length})`,
    content: html`<div class="suggested"><table class="list"><thead><tr><th></th><th>Bank Line</th><th>System Entry</th><th class="amount">Amount</th><th>Basis</th></tr></thead><tbody>${found.map(
      (
        { line, entry, score },
        place,
      ) => html`<tr><td><input type="checkbox" class="form-check-input" data-place="${place}" aria-label="${line.desc || line.ref}" ${score > 1 && html`checked`}></td>
      <td>${dmy(line.date)}<span class="second">${line.ref || line.desc}</span></td><td>${entry.label}<span class="second">${dmy(entry.date ?? '')}</span></td>
      <td class="amount">₹${money(line.amount)}</td><td><span class="badge-soft ${scores[score].look}">${scores[score].says}</span></td></tr>`,
    )}</tbody></table></div>`,
    read: popup => [...popup.querySelectorAll<HTMLInputElement>('[data-place]:checked')].map(({ dataset }) => found[Number(dataset.place)]!),
    yes: 'Match Selected',
    no: 'Cancel',
  })
