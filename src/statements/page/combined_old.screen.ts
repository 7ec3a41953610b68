// The older page with both statements of a year below each other.
import type { FinancialYear } from '../../core/operations.ts'
import { readResultParts } from '../../frame/page/result-parts.ts'
import { netResult } from '../../frame/rules/net-result.ts'
import { yearBefore } from '../../ledgers/page/read-ledger.ts'
import { printPage } from '../../print/page/print-page.ts'
import { download } from '../../print/page/report-files.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { type OldRow, oldAccountsCsv, oldBalanceSheet, oldProfitAndLoss } from '../rules/old-accounts.ts'
import '../../ledgers/page/ledgers.css'
import './statements.css'

document.body.dataset.kbdNofocus = '' // ↓ and PgDn scroll the page, and don't choose another year
show(html`<div class="page-head report-head"><h1>Accounts Report</h1><div class="head-boxes">
    <select class="form-select" id="fySelect" data-no-search="true" aria-label="Financial year"></select>
    <button type="button" class="btn btn-quiet" id="excelBtn" disabled>Excel</button><button type="button" class="btn btn-quiet" id="pdfBtn" disabled>PDF</button></div></div>
  <div class="old-accounts no-comma"></div>`)

const select = the<HTMLSelectElement>('#fySelect')
const files = ['#excelBtn', '#pdfBtn'].map(id => the<HTMLButtonElement>(id))
let years: readonly FinancialYear[] = []
let shown: { sheet: OldRow[]; earned: OldRow[] } | undefined

const table = (rows: readonly OldRow[]) =>
  html`<table class="list"><tbody>${rows.map(
    ({ cells, look }) =>
      html`<tr class="${look}">${cells.length === 1 ? html`<td class="across" colspan="4">${cells[0]}</td>` : cells.map((cell, place) => html`<td class="${place % 2 === 1 && 'amount'}">${cell}</td>`)}</tr>`,
  )}</tbody></table>`
const sections = ({ sheet, earned }: NonNullable<typeof shown>): Markup =>
  html`<section class="sheet" id="bsSection"><h2>Balance Sheet</h2>${table(sheet)}</section><section class="sheet" id="plSection"><h2>Trading and Profit &amp; Loss Account</h2>${table(earned)}</section>`

async function read() {
  const year = years.find(({ id }) => String(id) === select.value)
  if (!year) return
  const before = yearBefore(years, year)
  const [earned, previous, rows] = await Promise.all([
    readResultParts({ fy_id: year.id }),
    before && readResultParts({ fy_id: before.id }),
    must('getBalanceSheet', [year.id, 0, 0]),
  ])
  const { lines, net } = oldProfitAndLoss(earned)
  return { earned: lines, sheet: oldBalanceSheet(rows, previous ? netResult(previous) : net) }
}
const load = latest(
  () =>
    read().catch((error: unknown) => {
      if (!(error instanceof Unanswered)) throw error
      return error.message
    }),
  answer => {
    shown = typeof answer === 'string' ? undefined : answer
    const none = typeof answer === 'string' ? `The statements could not be read. ${answer}` : 'No financial years found'
    the('.old-accounts').innerHTML = (shown ? sections(shown) : html`<p class="unread">${none}</p>`).text
    for (const button of files) button.disabled = !shown
  },
  () => {
    for (const button of files) button.disabled = true
    the('.old-accounts').innerHTML = html`<p class="unread">Loading…</p>`.text
  },
)

const paper = (content: Markup) => html`<!doctype html><html lang="en"><head><meta charset="utf-8"><title>Accounts Report</title><style>
body { font: 12px Arial, Helvetica, sans-serif } h1 { text-align: center } table { width: 100%; border-collapse: collapse }
td { padding: 5px; border: 1px solid #000 } .amount { text-align: right } .across { text-align: center } tr { break-inside: avoid }
:is(.strong, .profit, .loss) td { font-weight: 700 } .profit td { color: #187745 } .loss td { color: #b42318 } section + section { break-before: page }
</style></head><body><h1>Accounts Report</h1>${content}</body></html>`

the('#excelBtn').addEventListener('click', () => shown && download(oldAccountsCsv(shown.sheet, shown.earned), 'Accounts_Report.csv'))
the('#pdfBtn').addEventListener('click', () => shown && printPage(paper(sections(shown))))
select.addEventListener('change', () => load())
addKeys([{ key: 'Alt+F', label: 'Year', act: '#fySelect' }])

try {
  years = await must('getFinancialYears')
  select.innerHTML = html`${years.map(({ id, fy }) => html`<option value="${id}">${fy}</option>`)}`.text
  await load()
} catch (error) {
  if (!(error instanceof Unanswered)) throw error
  the('.old-accounts').innerHTML = html`<p class="unread">The financial years could not be read. ${error.message}</p>`.text
}
