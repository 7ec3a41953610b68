// The day book: every document and every payment of a period, with the money that it moved.
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { offerReportFiles } from '../../print/page/report-files.ts'
import { shareReport } from '../../print/page/share.ts'
import { reportPageMarkup } from '../../print/rules/report-document.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { cachedFirst, freshCopy } from '../../toolkit/page/cached-first.ts'
import { nameForAddOns, the } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { type Choice, choiceFilter, dayFilter } from '../../toolkit/page/report-filters.ts'
import { reportPage } from '../../toolkit/page/report-page.ts'
import { keepReturn, takeReturn } from '../../toolkit/page/return-trip.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money, roundMoney } from '../../toolkit/rules/inr.ts'
import { recordsOf } from '../../toolkit/rules/list-lines.ts'
import { dayBookTypes, keyOf, kindOfType, type NamedRecord } from '../../toolkit/rules/records.ts'
import type { DayBookRow } from '../operations.ts'
import { bookTotal, type DayBookEntry, type DayBookFilter, dayBookDocument, dayBookEntries, partyText, typeName } from '../rules/day-book.ts'
import { canOpenRecord, recordAddress } from './open-source.ts'
import './ledgers.css'

interface State {
  /** Other makers' add-ons may keep only a part of this. */
  daybook: Partial<DayBookFilter & { page: number; row: number }>
}
const rowsAPage = 20
const left = takeReturn<State>('daybook')?.daybook

const users = (async () => {
  const byName = new Intl.Collator('en').compare
  const all = await ask('getStickyAssignableUsers')
  const named = all.map(({ id, f_name, l_name, username }): Choice => [String(id), `${f_name ?? ''} ${l_name ?? ''}`.trim() || username || `User #${id}`])
  return named.sort(([, one], [, other]) => byName(one, other))
})()

const plain = (name: 'debit' | 'credit', head: string): Column<DayBookEntry> => ({
  name,
  head,
  kind: 'amount',
  sum: true,
  sumOf: entries => bookTotal(entries, name),
  show: entry => (entry[name] > 0 ? money(entry[name]) : '-'),
  total: money,
})
const signed = (amount: number): Markup =>
  html`<span class="${amount > 0 ? 'good' : amount < 0 && 'bad'}">${amount > 0 ? '+' : amount < 0 && '-'}${money(Math.abs(amount))}</span>`
/** Money in is green, money out red. */
const moved = (name: 'cash' | 'bank' | 'due', head: string): Column<DayBookEntry> => ({
  name,
  head,
  kind: 'amount',
  sum: true,
  show: entry => (entry[name] ? signed(entry[name]) : '-'),
  total: sum => signed(roundMoney(sum)),
})

const columns: Column<DayBookEntry>[] = [
  { name: 'date', head: 'Date', kind: 'date', second: ({ group }) => (group ? `GRP #${group}` : undefined) },
  {
    name: 'type',
    head: 'Type',
    wide: true,
    words: ({ type, count }) => typeName(type) + (count > 1 ? ` (${count})` : ''),
    show: ({ type, group, count, debit, credit }) =>
      html`<span class="badge-soft ${credit < debit ? 'info' : credit === debit && 'off'}">${typeName(type)}</span>${group > 0 && html` <span class="badge-soft off"><i class="bi bi-stack"></i> ${count}</span>`}`,
  },
  { name: 'ref', head: 'Reference', value: ({ ref }) => ref || '-' },
  { name: 'party', head: 'Party', value: partyText, rest: true },
  plain('debit', 'Debit'),
  plain('credit', 'Credit'),
  moved('cash', 'Cash'),
  moved('bank', 'Bank'),
  moved('due', 'Due'),
]

// ---- the book

/** The page opens with the copy of the day book that this PC keeps. Until the newer entries have come, no files can be made. */
let news: 'waiting' | 'failed' | undefined
let newsEnded = () => {}
const newsHere = new Promise<void>(done => (newsEnded = done))
let asked: DayBookFilter
let book: Promise<readonly DayBookRow[]> = cachedFirst('getDayBook', undefined, arrived, 'getDayBook', { onRefresh: told })
let rows: readonly DayBookRow[] | undefined

function arrived(fresh: readonly DayBookRow[]) {
  rows = fresh
  news = undefined
  void page.load().then(sayNews)
  newsEnded()
}
function told(state: 'waiting' | 'failed', isRefused = false) {
  if (isRefused) return readAnew() // which shows no entry, and says why
  news = state
  if (state === 'waiting') return
  sayNews()
  newsEnded()
}
function readAnew() {
  rows = news = undefined
  the('.page-head .figure').textContent = ''
  book = freshCopy('getDayBook', undefined, 'getDayBook')
  void page.loadAnew().then(sayNews)
  newsEnded()
}
/** Resolves when the newest entries are on show, so that a file can be made; false when they could not be read. */
async function ready(): Promise<boolean> {
  const isRead = await page.list.ready()
  if (news !== 'waiting') return isRead && !news
  await newsHere
  return ready()
}
const newsText = { waiting: 'Newer entries are on their way…', failed: 'Newer entries could not be read: what stands here may be old.' }

function sayNews() {
  const note = the('#daybookNews')
  note.textContent = news ? newsText[news] : ''
  note.classList.toggle('bad', news === 'failed')
  for (const button of document.querySelectorAll<HTMLButtonElement>('.page-head [data-file]')) button.disabled = news !== undefined || !rows
  const nothing = document.querySelector('.report-list .nothing td')
  if (nothing && rows) nothing.textContent = news ? newsText[news] : 'No data to display'
}

const share = async (): Promise<unknown> => ((await ready()) ? shareReport('Day Book', report()) : ui.alert('Error', 'Failed to share the Day Book', 'error'))
const places = new Map<DayBookEntry, number>()
const recordOf = (entry: DayBookEntry) => {
  const record = named(entry)
  return (record && keyOf(record)) ?? `entry:${places.get(entry)}`
}
const now = today(new Date())
const page = reportPage<DayBookEntry, DayBookFilter>({
  filters: {
    from: dayFilter({ id: 'fromDate', label: 'From', begins: left?.from ?? now }),
    to: dayFilter({ id: 'toDate', label: 'to', begins: left?.to ?? now }),
    type: choiceFilter({
      id: 'typeFilter',
      says: 'Type',
      searched: true,
      choices: [['ALL', 'All types'], ...dayBookTypes.map((type): Choice => [type, typeName(type)])],
    }),
    user: choiceFilter({ id: 'userFilter', says: 'User', searched: true, choices: [['ALL', 'All Users']], added: users }),
  },
  async read(filter) {
    asked = filter
    rows ??= await book
    const entries = dayBookEntries(rows, filter)
    places.clear()
    for (const entry of entries) places.set(entry, places.size)
    the('.page-head .figure').textContent = `${entries.length} transaction${entries.length === 1 ? '' : 's'}`
    return entries
  },
  search: 'searchInput',
  searchButton: 'searchBtn',
  upTo: '#searchBtn',
  readsSearch: true,
  list: {
    number: false,
    columns,
    record: recordOf,
    attributes: ({ type, pass }) => html`data-type="${type}" data-pass="${pass || ''}"`,
    empty: 'No data to display',
    loading: 'Please wait...',
    look: entry => leadsOn(entry) && 'opens',
    share,
  },
  open: { label: 'Open entry', act: open },
})
the('.page-head .figure').classList.remove('rupees')
nameForAddOns({
  excelBtn: '.page-head [data-file=xlsx]',
  pdfBtn: '.page-head [data-file=pdf]',
  shareExcelBtn: '.page-head [data-file=share]',
})
the('.page-head .figure').insertAdjacentHTML('afterend', '<span class="muted" id="daybookNews"></span>')

// ---- from an entry to its record, and back

/** Returns the record that the entry opens: a later payment opens itself, also where it is shown as the document that it pays. */
const named = ({ type, sub, pass, pays, group, isWhole, date }: DayBookEntry): NamedRecord | undefined => {
  const kind = kindOfType(pays?.called ?? type)
  return kind && { ...kind, sub, pass: pays?.doc ?? pass, group, isWhole, day: date }
}

function leadsOn(entry: DayBookEntry) {
  const record = named(entry)
  return record !== undefined && canOpenRecord(record)
}

/** Keeps the way back from the entry's record to the list as it is now. */
function remember(entry: DayBookEntry) {
  const at = places.get(entry) ?? -1 // in the book's order, for the list comes back unsorted
  keepReturn<State>('daybook', { daybook: { ...asked, page: Math.floor(at / rowsAPage) + 1, row: at % rowsAPage } })
}
async function leaveFor(entry: DayBookEntry) {
  remember(entry)
  const record = named(entry)
  const address = record && (await recordAddress(record))
  if (address) go(address.screen, address.query)
}
function open(entry: DayBookEntry) {
  return guardEditDelete(() => leaveFor(entry))
}
page.list.body.addEventListener('click', event => {
  const entry = page.list.rowOf(event.target as Element)
  if (entry && !event.defaultPrevented) void open(entry)
})

addKeys([
  {
    key: 'Alt+G',
    label: 'Run Report',
    says: 'Run the report',
    act: readAnew,
  },
  // ↑ leads from the first row to this button.
  { key: 'Escape', when: () => document.activeElement?.id === 'searchBtn', act: () => the('#searchBtn').blur() },
])

/** The entries on show, in the order of the book, whichever way the list is sorted. */
const inBookOrder = () => recordsOf(page.list.found()).toSorted((one, other) => places.get(one)! - places.get(other)!)
const report = () => dayBookDocument(inBookOrder(), asked, new Date())
const { saveExcel, print } = offerReportFiles({ ready, tools: page.list.tools }, report)

async function restore({ type = '', user = '', search = '', page: at = 1, row = -1 }: State['daybook']) {
  await users
  for (const [id, value] of [
    ['typeFilter', type],
    ['userFilter', user],
  ] as const) {
    const select = the<HTMLSelectElement>(`#${id}`)
    if ([...select.options].some(option => option.value === value)) select.value = value // a user may be gone meanwhile
    select.dispatchEvent(new Event('change'))
  }
  the<HTMLInputElement>('#searchInput').value = search
  await page.load()
  const entries = recordsOf(page.list.found())
  const shown = Math.min(at, Math.ceil(entries.length / rowsAPage)) // the last page may be gone meanwhile
  if (shown > 1) page.goToPage(shown)
  const entry = entries[(shown - 1) * rowsAPage + row]
  if (entry && row >= 0) page.cursor.markRow(recordOf(entry))
}
/** Add-ons name an entry by its row in the list. */
const byRow = (act: (entry: DayBookEntry) => unknown) => (row: Element) => {
  const entry = page.list.rowOf(row)
  return entry && act(entry)
}
publish({
  goToDayBookPage: page.goToPage,
  renderDayBookPage: page.goToPage,
  applyFilters: page.loadAnew,
  openRow: byRow(open),
  navigateFromDaybookRow: byRow(leaveFor),
  rememberDaybookReturn: byRow(remember),
  takeDaybookReturn: () => takeReturn<State>('daybook')?.daybook,
  exportDaybookExcel: saveExcel,
  exportDaybookPdf: print,
  shareDaybookExcel: share,
  buildDaybookExportHtml: () => reportPageMarkup(report().document).text,
})
if (left) await restore(left)
else await page.load()
sayNews()
