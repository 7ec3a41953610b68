// Matches the lines of the bank's statement with the bank entries of the books.
import { ask, must } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { leaveBoxes } from '../../toolkit/page/leave-boxes.ts'
import { once } from '../../toolkit/page/once.ts'
import { takeReturn } from '../../toolkit/page/return-trip.ts'
import { chooseSheet } from '../../toolkit/page/sheet-import.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { Changed } from '../operations.ts'
import type { Entry } from '../rules/entries.ts'
import {
  type LineNow,
  type MatchProgress,
  matchesToRestore,
  matchProgress,
  newMatch,
  type Suggestion,
  suggestionsFor,
  updateEntries,
} from '../rules/matching.ts'
import { emptyStore, type Store } from '../rules/store.ts'
import { booksSide } from './books-side.ts'
import { matchDrawer } from './match-drawer.ts'
import { addGuide } from './says.ts'
import { lineFilters, statementSide } from './statement-side.ts'
import { chooseSuggestions } from './suggestions.ts'
import './published.ts'
import '../../toolkit/page/report-page.css'
import './bank.css'

// Builds the page and keeps its state: `store` holds the saved statement with its matches, `known`
// the entries as last read, and `now` and `offers` are worked out from these two. A change arrives
// through `take` or through the drawer's `changed`, which put the answer's store in place and draw
// again. Entries come in separately through `reread`, which ends in `draw` as well. The code at
// the bottom runs once, in an order that counts: the days, the saved store, a first drawing, then
// the entries, and last the matches that depend on them.
show(html`<div class="page-head"><h1>Bank Reconciliation<small>Tick off your bank statement against the bank entries recorded in Nivra</small></h1><div class="head-tools">
    <button type="button" class="btn btn-quiet" id="guideBtn">How to use</button>
    <button type="button" class="btn btn-quiet" id="templateBtn" title="Download Excel template"><i class="bi bi-download"></i> Template</button>
    <button type="button" class="btn btn-quiet" id="uploadBtn" title="Upload bank statement (ALT+G)">Upload Statement<span class="key">ALT+G</span></button>
    <button type="button" class="btn btn-quiet" id="autoBtn" title="Find matches automatically by ref / amount / date (ALT+U)">Auto Match<span class="key">ALT+U</span></button>
    <button type="button" class="btn btn-quiet" id="reportBtn" title="Bank Reconciliation Report (ALT+R)">Report<span class="key">ALT+R</span></button></div></div>
  <section class="sheet guide" id="guide"><h2>How bank reconciliation works</h2><button type="button" class="btn-close" title="Hide guide" aria-label="Hide guide"></button>
    <ol><li><b>Get your statement</b> Download the statement from your bank as Excel, or fill our template (<i class="bi bi-download"></i>)</li>
    <li><b>Upload it</b> Click Upload. It is saved on this PC, so you can stop anytime and continue later.</li>
    <li><b>Match each line</b> Click a bank line, pick the Nivra entry and press Match. Try Auto Match first to do most of them in one go.</li>
    <li><b>Check the report</b> Open Report to see what is still pending and whether your books agree with the bank.</li></ol>
    <p class="legend"><span><i class="bi bi-circle"></i>Pending — not matched yet</span><span><i class="bi bi-circle-half warn"></i>Partial — only part of the amount matched</span><span><i class="bi bi-check-lg good"></i>Matched</span>
      <span><i class="bi bi-scissors"></i>One bank line can be split over several entries, and several lines can settle one entry — just edit the amounts.</span>
      <span><i class="bi bi-plus-lg"></i>Entry missing in Nivra? Create it from the icons in the match panel, then match.</span></p></section>
  <div class="filters">${lineFilters}
    <label for="from_date">Period</label><input type="date" class="form-control" id="from_date" title="From date (ALT+1)" data-kbd-autofocus><label for="to_date" aria-label="To">–</label><input type="date" class="form-control" id="to_date" title="To date (ALT+2)"></div>
  <section class="sides"><div id="statementSide"></div><div id="booksSide"></div></section>`)

const [from, to] = [the<HTMLInputElement>('#from_date'), the<HTMLInputElement>('#to_date')]
/**
 * Replaced as a whole when an answer brings a fresh store, so code that outlives an `await` should
 * read this variable again instead of keeping a copy.
 */
let store: Store = emptyStore()
/**
 * The bank entries of the books, and whether deposits are among them; undefined until they have been read. `inPeriod`: the parts of the period's entries,
 * where entries have no dates.
 */
let known: { entries: readonly Entry[]; listsDeposits: boolean; inPeriod?: ReadonlySet<string> } | undefined
/** The names of an entry's parts: a period may have only one of two bills that were paid together. */
const partsOf = ({ parts }: Entry) => parts.map(({ type, id }) => `${type}|${id}`)
/**
 * Goes stale as soon as `store` or `known` is replaced; `stand` makes it again. This first one
 * knows no entries yet.
 */
let now: MatchProgress = matchProgress(store)
let offers = new Map<string, Suggestion>()
/** True after a match, or when one was removed: the entries of all dates are listed, until a date is changed. */
let isWhole = false

// ---- what is on the page

/** The entries that are being read. A line opens only when they are there, as its matches are among them. */
let reading: Promise<unknown> | undefined
async function openLine(line: LineNow) {
  await reading
  // The line is looked up again by its id, because `now` may have been made anew during the wait,
  // with another state or remaining amount. The clicked line serves when the id is no longer
  // there.
  drawer.open(now.lines.find(({ id }) => id === line.id) ?? line)
}
/**
 * `clear` is set further down as a constant, so it is wrapped in a function that looks it up at
 * the click; naming it directly here would throw. The same goes for `drawer`.
 */
const lines = statementSide(the('#statementSide'), { open: openLine, active: () => !drawer.isOpen(), clear: () => clear() })
const books = booksSide(the('#booksSide'), entry => void unmatchEntry(entry))

const drawLines = () => lines.draw({ store, now, offers, isKnown: known !== undefined })
function drawBooks() {
  if (!known) return // not read yet isn't none
  const { entries, inPeriod } = known
  // Days are compared as text, which follows the calendar for year-month-day. Both ends belong to
  // the period, and an empty box leaves its end open: from 2024-04-01 with no end takes in
  // 2024-04-01 and what comes later.
  const isDated = (day: string) => (!from.value || day >= from.value) && (!to.value || day <= to.value)
  // An entry without a date counts when at least one of its parts is in the period: with parts A
  // and B and only B in `inPeriod`, it is listed. Without that set it is listed too.
  const isIn = (entry: Entry) => isWhole || (entry.date ? isDated(entry.date.slice(0, 10)) : !inPeriod || partsOf(entry).some(part => inPeriod.has(part)))
  books.draw(
    entries.filter(entry => entry.amount > 0 && isIn(entry)),
    now,
  )
}

/**
 * Kept apart from `draw`, so that after a match the progress can be renewed without working out
 * the suggestions as well.
 */
const stand = () => void (now = matchProgress(store, known?.entries))
/**
 * The order counts: the suggestions are worked out from the fresh `now`, and `drawLines` shows
 * both. Until the entries are read, the map is made from undefined and is empty.
 */
function draw() {
  stand()
  offers = new Map(known && suggestionsFor(known.entries, now).map(offer => [offer.line.id, offer]))
  drawLines()
  drawBooks()
}
/**
 * An answer without a store leaves the old one in place, but the page is still drawn. `isWhole`
 * has to be set before this call, as the drawing reads it.
 */
function take({ store: fresh }: Changed) {
  if (fresh) store = fresh
  drawer.close() // its line may be matched now, or gone
  draw()
}

// ---- the entries

const haveDates = (entries: readonly Entry[]) => entries.some(({ date }) => date)
/**
 * Asks for the entries without a period first. If at least one has a date, the boxes can filter
 * them on the page; if none has, a second request finds out which parts belong to the chosen days.
 * That request is spared while `isWhole` is set, since the days don't count then.
 */
const readEntries = latest(
  async () => {
    const [entries, listsDeposits] = await Promise.all([must('getBankEntries', undefined), must('listsDeposits')])
    if (isWhole || haveDates(entries)) return { entries, listsDeposits }
    const ofPeriod = await must('getBankEntries', { from: from.value || null, to: to.value || null })
    return { entries, listsDeposits, inPeriod: new Set(ofPeriod.flatMap(partsOf)) }
  },
  read => {
    known = read
    draw()
  },
)
/** Reads the entries again. When that fails, the list stays as it was. */
const reread = () =>
  readEntries().catch(error => {
    // The error ends here, so callers of `reread` can't catch it; they look at `known` instead.
    // The reason replaces the list only if no reading has succeeded yet.
    const { message } = error as Error
    if (!known) books.showUnread(message)
    ui.toast('The bank entries could not be read', 'warning', message)
  })
let resting: ReturnType<typeof setTimeout> | undefined
/** Reads the entries again once the drawer is closed: a year's entries that arrive while somebody is matching would hold up the next line. */
function rereadAtRest() {
  clearTimeout(resting)
  // While the drawer is open the timer starts over, and a new call clears the one before. Three
  // quick matches in a row thus lead to one reading, within about a second after the drawer has
  // closed.
  resting = setTimeout(() => (drawer.isOpen() ? rereadAtRest() : void reread()), 1000)
}

/** Matches the lines of entries that the server calls matched already. */
async function matchKnown() {
  // Relies on a `now` that was made with the entries, so a reading must have gone through `draw`
  // before.
  const found = matchesToRestore(known?.entries ?? [], now)
  // With nothing to restore, `take` must not run either: it would close a drawer that the user has
  // just opened.
  if (found.length > 0)
    take(
      await ask(
        'matchLines',
        found.map(([line, pick]) => newMatch(line, pick, 'auto', new Date())),
      ),
    )
}

const drawer = matchDrawer({
  // A function, because `now`, `known` and `store` are replaced over time. Before the entries are
  // read, `listsDeposits` counts as true, which keeps the drawer from showing its note on deposits
  // too early.
  known: () => ({ now, entries: known?.entries ?? [], listsDeposits: known?.listsDeposits ?? true, allocations: store.allocations }),
  async changed(answer, line, isMatched) {
    // The drawer is given entries of all dates, so the one just matched may lie outside the chosen
    // days and would be missing from the list.
    isWhole = true
    if (answer.store) {
      // Looks at the old and the new store together: a new match is found only in the new one, a
      // removed match only in the old one, and the entries of both have changed.
      const ofLine = [store, answer.store].flatMap(({ allocations }) => allocations.filter(({ lineId }) => lineId === line.id))
      const touched = new Set(ofLine.map(({ key }) => key))
      store = answer.store
      updateEntries(touched, store, now)
      for (const [id, { entry }] of offers) if (id === line.id || touched.has(entry.key)) offers.delete(id)
    }
    if (isMatched) {
      stand()
      drawLines()
      lines.selectNext(line)
      await new Promise(done => setTimeout(done)) // the next line is there before the long list of the books
      drawBooks()
    } else {
      draw() // the line may have a sure match again
      lines.select(line)
    }
    rereadAtRest()
  },
  closed: lines.select,
})

// ---- what the buttons do

const upload = once(async () => {
  try {
    const answer = await chooseSheet((file, name) => ask('addStatement', { file, name }))
    if (!answer) return
    if (!answer.success) return await ui.alert('No Transactions Found', answer.message)
    take(answer)
    const { added = 0, skipped = 0, leftOut = 0 } = answer
    // Counts of zero become false and are filtered out below. With 12 added, 3 skipped and 0 left
    // out, the message has the 12, the 3 and the closing sentence.
    const more = [
      skipped > 0 && `${skipped} line(s) were already saved — kept with their matches`,
      leftOut > 0 && `${leftOut} row(s) with an amount below zero were left out`,
      'Saved on this PC — you can close and continue matching later.',
    ]
    ui.toast('Statement Saved', 'success', [`${added} new line(s) added`, ...more.filter(Boolean)].join('. '), 2600)
    // The entries come first, since `matchKnown` compares them with the new lines. The selection
    // comes last, because a restored match draws the lines again.
    await reread()
    await matchKnown()
    lines.selectNext()
  } catch (error) {
    await ui.alert('Not Saved', (error as Error).message, 'error')
  }
})

const suggestMatches = once(async () => {
  if (store.lines.length === 0) return ui.alert('No Statement', 'Upload a bank statement first.', 'info')
  // `reading` is the first reading and isn't repeated. If it failed, `known` is still undefined
  // and the next line tries once more.
  await reading
  if (!known) await reread()
  if (!known) return // the user has read why: without the entries nobody knows whether any fits
  const found = suggestionsFor(known.entries, now) // `offers` lacks what the last match has made possible
  if (found.length === 0) return ui.alert('No Suggestions', 'No confident matches found. Match the remaining lines manually.', 'info')
  const chosen = await chooseSuggestions(found)
  if (!chosen?.length) return
  // A chosen suggestion is booked with the line's whole amount: a line of 5,000 gives a match of
  // 5,000.
  const allocations = chosen.map(({ line, entry }) => newMatch(line, { entry, amount: line.amount }, 'suggest', new Date()))
  const answer = await ui.busy('Matching…', () => ask('matchLines', allocations))
  if (!answer.success) return ui.alert('Failed', answer.message, 'error')
  isWhole = true
  take(answer)
  const text = `${allocations.length} line(s) matched`
  // The matches are saved here even if the server wasn't told; the start of the page sends those
  // that aren't `synced` again.
  if (answer.untold) await ui.alert(text, 'Saved on this PC; some server updates failed and will retry next time.')
  else ui.toast(text, 'success', '', 1600)
  await reread()
  lines.selectNext()
})

const clear = once(async () => {
  if (store.lines.length === 0) return
  const text = html`Removes the uploaded statement and its saved links from this PC.<br><small class="muted">Entries already fully matched stay matched in the system.</small>`
  if (!(await ui.ask({ title: 'Clear saved statement?', text, yes: 'Yes, Clear', no: 'Cancel', loses: true }))) return
  const answer = await ask('clearReconStore')
  if (!answer.success) return ui.alert('Not Cleared', answer.message, 'error')
  take(answer)
})

const unmatchEntry = once(async ({ key, parts, label, amount }: Entry) => {
  if (!(await ui.ask({ title: 'Unmatch?', text: html`${label}<br><b>₹${money(amount)}</b>`, yes: 'Yes, Unmatch', no: 'Cancel', loses: true }))) return
  // The parts go along with the key, since one entry can stand for several bills that were paid
  // together.
  const answer = await ask('unmatchEntry', { key, parts })
  if (!answer.success) return ui.alert('Unmatch Failed', answer.message, 'error')
  isWhole = true
  take(answer)
  await reread()
})

const openReport = () => go('bank_recon_report')

const press = (id: string, act: () => unknown) => the(id).addEventListener('click', () => void act())
// `detail` counts mouse clicks and is 0 when a key pressed the button. The selection doesn't wait
// for the upload to end.
the('#uploadBtn').addEventListener('click', ({ detail }) => {
  void upload()
  if (detail === 0) lines.selectFirst() // pressed by Enter: the next Enter opens a line, also when no file was chosen
})
press('#autoBtn', suggestMatches)
press('#reportBtn', openReport)
press('#templateBtn', () => {
  void ask('saveStatementTemplate')
  lines.selectFirst()
})
/** Keeps the chosen days for the next visit, and for the report. */
async function keepDays() {
  // Nothing is saved without a statement, or while a box is empty. The fallback `store` is read
  // after the answer has come, so a store that arrived meanwhile isn't undone.
  if (store.lines.length > 0 && from.value && to.value) store = (await ask('setReconRange', { from: from.value, to: to.value })).store ?? store
}
for (const box of [from, to])
  box.addEventListener('change', () => {
    isWhole = false
    // Dated entries only need a new filter. Without dates, or before the first reading, the server
    // has to be asked again. `isWhole` is reset first, because both ways read it.
    known && haveDates(known.entries) ? drawBooks() : void reread()
    void keepDays()
  })
leaveBoxes('#from_date, #to_date')
addGuide('bankRecon', the('#guide'), the('#guideBtn'), the('#guide .btn-close'))
addKeys([
  { key: 'Alt+G', label: 'Upload Statement', act: () => void upload() },
  { key: 'Alt+U', label: 'Auto Match', says: 'Auto Match (suggestions)', act: () => void suggestMatches() },
  { key: 'Alt+R', label: 'Recon Report', says: 'Bank Reconciliation Report', act: openReport },
  { key: 'Alt+L', label: 'Show Reconciled', says: 'Show / hide reconciled entries', act: books.toggleReconciled },
])

/**
 * Holds the id of the line from which the user left for another screen to enter something; the
 * drawer stores it under the same name.
 */
const back = takeReturn<{ line: string }>('bank_reconciliation')
from.value = to.value = today(new Date())
const kept = await must('readReconStore')
store = kept ?? store
// A saved period counts only while there are lines. With lines but no period, today is saved as
// the period; without lines, `keepDays` does nothing.
if (store.lines.length > 0 && store.range) [from.value, to.value] = [store.range.from, store.range.to]
else void keepDays()
// Shows the saved lines at once, while the books' side waits for its entries.
draw()
if (kept?.isLost)
  void ui.alert('Statement Lost', "What this PC had kept of the bank's statement can't be read. It was set aside; please upload the statement again.")
// Not awaited here, so the page can be used while the entries load. `openLine` and
// `suggestMatches` wait for this promise when they need them.
reading = (async () => {
  await reread()
  if (store.lines.length === 0 || !known) return
  const untold = store.allocations.filter(({ synced }) => !synced)
  // Matches whose entry is no longer in the books drop out, and two lines that settle one entry
  // give its key once. The amount and reference are the entry's own, not those of the match.
  const booked = untold.flatMap(({ key }) => now.entryByKey(key) ?? []).map(({ key, amount, ref }) => [key, { amount, ref }])
  // Read again before `matchKnown`, so that it sees what the server has just taken over.
  if (untold.length > 0 && (await ask('tellMatches', Object.fromEntries(booked))) > 0) await reread()
  await matchKnown()
})()
/**
 * `now` has no entries yet, but it has the lines, which is enough to find the id. If the line is
 * gone, the page starts as on any other visit.
 */
const line = back && now.lines.find(({ id }) => id === back.line)
if (line) await openLine(line)
else if (!the<HTMLInputElement>('#lineSearch').value) lines.markNext()
// Ties the module to the work begun above, so an error in there is passed on by the module.
await reading
