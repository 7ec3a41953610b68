// The registers of an accountant, one at a time: each voucher with the ledgers against it.
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { type Choice, choiceFilter, dayFilter } from '../../toolkit/page/report-filters.ts'
import { reportPage } from '../../toolkit/page/report-page.ts'
import { formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { registers } from '../../toolkit/rules/records.ts'
import type { AuditorReportRow } from '../operations.ts'
import { isLedgerLine, registerRows } from '../rules/registers.ts'
import { nameParts } from './register-names.ts'
import './registers.css'

type Line = AuditorReportRow & { place: number }

const amount = (name: 'debit' | 'credit', head: string): Column<Line> => ({
  name,
  head,
  kind: 'amount',
  sum: true,
  total: money,
  show: line => (line[name] > 0 ? money(line[name]) : ''),
})

let newest: object
const page = reportPage<Line, { reportType: string; fromDate: string; toDate: string }>({
  filters: {
    reportType: choiceFilter({
      id: 'reportType',
      label: 'Report Type',
      says: 'Report Type',
      choices: registers.map((name, at): Choice => [String(at + 1), `${name} Register`]),
      searched: true,
    }),
    fromDate: dayFilter({ id: 'fromDate', label: 'From Date', begins: '' }),
    toDate: dayFilter({ id: 'toDate', label: 'To Date', begins: '' }),
  },
  async read(asked) {
    newest = asked
    const title = `${registers[Number(asked.reportType) - 1]} Register`
    const { rows, org, fromDate, toDate } = await must('getAuditorReport', asked).finally(() => {
      if (asked !== newest) return
      the('#reportHeader').textContent = title // also for a register that can't be read
      the('#reportTable').ariaLabel = title
    })
    if (asked === newest) {
      const days = [fromDate, toDate].filter(Boolean).map(formatDisplayDate)
      Object.assign(page.list, { title, about: () => days.join(' to ') }) // its files are called after the register
      the('#reportHeader').textContent = [title, days.join(' – ')].filter(Boolean).join(' · ')
    }
    return registerRows(rows, org).map((row, place) => ({ ...row, place }))
  },
  searchButton: 'btnSearch',
  list: {
    bodyId: 'reportBody',
    columns: [
      { name: 'date', head: 'Date' },
      { name: 'particulars', head: 'Particulars', rest: true },
      { name: 'voucherType', head: 'Voucher Type' },
      { name: 'invoiceNo', head: 'Invoice No' },
      amount('debit', 'Debit'),
      amount('credit', 'Credit'),
    ],
    record: ({ place }) => `line:${place}`,
    number: false,
    ownCreated: true,
    grows: true,
    uncounted: isLedgerLine,
    sumsName: 'Total',
    empty: 'No data found',
    notRead: 'Failed to load report',
    look: line => isLedgerLine(line) && 'ledger-line',
  },
})
the('.page-head .figure').outerHTML = '<span class="muted" id="reportHeader"></span>'
nameParts()
addKeys([{ key: 'Alt+1', label: 'Filter / Year', says: 'Focus the From-date', act: '#fromDate' }])
await page.load()
