// The bank entries of the books: first those that aren't matched, then the reconciled ones, which are folded.
import { listTable } from '../../toolkit/page/list-table.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { grouped, money } from '../../toolkit/rules/inr.ts'
import { Line } from '../../toolkit/rules/list-lines.ts'
import type { Entry } from '../rules/entries.ts'
import type { MatchProgress } from '../rules/matching.ts'
import { dmy } from '../rules/report-tables.ts'
import { addFoot, sided, sumsOfOpen } from './says.ts'

/** The head of a group of entries. `look`: the colour of its dot. `says` explains the group under the mouse. */
const head = (look: 'warn' | 'bad' | 'good', text: string, says: string, rows: readonly Entry[], more: Markup | string) =>
  new Line<Entry>('head', html`<i class="dot ${look}"></i><span title="${says}">${text}</span><span class="count">${grouped(rows.length)}</span>${more}`)
const none = (rows: readonly Entry[], text: string) => html`${rows.length === 0 && html` <small class="muted">${text}</small>`}`

/** Splits "Sales - Anand Stores (S/12)" into the name and the bill's number, which would be cut off behind a long name. */
const splitLabel = ({ label }: Entry) => /^(.+) \(([^()]+)\)$/.exec(label)?.slice(1) ?? [label]

/** The text below an entry's name: its number, its reference, its day, and how much of it is matched. */
function aboutEntry(entry: Entry, { matchedAmount, openAmount }: MatchProgress) {
  const matched = matchedAmount(entry.key)
  const progress = entry.bucket !== 'matched' && matched > 0 && `Matched ₹${money(matched)} of ₹${money(entry.amount)} · Pending ₹${money(openAmount(entry))}`
  return [splitLabel(entry)[1], (entry.ref || entry.bucket === 'matched') && `Ref: ${entry.ref || '-'}`, dmy(entry.date ?? ''), progress]
    .filter(Boolean)
    .join(' · ')
}

/**
 * Returns functions for the list of the books' entries in `into`. `draw` shows entries, and how much of each is matched. `toggleReconciled` shows or hides the
 * reconciled entries. `unmatch` gets a reconciled entry when the user clicks it. `showUnread` says why there are no entries to show.
 */
export function booksSide(into: HTMLElement, unmatch: (entry: Entry) => unknown) {
  let entries: readonly Entry[] = []
  let now: MatchProgress | undefined
  let showsReconciled = false

  const list = listTable<Entry>({
    into,
    number: false,
    grows: true,
    columns: [
      {
        name: 'label',
        head: 'System Records',
        note: 'bank entries recorded in Nivra for the selected period',
        rest: true,
        show: entry => splitLabel(entry)[0]!,
        second: entry => aboutEntry(entry, now!),
      },
      {
        name: 'amount',
        head: 'Amount',
        kind: 'amount',
        show: ({ amount, dir, bucket }) =>
          html`₹${sided(amount, dir)}${bucket === 'matched' && html`<span class="second"><button type="button" class="icon-row remove given" tabindex="-1" title="Unmatch"><i class="bi bi-x-lg"></i></button></span>`}`,
      },
    ],
    record: ({ key }) => `entry:${key}`,
    look: ({ bucket, key }) => (bucket === 'matched' ? 'settled' : (bucket === 'partial' || now!.matchedAmount(key) > 0) && 'is-partial'),
    empty: 'No bank entries in this period',
  })
  const foot = addFoot(into)

  function draw() {
    if (!now) return
    const { openAmount } = now
    const of = (bucket: Entry['bucket']) => entries.filter(entry => entry.bucket === bucket)
    const [partial, unmatched, matched] = [of('partial'), of('unmatched'), of('matched')]
    const toggle = html`<button type="button" class="new-one" id="reconciledBtn" title="ALT+L">${showsReconciled ? 'Hide' : 'Show'}<kbd>Alt+L</kbd></button>`
    list.show([
      head(
        'warn',
        'With Reference (Not Matched)',
        'Entries that have a bank reference no. but are not matched to the statement yet',
        partial,
        none(partial, 'Nothing here.'),
      ),
      ...partial,
      head(
        'bad',
        'Unmatched Entries',
        'Bank entries in Nivra not yet found in the bank statement',
        unmatched,
        none(unmatched, 'No unmatched entries for this period.'),
      ),
      ...unmatched,
      head('good', 'Reconciled Entries', 'Entries already matched with the bank — open to unmatch', matched, toggle),
      ...(showsReconciled ? matched : []),
    ])
    const open = [...partial, ...unmatched].map((entry): [number, string] => [openAmount(entry), entry.dir])
    foot.innerHTML = sumsOfOpen(
      ['entry', 'entries'],
      open.filter(([amount]) => amount > 0),
    ).text
  }
  function toggleReconciled() {
    showsReconciled = !showsReconciled
    draw()
    const first = showsReconciled && entries.find(({ bucket }) => bucket === 'matched')
    if (first) list.reveal(`entry:${first.key}`)?.scrollIntoView({ block: 'center' }) // they follow all open entries
  }
  list.body.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('#reconciledBtn')) return toggleReconciled()
    const entry = list.rowOf((target as Element).closest<HTMLElement>('tr[data-place]'))
    if (entry?.bucket === 'matched') unmatch(entry)
  })

  return {
    draw(shown: readonly Entry[], progress: MatchProgress) {
      entries = shown
      now = progress
      draw()
    },
    toggleReconciled,
    showUnread: list.showUnread,
  }
}
