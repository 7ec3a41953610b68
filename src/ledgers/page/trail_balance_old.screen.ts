// The older trial balance: the active year, in the server's order. From and To are the period of a ledger that is opened.
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Period, StatementRow } from '../operations.ts'
import { refOf } from '../rules/ledger-kinds.ts'
import { footMarkup } from '../rules/sheets.ts'
import { onOwnSide, type TrialLine, totalsOf } from '../rules/trial.ts'
import { openAccount } from './account-popup.ts'
import { nameColumn } from './ledger-columns.ts'
import { ledgerList } from './ledger-list.ts'
import { periodOf, previousResult } from './read-ledger.ts'

const day = today(new Date())
// The cursor starts among the rows of the list.
document.body.dataset.kbdNofocus = ''
show(html`<div class="page-head report-head"><h1>Trial Balance</h1><div class="head-boxes">
    <label for="fromDate">From</label><input type="date" class="form-control" id="fromDate" value="${day}">
    <label for="toDate">To</label><input type="date" class="form-control" id="toDate" value="${day}">
    <button type="button" class="btn btn-quiet" id="refreshBtn">Refresh</button></div><div class="head-tools"></div></div>
  <section class="ledger-list no-comma" id="trialList"></section>`)

const plain = (amount: unknown) => Number(amount).toFixed(2)
const side = (name: 'debit' | 'credit', head: string): Column<StatementRow> => ({
  name,
  head,
  kind: 'amount',
  show: row => plain((row as TrialLine)[name]),
  sum: true,
})
const columns = [nameColumn<StatementRow>('Particulars', ({ p_name = '' }) => p_name), side('debit', 'Debit'), side('credit', 'Credit')]
const boxes = [the<HTMLInputElement>('#fromDate'), the<HTMLInputElement>('#toDate')] as const

let lines: TrialLine[] | undefined
/** The active year, whose figures the list has. */
let shown: Period = { from: '', to: '' }
const list = ledgerList({
  into: the('#trialList'),
  title: 'Trial Balance',
  tools: the('.head-tools'),
  period: () => shown,
  columns,
  foot() {
    const { debit, credit } = totalsOf(lines ?? [])
    return footMarkup([{ text: 'Total', figures: { debit: { plain: debit }, credit: { plain: credit } }, grand: true }], columns, 1)
  },
  open: row =>
    openAccount(
      refOf(row, ({ per_id, ord_id }) => per_id || ord_id),
      { from: boxes[0].value, to: boxes[1].value },
      '→',
      'byAmount',
    ),
  openCategory() {},
})

const load = latest(
  async () => {
    try {
      const year = await must('getActiveFy')
      if (!year) return []
      const period = periodOf(year)
      const rows = await must('getTrialBalance', { fy_id: year.id, plResult: await previousResult(period.to) })
      shown = period
      return rows.map(onOwnSide)
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      return error.message
    }
  },
  read => {
    if (typeof read === 'string') {
      // What is on show stays.
      if (!lines) list.list.showUnread(read)
      return ui.toast('The trial balance could not be read', 'error', read)
    }
    lines = read
    list.show(lines, false)
  },
)
for (const box of boxes) box.addEventListener('change', load)
the('#refreshBtn').addEventListener('click', load)
await load()
