// The columns, search and document of the invoice report.
import type { InvoiceReportRow } from '../../billing/operations.ts'
import { billsDocument, type Period } from '../../print/rules/bills-document.ts'
import { createdText } from '../../toolkit/rules/calendar.ts'
import { type Column, documentText } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { unfinishedMark } from '../../trade/rules/unfinished-mark.ts'

const joined = (texts: (string | null | undefined)[]) =>
  texts
    .map(text => text?.trim())
    .filter(Boolean)
    .join(' · ')

/** True for a cancelled bill. It stays in the list, and counts for nothing. */
export const isCancelled = ({ del_flag }: InvoiceReportRow) => del_flag !== 0
const isEstimate = ({ est_stat }: InvoiceReportRow) => est_stat === 1

/** The bill's number as the screen shows it: "INV/12 (Estimated)" */
const shownNumber = (bill: InvoiceReportRow) => `${bill.inv_num}${isEstimate(bill) ? ' (Estimated)' : ''}`

export const invoiceColumns: Column<InvoiceReportRow>[] = [
  {
    name: 'inv_date',
    head: 'Invoice Date',
    kind: 'date',
    time: ({ created_at }) => created_at,
    second({ created_at }) {
      const created = created_at && createdText(created_at)
      return created && `Created: ${created}`
    },
  },
  {
    name: 'inv_num',
    head: 'Invoice No',
    wide: true,
    show: bill => html`${bill.inv_num}${isEstimate(bill) && html` <span class="badge-soft off">Estimated</span>`}${unfinishedMark(bill)}`,
    words: shownNumber,
  },
  {
    name: 'cus_name',
    head: 'Customer',
    party: true,
    rest: true,
    second: ({ walkin_name, walkin_phone, created_by_name }) =>
      [created_by_name?.trim() && `Created by: ${created_by_name}`, joined([walkin_name, walkin_phone])].filter(Boolean).join('\n'),
  },
  { name: 'av_amt', head: 'AV', kind: 'amount', sum: true, tax: 'base' },
  { name: 'cgst_amt', head: 'CGST', kind: 'amount', sum: true, spare: true, tax: 'amount' },
  { name: 'sgst_amt', head: 'SGST', kind: 'amount', sum: true, spare: true, tax: 'amount' },
  { name: 'igst_amt', head: 'IGST', kind: 'amount', sum: true, spare: true, tax: 'amount' },
  { name: 'grand_tot_amt', head: 'Amount', kind: 'amount', sum: 'main' },
]

/**
 * Returns the text in which a search looks for a bill: number, customer, amount and date, and the name and phone of a walk-in customer. The list also finds
 * customers by their initials.
 */
export const invoiceFound = ({ inv_num, cus_name, grand_tot_amt, inv_date, walkin_name, walkin_phone }: InvoiceReportRow) =>
  documentText(inv_num, cus_name, grand_tot_amt, inv_date, walkin_name, walkin_phone)

/** Returns the invoice report as a `document` for Excel and paper, and the `name` of its file. `sums`: the total of each field, without cancelled bills. */
export const invoiceDocument = (bills: readonly InvoiceReportRow[], sums: Record<string, number>, period: Period, now: Date) =>
  billsDocument(
    { title: 'Invoice Report', party: 'Customer Name' },
    bills.map(bill => ({ ...bill, number: `${shownNumber(bill)}${isCancelled(bill) ? ' (Cancelled)' : ''}` })),
    sums,
    period,
    now,
  )
