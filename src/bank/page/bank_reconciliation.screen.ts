// Matches the lines of the bank's statement with the bank entries of the books.
import { ask, must } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { once } from '../../toolkit/page/once.ts'
import { takeReturn } from '../../toolkit/page/return-trip.ts'
import { chooseSheet } from '../../toolkit/page/sheet-import.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { grouped, money, sumOf } from '../../toolkit/rules/inr.ts'
import { Line } from '../../toolkit/rules/list-lines.ts'
import type { Changed } from '../operations.ts'
import type { Entry } from '../rules/entries.ts'
import { allocationOf, asTold, type LineNow, type MatchProgress, matchedAlready, matchProgress, type Suggestion, suggestionsFor } from '../rules/matching.ts'
import { dmy } from '../rules/report-tables.ts'
import { emptyStore, type State, type Store } from '../rules/store.ts'
import { matchDrawer } from './match-drawer.ts'
import { guide, sided } from './says.ts'
import { chooseSuggestions, scores } from './suggestions.ts'
import '../../toolkit/page/report-page.css'
import './bank.css'

const chips: [State | 'all', string][] = [
  ['all', 'All'],
  ['open', 'Pending'],
  ['partial', 'Partial'],
  ['matched', 'Matched'],
]

show(html`<div class="page-head"><h1>Bank Reconciliation</h1><div class="head-tools">
    <button type="button" class="btn btn-quiet" id="guideBtn">How to use</button>
    <button type="button" class="btn btn-quiet" id="templateBtn" title="Download Excel template">Template</button>
    <button type="button" class="btn btn-quiet" id="uploadBtn" title="Upload bank statement (ALT+G)">Upload Statement<span class="key">ALT+G</span></button>
    <button type="button" class="btn btn-quiet" id="autoBtn" title="Find matches automatically by ref / amount / date (ALT+U)">Auto Match<span class="key">ALT+U</span></button>
    <button type="button" class="btn btn-quiet" id="reportBtn" title="Bank Reconciliation Report (ALT+R)">Report<span class="key">ALT+R</span></button></div></div>
  <section class="sheet guide" id="guide"><h2>How bank reconciliation works <small>Tick off your bank statement against the bank entries recorded in Nivra</small></h2><button type="button" class="btn-close" title="Hide guide" aria-label="Hide guide"></button>
    <ol><li><b>Get your statement</b> Download the statement from your bank as Excel, or fill our template</li>
    <li><b>Upload it</b> Click Upload. It is saved on this PC, so you can stop anytime and continue later.</li>
    <li><b>Match each line</b> Click a bank line, pick the Nivra entry and press Match. Try Auto Match first to do most of them in one go.</li>
    <li><b>Check the report</b> Open Report to see what is still pending and whether your books agree with the bank.</li></ol>
    <p class="legend"><span><i class="bi bi-circle"></i>Pending — not matched yet</span><span><i class="bi bi-circle-half warn"></i>Partial — only part of the amount matched</span><span><i class="bi bi-check-lg good"></i>Matched</span>
      <span><i class="bi bi-scissors"></i>One bank line can be split over several entries, and several lines can settle one entry — just edit the amounts.</span>
      <span><i class="bi bi-plus-lg"></i>Entry missing in Nivra? Create it from the icons in the match panel, then match.</span></p></section>
  <div class="filters"><input type="search" class="form-control party" id="lineSearch" placeholder="Search ref / narration / amount (ALT+F)" aria-label="Search ref, narration or amount">
    <div class="tabs" role="group" aria-label="Lines">${chips.map(([state, text]) => html`<button type="button" class="tab" data-state="${state}">${text}<b></b></button>`)}</div>
    <label for="from_date">From</label><input type="date" class="form-control" id="from_date" title="From date (ALT+1)"><label for="to_date">To</label><input type="date" class="form-control" id="to_date" title="To date (ALT+2)"></div>
  <section class="sides"><div id="statementSide"></div><div id="booksSide"></div></section>`)

const [from, to] = [the<HTMLInputElement>('#from_date'), the<HTMLInputElement>('#to_date')]
let store: Store = emptyStore()
let entries: readonly Entry[] = []
let listsDeposits = true
/** True once the entries have been read. */
let isKnown = false
let now: MatchProgress = matchProgress(store)
let offers = new Map<string, Suggestion>()
let filter: State | 'all' = 'all'
let showsReconciled = false
/** True after a match: the entries of all dates are listed, until a date is changed. */
let isWhole = false

// ---- the statement

const sayEntry = (line: LineNow) => {
  const own = store.allocations.filter(({ lineId }) => lineId === line.id)
  const labels = own.map(({ label }) => label).join(' + ')
  const offer = offers.get(line.id)
  if (line.state === 'matched')
    return html`<i class="bi bi-check-lg good"></i>${labels}<span class="second">${own.flatMap(({ sysDate }) => dmy(sysDate ?? '') || []).join(', ')}</span>`
  if (line.state === 'partial')
    return html`<i class="bi bi-circle-half warn"></i>${labels}<span class="second"><b class="warn">Pending ₹${money(line.remaining)}</b></span>`
  if (line.lost > 0)
    return html`<i class="bi bi-exclamation-triangle warn"></i>${labels}<span class="second warn">Its entry was corrected or deleted since</span>`
  if (offer)
    return html`<i class="bi bi-link-45deg"></i>${offer.entry.label}<span class="second">${[dmy(offer.entry.date ?? ''), scores[offer.score].says].filter(Boolean).join(' · ')}</span>`
  return html`<span class="muted">${isKnown ? 'No sure match' : ''}</span>`
}

const statement = listTable<LineNow>({
  into: the('#statementSide'),
  number: false,
  grows: true,
  search: the('#lineSearch'),
  words: ({ ref, desc, amount, date }) => [ref, desc, amount, dmy(date)].join(' '),
  columns: [
    {
      name: 'desc',
      head: 'Bank Statement',
      note: 'click a line to match',
      rest: true,
      show: ({ desc }) => desc || 'No narration',
      second: ({ date, ref }) => [dmy(date), ref || 'No Ref'].filter(Boolean).join(' · '),
    },
    { name: 'amount', head: 'Amount', kind: 'amount', show: ({ amount, type }) => sided(amount, type) },
    { name: 'pair', head: 'In Nivra', value: () => '', show: sayEntry },
  ],
  record: ({ id }) => `line:${id}`,
  look: ({ state }) => state === 'matched' && 'settled',
  empty: `No bank statement yet. Click Upload Statement and choose the Excel file from your bank. Need a format? Use Template — columns: Date, Withdrawals, Deposits, Description, Reference Number. It is saved on this PC, so you can continue matching later.`,
  unfound: 'No lines for this filter',
})
/** The entries that are being read. A line opens only when they are there, as its matches are among them. */
let reading: Promise<unknown> | undefined
async function openLine(line: LineNow) {
  await reading
  drawer.open(now.lines.find(({ id }) => id === line.id) ?? line)
}
const cursor = listCursor(statement, {
  active: () => !drawer.isOpen(),
  leave: () => the('#uploadBtn').focus(),
  search: the<HTMLInputElement>('#lineSearch'),
  open: { label: 'Match', act: openLine },
})
statement.body.addEventListener('click', ({ target }) => {
  const line = statement.rowOf((target as Element).closest<HTMLElement>('tr[data-place]'))
  if (line) openLine(line)
})

// ---- the books

const books = listTable<Entry>({
  into: the('#booksSide'),
  number: false,
  grows: true,
  columns: [
    {
      name: 'label',
      head: 'System Records',
      note: 'bank entries recorded in Nivra for the selected period',
      rest: true,
      second: entry => {
        const given = now.given(entry.key)
        const progress =
          entry.bucket !== 'matched' && given > 0 && `Matched ₹${money(given)} of ₹${money(entry.amount)} · Pending ₹${money(now.pending(entry))}`
        return [(entry.ref || entry.bucket === 'matched') && `Ref: ${entry.ref || '-'}`, dmy(entry.date ?? ''), progress].filter(Boolean).join(' · ')
      },
    },
    { name: 'amount', head: 'Amount', kind: 'amount', show: ({ amount, dir }) => sided(amount, dir) },
  ],
  record: ({ key }) => `entry:${key}`,
  look: ({ bucket }) => bucket === 'matched' && 'settled',
  empty: 'No bank entries in this period',
})
books.body.addEventListener('click', ({ target }) => {
  if ((target as Element).closest('#reconciledBtn')) return toggleReconciled()
  const entry = books.rowOf((target as Element).closest<HTMLElement>('tr[data-place]'))
  if (entry?.bucket === 'matched') void unmatchEntry(entry)
})
const unmatchEntry = once(async ({ key, parts, label, amount }: Entry) => {
  if (!(await ui.ask({ title: 'Unmatch?', text: html`${label}<br><b>₹${money(amount)}</b>`, yes: 'Yes, Unmatch', no: 'Cancel', loses: true }))) return
  const answer = await ask('unmatchEntry', { key, parts })
  if (!answer.success) return ui.alert('Unmatch Failed', answer.message, 'error')
  take(answer)
  await readEntries()
})

// ---- both

const feet = [statement, books].map(({ into }) => {
  const foot = Object.assign(document.createElement('footer'), { className: 'left-over' })
  the('.list-sheet', into).append(foot)
  return foot
}) as [HTMLElement, HTMLElement]
const leftOver = (word: string, open: [amount: number, side: string][]) => {
  const sum = (side: string) => sumOf(open.flatMap(([amount, own]) => (own === side ? amount : [])))
  return html`<span>${grouped(open.length)} ${word} open</span>${['CR', 'DR'].map(side => html`<span><b>${money(sum(side))}</b><small>${side === 'CR' ? 'Cr' : 'Dr'}</small></span>`)}`
}

function drawLines() {
  const { lines } = now
  for (const [state] of chips) {
    const chip = the(`[data-state=${state}]`)
    chip.classList.toggle('active', state === filter)
    chip.ariaPressed = String(state === filter)
    the('b', chip).textContent = grouped(state === 'all' ? lines.length : lines.filter(line => line.state === state).length)
  }
  const shown = filter === 'all' ? lines : lines.filter(({ state }) => state === filter)
  const isDone = filter === 'open' && !the<HTMLInputElement>('#lineSearch').value.trim()
  const none = isDone ? 'All lines are matched. Open Report to review the reconciliation.' : 'No lines for this filter'
  statement.show(shown, lines.length > 0 ? { empty: none } : {})
  const last = store.statements.at(-1)?.fileName
  feet[0].hidden = lines.length === 0
  feet[0].innerHTML =
    html`<span class="muted"><i class="bi bi-device-ssd"></i> Saved on this PC${last && ` · last: ${last}`}<button type="button" class="icon-row remove" id="clearBtn" title="Clear saved statement from this PC" aria-label="Clear saved statement from this PC"><i class="bi bi-trash3"></i></button></span>${leftOver(
      'lines',
      lines.flatMap(({ remaining, type, state }): [number, string][] => (state === 'matched' ? [] : [[remaining, type]])),
    )}`.text
}

function drawBooks() {
  const isIn = ({ date }: Entry) => isWhole || !date || ((!from.value || date.slice(0, 10) >= from.value) && (!to.value || date.slice(0, 10) <= to.value))
  const shown = entries.filter(entry => entry.amount > 0 && isIn(entry))
  const of = (bucket: Entry['bucket']) => shown.filter(entry => entry.bucket === bucket)
  const head = (text: string, says: string, rows: readonly Entry[], more: Markup | string) =>
    new Line<Entry>('head', html`<span title="${says}">${text}</span><span class="count">${grouped(rows.length)}</span>${more}`)
  const none = (rows: readonly Entry[], text: string) => html`${rows.length === 0 && html` <small class="muted">${text}</small>`}`
  const [partial, unmatched, matched] = [of('partial'), of('unmatched'), of('matched')]
  const toggle = html`<button type="button" class="new-one" id="reconciledBtn">${showsReconciled ? 'Hide' : 'Show'}<kbd>Alt+L</kbd></button>`
  books.show([
    head(
      'With Reference (Not Matched)',
      'Entries that have a bank reference no. but are not matched to the statement yet',
      partial,
      none(partial, 'Nothing here.'),
    ),
    ...partial,
    head('Unmatched Entries', 'Bank entries in Nivra not yet found in the bank statement', unmatched, none(unmatched, 'No unmatched entries for this period.')),
    ...unmatched,
    head('Reconciled Entries', 'Entries already matched with the bank — open to unmatch', matched, toggle),
    ...(showsReconciled ? matched : []),
  ])
  feet[1].innerHTML = leftOver(
    'entries',
    [...partial, ...unmatched].flatMap((entry): [number, string][] => (now.pending(entry) > 0 ? [[now.pending(entry), entry.dir]] : [])),
  ).text
}

const stand = () => void (now = matchProgress(store, isKnown ? entries : undefined))
function draw() {
  stand()
  offers = new Map(isKnown ? suggestionsFor(entries, now).map(offer => [offer.line.id, offer]) : [])
  drawLines()
  drawBooks()
}
function take({ store: fresh }: Changed) {
  if (fresh) store = fresh
  draw()
}

const readEntries = latest(
  () => Promise.all([must('getBankEntries', undefined), must('listsDeposits')]),
  read => {
    ;[entries, listsDeposits] = read
    isKnown = true
    draw()
  },
)
/** Reads the entries again. When that fails, the list stays as it was. */
const reread = () =>
  readEntries().catch(error => {
    ui.toast('The bank entries could not be read', 'warning', (error as Error).message)
  })
let resting: ReturnType<typeof setTimeout> | undefined
/** Reads the entries again once the drawer is closed: a year's entries that arrive while somebody is matching would hold up the next line. */
function rereadAtRest() {
  clearTimeout(resting)
  resting = setTimeout(() => (drawer.isOpen() ? rereadAtRest() : void reread()), 1000)
}

/** Matches the lines of entries that the server calls matched already. */
async function matchKnown() {
  const found = matchedAlready(entries, now)
  if (found.length > 0)
    take(
      await ask(
        'matchLines',
        found.map(([line, pick]) => allocationOf(line, pick, 'auto', new Date())),
      ),
    )
}

const drawer = matchDrawer({
  known: () => ({ now, entries, listsDeposits, allocations: store.allocations }),
  async changed(answer, line, isMatched) {
    isWhole = true
    if (answer.store) {
      const ofLine = [store, answer.store].flatMap(({ allocations }) => allocations.filter(({ lineId }) => lineId === line.id))
      const touched = new Set(ofLine.map(({ key }) => key))
      store = answer.store
      asTold(touched, store, now)
      for (const [id, { entry }] of offers) if (id === line.id || touched.has(entry.key)) offers.delete(id)
    }
    if (isMatched) {
      stand()
      drawLines()
      pointToNext(line)
      await new Promise(done => setTimeout(done)) // the next line is there before the long list of the books
      drawBooks()
    } else {
      draw() // the line may have a sure match again
      cursor.start(`line:${line.id}`)
    }
    rereadAtRest()
  },
  closed: line => cursor.start(`line:${line.id}`),
})
/** Selects the next open line, so that Enter opens it. */
function pointToNext(after?: LineNow) {
  const place = now.lines.findIndex(({ id }) => id === after?.id) + 1
  const next = [...now.lines.slice(place), ...now.lines.slice(0, place)].find(({ state }) => state !== 'matched')
  if (!next) return
  ;(document.activeElement as HTMLElement | null)?.blur() // Enter is for the line, not for the button that was pressed
  cursor.start(`line:${next.id}`)
}

const upload = once(async () => {
  try {
    const answer = await chooseSheet((file, name) => ask('addStatement', { file, name }))
    if (!answer) return
    if (!answer.success) return await ui.alert('No Transactions Found', answer.message)
    take(answer)
    const { added = 0, skipped = 0, leftOut = 0 } = answer
    const more = [
      skipped > 0 && `${skipped} line(s) were already saved — kept with their matches`,
      leftOut > 0 && `${leftOut} row(s) with an amount below zero were left out`,
      'Saved on this PC — you can close and continue matching later.',
    ]
    ui.toast('Statement Saved', 'success', [`${added} new line(s) added`, ...more.filter(Boolean)].join('. '), 2600)
    await reread()
    await matchKnown()
    pointToNext()
  } catch (error) {
    await ui.alert('Not Saved', (error as Error).message, 'error')
  }
})

const suggestMatches = once(async () => {
  if (store.lines.length === 0) return ui.alert('No Statement', 'Upload a bank statement first.', 'info')
  const found = [...offers.values()]
  if (found.length === 0) return ui.alert('No Suggestions', 'No confident matches found. Match the remaining lines manually.', 'info')
  const chosen = await chooseSuggestions(found)
  if (!chosen?.length) return
  const allocations = chosen.map(({ line, entry }) => allocationOf(line, { entry, amount: line.amount }, 'suggest', new Date()))
  const answer = await ui.busy('Matching…', () => ask('matchLines', allocations))
  if (!answer.success) return ui.alert('Failed', answer.message, 'error')
  isWhole = true
  take(answer)
  const text = `${allocations.length} line(s) matched`
  if (answer.untold) await ui.alert(text, 'Saved on this PC; some server updates failed and will retry next time.')
  else ui.toast(text, 'success', '', 1600)
  await reread()
  pointToNext()
})

const clear = once(async () => {
  if (store.lines.length === 0) return
  const text = html`Removes the uploaded statement and its saved links from this PC.<br><small class="muted">Entries already fully matched stay matched in the system.</small>`
  if (!(await ui.ask({ title: 'Clear saved statement?', text, yes: 'Yes, Clear', no: 'Cancel', loses: true }))) return
  const answer = await ask('clearReconStore')
  if (!answer.success) return ui.alert('Not Cleared', answer.message, 'error')
  take(answer)
})

function toggleReconciled() {
  showsReconciled = !showsReconciled
  drawBooks()
}
const openReport = () => go('bank_recon_report')

const press = (id: string, act: () => unknown) => the(id).addEventListener('click', () => void act())
press('#uploadBtn', upload)
press('#autoBtn', suggestMatches)
press('#reportBtn', openReport)
press('#templateBtn', () => ask('saveStatementTemplate'))
feet[0].addEventListener('click', ({ target }) => void ((target as Element).closest('#clearBtn') && clear()))
for (const [state] of chips)
  press(`[data-state=${state}]`, () => {
    filter = state
    drawLines()
  })
the('#lineSearch').addEventListener('input', () => statement.rows().length === 0 && drawLines()) // the text of an empty list depends on the search, too
for (const box of [from, to])
  box.addEventListener('change', async () => {
    isWhole = false
    drawBooks()
    if (store.lines.length > 0 && from.value && to.value) store = (await ask('setReconRange', { from: from.value, to: to.value })).store ?? store
  })
guide('bankRecon', the('#guide'), the('#guideBtn'), the('#guide .btn-close'))
addKeys([
  { key: 'Alt+G', label: 'Upload Statement', act: () => void upload() },
  { key: 'Alt+U', label: 'Auto Match', says: 'Auto Match (suggestions)', act: () => void suggestMatches() },
  { key: 'Alt+R', label: 'Recon Report', says: 'Bank Reconciliation Report', act: openReport },
  { key: 'Alt+L', label: 'Show Reconciled', says: 'Show / hide reconciled entries', act: toggleReconciled },
])

const back = takeReturn<{ line: string }>('bank_reconciliation')
from.value = to.value = today(new Date())
const kept = await must('readReconStore')
store = kept?.store ?? store
if (store.lines.length > 0 && store.range) [from.value, to.value] = [store.range.from, store.range.to]
draw()
if (kept?.isLost)
  void ui.alert('Statement Lost', "What this PC had kept of the bank's statement can't be read. It was set aside; please upload the statement again.")
reading = (async () => {
  await reread()
  if (store.lines.length === 0 || !isKnown) return
  const untold = store.allocations.filter(({ synced }) => !synced)
  if (untold.length > 0 && (await ask('tellMatches', Object.fromEntries(untold.map(({ key }) => [key, now.entry(key)?.ref ?? ''])))) > 0) await reread()
  await matchKnown()
})()
const line = back && now.lines.find(({ id }) => id === back.line)
if (line) await openLine(line)
else if (!the<HTMLInputElement>('#lineSearch').value) pointToNext()
await reading
