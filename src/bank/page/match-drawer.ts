// Shows a bank line in a drawer, with its matches and the entries that it can be matched with.
import { ask } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { isBuilt } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { goFrom } from '../../toolkit/page/return-trip.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { compareMoney, money, roundMoney } from '../../toolkit/rules/inr.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import type { Changed, Matched } from '../operations.ts'
import type { Entry } from '../rules/entries.ts'
import { type Candidate, candidatesFor, type LineNow, type MatchProgress, newMatch, type Pick } from '../rules/matching.ts'
import { contrasSay, depositsSay, dmy } from '../rules/report-tables.ts'
import type { Allocation } from '../rules/store.ts'
import { pickedEntries, totalOf } from './picked-entries.ts'
import { sided } from './says.ts'

/**
 * Draws one bank line and turns the user's picks into matches, or takes matches away. The
 * functions of the drawer share `line`: `open` sets it, `close` unsets it, and undefined means
 * that the drawer is closed. What `Known` describes is fetched through `known()` when it is
 * needed, so a check sees the latest entries and not those from the opening. A match goes from the
 * search box to `picks`, then through `whyNotMatched` and `question` to the server; `tell` closes
 * the drawer and hands the answer to `changed`. A removal takes a similar way through `unmatch`.
 */
export interface Known {
  now: MatchProgress
  entries: readonly Entry[]
  /**
   * False adds a note on deposits below the search box of an open line.
   */
  listsDeposits: boolean
  /**
   * Holds the matches of other lines too, so they are filtered by `lineId` or `id` before use.
   */
  allocations: readonly Allocation[]
}

/** The screens for entering what the books lack. */
const missing: [screen: ScreenName, says: string, icon: string][] = [
  ['billing', 'Sales', 'bi-bag-check'],
  ['expense', 'Expense', 'bi-receipt'],
  ['purchaseorder', 'Purchase', 'bi-cart3'],
  ['advance', 'Advance', 'bi-piggy-bank'],
  ['other_income', 'Other Income', 'bi-wallet2'],
  ['investment', 'Investment', 'bi-bank'],
  ['withdrawal', 'Withdrawal', 'bi-box-arrow-up-right'],
  ['sales_return', 'Sales Return', 'bi-arrow-return-left'],
  ['purchase_return', 'Purchase Return', 'bi-arrow-return-right'],
  ['payroll', 'Payroll', 'bi-person-badge'],
  ['statutory', 'Statutory', 'bi-building'],
]

/**
 * Empty parts drop out before joining, so no separator is left over: "A", "" and "B" give "A · B".
 */
const about = (...texts: (string | null | undefined | false)[]) => texts.filter(Boolean).join(' · ')

/** A match that the line has. */
const matchedWith = ({
  id,
  label,
  amount,
  source,
}: Allocation) => html`<tr><td><i class="bi bi-check-lg good"></i>${label}${source === 'auto' && html` <span class="badge-soft">auto</span>`}</td>
  <td class="amount">₹${money(amount)}</td><td><button type="button" class="icon-row remove" data-unmatch="${id}" title="Unmatch"><i class="bi bi-x-lg"></i></button></td></tr>`
/** The bank line with its matches, and while it is open, what helps to match it. */
function lineMarkup({ date, ref, desc, amount, type, state, remaining, lost }: LineNow, own: readonly Allocation[], listsDeposits: boolean) {
  // A partly matched line counts as open: it shows the matches it has and also the search box for
  // the rest.
  const isOpenStill = state !== 'matched'
  return html`<div class="match-line"><div>${desc || 'No narration'}<small>${about(dmy(date), ref || 'No Ref')}</small></div><strong>Match ₹${sided(amount, type)}</strong></div>
  ${lost > 0 && html`<p class="warn">₹${money(lost)} of its matches is gone: the entry was corrected or deleted since.</p>`}
  ${state === 'partial' && html`<p class="warn">Pending on this bank line: <b>₹${money(remaining)}</b></p>`}
  <table class="picks"><tbody class="matched">${own.length > 0 && html`<tr><td colspan="3">Matched with</td></tr>`}${own.map(matchedWith)}</tbody><tbody>${
    isOpenStill &&
    html`<tr><td colspan="3"><label for="matchPick">Pick the Nivra entry</label><input class="form-control" id="matchPick" placeholder="Search & select..." autocomplete="off"></td></tr>`
  }</tbody><tbody class="picked"></tbody></table>
  ${
    isOpenStill
      ? html`<p class="missing"><i class="bi bi-info-circle"></i> Pick the Nivra entry for this bank line. Same-side entries with the exact amount are listed first. You can pick more than one and change the amounts to split it (partial match).</p>
    ${!listsDeposits && html`<p class="missing">${depositsSay}</p>`}
    <p class="missing">Entry not in Nivra? (bank charges, interest, a missed receipt…) Create it with one of these, then come back and match:</p>
    <div class="tools">${missing
      .filter(([screen]) => isBuilt(screen))
      .map(([screen, says, icon]) => html`<button type="button" data-missing="${screen}" aria-label="${says}"><i class="bi ${icon}"></i></button>`)}</div>
    <p class="missing">${contrasSay}</p>`
      : html`<p class="good">✅ Already Matched</p>${own.length > 0 && html`<button type="button" class="btn btn-quiet" id="unmatchLine">Unmatch this line</button>`}`
  }`
}

/** The words of an entry for the search, with its amounts as the list shows them, and without commas. */
const textOf = ({ entry: { label, ref, date, amount }, pending }: Candidate) =>
  [label, ref, dmy(date ?? ''), pending, money(pending), amount, money(amount)].join(' ').toLowerCase()
/**
 * An entry of 10,000 with 4,000 still open shows the 4,000 first and the 10,000 in brackets; one
 * that is wholly open shows a single amount.
 */
const candidateLine = ({ entry, pending, isSameSide }: Candidate) =>
  html`${entry.label} - <b>₹${money(pending)}</b>${compareMoney(pending, entry.amount) < 0 && ` (of ₹${money(entry.amount)})`} <small>${entry.ref && `(Ref: ${entry.ref})`}${entry.date && ` · ${dmy(entry.date)}`}${!isSameSide && ' ⇄ other side'}</small>`

/** Returns why the picks can't be matched with the line, as a message's title, text and icon; undefined when they can. */
function whyNotMatched({ remaining }: LineNow, picks: readonly Pick[], now: MatchProgress): Parameters<typeof ui.alert> | undefined {
  if (picks.length === 0) return ['Select Entry', 'Please select an entry to match']
  for (const { entry, amount } of picks) {
    // The entries may have been read again since the pick, so the key is looked up in the latest
    // progress.
    if (!now.entryByKey(entry.key)) return ['Error', 'Selected record not found', 'error']
    if (amount <= 0) return ['Enter Amount', `Enter the amount to match for: ${entry.label}`]
    // The limit is what is still open on the entry, not its full amount, as other lines may have
    // settled a part of it.
    const pending = now.openAmount(entry)
    if (compareMoney(amount, pending) > 0)
      return ['Amount Mismatch', html`<b>${entry.label}</b><br>Pending: ₹${money(pending)}<br>Entered: ₹${money(amount)}`, 'error']
  }
  // The picks together may come to less than the line's remaining amount, but not to more. With
  // 1,000 remaining, 600 and 300 pass and leave 100, while 600 and 500 give -100 and are refused.
  // The difference is rounded first, so that the tiny residue of binary fractions doesn't count as
  // an excess.
  const total = totalOf(picks)
  if (roundMoney(remaining - total) < 0) return ['Amount Mismatch', html`<b>Excel:</b> ₹${money(remaining)}<br><b>System:</b> ₹${money(total)}`, 'error']
}

/** The last question before a match: what is matched, and what stays open on the entries and on the line (`left`). */
function question(picks: readonly Pick[], left: number, now: MatchProgress) {
  const rows = picks.map(({ entry, amount }) => {
    // What the entry keeps after this match: with 900 open and 600 entered, the question mentions
    // 300 still pending.
    const open = roundMoney(now.openAmount(entry) - amount)
    return html`<br>• ${entry.label} — ₹${money(amount)}${open > 0 && html` <span class="warn">(₹${money(open)} still pending)</span>`}`
  })
  const partial = left > 0 && html`<br><span class="warn">Partial: ₹${money(left)} remains pending on the bank line</span>`
  return html`<b>₹${money(totalOf(picks))}</b><br>Do you want to match this entry?${rows}${partial}`
}

/**
 * Adds the drawer in which the user matches a bank line. `open` shows a line. `known` returns the latest entries and matches. `changed` runs after a match
 * (`isMatched`), and after a match was removed. `closed` runs when the user leaves the drawer without a change.
 */
export function matchDrawer({
  known,
  changed,
  closed,
}: {
  known: () => Known
  changed: (answer: Changed, line: LineNow, isMatched: boolean) => unknown
  closed: (line: LineNow) => unknown
}) {
  document.body.insertAdjacentHTML(
    'beforeend',
    html`<aside class="match" id="matchDrawer" aria-labelledby="matchTitle" hidden><header><h2 id="matchTitle">Match Bank Line</h2>
      <button type="button" class="btn-close" title="Close (Esc)" aria-label="Close"></button></header><section></section><footer></footer></aside>`.text,
  )
  const drawer = the('#matchDrawer')
  // The line as it was when the drawer opened; its remaining amount isn't renewed while the drawer
  // stays open.
  let line: LineNow | undefined
  let picker: ReturnType<typeof suggest<Candidate>> | undefined

  // False while a modal lies over the drawer, so that Escape doesn't close the drawer beneath it.
  const isOpen = () => line !== undefined && !topModal()
  const picks = pickedEntries(drawer, { pendingOf: entry => known().now.openAmount(entry), isOpen })

  function draw() {
    const own = known().allocations.filter(({ lineId }) => lineId === line!.id)
    the('section', drawer).innerHTML = lineMarkup(line!, own, known().listsDeposits).text
    // The picks start over before the list is offered, because the list leaves out what is already
    // picked.
    picks.begin(line!)
    // A matched line has no search box to offer entries in, so the focus goes to the button that
    // closes the drawer.
    if (line!.state === 'matched') the('.btn-close', drawer).focus()
    else offerEntries()
  }

  /** Lets the user pick an entry in the search box. */
  function offerEntries() {
    const { now, entries } = known()
    // Worked out once per opening. `texts` uses the same places as this list, so the two must keep
    // the same order.
    const candidates = candidatesFor(line!, entries, now)
    let texts: string[] | undefined // made once, at the first letter
    const box = the<HTMLInputElement>('#matchPick')
    picker = suggest<Candidate>(box, {
      rows(typed) {
        // An empty box gives one empty word, which the filter lets through; `texts` isn't needed
        // then and may still be undefined.
        const words = typed.toLowerCase().split(/\s+/)
        if (typed) texts ??= candidates.map(textOf)
        // The typed words may stand in any order, but each must occur somewhere in the entry's
        // text: "500 anand" finds an entry of Anand with 500 in one of its amounts. `at` is the
        // place in the unfiltered list, as `texts` requires.
        return candidates.filter(({ entry }, at) => words.every(word => !word || texts![at]!.includes(word)) && !picks.all().some(pick => pick.entry === entry))
      },
      text: () => '',
      line: candidateLine,
      key: ({ entry }) => entry.key,
      eager: true,
      best: true,
      nothing: 'No entry fits',
      pick(candidate) {
        picks.add(candidate)
        // The focus returns to the box, so that a line can be split over several entries without
        // the mouse.
        box.focus()
      },
      enter: picks.selectFirstAmount,
      // The box's own Escape calls `close` only while nothing is picked.
      escape: () => picks.all().length === 0 && close(),
    })
    // Only the first candidate is looked at. For a line with 2,500 remaining, a first candidate on
    // the same side with 2,500 pending gets the focus in the box; with 2,400 pending, or no
    // candidate, the box is focused quietly.
    const isThere = candidates[0]?.isSameSide && compareMoney(candidates[0].pending, line!.remaining) === 0
    if (isThere) box.focus()
    else focusQuietly(box) // the open list would cover the buttons that create a missing entry
  }

  const match = once(async () => {
    const { now } = known()
    if (!line) return
    const chosen = picks.all()
    const why = whyNotMatched(line, chosen, now)
    if (why) return ui.alert(...why)
    // Can't be below zero here, since `whyNotMatched` has refused such picks. Above zero it means
    // a partial match: 1,000 remaining and 900 picked leave 100.
    const left = roundMoney(line.remaining - totalOf(chosen))
    if (!(await ui.ask({ title: 'Confirm Match', text: question(chosen, left, now), yes: 'Yes, Match', no: 'Cancel' }))) return
    // Keeps the line for the time after the save, as the user may close the drawer or open another
    // line while the request runs.
    const stored = line
    const matches = chosen.map(pick => newMatch(stored, pick, 'manual', new Date()))
    tell(stored, await keysWaitFor(ask('matchLines', matches)), left > 0 ? 'Partially matched — saved' : 'Transaction matched successfully')
  })
  function tell(matched: LineNow, answer: Matched, text: string) {
    // After a failure the drawer stays open with its picks, so the user can change them or try
    // again.
    if (!answer.success) return void ui.alert('Failed', answer.message || 'Unable to update record', 'error')
    if (answer.untold) void ui.alert('Saved Locally', 'Match saved on this PC, but the server could not be updated. It will retry automatically next time.')
    else ui.toast('Matched!', 'success', text, 1400)
    // Closed before `changed` runs, because the page then selects a line in its list, and that
    // list is active only while the drawer is closed.
    closeSaved(matched)
    changed(answer, matched, true)
  }

  const unmatch = once(async (text: string | Markup, own: Allocation[]) => {
    if (!(await ui.ask({ title: 'Unmatch?', text, yes: 'Yes, Unmatch', no: 'Cancel', loses: true }))) return
    // Collects the entries that count as wholly matched, apart from the ids of the matches. If a
    // line has one entry in the bucket "matched" and one in "partial", both ids are sent but only
    // the first entry's key.
    const flagged = own.flatMap(({ key }) => (known().now.entryByKey(key)?.bucket === 'matched' ? key : []))
    const open = line!
    const answer = await keysWaitFor(ask('unmatchLines', { ids: own.map(({ id }) => id), flagged }))
    if (!answer.success) return ui.alert('Unmatch Failed', answer.message, 'error')
    closeSaved(open)
    changed(answer, open, false)
  })

  // `isLeft` is false when a save or the page closes the drawer; `closed` then doesn't run, since
  // the page chooses the next selection itself.
  function close(isLeft = true) {
    const left = line
    // Unset before `closed` is called, so the drawer already counts as closed in there. A second
    // `close` finds no line and reports nothing.
    line = undefined
    picker?.close()
    drawer.hidden = true
    if (left && isLeft) closed(left)
  }

  /** Closes the drawer after a save of this line, unless the user has closed it meanwhile, or opened another line. */
  const closeSaved = ({ id }: LineNow) => void (line?.id === id && close(false))

  // One listener on the drawer itself serves the buttons too that `draw` replaces with each line.
  drawer.addEventListener('click', ({ target }) => {
    // A click often lands on the icon inside a button, hence the search upwards.
    const button = (target as Element).closest('button')
    if (!button || !line) return
    const { unmatch: id, missing: screen } = button.dataset
    if (button.matches('.btn-close')) return close()
    if (button.id === 'matchBtn') return void match()
    // The line's id travels along, so that the page can open the same line when the user comes
    // back.
    if (screen) return goFrom('bank_reconciliation', { line: line.id }, { screen: screen as ScreenName, query: {} })
    if (!id && button.id !== 'unmatchLine') return
    // A button beside a match carries that match's id and removes it alone; the button below a
    // matched line has none and removes all matches of the line.
    const own = known().allocations.filter(allocation => (id ? allocation.id === id : allocation.lineId === line!.id))
    const text = id ? html`${own[0]!.label}<br><b>₹${money(own[0]!.amount)}</b>` : html`Bank line <b>₹${money(line.amount)}</b> and all its matched entries`
    void unmatch(text, own)
  })
  addKeys([{ key: 'Escape', when: isOpen, act: () => close() }])

  return {
    open(chosen: LineNow) {
      // Has to be set before `draw`, which reads it without a check.
      line = chosen
      drawer.hidden = false
      draw()
    },
    // The page calls this after a change, whether or not the drawer is open, and doesn't want
    // `closed` to run.
    close: () => close(false),
    // Unlike the inner `isOpen`, this stays true under a modal, so the page doesn't read the
    // entries again while a question is waiting for its answer.
    isOpen: () => line !== undefined,
  }
}
