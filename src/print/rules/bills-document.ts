// Makes the document of a report on bills, of sales or purchases.
import { type Day, dateTimeText, formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import type { ReportDocument } from './report-document.ts'

const amounts = ['av_amt', 'cgst_amt', 'sgst_amt', 'igst_amt', 'grand_tot_amt'] as const

export interface ListedBill extends Record<(typeof amounts)[number], number | string> {
  inv_date: Day
  cus_name: string
  /** The bill's number as the report writes it. */
  number: string
}

/** Both days included. An empty day leaves that end open. */
export interface Period {
  fromDate: Day
  toDate: Day
}

/**
 * Returns the bills as a table to print or to save (`document`), and its file's `name`. `sums` has the totals for the last row, by field; `party` is the
 * heading above the customers or suppliers. `capitals`: writes all headings in capitals. `bare`: the bills' amounts have no commas, also on paper.
 */
export function billsDocument(
  { title, party, capitals, bare }: { title: string; party: string; capitals?: true; bare?: true },
  bills: readonly ListedBill[],
  sums: Record<string, number>,
  { fromDate, toDate }: Period,
  now: Date,
): { document: ReportDocument; name: string } {
  const period = fromDate && toDate ? `${formatDisplayDate(fromDate)} to ${formatDisplayDate(toDate)}` : 'All Dates'
  const written = (head: string) => (capitals ? head.toUpperCase() : head)
  const figure = (text: number) => (bare ? { text, format: 'bare' as const } : text)
  const document: ReportDocument = {
    title,
    below: [`${period} | Generated On: ${dateTimeText(now)}`],
    columns: [
      ...['#', 'Invoice Date', 'Invoice No', party].map(head => ({ head: written(head) })),
      ...['AV', 'CGST', 'SGST', 'IGST', 'Amount'].map(head => ({ head: written(head), align: 'right' as const })),
    ],
    rows: [
      ...bills.map((bill, place) => ({
        cells: [
          String(place + 1),
          { text: formatDisplayDate(bill.inv_date), day: bill.inv_date },
          bill.number,
          bill.cus_name,
          ...amounts.map(name => figure(Number(bill[name]) || 0)),
        ],
      })),
      { kind: 'total', cells: [{ text: 'Grand Total', span: 4, align: 'right' }, ...amounts.map(name => sums[name] ?? 0)] },
    ],
  }
  return { document, name: `${title.replace(' ', '_')}_${fromDate || 'all'}_to_${toDate || 'all'}` }
}
