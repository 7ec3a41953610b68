// Shows whether the books agree with the bank's statement, and what is still open on either side.

import { printPage } from '../../print/page/print-page.ts'
import { download } from '../../print/page/report-files.ts'
import { partsPageMarkup } from '../../print/rules/report-document.ts'
import { must } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { leaveBoxes } from '../../toolkit/page/leave-boxes.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { isFree, openFilter } from '../../toolkit/page/list-filter.ts'
import { type AnyList, listTable } from '../../toolkit/page/list-table.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { dateTimeText, today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { grouped, money } from '../../toolkit/rules/inr.ts'
import { type Report, reportOf, summaryOf } from '../rules/report.ts'
import { columns, dmy, listTexts, notesOf, partsOf, summaryLines } from '../rules/report-tables.ts'
import { addGuide } from './says.ts'
import './published.ts'
import '../../toolkit/page/report-page.css'
import './bank.css'

const tabs = { summary: 'Summary (BRS)', reconciled: 'Reconciled', inBooks: 'Not Reflected in Bank', inBank: 'Not Reflected in Books' } as const
type Tab = keyof typeof tabs
const names = Object.keys(tabs) as Tab[]
/** The colours of the tabs' counts. */
const looks = { summary: '', reconciled: 'good', inBooks: 'warn', inBank: 'bad' }

show(html`<div class="page-head"><h1>Bank Reconciliation Report<small>Does your bank balance in Nivra agree with the bank statement? See what is still pending.</small></h1><div class="head-tools">
    <button type="button" class="btn btn-quiet" id="guideBtn">How to read</button>
    <button type="button" class="btn btn-quiet" id="excelBtn" title="Export Excel (ALT+E)">Excel<span class="key">ALT+E</span></button>
    <button type="button" class="btn btn-quiet" id="pdfBtn" title="Export PDF (ALT+D)">PDF<span class="key">ALT+D</span></button>
    <button type="button" class="btn btn-quiet" id="shareBtn" title="Share Excel" data-shares-list>Share</button>
    <button type="button" class="btn btn-quiet" id="printBtn" title="Print (ALT+P)" aria-label="Print"><i class="bi bi-printer"></i></button>
    <button type="button" class="btn btn-quiet" id="reconcileBtn" title="Back to Bank Reconciliation (ALT+R)">Reconcile<span class="key">ALT+R</span></button></div></div>
  <section class="sheet guide" id="guide"><h2>What does this report show?</h2><button type="button" class="btn-close" title="Hide" aria-label="Hide"></button>
    <ol><li><b>Summary (BRS)</b> starts from your bank balance in Nivra and adjusts it for pending items, to arrive at the balance the bank should show.</li>
    <li><b>Reconciled</b> entries already matched with the bank statement (fully or partly).</li>
    <li><b>Not Reflected in Bank</b> entered in Nivra but not yet seen in the bank (e.g. cheque deposited but not cleared).</li>
    <li><b>Not Reflected in Books</b> in the bank statement but not entered in Nivra (e.g. bank charges, interest). Create these entries, then match them.</li></ol>
    <p>Pick the To date as the statement's last date, and one bank to compare its balance. The Difference becomes 0 when everything is matched.</p></section>
  <div class="filters"><label for="from_date">Period</label><input type="date" class="form-control" id="from_date" title="From (ALT+1)"><label for="to_date" aria-label="To">–</label><input type="date" class="form-control" id="to_date" title="As on / To (ALT+2)">
    <label for="bank">Bank</label><select class="form-select" id="bank" aria-label="Bank account for 'Balance as per Company Books'" title="Bank account for 'Balance as per Company Books'" data-no-search="true"></select>
    <button type="button" class="btn btn-quiet" id="showBtn" title="Show (ALT+G)">Show<span class="key">ALT+G</span></button>
    <div class="tabs" role="tablist">${names.map((name, place) => html`<button type="button" class="tab" role="tab" data-tab="${name}" title="ALT+${place + 3}">${tabs[name]}${name !== 'summary' && html`<b class="${looks[name]}"></b>`}</button>`)}</div><span class="muted" id="reading"><span class="spinner-border spinner-border-sm"></span> Loading...</span></div>
  <div class="recon-figures"></div><p class="muted" id="tabSays"></p>
  ${names.map(name => html`<section class="report-list" id="${name}Tab" role="tabpanel" hidden></section>`)}`)

const [from, to, bank] = [the<HTMLInputElement>('#from_date'), the<HTMLInputElement>('#to_date'), the<HTMLSelectElement>('#bank')]
const lists = {
  reconciled: listTable<Report['reconciled'][number]>({
    into: the('#reconciledTab'),
    title: tabs.reconciled,
    ownCreated: true,
    grows: true,
    number: false,
    sumsName: 'Total',
    columns: columns.reconciled,
    record: ({ bankDate, voucherDate, particulars, matched }) => `match:${bankDate} ${voucherDate} ${particulars} ${matched}`,
    empty: 'Nothing here',
  }),
  inBooks: listTable<Report['inBooks'][number]>({
    into: the('#inBooksTab'),
    title: tabs.inBooks,
    ownCreated: true,
    grows: true,
    number: false,
    sumsName: 'Total',
    columns: columns.inBooks,
    record: ({ entry }) => `entry:${entry.key}`,
    empty: 'Nothing here',
  }),
  inBank: listTable<Report['inBank'][number]>({
    into: the('#inBankTab'),
    title: tabs.inBank,
    ownCreated: true,
    grows: true,
    number: false,
    sumsName: 'Total',
    columns: columns.inBank,
    record: ({ line }) => `line:${line.id}`,
    empty: 'Nothing here',
  }),
}
for (const list of Object.values(lists) as AnyList[]) listCursor(list, { active: () => !list.into.hidden })

let report: Report | undefined
let tab: Tab = 'summary'
const bankId = () => (bank.value ? Number(bank.value) : null)

function turnTo(name: Tab) {
  tab = name
  for (const other of names) {
    the(`#${other}Tab`).hidden = other !== tab || !report // not read yet isn't none
    const button = the(`[data-tab=${other}]`)
    button.classList.toggle('active', other === tab)
    button.ariaSelected = String(other === tab)
  }
  the('#tabSays').textContent = report && tab !== 'summary' && report[tab].length > 0 ? listTexts(report)[tab] : '' // an empty list says it itself
  the('#shareBtn').hidden = tab === 'summary'
  if (tab !== 'summary') lists[tab].draw()
}

function draw() {
  if (!report) return
  const sums = summaryOf(report, bankId())
  const isEqual = sums.difference === 0
  const agrees =
    sums.difference === null ? 'Calculated from books' : isEqual ? '✔ Agrees with statement' : `Differs from statement by ₹${money(sums.difference)}`
  const figures: [text: string, amount: number, below: string, look?: string][] = [
    ['Balance as per Company Books', sums.books, `Bank balance in Nivra on ${dmy(report.period.to)}`],
    ['Not Reflected in Bank', sums.notCredited + sums.notDebited, 'In Nivra, not yet in bank', 'warn'],
    ['Not Reflected in Books', sums.credits + sums.debits, 'In bank, not yet in Nivra', 'warn'],
    ['Balance as per Bank', sums.bank, agrees, sums.difference === null ? '' : isEqual ? 'good' : 'bad'],
  ]
  the('.recon-figures').innerHTML =
    html`${figures.map(([text, amount, below, look]) => html`<div class="sheet"><span>${text}</span><b>₹${money(amount)}</b><small class="${look}">${below}</small></div>`)}`.text
  const texts = listTexts(report)
  for (const name of ['reconciled', 'inBooks', 'inBank'] as const) {
    the(`[data-tab=${name}] b`).textContent = grouped(report[name].length)
    ;(lists[name] as AnyList).show(report[name], { empty: texts[name] })
  }
  the('#summaryTab').innerHTML =
    html`<div class="sheet brs"><h2>Bank Reconciliation Statement as on ${dmy(report.period.to)}</h2><p class="muted">${sums.bankName}</p><table><tbody>${summaryLines(
      sums,
    ).map(
      ({ text, amount, kind }) =>
        html`<tr class="${kind} ${kind === 'difference' && (isEqual ? 'good' : 'bad')}"><td>${text}</td><td class="amount">${amount === null ? '—' : `₹${money(amount)}`}</td></tr>`,
    )}</tbody></table>${notesOf(report, sums).map(note => html`<p class="muted">${note}</p>`)}</div>`.text
  turnTo(tab)
}

const read = latest(
  async (period: Report['period']) => {
    const [kept, entries, balances, listsDeposits] = await Promise.all([
      must('readReconStore'),
      must('getBankEntries', { from: null, to: period.to }),
      must('getBankBreakup', period.to),
      must('listsDeposits'),
    ])
    if (!kept) throw new Error("The bank's statement could not be read")
    return reportOf(kept, entries, balances, period, listsDeposits)
  },
  fresh => {
    report = fresh
    const chosen = bank.value
    bank.innerHTML =
      html`<option value="">All Bank Accounts</option>${report.balances.map(({ id, org_bank_name }) => html`<option value="${id}">${org_bank_name}</option>`)}`.text
    if (report.balances.some(({ id }) => String(id) === chosen)) bank.value = chosen
    bank.dispatchEvent(new Event('change', { bubbles: true }))
    the('#reading').hidden = true
  },
  () => void (the('#reading').hidden = false),
)
async function run() {
  if (!from.value || !to.value || from.value > to.value)
    return tellFault({ title: 'Check Dates', text: 'Select a valid From / To date.', at: from.value ? to : from })
  await read({ from: from.value, to: to.value }).catch(error => {
    the('#reading').hidden = true
    return ui.alert('The report could not be read', (error as Error).message, 'error')
  })
}

function page(onPaper: boolean) {
  const sums = summaryOf(report!, bankId())
  const { from, to } = report!.period
  const made = `Generated On: ${dateTimeText(new Date())}`
  const below = [`${dmy(from)} to ${dmy(to)} | ${sums.bankName} | ${made}`]
  return partsPageMarkup({ title: 'Bank Reconciliation Report', below, parts: partsOf(report!, sums) }, onPaper)
}
const press = (id: string, act: () => unknown) => the(id).addEventListener('click', () => void act())
press('#showBtn', run)
/** Saves or prints the report, and tells the user when that fails. */
const make = (title: string, text: string, act: () => unknown) => async () => {
  try {
    if (report) await act()
  } catch (error) {
    console.error(error)
    await ui.alert(title, text, 'error')
  }
}
const save = () => download(page(false).text, `Bank_Reconciliation_${report!.period.from}_to_${report!.period.to}.xls`, 'application/vnd.ms-excel')
press('#excelBtn', make('Export Failed', 'Unable to generate Excel report', save))
for (const id of ['#pdfBtn', '#printBtn'])
  press(
    id,
    make('PDF Export Failed', 'Unable to generate PDF report', () => printPage(page(true))),
  )
press('#reconcileBtn', () => go('bank_reconciliation'))
bank.addEventListener('change', draw)
leaveBoxes('#from_date, #to_date', run)
for (const name of names) press(`[data-tab=${name}]`, () => turnTo(name))
addGuide('bankReconReport', the('#guide'), the('#guideBtn'), the('#guide .btn-close'))
addKeys([
  ...names.map((name, place) => ({
    key: `Alt+${place + 3}`,
    says: tabs[name],
    ...(place === 0 && { label: 'Report Tabs', face: 'ALT+3 to 6' }),
    act: () => turnTo(name),
  })),
  { key: 'Alt+G', label: 'Show Report', says: 'Run the report', act: '#showBtn' },
  { key: 'Alt+R', label: 'Reconcile Page', says: 'Bank Reconciliation page', act: '#reconcileBtn' },
  {
    key: 'Ctrl+F',
    layer: 'filter',
    label: 'Filter Table',
    says: 'Filter this list (Tally Basic Filter)',
    group: 'List filter',
    when: isFree,
    act: () => void openFilter('basic'),
  },
])

turnTo('summary')
const kept = await must('readReconStore').catch(() => null)
const day = today(new Date())
from.value = kept?.range?.from || `${day.slice(0, 8)}01`
to.value = kept?.range?.to || day
await run()
