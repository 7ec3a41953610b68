// What the invoice report shows and finds of a saved bill.
import type { InvoiceReportRow } from '../../billing/operations.ts'
import type { ReportDocument } from '../../print/rules/report-document.ts'
import { createdText, dateTimeText, formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'

const joined = (texts: (string | null | undefined)[]) =>
  texts
    .map(text => text?.trim())
    .filter(Boolean)
    .join(' · ')

/** Cancelled bills are listed, and count for nothing. */
export const isCancelled = ({ del_flag }: InvoiceReportRow) => Number(del_flag) !== 0
const isEstimate = ({ est_stat }: InvoiceReportRow) => Number(est_stat) === 1

/** With what stands beside it on the screen. */
export const invoiceNumber = (bill: InvoiceReportRow) => `${bill.inv_num}${isEstimate(bill) ? ' (Estimated)' : ''}${isCancelled(bill) ? ' (Cancelled)' : ''}`

export const invoiceColumns: Column<InvoiceReportRow>[] = [
  {
    name: 'inv_date',
    head: 'Invoice Date',
    kind: 'date',
    second({ created_at }) {
      const created = created_at && createdText(created_at)
      return created && `Created: ${created}`
    },
  },
  {
    name: 'inv_num',
    head: 'Invoice No',
    show: bill => html`${bill.inv_num}${isEstimate(bill) && html` <span class="badge-soft off">Estimated</span>`}`,
    words: invoiceNumber,
  },
  {
    name: 'cus_name',
    head: 'Customer',
    party: true,
    rest: true,
    second: ({ walkin_name, walkin_phone, created_by_name }) =>
      joined([walkin_name, walkin_phone, created_by_name?.trim() && `Created by: ${created_by_name}`]),
  },
  { name: 'av_amt', head: 'AV', kind: 'amount', sum: true },
  { name: 'cgst_amt', head: 'CGST', kind: 'amount', sum: true, spare: true },
  { name: 'sgst_amt', head: 'SGST', kind: 'amount', sum: true, spare: true },
  { name: 'igst_amt', head: 'IGST', kind: 'amount', sum: true, spare: true },
  { name: 'grand_tot_amt', head: 'Amount', kind: 'amount', sum: 'main' },
]

/** What a search looks through, beside the customer's initials. */
export const invoiceFound = ({ inv_num, cus_name, grand_tot_amt, inv_date }: InvoiceReportRow) =>
  [inv_num, cus_name, grand_tot_amt, formatDisplayDate(inv_date)].join('\n')

const amounts = ['av_amt', 'cgst_amt', 'sgst_amt', 'igst_amt', 'grand_tot_amt'] as const

/** The report's own document: all bills of the list, and what those that stand add up to. */
export function invoiceDocument(
  bills: readonly InvoiceReportRow[],
  sums: Record<string, number>,
  { fromDate, toDate }: { fromDate: string; toDate: string },
  now: Date,
) {
  const period = fromDate && toDate ? `${formatDisplayDate(fromDate)} to ${formatDisplayDate(toDate)}` : 'All Dates'
  const document: ReportDocument = {
    title: 'Invoice Report',
    below: [`${period} | Generated On: ${dateTimeText(now)}`],
    columns: [
      ...['#', 'Invoice Date', 'Invoice No', 'Customer Name'].map(head => ({ head })),
      ...['AV', 'CGST', 'SGST', 'IGST', 'Amount'].map(head => ({ head, align: 'right' as const })),
    ],
    rows: [
      ...bills.map((bill, place) => ({
        cells: [String(place + 1), formatDisplayDate(bill.inv_date), invoiceNumber(bill), bill.cus_name, ...amounts.map(name => Number(bill[name]) || 0)],
      })),
      { kind: 'total', cells: [{ text: 'Grand Total', span: 4 }, ...amounts.map(name => sums[name] ?? 0)] },
    ],
  }
  return { document, name: `Invoice_Report_${fromDate || 'all'}_to_${toDate || 'all'}` }
}
