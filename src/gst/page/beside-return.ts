// Draws what the books hold and the return that is being prepared lacks, below the return's figures.
import { shownDay } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { rupees } from '../../toolkit/rules/inr.ts'
import { addressOf } from '../../toolkit/rules/records.ts'
import { type Beside, reasons, taxesText } from '../rules/beside-return.ts'
import './gst.css'

function named({ what, record }: Beside) {
  const address = record && addressOf({ kind: record.kind, pass: record.id })
  return address ? html`<a href="/${address.screen}?${new URLSearchParams(address.query as Record<string, string>).toString()}">${what}</a>` : what
}
const amounts = ({ tax, returned, taxable, value = taxable }: Beside) =>
  tax ? html`${taxesText(tax)}${returned && html`<span class="second">in the return ${taxesText(returned)}</span>`}` : value !== undefined && rupees(value)

/**
 * Returns a table of what a return lacks or has with other values, grouped by reason. Returns false when there is nothing. Null for `found` means that the
 * books couldn't be read, and gives a warning. `isFolded`: at first only the table's title shows.
 */
export function besideMarkup(found: readonly Beside[] | null | undefined, isFolded = false): Markup | false {
  if (found === null) return html`<p class="beside-return warn">Nivra couldn’t look for what this return doesn’t have. Prepare it again to see that.</p>`
  if (!found?.length) return false
  const groups = groupsOf(found, ({ reason }) => reason)
  return html`<details class="beside-return"${!isFolded && html` open`}><summary>Not in this return <small>${counted(found.length, 'entry', 'entries')}</small></summary><table class="list">${Object.entries(
    reasons,
  ).map(([reason, { title, way }]) => {
    const own = groups.get(reason as Beside['reason'])
    return (
      own &&
      html`<tbody><tr class="reason"><th scope="rowgroup" colspan="4"><b>${title}</b> <small>${way}</small></th></tr>${own.map(
        row =>
          html`<tr><td>${named(row)}</td><td>${row.day && shownDay(row.day)}</td><td class="rest">${row.name}</td><td class="amount">${amounts(row)}</td></tr>`,
      )}</tbody>`
    )
  })}</table></details>`
}
