// The columns, the search and the printed form of the purchase report.
import { billsDocument, type Period } from '../../print/rules/bills-document.ts'
import { type Column, documentText } from '../../toolkit/rules/columns.ts'
import type { PurchaseReportRow } from '../operations.ts'

export const purchaseColumns: Column<PurchaseReportRow>[] = [
  { name: 'inv_date', head: 'Invoice Date', kind: 'date' },
  { name: 'inv_num', head: 'Invoice No' },
  { name: 'cus_name', head: 'Supplier', party: true, rest: true },
  { name: 'av_amt', head: 'AV', kind: 'amount', sum: true, sumId: 'purchaseAvTotal', tax: 'base' },
  { name: 'cgst_amt', head: 'CGST', kind: 'amount', sum: true, sumId: 'purchaseCgstTotal', spare: true, tax: 'amount' },
  { name: 'sgst_amt', head: 'SGST', kind: 'amount', sum: true, sumId: 'purchaseSgstTotal', spare: true, tax: 'amount' },
  { name: 'igst_amt', head: 'IGST', kind: 'amount', sum: true, sumId: 'purchaseIgstTotal', spare: true, tax: 'amount' },
  { name: 'grand_tot_amt', head: 'Amount', kind: 'amount', sum: 'main', sumId: 'purchaseGrandTotal' },
]

/** Returns the text of a row in which a search looks: number, supplier, amount and date. */
export const purchaseFound = ({ inv_num, cus_name, grand_tot_amt, inv_date }: PurchaseReportRow) => documentText(inv_num, cus_name, grand_tot_amt, inv_date)

/**
 * Returns the report of purchases as a `document` to print or save, and the `name` of its file. `sums`: the totals for the last row, such as `{ av_amt: 500 }`.
 */
export const purchaseDocument = (purchases: readonly PurchaseReportRow[], sums: Record<string, number>, period: Period, now: Date) =>
  billsDocument(
    { title: 'Purchase Report', party: 'Supplier Name', capitals: true, bare: true },
    purchases.map(row => ({ ...row, number: `${row.inv_num}${row.del_flag === 0 ? '' : ' (Cancelled)'}` })),
    sums,
    period,
    now,
  )
